#pragma once

#include "Engine/Render/Images/ImageFile.h"

#include <memory>
#include <span>

// Encodes a ".wmv" file. Every failure throws a std::runtime_error.
class FilmWriter
{
public:
  static constexpr int kFrameRate = 30;
  static constexpr int kSampleRate = 44100;

  // The sound is interleaved stereo. If it is empty, the film has no sound track. Width and height must be even.
  FilmWriter(const std::string& path, int width, int height, std::vector<float> sound);
  ~FilmWriter();

  void AddPicture(const VImage& picture);  // the picture must have the film's size
  void Finish();                           // the file is incomplete without this

private:
  struct Encoder;
  struct File;

  void AddSoundUntil(int64_t sample);

  std::vector<float> m_Sound;
  std::unique_ptr<File> m_File;
  std::unique_ptr<Encoder> m_Video;
  std::unique_ptr<Encoder> m_Audio;  // null if the film has no sound
};
