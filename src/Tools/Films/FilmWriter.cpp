/*
 * Encodes pictures and sound with FFmpeg as WMV2 and WMA2 streams in an ASF container. The
 * constructor sets up each codec before Encoder::Open and opens all streams before it writes the
 * header, since the header describes them. AddPicture encodes one picture and then the sound up to
 * the same moment, so both streams advance together. Finish drains the encoders before it writes
 * the trailer.
 */
#include "Tools/Films/FilmWriter.h"

#include <filesystem>
#include <stdexcept>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

namespace
{
constexpr int kQuantizer = 2;  // low, because night scenes show banding easily
constexpr int kSoundBitRate = 160000;

// Positive results are successes too: sws_scale returns a number of rows.
void Check(int result, const char* operation)
{
  if (result >= 0)
    return;
  char text[AV_ERROR_MAX_STRING_SIZE] = "";
  av_strerror(result, text, sizeof text);
  throw std::runtime_error(std::string("FilmWriter: ") + operation + ": " + text);
}
}

struct FilmWriter::File
{
  ~File()
  {
    // Finish closes the file and sets pb to null, so the close below has an effect only if the
    // film was abandoned.
    sws_freeContext(converter);
    if (format)
      avio_closep(&format->pb);
    avformat_free_context(format);
  }

  AVFormatContext* format = nullptr;
  SwsContext* converter = nullptr;  // converts from RGB
};

// One stream of the file, with the frame that is being filled.
struct FilmWriter::Encoder
{
  explicit Encoder(AVCodecID id) : codec(avcodec_alloc_context3(avcodec_find_encoder(id))) {}
  ~Encoder()
  {
    av_packet_free(&packet);
    av_frame_free(&frame);
    avcodec_free_context(&codec);
  }

  // Size or sample format, time base and quality must be set in codec before this call, because
  // opening the encoder fixes them.
  void Open(AVFormatContext* file)
  {
    format = file;
    codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER | AV_CODEC_FLAG_BITEXACT;
    Check(avcodec_open2(codec, nullptr, nullptr), "opening an encoder");
    stream = avformat_new_stream(format, nullptr);
    stream->time_base = codec->time_base;
    Check(avcodec_parameters_from_context(stream->codecpar, codec), "adding a stream");

    const bool isSound = codec->codec_type == AVMEDIA_TYPE_AUDIO;
    // A picture has no samples and a sound has no size. av_frame_get_buffer tells from this which
    // kind of buffer to allocate. The encoder chooses frame_size itself, so it can be read only
    // after opening.
    frame->format = isSound ? int{codec->sample_fmt} : int{codec->pix_fmt};
    frame->width = codec->width;
    frame->height = codec->height;
    frame->nb_samples = codec->frame_size;
    frame->quality = codec->global_quality;
    frame->pts = 0;
    Check(av_channel_layout_copy(&frame->ch_layout, &codec->ch_layout), "preparing a frame");
    Check(av_frame_get_buffer(frame, 0), "preparing a frame");
  }

  void Encode(const AVFrame* input)  // null flushes the encoder
  {
    Check(avcodec_send_frame(codec, input), "encoding");
    // One frame may yield no packet or several. The loop ends when the encoder wants more input or
    // is drained.
    while (avcodec_receive_packet(codec, packet) == 0)
    {
      // Writing the header may change the stream's time base. ASF counts milliseconds, so picture
      // 30 at 1/30 s gets the time 1000.
      av_packet_rescale_ts(packet, codec->time_base, stream->time_base);
      packet->stream_index = stream->index;
      Check(av_interleaved_write_frame(format, packet), "writing");
    }
    // The encoder may still hold a reference to the frame. This gives it a new buffer in that
    // case, so that filling it again can't alter a picture in use.
    Check(av_frame_make_writable(frame), "preparing a frame");
  }

  AVCodecContext* codec;
  AVFrame* frame = av_frame_alloc();
  AVPacket* packet = av_packet_alloc();
  AVFormatContext* format = nullptr;
  AVStream* stream = nullptr;
};

FilmWriter::FilmWriter(const std::string& path, int width, int height, std::vector<float> sound)
    : m_Sound(std::move(sound)),
      m_File(std::make_unique<File>()),
      m_Video(std::make_unique<Encoder>(AV_CODEC_ID_WMV2))
{
  av_log_set_level(AV_LOG_QUIET);  // quiet, because Check reports failures
  Check(avformat_alloc_output_context2(&m_File->format, nullptr, "asf", nullptr), "creating the container");
  m_File->format->flags |= AVFMT_FLAG_BITEXACT;
  m_File->converter = sws_getContext(width, height, AV_PIX_FMT_RGB24, width, height, AV_PIX_FMT_YUV420P, SWS_BILINEAR,
                                     nullptr, nullptr, nullptr);

  AVCodecContext& video = *m_Video->codec;
  video.width = width;
  video.height = height;
  video.pix_fmt = AV_PIX_FMT_YUV420P;
  // Makes pts a plain count of pictures.
  video.time_base = {1, kFrameRate};
  video.gop_size = 2 * kFrameRate;
  video.flags |= AV_CODEC_FLAG_QSCALE;
  // With AV_CODEC_FLAG_QSCALE, this fixes the quantizer instead of a bit rate. Open copies it to
  // the frame.
  video.global_quality = kQuantizer * FF_QP2LAMBDA;
  m_Video->Open(m_File->format);

  if (!m_Sound.empty())
  {
    m_Audio = std::make_unique<Encoder>(AV_CODEC_ID_WMAV2);
    AVCodecContext& audio = *m_Audio->codec;
    av_channel_layout_default(&audio.ch_layout, 2);
    audio.sample_fmt = AV_SAMPLE_FMT_FLTP;
    audio.sample_rate = kSampleRate;
    audio.time_base = {1, kSampleRate};
    audio.bit_rate = kSoundBitRate;
    m_Audio->Open(m_File->format);
  }

  std::filesystem::create_directories(std::filesystem::absolute(path).parent_path());
  // The prefix keeps FFmpeg from taking a colon in the path for the end of a protocol name.
  Check(avio_open(&m_File->format->pb, ("file:" + path).c_str(), AVIO_FLAG_WRITE), path.c_str());
  Check(avformat_write_header(m_File->format, nullptr), "writing the header");
}

// Stands here because File and Encoder are incomplete types in the header.
FilmWriter::~FilmWriter() = default;

void FilmWriter::AddPicture(const VImage& picture)
{
  AVFrame& frame = *m_Video->frame;
  const uint8_t* const planes[4] = {picture.pixels.data()};
  const int rowBytes[4] = {3 * picture.width};
  Check(sws_scale(m_File->converter, planes, rowBytes, 0, picture.height, frame.data, frame.linesize), "converting");
  m_Video->Encode(&frame);
  // The first picture ends at 1 * 44100 / 30 = sample 1470, so sound is added until then.
  AddSoundUntil(++frame.pts * kSampleRate / kFrameRate);
}

// Here pts counts samples per channel. Only whole frames are encoded, so the sound may run ahead
// of the picture by less than one frame; the next call then continues from there. Past the end of
// the sound, silence fills the frame.
void FilmWriter::AddSoundUntil(int64_t sample)
{
  for (AVFrame* frame = m_Audio ? m_Audio->frame : nullptr; frame && frame->pts < sample;
       frame->pts += frame->nb_samples)
  {
    for (int channel = 0; channel < 2; ++channel)
      for (int i = 0; i < frame->nb_samples; ++i)
      {
        // m_Sound alternates left and right, while the encoder wants one plane for each channel.
        const auto index = static_cast<size_t>(2 * (frame->pts + i) + channel);
        reinterpret_cast<float*>(frame->data[channel])[i] = index < m_Sound.size() ? m_Sound[index] : 0.0f;
      }
    m_Audio->Encode(frame);
  }
}

void FilmWriter::Finish()
{
  m_Video->Encode(nullptr);
  if (m_Audio)
    m_Audio->Encode(nullptr);
  Check(av_write_trailer(m_File->format), "writing the index");
  // Closing here reports a failure, which the destructor would ignore.
  Check(avio_closep(&m_File->format->pb), "closing");
}
