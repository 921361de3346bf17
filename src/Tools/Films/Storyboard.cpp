/*
 * Turns an XML description into a film. The constructor loads all stills and mixes all sounds into
 * one stereo track as long as the film, so mistakes in them show before any output is written.
 * WriteFilm paints the pictures with PaintPicture, which only reads the storyboard and can
 * therefore run on several threads, and passes them in order to FilmWriter. Shots and sounds are
 * both added up, weighted by the same fade curve.
 */
#include "Tools/Films/Storyboard.h"

#include "Tools/Common/Parallel.h"
#include "Tools/Films/FilmWriter.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include <png.h>
#include <sndfile.h>
#include <tinyxml.h>

namespace
{
// Reading

[[noreturn]] void FailAt(const TiXmlElement& element, const std::string& message)
{
  // TinyXML keeps the document's path as its value.
  throw std::runtime_error(std::string(element.GetDocument()->Value()) + ':' + std::to_string(element.Row()) + ": " +
                           message);
}

std::string ReadText(const TiXmlElement& element, const std::string& attribute)
{
  const char* text = element.Attribute(attribute.c_str());
  if (!text)
    FailAt(element, '"' + attribute + "\" is missing");
  return text;
}

// Reads an attribute that consists of as many numbers as there are parameters.
template <typename... Numbers>
void ReadNumbers(const TiXmlElement& element, const std::string& attribute, Numbers&... numbers)
{
  std::istringstream stream(ReadText(element, attribute));
  // The end is reached only if the last number is also the last character. "1 2 3" fails for two
  // numbers, as does "30.5" for an integer or a trailing space.
  if (!(stream >> ... >> numbers) || !stream.eof())
    FailAt(element, '"' + attribute + "\" needs " + std::to_string(sizeof...(numbers)) + " number(s)");
}

VImage LoadStill(const TiXmlElement& element, const std::string& path)
{
  png_image file = {};
  file.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_file(&file, path.c_str()))
    FailAt(element, path + ": " + file.message);
  // Must be set between the two read calls. libpng then converts any PNG to 8-bit RGB, and
  // PNG_IMAGE_SIZE depends on it.
  file.format = PNG_FORMAT_RGB;
  VImage still{static_cast<int>(file.width), static_cast<int>(file.height), std::vector<uint8_t>(PNG_IMAGE_SIZE(file))};
  if (!png_image_finish_read(&file, nullptr, still.pixels.data(), 0, nullptr))
    FailAt(element, path + ": " + file.message);
  return still;
}

ShotFraming ReadFraming(const TiXmlElement& element, const std::string& attribute)
{
  ShotFraming framing;
  ReadNumbers(element, attribute, framing.center.x, framing.center.y, framing.zoom);
  // The visible part extends 0.5 / zoom to each side of the center and must stay within 0.5 of the
  // middle. With zoom 2, a center at 0.75 just fits (0.25 + 0.25), while 0.8 gives 0.55 and fails.
  // The small excess allows for rounding.
  const float farthest = std::max(std::abs(framing.center.x - 0.5f), std::abs(framing.center.y - 0.5f));
  if (framing.zoom < 1 || farthest + 0.5f / framing.zoom > 0.5001f)
    FailAt(element, '"' + attribute + "\" reaches beyond the still");
  return framing;
}

FilmShot ReadShot(const TiXmlElement& element, const std::string& stillFolder)
{
  FilmShot shot;
  shot.still = LoadStill(element, stillFolder + '/' + ReadText(element, "still"));
  ReadNumbers(element, "time", shot.start, shot.end);
  ReadNumbers(element, "fade", shot.fadeIn, shot.fadeOut);
  shot.from = ReadFraming(element, "from");
  shot.to = ReadFraming(element, "to");
  return shot;
}

// Returns 0 outside the span and 1 inside, with smooth ramps at its ends.
float GetFadeLevel(float time, float start, float end, float fadeIn, float fadeOut)
{
  // Keeps a fade of 0 seconds from dividing by zero.
  constexpr float kInstant = 1e-4f;
  const float share = std::clamp(
      std::min((time - start) / std::max(fadeIn, kInstant), (end - time) / std::max(fadeOut, kInstant)), 0.0f, 1.0f);
  // A quarter of the way into a fade, the level is 0.0625 * 2.5 = 0.156. The levels for a share
  // and for 1 - share add up to 1, so two shots that dissolve over the same span keep the full
  // brightness.
  return share * share * (3 - 2 * share);
}

// Mixes a sound file. Without the attribute "time", the file plays once from "at". With "time", it is repeated to fill
// that span.
void MixSound(const TiXmlElement& element, const std::string& dataFolder, std::vector<float>& mix)
{
  const std::string path = dataFolder + '/' + ReadText(element, "file");
  SF_INFO info = {};
  const std::unique_ptr<SNDFILE, decltype(&sf_close)> file(sf_open(path.c_str(), SFM_READ, &info), sf_close);
  // Nothing resamples the sound, so its rate must be the film's. An empty file would lead to a
  // division by zero in the modulo below.
  if (!file || info.samplerate != FilmWriter::kSampleRate || info.frames == 0)
    FailAt(element, path + " is no sound file of 44.1 kHz");
  std::vector<float> samples(static_cast<size_t>(info.frames * info.channels));
  sf_read_float(file.get(), samples.data(), std::ssize(samples));

  float decibels = 0, start = 0, end = 0, fadeIn = 0, fadeOut = 0;
  // Decibels of amplitude: -20 becomes a factor of 0.1.
  ReadNumbers(element, "gain", decibels);
  if (element.Attribute("time"))
  {
    ReadNumbers(element, "time", start, end);
    ReadNumbers(element, "fade", fadeIn, fadeOut);
  }
  else
  {
    ReadNumbers(element, "at", start);
    // Lets the fade level drop to 0 where the file ends, so it isn't repeated.
    end = start + static_cast<float>(info.frames) / FilmWriter::kSampleRate;
  }

  const auto channels = static_cast<size_t>(info.channels);
  // With a negative start, the film opens with the file's first sample, but the fade still counts
  // from the given start.
  const auto first = static_cast<size_t>(std::max(0.0f, start) * FilmWriter::kSampleRate);
  // A mono sound is heard on both sides.
  const float gain = std::pow(10.0f, decibels / 20) / (channels == 1 ? std::sqrt(2.0f) : 1);
  for (size_t frame = first; frame < mix.size() / 2; ++frame)
  {
    const float level =
        gain * GetFadeLevel(static_cast<float>(frame) / FilmWriter::kSampleRate, start, end, fadeIn, fadeOut);
    // Wraps around at the end of the file. With 1000 stereo frames, frame 1500 gives 3000 % 2000 =
    // 1000, which is the start of frame 500.
    const float* source = &samples[(frame - first) * channels % samples.size()];
    mix[2 * frame] += level * source[0];
    // The last channel is the right one in stereo and the only one in mono.
    mix[2 * frame + 1] += level * source[channels - 1];
  }
}

// Painting

// The position of a film pixel between two pixels of the still, along one axis.
struct SampleSpot
{
  size_t before;
  size_t after;
  float share;
};

std::vector<SampleSpot> FindSampleSpots(int filmSize, int stillSize, float center, float zoom)
{
  std::vector<SampleSpot> spots;
  for (int i = 0; i < filmSize; ++i)
  {
    // Measures from pixel centers. For 4 film pixels across a still of 8 with center 0.5 and zoom
    // 1, pixel 0 lies at 0.125 * 8 - 0.5 = 0.5, halfway between still pixels 0 and 1.
    const float fraction = center + ((static_cast<float>(i) + 0.5f) / static_cast<float>(filmSize) - 0.5f) / zoom;
    // Beyond the outermost pixel centers, the edge pixel is repeated. The lower limit also keeps a
    // negative number out of the cast to size_t.
    const float position = std::max(0.0f, fraction * static_cast<float>(stillSize) - 0.5f);
    const size_t last = static_cast<size_t>(stillSize) - 1, before = std::min(static_cast<size_t>(position), last);
    spots.push_back({before, std::min(before + 1, last), position - static_cast<float>(before)});
  }
  return spots;
}

// Adds the shot to the picture. It is resampled bilinearly, so that slow moves don't jerk.
void AddShot(VImage& picture, const FilmShot& shot, float time)
{
  const float level = GetFadeLevel(time, shot.start, shot.end, shot.fadeIn, shot.fadeOut);
  if (level == 0)
    return;
  // A level above 0 means that time lies between start and end, so the divisor is positive.
  const float progress = (time - shot.start) / (shot.end - shot.start);
  const hkvVec2 center = shot.from.center + (shot.to.center - shot.from.center) * progress;
  // Blends the visible extent 1 / zoom, not the zoom, so the edges of the view move evenly and
  // stay within the still if both framings do. Halfway from 1 to 2, the zoom is 1 / 0.75 = 1.33.
  const float zoom = 1 / std::lerp(1 / shot.from.zoom, 1 / shot.to.zoom, progress);
  const std::vector<SampleSpot> columns = FindSampleSpots(picture.width, shot.still.width, center.x, zoom);

  // Holds one row of the still, already blended vertically and faded, from which all columns of a
  // film row are taken. Its size is also the number of bytes in a row of the still.
  std::vector<float> line(3 * static_cast<size_t>(shot.still.width));
  uint8_t* target = picture.pixels.data();
  for (const SampleSpot& row : FindSampleSpots(picture.height, shot.still.height, center.y, zoom))
  {
    const uint8_t* above = &shot.still.pixels[row.before * line.size()];
    const uint8_t* below = &shot.still.pixels[row.after * line.size()];
    for (size_t i = 0; i < line.size(); ++i)
      line[i] = level * ((1 - row.share) * above[i] + row.share * below[i]);
    for (const SampleSpot& column : columns)
      for (size_t channel = 0; channel < 3; ++channel, ++target)
      {
        // The result is added to what earlier shots have painted and limited to 255; 0.5 rounds it
        // to the nearest value.
        const float left = line[3 * column.before + channel], right = line[3 * column.after + channel];
        *target = static_cast<uint8_t>(std::min(255.0f, *target + left + (right - left) * column.share + 0.5f));
      }
  }
}
}

Storyboard::Storyboard(const std::string& path, const std::string& stillFolder, const std::string& dataFolder)
{
  TiXmlDocument document(path.c_str());
  if (!document.LoadFile() || !document.RootElement())
    throw std::runtime_error(path + ':' + std::to_string(document.ErrorRow()) + ": " + document.ErrorDesc());
  const TiXmlElement& film = *document.RootElement();
  ReadNumbers(film, "size", m_Width, m_Height);
  ReadNumbers(film, "seconds", m_Seconds);
  if (m_Width <= 0 || m_Height <= 0 || m_Seconds <= 0)
    FailAt(film, "a film needs a size and a length");
  // Must happen before the sounds are mixed, because MixSound stops at the end of this buffer.
  m_Sound.resize(2 * static_cast<size_t>(m_Seconds * FilmWriter::kSampleRate));

  for (const TiXmlElement* element = film.FirstChildElement(); element; element = element->NextSiblingElement())
    if (const std::string name = element->Value(); name == "shot")
      m_Shots.push_back(ReadShot(*element, stillFolder));
    else if (name == "sound")
      MixSound(*element, dataFolder, m_Sound);
    else
      FailAt(*element, '<' + name + "> does not belong here");
  // Checked only after the last sound, since it is the sum that counts.
  if (std::ranges::any_of(m_Sound, [](float sample) { return std::abs(sample) > 1; }))
    FailAt(film, "the sounds clip; lower their gain");
}

VImage Storyboard::PaintPicture(float time) const
{
  // The pixels start as zeros, so the film is black wherever no shot is visible.
  VImage picture{m_Width, m_Height, std::vector<uint8_t>(3 * static_cast<size_t>(m_Width * m_Height))};
  for (const FilmShot& shot : m_Shots)
    AddShot(picture, shot, time);
  return picture;
}

// Paints the pictures of one second on all cores, then encodes them.
void Storyboard::WriteFilm(const std::string& path) const
{
  FilmWriter writer(path, m_Width, m_Height, m_Sound);
  // A film of 2.5 seconds has 75 pictures, painted in groups of 30, 30 and 15.
  const auto frameCount = static_cast<int>(m_Seconds * FilmWriter::kFrameRate);
  for (int first = 0; first < frameCount; first += FilmWriter::kFrameRate)
  {
    std::vector<VImage> pictures(static_cast<size_t>(std::min(FilmWriter::kFrameRate, frameCount - first)));
    // Each call fills only its own element, so no lock is needed and the pictures stay in order
    // for the encoder.
    ForEachInParallel(static_cast<int>(pictures.size()), [&](int i) {
      pictures[static_cast<size_t>(i)] = PaintPicture(static_cast<float>(first + i) / FilmWriter::kFrameRate);
    });
    for (const VImage& picture : pictures)
      writer.AddPicture(picture);
  }
  writer.Finish();
}
