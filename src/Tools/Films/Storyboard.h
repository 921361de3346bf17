#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Render/Images/ImageFile.h"

// The part of a still that fills the film's picture.
struct ShotFraming
{
  hkvVec2 center;  // 0..1 from the top left
  float zoom;      // 1 shows the whole still
};

// A slow camera move across a still. Shots that overlap in time dissolve into each other.
struct FilmShot
{
  VImage still;
  float start;  // seconds
  float end;
  float fadeIn;  // seconds
  float fadeOut;
  ShotFraming from;
  ShotFraming to;
};

// A film made of stills and sound files. data/films/intro.xml shows the format.
class Storyboard
{
public:
  // Loads the stills and mixes the sounds. Throws a std::runtime_error with file and line for every mistake.
  Storyboard(const std::string& path, const std::string& stillFolder, const std::string& dataFolder);

  void WriteFilm(const std::string& path) const;

private:
  VImage PaintPicture(float time) const;

  int m_Width = 0;
  int m_Height = 0;
  float m_Seconds = 0.0f;
  std::vector<FilmShot> m_Shots;
  std::vector<float> m_Sound;  // interleaved stereo
};
