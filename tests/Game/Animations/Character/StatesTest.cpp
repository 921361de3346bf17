/*
 * Checks the tree of animation states: how requests move through it, which states count as active
 * or current, and what the weapon, cover, idle and face calls make of it. States are addressed by
 * enum or by a path of names joined with "|". A request usually starts a transition, so the tests
 * run time before they look at the path, or look at once where the change must be immediate.
 */
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

using CharacterStates = CharacterTest;

TEST_F(CharacterStates, BothEndsOfATransitionAreActiveButNeitherIsCurrent)
{
  GrannyEntity* guard = SpawnCharacter();
  const gstate::Node* from = guard->GetState(BodyState::Move);
  gstate::Node* to = guard->GetState(BodyState::Idle);
  // The names in a path are matched regardless of case.
  EXPECT_TRUE(guard->RequestChangeToByPath("normal|IDLE"));
  EXPECT_TRUE(guard->IsStateActive(from) && guard->IsStateActive(to));
  EXPECT_FALSE(guard->IsStateCurrent(from) || guard->IsStateCurrent(to));
  // Asking again for the target of a running transition succeeds, but once the state has been
  // reached the same request returns false.
  EXPECT_TRUE(guard->RequestChangeTo(to)) << "it is on its way";

  RunSeconds(0.5f);
  EXPECT_EQ(guard->GetCurrentStatePath(), "Normal|Idle|Idle01");
  EXPECT_FALSE(guard->IsStateActive(from));
  EXPECT_FALSE(guard->RequestChangeTo(to));
  EXPECT_TRUE(guard->GoToStateByPath("Normal|Idle"));
  // An empty path, an empty name at the end or in the middle, and an unknown name are refused.
  for (const char* path : {"", "Normal|", "Normal||Idle", "Normal|Nowhere"})
    EXPECT_FALSE(guard->GoToStateByPath(path)) << path;
}

TEST_F(CharacterStates, GoToStateBlendsOnlyAtTheTopmostChange)
{
  GrannyEntity* guard = SpawnCharacter();
  // The target lies several levels down, but Move and Idle already differ directly below Normal.
  // Just that change may take time, so 0.27 seconds must be enough to arrive.
  guard->GoToState(guard->GetState(BodyState::WallFoldArmsLoop));
  RunSeconds(0.27f);
  EXPECT_EQ(guard->GetCurrentStatePath(), "Normal|Idle|Dialog|LeanWall|WallFoldArmsLoop");
}

TEST_F(CharacterStates, AMachineResumesInItsLastStateButNotInAnAction)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->RequestChangeTo(guard->GetState(BodyState::WeaponPulled));
  RunSeconds(0.3f);
  // The clip interrupts the reload. Afterwards the upper body returns to WeaponPulled, the state
  // before the reload, instead of starting to reload again.
  guard->RequestChangeTo(guard->GetState(BodyState::Reload));
  RunSeconds(0.3f);
  guard->PlayAnimationByName("pla_wave");
  RunSeconds(2.1f);
  EXPECT_THAT(guard->GetCurrentStatePaths(),
              testing::ElementsAre("Normal|Move|LowerBody|StandStill|Normal", "Normal|Move|UpperBody|WeaponPulled"));
}

TEST_F(CharacterStates, DrawsShootsAndHolsters)
{
  GrannyEntity* player = SpawnPlayer();
  // The parameter is 1 without a weapon in hand and 0 once it is drawn.
  const auto layer = [&] { return player->GetNodeParameter(player->GetState(BodyState::LayerParameters), 0); };
  EXPECT_EQ(layer(), 1.0f);
  EXPECT_EQ(player->GetActiveMoveStateName(), nullptr);

  player->DrawWeapon();
  // Checked before any frame has run: the weapon counts as busy from the call on, its animation
  // does not yet.
  EXPECT_TRUE(player->IsWeaponBusy() && !player->IsWeaponAnimationBusy());
  RunSeconds(1.5f);
  EXPECT_STREQ(player->GetActiveMoveStateName(), "WeaponPulled");
  EXPECT_TRUE(player->IsStateCurrent(player->GetState(BodyState::StandAttack)));
  EXPECT_EQ(layer(), 0.0f);

  player->Shoot();
  EXPECT_TRUE(player->IsShooting());
  RunSeconds(1.5f);
  EXPECT_FALSE(player->IsShooting());

  // If the weapon is drawn again while it is being holstered, the clip is skipped.
  player->HolsterWeapon();
  RunSeconds(0.5f);
  player->DrawWeapon();
  EXPECT_STREQ(player->GetActiveMoveStateName(), "WeaponPulled");

  player->ReturnToPrevious();
  RunSeconds(0.5f);
  EXPECT_EQ(layer(), 1.0f);
}

TEST_F(CharacterStates, AFallingArmLeavesTheLayer)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->m_UpperBody.leftArm.state = ArmMask::State::Falling;
  // The mask gives the tracks of that arm a weight of 0. The matcher demands exactly these five,
  // so the other arm and the spine must keep theirs.
  RunSeconds(0.5f);
  std::vector<VString> freed;
  for (const auto& entry :
       gstate::NodeCast<gstate::mask_source>(guard->GetState(BodyState::MaskSource))->GetTrackMask().entries)
  {
    if (entry.weight == 0.0f)
      freed.push_back(entry.name);
  }
  EXPECT_THAT(freed,
              testing::UnorderedElementsAre("LeftShoulder", "LeftArm", "LeftForeArm", "LeftForeArmRoll", "LeftHand"));
}

TEST_F(CharacterStates, AGuardTakesCoverLeansOutShootsAndLeaves)
{
  GrannyEntity* guard = SpawnCharacter();
  // The guard ends up with his back to the given direction, (0, 1, 0), and the side -1 makes him
  // lean out to the right. Small cover also makes him sneak, with a capsule height of 1 instead of
  // 80.
  guard->EnterCover({50, 20, 0}, {0, 1, 0}, {-1, 0}, CoverSize::Small);
  RunSeconds(0.5f);
  EXPECT_TRUE(IsCloseTo(guard->GetPosition(), {50, 20, 0}, 0.01f));
  EXPECT_TRUE(IsCloseTo(guard->GetDirection(), {0, -1, 0}, 0.01f));
  EXPECT_TRUE(guard->IsSneaking() && guard->IsCoverLeanInActive());
  EXPECT_EQ(guard->GetCapsule().height, 1.0f);

  guard->StartCoverLeanOut();
  RunSeconds(1.5f);
  EXPECT_EQ(guard->GetCurrentStatePath(), "Normal|EnemyCover|CoverSmall|Idle|Right");
  guard->Shoot();
  EXPECT_EQ(guard->GetCurrentStatePath(), "Normal|EnemyCover|CoverSmall|Shoot|Right");
  RunSeconds(1.5f);
  guard->StartCoverLeanIn();
  RunSeconds(1.5f);
  EXPECT_TRUE(guard->IsCoverLeanInActive());

  guard->LeaveCover(false);
  RunSeconds(0.5f);
  EXPECT_TRUE(guard->IsStanding() && !guard->IsInEnemyCover());
  EXPECT_EQ(guard->GetCapsule().height, 80.0f);
}

// As after the avatar has vanished before his eyes.
TEST_F(CharacterStates, AGuardInCoverReloadsAfterAClipThatStandsUp)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->EnterCover({50, 20, 0}, {0, 1, 0}, {-1, 0}, CoverSize::Small);
  RunSeconds(0.5f);
  guard->RequestStateByPath("Normal|Enemy|lookhastilyaround");
  RunSeconds(6.0f);
  // The clip has led out of the cover states, though LeaveCover was never called. Reload must
  // therefore find its way back to the cover's own state.
  ASSERT_EQ(guard->GetCurrentStatePath(), "Normal|Move");
  guard->Reload();
  RunSeconds(0.2f);
  EXPECT_TRUE(guard->IsAnyActive(CoverState::Reload)) << guard->GetCurrentStatePath().AsChar();
}

TEST_F(CharacterStates, ReachesEveryIdlePose)
{
  // The order matters, since each request starts from the pose the previous one has reached.
  const std::pair<void (GrannyEntity::*)(), const char*> kSteps[] = {
      {&GrannyEntity::IdleToWindow, "Normal|Idle|Dialog|YvraWindow"},
      {&GrannyEntity::IdleToIdle01, "Normal|Idle|Dialog|YvraIdle01"},
      {&GrannyEntity::IdleLeanFoldArms, "Normal|Idle|Dialog|LeanWall|WallFoldArmsLoop"},
      {&GrannyEntity::IdleLean, "Normal|Idle|Dialog|LeanWall|WallIdle"},
      {&GrannyEntity::IdleStand, "Normal|Idle|Dialog|Stand"},
      {&GrannyEntity::IdleDefault, "Normal|Idle|Idle01"},
  };
  GrannyEntity* character = SpawnCharacter();
  for (const auto& [request, path] : kSteps)
  {
    (character->*request)();
    RunSeconds(2.0f);
    EXPECT_STREQ(character->GetCurrentStatePath().AsChar(), path);
  }
}

TEST_F(CharacterStates, TheFaceCatchesUpWithRequestsAndBlinks)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->SetAnimationSet("Male");
  EXPECT_TRUE(guard->SetMood(Mood::Happy, false, true));
  // Refused for now but remembered: the face ends up sad after all, as checked below. The invalid
  // mood 7 must not replace that wish.
  EXPECT_FALSE(guard->SetMood(Mood::Sad, false, true)) << "a transition is running";
  EXPECT_FALSE(guard->SetMood(static_cast<Mood>(7), true, false));
  int blinks = 0;
  for (float time = 0.0f; time < 30.0f; time += kFrameTime)
  {
    const bool wereOpen = guard->AreEyesOpen();
    RunFrames();
    // Counts the moments when the eyes close, so a blink that lasts several frames counts once.
    // Between 5 and 12 in 30 seconds is one every 2.5 to 6 seconds on average.
    blinks += wereOpen && !guard->AreEyesOpen();
  }
  EXPECT_TRUE(guard->IsStateCurrent(guard->GetState(HeadState::MoodSad)));
  EXPECT_THAT(blinks, testing::AllOf(testing::Ge(5), testing::Le(12)));
}
