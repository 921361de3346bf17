/*
 * Checks how behaviour trees are loaded, reloaded and examined for mistakes. Each test starts with
 * WriteTree, which writes the library file, the tree file and the subtree files into the test
 * data, loads them and makes a new zone. Several tests then overwrite single files and read them
 * again, through AIBTLib or a console command. What comes out is compared as error text, or as the
 * log of the nodes that ran when a TestMind was ticked.
 */
#include "Game/AI/BehaviorTree/AIBTCheck.h"
#include "tests/Game/AI/BehaviorTree/TreeTest.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
// One broken file: content overwrites the file called name. The text in error has to occur
// somewhere in the message of the failed load, so a case may quote just a part of it.
struct BrokenFile
{
  const char* name;
  const char* content;
  const char* error;
};
class BrokenFilesTest : public TreeTest, public testing::WithParamInterface<BrokenFile>
{};
}

TEST_P(BrokenFilesTest, EndLoadingWithAMessage)
{
  // The set is valid at first, since WriteTree expects its load to succeed, so the failure below
  // stems from the one file that is replaced. main refers to other, which lets a case close a
  // circle by replacing other.xml alone.
  WriteTree({{"main", "<Sequence><SubtreeReference alias='other'/></Sequence>"}, {"other", "<T n='a' r='S'/>"}});
  m_Data.Write(GetParam().name, GetParam().content);
  VString error;
  EXPECT_FALSE(AIBTLib::Get()->LoadFromFile(error));
  EXPECT_THAT(error.AsChar(), HasSubstr(GetParam().error));
}

INSTANTIATE_TEST_SUITE_P(
    Library, BrokenFilesTest,
    testing::Values(
        BrokenFile{kAIBTLibFile, "<BTLib", "Could not load file: AIBT/BTLib.xml."},
        BrokenFile{kAIBTLibFile, "<BT/>", "Root element <BTLib> not found."},
        BrokenFile{kAIBTLibFile, "<BTLib>\n<BT alias='a'/></BTLib>",
                   "Line #2: <BT> element is missing the 'fileName' attribute."},
        BrokenFile{kAIBTLibFile, "<BTLib>\n<BT alias='a' fileName='test.xml'/>\n<BT alias='a' fileName='b'/></BTLib>",
                   "Line #3: duplicate alias: 'a'. "},
        BrokenFile{kAIBTLibFile,
                   "<BTLib><Regulator name='r' maxEntities='1'/><Regulator name='r' maxEntities='2'/></BTLib>",
                   "Line #1: <Regulator> element with name = 'r' exists already."},
        BrokenFile{kAIBTLibFile, "<BTLib><Gate name='g'/><GateSync name='s' gate1='g' gate2='h'/></BTLib>",
                   "Line #1: <GateSync> element references unknown gate2: 'h'."}));

// Mistakes in the tree file and in the subtrees. The last case is well-formed, but main refers to
// other and other back to main. Such a tree would have no end, so loading reports the reference in
// other.xml that closes the circle.
INSTANTIATE_TEST_SUITE_P(
    Trees, BrokenFilesTest,
    testing::Values(
        BrokenFile{"AIBT/test.xml", "<BT/>",
                   "Could not load BT 'test' from file 'test.xml' (AIBT/test.xml): Root element <BT> is lacking"},
        BrokenFile{"AIBT/test.xml", "<BT root='main'/>", "Root subtree 'main' not present in the list of subtrees."},
        BrokenFile{"AIBT/main.xml", "<Sequence>\n<T n='a' r='S'></Sequence>",
                   "Could not load file: AIBT/main.xml. (line #2 or close by)"},
        BrokenFile{
            "AIBT/main.xml", "<Sequence>\n<Jump/></Sequence>",
            "Could not load Subtree 'main' from file 'main.xml' (AIBT/main.xml): Line #2: unknown BT node: <Jump>."},
        BrokenFile{"AIBT/main.xml", "<Sequence/>",
                   "Line #1: <Sequence> has a bad number of children: 0 (min 1 required, max 2147483647 allowed)."},
        BrokenFile{"AIBT/main.xml", "<Sequence><Param name='a' value='b'/></Sequence>", "unknown BT node: <Param>."},
        BrokenFile{"AIBT/main.xml", "<Wait/>\n</Sequence>", "Line #2: only comments may follow the root element."},
        BrokenFile{"AIBT/main.xml", "<Action><Sequence/></Action>",
                   "<Action> element may only have <Param> sub-elements (but found <Sequence>)."},
        BrokenFile{"AIBT/main.xml", "<Action>\n<Param name='a'/></Action>",
                   "Line #2: <Param> is missing the 'value' attribute."},
        BrokenFile{"AIBT/other.xml", "<ForeverDecorator>\n<SubtreeReference alias='main'/></ForeverDecorator>",
                   "(AIBT/other.xml): Line #2: subtree 'main' is being referenced recursively"}));

TEST_F(TreeTest, ReloadedFilesGiveGuardsNewHabitsAtOnce)
{
  WriteTree({{"main", "<Parallel><T n='a' r='R'/><SubtreeReference alias='other'/></Parallel>"},
             {"other", "<Sequence><T n='b' r='R'/></Sequence>"}});
  // Both guards exist before the first reload, but second isn't ticked until that reload is over.
  // It must get the new nodes just like a guard whose tree has been running.
  TestMind &first = AddMind(), &second = AddMind();
  EXPECT_EQ("ab=R", first.Tick());

  m_Data.Write("AIBT/other.xml", "<T n='c' r='R'/>");
  ExecuteCommandLine("AIBTLib_ReloadSubtree test other");
  // Tick clears the log before it updates the tree, so anything logged while the command ran
  // doesn't show up here.
  EXPECT_EQ("ac=R", first.Tick());
  EXPECT_EQ("ac=R", second.Tick());

  m_Data.Write("AIBT/main.xml", "<Sequence><SubtreeReference alias='other'/></Sequence>");
  ExecuteCommandLine("AIBTLib_ReloadSubtree test main");
  EXPECT_EQ("c=R", first.Tick());

  // This time the tree file itself changes, with another root and another list of subtrees, so the
  // complete tree is reloaded instead of one subtree.
  m_Data.Write("AIBT/new.xml", "<T n='d' r='R'/>");
  m_Data.Write("AIBT/test.xml", "<BT root='new'><Subtree alias='new' fileName='new.xml'/></BT>");
  ExecuteCommandLine("AIBTLib_ReloadCompleteTree test");
  EXPECT_EQ("d=R", first.Tick());
  EXPECT_EQ("d=R", second.Tick());
}

TEST_F(TreeTest, GuardsKeepTheirTreeWhenANewFileIsBroken)
{
  WriteTree({{"main", "<ForeverDecorator><SubtreeReference alias='other'/></ForeverDecorator>"},
             {"other", "<T n='a' r='R'/>"}});
  TestMind& mind = AddMind();
  // The first content has an unknown node. The second has known nodes only, but makes main and
  // other refer to each other.
  for (const char* content : {"<Jump/>", "<ForeverDecorator><SubtreeReference alias='main'/></ForeverDecorator>"})
  {
    m_Data.Write("AIBT/other.xml", content);
    // Both ways of reloading meet the broken file. The guard that exists goes on with the tree it
    // has, and a guard made afterwards still gets the old one.
    ExecuteCommandLine("AIBTLib_ReloadSubtree test other; AIBTLib_ReloadCompleteTree test");
    EXPECT_EQ("a=R", mind.Tick());
    EXPECT_EQ("a=R", AddMind().Tick());
  }
}

TEST_F(TreeTest, TheCheckNamesFileAndLineOfMistakesThatLoadingLetsPass)
{
  WriteTree({{"main", R"(<Sequence>
    <LoopDecorator><SubtreeReference alias="nowhere"/></LoopDecorator>
    <GateDecorator gateName="g" speed="1"><Condition name="$ai_isDaed"/></GateDecorator>
    <Condition name="$ai_isDead" debugComment="fine"/><Condition/>
    <Condition name="$ai_event"><Param name="$eventType" value="kAIEventType_Invalid"/></Condition>
  </Sequence>)"}});
  // Drops what has been reported up to here, so that just the messages of the check are compared.
  m_Errors.Forget();
  CheckBehaviorTree(*AIBTLib::Get(), *AIBTLib::Get()->FindTree("test"));
  EXPECT_THAT(
      m_Errors.GetTexts(),
      ElementsAre("AIBTLib: AIBT/main.xml:2: <LoopDecorator> lacks the parameter 'numIterations'",
                  "AIBTLib: AIBT/main.xml:2: <SubtreeReference> has a parameter with a bad value: 'alias=nowhere'",
                  "AIBTLib: AIBT/main.xml:3: <GateDecorator> has an unknown parameter: 'speed'",
                  "AIBTLib: AIBT/main.xml:3: <GateDecorator> has a parameter with a bad value: 'gateName=g'",
                  "AIBTLib: AIBT/main.xml:3: <Condition> names something that does not exist: '$ai_isDaed'",
                  "AIBTLib: AIBT/main.xml:4: <Condition> lacks the parameter 'name'",
                  "AIBTLib: AIBT/main.xml:5: <Condition> has a parameter with a bad value: "
                  "'$eventType=kAIEventType_Invalid'"));

  WriteTree("<T n='a' r='R'/>");
  m_Errors.Forget();
  CheckBehaviorTree(*AIBTLib::Get(), *AIBTLib::Get()->FindTree("test"));
  // This message concerns the tree as a whole, so it names the tree file and not main.xml.
  EXPECT_THAT(m_Errors.GetTexts(), ElementsAre(HasSubstr("AIBT/test.xml:1: the tree has no branch for")));
}

TEST_F(TreeTest, TreesThatAreBuiltAgainAndAgainLeaveNoMemoryBehind)
{
  WriteTree({{"main",
              "<Parallel><SubtreeReference alias='other'/><GateDecorator gateName='g'><Action name='$test'/>"
              "</GateDecorator></Parallel>"},
             {"other", "<Sequence><Condition name='$alwaysTrue'/><T n='a' r='R'/></Sequence>"}},
            "<Gate name='g'/>");
  TestMind& mind = AddMind();
  // The tick makes sure that Reset gets a tree that has been running. Tick also reads the root
  // after the update, so the update must have built the tree again by then.
  const auto resetOften = [&] {
    for (int i = 0; i < 20; ++i)
    {
      mind.Tick();
      mind.tree.Reset();
    }
  };
  // The first 20 rounds allocate what is kept for good, and the count is taken after them. If each
  // round left a single byte behind, the second count would be 20 higher.
  resetOften();
  const int byteCount = g_AIMemByteCount;
  resetOften();
  EXPECT_EQ(byteCount, g_AIMemByteCount);
}
