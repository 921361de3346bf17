#include "Engine/Base/VString.h"

#include <set>

#include <gtest/gtest.h>

TEST(VString, ComparesAndConvertsAsciiLettersOnly)
{
  const struct
  {
    const char* left;
    const char* right;
    int difference;
  } cases[] = {
      {"Zone", "zONE", 0}, {"a", "B", -1},          {"door", "doormat", -'m'},
      {"", "", 0},         {"_a", "Aa", '_' - 'a'}, {"Ä", "ä", -32},
  };
  for (const auto& [left, right, difference] : cases)
    EXPECT_EQ(CompareNoCase(left, right), difference) << left << " " << right;

  EXPECT_EQ(VString("Grüße ÄÖ").ToUpper(), "GRüßE ÄÖ");
  EXPECT_EQ(ToLowerCopy("Grüße ÄÖ"), "grüße ÄÖ");
  EXPECT_TRUE(VString("textures\\Wall.DDS").ContainsI("wall.dds"));
  EXPECT_FALSE(VString("textures\\Wall.DDS").Contains("wall.dds"));
  const std::set<VString, VLessI> names = {"Guard", "GUARD", "avatar"};
  EXPECT_EQ(names.size(), 2u);
  EXPECT_TRUE(names.contains("Avatar"));
}

TEST(VString, PartsStayWithinTheText)
{
  const VString text = "corridor";
  EXPECT_EQ(text.Mid(4), "idor");
  EXPECT_EQ(text.Mid(4, 2), "id");
  EXPECT_EQ(text.Mid(-3, 2), "co");
  EXPECT_EQ(text.Mid(20, 2), "");
  EXPECT_EQ(text.Find("r"), 2);
  EXPECT_EQ(text.Find("r", 4), 7);
  EXPECT_EQ(text.Find("r", 20), -1);
  EXPECT_STREQ(VString(static_cast<const char*>(nullptr)).AsChar(), "");
}

// The formats are in variables, because the compiler understands "%I64d" differently.
TEST(VString, FormatsSixtyFourBitNumbers)
{
  const struct
  {
    const char* format;
    const char* result;
  } cases[] = {
      {"%I64d", "-5000000000"},
      {"id %-12I64d|", "id -5000000000 |"},
      {"%%I64d %I64x", "%I64d fffffffed5fa0e00"},
      {"%lld I64", "-5000000000 I64"},
  };
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
  for (const auto& [format, result] : cases)
    EXPECT_EQ(FormatString(format, -5000000000ll), result) << format;
#pragma GCC diagnostic pop
}

TEST(VString, FormatsWithoutLimitAndFromItself)
{
  for (const size_t length : {511u, 512u, 513u, 200000u})
  {
    const std::string letters(length, 'x');
    EXPECT_EQ(FormatString("%s", letters.c_str()), letters);
  }
  VString text = "door";
  text.Format("%s_%i_%s", text.AsChar(), 7, text.AsChar());
  EXPECT_EQ(text, "door_7_door");
}

TEST(VString, HashIsTheOneInStoredFiles)
{
  EXPECT_EQ(VHashString::GetHash(""), 0x811C9DC5u);
  EXPECT_EQ(VHashString::GetHash("a"), 0xE40C292Cu);
  EXPECT_EQ(VHashString::GetHash("foobar"), 0xBF9CF968u);
}
