/*
 * Plays cutscene nodes on a live avatar and on Bill, and checks both the effect and the state that
 * is left behind. The fixture puts the two on a floor; each test then hands node XML to Play,
 * which loads it as the cutscene "scene", starts it and waits for background tasks. After that the
 * tests advance the game with RunFrames and RunSeconds and look at the characters. Several tests
 * play more than one cutscene under that same key, so they dispose of the old one before the next
 * Play.
 */
#include "Engine/Base/Types/Variables.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Entities/Physics/VaelPhysicBlocker.h"
#include "tests/Game/Cutscenes/CharacterNodesTest.h"

namespace
{
// The avatar is 5 m from Bill, who looks along y.
class CombatNodesTest : public CharacterNodesTest
{
protected:
  // The base constructor has already loaded Bill at (300, 0, 0), so GetBill() works here. The
  // avatar at x = -200 is 500 units away from him.
  CombatNodesTest()
  {
    m_Scenery.AddFloor();
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({-200, 0, 0}, kPlayerModel));
    GetBill().SetDirection({0, 1, 0});
    GetBill().m_IsAlwaysVisible = true;
    RunFrames(2);
  }
  // Returns valid properties: references name a place, enemies are Bill, and animations are a wave.
  static VString GetMeaningfulProperties(const VType& type)
  {
    // Each entry starts with a space, so that the caller can append the result straight to the
    // attributes of a node's tag. A variable called Target whose hints begin with VaelReference
    // and end with (Enemy) gives " Target='bill'".
    VString properties;
    for (int i = 0; i < type.GetVariables()->GetCount(); ++i)
    {
      const VisVariable_cl& variable = *type.GetVariables()->Get(i);
      const std::string_view hints = variable.GetHints();
      // The caller writes engineObjectID itself; adding it here would give the tag the same
      // attribute twice.
      if (hints.starts_with("VaelReference") && variable.GetName() != std::string_view("engineObjectID"))
        properties += FormatString(" %s='%s'", variable.GetName(), hints.ends_with("(Enemy)") ? "bill" : "mark");
      else if (hints.starts_with("Animations"))
        properties += FormatString(" %s='pla_wave'", variable.GetName());
    }
    return properties;
  }
  hkvVec3 GetBillsBone(BoneIndices bone) { return GetBill().GetBonePosition(bone); }

  Avatar* m_Avatar;
};
}

// The expected place follows from the offset (-60, 0, 0) that the fixture writes into pla_choke.
// Bill looks along y, so 60 units back from him means y = -60, which gives (300, -60, 0).
TEST_F(CombatNodesTest, TheAvatarTeleportsToHisHalfOfAPair)
{
  const Cutscene* cutscene = Play(
      "<RemoveCharacterControllerNode nodeId='3' engineObjectID='bill'/>"
      "<TeleportIntoPoseNode nodeId='1' engineObjectID='bill' EffectName='pla_choke' EffectNameFoe='foe_choke,x'/>"
      "<ConditionNode nodeId='2' ands='1:kill' Flag='began'/>");
  RunSeconds(0.4f);
  EXPECT_EQ(m_Avatar->GetPosition(), hkvVec3(-200, 0, 0)) << "he still vanishes";
  // The limit of 60 frames keeps a teleport that never gets to Appearing from hanging the test;
  // the position check below then fails instead.
  for (int i = 0; i < 60 && m_Avatar->GetTeleportEffect().GetPhase() != TeleportPhase::Appearing; ++i)
    RunFrames(1);
  EXPECT_TRUE(IsCloseTo(m_Avatar->GetPosition(), {300, -60, 0}, 2.0f)) << "he appears at his place, on the ground";
  RunSeconds(0.2f);
  EXPECT_EQ(m_Avatar->GetPlayback().noBlend.name, "pla_choke");
  // The flag is set by node 2, which waits for the "kill" output of node 1, so this shows that the
  // output was emitted.
  EXPECT_TRUE(cutscene->IsFlagSet("began"));
  EXPECT_TRUE(IsCloseTo(Flatten(m_Avatar->GetPosition()), {300, -60, 0}, 1.0f));
  EXPECT_TRUE(IsCloseTo(m_Avatar->GetDirection(), {0, 1, 0}, 0.01f));
  RunSeconds(1.0f);
  EXPECT_FALSE(cutscene->IsRunning());
  EXPECT_EQ(m_Avatar->GetPlayback().noBlend.name, "pla_duck_idle_01");
}

TEST_F(CombatNodesTest, TheAvatarComesBackWhateverHappensToHisTeleport)
{
  // The cases cover a missing enemy, clips that the fixture has not written, a marker far from the
  // floor, a free place beside Bill, and no target at all.
  for (const char* node : {"TeleportIntoPoseNode nodeId='1' engineObjectID='nobody' EffectName='a' EffectNameFoe='b'",
                           "TeleportIntoPoseNode nodeId='1' engineObjectID='bill' EffectName='a' EffectNameFoe='b'",
                           "TeleportIntoPoseNode nodeId='1' Target='Marker:90000,0,0'",
                           "TeleportNode nodeId='1' engineObjectID='Avatar' Target='Marker:90000,0,0'",
                           "TeleportToFreePositionAroundObjectNode nodeId='1' engineObjectID='Avatar' Target='bill'",
                           "TeleportNode nodeId='1' engineObjectID='Avatar'"})
  {
    SCOPED_TRACE(node);
    m_Avatar->TeleportTo({-200, 0, 0}, true, true);  // back from the distant marker, where he falls
    Cutscene* cutscene = Play(VString("<") + node + "/>");
    RunSeconds(0.7f);  // the time until the avatar has vanished
    // The first run is ended by finishing its node, the second by cancelling the cutscene. After
    // the finish, the avatar must be visible again within the default RunFrames(); after the
    // cancel he gets 0.7 s to complete the effect.
    cutscene->GetGraph().FinishNodeById(1);
    RunFrames();
    EXPECT_TRUE(m_Avatar->IsVisible());
    cutscene->Start();
    RunSeconds(0.7f);
    cutscene->Cancel();
    RunSeconds(0.7f);
    EXPECT_TRUE(m_Avatar->IsVisible());
    EXPECT_FALSE(m_Avatar->IsRagdollEnabled());
    EXPECT_TRUE(m_Avatar->HasControllerAttached());
    EXPECT_EQ(m_Avatar->GetTeleportEffect().GetPhase(), TeleportPhase::Done);
    EXPECT_EQ(m_Avatar->GetOpacity(), 1.0f);
    // Play finds its cutscene by the key "scene", so this one has to go before the next case loads
    // another.
    cutscene->DisposeObject();
  }
}

TEST_F(CombatNodesTest, BodiesChangeOnlyDuringTheirNode)
{
  // The first %s may bring attributes along with the class name, as the case with OnlyDuringNode
  // does.
  constexpr const char* kNode = "<%s nodeId='1' engineObjectID='bill' Length='0.5'/>";
  const struct
  {
    const char* node;
    // True while Bill's body is in its normal state. It has to turn false while the node runs and
    // true again after its 0.5 s.
    std::function<bool()> isAsBefore;
  } cases[] = {
      {"RagdollNode", [this] { return !GetBill().IsRagdollEnabled(); }},
      {"RemoveCharacterControllerNode OnlyDuringNode='TRUE'", [this] { return GetBill().HasControllerAttached(); }},
      {"FootIKNode", [this] { return GetBill().m_Feet.m_FootIkConfigured; }},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.node);
    Cutscene* cutscene = Play(FormatString(kNode, test.node));
    EXPECT_FALSE(test.isAsBefore());
    RunSeconds(0.6f);
    EXPECT_TRUE(test.isAsBefore());
    cutscene->DisposeObject();
  }
}

TEST_F(CombatNodesTest, AForceKnocksABodyAwayFromItsOrigin)
{
  // The force starts at y = -200 and Bill stands at y = 0, so it pushes him towards positive y,
  // which is where the hips are looked for below.
  Play("<ForceNode nodeId='1' Target='bill,Hips' FromPoint='Marker:300,-200,100' Strength='50000'/>");
  RunSeconds(0.5f);
  EXPECT_TRUE(GetBill().IsRagdollEnabled());
  EXPECT_GT(GetBillsBone(BONE_HIPS).y, 30.0f);
}

TEST_F(CombatNodesTest, ABoneFollowsItsTargetAndCarriesAnObject)
{
  // Taken before the node starts, because the hand's way is measured from here. The target is
  // about 31.6 units off, so the hand must come within about 15.8 units of it.
  const hkvVec3 start = GetBillsBone(BONE_RIGHT_HAND);
  const hkvVec3 target = start + hkvVec3(-10, 30, 0);
  Play("<InverseKinematicNode nodeId='1' engineObjectID='bill,RightHand' Target='" +
       FormatString("Marker:%f,%f,%f", target.x, target.y, target.z) +
       "' Length='-1'/><AttachToBoneNode nodeId='2' engineObjectID='stone' Target='bill,RightHand' Length='0.5'/>");
  RunFrames(3);
  EXPECT_LT(GetBillsBone(BONE_RIGHT_HAND).GetDistanceTo(target), 0.5f * start.GetDistanceTo(target));
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), GetBillsBone(BONE_RIGHT_HAND), 5.0f));
  // Bill goes while both nodes still work on his hand. Nothing is compared afterwards; the frames
  // only have to run without him.
  Find<Enemy>("bill")->DisposeObject();
  RunFrames(3);  // the stone is on its own now
}

TEST_F(CombatNodesTest, AKillTakesOneHitPointAtATime)
{
  constexpr const char* kNode = "<KillNode nodeId='1' engineObjectID='bill' ApplyImpulse='TRUE'/>";
  // With two hit points, the first run leaves Bill one and his normal state, and the second run
  // kills him.
  GetBill().m_HitPoints = 2;
  Play(kNode);
  EXPECT_EQ(GetBill().GetState(), kEnemyState_Normal);
  Find<Cutscene>("scene")->Start();
  RunSeconds(0.5f);
  EXPECT_EQ(GetBill().GetState(), kEnemyState_Dead);
  EXPECT_GT(GetBillsBone(BONE_HIPS).y, 100.0f);
}

TEST_F(CombatNodesTest, OnlyTheSparedAndTheHiddenSurvive)
{
  // Ann is spared by the node's Except1 and Ned by being invisible, while Bill has neither
  // protection. Both must exist before Play, since the node acts as soon as the cutscene starts.
  LoadObjects(
      "<Object class='Enemy' id='14' key='ann' model='char_guard.model' pos='300/300/0'/>"
      "<Object class='Enemy' id='15' key='ned' model='char_guard.model' pos='300/600/0'/>");
  RunFrames(2);
  Find<Enemy>("ned")->SetVisible(false);
  Play("<KillAllNode nodeId='1' Except1='ann'/>");
  EXPECT_EQ(GetBill().GetState(), kEnemyState_Dead);
  EXPECT_EQ(Find<Enemy>("ann")->GetState(), kEnemyState_Normal);
  EXPECT_EQ(Find<Enemy>("ned")->GetState(), kEnemyState_Normal);
}

TEST_F(CombatNodesTest, TheAvatarIsHurtAndSlowed)
{
  Play(
      "<DamageNode nodeId='1'/><DamageNode nodeId='2' engineObjectID='bill' Amount='0'/>"
      "<SlowdownNode nodeId='3' Percentage='60' SlowdownTime='1'/>");
  RunFrames(2);
  // The whole damage comes from node 1 with its default amount; node 2 names Bill and adds
  // nothing.
  EXPECT_FLOAT_EQ(m_Avatar->m_Health.m_fDamageTaken, 1.0f) << "Bill has no weapon";
  // A slowdown of 60 percent leaves 1 - 0.6 = 0.4 of the speed.
  EXPECT_FLOAT_EQ(m_Avatar->GetSpeedMultiplier(), 0.4f);
}

// Plays every class of nodes on real characters, cancelled half-way and to its end. Nodes with permanent effects are
// left out.
TEST_F(CombatNodesTest, NobodyIsLeftBehindInACutscenesState)
{
  // Class names compared exactly with those of the registered types. A new node class whose effect
  // outlasts it belongs here, or expectControl fails for it.
  constexpr std::string_view kForGood[] = {"ActivateRagdollOnCollisionNode",
                                           "AddImpulseVecToActorInAvatarSpaceNode",
                                           "ForceNode",
                                           "GameOverNode",
                                           "InstantKillNode",
                                           "KillAllNode",
                                           "KillNode",
                                           "RemoveCharacterControllerNode",
                                           "ScreenshotCubemapNode",
                                           "SwitchToMainMenuNode"};
  GetGame().AttachPlayerCamera();
  RunSeconds(2.0f);
  // The field of view is captured once, before the first node plays, so a change that one node
  // leaves behind can't become the standard for the next.
  const auto expectControl = [this, fieldOfView = GetApp().GetRequestedFieldOfView().x] {
    for (int kind = 0; kind < kBlockKindCount; ++kind)
      EXPECT_FALSE(GetGame().IsBlocked(static_cast<BlockKind>(kind))) << kind;
    EXPECT_TRUE(m_Avatar->IsControlEnabled());
    EXPECT_TRUE(GetGame().GetCameraManager().m_IsPlayerCameraActive);
    EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, fieldOfView, 5.0f);
    EXPECT_FALSE(Vision::GetTimer()->GetSlowMotion());
    for (GrannyEntity* character : {static_cast<GrannyEntity*>(m_Avatar), static_cast<GrannyEntity*>(&GetBill())})
    {
      EXPECT_TRUE(character->IsVisible());
      EXPECT_FALSE(character->IsRagdollEnabled());
      EXPECT_TRUE(character->HasControllerAttached());
      EXPECT_FALSE(character->m_IsTalking);
      EXPECT_TRUE(character->m_Feet.m_FootIkConfigured);
    }
    EXPECT_EQ(GetBill().GetState(), kEnemyState_Normal);
  };
  // Walks all types of the game module, so a new concrete node class is tested without being named
  // here.
  GameModule.ForEachType([&](const VType& type) {
    if (!type.IsDerivedFrom(Node::s_Type) || type.IsAbstract() ||
        std::ranges::find(kForGood, std::string_view(type.GetClassName())) != std::end(kForGood))
      return;
    for (const char* object : {"Avatar", "bill"})
    {
      SCOPED_TRACE(FormatString("%s on %s", type.GetClassName(), object).AsChar());
      // Each round starts in play mode with both characters at their places, whatever the previous
      // node did to them.
      GetGameModeManager()->SwitchMode(kGameMode_Play);
      m_Avatar->TeleportTo({-200, 0, 0}, true, true);
      GetBill().TeleportTo({300, 0, 0}, true, true);
      Cutscene* cutscene = Play(FormatString("<%s nodeId='1' engineObjectID='%s' Length='0.3'%s/>", type.GetClassName(),
                                             object, GetMeaningfulProperties(type).AsChar()));
      // Shorter than the node's Length of 0.3 s, so the cancel comes half-way. The second run gets
      // 1 s, which is more than that length.
      RunSeconds(0.1f);
      cutscene->Cancel();
      RunSeconds(0.6f);
      expectControl();
      cutscene->Start();
      RunSeconds(1.0f);
      // Also ends nodes that take no notice of Length and are still running; the 0.6 s afterwards
      // leave time for effects to fade.
      cutscene->DisposeObject();
      RunSeconds(0.6f);
      expectControl();
    }
  });
}
