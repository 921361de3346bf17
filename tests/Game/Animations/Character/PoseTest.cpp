/*
 * Checks how a character's skeleton is posed on top of its clips, and what depends on those bones,
 * such as footsteps and footprints. In most tests the fixture's guard gets a request, simulated
 * time runs, and bones in world space are compared with numbers. Poses build up over frames, so
 * the run lengths are part of what is tested. FootStepper is driven directly, without a character.
 */
#include "Engine/Scene/Meshes/BoneProxy.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Effects/Components/VaelDecal.h"
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

namespace
{
class CharacterPose : public CharacterTest
{
protected:
  // The foot bone lies this far above the sole, so expected heights are the ground plus 9: on
  // ground at -17 the bone is at -8.
  static constexpr float kAnkleHeight = 9.0f;

  // A column of the bone's rotation is its local axis in world space. Which one points forwards
  // depends on the bone: the tests use 0 for the weapon and 1 for the head and the spine.
  hkvVec3 GetBoneAxis(BoneIndices bone, int axis) const
  {
    hkvVec3 position;
    hkvMat3 rotation;
    EXPECT_TRUE(m_Guard->GetBoneWorldPosition(m_Guard->GetGrannyBone(bone), position, rotation));
    return rotation.GetColumn(axis);
  }
  // Repeats the request before each frame, because a look lapses when it is not renewed.
  void LookFor(float seconds, const hkvVec3& target)
  {
    for (float time = 0.0f; time < seconds; time += kFrameTime)
    {
      m_Guard->LookAt(target);
      RunFrames();
    }
  }

  GrannyEntity* m_Guard = SpawnCharacter();
};
}

TEST_F(CharacterPose, PointsItsWeaponAtTheTarget)
{
  const hkvVec3 target(600, -400, 250);
  m_Guard->DrawWeapon();
  m_Guard->AimAt(target, 0.0f);
  RunSeconds(0.25f);
  EXPECT_FALSE(m_Guard->m_Aim.isOnTarget);
  RunSeconds(1.5f);
  EXPECT_TRUE(m_Guard->m_Aim.isOnTarget && !m_Guard->m_Aim.isAtLimit);
  EXPECT_LT(GetBoneAxis(BONE_WEAPON, 0).GetAngleBetween(target - m_Guard->GetBonePosition(BONE_WEAPON)), 2.0f);

  // Almost overhead: from a height of about 150 the pitch would be atan(750 / 100), some 82
  // degrees, which is more than the aim can reach.
  m_Guard->AimAt({100, 0, 900}, 0.0f);
  RunSeconds(1.0f);
  EXPECT_TRUE(m_Guard->m_Aim.isAtLimit && !m_Guard->m_Aim.isOnTarget);

  m_Guard->StopAiming(false);
  RunSeconds(2.0f);
  EXPECT_EQ(m_Guard->m_Aim.mode, AimMode::None);
  EXPECT_TRUE(IsCloseTo(GetBoneAxis(BONE_SPINE2, 1), {1, 0, 0}, 0.001f));
}

TEST_F(CharacterPose, TurnsToATargetBehindIt)
{
  // The yaw to this target is about 174 degrees. A direction with x below -0.8 lies within 37
  // degrees of straight back, so the body itself must have turned, not just the spine.
  m_Guard->AimAt({-1000, 100, 130}, 0.0f);
  RunSeconds(3.0f);
  EXPECT_TRUE(m_Guard->m_Aim.isOnTarget);
  EXPECT_LT(m_Guard->GetDirection().x, -0.8f);

  // No frame runs before the checks: with 3 as the second argument, aim and body must be there at
  // once.
  m_Guard->AimAt({0, -1000, 130}, 3.0f);
  EXPECT_TRUE(m_Guard->m_Aim.isOnTarget);
  EXPECT_TRUE(IsCloseTo(m_Guard->GetDirection(), {0, -1, 0}, 0.001f));
}

TEST_F(CharacterPose, LooksAsFarAsItsNeckAllowsAndOnlyWhileAsked)
{
  LookFor(1.0f, {1000, 1000, 158});
  EXPECT_NEAR(GetYaw(GetBoneAxis(BONE_HEAD, 1)), 45.0f, 1.0f);
  // This target lies at a yaw of about -107 degrees, but the neck stops at -60. Its height of 158
  // is that of the head, which keeps the look level.
  LookFor(1.0f, {-300, -1000, 158});
  EXPECT_NEAR(GetYaw(GetBoneAxis(BONE_HEAD, 1)), -60.0f, 1.5f);
  RunSeconds(1.1f);
  EXPECT_EQ(m_Guard->m_Look.m_LookState, LookState::Off);
  EXPECT_NEAR(GetYaw(GetBoneAxis(BONE_HEAD, 1)), 0.0f, 0.01f);
}

TEST_F(CharacterPose, ReachesOutAndLetsGo)
{
  const hkvVec3 rest = m_Guard->GetBonePosition(BONE_RIGHT_HAND);
  const hkvVec3 target(35, -20, 130);
  m_Guard->RequestArmIk(target, {-1, 0, 0}, 1.0f, ArmSide::Right, ArmIkMode::InAndOut);
  // InAndOut over one second peaks halfway. The further 0.6 seconds pass its end, so the hand must
  // be back where it started.
  RunSeconds(0.5f + kFrameTime);
  EXPECT_TRUE(IsCloseTo(m_Guard->GetBonePosition(BONE_RIGHT_HAND), target, 1.0f));
  RunSeconds(0.6f);
  EXPECT_TRUE(IsCloseTo(m_Guard->GetBonePosition(BONE_RIGHT_HAND), rest, 0.01f));

  // Far out of reach, so the arm stretches straight ahead and the hand stops after about 48 units.
  // FadeIn holds it there long after the 0.2 seconds.
  m_Guard->RequestArmIk({1000, 18, 146}, {-1, 0, 0}, 0.2f, ArmSide::Left, ArmIkMode::FadeIn);
  RunSeconds(2.0f);
  EXPECT_TRUE(IsCloseTo(m_Guard->GetBonePosition(BONE_LEFT_HAND), {48, 18, 146}, 5.0f));
}

TEST_F(CharacterPose, CarriesABoneProxyAlong)
{
  auto* proxy = Add<VSkeletalBoneProxyObject>();
  proxy->SetBoneName("Head");
  proxy->AttachToParent(m_Guard);
  Walk(*m_Guard, {1, 0, 0}, 1.0f);
  EXPECT_TRUE(IsCloseTo(proxy->GetPosition(), m_Guard->GetPosition() + hkvVec3(2, 0, 158), 0.01f));
}

TEST_F(CharacterPose, IsTrackedByItsHeadOrANamedBone)
{
  // A model without a head bone, for which the reference falls back to the position of the entity.
  WriteModel("char_stump", HumanoidRig::GetJoints().first(3));
  ReloadAnimations();
  SpawnCharacter({300, 0, 0}, "char_stump.model")->SetObjectKey("stump");
  m_Guard->SetObjectKey("guard");
  EXPECT_TRUE(IsCloseTo(ResolvePositionReference("guard"), {2, 0, 158}, 0.01f));
  EXPECT_TRUE(IsCloseTo(ResolvePositionReference("guard,LeftHand"), {0, 71, 146}, 0.01f));
  EXPECT_EQ(ResolvePositionReference("stump"), hkvVec3(300, 0, 0));
  EXPECT_FALSE(ResolvePositionReference("guard,LeftUpLeg").IsValid()) << "the table of bones lacks it";
}

TEST_F(CharacterPose, StandsWithOneFootOnEachStep)
{
  // The edge at y = 0 runs between the feet: the left one has ground at 0, the right one at -17.
  // The hips must sink by 17 for the right foot to reach its step, which bends the left knee.
  m_Scenery.AddSolidBox({-500, 0, -50}, {500, 500, 0});
  m_Scenery.AddSolidBox({-500, -500, -50}, {500, 0, -17});
  RunSeconds(1.0f);
  EXPECT_NEAR(m_Guard->m_Feet.m_HipOffset, 17.0f, 0.1f);
  EXPECT_NEAR(m_Guard->GetBonePosition(BONE_LEFT_FOOT).z, kAnkleHeight, 0.5f);
  EXPECT_NEAR(m_Guard->GetBonePosition(BONE_RIGHT_FOOT).z, kAnkleHeight - 17.0f, 0.5f);
  EXPECT_GT(m_Guard->GetBonePosition(BONE_LEFT_LEG).x, 10.0f) << "the knee bends forwards";

  m_Guard->SetMoveType(MOVE_SNEAK);
  RunSeconds(1.5f);
  EXPECT_EQ(m_Guard->m_Feet.m_FootIkBlend, 0.0f);
  EXPECT_NEAR(m_Guard->GetBonePosition(BONE_RIGHT_FOOT).z, kAnkleHeight - 17.0f, 0.5f) << "the stride fitter took over";
}

// Stairs need real clips, so tests/Drive/characters-stairs.drive tests them.
TEST_F(CharacterPose, StandsOnTheGroundWithoutTheStandingPlacement)
{
  // rightSole is the expected height of the right sole. It follows a step of 17 down, but stays
  // level with the left one if the ground is 90 lower or placement is off.
  const struct
  {
    const char* what;
    float rightGround;
    bool isAllowed;
    float rightSole;
  } kCases[] = {
      {"a step down", -17, true, -17}, {"a ledge", -90, true, 0}, {"foot placement switched off", -17, false, 0}};
  float x = 0.0f;
  for (const auto& test : kCases)
  {
    x += 1000.0f;
    m_Scenery.AddSolidBox({x - 200, 0, -200}, {x + 200, 200, 0});
    m_Scenery.AddSolidBox({x - 200, -200, -200}, {x + 200, 0, test.rightGround});
    GrannyEntity* civilian = SpawnCharacter({x, 0, 0});
    civilian->SetAnimationSet("Female");
    civilian->SetFootIkEnabled(test.isAllowed);
    RunSeconds(1.0f);
    EXPECT_EQ(civilian->m_Feet.m_FootIkBlend, 0.0f);
    EXPECT_NEAR(civilian->GetBonePosition(BONE_LEFT_FOOT).z, kAnkleHeight, 0.5f) << test.what;
    EXPECT_NEAR(civilian->GetBonePosition(BONE_RIGHT_FOOT).z, kAnkleHeight + test.rightSole, 0.5f) << test.what;
  }
}

// Paired clips for leaping takedowns are overlays, during which the feet are placed as if the character stood.
TEST_F(CharacterPose, KicksWithoutBeingPulledToTheGround)
{
  const std::span<const HumanoidRig::Joint> joints = HumanoidRig::GetJoints();
  const hkvMat3 forwards({0.5f, 0, 0.866f}, {0, 1, 0}, {-0.866f, 0, 0.5f});  // by 60 degrees
  // The clip stores rotations relative to the parent bone, so the turn is brought into the space
  // of the hips before the thigh's own orientation is applied.
  const hkvQuat thigh = joints[HumanoidRig::kHips].GetOrientation().GetInverse() * forwards.GetQuat() *
                        joints[HumanoidRig::kLeftUpLeg].GetOrientation();
  WriteClip({.name = "pla_kick", .duration = 2.0f, .bones = {{"LeftUpLeg", {thigh}, {}}}});
  ReloadAnimations();
  m_Scenery.AddSolidBox({-500, -500, -50}, {500, 500, 0});
  // Lets the foot placement set in first, so that the kick has to win against one already at work.
  RunSeconds(1.0f);
  EXPECT_GT(m_Guard->m_Feet.m_FootIkBlend, 0.0f);
  m_Guard->PlayOverlayAnimation(AnimPlayRequest("pla_kick"));
  RunSeconds(1.0f);
  EXPECT_GT(m_Guard->GetBonePosition(BONE_LEFT_FOOT).z, kAnkleHeight + 35.0f);
  EXPECT_NEAR(m_Guard->GetBonePosition(BONE_RIGHT_FOOT).z, kAnkleHeight, 0.5f);
}

TEST(FootStepper, MovesOneFootAtATimeInAnArc)
{
  const auto at = [](float x) {
    return FootStepper::Targets{{{{x, 9, 9}, {x + 13, 9, 2}}, {{x, -9, 9}, {x + 13, -9, 2}}}};
  };
  FootStepper stepper;
  // The first update puts the feet straight onto their targets. A target 19 units away is then
  // still too near to cause a step.
  stepper.Update(at(0), 0.01f);
  EXPECT_EQ(stepper.Update(at(19), 0.01f)[0].foot.x, 0.0f) << "it stays planted";

  float highest = 0.0f;
  FootStepper::Targets feet;
  // In 0.95 seconds both feet go from 0 to 30, one after the other: the second may leave 0 only
  // when the first has arrived.
  for (int step = 0; step < 95; ++step)
  {
    feet = stepper.Update(at(30), 0.01f);
    highest = std::max(highest, feet[0].foot.z);
    EXPECT_TRUE(feet[0].foot.x == 30.0f || feet[1].foot.x == 0.0f);
  }
  EXPECT_NEAR(highest, 9.0f + 15.0f, 0.1f);
  EXPECT_EQ(feet[1].toe, hkvVec3(43, -9, 2));
}

// Footsteps

TEST_F(CharacterPose, StepsSoundLikeTheFloor)
{
  const std::pair<const char*, const char*> kFloors[] = {{"woodfloor", "steps/wood"},
                                                         {"stone", "steps/conc"},
                                                         {"grass_room", "steps/gras"},
                                                         {"trap_glass_hall", "vael/sfx/footsteps/trap_glass"},
                                                         {"trap_bones", "vael/sfx/footsteps/trap_garbage"}};
  // The first three floors put this prefix before their sound, while the trap floors use full
  // paths that ignore it.
  m_Guard->m_FootstepEventPrefix = "steps/";
  float y = 0.0f;
  for (const auto& [surface, event] : kFloors)
  {
    y += 1000.0f;
    m_Scenery.AddSolidBox({-500, y - 200, -10}, {500, y + 200, 0}, surface);
    m_Guard->TeleportTo({0, y, 0}, false, false);
    Walk(*m_Guard, {kWalkInput, 0, 0}, 1.5f);
    EXPECT_THAT(m_Guard->GetLastFootstepText().AsChar(),
                testing::StartsWith(
                    FormatString("footsteps: %s   soundEventName: %s   velocity: 0.31", surface, event).AsChar()));
  }
}

TEST_F(CharacterPose, LeavesFootprintsForFiveSeconds)
{
  m_Scenery.AddSolidBox({-500, -500, -10}, {5000, 500, 0}, "wood");
  const GrannyEntity* bystander = SpawnCharacter({0, 200, 0});
  Walk(*m_Guard, {kWalkInput, 0, 0}, 10.0f);
  const std::vector<Footprint>& prints = m_Guard->GetFootprints();
  // Ten seconds of walking make more prints than this. With a life of five seconds, 10 or 11
  // remain at a step about every half second.
  ASSERT_THAT(prints.size(), testing::AnyOf(10u, 11u));
  EXPECT_NE(prints[0].isLeft, prints[1].isLeft);
  EXPECT_NEAR(prints[0].position.y, prints[0].isLeft ? 9.0f : -9.0f, 0.1f);
  EXPECT_FALSE(prints[0].decal);
  EXPECT_TRUE(bystander->GetFootprints().empty());

  m_Guard->SetFootprintsVisible(true);
  Walk(*m_Guard, {kWalkInput, 0, 0}, 1.0f);
  // After just one more second the front print still dates from before the switch, so existing
  // prints must get decals too.
  EXPECT_TRUE(prints.front().decal && prints.back().decal && prints.back().decal->IsVisible());
  RunSeconds(5.5f);
  m_Guard->RemoveExpiredFootprints();
  EXPECT_TRUE(prints.empty());

  m_Guard->SetAnimationSet("Female");
  m_Guard->m_Feet.underLeftFoot = {};
  Walk(*m_Guard, {kWalkInput, 0, 0}, 0.75f);
  ASSERT_FALSE(prints.empty());
  EXPECT_TRUE(IsCloseTo(prints[0].position, m_Guard->GetPosition(), 100.0f)) << "also without ground rays";
}

TEST_F(CharacterPose, ReadsCutsceneEvents)
{
  WriteModel("char_m17Heavy");
  ReloadAnimations();
  GrannyEntity* heavy = SpawnCharacter({}, "char_m17Heavy.model");
  heavy->SetUniqueID(77);
  // "loose" has no value and is dropped, $IK_PUNCH becomes the sound path for this model, and
  // Param1 is added to refer to the character itself.
  const std::optional<CutsceneEvent> event = heavy->ParseCutsceneEvent("cutscene:Hit:Speed=2;Mode=$IK_PUNCH;loose");
  ASSERT_TRUE(event);
  EXPECT_EQ(event->reference, "Hit");
  const std::map<VString, VString> expected{
      {"Speed", "2"}, {"Mode", "vael/sfx/character/pla_kill_punch_m17"}, {"Param1", FormatObjectReference(heavy)}};
  EXPECT_EQ(event->parameters, expected);
  EXPECT_EQ(heavy->ParseCutsceneEvent("cutscene:Hit")->reference, "Hit");
  EXPECT_FALSE(heavy->ParseCutsceneEvent("sound:Hit"));
}
