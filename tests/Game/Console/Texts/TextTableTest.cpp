/*
 * Checks how a table of texts is read from CSV files, how placeholders and variants are resolved,
 * and how lip sync data is attached to the texts. The fixture registers a temporary folder as data
 * directory, and its Load writes texts.csv before the table reads the folder. Other files
 * therefore have to be written before Load is called.
 */
#include "Engine/Base/Files/Files.h"
#include "Game/Console/Texts/TextTable.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>

namespace
{
class TextTableTest : public testing::Test
{
protected:
  TextTableTest() { Vision::File.AddDataDirectory(m_Folder.GetPath(), true); }
  ~TextTableTest() override { Vision::File.RemoveDataDirectory(m_Folder.GetPath()); }

  void Load(std::string_view texts)
  {
    m_Folder.Write("texts.csv", texts);
    m_Table.Load();
  }

  TempFolder m_Folder;
  TextTable m_Table;
  HeardErrors m_Warnings;
};

// The length is spelled out part by part because the data contains zero bytes, at which a view
// made from the bare literal would end.
constexpr std::string_view kLipSync(
    "VLIP\2\0\0\0"
    "hello\0\2\0\1\0\x64\0\x0A\0\xC8\0"
    "bye\0\1\0\4\0\x01\0",
    8 + 6 + 2 + 8 + 4 + 2 + 4);
}

TEST_F(TextTableTest, RowsAreTextsByTheirIds)
{
  m_Folder.Write("texts_common.csv", "name,Vael\ntitle,common\n");
  Load(
      "\xEF\xBB\xBFtitle,\"Hello, \"\"you\"\"\"\r\n"
      "\r\n"
      "long,\"one\r\ntwo\\nthree\"\r\n"
      "empty,\n"
      "last,end");
  EXPECT_EQ(m_Table.GetText("name"), "Vael");
  EXPECT_EQ(m_Table.GetText("title"), "Hello, \"you\"") << "the later file wins";
  EXPECT_EQ(m_Table.GetText("long"), "one\ntwo\nthree");
  EXPECT_TRUE(m_Table.HasText("empty"));
  EXPECT_EQ(m_Table.GetText("last"), "end");
  EXPECT_THAT(m_Warnings.GetTexts(), testing::IsEmpty());

  // Ids are case-sensitive. Asking twice for the same missing id gives a single warning.
  EXPECT_EQ(m_Table.GetText("Title"), "");
  EXPECT_EQ(m_Table.GetText("Title"), "");
  EXPECT_THAT(m_Warnings.GetTexts(), testing::ElementsAre("TextTable::GetText: there is no text 'Title'."));
}

TEST_F(TextTableTest, BrokenRowsAreReportedAndSkipped)
{
  Load(
      "a,\"x\ny\"\n"
      "no comma\n"
      "b,one,two\n"
      ",no id\n"
      "c,\"x\"y\n"
      "d,%s\n"
      "e,\"never closed\n"
      "f,f\n");
  const auto warn = [](int line) {
    return FormatString("TextTable::LoadTexts: 'texts.csv', line %i is not of the form id,text and is skipped.", line);
  };
  EXPECT_THAT(m_Warnings.GetTexts(), testing::ElementsAre(warn(3), warn(4), warn(5), warn(6), warn(8)));
  EXPECT_EQ(m_Table.GetText("d"), "%s");
  EXPECT_EQ(m_Table.GetText("f"), "f");
}

TEST_F(TextTableTest, TextsHoldArgumentsAndOtherTexts)
{
  Load(
      "left,{0} of {0} {name}\n"
      "name,saves\n"
      "nested,[{left}] {unknown {name} {\n"
      "circle,({circle})\n"
      "doubled,{doubled}{doubled}{doubled}{doubled}{doubled}{doubled}{doubled}{doubled}{doubled}{doubled}\n");
  // The inserted argument isn't searched for placeholders again, or its own {0} would be replaced
  // endlessly. Names of other texts stay as they are here; ResolveText replaces those.
  EXPECT_EQ(m_Table.GetTextWithArgument("left", "{0}3"), "{0}3 of {0}3 {name}");
  EXPECT_EQ(m_Table.ResolveText("nested"), "[{0} of {0} saves] {unknown saves {");
  EXPECT_EQ(m_Table.ResolveText("circle"), "((((((((({circle})))))))))");
  // Each level multiplies the references by ten, so a limit on depth alone could still let the
  // text grow huge.
  EXPECT_LT(m_Table.ResolveText("doubled").GetLength(), 100000);
  EXPECT_EQ(m_Table.ResolveText("missing"), "");
}

TEST_F(TextTableTest, VariantsCountFromOneWithoutGaps)
{
  Load("quip_v1,a\nquip_v2,b\nquip_v4,c\nplain,d\n");
  // Counting stops at the missing quip_v3, so quip_v4 is never chosen.
  EXPECT_EQ(m_Table.CountVariants("quip"), 2);
  for (int i = 0; i < 20; ++i)
    EXPECT_THAT(m_Table.GetRandomVariantId("quip").AsChar(),
                testing::AnyOf(testing::StrEq("quip_v1"), testing::StrEq("quip_v2")));
  EXPECT_EQ(m_Table.GetRandomVariantId("plain"), "");
}

TEST_F(TextTableTest, LipSyncGoesWithItsText)
{
  m_Folder.Write("lipsync.dat", kLipSync);
  Load("hello,Hello.\n");
  const LipSync hello = m_Table.GetLipSync("hello");
  EXPECT_EQ(hello.text, "Hello.");
  ASSERT_EQ(hello.keys.size(), 2u);
  EXPECT_EQ(hello.keys[1].viseme, 10);
  EXPECT_EQ(hello.keys[1].endTime, 200);
  EXPECT_EQ(m_Table.GetLipSync("bye").keys.size(), 1u);
  EXPECT_TRUE(m_Table.GetLipSync("missing").keys.empty());
}

TEST_F(TextTableTest, DamagedLipSyncKeepsWhatIsWhole)
{
  // Cuts the data at every length. The entry of hello is whole from byte 24 on, which is 8 + 6 + 2
  // + 8; any shorter file gives it no keys at all instead of some of them.
  for (size_t length = 0; length < kLipSync.size(); ++length)
  {
    m_Warnings.Forget();
    m_Folder.Write("lipsync.dat", kLipSync.substr(0, length));
    Load("hello,Hello.\n");
    EXPECT_EQ(m_Warnings.GetTexts().size(), 1u) << length;
    EXPECT_EQ(m_Table.GetLipSync("hello").keys.size(), length < 24 ? 0u : 2u) << length;
  }
  std::string unknownShape(kLipSync);
  // Byte 16, after 8 + 6 + 2, is the first of hello's keys. The bad value costs hello its keys,
  // but bye behind it is still read.
  unknownShape[16] = 11;
  m_Folder.Write("lipsync.dat", unknownShape);
  Load("hello,Hello.\n");
  EXPECT_TRUE(m_Table.GetLipSync("hello").keys.empty());
  EXPECT_EQ(m_Table.GetLipSync("bye").keys.size(), 1u);
}
