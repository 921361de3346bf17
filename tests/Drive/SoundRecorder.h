#pragma once

#include "Engine/Base/VString.h"
#include "tests/Support/SoundRecording.h"

#include <map>

// Keeps what the game plays, and which sound events begin when.
class SoundRecorder
{
public:
  void AddFrame();

  // Writes FILE.wav and, for sound editors, its label track FILE.txt; throws a std::runtime_error when it can't.
  void Save(const std::string& file) const;

private:
  SoundRecording m_Recording;
  std::map<VString, int> m_PlayingCounts;  // of the last frame, by event path
  std::string m_Labels;
};
