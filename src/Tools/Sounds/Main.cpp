// Synthesises the game's sounds from the recipes and the score in SOURCES.
//
//   VaelSounds effects SOURCES DATA                writes DATA/sfx and the event file
//   VaelSounds music SOURCES DATA                  writes DATA/music
//   VaelSounds voices SOURCES TEXTS.csv FOLDER     writes cries and spoken lines

#include "Tools/Sounds/SoundMaker.h"

#include <cstdio>
#include <stdexcept>

int main(int argumentCount, char** arguments)
try
{
  const std::string command = argumentCount > 1 ? arguments[1] : "";
  if (command == "effects" && argumentCount == 4)
    MakeEffects(arguments[2], arguments[3]);
  else if (command == "music" && argumentCount == 4)
    MakeMusic(arguments[2], arguments[3]);
  else if (command == "voices" && argumentCount == 5)
    MakeVoices(arguments[2], arguments[3], arguments[4]);
  else
    throw std::runtime_error("usage: VaelSounds effects|music SOURCES DATA, or voices SOURCES TEXTS.csv FOLDER");
  return 0;
}
catch (const std::exception& error)
{
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
