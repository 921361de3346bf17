/*
 * Checks playing single clips on a character: when the end is reported, what cuts a clip off, how
 * it is aligned or kept in step, and what can be asked about it. Each play call returns an id, or
 * 0 if it is refused, and the notices collect the ids of finished clips. The central rule is that
 * every accepted id is reported exactly once, whether the clip ran out, was replaced, was skipped
 * or was stopped by the ragdoll. Three ways of playing share the same parameterised tests.
 */
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

namespace
{
class CharacterPlayback : public CharacterTest
{
protected:
  // Members are set up in this order, so the guard exists before the notices start to listen.
  GrannyEntity* m_Guard = SpawnCharacter();
  FinishNotices m_Notices;
};

// One way of playing a clip. The lambdas below capture nothing, so they convert to the plain
// function pointer.
struct PlayCall
{
  const char* name;
  int (*play)(GrannyEntity& character, const AnimPlayRequest& request);
  float noticeTime;  // seconds into a clip of 2 seconds
};
class EveryPlayback : public CharacterPlayback, public testing::WithParamInterface<PlayCall>
{
protected:
  int Play(const AnimPlayRequest& request = AnimPlayRequest("pla_wave")) { return GetParam().play(*m_Guard, request); }
};
INSTANTIATE_TEST_SUITE_P(
    Kinds, EveryPlayback,
    testing::Values(
        PlayCall{"OneShot", [](GrannyEntity& c, const AnimPlayRequest& r) { return c.PlayAnimation(r); }, 1.7f},
        PlayCall{"NoBlend", [](GrannyEntity& c, const AnimPlayRequest& r) { return c.PlayOverlayAnimation(r); }, 2.0f},
        PlayCall{"CreatedNode", [](GrannyEntity& c, const AnimPlayRequest& r) { return c.CreateCutsceneNode(r); },
                 1.7f}),
    [](const auto& row) { return row.param.name; });
}

TEST_P(EveryPlayback, ReportsItsEndOnceAndReturns)
{
  const std::vector<VString> before = m_Guard->GetCurrentStatePaths();
  for (const float duration : {2.0f, 0.5f})
  {
    AnimPlayRequest request("pla_wave");
    request.m_fDuration = duration;
    request.m_fBlendInTime = request.m_fBlendOutTime = 0.05f;
    const int id = Play(request);
    // The notice time scales with the duration: 1.7 of 2 seconds becomes 0.425 for a clip
    // shortened to 0.5. One frame earlier nothing may have been reported, and two frames later it
    // must have been.
    RunSeconds(GetParam().noticeTime * duration / 2.0f - kFrameTime);
    EXPECT_THAT(m_Notices.m_Ids, testing::IsEmpty());
    RunFrames(2);
    EXPECT_EQ(m_Notices.m_Ids, std::vector{id});
    RunSeconds(2.0f);
    // Two more seconds may not bring a second notice. The exchange also empties the list for the
    // next duration.
    EXPECT_EQ(std::exchange(m_Notices.m_Ids, {}), std::vector{id});
    EXPECT_EQ(m_Guard->GetCurrentStatePaths(), before);
  }
}

TEST_P(EveryPlayback, ReportsEachOfManyInQuickSuccession)
{
  std::vector<int> ids;
  // Frames to wait after each start. With 0 the next clip starts in the same frame, before this
  // one was ever updated, and the long waits come close to its end or pass it.
  for (const int frames : {0, 0, 1, 5, 40, 120, 126, 0})
  {
    ids.push_back(Play());
    RunFrames(frames);
  }
  RunSeconds(3.0f);
  // The order is left open, but a missing or repeated id fails.
  EXPECT_THAT(m_Notices.m_Ids, testing::UnorderedElementsAreArray(ids));
  EXPECT_TRUE(m_Guard->IsStateCurrent(m_Guard->GetState(BodyState::UpperBodyIdle)));
}

TEST_P(EveryPlayback, MayBeFollowedUpFromInsideItsNotice)
{
  std::vector<int> ids;
  // This runs inside a notice, while the character is still dealing with the clip that ended. The
  // hook is used once, so three clips and one follow-up make four.
  m_Notices.m_OnNext = [&] { ids.push_back(Play()); };
  for (int i = 0; i < 3; ++i)
    ids.push_back(Play());
  RunSeconds(5.0f);
  EXPECT_THAT(m_Notices.m_Ids, testing::UnorderedElementsAreArray(ids));
  EXPECT_EQ(ids.size(), 4u);
}

TEST_P(EveryPlayback, IsReportedWhenTheRagdollCutsItOff)
{
  const int id = Play();
  RunFrames(5);
  m_Guard->SetRagdollEnabled(true);
  // No frame has run since the ragdoll took over, so the notice must come from within that call.
  // While the ragdoll is on, new clips are refused.
  EXPECT_EQ(m_Notices.m_Ids, std::vector{id});
  EXPECT_EQ(Play(), 0);
  m_Guard->SetRagdollEnabled(false);
  RunSeconds(3.0f);
  EXPECT_EQ(m_Notices.m_Ids, std::vector{id});
}

TEST_P(EveryPlayback, CanBeSkipped)
{
  AnimPlayRequest request("pla_wave");
  request.m_fDuration = 6.0f;
  const int id = Play(request);
  RunFrames(5);
  // Skips the clip long before its six seconds are over and reports it at once. Later the id is no
  // longer known, and the same call returns false.
  EXPECT_TRUE(m_Guard->UpdateCutsceneAnimation(id));
  EXPECT_EQ(m_Notices.m_Ids, std::vector{id});
  RunSeconds(0.5f);
  EXPECT_TRUE(m_Guard->IsStateCurrent(m_Guard->GetState(BodyState::UpperBodyIdle)));
  EXPECT_FALSE(m_Guard->UpdateCutsceneAnimation(id));
}

// A cutscene repeats a clip in this way.
TEST_F(CharacterPlayback, NobodyStandsUpBetweenOneClipAndTheNext)
{
  AnimPlayRequest request("pla_wave");
  // The notice comes 0.3 seconds before the end, just when the blend-out starts, so the follow-up
  // can take over before the idle state shows.
  request.m_fFinishLead = request.m_fBlendOutTime = 0.3f;
  int repeats = 0;
  const std::function<void()> repeat = [&] {
    m_Guard->PlayAnimation(request);
    // The hook is dropped after each use and has to be set again. The count is raised first, so
    // the fourth repeat leaves it empty and the chain ends.
    m_Notices.m_OnNext = ++repeats < 4 ? repeat : nullptr;
  };
  repeat();
  RunSeconds(0.5f);
  while (repeats < 4)
  {
    RunFrames();
    // Looked at in each frame, because a gap between two clips may last no longer than that.
    ASSERT_FALSE(m_Guard->IsStateActive(m_Guard->GetState(BodyState::Move))) << "in repeat " << repeats;
  }
}

TEST_F(CharacterPlayback, ARefusedRequestChangesNothing)
{
  AnimPlayRequest loop("pla_wave");
  loop.m_Loop = true;
  m_Guard->PlayAnimation(loop);
  EXPECT_EQ(m_Guard->PlayAnimationByName("pla_unknown"), 0);
  EXPECT_EQ(m_Guard->PlayOverlayAnimationByName("char_guard"), 0) << "the file holds no clip";
  // The clip lasts 2 seconds, so after 5 only an untouched loop can still be playing.
  RunSeconds(5.0f);
  EXPECT_TRUE(m_Guard->IsPlayingOneShotNamed("pla_wave"));

  GrannyEntity* player = SpawnPlayer();
  player->SetVisible(false);
  m_Guard->SetVisible(false);
  // A hidden guard refuses a clip unless the second argument forces it, whereas the player accepts
  // one even when hidden.
  EXPECT_EQ(m_Guard->PlayAnimationByName("pla_wave"), 0);
  EXPECT_NE(m_Guard->PlayAnimationByName("pla_wave", true), 0);
  EXPECT_NE(player->PlayAnimationByName("pla_wave"), 0);
}

TEST_F(CharacterPlayback, AnAlignedClipEndsAsIfItHadStartedAtTheTarget)
{
  for (const bool isFromStart : {false, true})
  {
    m_Guard->TeleportTo({}, false, false);
    m_Guard->SetDirection({1, 0, 0});
    AnimPlayRequest request("pla_lunge");
    // The lunge covers 200 straight ahead. Begun at this target and facing y, it would end at 30 +
    // 200 = 230, and both ways of aligning must arrive there.
    request.m_vTargetPosition = {40, 30, 0};
    request.m_vTargetDirection = {0, 1, 0};
    request.m_AlignFromStart = isFromStart;
    request.m_RootMotion = false;
    request.m_fBlendOutTime = 0.0f;
    m_Guard->PlayAnimation(request);
    RunSeconds(2.5f);
    EXPECT_TRUE(IsCloseTo(m_Guard->GetPosition(), {40, 230, 0}, 2.0f));
    EXPECT_TRUE(IsCloseTo(m_Guard->GetDirection(), {0, 1, 0}, 0.001f));
  }
}

TEST_F(CharacterPlayback, AFollowerFallsIntoStepWithItsPartner)
{
  GrannyEntity* leader = SpawnCharacter({200, 0, 0});
  m_Guard->PlayAnimation(AnimPlayRequest("pla_wave"));
  RunSeconds(0.25f);
  leader->PlayAnimation(AnimPlayRequest("pla_wave"));
  m_Guard->StartAnimationSync(leader, 0.0f, "Cutscene1", "Cutscene1", 10.0f);
  RunFrames();
  // The guard is 0.25 seconds ahead, so it slows to half speed while the leader doubles his. The
  // gap closes by 1.5 seconds per second and is gone after about 0.17.
  EXPECT_EQ(m_Guard->m_fSpeedFactor, 0.5f);
  EXPECT_EQ(leader->m_fSpeedFactor, 2.0f);

  RunSeconds(1.0f);
  const auto clock = [](GrannyEntity* each) {
    return gstate::NodeCast<gstate::anim_source>(each->GetState(BodyState::Cutscene1))->GetClock();
  };
  EXPECT_NEAR(clock(m_Guard), clock(leader), 0.02f);

  // A value that the synchronisation does not set itself, so the 1 below shows that losing the
  // partner resets the speed.
  m_Guard->m_fSpeedFactor = 0.7f;
  leader->DisposeObject();
  RunFrames();
  EXPECT_EQ(m_Guard->m_fSpeedFactor, 1.0f);
}

TEST_F(CharacterPlayback, AnswersQuestionsAboutClips)
{
  EXPECT_EQ(GetAnimationDuration("pla_wave"), 2.0f);
  EXPECT_EQ(GetAnimationDuration(""), 0.0f);
  ASSERT_EQ(GetAnimationTextTrackEntries("pla_walk").size(), 2u);
  EXPECT_EQ(GetAnimationTextTrackEntries("pla_walk")[1].time, 0.75f);
  EXPECT_EQ(m_Guard->GetStateTextTrackEntries("Normal|Move|LowerBody|Move|WalkRun|Normal").size(), 4u);

  m_Guard->SetLocomotionSpeeds(1.0f, 1.0f, 2.0f);
  EXPECT_FLOAT_EQ(m_Guard->GetRunSpeed(), 2.0f * kRunSpeed);
  // The factor changes the speed of the character, but not the speed measured from the clip
  // itself.
  EXPECT_FLOAT_EQ(m_Guard->GetNodeBaseMotionSpeed(m_Guard->GetState(BodyState::RunClip)), kRunSpeed);

  hkvVec3 translation;
  hkvVec3 direction;
  m_Guard->GetAnimationDisplacement("pla_lunge", translation, direction);
  EXPECT_TRUE(IsCloseTo(translation, {-200, 0, 0}, 0.01f));
  m_Guard->GetAnimationDisplacement("pla_turn_l90", translation, direction);
  EXPECT_TRUE(IsCloseTo(direction, {0, 1, 0}, 0.001f));
}
