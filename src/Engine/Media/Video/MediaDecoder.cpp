/*
 * Opens a local file, picks its best stream of the wanted kind and turns the packets of that
 * stream into frames with times. Open must have succeeded before DecodeFrame is called.
 * DecodeFrame feeds packets to the codec until a frame comes out. Succeeds records failures in
 * m_Error, which ends decoding for good.
 */
#include "Engine/Media/Video/MediaDecoder.h"

#include "Engine/Media/Video/FFmpeg.h"

#include <algorithm>

VMediaDecoder::~VMediaDecoder()
{
  // These functions accept null pointers, so an Open that failed halfway is cleaned up as well.
  m_FFmpeg.av_frame_free(&m_Frame);
  m_FFmpeg.av_packet_free(&m_Packet);
  m_FFmpeg.avcodec_free_context(&m_Codec);
  m_FFmpeg.avformat_close_input(&m_File);
}

bool VMediaDecoder::Succeeds(int result)
{
  // The end of the file returns false, too, but leaves no error, so GetError tells the two cases
  // apart.
  if (result < 0 && result != AVERROR_EOF)
    m_Error = result;
  return result >= 0;
}

VString VMediaDecoder::GetError() const
{
  char text[AV_ERROR_MAX_STRING_SIZE] = "";
  if (m_Error != 0)
    m_FFmpeg.av_strerror(m_Error, text, sizeof text);
  return text;
}

bool VMediaDecoder::Open(const VString& path, VMediaKind kind)
{
  AVDictionary* options = nullptr;
  // Keeps a playlist with the name of a video from opening the network.
  m_FFmpeg.av_dict_set(&options, "protocol_whitelist", "file", 0);
  const int opened = m_FFmpeg.avformat_open_input(&m_File, (VString("file:") + path).AsChar(), nullptr, &options);
  // FFmpeg leaves the options it did not use in the dictionary, which the caller has to free
  // whether or not the file opened.
  m_FFmpeg.av_dict_free(&options);
  if (!Succeeds(opened) || !Succeeds(m_FFmpeg.avformat_find_stream_info(m_File, nullptr)))
    return false;

  const AVCodec* decoder = nullptr;
  const AVMediaType type = kind == VMediaKind::Pictures ? AVMEDIA_TYPE_VIDEO : AVMEDIA_TYPE_AUDIO;
  m_StreamIndex = m_FFmpeg.av_find_best_stream(m_File, type, -1, -1, &decoder, 0);
  if (!Succeeds(m_StreamIndex))
    return false;

  m_Packet = m_FFmpeg.av_packet_alloc();
  m_Frame = m_FFmpeg.av_frame_alloc();
  m_Codec = m_FFmpeg.avcodec_alloc_context3(decoder);
  m_Codec->pkt_timebase = m_File->streams[m_StreamIndex]->time_base;
  return Succeeds(m_FFmpeg.avcodec_parameters_to_context(m_Codec, m_File->streams[m_StreamIndex]->codecpar)) &&
         Succeeds(m_FFmpeg.avcodec_open2(m_Codec, decoder, nullptr));
}

const AVFrame* VMediaDecoder::DecodeFrame()
{
  int result = 0;
  // EAGAIN means that the codec needs more input. A packet may yield no frame or several, so the
  // codec is asked before another packet is sent.
  while (m_Error == 0 && (result = m_FFmpeg.avcodec_receive_frame(m_Codec, m_Frame)) == AVERROR(EAGAIN))
    if (!SendPacket())
      return nullptr;
  if (m_Error != 0 || !Succeeds(result))
    return nullptr;
  UpdateFrameTime();
  return m_Frame;
}

// At the end of the file an empty packet makes the decoder hand out the frames that it still holds.
bool VMediaDecoder::SendPacket()
{
  do
    m_FFmpeg.av_packet_unref(m_Packet);
  while (Succeeds(m_FFmpeg.av_read_frame(m_File, m_Packet)) && m_Packet->stream_index != m_StreamIndex);
  return Succeeds(m_FFmpeg.avcodec_send_packet(m_Codec, m_Packet->size > 0 ? m_Packet : nullptr));
}

// Limits the gap between two frames, because a damaged time stamp must not stop the video for hours.
void VMediaDecoder::UpdateFrameTime()
{
  constexpr double kLongestGap = 5.0, kUsualGap = 1.0 / 30;
  const double start =
      m_File->start_time == AV_NOPTS_VALUE ? 0.0 : static_cast<double>(m_File->start_time) / AV_TIME_BASE;
  // With a time base of 1/1000 and a start of 0.5 s, the stamp 2500 becomes 2.0 s.
  const double time = static_cast<double>(m_Frame->best_effort_timestamp) * av_q2d(m_Codec->pkt_timebase) - start;
  // The negated comparison also catches NaN. After a frame at 10 s, a stamp of 20 s gives 10.033
  // s, and one of 9 s stays at 10 s.
  if (m_Frame->best_effort_timestamp == AV_NOPTS_VALUE || !(time <= m_FrameTime + kLongestGap))
    m_FrameTime += kUsualGap;
  else
    m_FrameTime = std::max(m_FrameTime, time);
}
