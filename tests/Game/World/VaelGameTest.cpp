/*
 * Tests the state that VaelGame keeps while scenes run: blocks on the player, skip requests, the
 * time scale, the scene's names and the flags. Most of it changes only when frames run, so tests
 * inject input or call the game, run some time and then look. Several parts are held by more than
 * one owner at once, so the tests also check that one owner's release leaves the others' hold
 * alone.
 */
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Trigger.h"
#include "Game/App/Display.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Zones/StageTable.h"
#include "tests/Support/GameTest.h"

namespace
{
class VaelGameTest : public GameTest
{
protected:
  // The control keeps its value over all following frames until it is set again.
  static void HoldKey(const char* control, bool down)
  {
    VInput::InjectControl(GetControlCode(control), down ? 1.0f : 0.0f);
  }
  SkipRequest GetRequestAfter(float seconds)
  {
    RunSeconds(seconds);
    return GetGame().m_SkipRequest;
  }
};
}

TEST_F(VaelGameTest, AShortPressSkipsWhatRunsNow)
{
  // Skipping needs a scene that has taken control away from the player, which this block
  // simulates.
  GetGame().PushBlock(BlockKind::Input);
  HoldKey("CT_KB_ENTER", true);
  EXPECT_EQ(GetRequestAfter(0.5f), SkipRequest::None);
  HoldKey("CT_KB_ENTER", false);
  // The request comes with the release, because until then the press could still become a long
  // one. It lasts for one frame.
  EXPECT_EQ(GetRequestAfter(kFrameTime), SkipRequest::Step);
  EXPECT_EQ(GetRequestAfter(kFrameTime), SkipRequest::None);
}

TEST_F(VaelGameTest, AHeldPressSkipsUntilThePlayerIsFree)
{
  GetGame().PushBlock(BlockKind::Input);
  GetGame().BlendTimeScale(1.0f, 0.1f, 0.0f);  // slow motion doesn't make the necessary time longer
  HoldKey("CT_KB_ENTER", true);
  // One frame before a full second nothing is requested yet, and the next frame completes it.
  EXPECT_EQ(GetRequestAfter(1.0f - kFrameTime), SkipRequest::None);
  EXPECT_EQ(GetRequestAfter(kFrameTime), SkipRequest::Whole);
  HoldKey("CT_KB_ENTER", false);
  // Unlike a step, this request outlasts the release of the key and ends when the block does.
  EXPECT_EQ(GetRequestAfter(1.0f), SkipRequest::Whole);
  GetGame().PopBlock(BlockKind::Input);
  EXPECT_EQ(GetRequestAfter(kFrameTime), SkipRequest::None);

  GetGame().m_IsSkipBlocked = true;
  HoldKey("CT_KB_ENTER", true);
  EXPECT_EQ(GetRequestAfter(1.0f), SkipRequest::None);
}

TEST_F(VaelGameTest, SlowsTheWorldInRealTime)
{
  const IVTimer& timer = *Vision::GetTimer();
  GetGame().BlendTimeScale(1.0f, 0.5f, 1.0f);
  RunSeconds(0.5f);
  // Halfway through the blend from 1 to 0.5. The blend itself is measured in real time, or it
  // would slow itself down.
  EXPECT_EQ(timer.GetSlowMotionScale(), 0.75f);
  RunSeconds(0.5f);
  EXPECT_EQ(timer.GetSlowMotionScale(), 0.5f);
  EXPECT_EQ(timer.GetTimeDifference(), kFrameTime / 2);

  GetGame().BlendTimeScale(0.5f, 1.0f, 0.0f);
  RunFrames();
  // A duration of zero skips the blend, and a scale of 1 switches slow motion off altogether.
  EXPECT_FALSE(timer.GetSlowMotion()) << "at once";
}

TEST_F(VaelGameTest, MouseBelongsToTheGameWhileSomebodyHoldsIt)
{
  GetGameModeManager()->SwitchMode(kGameMode_None);  // because the play mode captures the mouse, too
  EXPECT_EQ(GetMouseMode(), 1);
  {
    MouseHold video, menu;
    video.Set(true);
    menu.Set(true);
    menu.Set(false);
    // A hold that is already released must not count again, or it would take away the hold of the
    // video. That one ends with the scope.
    menu.Set(false);
    EXPECT_EQ(GetMouseMode(), 0);
  }
  EXPECT_EQ(GetMouseMode(), 1);
}

TEST_F(VaelGameTest, KnowsWhatTheSceneIsCalled)
{
  const struct
  {
    const char* given;
    const char* name;
    const char* folder;
    const char* baseName;
  } cases[] = {
      {"Museum/Nocturne", "Museum/Nocturne", "Museum", "Nocturne"},
      {"Museum\\Nocturne.xml", "Museum\\Nocturne", "Museum", "Nocturne"},
      {"room", "room", "", "room"},
  };
  for (const auto& test : cases)
  {
    GetGame().OnSceneStarting(test.given);
    EXPECT_EQ(GetGame().m_SceneName, test.name);
    EXPECT_EQ(GetGame().m_SceneFolder, test.folder);
    EXPECT_EQ(GetGame().m_SceneBaseName, test.baseName);
    EXPECT_EQ(SplitPathAtSeparator(GetGame().m_SceneName), test.baseName);
  }
}

// Death blocks the player's control. The next scene must start without the block.
TEST_F(VaelGameTest, EverySceneBeginsAnew)
{
  VaelGame& game = GetGame();
  // An optional, so that the test can choose the moment at which the block is released.
  std::optional<GameBlock> death(BlockKind::Input);
#ifndef VAEL_ASSERTIONS
  // Must be ignored: a count of -1 would swallow the next real push.
  game.PopBlock(BlockKind::Gui);  // without a push
  EXPECT_EQ(game.GetBlockCount(BlockKind::Gui), 0);
#endif
  game.UpdateMissionGoalPosition("exit", "yard", {1, 2, 3});
  game.BlendTimeScale(1.0f, 0.5f, 0.0f);
  game.m_StartStage = "yard";
  GetStageTable().GetStage("yard");
  ConditionManager::GetSceneConditionManager()->SetFlag("alarm");
  RunFrames();
  const int32_t frames = game.GetFrameCounter();

  game.OnSceneUnloaded();
  EXPECT_FALSE(game.IsBlocked(BlockKind::Input));
  const GameBlock ofNextScene(BlockKind::Input);
  // The old block was already cleared with its scene. Its late release must not remove the block
  // of the next scene, which would bring the count from 1 to 0.
  death.reset();
  EXPECT_TRUE(game.IsBlocked(BlockKind::Input));
  EXPECT_TRUE(game.GetMissionGoals().empty());
  EXPECT_FALSE(Vision::GetTimer()->GetSlowMotion());
  EXPECT_EQ(game.m_StartStage, "");
  EXPECT_TRUE(GetStageTable().GetStages().empty());
  EXPECT_FALSE(ConditionManager::GetSceneConditionManager()->IsFlagSet("alarm"));
  // The frame counter is the exception: it goes on across scenes.
  EXPECT_EQ(game.GetFrameCounter(), frames);
}

TEST_F(VaelGameTest, SwitchesEveryKindOfObject)
{
  VisLightSource_cl* light = GetGame().SpawnLight({0, 0, 100}, VisLightType::Spot, 300);
  VFogObject* fog = Add<VFogObject>();
  VisBaseEntity_cl* entity = Spawn("VisBaseEntity_cl");
  auto* mesh = Add<VisStaticMeshInstance_cl>();
  auto* effect = Add<VisParticleEffect_cl>();
  // An unusual mask, to show that switching on restores the object's own value and not a default.
  mesh->SetCollisionBitmask(6);
  auto* box = static_cast<TriggerBoxEntity_cl*>(Spawn("TriggerBoxEntity_cl"));
  auto* smartObject = Spawn("SmartObject");
  auto* cover = Add<VaelCover>();
  // Each state is set twice. A second switching off must not store the mask 0 as the one to
  // restore.
  for (const bool active : {false, false, true, true})
  {
    for (auto* object :
         std::vector<VisTypedEngineObject_cl*>{light, fog, entity, mesh, effect, box, smartObject, cover, nullptr})
      SetObjectActive(object, active);
    EXPECT_EQ(mesh->GetCollisionBitmask(), active ? 6u : 0u);
    EXPECT_EQ(effect->IsPaused(), !active);
    EXPECT_EQ(light->IsOn(), active);
    EXPECT_EQ(fog->IsActive(), active);
    EXPECT_EQ(entity->GetVisibleBitmask() != 0, active);
    EXPECT_EQ(box->IsWatching(), active);
    EXPECT_EQ(smartObject->GetThinkFunctionStatus(), active);
    EXPECT_EQ(cover->IsUsable(), active);
  }
}

TEST_F(VaelGameTest, RemembersConditionsInAnyLetterCase)
{
  ConditionFlags& flags = *ConditionManager::GetSceneConditionManager();
  flags.SetFlag("Alarm_Raised");
  // An empty name must not be stored, so the set contains one flag.
  flags.SetFlag("");
  EXPECT_TRUE(flags.IsFlagSet("ALARM_raised", false));
  EXPECT_EQ(ConditionManager::GetSceneConditionManager()->GetFlags().GetNames().size(), 1u);
  flags.ClearFlag("alarm_raised");
  EXPECT_FALSE(flags.IsFlagSet("Alarm_Raised"));

  // Without a target the flag goes to the scene, and with _global to the game's globals, where it
  // must not show up in the scene as well.
  ExecuteCommandLine("cm_set Bribed; cm_set Seen _global; cm_set Lost nowhere; cm_set");
  EXPECT_TRUE(flags.IsFlagSet("bribed"));
  EXPECT_TRUE(GetGameGlobals()->IsFlagSet("seen"));
  EXPECT_FALSE(flags.IsFlagSet("seen"));
}
