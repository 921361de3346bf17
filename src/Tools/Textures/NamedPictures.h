#pragma once

#include <string>

// Writes the small textures that the game loads by fixed names. Warns and returns false on failure.
bool WriteNamedPictures(const std::string& dataFolder);
