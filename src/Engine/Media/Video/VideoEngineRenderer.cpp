/*
 * Plays a video by taking pictures from a decoding thread as the clock of the sound stream reaches
 * them, and writing them into a texture. The state of the open video is in one Playback object:
 * InitVideo creates it, SetVideoTarget gives it a texture and a rectangle, and StartVideo adds the
 * picture queue and the sound. UpdateTexture then shows the newest due picture and ends the video
 * after the last one. The queue pointer doubles as the playing state; Stop clears it but keeps the
 * rest, so that the times can still be read until DeInitVideo.
 */
#include "Engine/Media/Video/VideoEngineRenderer.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Media/Sound/SoundStream.h"
#include "Engine/Media/Video/FFmpeg.h"
#include "Engine/Media/Video/PictureQueue.h"
#include "Engine/Media/Video/VideoSound.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

namespace
{
// Returns the path of the video on this machine, or an empty one if there is no such file. Below a data directory,
// letter case does not matter.
VString FindVideoFile(const char* path)
{
  std::string name = path;
  std::ranges::replace(name, '\\', '/');
  if (VOpenFileByPath(name.c_str()))
    return name;
  // The slash keeps /data2/a.mp4 from matching the directory /data. It also stays at the front of
  // the rest, so /data/a.mp4 is looked up as /a.mp4.
  for (const VString& directory : Vision::File.GetDataDirectories())
    if (name.starts_with((directory + "/").View()))
      return Vision::File.GetAbsolutePath(name.c_str() + directory.GetLength());
  return {};
}

void ClearToBlack(VTextureObject& texture)
{
  const std::vector<VColorRef> pixels(static_cast<size_t>(texture.GetWidth() * texture.GetHeight()),
                                      VColorRef(0, 0, 0));
  texture.Write(0, 0, texture.GetWidth(), texture.GetHeight(), pixels.data());
}
}

struct VideoEngineRenderer::Playback
{
  explicit Playback(const VFFmpeg& ffmpeg) : decoder(ffmpeg) {}

  std::optional<VVideoPicture> TakeNewestPicture();

  VString path;
  float volume = 1.0f;
  int width = 0;
  int height = 0;
  // Declared before the queue and so destroyed after it, because the queue's thread works with
  // this decoder until it ends.
  VMediaDecoder decoder;
  VSmartPtr<VTextureObject> texture;
  VVideoRect rectangle;

  std::unique_ptr<VPictureQueue> pictures;  // null unless the video plays
  VSmartPtr<VSoundStream> sound;            // null before the start
  double pictureTime = 0.0;
  double pictureDuration = 0.0;  // time between the last two pictures
  int droppedFrames = 0;
  bool hasFinished = false;
};

// Returns the newest picture that is due. Without a sound device, the clock is the game's own. It then waits for the
// decoder, so that every run gives the same pictures.
std::optional<VVideoPicture> VideoEngineRenderer::Playback::TakeNewestPicture()
{
  // The clock shows the end of the last frame. The picture appears at the end of this frame and stays for the next one.
  constexpr double kFramesAhead = 1.5, kMostSecondsAhead = 0.05;
  // Aims at the middle of the time the picture will be on screen, one to two frames after the
  // clock. A frame time of 0.02 adds 0.03; one of 0.04 would add 0.06 and is held to 0.05.
  const double time = sound->GetTime() + std::min(kFramesAhead * sound->GetFrameTime(), kMostSecondsAhead);
  std::optional<VVideoPicture> newest;
  while (true)
  {
    if (!VSoundManager::GlobalManager().HasDevice())
      pictures->WaitForNext();
    std::optional<VVideoPicture> picture = pictures->TakeIfDue(time);
    if (!picture)
      return newest;
    // A picture that a newer one replaces in the same call was never shown: three due at once
    // count as two dropped.
    droppedFrames += newest.has_value();
    pictureDuration = picture->time - pictureTime;
    pictureTime = picture->time;
    newest = std::move(picture);
  }
}

VideoEngineRenderer::VideoEngineRenderer() = default;

VideoEngineRenderer::~VideoEngineRenderer()
{
  DeInitVideo();
}

// Set-up

bool VideoEngineRenderer::InitVideo(const char* path, float volume)
{
  DeInitVideo();
  const VString file = FindVideoFile(path);
  if (file.IsEmpty())
  {
    VisError_cl::Warning("VideoEngineRenderer::InitVideo: %s is missing; the video is skipped", path);
    return false;
  }
  const VFFmpeg* ffmpeg = VFFmpeg::Get();
  if (!ffmpeg)
    return false;

  // Stays local until the file has proved usable, so after a failure m_Playback is null, the video
  // counts as finished and its dimensions are 0.
  auto playback = std::make_unique<Playback>(*ffmpeg);
  VMediaDecoder& decoder = playback->decoder;
  if (!decoder.Open(file, VMediaKind::Pictures) || decoder.GetCodec().width <= 0 || decoder.GetCodec().height <= 0)
  {
    const VString error = decoder.GetError();
    VisError_cl::Warning("VideoEngineRenderer::InitVideo: %s: %s; the video is skipped", file.AsChar(),
                         error.IsEmpty() ? "no pictures" : error.AsChar());
    return false;
  }
  playback->path = file;
  playback->volume = volume;
  playback->width = decoder.GetCodec().width;
  playback->height = decoder.GetCodec().height;
  m_Playback = std::move(playback);
  return true;
}

void VideoEngineRenderer::GetVideoDimensions(int& width, int& height) const
{
  width = m_Playback ? m_Playback->width : 0;
  height = m_Playback ? m_Playback->height : 0;
}

void VideoEngineRenderer::SetVideoTarget(VTextureObject* texture, const VVideoRect& rectangle)
{
  // The queue scales to the rectangle it got at the start, so a change during play would make
  // Write read pixels of the wrong size.
  if (!m_Playback || IsPlaying())
    return;
  m_Playback->texture = texture;
  m_Playback->rectangle = rectangle;
  if (texture)
    ClearToBlack(*texture);
}

void VideoEngineRenderer::StartVideo()
{
  // FinishedPlaying is also true without a video, so m_Playback is not null below. A stopped video
  // does not start again; that takes a new InitVideo.
  if (IsPlaying() || FinishedPlaying())
    return;
  Playback& playback = *m_Playback;
  if (playback.rectangle.GetWidth() <= 0 || playback.rectangle.GetHeight() <= 0)
  {
    playback.texture = nullptr;
    playback.rectangle = {0, 0, 16, 16};  // nobody sees the pictures, but they tell when the video ends
  }
  playback.pictures =
      std::make_unique<VPictureQueue>(playback.decoder, playback.rectangle.GetWidth(), playback.rectangle.GetHeight());
  // The sound opens the file a second time with a decoder of its own, since the queue's thread is
  // using this one.
  playback.sound = VSoundManager::GlobalManager().PlayStream(
      OpenVideoSound(playback.decoder.GetFFmpeg(), playback.path), playback.volume);
  playback.pictures->WaitForNext();
}

void VideoEngineRenderer::DeInitVideo()
{
  Stop();
  m_Playback = nullptr;
}

// Playback

void VideoEngineRenderer::UpdateTexture()
{
  if (!IsPlaying())
    return;
  Playback& playback = *m_Playback;
  const VVideoRect& area = playback.rectangle;
  if (const std::optional<VVideoPicture> picture = playback.TakeNewestPicture(); picture && playback.texture)
    playback.texture->Write(area.x0, area.y0, area.GetWidth(), area.GetHeight(), picture->pixels.data());

  // The last picture stays as long as the one before it did: with pictures at 9.96 and 10.00 the
  // video ends at 10.04.
  const bool isLastPictureOver =
      playback.pictures->HasEnded() && playback.sound->GetTime() >= playback.pictureTime + playback.pictureDuration;
  if (!isLastPictureOver && !playback.sound->IsStopped())
    return;
  // Must come before GetError: the decoder belongs to the queue's thread until the queue is gone.
  Stop();
  if (const VString error = playback.decoder.GetError(); !error.IsEmpty())
    VisError_cl::Warning("VideoEngineRenderer::UpdateTexture: %s: %s after %d ms; the video ends there",
                         playback.path.AsChar(), error.AsChar(), GetPictureTime());
}

void VideoEngineRenderer::Stop()
{
  if (!m_Playback)
    return;
  m_Playback->pictures = nullptr;
  m_Playback->hasFinished = true;
  if (m_Playback->sound)
    m_Playback->sound->Stop();
}

bool VideoEngineRenderer::IsPlaying() const
{
  return m_Playback && m_Playback->pictures;
}

bool VideoEngineRenderer::FinishedPlaying() const
{
  return !m_Playback || m_Playback->hasFinished;
}

int VideoEngineRenderer::GetTickCount() const
{
  return m_Playback && m_Playback->sound ? static_cast<int>(m_Playback->sound->GetTime() * 1000.0) : 0;
}

// Statistics

int VideoEngineRenderer::GetDroppedFrameCount() const
{
  return m_Playback ? m_Playback->droppedFrames : 0;
}

int VideoEngineRenderer::GetPictureTime() const
{
  return m_Playback ? static_cast<int>(m_Playback->pictureTime * 1000.0) : 0;
}

int VideoEngineRenderer::GetHeardTime() const
{
  return m_Playback && m_Playback->sound ? static_cast<int>(std::max(0.0, m_Playback->sound->GetHeardTime()) * 1000.0)
                                         : 0;
}
