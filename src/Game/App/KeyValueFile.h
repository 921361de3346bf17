#pragma once

#include "Engine/Base/VString.h"

#include <functional>

struct KeyValueReader
{
  std::function<void(std::string_view key, std::string_view value)> onValue;  // both are trimmed
  std::function<void(const VString& text)> onWarning;
};

enum class KeyValueResult
{
  Read,
  Missing,
  Unreadable  // after a warning. Do not write over such a file: its values would be lost.
};

// Reads a file of "key=value" lines from disk. Lines that start with "#" or "//" are comments; other malformed lines
// are skipped with a warning.
KeyValueResult ReadKeyValueFile(const char* path, const KeyValueReader& reader);

// Makes a text safe to store as a value: trimmed, with line breaks replaced by blanks.
VString MakeLineValue(std::string_view text);
