#pragma once

#include <string>

// These functions read "sounds.txt" or "music.txt" in the source folder and use all cores. They throw at the first
// mistake.
void MakeEffects(const std::string& sourceFolder, const std::string& dataFolder);  // also writes the event file
void MakeMusic(const std::string& sourceFolder, const std::string& dataFolder);
// Makes the cries, and a mutter for every spoken line ("quip_..." and "dlg_...") of the text table.
void MakeVoices(const std::string& sourceFolder, const std::string& textFile, const std::string& voiceFolder);
