#pragma once

#include <string>

// Small pictures that the game loads by fixed names. False after a warning.
bool WriteNamedPictures(const std::string& dataFolder);
