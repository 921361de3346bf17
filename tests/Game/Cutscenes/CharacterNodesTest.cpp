/*
 * Plays small cutscenes written as XML and checks what their nodes do to characters and objects
 * while they run, when they end, when the player skips and after loading. The fixture supplies the
 * scene: stone and mark are objects, bill is a character, rail is a path, and Play starts a
 * cutscene that is found under the key scene. Tests advance the game by frames or seconds and then
 * compare positions, directions and flags. Save tests pass cutscene and node state through a
 * stream into a newly created cutscene.
 */
#include "tests/Game/Cutscenes/CharacterNodesTest.h"

#include "Engine/Animation/StateMachine/Sources.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"

TEST_F(CharacterNodesTest, ObjectsTurnDuringTheNode)
{
  // The stone starts by looking along x. After half of the one second it has turned by about 45
  // degrees, which gives components of 0.7, and after 1.1 seconds it must stand still at the end
  // direction.
  const struct
  {
    const char* node;
    hkvVec3 half;
    hkvVec3 end;
  } cases[] = {
      {"AimAtNode Target='mark'", {0.7f, 0.7f, 0}, {0, 1, 0}},
      {"LookAtNode Target='Marker:0,0,-100'", {0.7f, 0, -0.7f}, {0, 0, -1}},
      {"LookAtNode Offset='-90/0/0'", {0.7f, -0.7f, 0}, {0, -1, 0}},
  };
  for (const auto& test : cases)
  {
    // The case before has left the stone turned, so each one begins from the same direction.
    Find<VisBaseEntity_cl>("stone")->SetDirection({1, 0, 0});
    Cutscene* cutscene = Play(VString("<") + test.node + " nodeId='1' engineObjectID='stone' Length='1'/>");
    RunSeconds(0.5f);
    EXPECT_TRUE(IsCloseTo(GetStone().GetDirection(), test.half, 0.1f)) << test.node;
    RunSeconds(0.6f);
    EXPECT_TRUE(IsCloseTo(GetStone().GetDirection(), test.end, 0.1f)) << test.node;
    cutscene->DisposeObject();
  }
}

TEST_F(CharacterNodesTest, APathCarriesAnObjectAndTurnsItOnlyIfToldSo)
{
  // The rail leads from the origin to y = 1000, so half of the time brings the stone to y = 500.
  // Without a LookAlongPathNode its direction stays exactly as it was.
  Cutscene* cutscene = Play("<MovePathNode nodeId='1' engineObjectID='stone' Path='rail' Length='1'/>");
  RunSeconds(0.5f);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {0, 500, 0}, 50.0f));
  EXPECT_EQ(GetStone().GetDirection(), hkvVec3(1, 0, 0));
  cutscene->DisposeObject();

  // FirstBubble makes the stone run the path from its far end: after a quarter of the time it is
  // at y = 750, and at last it reaches the origin. It is turned along the path's own direction,
  // towards larger y, although it travels the other way. The mark moves without a turning node as
  // a comparison.
  Play(
      "<MovePathNode nodeId='3' engineObjectID='mark' Path='rail' Length='1'/>"
      "<MovePathNode nodeId='1' engineObjectID='stone' Path='rail' FirstBubble='rail,1' Length='1'/>"
      "<LookAlongPathNode nodeId='2' engineObjectID='stone' start='1' Length='0.3'/>");
  RunSeconds(0.25f);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {0, 750, 0}, 50.0f)) << "back from the last bubble";
  EXPECT_GT(GetStone().GetDirection().y, 0.5f);
  EXPECT_EQ(Find<VisBaseEntity_cl>("mark")->GetDirection(), hkvVec3(1, 0, 0)) << "nobody told it to turn";
  RunSeconds(1.0f);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {}, 1.0f));
}

TEST_F(CharacterNodesTest, WhoSkipsAMoveAlongAPathFindsItsTurnDone)
{
  const Cutscene* cutscene = Play(
      "<MovePathNode nodeId='1' engineObjectID='stone' Path='rail' Length='5'/>"
      "<LookAlongPathNode nodeId='2' start='1' engineObjectID='stone' Length='5'/>",
      "<P n='LockUserInput' v='TRUE'/>");
  // Only a tenth of the turn is done, so the stone still looks mostly along x. The skip then has
  // to produce the direction that the full turn would have had.
  RunSeconds(0.5f);
  EXPECT_GT(GetStone().GetDirection().x, 0.8f);
  GetGame().m_SkipRequest = SkipRequest::Whole;
  RunFrames(3);
  EXPECT_FALSE(cutscene->IsRunning());
  EXPECT_TRUE(IsCloseTo(GetStone().GetDirection(), {0, 1, 0}, 0.01f));
}

TEST_F(CharacterNodesTest, ACharacterWalksToItsTargetOrJumpsThereWhenThePlayerSkips)
{
  m_Scenery.AddFloor();
  PhysicsScenery::AddFlatNavMesh({-1000, -1000, 0}, {1000, 1000, 0});
  // The placeholder is filled with a different target for each run. The place to look at stays
  // fixed, so the final direction depends on where bill arrives.
  const VString node =
      "<MoveNavMeshNode nodeId='1' engineObjectID='bill' Target='Marker:%s' LookAtWhenArrive='Marker:600,900,0'/>";
  const Cutscene* cutscene = Play(FormatString(node.AsChar(), "600,0,0"));
  RunSeconds(1.0f);
  EXPECT_TRUE(cutscene->IsRunning());
  EXPECT_GT(GetBill().GetPosition().x, 350.0f);
  RunSeconds(3.0f);
  EXPECT_FALSE(cutscene->IsRunning());
  EXPECT_TRUE(IsCloseTo(Flatten(GetBill().GetPosition()), {600, 0, 0}, 30.0f));
  EXPECT_TRUE(IsCloseTo(GetBill().GetDirection(), {0, 1, 0}, 0.05f));
  EXPECT_TRUE(IsCloseTo(GetBill().GetAIData()->guardDirection, {0, 1, 0}, 0.05f)) << "he stays like this";
  // The pointer above is const, so the cutscene is found by its key to remove it before the next
  // one.
  Find<Cutscene>("scene")->DisposeObject();

  Cutscene* skipped = Play(FormatString(node.AsChar(), "-600,0,0"), "<P n='LockUserInput' v='TRUE'/>");
  RunFrames(5);
  GetGame().m_SkipRequest = SkipRequest::Whole;
  RunFrames(3);
  EXPECT_FALSE(skipped->IsRunning());
  EXPECT_TRUE(IsCloseTo(Flatten(GetBill().GetPosition()), {-600, 0, 0}, 5.0f));
  // From (-600, 0) to (600, 900) is (1200, 900) with a length of 1500, which gives the direction
  // (0.8, 0.6).
  EXPECT_TRUE(IsCloseTo(GetBill().GetDirection(), {0.8f, 0.6f, 0}, 0.01f));
}

TEST_F(CharacterNodesTest, AnObjectKeepsTheDesignersPlacementBesideAnother)
{
  // The position of the stone is taken as an offset in the space of the target. The mark is at (0,
  // 500, 0) and looks along y, so the offset of 50 along x turns into 50 along y and the stone
  // ends at y = 550.
  Find<VisBaseEntity_cl>("stone")->SetPosition({50, 0, 0});
  Find<VisBaseEntity_cl>("mark")->SetDirection({0, 1, 0});
  Cutscene* cutscene = Play("<MoveRelativeToParamNode nodeId='1' engineObjectID='stone' NodeParams='Param=where'/>",
                            "<P n='Params' v='where=mark'/>");
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {0, 550, 0}, 0.1f));
  // The second start must use the designer's offset again. Taking the current position as the
  // offset would turn (0, 550) into (-550, 0) and put the stone at (-550, 500, 0).
  cutscene->Start();
  RunFrames(2);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {0, 550, 0}, 0.1f)) << "also at the second time";
  EXPECT_TRUE(IsCloseTo(GetStone().GetDirection(), {0, 1, 0}, 0.01f));
}

TEST_F(CharacterNodesTest, ACharacterIsPlacedUprightAndGetsItsMovementTypeBack)
{
  // The mark looks upwards at an angle. The character may take over only the horizontal part, or
  // it would stand tilted.
  Find<VisBaseEntity_cl>("mark")->SetDirection({0, 1, 1});
  Play(
      "<SetPositionAndOrientationNode nodeId='1' engineObjectID='bill' Target='mark'/>"
      "<SetMovementTypeNode nodeId='2' engineObjectID='bill' MovementType='Sneak' MovementTypeEnd='Restore' "
      "Length='0.5'/>");
  RunFrames(5);
  EXPECT_TRUE(IsCloseTo(Flatten(GetBill().GetPosition()), {0, 500, 0}, 5.0f));
  EXPECT_TRUE(IsCloseTo(GetBill().GetDirection(), {0, 1, 0}, 0.01f));
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_SNEAK);
  RunSeconds(0.6f);
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_NORMAL);
}

// Serves for saving and loading alike: a stream created empty takes the state, and one created
// from saved data gives it back. Both passes visit the cutscene first and then its nodes in the
// order of the graph, so both cutscenes must be built from the same nodes.
static void Exchange(VaelSaveGame& stream, Cutscene& cutscene)
{
  ExchangeOwnState(stream, cutscene);
  for (Node* node : cutscene.GetGraph().GetNodes())
    ExchangeOwnState(stream, *node);
}

TEST_F(CharacterNodesTest, ALoadedNodeStillKnowsWhatWasBeforeIt)
{
  constexpr const char* kNodes =
      "<SetMovementTypeNode nodeId='1' engineObjectID='bill' MovementType='Sneak' MovementTypeEnd='Restore' "
      "Length='1'/>"
      "<FootIKNode nodeId='2' engineObjectID='bill' Length='1'/>"
      "<OverrideWalkingSpeedNode nodeId='3' engineObjectID='bill' Speed='280' Length='1'/>"
      "<SetIdlePoseNode nodeId='4' engineObjectID='bill' loopAnimation='pla_wave' Length='1'/>";
  auto* walk =
      gstate::NodeCast<gstate::anim_source>(GetBill().FindState("Normal|Move|LowerBody|Move|WalkRun|Normal|Walk"));
  const float speed = walk->GetSpeed();
  VaelSaveGame saved;
  Cutscene* cutscene = Play(kNodes);
  Exchange(saved, *cutscene);
  cutscene->DisposeObject();

  // Puts bill into the state that the running nodes had given him. The nodes of the new cutscene
  // start from this and would take it for the original one, if the stream didn't bring back what
  // the first nodes had remembered.
  GetBill().SetMoveType(MOVE_SNEAK);  // the state that the saved game contains
  GetBill().SetFootIkEnabled(false);
  walk->SetSpeed(2.0f * speed);
  cutscene = Play(kNodes);
  VaelSaveGame restored(saved.TakeData());
  Exchange(restored, *cutscene);
  // Ends the idle clip that the new cutscene has started, so that the check below shows whether
  // the loaded node starts it once more.
  GetBill().ReturnToIdle();
  RunSeconds(0.5f);
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_SNEAK);
  EXPECT_FALSE(GetBill().IsPlayingOneShot()) << "a loaded character continues a looping clip itself";
  // By now 1.5 seconds have passed and the nodes of one second are over. They must restore the
  // values from before the first cutscene, not those set by hand above.
  RunSeconds(1.0f);
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_NORMAL);
  EXPECT_TRUE(GetBill().m_Feet.m_FootIkConfigured);
  EXPECT_EQ(walk->GetSpeed(), speed);
}

TEST_F(CharacterNodesTest, ALoadedNodeKeepsAMovementTypeThatHasChangedSinceItsStart)
{
  constexpr const char* kNodes =
      "<SetMovementTypeNode nodeId='1' engineObjectID='bill' MovementType='Sneak' Length='9'/>";
  VaelSaveGame saved;
  Cutscene* cutscene = Play(kNodes);
  Exchange(saved, *cutscene);
  cutscene->DisposeObject();

  cutscene = Play(kNodes);
  VaelSaveGame restored(saved.TakeData());
  Exchange(restored, *cutscene);
  // Has to follow Play and Exchange, because the node sets Sneak when it starts. After that, a
  // loaded node must not apply its movement type again, even though it keeps running.
  GetBill().SetMoveType(MOVE_NORMAL);  // the state that the saved game contains
  RunFrames(5);
  EXPECT_TRUE(cutscene->IsRunning());
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_NORMAL);
}

TEST_F(CharacterNodesTest, AnExtraIsShownWithoutItsBrain)
{
  Play("<ShowHideNode nodeId='1' engineObjectID='bill' Mode='HIDE'/>");
  RunFrames(3);
  EXPECT_TRUE(GetBill().IsDeactivatedAndHidden());
  Find<Cutscene>("scene")->DisposeObject();
  Play("<ShowHideNode nodeId='1' engineObjectID='bill' Mode='SHOW_NOBRAIN'/>");
  RunFrames(3);
  EXPECT_TRUE(GetBill().IsVisible());
  // Visible again, but the AI stays deactivated, unlike after an ordinary appearance.
  EXPECT_EQ(GetBill().GetState(), kEnemyState_Deactivated);
}

TEST_F(CharacterNodesTest, ALineWithoutAVoiceLeavesTimeToReadIt)
{
  const auto isSpeaking = [this] { return Find<Cutscene>("scene")->GetGraph().FindNode(1)->IsRunning(); };
  // The second node raises its flag shortly before the line ends: between 0.5 and 0.7 seconds,
  // while the line itself ends between 0.7 and 0.95. The waiting node keeps the cutscene going, so
  // both can still be asked for afterwards.
  constexpr const char* kLine =
      "<DialogTake nodeId='1' engineObjectID='%s' locaTextName='dlg_nothing'/>"
      "<ConditionNode nodeId='2' ands='1:200' Flag='almost'/><WaitRandomNode nodeId='3' Length='-1'/>";
  for (const char* speaker : {"bill", "Thoughts"})
  {
    Cutscene* cutscene = Play(FormatString(kLine, speaker));
    RunSeconds(0.5f);
    EXPECT_FALSE(cutscene->IsFlagSet("almost")) << speaker;
    RunSeconds(0.2f);
    EXPECT_TRUE(cutscene->IsFlagSet("almost")) << speaker;
    EXPECT_TRUE(isSpeaking()) << speaker;
    RunSeconds(0.25f);
    EXPECT_FALSE(isSpeaking()) << speaker;
    cutscene->DisposeObject();
  }
}

TEST_F(CharacterNodesTest, TheDeadSayNothing)
{
  // Both speakers have to be dead before the line starts. The same text keeps a living speaker
  // busy for more than 0.7 seconds, so an end within four frames means that it was dropped.
  VCast<Avatar>(SpawnCharacter<Avatar>(hkvVec3(300, 200, 0), kPlayerModel))->Die(hkvVec3::Unset());
  GetBill().Kill(false, hkvVec3::Unset(), "");
  for (const char* speaker : {"bill", "Avatar"})
  {
    Cutscene* cutscene =
        Play(FormatString("<DialogTake nodeId='1' engineObjectID='%s' locaTextName='dlg_nothing'/>", speaker));
    RunFrames(4);
    EXPECT_FALSE(cutscene->IsRunning()) << speaker;
    cutscene->DisposeObject();
  }
}

TEST_F(CharacterNodesTest, ThePlayerCutsALineShort)
{
  const Cutscene* cutscene = Play("<DialogTake nodeId='1' engineObjectID='Thoughts' locaTextName='dlg_clock_3'/>");
  RunFrames(5);
  EXPECT_TRUE(cutscene->IsRunning());
  // Step ends the current line only. Unlike the tests that skip a whole cutscene, this one doesn't
  // need LockUserInput.
  GetGame().m_SkipRequest = SkipRequest::Step;
  RunFrames(2);
  EXPECT_FALSE(cutscene->IsRunning());
}

TEST_F(CharacterNodesTest, AnAnimationPlaysToItsEndAndTellsOfItsEvents)
{
  Cutscene* cutscene = Play(
      "<AnimationNode nodeId='1' engineObjectID='bill' EffectName='pla_walk'/>"
      "<ConditionNode nodeId='2' ands='1:FootstepStimulusRight' Flag='step'/>"
      "<ConditionNode nodeId='3' ands='1' Flag='over'/><WaitRandomNode nodeId='4' Length='-1'/>");
  // Early enough that the right foot hasn't come down yet, so a flag that is already set would
  // mean that the event came at the start of the clip.
  RunSeconds(0.4f);
  EXPECT_TRUE(GetBill().IsPlayingOneShotNamed("pla_walk"));
  EXPECT_FALSE(cutscene->IsFlagSet("step"));
  RunSeconds(0.9f);
  EXPECT_TRUE(cutscene->IsFlagSet("over"));
  cutscene->DisposeObject();

  // A looping clip has no end of its own, so Length decides: it still plays after 4.5 seconds and
  // has stopped after 6.
  cutscene = Play(
      "<AnimationNode nodeId='1' engineObjectID='bill' EffectName='pla_wave' LoopInfinite='TRUE' Length='5'/>"
      "<ConditionNode nodeId='2' ands='1' Flag='over'/>");
  RunSeconds(4.5f);
  EXPECT_TRUE(GetBill().IsPlayingOneShot());
  EXPECT_FALSE(cutscene->IsFlagSet("over"));
  RunSeconds(1.5f);
  EXPECT_FALSE(GetBill().IsPlayingOneShot());
}

// After loading, characters continue at once, but cutscenes only two frames later.
TEST_F(CharacterNodesTest, AnAnimationTellsOfItsEventsAndItsEndRightAfterALoad)
{
  constexpr int kStepFrame = 45, kEndFrame = 60;  // frames of the clip
  constexpr const char* kNodes =
      "<AnimationNode nodeId='1' engineObjectID='bill' EffectName='pla_walk' BlendOutTime='0'/>"
      "<ConditionNode nodeId='2' ands='1:FootstepStimulusRight' Flag='step'/>"
      "<ConditionNode nodeId='3' ands='1' Flag='over'/><WaitRandomNode nodeId='4' Length='-1'/>";
  // Saves at each frame from 40 to 64, so that the footstep at 45 and the end at 60 fall before,
  // into and behind the short gap after loading. Neither may be lost, whichever frame is saved.
  for (int frame = kStepFrame - 5; frame < kEndFrame + 5; ++frame)
  {
    Cutscene* cutscene = Play(kNodes);
    RunFrames(frame);
    VaelSaveGame saved;
    // The character is saved before the cutscene, and the stream has to be read in the same order
    // below.
    ExchangeOwnState(saved, GetBill());
    Exchange(saved, *cutscene);
    cutscene->DisposeObject();

    LoadObjects(VString("<Object class='Cutscene' id='1' key='scene'>") + kNodes + "</Object>");
    cutscene = Find<Cutscene>("scene");
    VaelSaveGame restored(saved.TakeData());
    ExchangeOwnState(restored, GetBill());
    Exchange(restored, *cutscene);
    // Together with the frames before the save, this makes 70 in every pass, ten more than the
    // clip has.
    RunFrames(kEndFrame + 10 - frame);
    EXPECT_TRUE(cutscene->IsFlagSet("step")) << "saved " << frame << " frames after the start";
    EXPECT_TRUE(cutscene->IsFlagSet("over")) << "saved " << frame << " frames after the start";
    cutscene->DisposeObject();
  }
}

TEST_F(CharacterNodesTest, TeleportsEndBesideTheirTarget)
{
  const struct
  {
    const char* node;
    float distance;  // distance from the mark
  } cases[] = {
      {"TeleportNode", 0.0f},
      {"TeleportToFreePositionAroundObjectNode DistanceToObject='150'", 150.0f},
      {"MoveNode Length='0.2'", 0.0f},
  };
  SpawnCharacter<Avatar>(hkvVec3(300, 200, 0), kPlayerModel);  // free places are sought on his side, and for his size
  for (const auto& test : cases)
  {
    // Each case starts about 583 units from the mark, so the check after two frames can tell a
    // delayed teleport from one that has already happened.
    GetBill().TeleportTo({300, 0, 0}, true, false);
    Cutscene* cutscene = Play(VString("<") + test.node + " nodeId='1' engineObjectID='bill' Target='mark'/>");
    RunFrames(2);
    EXPECT_GT(GetBill().GetPosition().GetDistanceTo({0, 500, 0}), 200.0f) << test.node;
    RunSeconds(1.0f);
    EXPECT_FALSE(cutscene->IsRunning()) << test.node;
    EXPECT_NEAR(Flatten(GetBill().GetPosition()).GetDistanceTo({0, 500, 0}), test.distance, 12.0f) << test.node;
    cutscene->DisposeObject();
  }
}

TEST_F(CharacterNodesTest, AWalkIsFasterOnlyDuringItsNode)
{
  const auto* walk =
      gstate::NodeCast<gstate::anim_source>(GetBill().FindState("Normal|Move|LowerBody|Move|WalkRun|Normal|Walk"));
  // The path of states is plain text, and the pointer is used right below, so a path that leads
  // nowhere has to stop the test here.
  ASSERT_TRUE(walk);
  const float speed = walk->GetSpeed();
  Play("<OverrideWalkingSpeedNode nodeId='1' engineObjectID='bill' Speed='280' Length='0.3'/>");
  RunFrames(3);
  // The node takes a walking speed, but the clip stores a factor of its playback, so 280 is
  // divided by the normal walking speed.
  EXPECT_NEAR(walk->GetSpeed(), 280.0f / kWalkSpeed, 0.01f);
  RunSeconds(0.5f);
  EXPECT_EQ(walk->GetSpeed(), speed);
}

TEST_F(CharacterNodesTest, RandomAnimationsFollowEachOther)
{
  // The empty name between the commas must not be played. With two clips left and repeating
  // forbidden, they have to alternate, whichever comes first.
  Play(
      "<AnimationRandomLoopNode nodeId='1' engineObjectID='bill' EffectName='pla_wave,,pla_lunge' "
      "AllowSameAnimationTwice='FALSE'/>");
  RunSeconds(1.0f);
  const bool beginsWithWave = GetBill().IsPlayingOneShotNamed("pla_wave");
  EXPECT_NE(GetBill().IsPlayingOneShotNamed("pla_lunge"), beginsWithWave);
  RunSeconds(2.0f);
  EXPECT_TRUE(GetBill().IsPlayingOneShotNamed(beginsWithWave ? "pla_lunge" : "pla_wave"));
}

TEST_F(CharacterNodesTest, AnAnimationEndsWithItsCharacter)
{
  LoadObjects("<Object class='GrannyEntity' id='14' key='puppet' model='char_guard.model'/>");
  RunFrames(2);
  const Cutscene* cutscene = Play("<AnimationNode nodeId='1' engineObjectID='puppet' EffectName='pla_wave'/>");
  RunSeconds(0.5f);
  EXPECT_TRUE(cutscene->IsRunning());
  // The clip is still playing here. The node must notice that its object is gone and end, or the
  // cutscene would wait for a clip that can't finish.
  Find<GrannyEntity>("puppet")->DisposeObject();
  RunFrames(2);
  EXPECT_FALSE(cutscene->IsRunning());
}
