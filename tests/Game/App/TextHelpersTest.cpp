/*
 * Pins down the edge cases of the text functions: empty input, separators at the ends, overflow,
 * stray characters and missing files. The parsers return whether they succeeded and write their
 * result to an argument, so the tables check both. The variables start with a value that differs
 * from the expected one, which proves that they are written even on failure. The last test works
 * on real files in a temporary folder.
 */
#include "Engine/Base/Files/Files.h"
#include "Game/App/TextHelpers.h"

#include <cfloat>
#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

TEST(TextHelpers, Splits)
{
  // A separator at the end yields an empty last part. The third argument drops empty parts, so an
  // empty text gives one part without it and none with it.
  EXPECT_THAT(SplitString("a,,b,", ','), ElementsAre("a", "", "b", ""));
  EXPECT_THAT(SplitString("a,,b,", ',', true), ElementsAre("a", "b"));
  EXPECT_THAT(SplitString(" a , b", ','), ElementsAre(" a ", " b"));
  EXPECT_THAT(SplitString("", ','), ElementsAre(""));
  EXPECT_THAT(SplitString("", ',', true), IsEmpty());
  // Splits at a backslash followed by the letter n. The real line break stays in the text, here at
  // the start of "three".
  EXPECT_THAT(SplitAtEscapedNewlines("one\\ntwo\\n\nthree"), ElementsAre("one", "two", "\nthree"));
  EXPECT_THAT(SplitAtEscapedNewlines("one"), ElementsAre("one"));
}

TEST(TextHelpers, Trims)
{
  std::string text = " \t\r\n\v\f a b \f\v\n\r\t ";
  TrimLeft(text);
  EXPECT_EQ(text, "a b \f\v\n\r\t ");
  TrimRight(text);
  EXPECT_EQ(text, "a b");
  VString blanks = "  ";
  TrimLeft(blanks);
  EXPECT_EQ(blanks, "");
}

TEST(TextHelpers, TokenizesKeysAndValues)
{
  // The old entry must vanish, because the map is emptied first, even for a null text.
  std::map<VString, VString> tokens = {{"old", "entry"}};
  // Pairs are split at the first equals sign before the percent codes are decoded, so an encoded
  // separator survives as text. Decoding happens once: %253D becomes %3D, not an equals sign.
  // Blanks are kept, and the later "a" wins.
  TokenizeString("a=1;no sign;b=x=y; c = 2 ;a=3;%3D%2C=%3B%253D;d=", tokens);
  EXPECT_THAT(tokens,
              ElementsAre(Pair(" c ", " 2 "), Pair("=,", ";%3D"), Pair("a", "3"), Pair("b", "x=y"), Pair("d", "")));
  TokenizeString(nullptr, tokens);
  EXPECT_THAT(tokens, IsEmpty());
}

TEST(TextHelpers, ParsesBools)
{
  const struct
  {
    const char* text;
    bool succeeds, value;
  } cases[] = {{"0", true, false},    {"1", true, true},      {"False", true, false}, {"TRUE", true, true},
               {"yes", false, false}, {"on", false, false},   {"", false, false},     {"10", false, false},
               {" 1", false, false},  {"true ", false, false}};
  for (const auto& [text, succeeds, expected] : cases)
  {
    // Starting with the opposite shows that a failure writes false, too.
    bool value = !expected;
    EXPECT_EQ(ParseBool(text, value), succeeds) << text;
    EXPECT_EQ(value, expected) << text;
  }
}

TEST(TextHelpers, ParsesWholeNumbers)
{
  constexpr int kDefault = 77;
  // Empty text counts as a valid 0, while a lone minus sign fails. The limits of int are accepted,
  // and one above the maximum gives the default instead of wrapping around.
  const struct
  {
    const char* text;
    bool succeeds;
    int value;
  } cases[] = {
      {"", true, 0},
      {"42", true, 42},
      {"-007", true, -7},
      {"2147483647", true, 2147483647},
      {"-2147483648", true, -2147483647 - 1},
      {"2147483648", false, kDefault},
      {"+1", false, kDefault},
      {" 1", false, kDefault},
      {"1.0", false, kDefault},
      {"12x", false, kDefault},
      {"-", false, kDefault},
      {"0x10", false, kDefault},
  };
  for (const auto& [text, succeeds, expected] : cases)
  {
    int value = 5;
    EXPECT_EQ(ParseInt(text, value, kDefault), succeeds) << text;
    EXPECT_EQ(value, expected) << text;
    // The short form can't report a failure and returns 0 for it.
    EXPECT_EQ(ParseInt(text), succeeds ? expected : 0) << text;
  }
  int64_t large = 5;
  EXPECT_TRUE(ParseInt64("-9000000000000000000", large));
  EXPECT_EQ(large, -9000000000000000000);
  EXPECT_FALSE(ParseInt64("9000000000000000000000", large));
}

TEST(TextHelpers, ParsesFloats)
{
  constexpr float kDefault = FLT_MAX;
  // A comma may replace the decimal point and one f may follow the number, but exponents and the
  // names of infinity and NaN are refused.
  const struct
  {
    const char* text;
    bool succeeds;
    float value;
  } cases[] = {
      {"", true, 0},
      {"1.5", true, 1.5f},
      {"1,5f", true, 1.5f},
      {"+.25", true, 0.25f},
      {"-3.", true, -3},
      {"0.1", true, 0.1f},
      {"1e5", false, kDefault},
      {"1.2.3", false, kDefault},
      {"1,2.3", false, kDefault},
      {" 1", false, kDefault},
      {"1 ", false, kDefault},
      {"+-1", false, kDefault},
      {"1f0", false, kDefault},
      {"1ff", false, kDefault},
      {"f", false, kDefault},
      {".", false, kDefault},
      {"-", false, kDefault},
      {"inf", false, kDefault},
      {"infinity", false, kDefault},
      {"nan", false, kDefault},
      {"NaN", false, kDefault},
      {"INF", false, kDefault},
  };
  for (const auto& [text, succeeds, expected] : cases)
  {
    float value = 5;
    EXPECT_EQ(ParseFloat(text, value, kDefault), succeeds) << text;
    EXPECT_EQ(value, expected) << text;
  }
}

TEST(TextHelpers, CutsWithinTheText)
{
  // The arguments are start and length. From 6, only "or" is left of the ten characters asked for.
  EXPECT_EQ(Substring("corridor", 2, 3), "rri");
  EXPECT_EQ(Substring("corridor", 6, 10), "or");
  EXPECT_EQ(Substring("corridor", 20, 1), "");
  EXPECT_EQ(Substring("corridor", 2, -1), "");
  EXPECT_TRUE(StringEndsWith("a.XML", ".XML"));
  EXPECT_FALSE(StringEndsWith("a.XML", ".xml"));
  EXPECT_TRUE(StringEndsWith("", ""));
}

TEST(TextHelpers, ReadsLines)
{
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "ReadFileLines";
  std::filesystem::create_directories(folder);
  // Binary mode keeps the line ends as written. One carriage return before a line feed belongs to
  // the line end, a second one to the text, and the final line feed starts no further line.
  std::ofstream(folder / "lines.txt", std::ios::binary) << "one\r\n\r\n two\r\r\nthree\n";
  std::ofstream(folder / "open.txt", std::ios::binary) << "one\ntwo";
  ASSERT_TRUE(Vision::File.AddDataDirectory(folder.c_str()));

  std::vector<VString> lines;
  EXPECT_TRUE(ReadFileLines("lines.txt", lines));
  EXPECT_THAT(lines, ElementsAre("one", "", " two\r", "three"));
  EXPECT_TRUE(ReadFileLines("open.txt", lines));
  EXPECT_THAT(lines, ElementsAre("one", "two"));
  // A missing file also empties the list, so no lines of the file before remain.
  EXPECT_FALSE(ReadFileLines("missing.txt", lines));
  EXPECT_THAT(lines, IsEmpty());
  std::filesystem::remove_all(folder);
}
