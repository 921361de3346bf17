#pragma once

#include "Engine/Base/Tasks.h"
#include "Engine/Media/Video/MediaDecoder.h"

#include <deque>
#include <optional>
#include <vector>

struct SwsContext;

struct VVideoPicture
{
  double time;                  // seconds at which the picture is due
  std::vector<uint8_t> pixels;  // red, green, blue, alpha; rows without gaps
};

// A thread that decodes and scales the pictures of a video a little ahead of their time.
class VPictureQueue final : private VBackgroundThread
{
public:
  // The decoder belongs to the thread until the thread ends.
  VPictureQueue(VMediaDecoder& decoder, int width, int height);
  ~VPictureQueue() override;

  void WaitForNext();  // waits until a picture is queued or there are no more
  std::optional<VVideoPicture> TakeIfDue(double time);
  bool HasEnded() const;  // true when every picture has been taken

private:
  static constexpr size_t kLength = 6;

  void Run() override;
  std::optional<VVideoPicture> DecodePicture();

  VMediaDecoder& m_Decoder;
  SwsContext* m_Scaler = nullptr;
  int m_Width;
  int m_Height;

  mutable std::mutex m_Lock;
  std::condition_variable m_Changed;
  std::deque<VVideoPicture> m_Pictures;
  bool m_IsDecoding = true;
};
