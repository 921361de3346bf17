#pragma once

#include "Engine/Base/VString.h"
#include "tests/Support/SoundRecording.h"

#include <map>

// Records the game's sound, and when sound events begin.
class SoundRecorder
{
public:
  void AddFrame();

  // Writes FILE.wav and its label track for sound editors, FILE.txt. Throws a std::runtime_error if this fails.
  void Save(const std::string& file) const;

private:
  SoundRecording m_Recording;
  std::map<VString, int> m_PlayingCounts;  // numbers in the last frame, by event path
  std::string m_Labels;
};
