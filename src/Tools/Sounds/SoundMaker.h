#pragma once

#include <string>

// Each reads "sounds.txt" or "music.txt" in the source folder, uses all cores, and throws at the first mistake.
void MakeEffects(const std::string& sourceFolder, const std::string& dataFolder);  // and the event file
void MakeMusic(const std::string& sourceFolder, const std::string& dataFolder);
// The cries, and a mutter for every spoken line ("quip_..." and "dlg_...") of the text table.
void MakeVoices(const std::string& sourceFolder, const std::string& textFile, const std::string& voiceFolder);
