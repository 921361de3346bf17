#pragma once

#include "Engine/Base/Ref.h"

#include <memory>

class VTextureObject;

struct VVideoRect
{
  int x0 = 0;
  int y0 = 0;
  int x1 = 0;  // exclusive
  int y1 = 0;

  int GetWidth() const { return x1 - x0; }
  int GetHeight() const { return y1 - y0; }
  bool operator==(const VVideoRect&) const = default;
};

// Plays one video file into a texture. Its clock is its sound, which VSoundManager::Update advances. Main thread only;
// the pictures are decoded ahead on a thread of their own.
class VideoEngineRenderer
{
public:
  VideoEngineRenderer();
  ~VideoEngineRenderer();

  // Set-up, in this order
  bool InitVideo(const char* path, float volume);  // false for a missing file, and after a warning for a damaged one
  void GetVideoDimensions(int& width, int& height) const;
  void SetVideoTarget(VTextureObject* texture, const VVideoRect& rectangle);  // 32 bits; the rest of it becomes black
  void StartVideo();
  void DeInitVideo();

  // Playback
  void UpdateTexture();  // once a frame; shows the newest picture that is due
  void Stop();
  bool IsPlaying() const;
  bool FinishedPlaying() const;  // after the last picture, after Stop and after a decoding error
  int GetTickCount() const;      // milliseconds played

  // Statistics
  int GetDroppedFrameCount() const;
  int GetPictureTime() const;  // milliseconds at which the picture in the texture is due
  int GetHeardTime() const;    // milliseconds of sound that have left the speakers, by the device's own report

private:
  struct Playback;
  std::unique_ptr<Playback> m_Playback;  // null without an open video
};
