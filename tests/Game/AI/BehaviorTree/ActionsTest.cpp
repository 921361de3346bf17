#include "Game/World/Saves/SaveStream.h"
#include "tests/Game/AI/BehaviorTree/TreeTest.h"

#include <gmock/gmock.h>

namespace
{
// Logs its start as a capital letter and each step as a small letter. Ends after a number of steps.
class TestAction : public AIAction
{
public:
  TestAction(AIContext& context, int steps, bool succeeds) : AIAction(context), m_Steps(steps), m_Succeeds(succeeds) {}
  ~TestAction() override { g_TreeLog += "~"; }

  AIActionStatus doStartExecution() override
  {
    g_TreeLog += "A";
    return GetResult();
  }
  AIActionStatus doExecute() override
  {
    g_TreeLog += "a";
    --m_Steps;
    return GetResult();
  }
  void doAbort() override { g_TreeLog += "!"; }
  void serialize(bool) override { SaveGameExchangeInt(m_Steps); }
  VString getDebugText() override { return FormatString("%i left", m_Steps); }

private:
  AIActionStatus GetResult() const
  {
    if (m_Steps > 0)
      return kAIActionStatus_Running;
    return m_Succeeds ? kAIActionStatus_Succeeded : kAIActionStatus_Failed;
  }

  int m_Steps;
  bool m_Succeeds;
};
const auto s_TestAction =
    RegisterAIAction<TestAction>("$test", AIBTIntParamSpec("$steps"), AIBTBoolParamSpec("$succeeds", true));

// Called by the action "$call", so that a test can do something while it runs.
std::function<void()> g_DuringAction;
class CallingAction : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    g_DuringAction();
    return true;
  }
};
const auto s_CallingAction = RegisterAIAction<CallingAction>("$call");

std::string MakeAction(int steps, const char* more = "")
{
  return "<Action name='$test'><Param name='$steps' value='" + std::to_string(steps) + "'/>" + more + "</Action>";
}
}

TEST_F(TreeTest, AnActionRunsAndItsNodeReportsTheResultInTheNextTick)
{
  WriteTree(MakeAction(2));
  TestMind& mind = AddMind();
  EXPECT_EQ("Aa=R", mind.Tick());
  EXPECT_EQ("a~=R", mind.Tick());
  EXPECT_EQ("=S", mind.Tick());
  EXPECT_EQ("Aa=R", mind.Tick()) << "a fresh one";
}

TEST_F(TreeTest, AnInstantActionReportsItsResultInEverySecondTick)
{
  WriteTree(MakeAction(0, "<Param name='$succeeds' value='false'/>"));
  TestMind& mind = AddMind();
  EXPECT_EQ("A~=R", mind.Tick());
  EXPECT_EQ("=F", mind.Tick());
  EXPECT_EQ("A~=R", mind.Tick());
}

TEST_F(TreeTest, OnlyAnActionThatHasStartedIsAborted)
{
  WriteTree(MakeAction(9));
  TestMind& mind = AddMind();
  mind.Tick();
  mind.tree.Abort();
  EXPECT_EQ("Aa!~", g_TreeLog);

  g_TreeLog.clear();
  mind.tree.Update();
  mind.tree.Abort();
  EXPECT_EQ("~", g_TreeLog);
  EXPECT_EQ("Aa=R", mind.Tick());
}

TEST_F(TreeTest, BehaviourThatIsStillToBeDesignedShowsItsTextForAWhile)
{
  WriteTree(R"(<Action name="$todo"><Param name="$displayText" value="dance\nsing"/>
    <Param name="$displayDuration" value="0.5"/></Action>)");
  TestMind& mind = AddMind();
  for (const char* tick : {"=R", "=R", "=S"})
  {
    EXPECT_EQ(tick, mind.Tick()) << mind.context.zone->clock;
    mind.context.zone->clock += 0.5f;
  }
}

// An example is an action that lets a cutscene take control of the guard.
TEST_F(TreeTest, AnActionMayStopAllActionsOfTheGuardWhileItRuns)
{
  WriteTree("<Parallel>" + MakeAction(9) + "<Action name='$call'/>" + MakeAction(9) + "</Parallel>");
  TestMind& mind = AddMind();
  g_DuringAction = [&] { mind.tree.Abort(); };
  EXPECT_EQ("A!~~=R", mind.Tick()) << "the last one had not started";
  g_DuringAction = [] {};
  EXPECT_EQ("AAaa=R", mind.Tick());
}

TEST_F(TreeTest, ALoadedTreeGoesOnWhereItWasSaved)
{
  WriteTree("<Sequence><TimeoutDecorator seconds='0.02'>" + MakeAction(99) + "</TimeoutDecorator><Parallel>" +
            MakeAction(0) + MakeAction(3) + "</Parallel></Sequence>");
  TestMind& saved = AddMind();
  for (const char* tick : {"Aa=R", "a=R", "!~AA~a=R", "a=R"})
    EXPECT_EQ(tick, saved.Tick());
  VaelSaveGame stream;
  {
    const SaveStreamScope scope(stream);
    saved.tree.Serialize(true);
  }

  TestMind& loaded = AddMind();
  loaded.Tick();
  VaelSaveGame copy(stream.GetData());
  {
    const SaveStreamScope scope(copy);
    loaded.tree.Serialize(false);
  }
  EXPECT_EQ(0u, copy.GetRemaining());
  EXPECT_FALSE(copy.HasOverrun());
  EXPECT_EQ("a~=R", loaded.Tick()) << "the last step, without a second start";
  EXPECT_EQ("=S", loaded.Tick());
}

TEST_F(TreeTest, ATreeThatHasChangedSinceTheSaveBeginsAfresh)
{
  WriteTree("<Sequence>" + MakeAction(3) + MakeAction(9) + "</Sequence>");
  VaelSaveGame stream;
  {
    const SaveStreamScope scope(stream);
    TestMind& saved = AddMind();
    saved.Tick();
    EXPECT_TRUE(saved.tree.Serialize(true));
    stream.WriteString("what follows");
  }
  m_Minds.clear();
  WriteTree("<Sequence>" + MakeAction(3) + "<NeverFailDecorator>" + MakeAction(9) + "</NeverFailDecorator></Sequence>");
  TestMind& loaded = AddMind();
  loaded.Tick();
  VaelSaveGame copy(stream.GetData());
  const SaveStreamScope scope(copy);
  m_Errors.Forget();
  EXPECT_FALSE(loaded.tree.Serialize(false));
  EXPECT_THAT(m_Errors.GetTexts(), testing::ElementsAre(testing::HasSubstr("has changed since the game was saved")));
  VString next;
  copy.ReadString(next);
  EXPECT_EQ(next, "what follows");
  EXPECT_EQ("Aa=R", loaded.Tick());
}

TEST_F(TreeTest, MistakesInTheParametersOfAnActionAreTold)
{
  WriteTree("<Sequence>\n" + MakeAction(0, "<Param name='$succeeds' value='maybe'/><Param name='$speed' value='1'/>") +
            "<Action name='$test'/></Sequence>");
  m_Errors.Forget();
  AddMind();
  EXPECT_THAT(
      m_Errors.GetTexts(),
      testing::ElementsAre(testing::HasSubstr("file AIBT/main.xml, line #2: <$test> has unrecognized keys"), "  $speed",
                           testing::HasSubstr("$test: the following keys contained bad"), "  $succeeds = 'maybe'",
                           testing::HasSubstr("line #2: <$test> is missing keys"), "  $steps"));
}

TEST_F(TreeTest, TheConsoleCanShowWhatTheTreeDoes)
{
  WriteTree(MakeAction(9, "<Param name='debugComment' value='waits'/>"));
  TestMind& mind = AddMind();
  m_Data.Write("logs/readme.txt", "");
  ExecuteCommandLine(("AIBTExecutionLogger_Enable \" " + m_Data.GetPath("logs") + " \"").c_str());
  mind.Tick();
  mind.Tick();
  ExecuteCommandLine("AIBTExecutionLogger_Disable");
  const std::string log = m_Data.Read("logs/AI_#" + std::to_string(mind.context.number) + ".txt");
  EXPECT_THAT(log, testing::HasSubstr("BTAlias: test\n"));
  EXPECT_THAT(log, testing::HasSubstr("[$test: $test (8 left)] (waits)\n"));
}
