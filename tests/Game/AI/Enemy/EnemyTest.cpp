/*
 * Checks enemies in a loaded house with physics, zones and their AI: how they start, die, get
 * confused, walk, change zones and survive saving. LoadHouse builds the level from a behaviour
 * tree and a list of objects, and GetGuard then finds an enemy by its key. The tests act on the
 * enemy or write straight into its knowledge, run frames or seconds, and look at the enemy, its AI
 * context or the zone. Pointers to enemies end with their zone content, so after a reload the
 * guard has to be fetched again.
 */
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/ObjectKinds.h"
#include "tests/Support/GuardTest.h"

namespace
{
class EnemyTest : public GuardTest
{
protected:
  // A tree without any action, for tests in which the enemy shouldn't do anything by itself.
  static constexpr const char* kIdleTree = "<Assumption name='$ai_isDead' invert='true'/>";

  // Counts over all active stimuli, not just those of one enemy, so it fits tests with a single
  // corpse.
  static int CountCorpseStimuli()
  {
    return static_cast<int>(std::ranges::count_if(AIStimulusMgr::GetActive(), [](const AIStimulusInstance* stimulus) {
      return stimulus->def.type == kAIStimulus_Corpse;
    }));
  }
};

// One corpse gives this many stimuli.
constexpr int kCorpseParts = 6;
}

TEST_F(EnemyTest, ComesToLifeWithItsCharacterInTheZoneWhereItStands)
{
  LoadHouse(kIdleTree);
  const Enemy& bill = GetGuard("bill");
  EXPECT_EQ(bill.GetState(), kEnemyState_Normal);
  EXPECT_EQ(bill.m_HitPoints, 2);
  EXPECT_EQ(bill.GetAnimationSetName(), "Enemy");
  // Nobody has set a guard position, so this one comes from the start of the enemy.
  EXPECT_EQ(bill.GetAIData()->guardPosition, hkvVec3(200, 500, 0));
  EXPECT_TRUE(bill.GetAI()->GetContext().behaviorTree->GetRoot());
  EXPECT_EQ(bill.GetAI()->GetContext().zone, &GetAIZone("hall"));
}

TEST_F(EnemyTest, IsShownAndThinksAsItsPropertySays)
{
  // The controller goes with being visible and not with thinking: SHOW_NOBRAIN has one although
  // the enemy is deactivated.
  constexpr struct
  {
    const char* active;
    EnemyState state;
    bool isVisible;
  } kCases[] = {{"SHOW", kEnemyState_Normal, true},
                {"HIDE", kEnemyState_Deactivated, false},
                {"SHOW_NOBRAIN", kEnemyState_Deactivated, true}};
  // Each enemy uses its property value as its key, too. HIDE and SHOW_NOBRAIN share a state, so
  // the visibility adds 10 to keep their ids apart.
  VString objects;
  for (const auto& [active, state, isVisible] : kCases)
    objects +=
        FormatString("<Object class='Enemy' id='%i' key='%s' model='char_guard.model'><P n='Active' v='%s'/></Object>",
                     10 + state + 10 * isVisible, active, active);
  LoadHouse(kIdleTree, objects);
  for (const auto& [active, state, isVisible] : kCases)
  {
    const Enemy* enemy = Find<Enemy>(active);
    EXPECT_EQ(enemy->GetState(), state) << active;
    EXPECT_EQ(enemy->IsVisible(), isVisible) << active;
    EXPECT_EQ(enemy->HasControllerAttached(), isVisible) << active;
  }
}

TEST_F(EnemyTest, DiesOnceAndLeavesACorpseThatCanBeNoticed)
{
  LoadHouse(kIdleTree);
  Enemy& bill = GetGuard("bill");
  bill.Kill(true, hkvVec3::Unset(), nullptr);
  // The ragdoll, the controller and the stimuli are looked at after two frames, when the death has
  // taken effect.
  RunFrames(2);
  EXPECT_EQ(bill.GetState(), kEnemyState_Dead);
  EXPECT_TRUE(bill.IsRagdollEnabled());
  EXPECT_FALSE(bill.HasControllerAttached());
  EXPECT_EQ(CountCorpseStimuli(), kCorpseParts);

  // A layer switch hides and shows the corpse, but doesn't revive the enemy.
  for (const bool isShown : {false, true})
  {
    SetObjectActive(&bill, isShown);
    RunFrames(2);
    EXPECT_EQ(bill.GetState(), kEnemyState_Dead);
    EXPECT_EQ(CountCorpseStimuli(), isShown ? kCorpseParts : 0);
    EXPECT_FALSE(bill.HasControllerAttached());
  }
  // The corpse is shown at this point, and its stimuli are active. Killing the dead enemy again
  // with false withdraws them.
  bill.Kill(false, hkvVec3::Unset(), nullptr);
  RunFrames(2);
  EXPECT_EQ(CountCorpseStimuli(), 0) << "somebody has hidden it";
}

TEST_F(EnemyTest, IsConfusedForAWhile)
{
  LoadHouse(kIdleTree);
  Enemy& bill = GetGuard("bill");
  // 1.5 seconds are less than the 2 seconds of confusion, while 1.5 + 0.6 = 2.1 are more.
  bill.SetConfused(2.0f, true);
  RunSeconds(1.5f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Confused);
  EXPECT_TRUE(bill.WasDrainAborted());
  RunSeconds(0.6f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Normal);

  bill.SetConfused(2.0f, false);
  // A duration of 0 ends the confusion at once, without a frame in between.
  bill.SetConfused(0.0f, false);
  EXPECT_EQ(bill.GetState(), kEnemyState_Normal);
  // A deactivated enemy can't be confused, or the confusion would bring it back to another state.
  bill.Deactivate();
  bill.SetConfused(2.0f, false);
  EXPECT_EQ(bill.GetState(), kEnemyState_Deactivated);
}

TEST_F(EnemyTest, ShowsOneMarkInPlaceOfTheOther)
{
  LoadHouse(kIdleTree);
  Enemy& bill = GetGuard("bill");
  // The house may have effects of its own, so the marks are found by their index after these.
  const size_t effectCount = VisParticleEffect_cl::GetEffects().size();
  // The mark is asked for in each frame, and 70 frames are enough for one to grow to full size and
  // the other to shrink to nothing.
  const auto show = [&](AIStateEffect effect) {
    for (int i = 0; i < 70; ++i, RunFrames())
      bill.ShowAIStateEffect(effect);
  };
  show(AIStateEffect::Suspicious);
  show(AIStateEffect::Aware);
  // The lines below index into the list, so the test has to stop here if a mark is missing.
  ASSERT_EQ(VisParticleEffect_cl::GetEffects().size(), effectCount + 2);
  const VisParticleEffect_cl& suspicious = *VisParticleEffect_cl::GetEffects()[effectCount];
  const VisParticleEffect_cl& aware = *VisParticleEffect_cl::GetEffects()[effectCount + 1];
  EXPECT_EQ(suspicious.GetScaling(), 0.0f);
  EXPECT_EQ(aware.GetScaling(), 1.0f);
  // The first mark grows again, and no new one replaces it, since the old reference shows the
  // change.
  show(AIStateEffect::Suspicious);
  EXPECT_EQ(suspicious.GetScaling(), 1.0f);
  EXPECT_EQ(aware.GetScaling(), 0.0f);
  // The mark has to follow the head to the new place within one frame.
  bill.TeleportTo({700, 200, 0}, true, true);
  RunFrames();
  EXPECT_EQ(suspicious.GetPosition().x, bill.GetBonePosition(BONE_HEAD).x);

  // While he is beaming, both marks are removed from the list. The two references must not be used
  // from here on.
  bill.m_IsBeaming = true;
  show(AIStateEffect::Aware);
  EXPECT_EQ(VisParticleEffect_cl::GetEffects().size(), effectCount) << "nothing stays above the place where he was";
}

TEST_F(EnemyTest, PatrolsUnlessAGuardPointHoldsIt)
{
  // Both enemies are linked to the same path. The sentry also has a guard point, which is the only
  // difference between them.
  LoadHouse(kIdleTree, R"(<Object class="VisPath_cl" id="5"><Node pos="0/0/0"/><Node pos="100/0/0"/></Object>
    <Object class="Enemy" id="10" key="walker" model="char_guard.model"><Link id="usepath" to="5"/></Object>
    <Object class="Enemy" id="11" key="sentry" model="char_guard.model"><Link id="usepath" to="5"/>
      <Component class="BrainGuardPoint"><P n="GuardPoint" v="Marker:300,400,0"/></Component></Object>)");
  EXPECT_EQ(GetGuard("walker").GetAIData()->patrolPath, Find<VisPath_cl>("5"));
  RunFrames(2);  // messages are delivered
  // The guard point has taken away the path that the link gave him, and has set its own position
  // instead.
  EXPECT_FALSE(GetGuard("sentry").GetAIData()->patrolPath);
  EXPECT_EQ(GetGuard("sentry").GetAIData()->guardPosition, hkvVec3(300, 400, 0));
}

TEST_F(EnemyTest, TakesItsAIAlongIntoAnotherZone)
{
  LoadHouse(kIdleTree);
  Enemy& bill = GetGuard("bill");
  bill.ChangeZone(&GetZone("porch"));
  EXPECT_EQ(bill.GetAI()->GetContext().zone, &GetAIZone("porch"));
  // bill was the only enemy in the hall, so its list must be empty now.
  EXPECT_TRUE(GetAIZone("hall").zone.GetAIs().empty());
  EXPECT_TRUE(bill.GetAI()->GetContext().behaviorTree->GetRoot());

  // bill belongs to the hall, so he outlives the porch. His AI has to let go of the zone and of
  // the tree, which uses the gates and regulators of that zone.
  GetZone("porch").GetContent().Unload();  // streaming wouldn't unload a zone with a guard from another zone
  EXPECT_FALSE(bill.GetAI()->GetContext().zone);
  EXPECT_FALSE(bill.GetAI()->GetContext().behaviorTree->GetRoot());
  // An enemy without a zone must get through its frames without touching the old one.
  RunFrames(2);
}

TEST_F(EnemyTest, GivesBackWhatItHoldsWhenItDiesOrGoes)
{
  // Each level of this tree holds something: a place in the regulator, the gate, a role in the
  // tactic, and a job for a better position. The DynamicSelector asks the two assumptions first in
  // each tick, so a guard who is dead or inactive has the branch below aborted.
  constexpr const char* kHoldEverything = R"(<ForeverDecorator><DynamicSelector><Assumption name="$ai_isDead"/>
    <Assumption name="$ai_isInactive"/><RegulatorDecorator regulatorName="one"><GateDecorator gateName="busy">
    <TacticDecorator tacticType="kAITacticType_LKPInspector"><ForeverDecorator>
    <NeverFailDecorator><Action name="$requestBetterCombatPosition"/></NeverFailDecorator>
    </ForeverDecorator></TacticDecorator></GateDecorator></RegulatorDecorator></DynamicSelector></ForeverDecorator>)";
  // The ways in which a guard can leave. The lambdas capture nothing, as they have to convert to a
  // plain function pointer, so they can use just what needs no test object, such as GetZone.
  constexpr struct
  {
    const char* name;
    void (*leave)(Enemy& guard);
  } kCases[] = {
      {"dies", [](Enemy& guard) { guard.Kill(true, hkvVec3::Unset(), nullptr); }},
      {"is switched off", [](Enemy& guard) { guard.Deactivate(); }},
      {"is removed", [](Enemy& guard) { guard.DisposeObject(); }},
      {"changes the zone", [](Enemy& guard) { guard.ChangeZone(&GetZone("porch")); }},
  };
  for (const auto& [name, leave] : kCases)
  {
    LoadHouse(kHoldEverything, VString(kBill) +
                                   "<Object class='Enemy' id='11' key='joe' model='char_guard.model' pos='900/500/0'/>"
                                   "<Object class='AIWaypoint' id='30' key='corner' pos='500/500/0'/>");
    PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
    AIZoneContext& zone = GetAIZone("hall");
    Enemy& bill = GetGuard("bill");
    const AIContext& joe = GetGuard("joe").GetAI()->GetContext();
    // This makes bill claim the place at 500/500, as the snapshot of joe shows below.
    GetKnowledge(bill).location.searchWaypoint = Find<AIWaypoint>("corner");
    GetKnowledge(bill).moving = true;
    GetKnowledge(bill).moveDestination = {500, 500, 0};
    EXPECT_EQ(zone.gates["busy"]->GetCount(), 1);
    EXPECT_FALSE(AIPositionSnapshot(joe).IsSpaceFreeOfOthers({500, 500, 0}));
    // bill has the only place in the regulator, so joe hasn't come as far as the tactic.
    EXPECT_EQ(joe.knowledge->lkpInspectorRole, kAITacticRole_None);

    // bill may be gone after this call, so nothing below touches him.
    leave(bill);
    RunFrames(2);
    // A count of 1 alone could still be bill. That joe has become a candidate shows that the place
    // was given back and taken again.
    EXPECT_EQ(zone.regulators["one"]->GetCount(), 1) << name << ": joe takes the place";
    EXPECT_EQ(zone.gates["busy"]->GetCount(), 1) << name;
    EXPECT_EQ(joe.knowledge->lkpInspectorRole, kAITacticRole_Candidate) << name;
    ASSERT_EQ(zone.tactics.size(), 1u) << name;
    EXPECT_EQ(zone.tactics.front()->GetNumAIs(), 1) << name;
    EXPECT_TRUE(AIPositionSnapshot(joe).IsSpaceFreeOfOthers({500, 500, 0})) << name;
    RunSeconds(1.0f);  // bill's last job is finished, and joe gets the result of his own
  }
  // Here the zone goes away together with the guard who holds its gate, regulator and tactic. The
  // time that follows lets his unfinished job come to its end.
  GetZone("hall").GetContent().Unload();  // unloads joe while he holds everything
  RunSeconds(0.5f);
}

// If a script shows an enemy that is visible already, the steerer is switched off and on.
TEST_F(EnemyTest, WalksOnWhenAScriptHasDroppedItsMove)
{
  // The wait at the start gives the test time to set the position of the lure before the move
  // begins.
  constexpr const char* kWalkToLure = R"(<Sequence><Action name="$wait"><Param name="$seconds" value="0.1"/></Action>
    <Action name="$moveTo"><Param name="$destinationType" value="kAIDestinationType_Lure"/></Action></Sequence>)";
  m_Scenery.AddFloor();
  // Patrolling and moving to a destination are both tried, since each must ask for a new move by
  // itself when the old one is dropped.
  for (const char* tree : {"<Action name='$patrol'/>", kWalkToLure})
  {
    LoadHouse(tree, R"(<Object class="VisPath_cl" id="5"><Node pos="200/500/0"/><Node pos="900/500/0"/></Object>
      <Object class="Enemy" id="10" key="bill" model="char_guard.model" pos="200/500/0"><Link id="usepath" to="5"/>
      </Object>)");
    PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
    Enemy& bill = GetGuard("bill");
    GetKnowledge(bill).stimuli.lure.pos = {900, 500, 0};
    RunSeconds(1.5f);
    SetObjectActive(&bill, true);
    RunFrames(2);
    // The goal is 100 units beyond the place where the move was dropped, so he can't have reached
    // it before.
    const float goal = bill.GetPosition().x + 100.0f;
    // The limit on frames turns a guard who stands still into a failed check instead of an endless
    // loop.
    for (int frame = 0; bill.GetPosition().x < goal && frame < 50000; ++frame)  // a worker thread searches for the path
      RunFrames();
    EXPECT_GE(bill.GetPosition().x, goal) << tree;
  }
}

TEST_F(EnemyTest, GoesOnPatrollingOnAShorterPath)
{
  m_Scenery.AddFloor();
  LoadHouse("<Action name='$patrol'/>", R"(
    <Object class="VisPath_cl" id="5"><Node pos="200/500/0"/><Node pos="500/500/0"/><Node pos="900/500/0"/></Object>
    <Object class="VisPath_cl" id="6"><Node pos="200/500/0"/><Node pos="200/900/0"/></Object>
    <Object class="Enemy" id="10" key="bill" model="char_guard.model" pos="200/500/0"><Link id="usepath" to="5"/>
    </Object>)");
  PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
  Enemy& bill = GetGuard("bill");
  RunFrames(2);
  // Node 2 is the last of the three nodes on path 5, but path 6 has just the nodes 0 and 1. The
  // old index would point past its end.
  GetKnowledge(bill).patrolNode = 2;
  bill.SetPatrolPath(Find<VisPath_cl>("6"));
  // Having arrived makes the patrol choose its next node in the following frame, which has to be
  // the first one of the new path.
  bill.GetAIData()->moveState = kEnemyMoveState_Arrived;
  RunFrames();
  EXPECT_EQ(GetKnowledge(bill).patrolNode, 0);
}

TEST_F(EnemyTest, StaysWithoutCollisionUntilACutsceneEndsItsAttack)
{
  m_Scenery.AddFloor();
  // The last node keeps the sequence from starting over, so the collision stays off after the move
  // is finished.
  LoadHouse(R"(<Sequence><Action name="$disableControllerCollision"/>
    <Action name="$moveTo"><Param name="$destinationType" value="kAIDestinationType_Lure"/></Action>
    <Assumption name="$ai_isDead" invert="true"/></Sequence>)");
  PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
  GetKnowledge(GetGuard("bill")).stimuli.lure.pos = {300, 500, 0};
  RunSeconds(3.0f);
  // Three seconds were enough to arrive, as moving is false, and the end of the move hasn't
  // switched the collision on.
  EXPECT_EQ(GetGuard("bill").GetController()->GetFilterMask(), 0u);
  EXPECT_FALSE(GetKnowledge(GetGuard("bill")).moving);

  // Unloading and reloading the hall puts the enemy through saving and loading. A filter mask of 0
  // has to survive this.
  GetZone("hall").GetContent().Unload();
  GetZone("hall").Reload();
  RunSeconds(0.5f);
  EXPECT_EQ(GetGuard("bill").GetController()->GetFilterMask(), 0u) << "after loading";

  // The abort restores the collision at once. No frame is run before the check.
  GetGuard("bill").GetAI()->AbortForCutscene();
  EXPECT_NE(GetGuard("bill").GetController()->GetFilterMask(), 0u) << "after a cutscene has ended his attack";
}

TEST_F(EnemyTest, ABossWhoWasSavedBetweenTwoPlacesAppears)
{
  LoadHouse(R"(<Sequence><Action name="$ostroBeamToFinalOstroSniperPoint">
      <Param name="$withTeleportEffect" value="true"/></Action><Assumption name="$ai_isDead" invert="true"/></Sequence>)",
            R"(<Object class="Enemy" id="10" key="boss" model="char_guard.model">
      <Component class="OstroSniperPointFinal"><P n="Position" v="Marker:300,400,0"/></Component></Object>)");
  GetGuard("boss");
  // After 0.8 seconds he has vanished from the old place and hasn't appeared at the new one, and
  // this is the moment that gets saved.
  RunSeconds(0.8f);
  EXPECT_FALSE(GetGuard("boss").IsVisible());
  GetZone("hall").GetContent().Unload();
  GetZone("hall").Reload();
  // The beam has to finish after loading: visible, fully opaque, and within 20 units of the final
  // point.
  RunSeconds(1.0f);
  const Enemy& boss = GetGuard("boss");
  EXPECT_TRUE(boss.IsVisible());
  EXPECT_EQ(boss.GetOpacity(), 1.0f);
  EXPECT_TRUE(IsCloseTo(boss.GetPosition(), {300, 400, 0}, 20.0f));
}

TEST_F(EnemyTest, ABossBeamsAtOnceAndToAnotherPoint)
{
  // The tree beams over and over. With two points to choose from, a beam that goes to another
  // point each time has to alternate between them.
  LoadHouse(R"(<ForeverDecorator><Action name="$ostroBeamToRandomOstroSniperPoint">
      <Param name="$withTeleportEffect" value="false"/></Action></ForeverDecorator>)",
            R"(<Object class="Enemy" id="10" key="boss" model="char_guard.model">
      <Component class="OstroSniperPoint"><P n="Position" v="Marker:100,100,0"/></Component>
      <Component class="OstroSniperPoint"><P n="Position" v="Marker:300,400,0"/></Component></Object>)");
  const Enemy& boss = GetGuard("boss");
  RunSeconds(0.5f);
  EXPECT_TRUE(boss.m_IsBeaming);
  RunSeconds(1.0f);
  const hkvVec3 first = boss.GetPosition();
  RunSeconds(1.0f);
  // The points are 200 and 300 units apart along the two axes, which is a distance of about 360.
  // More than 300 thus means that he is at the other one.
  EXPECT_GT(boss.GetPosition().GetDistanceTo(first), 300.0f);
  RunSeconds(1.0f);
  // One more beam brings him back to where he was, as there is no third point.
  EXPECT_TRUE(IsCloseTo(boss.GetPosition(), first, 20.0f));
}
