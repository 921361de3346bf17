/*
 * Collects the game's sound frame by frame, and adds a label whenever more instances of an event
 * play than in the frame before.
 */
#include "tests/Drive/SoundRecorder.h"

#include "Game/App/TextHelpers.h"
#include "Tools/Sounds/SoundFiles.h"

#include <fstream>

void SoundRecorder::AddFrame()
{
  std::map<VString, int> counts;
  // Taken before this frame's mix is added, so labels follow the recorded samples and not the
  // game's clock.
  const float time = ToSeconds(m_Recording.left.size());
  for (const VString& path : VSoundManager::GlobalManager().GetPlayingEvents())
    if (++counts[path] > m_PlayingCounts[path])
      m_Labels += FormatString("%.3f\t%.3f\t%s\n", time, time, path.AsChar());
  m_PlayingCounts = std::move(counts);
  m_Recording.AddLastMix();
}

void SoundRecorder::Save(const std::string& file) const
{
  WriteWavFile(file + ".wav", {&m_Recording.left, &m_Recording.right});
  std::ofstream(file + ".txt") << m_Labels;
}
