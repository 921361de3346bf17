#include "Engine/Base/Utf8.h"

char32_t VTakeCharacter(std::string_view& text)
{
  const unsigned char first = static_cast<unsigned char>(text.front());
  const size_t length = first < 0x80 ? 1 : first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  // Smallest code point of each length; lower ones are overlong encodings.
  constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};

  char32_t character = length == 1 ? first : first & (0x7F >> length);
  size_t taken = 1;
  while (taken < length && taken < text.size() && VIsContinuationByte(text[taken]))
    character = character << 6 | (static_cast<unsigned char>(text[taken++]) & 0x3F);

  const bool isStart = !VIsContinuationByte(text.front()) && first < 0xF8;
  const bool isSurrogate = character >= 0xD800 && character < 0xE000;
  if (!isStart || taken < length || character < kSmallest[length] || character > 0x10FFFF || isSurrogate)
  {
    text.remove_prefix(1);
    return kReplacementCharacter;
  }
  text.remove_prefix(length);
  return character;
}
