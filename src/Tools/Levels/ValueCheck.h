#pragma once

#include <filesystem>
#include <string>
#include <vector>

// A file that defines a part of the game. The check warns with file and line about mistyped values, because the game's
// own reader reads the file, and about sound events that aren't there. It needs the game's globals.
struct ValueFile
{
  std::string path;  // relative to the data directory that has the file
  void (*read)(const char* path);

  void Check() const;
};

std::vector<ValueFile> GetValueFiles(const std::filesystem::path& source);  // those in the folder "data/game"
