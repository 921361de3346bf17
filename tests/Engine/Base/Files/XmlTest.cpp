/*
 * Checks how XML text becomes a TiXmlDocument: what is kept, replaced or refused, and how
 * attributes and numbers are read from the result. The fixture adds its folder to the shared
 * Vision::File, where LoadXml finds the names, and removes it afterwards. Load() writes test.xml
 * and reads it into the test's only document, so elements from an earlier call must not be used
 * after the next one.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
class XmlTest : public testing::Test
{
protected:
  // Added with true because test.xml is written again between loads, and each load has to see the
  // newest text.
  XmlTest() { Vision::File.AddDataDirectory(m_Folder.GetPath(), true); }
  // Vision::File outlives the test, so a folder left in it would affect later tests.
  ~XmlTest() override { Vision::File.RemoveDataDirectory(m_Folder.GetPath()); }

  bool Load(std::string_view content)
  {
    m_Folder.Write("test.xml", content);
    return LoadXml(m_Document, "test.xml");
  }
  TiXmlElement* GetRoot() { return m_Document.FirstChildElement(); }

  TempFolder m_Folder;
  TiXmlDocument m_Document;
};

std::string Repeat(std::string_view text, int count)
{
  std::string result;
  while (count-- > 0)
    result += text;
  return result;
}
}

TEST_F(XmlTest, DocumentsKeepWhatLoadersAskFor)
{
  // The text begins with a UTF-8 byte order mark but declares another encoding. Neither may change
  // how the bytes are read.
  ASSERT_TRUE(
      Load("\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"iso-8859-1\"?>\r\n"
           "<Settings b='2 &gt; 1' a='\xC3\xBC'/>\r\n"
           "<Modes>\r\n  <Walk>one   two\r\nthree</Walk></Modes>"));
  const TiXmlElement* settings = GetRoot();
  ASSERT_TRUE(settings);
  EXPECT_STREQ(settings->FirstAttribute()->Name(), "b");
  EXPECT_STREQ(settings->Attribute("b"), "2 > 1");
  EXPECT_STREQ(settings->Attribute("a"), "\xC3\xBC") << "always UTF-8, whatever the file says";
  EXPECT_EQ(settings->GetText(), nullptr);
  const TiXmlElement* modes = settings->NextSiblingElement();
  ASSERT_TRUE(modes) << "several elements may stand at the top";
  // Rows count from 1 and "\r\n" ends one row: the declaration is in row 1, Settings in 2, Modes
  // in 3 and Walk in 4.
  EXPECT_EQ(modes->FirstChildElement("Walk")->Row(), 4);
  EXPECT_STREQ(modes->FirstChildElement("Walk")->GetText(), "one two three");
  EXPECT_STREQ(m_Document.Value(), "test.xml");
}

TEST_F(XmlTest, FailuresSayWhy)
{
  EXPECT_FALSE(LoadXml(m_Document, "missing.xml"));
  EXPECT_STREQ(m_Document.ErrorDesc(), "Failed to open file");
  EXPECT_STREQ(m_Document.Value(), "missing.xml");

  EXPECT_FALSE(Load("<a>\n<b>\n</a>"));
  EXPECT_EQ(m_Document.ErrorRow(), 3);
  // The explicit lengths keep the null characters in the text, which would otherwise end at the
  // first one. The last two texts break off within a character and within an entity.
  for (const std::string_view content :
       {std::string_view(""), std::string_view("<a>\0</a>", 8), std::string_view("\xFF\xFE<\0a\0/\0>\0", 10),
        std::string_view("<a b='\xC3"), std::string_view("<a>&#x41")})
    EXPECT_FALSE(Load(content));

  ASSERT_TRUE(Load("<a/>")) << "a document may be used again";
  EXPECT_EQ(GetRoot()->NextSibling(), nullptr);
}

TEST_F(XmlTest, BytesOfOtherEncodingsAreReportedAndReplaced)
{
  const HeardErrors warnings;
  ASSERT_TRUE(Load("<a>\n<b name='M\xFCnster' end='\xC3'/></a>"));
  EXPECT_STREQ(GetRoot()->FirstChildElement()->Attribute("name"), "M?nster");
  EXPECT_STREQ(GetRoot()->FirstChildElement()->Attribute("end"), "?");
  // Both bad bytes share one report, which gives their number and the line.
  ASSERT_EQ(warnings.GetTexts().size(), 1u);
  EXPECT_EQ(warnings.GetTexts()[0], "LoadXml: 'test.xml' is not in UTF-8 (line #2): 2 bytes are read as '?'.");
}

// The reader must refuse nesting that would crash the parser, even if simple counting does not detect it.
TEST_F(XmlTest, NestingIsLimited)
{
  // 200 levels are allowed. The second text has far more tags but is never more than two levels
  // deep, so it fails if end tags, "<b/>" or the comment are counted wrongly.
  EXPECT_TRUE(Load(Repeat("<a>", 200) + Repeat("</a>", 200)));
  EXPECT_TRUE(Load(Repeat("<a><b/><c>text</c></a><!-- <a> -->", 1000)));
  // Each text opens one more real element per repetition, and most hide this from a simple count,
  // for example with an end tag inside a comment, an attribute or CDATA.
  for (const std::string_view level :
       {"<a>\n", "<a><!-- </a> -->", "<a b='</a>'>", "<a><![CDATA[</a>]]>",
        "<a><?xml version='><!--'?><a><?xml version='-->'?>", "<a b='/'>", "<\xC3\xBC>", "<a>&#x41 <!-- &#x41;<a> -->"})
  {
    // The elements are never closed, so a refusal alone proves little. What matters is that the
    // call returns at all from 100000 levels.
    EXPECT_FALSE(Load(Repeat(level, 100000))) << level;
  }
  EXPECT_FALSE(Load(Repeat("<a>\n", 100000)));
  // Each line opens one level, so 256 levels pass and the 257th is refused.
  EXPECT_EQ(m_Document.ErrorRow(), 257) << "the line where it gets too deep";
}

TEST_F(XmlTest, HelperExchangesAttributes)
{
  ASSERT_TRUE(Load("<dialog x='12.5px' count=' 7' title='Menu'><button/></dialog>"));
  float x = 1.0f;
  int count = 1;
  VString title;
  // The last argument gives the direction: false reads the attribute into the variable, true
  // writes the variable to the attribute.
  EXPECT_TRUE(XMLHelper::Exchange_Float(GetRoot(), "x", x, false));
  EXPECT_TRUE(XMLHelper::Exchange_Int(GetRoot(), "count", count, false));
  EXPECT_TRUE(XMLHelper::Exchange_String(GetRoot(), "title", title, false));
  EXPECT_EQ(x, 12.5f);
  EXPECT_EQ(count, 7);
  EXPECT_EQ(title, "Menu");

  TiXmlElement* button = XMLHelper::SubNode(GetRoot(), "button");
  EXPECT_FALSE(XMLHelper::Exchange_Float(button, "x", x, false));
  // There is no node "none", so even writing has to fail.
  EXPECT_FALSE(XMLHelper::Exchange_Float(XMLHelper::SubNode(button, "none"), "x", x, true));
  EXPECT_EQ(x, 12.5f);
  // 0.1 has no exact binary form, so the written text needs enough digits to give back the same
  // float.
  x = 0.1f;
  EXPECT_TRUE(XMLHelper::Exchange_Float(button, "x", x, true));
  x = 0.0f;
  EXPECT_TRUE(XMLHelper::Exchange_Float(button, "x", x, false));
  EXPECT_EQ(x, 0.1f);
}

TEST_F(XmlTest, AMistypedNumberIsNamedWithItsLineAndItsStartCounts)
{
  // The column number is what the variable holds afterwards. "12cm" still gives 12 and "1,5" gives
  // 1, but both are reported. Without a usable start, as in "l400" with its letter l, or with a
  // value too large for a float, the 7 stays.
  const struct
  {
    const char* text;
    float number;  // the variable is 7 before
    bool isSound;
  } cases[] = {{"12", 12, true},    {" -0.5 ", -0.5f, true}, {"+1.5f", 1.5f, true}, {"1e3", 1000, true},
               {"12cm", 12, false}, {"1,5", 1, false},       {"l400", 7, false},    {"", 7, false},
               {"1e99", 7, false},  {"nan", 7, false}};
  for (const auto& test : cases)
  {
    // Created anew for each row, so it holds only this row's reports.
    const HeardErrors errors;
    ASSERT_TRUE(Load(FormatString("<a>\n<b>%s</b></a>", test.text).View()));
    float number = 7;
    EXPECT_EQ(ReadXmlChild(*GetRoot(), "b", number), test.isSound) << test.text;
    EXPECT_EQ(number, test.number) << test.text;
    const VString heard = errors.GetTexts().empty() ? VString() : errors.GetTexts().front();
    // A report has to name the file, row 2, where <b> stands, and the text as it was typed.
    EXPECT_EQ(heard.Contains(FormatString("test.xml:2: b=\"%s\"", test.text)), !test.isSound) << test.text;
    EXPECT_EQ(heard.IsEmpty(), test.isSound) << test.text;
  }
}
