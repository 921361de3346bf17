#pragma once

#include <string_view>

inline constexpr char32_t kReplacementCharacter = 0xFFFD;

// Takes the next character off a text that is not empty. A byte that belongs to no valid character is taken alone and
// gives kReplacementCharacter.
char32_t VTakeCharacter(std::string_view& text);

inline bool VIsContinuationByte(char byte)
{
  return (static_cast<unsigned char>(byte) & 0xC0) == 0x80;
}
