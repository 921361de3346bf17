/*
 * Keeps the level guide in step with the program: its node table must equal what WriteNodeTable
 * returns, and each XML example must load without an error. One of the loaded examples supplies
 * the cutscene that is then played.
 */
#include "Game/Cutscenes/Cutscene.h"
#include "Tools/Levels/NodeTable.h"
#include "tests/Support/GameTest.h"

#include <fstream>
#include <sstream>

#include <gmock/gmock.h>

namespace
{
class LevelGuideTest : public GameTest
{
protected:
  static std::string ReadPage(const char* name)
  {
    std::ostringstream text;
    text << std::ifstream(std::string(VAEL_DOCS "/") + name).rdbuf();
    return text.str();
  }
};
}

TEST_F(LevelGuideTest, ListsTheNodesThatThereAre)
{
  EXPECT_TRUE(ReadPage("nodes.md") == WriteNodeTable())
      << "Nodes have changed: run build/release/VaelLevels nodes docs/nodes.md";
}

TEST_F(LevelGuideTest, HasExamplesThatWork)
{
  const std::string page = ReadPage("levels.md");
  const std::string_view mark = "```xml\n";
  int count = 0;
  for (size_t start = page.find(mark); start != page.npos; start = page.find(mark, start), ++count)
  {
    // Steps over the opening fence, so that the next fence found is the closing one and the
    // following search begins inside this example.
    start += mark.size();
    m_Data.Write("Test/yard.zone", page.substr(start, page.find("```", start) - start));
    m_Errors.Forget();
    VObjectLoader loader("Test/yard.zone", nullptr);
    loader.CreateAllObjects();
    EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
  }
  // If the fences were written differently, the loop would check nothing and still pass, so the
  // number of examples is checked too.
  EXPECT_EQ(count, 4);

  Cutscene* cutscene = Find<Cutscene>("look_around");
  RunFrames();
  cutscene->Start();
  RunFrames(2);
  EXPECT_TRUE(GetGame().IsBlocked(BlockKind::Input));
  RunSeconds(3.5f);
  EXPECT_FALSE(cutscene->IsRunning());
  EXPECT_FALSE(GetGame().IsBlocked(BlockKind::Input));
}
