/*
 * Drives whole state machines through time and checks which state is active, how poses mix, how
 * far the root moves and which events are raised. Each fixture loads a small machine as text, with
 * clips whose marks differ, so that a single number tells which clips are in the pose and with
 * what weight. Transitions covers changes of state, Gaits covers blends and layers, and Sources
 * covers single clips. The remaining tests load their own text to check sets, retargeting, damaged
 * files and missing tracks.
 */
#include "Engine/Animation/StateMachine/PlaybackRecord.h"
#include "tests/Engine/Animation/AnimationFixture.h"
#include "tests/Support/HeardErrors.h"

using namespace gstate;
using testing::ElementsAre;

namespace
{
// The marks 10, 20 and 30 stand for the clips a, b and c, which last 1 s each.
class Transitions : public StateMachineTest
{
protected:
  void SetUp() override
  {
    StateMachineTest::SetUp();
    AddClip("a", {10});
    AddClip("b", {20});
    AddClip("c", {30});
    // Two transitions share the name Back, to test which one is preferred. Abrupt has neither a
    // blend time nor transitions, so nothing in it can fade.
    Load(R"(
      <machine start="A" blend="0.2">
        <anim name="A" clip="a" loop="1"/> <anim name="B" clip="b" loop="1"/> <anim name="Once" clip="c"/>
        <anim name="Held" clip="c"/> <anim name="Brief" clip="c" loop="1"/>
        <machine name="Inner" start="X" blend="0.2">
          <anim name="X" clip="a" loop="1"/> <anim name="Y" clip="b" loop="1"/> <anim name="Z" clip="c"/>
        </machine>
        <machine name="Abrupt"> <params name="P" values="0"/> <anim name="X" clip="a"/> <anim name="Y" clip="b"/> </machine>
        <tr name="Back" from="*" to="A" time="0.6"/> <tr name="Back" from="Brief" to="B" time="0.4"/>
        <tr name="Done" from="Once Inner" to="A" kind="end"/> <tr from="Held" to="A" kind="end" hold="1"/>
        <tr from="Brief" to="A" kind="end" after="0.1"/>
      </machine>)");
  }
};
}

TEST_F(Transitions, PathsIgnoreCaseAndInvalidOnesFindNothing)
{
  EXPECT_EQ(Find("inner|y"), Machine("Inner").GetChild(1));
  // Empty parts of a path match nothing, and neither does the name of a transition.
  for (const char* path : {"", "|", "Inner|", "|Inner", "Inner||Y", "A|X", "Back", "Missing"})
    EXPECT_EQ(Find(path), nullptr) << path;
}

TEST_F(Transitions, ARequestCrossFadesAndIsRefusedWhileOneRuns)
{
  // A is already active, so there is nothing to start.
  EXPECT_FALSE(Top().StartTransitionTo(Find("A")));
  ASSERT_TRUE(Top().StartTransitionTo(Find("b")));
  Run(0.1f);
  EXPECT_EQ(Describe(Top()), "A>B");
  // After 0.1 s of a blend of 0.2 s both clips weigh half: (10 + 20) / 2 = 15.
  EXPECT_NEAR(GetMark(), 15.0f, 0.01f);
  EXPECT_FALSE(Top().StartTransitionTo(Find("Once")));
  EXPECT_FALSE(Top().StartNamedTransition("Back"));
  Run(0.1f);
  EXPECT_EQ(Describe(Top()), "B");
  // The target's clock has run since the transition began, not since it ended.
  EXPECT_NEAR(Find<anim_source>("B")->GetClock(), 0.2f, 1e-5f);
}

// Saves at any moment: in a transition, in the fade after a cancelled one, and in an inner machine.
TEST_F(Transitions, ARestoredInstanceGoesOnAsTheSavedOne)
{
  constexpr int kFrames = 40;
  // The keys are frame numbers. A fade of 0.2 s takes about 7 frames of 0.03 s, so the request at
  // frame 6 cancels the one from frame 3.
  const std::map<int, std::function<void()>> requests = {
      {3, [&] { Top().StartTransitionTo(Find("B")); }},
      {6, [&] { Top().ChangeTo(Find("Inner")); }},
      {18, [&] { Machine("Inner").ChangeTo(Find("Inner|Z")); }},
      {25, [&] { Top().ChangeTo(Find("Once")); }},
  };
  // Frames are counted from the start of the whole run, so a run that begins at a later frame
  // still gets the requests that remain.
  const auto play = [&](int first, int last) {
    std::vector<std::pair<std::string, float>> frames;
    for (int frame = first; frame < last; ++frame)
    {
      if (const auto request = requests.find(frame); request != requests.end())
        request->second();
      Run(0.03f);
      frames.emplace_back(Describe(Top()), GetMark());
    }
    return frames;
  };
  for (int moment = 1; moment < kFrames; ++moment)
  {
    // Builds a new instance, so each moment is reached by the same history from the start.
    Transitions::SetUp();
    play(0, moment);
    GStatePlaybackRecord record;
    GStateSavePlayback(*m_Instance, record);
    // The saved instance itself plays on to give the expected frames. Only then is it replaced by
    // a new one that gets the record.
    const auto expected = play(moment, kFrames);
    Transitions::SetUp();
    ASSERT_TRUE(GStateRestorePlayback(*m_Instance, record));
    // The marks are compared without a tolerance, so a restored clock or weight that is off even
    // slightly would show.
    EXPECT_EQ(play(moment, kFrames), expected) << "saved after " << moment << " frames";
  }
}

TEST_F(Transitions, AStatesOwnTransitionComesBeforeOneFromAnyStateAndThatBeforeTheUnnamed)
{
  Top().Force(Find("Brief"));
  // Both transitions named Back fit here. The one from Brief itself leads to B and wins over the
  // one from any state, which leads to A.
  ASSERT_TRUE(Top().StartNamedTransition("Back"));
  EXPECT_EQ(Describe(Top()), "Brief>B");
  Top().ChangeTo(Find("A"));
  // The running transition is cancelled in favour of B, and from there only the one from any state
  // leads to A. Its 0.6 s show that it came before the default blend of 0.2 s.
  EXPECT_EQ(Top().GetRunningTransition()->GetDuration(), 0.6f);
}

TEST_F(Transitions, FallbacksCancelWithoutAJumpAndSwitchDirectlyOnlyWithoutATransition)
{
  Top().StartTransitionTo(Find("B"));
  Run(0.1f);
  ASSERT_TRUE(Top().ChangeTo(Find("Once")));
  EXPECT_EQ(Describe(Top()), "B>Once");
  // The new fade begins with the mixed pose of the cancelled one, so the mark is still 15.
  EXPECT_NEAR(GetMark(), 15.0f, 0.01f);

  Top().Force(Find("Abrupt"));
  // Without a transition the strict request fails, while the next call falls back to a direct
  // switch.
  EXPECT_FALSE(Machine("Abrupt").StartTransitionTo(Find("Abrupt|Y")));
  EXPECT_TRUE(Machine("Abrupt").ChangeToNamed("Y"));
  EXPECT_EQ(GetMark(), 20.0f);
  // P holds parameters and is no state.
  EXPECT_FALSE(Machine("Abrupt").ChangeToNamed("P"));
  // X belongs to Inner, and a machine changes only between its own children.
  EXPECT_FALSE(Top().ChangeTo(Find("Inner|X")));
}

TEST_F(Transitions, AMachineKeepsItsChoiceUntilItIsEnteredAndReturnsToItsStartWhenLeft)
{
  // Inner is not active yet, since the outer machine is still in A.
  ASSERT_TRUE(Machine("Inner").StartTransitionTo(Find("Inner|Y")));
  Run(1.0f);
  Top().ChangeToNamed("Inner");
  Run(0.3f);
  EXPECT_EQ(Describe(Machine("Inner")), "Y");
  Top().Force(Find("Inner"));
  EXPECT_EQ(Describe(Machine("Inner")), "Y");
  // Entering again restarts the clock but keeps the choice.
  EXPECT_EQ(Find<anim_source>("Inner|Y")->GetClock(), 0.0f);
  Top().Force(Find("A"));
  EXPECT_EQ(Describe(Machine("Inner")), "X");
}

TEST_F(Transitions, AutomaticTransitionsStartOnTimeAtAnyFrameRate)
{
  const struct
  {
    // Once lasts 1 s and fades for 0.2 s, so its transition starts at 0.8 s and is over when the
    // clip ends. Brief loops, and its transition starts after 0.1 s. Inner starts in a loop, which
    // has no end, so it stays.
    const char* state;
    float seconds;
    const char* expected;
  } kCases[] = {{"Once", 0.79f, "Once"},   {"Once", 0.81f, "Once>A"},   {"Once", 1.0f, "A"},
                {"Brief", 0.09f, "Brief"}, {"Brief", 0.11f, "Brief>A"}, {"Inner", 5.0f, "Inner"}};
  for (const auto& row : kCases)
  {
    // One big step and many small ones must lead to the same state.
    for (const int frames : {1, 37})
    {
      Top().Force(Find(row.state));
      Run(row.seconds, frames);
      EXPECT_EQ(Describe(Top()), row.expected) << row.seconds << " s in " << frames << " frames";
    }
  }
}

TEST_F(Transitions, AMachineEndsWithItsStateAndAStateThatEndedIsNoLongerTheStart)
{
  // Z does not loop, so with it Inner as a whole comes to an end. The fade of 0.2 s then starts at
  // 0.8 s, before the run of 0.9 s is over.
  Machine("Inner").Force(Find("Inner|Z"));
  Top().Force(Find("Inner"));
  Top().SetStartState(Find("Inner"));
  Run(0.9f, 9);
  EXPECT_EQ(Describe(Top()), "Inner>A");
  // Inner was set as the start state, but it has ended, so the state that follows takes its place.
  EXPECT_EQ(Top().GetStartState(), Find("A"));
}

TEST_F(Transitions, AHeldStateShowsItsExactEndForOneFrame)
{
  Top().Force(Find("Held"));
  // The frames last 0.03 s. After 33 of them the clock is at 0.99, and the 34th would pass the
  // end, so it has to stop at exactly 1.
  Run(1.02f, 34);
  EXPECT_EQ(Describe(Top()), "Held");
  EXPECT_EQ(Find<anim_source>("Held")->GetClock(), 1.0f);
  Run(0.03f);
  EXPECT_EQ(Describe(Top()), "Held>A");
}

TEST_F(Transitions, RetargetingRestartsARunningTransitionAndADisabledOneNeverStarts)
{
  Transition* done = Top().FindTransitionByName("Done");
  Top().Force(Find("Once"));
  Run(0.95f);
  // Taking the target away must not disturb the transition that is already running.
  done->SetNodes(Find("Once"), nullptr);
  EXPECT_EQ(Describe(Top()), "Once>A");
  done->SetNodes(Find("Once"), Find("B"));
  // The fade began at 0.8 s and was 0.15 s old. Had it gone on, it would be over after another
  // 0.15 s, so being still in it shows that it started again.
  Run(0.15f);
  EXPECT_EQ(Describe(Top()), "Once>B");

  done->SetEnabled(false);
  Top().Force(Find("Once"));
  Run(3.0f);
  EXPECT_EQ(Describe(Top()), "Once");
}

TEST_F(Transitions, DeletingAStateDeletesItsTransitionsWheneverItHappens)
{
  // One moment for each phase: fading in from B, alone, fading back to B, and back in B. The way
  // back takes 0.25 s and so starts at 0.75 s of the clip.
  for (const float seconds : {0.1f, 0.5f, 0.9f, 2.0f})
  {
    Top().Force(Find("B"));
    auto* created = NodeCast<anim_source>(Top().AddChild(CreateNode("anim_source")));
    ASSERT_TRUE(created->BindAnimation(&m_Clips["c"], 0));
    for (const auto& [kind, from, to] :
         {std::tuple<const char*, Node*, Node*>("tr_onrequest", Find("B"), created), {"tr_onloop", created, Find("B")}})
    {
      auto* transition = NodeCast<Transition>(Top().AddChild(CreateNode(kind)));
      transition->SetNodes(from, to);
      transition->SetDuration(0.25f);
    }
    Top().ChangeTo(created);
    Run(seconds);
    Top().DeleteChild(created);
    Run(0.1f);
    // At 0.5 s the deleted state was the only active one, so the machine falls back to its start.
    // At the other moments B was taking part and remains.
    EXPECT_EQ(Describe(Top()), seconds == 0.5f ? "A" : "B") << seconds;
    // The request transition added above has gone with its target, so the count does not grow from
    // round to round.
    EXPECT_EQ(Top().GetOutgoingTransitions(Find("B")).size(), 1u);
  }
}

TEST_F(StateMachineTest, StatesThatLastNoTimeAndLeadToEachOtherDoNotHang)
{
  // Neither state has a clip, so each ends at once and hands over to the other. A single advance
  // must still return.
  Load(
      R"(<machine><anim name="A"/><anim name="B"/><tr from="A" to="B" kind="end"/><tr from="B" to="A" kind="end"/></machine>)");
  Run(1.0f);
  EXPECT_NEAR(GetMark(), 96.0f, 1e-3f);  // the rest pose
}

// Blends and layers

namespace
{
// P steers everything here: value 0 is the direction, 1 goes from walk to run, 2 is the rate, and
// 3 takes weight away from the wave. Run names its events in small letters, so that they can be
// told from those of the walk.
class Gaits : public StateMachineTest
{
protected:
  void SetUp() override
  {
    StateMachineTest::SetUp();
    AddClip("walk", {10, 1.0f, {140, 0, 0}, 0, {{0.0f, "L"}, {0.5f, "R"}}});
    AddClip("run", {20, 0.5f, {225, 0, 0}, 0, {{0.0f, "l"}, {0.25f, "r"}}});
    AddClip("sneak", {15, 2.0f, {180, 0, 0}, 0, {{0.0f, "L"}, {1.0f, "R"}}});
    AddClip("left", {30, 1.0f, {0, 100, 0}});
    AddClip("wave", {40, 1.0f, {500, 0, 0}, 0, {{0.3f, "wave"}}});
    // Time starts at 5000 s, where neighbouring floats are about 0.0005 s apart, so the tests also
    // have to hold with a coarse clock.
    Load(R"(
      <machine><layer name="Body">
        <params name="P" values="0 0 1 1"/> <mask name="Upper" on="Head"/>
        <blend name="Move" by="P:0" wrap="360">
          <machine name="Ahead" at="0" blend="1">
            <blend name="Normal" by="P:1" rate="P:2"><anim name="Walk" at="0" clip="walk" loop="1"/><anim name="Run" at="1" clip="run" loop="1"/></blend>
            <anim name="Sneak" clip="sneak" loop="1"/>
          </machine>
          <anim name="Left" at="270" clip="left" loop="1"/>
        </blend>
        <anim name="Wave" clip="wave" loop="1" weight="1-Body|P:3" mask="Upper"/>
      </layer></machine>)",
         5000.0f);
  }
  void Set(int index, float value) { Find<parameters>("Body|P")->SetValue(index, value); }
};
}

TEST_F(Gaits, ABlendMixesPoseAndMotionOfTheTwoNeighbours)
{
  // Run covers 225 in 0.5 s, hence 450 in a second. An angle of 315 lies midway between 270 and
  // 360, which is 0 again, so it gives half of each way and a mark of (10 + 30) / 2 = 20. A run
  // value of 7 counts as 1.
  const struct
  {
    float angle, run, rate, mark;
    hkvVec3 way;
  } kCases[] = {{0, 0, 1, 10, {140, 0, 0}},   {0, 1, 1, 20, {450, 0, 0}},   {0, 0, 0.5f, 10, {70, 0, 0}},
                {0, 7, 1, 20, {450, 0, 0}},   {270, 0, 1, 30, {0, 100, 0}}, {315, 0, 1, 20, {70, 50, 0}},
                {-45, 0, 1, 20, {70, 50, 0}}, {360, 0, 1, 10, {140, 0, 0}}};
  for (const auto& row : kCases)
  {
    Set(0, row.angle);
    Set(1, row.run);
    Set(2, row.rate);
    EXPECT_THAT(Run(1.0f, 60).translation, IsNearPoint(row.way, 0.1f)) << row.angle << " " << row.run;
    EXPECT_NEAR(GetMark(), row.mark, 1e-3f);
  }
}

TEST_F(Gaits, LoopsStayInPhaseAndOnlyTheHeaviestRaisesEvents)
{
  // Walk makes 1 cycle a second and run makes 2, so the mix is 0.4 * 1 + 0.6 * 2 = 1.6. After a
  // second both stand at 0.6 of a cycle, which is 0.6 s in the one and 0.3 s in the other.
  Set(1, 0.6f);  // 1.6 cycles a second
  Run(1.0f, 60);
  EXPECT_NEAR(Find<anim_source>("Body|Move|Ahead|Normal|Walk")->GetClock(), 0.6f, 1e-4f);
  EXPECT_NEAR(Find<anim_source>("Body|Move|Ahead|Normal|Run")->GetClock(), 0.3f, 1e-4f);
  EXPECT_THAT(s_Events, ElementsAre("l", "r", "l", "r"));
}

TEST_F(Gaits, EachFootstepIsRaisedOnceAlsoWhileTheGaitChanges)
{
  Run(20.25f, 1215);  // frames end exactly on the events
  Machine("Body|Move|Ahead").ChangeToNamed("Sneak");
  Run(3.0f, 180);
  ASSERT_GT(s_Events.size(), 43u);
  // A step raised twice or left out, also at the change of gait, would break the alternation from
  // there on.
  for (size_t i = 0; i < s_Events.size(); ++i)
    ASSERT_EQ(s_Events[i], i % 2 ? "R" : "L") << i;
}

TEST_F(Gaits, ALayerCoversItsMaskedBonesAndAddsEventsButNoMotion)
{
  // The wave has no weight yet, so its event at 0.3 s passes unheard. The one at 1.3 s is raised,
  // after the weight has risen to 0.5.
  Run(0.4f);
  Set(3, 0.5f);
  EXPECT_THAT(Run(1.0f, 10).translation, IsNearPoint(hkvVec3(140, 0, 0), 0.1f));
  EXPECT_THAT(s_Events, ElementsAre("L", "R", "L", "wave"));
  // Half of the wave's 40 and half of the walk's 10. The hips are not in the mask and keep 10.
  EXPECT_NEAR(GetMark(HumanoidRig::kHead), 25.0f, 1e-3f);
  EXPECT_EQ(GetMark(HumanoidRig::kHips), 10.0f);

  // Changes the mask while the instance is in use. The next sample must already follow it.
  GrannyUnboundTrackMask mask = Find<mask_source>("Body|Upper")->GetTrackMask();
  mask.entries[0].weight = 0.0f;
  Find<mask_source>("Body|Upper")->SetTrackMask(mask);
  EXPECT_EQ(GetMark(HumanoidRig::kHead), 10.0f);
}

// Sources

namespace
{
// Act has events at both of its ends, where one is most easily lost or doubled. Corner makes a
// quarter turn in each pass.
class Sources : public StateMachineTest
{
protected:
  void SetUp() override
  {
    StateMachineTest::SetUp();
    AddClip("walk", {10, 1.0f, {100, 0, 0}});
    AddClip("act", {20, 2.0f, {0, 60, 0}, 0, {{0.0f, "begin"}, {1.0f, "middle"}, {2.0f, "end"}}});
    AddClip("corner", {30, 1.0f, {100, 0, 0}, 1.5707964f, {{0.5f, "half"}}});
    Load(R"(<machine blend="0.5"><anim name="Walk" clip="walk" loop="1"/><anim name="Act" clip="act"/>
            <anim name="Corner" clip="corner" loop="1"/></machine>)");
  }
};
}

TEST_F(Sources, EventsComeOnceAndInOrderWhateverTheStep)
{
  for (const int frames : {1, 2, 90})
  {
    s_Events.clear();
    Top().Force(Find("Act"));
    Run(3.0f, frames);
    // Asks again for a wide range of time that includes what has been handled, and no event may
    // come twice.
    GStateProcessInterval(*m_Instance, 0.0f, 100.0f);
    EXPECT_THAT(s_Events, ElementsAre("begin", "middle", "end")) << frames;
  }
  s_Events.clear();
  Top().Force(Find("Corner"));
  // One step covers three passes of the loop, and each pass has its own event.
  Run(3.0f);
  EXPECT_THAT(s_Events, ElementsAre("half", "half", "half"));
}

TEST_F(Sources, ANegativeSpeedPlaysBackwardsAndSettingTheClockSkipsEvents)
{
  anim_source& act = *Find<anim_source>("Act");
  act.SetSpeed(-2.0f);
  Top().Force(&act);
  // Played backwards at double speed, the 2 s are over after 1 s. The rest of the run adds nothing
  // to the way.
  EXPECT_THAT(Run(1.5f, 10).translation, IsNearPoint(hkvVec3(0, -60, 0), 0.01f));
  act.SetSpeed(1.0f);
  Top().Force(&act);
  // Jumps over begin and middle without raising them, so only end is left for the next run.
  act.SetClock(1.5f);
  Run(1.0f);
  EXPECT_THAT(s_Events, ElementsAre("end", "middle", "begin", "end"));
}

TEST_F(Sources, AListenerMayFreeTheInstance)
{
  static std::unique_ptr<GStateInstance> instance;
  Top().Force(Find("Act"));
  // Run works on m_Instance, which is empty from here on, so the test advances the instance
  // itself.
  instance = std::move(m_Instance);
  m_Clips.clear();
  // Frees the instance at the first event and only then copies the text. The text and the events
  // still to come must therefore outlive the instance.
  GStateSetEventHook([](const char* text, intptr_t) {
    instance.reset();
    s_Events.push_back(text);
  });
  GStateAdvanceTime(*instance, 2.0f);
  GStateProcessInterval(*instance, 0.0f, 2.0f);
  EXPECT_THAT(s_Events, ElementsAre("begin", "middle", "end"));
}

TEST_F(Sources, TheMotionOfALoopTurnsWithEachPass)
{
  Top().Force(Find("Corner"));
  for (const int frames : {1, 50})
  {
    const GrannyRootMotion motion = Run(2.0f, frames);
    // The first pass goes 100 along x and turns left by 90 degrees, so the second goes 100 along
    // y. After 2 s the loop is at its beginning again, and the second round needs no restart.
    EXPECT_THAT(motion.translation, IsNearPoint(hkvVec3(100, 100, 0), 0.1f));
    EXPECT_NEAR(motion.rotation.z, 3.14159f, 1e-3f);
  }
}

TEST_F(Sources, ATransitionWeighsBothMotionsUnlessTheLeavingSideIsLeftOut)
{
  Top().ChangeToNamed("Act");
  // Over the fade each side weighs half on average. Walk would cover 50 in this time and Act 15,
  // which gives 25 and 7.5.
  EXPECT_THAT(Run(0.5f, 20).translation, IsNearPoint(hkvVec3(25, 7.5f, 0), 0.1f));
  Top().Force(Find("Walk"));
  Top().ChangeToNamed("Act");
  // Without the leaving side, Act counts in full from the first frame.
  EXPECT_THAT(Run(0.5f, 20, false).translation, IsNearPoint(hkvVec3(0, 15, 0), 0.1f));
}

TEST_F(Sources, RangesCountBackFromTheInstancesClock)
{
  anim_source& act = *Find<anim_source>("Act");
  act.SetSpeed(2.0f);
  EXPECT_FLOAT_EQ(act.GetMeanSpeed(), 60.0f);
  // Lets time pass in Walk, so that the instance's clock and the clock of Act differ.
  Run(10.0f);
  Top().Force(&act);
  Run(1.25f);  // the clip ended at 11
  const auto getWay = [&](float time, float length) { return act.GetRootMotion(time, length).translation.y; };
  // At double speed Act covers 60 a second from 10 to 11. This range lies wholly inside and gives
  // 60 * 0.25 = 15, while the next one has only 0.5 s inside and gives 30.
  EXPECT_NEAR(getWay(10.5f, 0.25f), 15.0f, 0.01f);
  EXPECT_NEAR(getWay(9.0f, 1.5f), 30.0f, 0.01f);    // begins before the source was entered
  EXPECT_NEAR(getWay(11.25f, 0.5f), 15.0f, 0.01f);  // the range is moved back to end now
  GStateResetTime(*m_Instance);
  EXPECT_NEAR(getWay(11.25f, 0.5f), 15.0f, 0.01f);  // a time from before the advance
}

// Files and sets

TEST_F(StateMachineTest, ClipsFallBackToTheBaseSetAndThenToTheIdleWithOneWarning)
{
  AddClip("pla_idle", {1});
  AddClip("pla_a", {2});
  AddClip("pla_b", {3});
  AddClip("foe_a", {4});
  const std::string file =
      R"(<gsf version="1"><set name="Avatar" prefix="pla_"/><set name="Enemy" prefix="foe_" base="Avatar"/>
    <machine><anim name="A" clip="a"/><anim name="B" clip="b"/><anim name="C" clip="c"/><anim name="D" clip="d"/></machine></gsf>)";
  // A has a clip of its own set and B takes the one of the base set. C has neither and gets the
  // idle of the base set. D is missing as well but must not add a second warning.
  const HeardErrors errors;
  LoadFile(file, 1);
  m_Clips.clear();  // bound animations outlive their files
  for (const auto& [state, mark] : {std::pair("A", 4.0f), {"B", 3.0f}, {"C", 1.0f}})
  {
    Top().Force(Find(state));
    EXPECT_EQ(GetMark(), mark) << state;
  }
  ASSERT_EQ(errors.GetTexts().size(), 1u);
  EXPECT_TRUE(errors.GetTexts()[0].Contains("foe_c"));
  // The file has just two sets, so index 2 is out of range and no instance is made.
  LoadFile(file, 2);
  EXPECT_FALSE(m_Instance);
}

TEST_F(StateMachineTest, PositionsAreRetargetedAndDroppedBonesRest)
{
  // Only the target's hips are moved, so the clip's 70 has to arrive as 75.
  m_Model->skeleton.GetBone(HumanoidRig::kHips).localTransform.position.x += 5.0f;
  m_Model->skeleton.lodType = GrannySkeletonLodType::Estimated;
  m_Model->skeleton.GetBone(HumanoidRig::kHead).lodError = 50.0f;
  AddClip("a", {70});
  Load(R"(<machine><anim name="A" clip="a"/></machine>)");
  EXPECT_NEAR(GetMark(HumanoidRig::kHips, 60.0f), 75.0f, 1e-3f);
  // A bone is still animated when the allowed error equals its own. Above that it is dropped and
  // shows its rest position.
  EXPECT_NEAR(GetMark(HumanoidRig::kHead, 50.0f), 70.0f, 1e-3f);
  EXPECT_NEAR(GetMark(HumanoidRig::kHead, 60.0f), 8.0f, 1e-3f);
}

TEST(StateMachineFile, ADamagedFileIsRefusedWithOneWarningThatNamesTheLine)
{
  // Each body breaks a rule of its own, such as a missing state, an unknown start, a value that is
  // no number, an unknown element or a set based on itself.
  for (const char* body : {
           "<machine/>",
           "<machine start='B'><anim name='A'/></machine>",
           "<machine blend='soon'><anim name='A'/></machine>",
           "<machine><anim name='A'/><tr from='A' to='B'/></machine>",
           "<machine><anim name='A'/><tr from='A' to='A' kind='maybe'/></machine>",
           "<machine><anim name='A'/><dance/></machine>",
           "<machine><blend by='P:0'><anim/></blend></machine>",
           "<machine><blend by='P:1'><params name='P' values='0'/><anim/></blend></machine>",
           "<machine><layer><anim/><anim mask='M'/></layer></machine>",
           "<machine><layer><anim/><tr from='*' to='A'/></layer></machine>",
           "<machine><anim/><params values='nan'/></machine>",
           "<set name='B' base='B'/><machine><anim/></machine>",
           "<machine><anim></machine>",
       })
  {
    const HeardErrors errors;
    const std::string text = std::string("<gsf version='1'><set name='A'/>\n") + body + "</gsf>";
    EXPECT_EQ(GrannyReadEntireFileFromMemory(text.size(), text.data(), "Bad.gsf"), nullptr) << body;
    ASSERT_EQ(errors.GetTexts().size(), 1u) << body;
    EXPECT_TRUE(errors.GetTexts()[0].Contains("Bad.gsf, line 2")) << errors.GetTexts()[0].AsChar();
  }
}

// Open lids must not undo the narrowed eyes of a mood.
TEST_F(StateMachineTest, AnUpperLayerLeavesBonesAloneThatItsClipHasNoTrackFor)
{
  AddClip("mood", {10});
  AddClip("closed", {30});
  // Made without TestClip, whose clips have tracks for the hips and the head.
  m_Clips["open"].animations = {new GrannyAnimation};
  Load(R"(<machine><layer name="Face"><anim clip="mood"/>
          <machine name="Lids" blend="0.2"><anim name="Open" clip="open"/><anim name="Closed" clip="closed"/></machine>
          </layer></machine>)");
  // Open has full weight but no track for the hips, so the mood's value shows through.
  EXPECT_EQ(GetMark(), 10.0f);
  Machine("Face|Lids").ChangeToNamed("Closed");
  Run(0.1f);
  // Halfway through the fade, Closed weighs half over the mood: (10 + 30) / 2 = 20.
  EXPECT_NEAR(GetMark(), 20.0f, 0.01f);
}
