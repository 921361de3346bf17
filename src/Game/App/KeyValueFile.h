#pragma once

#include "Engine/Base/VString.h"

#include <functional>

struct KeyValueReader
{
  std::function<void(std::string_view key, std::string_view value)> onValue;  // without the blanks around them
  std::function<void(const VString& text)> onWarning;
};

enum class KeyValueResult
{
  Read,
  Missing,
  Unreadable  // after a warning. Do not write over such a file: its values would be lost.
};

// Reads a plain file of lines "key=value". Lines that begin with "#" or "//" are comments. What is no such line is
// skipped with a warning.
KeyValueResult ReadKeyValueFile(const char* path, const KeyValueReader& reader);

// The text as such a line can hold it: without line breaks, and without blanks around it.
VString MakeLineValue(std::string_view text);
