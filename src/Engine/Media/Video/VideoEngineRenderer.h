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

// Plays one video file into a texture. The clock is that of its sound, which VSoundManager::Update advances. Main
// thread only; a separate thread decodes the pictures ahead.
class VideoEngineRenderer
{
public:
  VideoEngineRenderer();
  ~VideoEngineRenderer();

  // Set-up. The functions are called in this order.
  bool InitVideo(const char* path, float volume);  // false for a missing file, and after a warning for a damaged one
  void GetVideoDimensions(int& width, int& height) const;
  // 32-bit texture, which becomes black outside the rectangle.
  void SetVideoTarget(VTextureObject* texture, const VVideoRect& rectangle);
  void StartVideo();
  void DeInitVideo();

  // Playback
  void UpdateTexture();  // call this once a frame; shows the newest picture that is due
  void Stop();
  bool IsPlaying() const;
  bool FinishedPlaying() const;  // true after the last picture, after Stop and after a decoding error
  int GetTickCount() const;      // milliseconds played

  // Statistics
  int GetDroppedFrameCount() const;
  int GetPictureTime() const;  // milliseconds at which the picture in the texture is due
  int GetHeardTime() const;    // milliseconds of sound that have left the speakers, as reported by the device

private:
  struct Playback;
  std::unique_ptr<Playback> m_Playback;  // null if no video is open
};
