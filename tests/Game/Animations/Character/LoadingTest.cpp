/*
 * Covers how a character gets its model, animation set, state machines and rig, and what is left
 * of it when one of these is damaged or absent. Tests that replace data files write them first,
 * then reload the animations, and only then spawn, since a character is built from what is loaded
 * at that time. One shared routine puts the damaged characters through a long list of operations,
 * and a separate test builds a rig by hand to check its levels of detail.
 */
#include "Engine/Base/Tasks.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/StandInFigure.h"
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

using CharacterLoading = CharacterTest;

TEST_F(CharacterLoading, StandsReadyWithEveryStateAndBone)
{
  GrannyEntity* guard = SpawnCharacter();
  // The loops run up to Count, so a new enum value without a state in the data fails here, and the
  // message gives its path.
  for (int state = 0; state < static_cast<int>(BodyState::Count); ++state)
    EXPECT_TRUE(guard->GetState(static_cast<BodyState>(state))) << GetStatePath(static_cast<BodyState>(state));
  for (int state = 0; state < static_cast<int>(HeadState::Count); ++state)
    EXPECT_TRUE(guard->GetState(static_cast<HeadState>(state))) << GetStatePath(static_cast<HeadState>(state));
  for (int state = 0; state < static_cast<int>(CoverState::Count); ++state)
  {
    // Cover states exist in a small and a big form, and both are looked up by path.
    for (const bool isBig : {false, true})
      EXPECT_TRUE(guard->FindState(GetStatePath(static_cast<CoverState>(state), isBig))) << state << " " << isBig;
  }
  for (int bone = 0; bone < BONE_COUNT; ++bone)
    EXPECT_GE(guard->GetGrannyBone(static_cast<BoneIndices>(bone)), 0);
  EXPECT_TRUE(guard->IsStateCurrent(guard->GetState(BodyState::StandNormal)));
  EXPECT_FLOAT_EQ(guard->GetWalkSpeed(), kWalkSpeed);
  EXPECT_FLOAT_EQ(guard->GetRunSpeed(), kRunSpeed);
  EXPECT_EQ(guard->GetCapsule(), (CapsuleRecord{30, 80, 10, {0, 0, 80}}));
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(CharacterLoading, TakesItsSetFromThePropertyThenTheTable)
{
  EXPECT_EQ(SpawnCharacter({}, kGuardModel)->GetAnimationSet(), AnimationSet::Enemy);
  EXPECT_EQ(SpawnCharacter({}, kPlayerModel)->GetAnimationSet(), AnimationSet::Avatar);
  // The same guard model gave Enemy above, so the property wins over the table.
  EXPECT_EQ(SpawnCharacter({}, kGuardModel, {{"AnimationSet", "Ghoul"}})->GetAnimationSetName(), "Ghoul");
}

TEST_F(CharacterLoading, ReadsTheTableOfModels)
{
  // The first of two entries for a model counts, so a stays Male. Blend amounts are limited to 0
  // to 100: 150 becomes 100 and -3 becomes 0. The entry for c has no set, so it is left out and
  // reported with its line, the fifth of this text.
  m_Data.Write("AnimationSets/AnimationSets.xml", R"(<sets>
    <char model="a" animset="Male" hasLod="0.5" headVocalBlendAmount="150"/>
    <char model="a" animset="Female"/>
    <char model="b" animset="Ghoul" hasLod="false" headVocalBlendAmount="-3"/>
    <char model="c"/></sets>)");
  ReloadAnimations();
  ASSERT_TRUE(FindAnimationSetEntry("a") && FindAnimationSetEntry("b"));
  EXPECT_EQ(FindAnimationSetEntry("a")->animset, "Male");
  EXPECT_FALSE(FindAnimationSetEntry("a")->hasLod);
  EXPECT_EQ(FindAnimationSetEntry("a")->headVocalBlendAmount, 100.0f);
  EXPECT_TRUE(FindAnimationSetEntry("b")->hasLod);
  EXPECT_EQ(FindAnimationSetEntry("b")->headVocalBlendAmount, 0.0f);
  EXPECT_FALSE(FindAnimationSetEntry("c"));
  ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("AnimationSets.xml(5)"));
}

TEST_F(CharacterLoading, ChangesItsSetWhileItLives)
{
  // A clip of one second that covers 60 gives the walk speed of 60 expected below.
  WriteClip({"gho_walk", 1.0f, {60, 0, 0}});
  ReloadAnimations();
  GrannyEntity* guard = SpawnCharacter();
  FinishNotices notices;
  const int wave = guard->PlayAnimationByName("pla_wave");
  guard->SetAnimationSet("Ghoul");
  // The change of set ends the running clip, and its notice arrives within the call, before any
  // frame runs.
  EXPECT_EQ(notices.m_Ids, std::vector{wave});
  EXPECT_FLOAT_EQ(guard->GetWalkSpeed(), 60.0f);
  Walk(*guard, {1, 0, 0}, 1.0f);
  // Full input must take it farther than the 60 that the new walk covers in this second.
  EXPECT_GT(guard->GetPosition().x, 100.0f);
}

TEST_F(CharacterLoading, AnObjectWithoutCharInItsNameOnlyPlaysOneShots)
{
  GrannyEntity* crate = SpawnCharacter<GrannyEntity>({}, "crate.model");
  // The object has a rigid body where a character has a controller, and requests that need the
  // full state machine, such as a mood, are refused.
  EXPECT_TRUE(crate->IsSimple() && crate->FindComponent<vPhysXRigidBody>() && !crate->GetController());
  EXPECT_FALSE(crate->SetMood(Mood::Happy, true, false));

  // After the second clip the character must be in the idle state, and not play the first clip again.
  FinishNotices notices;
  crate->PlayAnimation(AnimPlayRequest("pla_wave"));
  RunSeconds(0.5f);
  // This cuts off the first clip after half a second. The one cut off is reported too, so the
  // three requests give three notices.
  crate->PlayAnimation(AnimPlayRequest("pla_wave"));
  RunSeconds(3.0f);
  crate->PlayAnimationByName("pla_lunge");
  RunSeconds(3.0f);
  EXPECT_EQ(crate->GetCurrentStatePath(), "Idle");
  EXPECT_EQ(notices.m_Ids.size(), 3u);
  EXPECT_NEAR(crate->GetPosition().x, 190.0f, 10.0f);
}

TEST_F(CharacterLoading, AStaticPoseHoldsEvenTheLastFrame)
{
  // A lunge that really played would carry the object away, so the exact position after a second
  // proves that the pose is held.
  GrannyEntity* corpse = SpawnCharacter(
      {5, 5, 0}, kGuardModel,
      {{"PreviewAnimationPose", "pla_lunge"}, {"PreviewAnimationTime", "1"}, {"UsePreviewPoseAsStaticPose", "TRUE"}});
  RunSeconds(1.0f);
  EXPECT_EQ(corpse->GetCurrentStatePath(), "Cutscene1");
  EXPECT_EQ(corpse->GetPosition(), hkvVec3(5, 5, 0));
  EXPECT_FALSE(corpse->HasControllerAttached());
}

TEST_F(CharacterLoading, ComesFromALevelWithItsProperties)
{
  // The text contains a closing bracket followed by a quote, in the highlight property, which
  // would end a plain raw string. Hence the delimiter x.
  LoadObjects(R"x(<Object class="GrannyEntity" id="7" model="char_guard.model" pos="100/0/0">
                    <P n="AnimationSet" v="Female"/> <P n="NeverChangePosition" v="TRUE"/>
                    <P n="VampireVisionHighlight" v="Human (always dead)"/> <P n="VoiceOverride" v="mguard2"/>
                  </Object>)x");
  auto* character = Find<GrannyEntity>("7");
  ASSERT_TRUE(character && character->IsReady());
  EXPECT_EQ(character->GetAnimationSet(), AnimationSet::Female);
  EXPECT_EQ(character->GetVampireVisionHighlight(), VampireVisionKind::DeadHuman);
  EXPECT_EQ(character->GetVoiceOverride(), "mguard2");
  // The position is locked by its property, so a second of full input must not move it.
  Walk(*character, {1, 0, 0}, 1.0f);
  EXPECT_EQ(character->GetPosition(), hkvVec3(100, 0, 0));
}

TEST_F(CharacterLoading, MayBeRemovedWhileItLoads)
{
  // Runs a given number of loading steps and then removes the character. With 0 no step is made,
  // and the largest number stands for loading to the end, as PrepareSome returns false when
  // nothing is left. The sleep gives worker threads a chance to run in between.
  const auto loadAndRemove = [this](int steps) {
    GrannyEntity* character = MakeCharacter();
    while (steps-- > 0 && character->PrepareSome())
      VSleep(0);
    character->DisposeObject();
    EXPECT_FALSE(character->GetRootStateMachine());
  };
  for (const int steps : {0, 1, 1, 1, 2, 1000000})
    loadAndRemove(steps);
  RunFrames(2);
  // A new character must still load fully, so the abandoned loads may not spoil anything they
  // share with it.
  EXPECT_TRUE(SpawnCharacter()->GetRootStateMachine());
}

// Every operation must be harmless, even if files are missing.
static void ExerciseEverything(GrannyEntity& character, const std::function<void()>& runFrames)
{
  // The order matters, since each operation meets the state that the earlier ones left. The
  // ragdoll is started and hit, then switched off, and only after that does the set change.
  const std::function<void()> operations[] = {
      [&] { character.Move(0.5f, 0.5f); },
      [&] {
        character.TurnTowards({-1, 0, 0}, true);
      },
      [&] { character.DrawWeapon(); },
      [&] {
        character.AimAt({100, 100, 100}, 0.0f);
      },
      [&] {
        character.RequestArmIk({50, 0, 100}, {-1, 0, 0}, 0.0f, ArmSide::Left, ArmIkMode::InAndOut);
      },
      [&] { character.PlayAnimationByName("pla_wave"); },
      [&] { character.UpdateCutsceneAnimation(character.PlayOverlayAnimationByName("pla_wave")); },
      [&] { character.CreateCutsceneNode(AnimPlayRequest("pla_wave")); },
      [&] {
        character.EnterCover({}, {1, 0, 0}, {0, 1}, CoverSize::Big);
      },
      [&] { character.SetMoveType(MOVE_CLIMB); },
      [&] { character.IdleLeanFoldArms(); },
      [&] { character.SetMood(Mood::Sad, false, true); },
      [&] {
        character.TeleportTo({10, 0, 0}, true, true);
      },
      [&] { character.ActivateRagdollOnCollision(); },
      [&] {
        character.HitRagdollActor({1000, 0, 0}, "Spine2");
      },
      [&] { character.SetRagdollEnabled(false); },
      [&] { character.SetAnimationSet("Male"); },
  };
  for (const auto& operation : operations)
  {
    operation();
    runFrames();
  }
  // A wrong value in a pose or movement would spread from frame to frame, so it is enough to look
  // at the end.
  EXPECT_TRUE(character.GetPosition().IsValid() && character.GetBonePosition(BONE_HEAD).IsValid());
}

// This file can be read, but it holds a single state, so every lookup of another state fails.
constexpr const char* kOneStateMachine =
    R"(<gsf version="1"><set name="Enemy" prefix="pla_"/><machine name=""><anim name="Normal" clip="idle"/></machine></gsf>)";

// One file of the game data and what replaces it. isAnimated tells whether the guard still gets
// into its Normal state: a body file that is empty or cut short prevents it, while a damaged head,
// model or ragdoll file does not.
struct DamagedData
{
  const char* name;
  const char* file;
  const char* content;
  bool isAnimated;
};
class DamagedCharacter : public CharacterTest, public testing::WithParamInterface<DamagedData>
{};
// The last argument turns the name of a row into a part of the test name, so names must be unique
// and made of letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(Files, DamagedCharacter,
                         testing::Values(DamagedData{"Model", "Granny/char_guard.gr2", "VGR1 rubbish", true},
                                         DamagedData{"EmptyBody", "Granny_SM/Character.gsf", "", false},
                                         DamagedData{"Body", "Granny_SM/Character.gsf", "<gsf><machine", false},
                                         DamagedData{"Head", "Granny_SM/Head.gsf", "<gsf><machine", true},
                                         DamagedData{"EmptyHead", "Granny_SM/Head.gsf", "", true},
                                         DamagedData{"BodyStates", "Granny_SM/Character.gsf", kOneStateMachine, true},
                                         DamagedData{"HeadStates", "Granny_SM/Head.gsf", kOneStateMachine, true},
                                         DamagedData{"Ragdoll", "ragdoll/collection.xml", "<ragdoll", true}),
                         [](const auto& row) { return row.param.name; });

TEST_P(DamagedCharacter, WarnsOnceAndGoesWithoutThatDetail)
{
  m_Data.Write(GetParam().file, GetParam().content);
  ReloadAnimations();
  // Messages from the reload are dropped here, so the count below is about spawning alone.
  m_Errors.Forget();
  GrannyEntity* guard = SpawnCharacter();
  // An assertion that stops the test, because the next line reads the first message.
  ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains(VPathHelper::GetFilename(GetParam().file)))
      << m_Errors.GetTexts()[0].AsChar();
  EXPECT_EQ(guard->IsInStateByPath("Normal"), GetParam().isAnimated);
  ExerciseEverything(*guard, [this] { RunFrames(8); });
}

TEST_F(CharacterLoading, AWoodenFigureStandsInForADamagedModel)
{
  m_Data.Write("char_broken.model", "rubbish");
  // The hook is static and outlasts this character, so it is cleared again before the checks that
  // could end the test early.
  VDynamicMesh::SetStandIn(MakeStandInFigure);
  GrannyEntity* character = SpawnCharacter({}, "char_broken.model");
  // The figure replaces characters only. Another damaged model still fails to load, even while the
  // hook is set.
  EXPECT_FALSE(VDynamicMesh::LoadFromFile("broken_vase.model"));
  VDynamicMesh::SetStandIn(nullptr);
  ASSERT_TRUE(character->GetMesh() && character->GetController());
  EXPECT_TRUE(m_Errors.GetTexts()[1].Contains("char_broken.model can't be read; a wooden figure"));
  Walk(*character, {1, 0, 0}, 1.0f);
  EXPECT_GT(character->GetPosition().x, 100.0f);
  ExerciseEverything(*character, [this] { RunFrames(8); });
}

TEST_F(CharacterLoading, DoesWithoutMeshBonesOrStates)
{
  // Keeps the first three joints of the humanoid, so the head is the first bone that can't be
  // found.
  WriteModel("char_stump", HumanoidRig::GetJoints().first(3));
  m_Data.Write(kCutsceneCharacterMachineFile, kOneStateMachine);
  ReloadAnimations();
  // Sets the granny_ console records to 1, so the code behind them runs on the incomplete
  // characters as well.
  for (const ConsoleRecord* record : GetConsoleRecords("granny_"))
    ExecuteCommandLine((record->GetName() + " 1").AsChar());

  const auto runFrames = [this] { RunFrames(8); };
  ExerciseEverything(*Spawn<GrannyEntity>(), runFrames);
  // The entity without a model has left its messages by now, and only those of the stump are
  // counted.
  m_Errors.Forget();
  GrannyEntity* stump = SpawnCharacter({}, "char_stump.model");
  ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("char_stump.gr2' lacks 26 bones, first 'Head'"));
  ExerciseEverything(*stump, runFrames);
  ExerciseEverything(*SpawnCharacter({}, "crate.model"), runFrames);
  ExerciseEverything(*SpawnCharacter({}, kGuardModel, {{"UseSimpleStateMachine", "TRUE"}}), runFrames);
  ExerciseEverything(*SpawnPlayer(), runFrames);
}

TEST(CharacterLod, DropsTheFaceFirstAndNeverTheForearms)
{
  // The rig keeps working with this object, so it is declared first and thereby released last.
  const VSmartPtr<VisObject3D_cl> owner = new VisObject3D_cl;
  GrannyFileInfo file;
  file.models.emplace_back(new GrannyModel(HumanoidRig::MakeSkeleton()));
  CharacterRig rig(*owner);
  // The steps build on each other: the bones come from the model, and the levels of detail are set
  // up when bone maps and mask are there.
  rig.LoadModel(&file);
  rig.ResolveBoneMaps(nullptr);
  rig.BuildHeadTrackMask();
  rig.InitLod(1080);
  // Turns a distance, at a field of view of 90 degrees, into a level of detail and then into the
  // number of bones that are still animated.
  const auto bonesAt = [&](float distance) {
    return GrannyGetBoneCountForLOD(rig.GetSkeleton(), rig.GetLodValue(distance, 90.0f));
  };

  EXPECT_EQ(bonesAt(400.0f), HumanoidRig::kBoneCount);
  EXPECT_EQ(bonesAt(401.0f), HumanoidRig::kBodyBoneCount);
  // Bones drop out from the end of the array, so this count keeps everything up to and including
  // the right foot, however far away the character is.
  EXPECT_EQ(bonesAt(1.0e6f), HumanoidRig::kRightFoot + 1);
  EXPECT_TRUE(rig.IsFaceWithinLod(rig.GetLodValue(400.0f, 90.0f)));
  EXPECT_FALSE(rig.IsFaceWithinLod(rig.GetLodValue(500.0f, 90.0f)));
  owner->DisposeObject();
}
