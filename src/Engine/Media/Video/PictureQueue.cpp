/*
 * Decodes pictures ahead of time on a background thread and hands them out in order. Run appends
 * each picture and sleeps while the queue is full; TakeIfDue removes the front one and wakes it.
 * One condition variable serves both sides, so each wait checks its own condition.
 */
#include "Engine/Media/Video/PictureQueue.h"

#include "Engine/Media/Video/FFmpeg.h"

VPictureQueue::VPictureQueue(VMediaDecoder& decoder, int width, int height)
    : VBackgroundThread("Video"),
      m_Decoder(decoder),
      m_Width(width),
      m_Height(height)
{
  Start();
}

VPictureQueue::~VPictureQueue()
{
  {
    // Without the lock, the request could fall between Run's check and its sleep, and the wake-up
    // would be lost.
    const std::lock_guard lock(m_Lock);
    AskToEnd();
  }
  m_Changed.notify_all();
  Join();
  // The thread uses the scaler, so this has to follow Join.
  m_Decoder.GetFFmpeg().sws_freeContext(m_Scaler);
}

void VPictureQueue::WaitForNext()
{
  std::unique_lock lock(m_Lock);
  // The end of decoding wakes the caller as well, who would otherwise wait forever on an empty
  // queue.
  m_Changed.wait(lock, [this] { return !m_Pictures.empty() || !m_IsDecoding; });
}

std::optional<VVideoPicture> VPictureQueue::TakeIfDue(double time)
{
  const std::lock_guard lock(m_Lock);
  if (m_Pictures.empty() || m_Pictures.front().time > time)
    return std::nullopt;
  VVideoPicture picture = std::move(m_Pictures.front());
  m_Pictures.pop_front();
  m_Changed.notify_all();
  return picture;
}

bool VPictureQueue::HasEnded() const
{
  const std::lock_guard lock(m_Lock);
  return !m_IsDecoding && m_Pictures.empty();
}

void VPictureQueue::Run()
{
  for (bool goesOn = true; goesOn;)
  {
    // Decoding happens outside the lock, so that TakeIfDue need not wait for it.
    std::optional<VVideoPicture> picture = DecodePicture();
    std::unique_lock lock(m_Lock);
    m_IsDecoding = picture.has_value();
    if (picture)
      m_Pictures.push_back(std::move(*picture));
    m_Changed.notify_all();
    m_Changed.wait(lock, [this] { return m_Pictures.size() < kLength || IsEndAsked(); });
    goesOn = m_IsDecoding && !IsEndAsked();
  }
}

std::optional<VVideoPicture> VPictureQueue::DecodePicture()
{
  constexpr size_t kOverrun = 64;  // bytes that the scaler's vector code may write behind the last row
  const VFFmpeg& ffmpeg = m_Decoder.GetFFmpeg();
  const AVFrame* frame = m_Decoder.DecodeFrame();
  if (!frame)
    return std::nullopt;
  // The scaler is reused until the size or format of the frames changes.
  m_Scaler =
      ffmpeg.sws_getCachedContext(m_Scaler, frame->width, frame->height, static_cast<AVPixelFormat>(frame->format),
                                  m_Width, m_Height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr);
  if (!m_Scaler)
    return std::nullopt;

  const int rowBytes[4] = {4 * m_Width};
  // A picture of 640 x 360 has rows of 2560 bytes and takes 921600 bytes plus the overrun, so the
  // vector is longer than the visible pixels.
  VVideoPicture picture{m_Decoder.GetFrameTime(),
                        std::vector<uint8_t>(static_cast<size_t>(rowBytes[0] * m_Height) + kOverrun)};
  uint8_t* const planes[4] = {picture.pixels.data()};
  ffmpeg.sws_scale(m_Scaler, frame->data, frame->linesize, 0, frame->height, planes, rowBytes);
  return picture;
}
