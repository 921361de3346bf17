/*
 * Tests the takedowns of the avatar: which one is chosen, where it is possible, and how it ends.
 * The fixture loads the game's own takedown cutscenes with short replacement clips, and puts the
 * avatar behind a guard without AI. LoadKills writes the list of kills and announces a loaded
 * scene, StartKill asks the manager for a kind of kill, and the tests then let time pass and look
 * at control, gravity, experience and the state of the guard. The parameterised test at the end
 * disturbs the same takedown in several ways.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/AIModule.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Surveillance/SecurityCamera.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/CharacterTest.h"

#include <cmath>
#include <fstream>
#include <functional>
#include <sstream>

#include <gmock/gmock.h>

namespace
{
// Written into the rules as the pay for a kill. A kill that counted twice would show up as 120.
constexpr int kKillXP = 60;

// Uses the game's own takedowns. The avatar is close behind the guard Bill.
class InstantKillTest : public CharacterTest
{
protected:
  InstantKillTest()
  {
    m_Scenery.AddFloor();
    // Each name stands for two clips, one for the player and one for the victim. The drain
    // consists of three parts, which the kill list calls by the common name "drain_back".
    constexpr const char* kPairs[] = {
        "silentkill_back_choke_stand", "kill_punch_01", "counter",         "FailSafe",      "remove_battery_01",
        "remove_battery_02",           "drain_back_in", "drain_back_loop", "drain_back_out"};
    for (const char* pair : kPairs)
      WritePair(pair);
    ReloadAnimations();
    for (const char* pair : kPairs)  // otherwise the nodes would load the animations in the background, in real time
      for (const char* half : {"pla_", "foe_"})
        GrannyFileCache::GetFileInfo(VString(half) + pair);
    m_Data.Write("skills.xml", "<skills><basics learned='true' points='0' drain_length='2'/></skills>");
    m_Data.Write("Xp.xml", FormatString("<xp><killtypes base_xp='%i'/></xp>", kKillXP));
    GetGame().GetXPSystem().LoadFromFile();
    // Bill is loaded in one go with the takedowns, and stands at the origin looking along x.
    LoadObjects(ReadTakedowns() + "<Object class='Enemy' id='13' key='bill' model='char_guard.model'/>");
    m_Bill = Find<Enemy>("bill");
    m_Bill->m_IsAlwaysVisible = true;
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({-90, 0, 0}, kPlayerModel));
    GetGame().PushBlock(BlockKind::Ai);  // Bill has no AI in this test
    RunFrames(3);
  }

  // Loads the definitions, like the start of a scene.
  void LoadKills(const VString& lines)
  {
    m_Data.Write("instant_kills.csv", "name,kind,direction\n" + lines);
    // The avatar is set before the callback, in which the manager takes up the new list. Waiting
    // for the tasks and running two frames makes sure that the kills can be used on return.
    GetInstantKillManager().SetAvatar(m_Avatar);
    Vision::Callbacks.OnSceneLoaded.TriggerCallbacks();
    Vision::GetThreadManager()->WaitForAllTasks();
    RunFrames(2);
  }
  // Returns the name of the takedown that was chosen, or an empty string if none fits. Bill is the
  // victim in each case.
  VString StartKill(KillType kind, KillCounter counter = KillCounter::No)
  {
    GetInstantKillManager().StartInstantKill(m_Bill, false, kind, counter);
    const InstantKill* kill = GetInstantKillManager().m_pCurrentKill;
    return kill ? VString(kill->GetShortName()) : "";
  }
  // This is more than a query: it calls Abort, which returns true while a takedown runs. Where a
  // test calls it in the middle of a takedown, it also asks for an end.
  bool HasPlayerBackControl()
  {
    return !GetInstantKillManager().Abort() && !GetGame().IsBlocked(BlockKind::Input) &&
           !Vision::GetTimer()->GetSlowMotion();
  }

  Enemy* m_Bill;
  Avatar* m_Avatar;

private:
  void WritePair(const std::string& name)
  {
    // Both halves strike at 0.5, so a test that runs for 0.3 seconds is before the blow and one
    // that runs for 0.75 is after it. Only the player's half has the event "Free".
    WriteClip({"pla_" + name, 1.0f, {}, 0.0f, {{0.5f, "Hit"}, {0.8f, "Free"}}, hkvVec3(-60, 0, 0)});
    WriteClip({"foe_" + name, 1.0f, {}, 0.0f, {{0.5f, "Hit"}}, hkvVec3()});
  }
  static VString ReadTakedowns()
  {
    std::ostringstream text;
    text << std::ifstream(VAEL_SOURCE "/data/game/Museum/takedowns.objects").rdbuf();
    const std::string content = text.str();
    // Takes what lies between the first tag and the last closing tag, so that the objects can be
    // joined with Bill in one text. If the file can't be read, the result is empty.
    const size_t start = content.find('>') + 1;
    return VString(content.substr(start, content.rfind("</SharedObjects>") - start));
  }
};

TEST_F(InstantKillTest, ADamagedFileGivesOneWarningWithItsPlace)
{
  // Drops messages from the setup, so that the count below is that of this list.
  m_Errors.Forget();
  LoadKills("kill_punch_01,Kill\n\nsilentkill_back_choke_stand,SilentKill,BACK,more\nnowhere,Kill,BACK\n\x01\x02\n");
  EXPECT_THAT(GetInstantKillManager().GetKillNames(), testing::ElementsAre(VString("silentkill_back_choke_stand")));
  ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("instant_kills.csv:2: 'kill_punch_01,Kill'"));
  m_Errors.Forget();
}

TEST_F(InstantKillTest, TheKillFitsTheSideAndTheFailsafeComesLast)
{
  // From -90 the avatar is exactly behind Bill, which counts as RIGHT but not as LEFT. NONE does
  // not fit there, while the unknown word "everywhere" fits even from the side. FailSafe is listed
  // first in one case and still loses to the other kill, and it is chosen when it stands alone. A
  // list without a drain gives nothing when a drain is wanted.
  const struct
  {
    const char* lines;
    hkvVec3 place;  // position of the avatar; Bill looks along x
    KillType wanted;
    const char* chosen;
  } cases[] = {
      {"silentkill_back_choke_stand,SilentKill,BACK", {-90, 0, 0}, KillType_SilentKill, "silentkill_back_choke_stand"},
      {"silentkill_back_choke_stand,SilentKill,BACK", {90, 0, 0}, KillType_SilentKill, ""},
      {"silentkill_back_choke_stand,SilentKill,NONE", {-90, 0, 0}, KillType_SilentKill, ""},
      {"silentkill_back_choke_stand,SilentKill,LEFT", {-90, 0, 0}, KillType_SilentKill, ""},
      {"silentkill_back_choke_stand,SilentKill,RIGHT", {-90, 0, 0}, KillType_SilentKill, "silentkill_back_choke_stand"},
      {"kill_punch_01,Kill,everywhere", {0, 90, 0}, KillType_LastKill, "kill_punch_01"},  // replaces a last kill
      {"FailSafe,Kill,AROUND\nkill_punch_01,Kill,AROUND", {-90, 0, 0}, KillType_Kill, "kill_punch_01"},
      {"FailSafe,Kill,AROUND", {-90, 0, 0}, KillType_Kill, "FailSafe"},
      {"kill_punch_01,Kill,AROUND", {-90, 0, 0}, KillType_Drain, ""},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.lines);
    LoadKills(test.lines);
    m_Avatar->SetPosition(test.place);
    EXPECT_EQ(StartKill(test.wanted), test.chosen);
    // Ends the takedown, so that the next case does not find it still running.
    if (InstantKill* kill = GetInstantKillManager().m_pCurrentKill)
      kill->m_pCutscene->Cancel();
  }
}

TEST_F(InstantKillTest, AThirdPersonCloseByLeavesNoRoomForAPair)
{
  LoadKills("FailSafe,Kill,ANY\nkill_punch_01,Kill,ANY");
  // He stands 55 beside Bill, where the animated pair would need the space. The punch is in the
  // list but does not fit now, so the failsafe takes its place.
  SpawnCharacter({0, 55, 0});
  RunFrames(2);
  EXPECT_EQ(StartKill(KillType_Kill), "FailSafe");
}

TEST_F(InstantKillTest, NoTakedownLeadsThroughAWallOrOverFurniture)
{
  // What matters is whether something stands between the two. The rope is thin and hangs at a
  // height of 58 to 84, but it blocks like a wall. A step or crate under the avatar does not,
  // though the crate is 90 high. The same case is harmless while he stands at y = 20, and blocks
  // him at y = -170 because it then lies across the way.
  const struct
  {
    const char* obstacle;
    hkvVec3 min, max;
    hkvVec3 place;  // position of the avatar; Bill stands at the origin
    bool canStrike;
  } cases[] = {{"wall", {-100, -500, 0}, {-90, 500, 250}, {-180, 0, 0}, false},
               {"rope", {-100, -500, 58}, {-99, 500, 84}, {-180, 0, 0}, false},
               {"step", {-500, -500, 0}, {-90, 500, 20}, {-180, 0, 20}, true},
               {"crate below him", {-500, -60, 0}, {-90, 60, 90}, {-140, 0, 90}, true},
               {"case beside Bill", {-80, -119, 0}, {80, -19, 90}, {-120, 20, 0}, true},
               {"case between the two", {-80, -119, 0}, {80, -19, 90}, {0, -170, 0}, false}};
  for (const auto& test : cases)
  {
    m_Avatar->SetPosition(test.place);
    VisStaticMeshInstance_cl* obstacle = m_Scenery.AddSolidBox(test.min, test.max);
    RunFrames(2);
    EXPECT_EQ(CanStrikeFromHere(*m_Bill), test.canStrike) << test.obstacle;
    // Otherwise the obstacles would add up, and a later case would fail because of an earlier one.
    obstacle->DisposeObject();
  }
}

// An armoured guard carries its energy packs on the back. The player is only offered a blow that succeeds.
TEST_F(InstantKillTest, AnArmouredGuardCanOnlyBeStruckFromBehindAndWhereThereIsRoom)
{
  // The definitions are read again by the restart of the AI module. This must happen before the
  // guard is loaded, or he would not have the heavy type that is asserted below.
  m_Data.Write("AIDB/AICharacterDefs.xml", R"(<CharacterDefs><CharacterDef model="char_guard.model" subID="">
      <AnimSet>Enemy</AnimSet><CharacterType>kAICharacterType_M17Heavy</CharacterType></CharacterDef></CharacterDefs>)");
  AIModule::DeInit();
  AIModule::Init();
  // He stands 1000 away from Bill, so that the two do not disturb each other.
  LoadObjects("<Object class='Enemy' id='14' key='armour' model='char_guard.model' pos='0/1000/0'/>");
  auto* armour = Find<Enemy>("armour");
  armour->m_IsAlwaysVisible = true;
  ASSERT_EQ(armour->GetCharacterType(), kAICharacterType_M17Heavy);
  LoadKills("FailSafe,Kill,ANY\nremove_battery_01,M17Heavy01,BACK\nremove_battery_02,M17Heavy02,BACK");
  // The hit points are the number of packs. With two the first takedown is chosen, with one the
  // second, and with none there is nothing left to strike at. The case without room must stay
  // last, because the persons who take the room are not removed.
  const struct
  {
    float side;  // position of the avatar; the guard looks along x
    int packs;
    bool hasRoom;
    const char* kill;
  } cases[] = {{-90, 2, true, "remove_battery_01"},
               {-90, 1, true, "remove_battery_02"},
               {90, 2, true, ""},
               {-90, 0, true, ""},
               {-90, 2, false, ""}};
  for (const auto& test : cases)
  {
    // The index of the case, since several share the same side or takedown. It needs the loop to
    // go by reference.
    SCOPED_TRACE(&test - cases);
    armour->m_HitPoints = test.packs;
    m_Avatar->SetPosition({test.side, 1000, 0});
    if (!test.hasRoom)
      for (const float side : {-50.0f, 50.0f})
        SpawnCharacter({-50, 1000 + side, 0});
    RunFrames(2);
    // What the player is offered must agree with what happens when he asks for it, so both are
    // compared with the same column.
    EXPECT_EQ(CanStrikeFromHere(*armour), *test.kill != '\0');
    RequestInstantKill(armour, false, false);
    InstantKill* kill = GetInstantKillManager().m_pCurrentKill;
    EXPECT_EQ(kill ? kill->GetShortName() : "", test.kill);
    if (kill)
      kill->m_pCutscene->Cancel();
    GetInstantKillManager().Abort();
  }
}

// In a fight, somebody else may strike at the avatar meanwhile.
TEST_F(InstantKillTest, ATakedownEndsWhenThePlayerCanWalkOn)
{
  LoadKills("kill_punch_01,Kill,AROUND\n");
  StartKill(KillType_Kill);
  RunSeconds(0.3f);
  EXPECT_TRUE(GetInstantKillManager().IsRunning());
  // Gravity is off during the takedown and has to be on again when it ends.
  EXPECT_FALSE(m_Avatar->GetController()->IsGravityEnabled());
  // Waits for the moment when the player can act, instead of assuming a length. The manager has to
  // let go within the next tenth of a second, so that another takedown can follow.
  while (GetGame().IsBlocked(BlockKind::Input))
    RunFrames();
  RunSeconds(0.1f);
  EXPECT_FALSE(GetInstantKillManager().IsRunning());
  EXPECT_TRUE(m_Avatar->GetController()->IsGravityEnabled());
  EXPECT_FALSE(m_Bill->IsActive());
  EXPECT_EQ(m_Avatar->m_Experience.XP, kKillXP);
}

TEST_F(InstantKillTest, BillStrikesBackAndLives)
{
  LoadKills("kill_punch_01,Kill,AROUND\n");
  // With a counter the same request turns against the avatar: he takes damage, and Bill stays
  // alive and keeps his controller.
  StartKill(KillType_Kill, KillCounter::Yes);
  RunSeconds(4.0f);
  EXPECT_TRUE(m_Bill->IsActive());
  EXPECT_TRUE(m_Bill->HasControllerAttached());
  EXPECT_GT(m_Avatar->m_Health.m_fDamageTaken, 0.0f);
  EXPECT_TRUE(HasPlayerBackControl());
}

TEST_F(InstantKillTest, WhoSurvivesABlowThatThrowsHimGetsUp)
{
  LoadKills("FailSafe,Kill,AROUND\n");
  // One blow does not kill a guard with two hit points.
  m_Bill->m_HitPoints = 2;
  StartKill(KillType_Kill);
  // A quarter of a second after the blow, so he is lying as a ragdoll.
  RunSeconds(0.75f);
  EXPECT_TRUE(m_Bill->IsRagdollEnabled());
  EXPECT_TRUE(m_Bill->IsRecovering()) << "the next blow has to wait";
  RunSeconds(2.0f);
  EXPECT_TRUE(m_Bill->IsActive());
  EXPECT_FALSE(m_Bill->IsRagdollEnabled());
  EXPECT_TRUE(m_Bill->HasControllerAttached());
  // He has to stand on the floor again, not where the ragdoll left him.
  EXPECT_NEAR(m_Bill->GetPosition().z, 0.0f, 5.0f);
  EXPECT_FALSE(m_Bill->IsRecovering());
}

TEST_F(InstantKillTest, WhoIsSavedJustBeforeHeGetsUpDoesSoAfterTheLoad)
{
  LoadKills("FailSafe,Kill,AROUND\n");
  m_Bill->m_HitPoints = 2;
  StartKill(KillType_Kill);
  RunSeconds(0.75f);
  std::vector<uint8_t> lying;
  // Saves again in each round and overwrites the previous state. After the loop, "lying" is from
  // the last round in which he was still recovering, the latest moment at which he can be saved
  // like that.
  while (m_Bill->IsRecovering())
  {
    {
      VaelSaveGame stream;
      // The message carries no stream, so the scope provides the one to use. It ends with the
      // block, before the game runs on.
      const SaveStreamScope scope(stream);
      VisGame_cl::SendMsg(m_Bill, VAEL_MSG_SAVE_STATE);
      lying = stream.TakeData();
    }
    RunFrames();
  }
  {
    // By now he is up again, so loading has to put him back into the recovery, and he must get up
    // a second time.
    VaelSaveGame stream(lying);
    const SaveStreamScope scope(stream);
    VisGame_cl::SendMsg(m_Bill, VAEL_MSG_LOAD_STATE);
  }
  EXPECT_TRUE(m_Bill->IsRecovering());
  RunSeconds(1.0f);
  EXPECT_FALSE(m_Bill->IsRagdollEnabled());
  EXPECT_TRUE(m_Bill->HasControllerAttached());
  EXPECT_NEAR(m_Bill->GetPosition().z, 0.0f, 5.0f);
}

// A takedown neither slows the player's turn of the view nor adds to it.
TEST_F(InstantKillTest, TheStickTurnsTheViewAsFarAsUsual)
{
  // A push of 0.2 seconds at 130 degrees per second turns the view by 26 degrees.
  constexpr float kPush = 0.2f, kDegreesPerSecond = 130.0f;
  const int kStick = GetControlCode("CT_PAD_RIGHT_STICK_X");
  const auto getYaw = [] {
    const hkvVec3 ahead = GetMainCamera()->GetDirection();
    return std::atan2(ahead.y, ahead.x) * kDegreesPerRadian;
  };
  LoadKills("silentkill_back_choke_stand,SilentKill,BACK\n");
  GetGame().AttachPlayerCamera();
  for (const float stick : {1.0f, -1.0f})
  {
    SCOPED_TRACE(stick);
    m_Avatar->SetPosition({-90, 0, 0});
    // Both passes start with the camera behind the avatar, so the first turn does not affect the
    // second.
    GetGame().GetCameraManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    StartKill(KillType_SilentKill);
    RunSeconds(0.1f);
    const float start = getYaw();
    VInput::InjectControl(kStick, stick);
    RunSeconds(kPush);
    VInput::InjectControl(kStick, 0.0f);
    // Gives the view time to come to rest before it is measured.
    RunSeconds(0.4f);
    // A positive stick lowers the yaw, hence start minus end. The remainder handles the jump at
    // 180 degrees: from -170 to 164 the difference is -334, which becomes 26.
    EXPECT_NEAR(std::remainder(start - getYaw(), 360.0f), stick * kPush * kDegreesPerSecond, 10.0f);
    // The whole turn must lie within the takedown, or the test would measure the usual camera.
    ASSERT_TRUE(GetInstantKillManager().m_pCurrentKill);
    GetInstantKillManager().m_pCurrentKill->m_pCutscene->Cancel();
    RunSeconds(0.5f);
  }
}

TEST_F(InstantKillTest, ADrainEndsWhenItIsBrokenOffUnlessAScriptWaitsForIt)
{
  // Releasing the button would also end the takedown.
  VInput::InjectControl(GetControlCode("CT_MOUSE_LEFT_BUTTON"), 1.0f);
  // The forced pass must come second: experience adds up, and Bill has to survive the first pass
  // to be the victim again.
  for (const bool isForced : {false, true})
  {
    SCOPED_TRACE(isForced);
    LoadKills("drain_back,Drain,BACK\n");
    GetInstantKillManager().m_pForcedDrainTarget = isForced ? m_Bill : nullptr;
    StartKill(KillType_Drain);
    RunSeconds(1.0f);
    // This check also calls Abort, in both passes. The forced drain goes on regardless and ends
    // with Bill's death.
    EXPECT_FALSE(HasPlayerBackControl());
    m_Avatar->ApplyDamage(hkvVec3::Unset(), 10.0f, true, false);
    // While a script waits for the drain, the avatar can't be hurt. Otherwise the hit counts, Bill
    // is left confused, and no experience is paid.
    EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken > 0.0f, !isForced);
    RunSeconds(4.0f);
    EXPECT_TRUE(HasPlayerBackControl());
    EXPECT_EQ(m_Bill->GetState(), isForced ? kEnemyState_Dead : kEnemyState_Confused);
    EXPECT_EQ(m_Avatar->m_Experience.XP, isForced ? kKillXP : 0);
    // A request to abort that stayed behind could end the next takedown at once.
    EXPECT_FALSE(ConditionManager::GetSceneConditionManager()->IsFlagSet("abort_instant_kill"));
  }
}

TEST_F(InstantKillTest, TheDrinkIsOverWhenThePlayerCanWalkOn)
{
  VInput::InjectControl(GetControlCode("CT_MOUSE_LEFT_BUTTON"), 1.0f);
  LoadKills("drain_back,Drain,BACK\n");
  StartKill(KillType_Drain);
  RunSeconds(0.3f);
  EXPECT_TRUE(GetInstantKillManager().IsDraining());
  while (GetGame().IsBlocked(BlockKind::Input))
    RunFrames();
  RunSeconds(0.1f);
  EXPECT_FALSE(GetInstantKillManager().IsRunning());
  // A stun right after the drink has to block the input as usual, which shows that the avatar is
  // no longer tied to the takedown.
  m_Avatar->Stun(1.0f, 1.0f);
  RunFrames(2);
  EXPECT_TRUE(GetGame().IsBlocked(BlockKind::Input));
  EXPECT_EQ(m_Bill->GetState(), kEnemyState_Dead);
  EXPECT_EQ(m_Avatar->m_Experience.XP, kKillXP);
}

// Events that may interrupt a takedown. After each of them, the player must have control again. No kill may count
// twice.
struct Interruption
{
  const char* name;
  std::function<void(Avatar& avatar, Enemy& bill)> happens;
  // Total experience expected at the end, since the player starts with none.
  int xp;
};
// GoogleTest finds this overload by its argument and prints the name in messages. Without it, the
// bytes of the struct would appear.
void PrintTo(const Interruption& interruption, std::ostream* stream)
{
  *stream << interruption.name;
}
class InterruptedKillTest : public InstantKillTest, public testing::WithParamInterface<Interruption>
{};

TEST_P(InterruptedKillTest, TheKillEnds)
{
  LoadKills("silentkill_back_choke_stand,SilentKill,BACK\n");
  EXPECT_EQ(StartKill(KillType_SilentKill), "silentkill_back_choke_stand");
  RunSeconds(0.3f);
  // The abort alone does not prevent the kill: the case "Nothing" expects the full pay after it.
  EXPECT_TRUE(GetInstantKillManager().Abort());
  GetParam().happens(*m_Avatar, *m_Bill);
  // Much longer than the clips of one second and the stun or confusion of one second. Bill may be
  // disposed of by now, so the checks below must not use m_Bill.
  RunSeconds(5.0f);
  EXPECT_EQ(m_Avatar->m_Experience.XP, GetParam().xp);
  // If the avatar has died, he must not get control back.
  EXPECT_EQ(HasPlayerBackControl(), m_Avatar->IsAlive());
  EXPECT_FALSE(GetInstantKillManager().m_pCurrentKill);
  EXPECT_FALSE(m_Avatar->m_Feet.m_FootIkHold);
  EXPECT_TRUE(m_Avatar->GetController()->IsGravityEnabled());
}

// Bill's death pays once, whether the takedown finishes it or a shot comes first. Nothing is paid
// if the avatar dies or Bill disappears before the blow. The names become part of the test names,
// so they must be unique and without spaces.
INSTANTIATE_TEST_SUITE_P(
    , InterruptedKillTest,
    testing::Values(
        Interruption{"Nothing", [](Avatar&, Enemy&) {}, kKillXP},
        Interruption{"HeIsShot",
                     [](Avatar& avatar, Enemy&) {
                       avatar.ApplyDamage({0, 300, 0}, 10.0f, false, true);
                     },
                     kKillXP},
        Interruption{"HeIsStunned", [](Avatar& avatar, Enemy&) { avatar.Stun(1.0f, 1.0f); }, kKillXP},
        Interruption{"HeDies", [](Avatar& avatar, Enemy&) { avatar.Die(hkvVec3::Unset()); }, 0},
        Interruption{"BillIsShot", [](Avatar&, Enemy& bill) { bill.Kill(true, hkvVec3::Unset(), nullptr); }, kKillXP},
        Interruption{"BillIsConfused", [](Avatar&, Enemy& bill) { bill.SetConfused(1.0f, false); }, kKillXP},
        Interruption{"BillIsHidden", [](Avatar&, Enemy& bill) { bill.Deactivate(); }, 0},
        Interruption{"BillGoesWithHisZone", [](Avatar&, Enemy& bill) { bill.DisposeObject(); }, 0}),
    [](const auto& info) { return std::string(info.param.name); });
}
