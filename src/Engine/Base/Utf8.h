#pragma once

#include <string_view>

inline constexpr char32_t kReplacementCharacter = 0xFFFD;

// Removes and returns the first code point of a non-empty text. An invalid byte is consumed on its own and returns
// kReplacementCharacter.
char32_t VTakeCharacter(std::string_view& text);

inline bool VIsContinuationByte(char byte)
{
  return (static_cast<unsigned char>(byte) & 0xC0) == 0x80;
}
