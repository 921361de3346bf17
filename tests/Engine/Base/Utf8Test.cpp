#include "Engine/Base/Utf8.h"

#include <gtest/gtest.h>

static std::u32string Decode(std::string_view text)
{
  std::u32string characters;
  while (!text.empty())
    characters += VTakeCharacter(text);
  return characters;
}

TEST(Utf8, GivesCharactersOfEveryLength)
{
  EXPECT_EQ(Decode("a\xC3\xA4\xE2\x82\xAC\xF0\x9F\x98\x80z"), U"a\u00E4\u20AC\U0001F600z");
}

TEST(Utf8, GivesAMarkForEachBrokenByte)
{
  struct Case
  {
    const char* name;
    const char* text;
    size_t marks;
  };
  for (const Case& broken : {
           Case{"continuation without start", "\x80", 1},
           Case{"start without continuation", "\xC3", 1},
           Case{"cut off", "\xE2\x82", 2},
           Case{"longer than needed", "\xC0\x80", 2},
           Case{"half of a surrogate pair", "\xED\xA0\x80", 3},
           Case{"beyond the last character", "\xF4\x90\x80\x80", 4},
           Case{"byte that never occurs", "\xFF", 1},
       })
    EXPECT_EQ(Decode(std::string(broken.text) + "a"), std::u32string(broken.marks, kReplacementCharacter) + U'a')
        << broken.name;
}
