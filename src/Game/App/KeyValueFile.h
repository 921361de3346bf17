#pragma once

#include "Engine/Base/VString.h"

#include <functional>

struct KeyValueReader
{
  // Called for each line; key and value are trimmed.
  std::function<void(std::string_view key, std::string_view value)> onValue;
  std::function<void(const VString& text)> onWarning;
};

enum class KeyValueResult
{
  Read,
  Missing,
  Unreadable  // A warning was printed. Don't write to such a file, because its values would be lost.
};

// Reads a file of "key=value" lines from disk. Lines that start with "#" or "//" are comments; other malformed lines
// are skipped with a warning.
KeyValueResult ReadKeyValueFile(const char* path, const KeyValueReader& reader);

// Makes a text safe to store as a value: trims it and replaces line breaks by blanks.
VString MakeLineValue(std::string_view text);
