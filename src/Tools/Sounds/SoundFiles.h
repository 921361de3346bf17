#pragma once

#include "Tools/Sounds/Synthesis/Wave.h"

#include <string>

// These functions create missing folders, and throw a std::runtime_error when the file can't be written. Effects are
// WAV files, because Vorbis raises their peaks and makes short loops click.
void WriteWavFile(const std::string& path, const std::vector<const Wave*>& channels);
// Quality from 0 to 1.
void WriteOggFile(const std::string& path, const std::vector<const Wave*>& channels, double quality);
