/*
 * Runs one guard in a hall frame by frame and checks what he makes of bodies, corpses, noises and
 * smart objects, and what of it survives a save. The constructor builds the hall, the guard and an
 * entity that plays the intruder. Run hands m_Config to the sensor before each frame, so a test
 * changes the guard's senses by changing m_Config. The stimuli of a visible body live in m_Body
 * and are there to be seen until it is cleared. The results are read from the guard's AI context
 * and its knowledge.
 */
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/World/AIZone.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Components/SmartObject.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/CharacterTest.h"

// A guard at the origin of a hall, who looks along x. It has no behaviour tree, so that the test can control its
// senses.
class GuardSensesTest : public CharacterTest
{
protected:
  // On the guard's axis and well within his view distance of 1000, so that what a test varies
  // decides whether he sees it.
  static constexpr hkvVec3 kBeforeIt{400, 0, 158};

  GuardSensesTest()
  {
    // The hall reaches 2000 to each side and 300 up, so the places in these tests lie inside it,
    // even the one at 1200 that is too far away to be seen.
    m_Data.Write("House/Night.xml", R"(<Scene version="1"><Zone name="hall" min="-2000/-2000/0" max="2000/2000/300"/>
      <ZoneSet name="all"><Member zone="hall"/></ZoneSet><Stage name="hall" zoneSet="all"/></Scene>)");
    m_Data.Write("House/hall.zone", "<ZoneObjects version='1'/>");
    GetApp().m_NextScene = "House/Night";
    // The scene is loaded while frames run, so this must come before the hall is looked up below.
    RunFrames(2);
    m_Scenery.AddFloor();
    m_Guard = static_cast<Enemy*>(MakeCharacter<Enemy>());
    m_Guard->SetParentZone(ZoneSceneManager::Get()->FindZoneByName("hall"));
    m_Guard->InitFunction();
    LoadObjects("<Object class='VisBaseEntity_cl' id='7'/>");
    m_Intruder = Find<VisBaseEntity_cl>("7");
    m_Config.AngleX = m_Config.AngleY = 90.0f;
    m_Config.Distance = 1000.0f;
    // With equal limits there is one acquire time of 1 second, so a body of four parts that is
    // visible for 0.5 seconds gives an awareness of 0.5.
    m_Config.MinAcquireTime = m_Config.MaxAcquireTime = 1.0f;
    m_Config.HearDistanceFraction = 1.0f;
    m_Config.AwarenessCooldownDelay = 0.5f;
    m_Config.AwarenessCooldownRate = 1.0f;
    Run(kFrameTime);  // sets the position of the eyes
  }

  AIContext& GetAI() { return static_cast<AIInstance*>(m_Guard->GetAI())->GetContext(); }
  AIKnowledge& GetKnowledge() { return *GetAI().knowledge; }

  void Run(float seconds)
  {
    // Runs whole frames until the time is reached: Run(kFrameTime) is one frame, and a part of a
    // frame counts as a full one.
    for (float time = 0.0f; time < seconds; time += kFrameTime)
    {
      GetAI().sensor->SelectSensorConfig(m_Config);
      RunFrames();
    }
  }

  // Shows some parts of one body, all at the same position.
  void ShowBody(int parts, const hkvVec3& position, AIStimulusType type = kAIStimulus_AvatarVisible)
  {
    // The former body goes first, so the parts of two calls don't add up. The wrappers are held by
    // pointer and keep their addresses while the vector grows.
    m_Body.clear();
    for (int i = 0; i < parts; ++i)
      m_Body.emplace_back(std::make_unique<AIStimulusWrapper>(type))->Update(m_Intruder, position);
  }
  float GetAwarenessOf(int parts, const hkvVec3& position, float seconds)
  {
    // Without the reset, the awareness from an earlier call would count too. The body remains
    // visible after the return, so a test that wants the awareness to fade must clear m_Body
    // itself.
    AIResetAvatarAwareness(GetAI());
    ShowBody(parts, position);
    Run(seconds);
    return GetKnowledge().avatarAwareness;
  }

  AISensorConfig m_Config;
  Enemy* m_Guard = nullptr;
  VisBaseEntity_cl* m_Intruder = nullptr;
  std::vector<std::unique_ptr<AIStimulusWrapper>> m_Body;
};

TEST_F(GuardSensesTest, AGuardSeesWhatIsBeforeItAndNotBehindAWall)
{
  // The view of 90 degrees reaches 45 to each side. The place at 400/300 is about 37 degrees off
  // the axis and is seen, the one at 100/400 is about 76 degrees off and is not.
  constexpr struct
  {
    const char* where;
    hkvVec3 position;
    bool isSeen;
  } kCases[] = {
      {"before it", {400, 0, 158}, true},      {"at the edge of its view", {400, 300, 158}, true},
      {"beside it", {100, 400, 158}, false},   {"behind it", {-200, 0, 158}, false},
      {"too far away", {1200, 0, 158}, false}, {"behind the wall", {600, 0, 158}, false},
      {"above the wall", {600, 0, 290}, true},
  };
  // The wall is 200 high. A line to the place at 600 and height 290 passes x = 500 at a height of
  // about 242 even if it starts at the floor, so the wall doesn't hide it.
  m_Scenery.AddSolidBox({500, -100, 0}, {510, 100, 200});
  for (const auto& one : kCases)
    EXPECT_EQ(one.isSeen, GetAwarenessOf(4, one.position, 0.5f) > 0.0f) << one.where;

  // The body is 200 behind the guard, within this radius, where the angles of the view don't
  // count.
  m_Config.Full360DegViewRadius = 300.0f;
  EXPECT_GT(GetAwarenessOf(4, {-200, 0, 158}, 0.5f), 0.0f) << "it feels who is close behind it";
  m_Config.CanSeeThroughWalls = true;
  EXPECT_GT(GetAwarenessOf(4, {600, 0, 158}, 0.5f), 0.0f);
}

TEST_F(GuardSensesTest, AwarenessGrowsWithTheVisiblePartsOfABodyAndFadesLater)
{
  // The expected values fit a speed of (parts - 1) / 3: one part gives nothing, three give 2/3 *
  // 0.5 = 1/3 and four give 0.5. The last call runs longer than the acquire time and shows that
  // awareness stops at exactly 1.
  EXPECT_FLOAT_EQ(0.0f, GetAwarenessOf(1, kBeforeIt, 0.5f)) << "a hand alone may be anybody's";
  EXPECT_NEAR(1.0f / 3.0f, GetAwarenessOf(3, kBeforeIt, 0.5f), 0.02f);
  EXPECT_NEAR(0.5f, GetAwarenessOf(4, kBeforeIt, 0.5f), 0.02f);
  EXPECT_EQ(1.0f, GetAwarenessOf(4, kBeforeIt, 1.1f));
  EXPECT_TRUE(GetKnowledge().seen.threatEntity);
  EXPECT_EQ(m_Intruder->GetPosition(), GetKnowledge().seen.threatPos);

  // The threat is lost at once, but awareness waits for the delay of 0.5 seconds and then falls by
  // 1 a second. It is still 1 after 0.4 seconds, about 0.5 after 1.0, and 0 after 2.0.
  m_Body.clear();
  Run(0.4f);
  EXPECT_EQ(1.0f, GetKnowledge().avatarAwareness);
  EXPECT_FALSE(GetKnowledge().seen.threatEntity);
  Run(0.6f);
  EXPECT_NEAR(0.5f, GetKnowledge().avatarAwareness, 0.05f);
  Run(1.0f);
  EXPECT_EQ(0.0f, GetKnowledge().avatarAwareness);
  ShowBody(4, kBeforeIt);
  Run(1.1f);
  EXPECT_EQ(1.0f, GetKnowledge().avatarAwareness) << "who has calmed down sees the avatar again at once";
}

TEST_F(GuardSensesTest, TheRadarPointsAtGuardsWhoWaitForALessonAndNotAtTheDead)
{
  const auto isShown = [this] {
    Run(2.0f * kFrameTime);
    return GetAwarenessRadar()->GetLastMaximum() > 0.0f;
  };
  ShowBody(4, kBeforeIt);
  // Shorter than the acquire time, so the guard is aware of the body but not yet certain.
  Run(0.3f);
  EXPECT_TRUE(isShown());
  // While the AI is blocked, awareness doesn't fade. The ring must therefore vanish because the
  // guard is dead, not because his awareness has run out.
  GetGame().PushBlock(BlockKind::Ai);
  EXPECT_TRUE(isShown()) << "the lesson may explain the ring";
  m_Guard->Kill(false, {}, "");
  EXPECT_FALSE(isShown()) << "he can't forget before the lesson ends";
  // Takes back the block from above, so that it doesn't outlast the test.
  GetGame().PopBlock(BlockKind::Ai);
}

TEST_F(GuardSensesTest, TheAvatarIsSeenWhereHeStandsAndNotWhereHeHides)
{
  auto* avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({400, 0, 0}, kPlayerModel));
  GetGame().AttachPlayerCamera();
  const auto isSeen = [this] {
    Run(2 * kFrameTime);  // enough time for guards to notice the change
    // The reset comes after the wait, so that what the guard saw in the former situation doesn't
    // count.
    AIResetAvatarAwareness(GetAI());
    Run(0.3f);
    return GetKnowledge().avatarAwareness > 0.0f;
  };
  EXPECT_TRUE(isSeen());
  // The wall stands between the two and is 110 high, so a standing avatar rises above it and a
  // sneaking one doesn't.
  m_Scenery.AddSolidBox({300, -100, 0}, {340, 100, 110});
  EXPECT_TRUE(isSeen()) << "over the low wall";
  avatar->SetMoveType(MOVE_SNEAK);
  Run(1.0f);
  EXPECT_FALSE(isSeen()) << "sneaking behind it";
  avatar->SetMoveType(MOVE_NORMAL);
  Run(1.0f);
  EXPECT_TRUE(isSeen());

  // Another guard is looking at the place that the avatar could leap to.
  AIStimulusInstance::ObserverSet observers;
  const auto wouldBeSeen = [&](const hkvVec3& position) {
    observers.clear();
    // Guards take the pending stimulus once and the flag is cleared, as is checked below, so it
    // must be set again for each place. The stimulus keeps a pointer to observers, which therefore
    // has to outlive the frames that run here.
    avatar->m_Stimuli.m_PendingStimulus1.pending = true;
    avatar->m_Stimuli.m_PendingStimulus1.position = position;
    avatar->m_Stimuli.m_PendingStimulus1.observers = &observers;
    Run(2 * kFrameTime);
    return observers.contains(m_Guard);
  };
  EXPECT_TRUE(wouldBeSeen({200, 0, 0}));
  EXPECT_FALSE(wouldBeSeen({-300, 0, 0}));
  EXPECT_FALSE(avatar->m_Stimuli.m_PendingStimulus1.pending);

  // The avatar was visible at this place a moment ago, so it is the move state that hides him now.
  avatar->m_eMoveState = AvatarMoveState::ClimbingRailing;
  EXPECT_FALSE(isSeen());
}

TEST_F(GuardSensesTest, ACorpseIsNewsOnce)
{
  ShowBody(6, kBeforeIt, kAIStimulus_Corpse);
  Run(1.1f);
  EXPECT_EQ(kBeforeIt, GetKnowledge().stimuli.corpse.pos);
  EXPECT_TRUE(GetAI().knownCorpses->Contains(m_Intruder));
  // The body is still in view. The corpse is emptied by hand to show that it isn't reported again,
  // because the guard has it among his known corpses.
  GetKnowledge().stimuli.corpse = {};
  Run(1.1f);
  EXPECT_EQ(hkvVec3(), GetKnowledge().stimuli.corpse.pos);
}

TEST_F(GuardSensesTest, AnObserverSetCollectsWhoWouldNoticeASilentStimulus)
{
  AIStimulusInstance::ObserverSet observers;
  AIStimulusWrapper preview(kAIStimulus_AvatarVisible, true);
  // A silent stimulus enters the guard into the set but leaves no record in his sensor, so he
  // doesn't react to a mere preview.
  preview.Update(nullptr, kBeforeIt, &observers);
  Run(kFrameTime);
  EXPECT_EQ(AIStimulusInstance::ObserverSet{m_Guard}, observers);
  EXPECT_TRUE(GetAI().sensor->GetRecords().empty());
  preview.Withdraw();
  // The set isn't emptied by Withdraw, so it is cleared here to see whether another frame fills it
  // again.
  observers.clear();
  Run(kFrameTime);
  EXPECT_TRUE(observers.empty());
}

TEST_F(GuardSensesTest, WhatAGuardHasPerceivedIsSaved)
{
  GetAwarenessOf(4, kBeforeIt, 0.5f);
  // Serialize writes or reads depending on the stream in scope. The inner block ends the writing
  // scope before the data is taken out for reading.
  VaelSaveGame written;
  {
    const SaveStreamScope scope(written);
    GetAI().sensor->Serialize();
  }
  // A copy, because the records change with the reset below. The reset makes sure that equal
  // values afterwards come from the stream.
  const AISenseRecord before = GetAI().sensor->GetRecords().front();
  AIResetAvatarAwareness(GetAI());
  VaelSaveGame read(written.TakeData());
  const SaveStreamScope scope(read);
  GetAI().sensor->Serialize();
  ASSERT_EQ(1u, GetAI().sensor->GetRecords().size());
  const AISenseRecord& after = GetAI().sensor->GetRecords().front();
  EXPECT_EQ(before.awareness, after.awareness);
  EXPECT_EQ(before.stimulusDef, after.stimulusDef);
  EXPECT_EQ(m_Intruder, after.source.Get());
  // Nothing may be left over, or writing and reading would disagree about the format.
  EXPECT_EQ(0u, read.GetRemaining());
}

TEST_F(GuardSensesTest, ANoiseIsHeardOnceWithinItsRadius)
{
  // The knowledge is emptied first, so that a noise from an earlier call can't pass for this one.
  // A lure is stored apart from a suspicious noise, hence the two comparisons.
  const auto hear = [this](AIStimulusType type, const hkvVec3& position) {
    GetKnowledge().stimuli = {};
    EmitAIStimulusScaled(type, nullptr, position, 1.0f);
    Run(0.1f);
    return GetKnowledge().stimuli.suspiciousNoise.pos == position || GetKnowledge().stimuli.lure.pos == position;
  };
  EXPECT_FALSE(hear(kAIStimulus_SuspiciousNoise, {0, 700, 100}));
  EXPECT_TRUE(hear(kAIStimulus_SuspiciousNoise, {0, 500, 100}));
  // Nearer than the noise that was just heard, so it isn't the radius that keeps the guard from
  // noticing it.
  EXPECT_FALSE(hear(kAIStimulus_SuspiciousNoise, {0, 300, 100})) << "steps follow steps";
  EXPECT_TRUE(hear(kAIStimulus_Lure, {0, -800, 100}));
  // Lets the last suspicious noise grow old, because a sound trap is stored in the same place,
  // with a flag that tells them apart.
  Run(4.0f);
  EXPECT_TRUE(hear(kAIStimulus_SoundTrap, {0, 300, 100}));
  EXPECT_TRUE(GetKnowledge().stimuli.suspiciousNoiseIsSoundTrap);
  EXPECT_TRUE(AIStimulusMgr::GetActive().empty());
}

TEST_F(GuardSensesTest, ANoiseInTheFrameOfASaveIsHeardAfterTheLoad)
{
  constexpr hkvVec3 kPlace{0, 500, 100};
  // No frame runs between the noise and the save, so nobody has heard it yet. The manager is
  // cleared before the load, so what the guard hears can have come from the save alone.
  EmitAIStimulusScaled(kAIStimulus_SuspiciousNoise, m_Intruder, kPlace, 1.0f);
  VaelSaveGame saved;
  AIStimulusMgr::ExchangeState(saved);
  AIStimulusMgr::Clear();
  VaelSaveGame restored(saved.TakeData());
  AIStimulusMgr::ExchangeState(restored);
  Run(0.1f);
  EXPECT_EQ(kPlace, GetKnowledge().stimuli.suspiciousNoise.pos);
  EXPECT_TRUE(AIStimulusMgr::GetActive().empty());
}

TEST_F(GuardSensesTest, AnIdleGuardTakesUpTheOfferOfASmartObject)
{
  LoadObjects(R"(<Object class="Cutscene" id="20" key="coffee_break"/>
    <Object class="SmartObject" id="21" key="coffee" pos="300/0/100">
      <P n="Cooldown" v="2"/><Link id="cutscene" to="20"/></Object>)");
  auto* coffee = Find<SmartObject>("coffee");
  auto* cutscene = Find<Cutscene>("coffee_break");
  Run(3 * kFrameTime);
  // The empty cutscene is over before the test can look at it. Its parameter, which receives the
  // guard's ID at the start, is the trace that he has used the object. It is emptied below so that
  // the next use shows.
  EXPECT_EQ(UniqueIDToString(m_Guard), cutscene->GetParam(1));
  ASSERT_EQ(1u, coffee->GetActors().size());
  EXPECT_EQ(m_Guard, coffee->GetActors()[0].Get());
  EXPECT_EQ(SmartObject::Interaction::Idle, coffee->GetInteraction()) << "an empty cutscene is over at once";
  cutscene->SetParam(1, "");
  VaelSaveGame saved;
  ExchangeOwnState(saved, *coffee);
  Run(1.5f);
  EXPECT_EQ("", cutscene->GetParam(1)) << "the machine needs a rest";
  VaelSaveGame restored(saved.TakeData());
  // Puts the rest back to where it was at the save. By the next check 3 seconds have run in total,
  // more than the cooldown of 2, but only 1.5 since the load. One more second makes it 2.5, and
  // the guard comes again.
  ExchangeOwnState(restored, *coffee);
  Run(1.5f);
  EXPECT_EQ("", cutscene->GetParam(1)) << "a saved game remembers that";
  Run(1.0f);
  EXPECT_EQ(UniqueIDToString(m_Guard), cutscene->GetParam(1));
}

TEST_F(GuardSensesTest, ASmartObjectRestsAlsoWhenSomebodyHasSeenItInUse)
{
  LoadObjects(R"(<Object class="Cutscene" id="20" key="coffee_break"><CommentNode nodeId="1" Length="0.5"/></Object>
    <Object class="SmartObject" id="21" key="coffee" pos="300/0/100">
      <P n="Cooldown" v="2"/><Link id="cutscene" to="20"/></Object>)");
  const auto isInUse = [this] {
    return Find<SmartObject>("coffee")->GetInteraction() == SmartObject::Interaction::Running;
  };
  // The use lasts 0.5 seconds and the rest after it 2, so the guard returns after about 2.5
  // seconds. The looks come at 0.3, 1.8 and 3.0 seconds: in use, at rest, and in use for the
  // second time.
  Run(0.3f);
  EXPECT_TRUE(isInUse());
  Run(1.5f);
  EXPECT_FALSE(isInUse());
  Run(1.2f);
  EXPECT_TRUE(isInUse());
}

TEST_F(GuardSensesTest, AGuardLeavesASmartObjectForSomethingMoreImportant)
{
  LoadObjects(R"(<Object class="Cutscene" id="20" key="coffee_break">
      <AiTriggerNode nodeId="1" engineObjectID="coffee"/><CommentNode nodeId="2" ands="1:exit"/></Object>
    <Object class="SmartObject" id="21" key="coffee" pos="300/0/100"><Link id="cutscene" to="20"/></Object>)");
  auto* coffee = Find<SmartObject>("coffee");
  // Unlike the empty cutscene, this one is still running after half a second, so that the guard
  // has something to leave.
  Run(0.5f);
  EXPECT_EQ(SmartObject::Interaction::Running, coffee->GetInteraction());
  m_Guard->SetConfused(5.0f, false);
  Run(0.1f);
  EXPECT_EQ(SmartObject::Interaction::Idle, coffee->GetInteraction());
}
