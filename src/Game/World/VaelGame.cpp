/*
 * Owns the subsystems of the running game and advances them once per frame in a fixed order. After
 * construction, Initialize loads the shared data and creates the HUD, which the blocks and mission
 * goals depend on. Update then drives timers, skipping, time scale, camera, events, AI and pending
 * saves. Blocks are counted per kind, and only the first push and the last pop of a kind have
 * effects. When a scene is unloaded, the state that belongs to it is reset, while the subsystems
 * live on for the next one.
 */
#include "Game/World/VaelGame.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIModule.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/CrashReport.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Effects/PostProcess/ToneMappingProfiling.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/Entities/Physics/CollisionDebug.h"
#include "Game/Entities/Physics/VaelPhysicBlocker.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/BloodDrop.h"
#include "Game/GUI/Hud/CheatMenu.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/Rendering/Streaming/StreamingProfiling.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/GameEventDispatcher.h"
#include "Game/World/JobList.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelComponent.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

// Set after the constructor has built the members and cleared before they are destroyed. Code that
// runs in those phases gets null from Get() and has to expect it, as
// VaelComponent::RegisterForTick does.
static VaelGame* g_Game = nullptr;

VaelGame* VaelGame::Get()
{
  return g_Game;
}

// Life

VaelGame::VaelGame()
    : m_ChallengeMode(GetGameGlobals()->m_IsChallenge),
      m_AsyncManager(std::make_unique<XaitAsyncManager>()),
      m_Components(std::make_unique<ComponentRegistry>()),
      m_Jobs(std::make_unique<JobList>()),
      m_Events(std::make_unique<GameEventDispatcher>()),
      m_DebugPrimitives(std::make_unique<DebugPrimitiveManager>()),
      m_InputMap(std::make_unique<VaelInputMap>()),
      m_CameraManager(std::make_unique<CameraManager>()),
      m_CoverFinder(new CoverFinder),
      m_SelectionManager(std::make_unique<SelectionManager>()),
      m_XPSystem(std::make_unique<XPSystem>()),
      m_Saves(std::make_unique<SaveGames>(*this))
{
  g_Game = this;
}

VaelGame::~VaelGame()
{
  g_Game = nullptr;
}

bool VaelGame::Initialize()
{
  RegisterGrannyProfiling();
  RegisterCutsceneProfiling();
  RegisterStreamingProfiling();
  RegisterToneMappingProfiling();
  m_IsPreloading = true;
  LoadAnimationSets();
  PreloadSharedAnimations();
  LoadMenuBackgroundTextures(false, *GetGameModeManager()->FindMainMenuMode());
  m_IsPreloading = false;
  m_XPSystem->LoadFromFile();
  m_CameraManager->Init();
  m_CoverFinder->Init();
  LoadWeaponSystem();  // comes before the AI, because the guards carry weapons
  AIModule::Init();
  m_SelectionManager->Init();  // comes after the AI, because it uses the AI's stimuli
  VideoMode::LoadSubtitles();
  BloodDrop::LoadTrace();
  // Pushing a Gui block and changing mission goals use these objects without a null check, so
  // neither may happen before this point.
  m_GUIIngame = std::make_unique<GUIIngame>();
  m_AwarenessRadar = std::make_unique<AwarenessRadar>();
  return true;
}

void VaelGame::Shutdown()
{
  VideoMode::UnloadSubtitles();
  FreeAnimationSets();
  GrannyFileCache::FreeAll();
  // Goes before the AI, in the reverse order of Initialize, because the selection manager uses the
  // AI's stimuli.
  m_SelectionManager->DeInit();
  AIModule::DeInit();
  GrannyFileCache::FreeUnused();
}

PlayGameMode* VaelGame::GetPlayGameMode() const
{
  return GetCurrentGameMode<PlayGameMode>();
}

// Frame

void VaelGame::Update()
{
  // Play time and jobs follow this timer, which SetTimeScale slows down. Skipping and the blend of
  // the time scale use the other one; a blend that ran on the slowed time would delay itself.
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  const float realSeconds = GetGameGlobals()->GetGameTimer().GetTimeDifference();
  SetDebugFrameNumber(static_cast<unsigned int>(++m_FrameCounter));
  m_PlayTime += seconds;
  // GetCheatMenu also returns null for a menu that exists but is closed, so this is where a closed
  // menu is destroyed.
  if (!GetCheatMenu())
    m_CheatMenu = nullptr;
  UpdateSkipRequest(realSeconds);
  UpdateTimeScale(realSeconds);
  m_ListenerHoldTime = std::max(0.0f, m_ListenerHoldTime - realSeconds);
  m_CinematicDialog.holdTime = std::max(0.0f, m_CinematicDialog.holdTime - realSeconds);
  GrannyFileCache::UpdatePendingJobs();
  m_Jobs->Step(seconds);  // fades characters, so it runs before the camera, which may hide them
  m_CameraManager->Update(Vision::GetTimer()->GetUnslowedTimeDifference());
  FollowFreeCamera();
  m_Events->Dispatch();
  m_SelectionManager->Update();
  UpdateCoverVisibility();
  VaelPhysicBlocker::DebugDrawAll();
  DrawCollisionDebug();
  if (modalCount == 0)  // a message box pauses the AI; behind the pause menu, this function isn't called at all
  {
    AIModule::Update();
    m_AsyncManager->Update();
  }
  // Comes last, so that a save contains the results of this frame's updates.
  m_Saves->UpdatePendingSaves();
}

static constexpr float kSkipHoldTime = 1.0f;  // seconds

// Updates the request to skip. A short press skips one step and lasts for a single frame. Holding the control skips the
// whole cutscene and lasts until the player has control again.
void VaelGame::UpdateSkipRequest(float seconds)
{
  if (m_SkipRequest == SkipRequest::Step || !IsBlocked(BlockKind::Input))
    m_SkipRequest = SkipRequest::None;

  const float heldBefore = m_SkipHeldTime;
  const bool isHeld = m_InputMap->GetTriggerState(kTrigger_FastForwardHeld) != 0.0f;
  m_SkipHeldTime = isHeld ? heldBefore + seconds : 0.0f;
  // Whole is requested only in the frame that crosses the limit, for example from 0.98 to 1.01
  // seconds. A release after 0.4 seconds gives Step. After a long hold, heldBefore is at or above
  // the limit, so the release doesn't count as a short press too.
  if (heldBefore < kSkipHoldTime && m_SkipHeldTime >= kSkipHoldTime)
    m_SkipRequest = SkipRequest::Whole;
  else if (heldBefore < kSkipHoldTime && m_InputMap->GetTriggerState(kTrigger_FastForwardReleased) != 0.0f)
    m_SkipRequest = SkipRequest::Step;

  if (m_IsSkipBlocked)
  {
    m_SkipRequest = SkipRequest::None;
    m_SkipHeldTime = kSkipHoldTime;  // a press that selects an answer must not skip the line after it
  }
}

void VaelGame::IgnoreHeldSkip()
{
  // Marks the current press as used up: at the limit, UpdateSkipRequest makes no request from it,
  // and only a release sets the time back to 0. If nothing is held, the time stays 0, so that a
  // press that begins in the next frame still counts.
  if (m_SkipHeldTime > 0.0f)
    m_SkipHeldTime = kSkipHoldTime;
}

// Speed of the world

static void SetTimeScale(float scale)
{
  Vision::GetTimer()->SetSlowMotionScale(scale);
  Vision::GetTimer()->SetSlowMotion(scale != 1.0f);
}

void VaelGame::BlendTimeScale(float start, float target, float seconds)
{
  // Replaces a blend that is still running. The scale itself first changes in the next
  // UpdateTimeScale.
  m_TimeScaleBlend = {start, target, seconds, 0.0f, true};
}

void VaelGame::UpdateTimeScale(float seconds)
{
  TimeScaleBlend& blend = m_TimeScaleBlend;
  if (!blend.isActive)
    return;
  blend.elapsed += seconds;
  blend.isActive = blend.elapsed < blend.duration;
  // Blending from 1 to 0.2 over 2 seconds, 0.5 seconds give a progress of 0.25 and a scale of 0.8.
  // A finished blend takes the target itself, so it can't overshoot in a long frame. This also
  // covers a duration of 0, for which the progress is meaningless.
  const float progress = blend.elapsed / blend.duration;
  SetTimeScale(blend.isActive ? blend.start + (blend.target - blend.start) * progress : blend.target);
}

// Blocks

void VaelGame::PushBlock(BlockKind kind)
{
  // Two cutscenes that both block the input need two pops; the first of these only lowers the
  // counter.
  if (++m_Blocks[static_cast<size_t>(kind)] == 1)
    OnFirstBlockPushed(kind);
}

void VaelGame::PopBlock(BlockKind kind)
{
  V_ASSERT(IsBlocked(kind));
  // Tested again, so that a surplus pop leaves the counter alone even if the assertion doesn't
  // stop the program.
  if (IsBlocked(kind) && --m_Blocks[static_cast<size_t>(kind)] == 0)
    OnLastBlockPopped(kind);
}

void VaelGame::OnFirstBlockPushed(BlockKind kind)
{
  if (kind == BlockKind::Input && m_Avatar)
    m_Avatar->StopMoving();
  if ((kind == BlockKind::Input || kind == BlockKind::CameraManager) && m_Avatar)
    m_Avatar->EndZoom();
  if (kind == BlockKind::CameraManager)
    m_CameraManager->StopHandheldManipulation();
  if (kind == BlockKind::Gui)
  {
    m_GUIIngame->SetVisible(false);
    m_AwarenessRadar->m_IsEnabled = false;
  }
  // GetPlayGameMode returns null while another mode is the current one.
  if (kind == BlockKind::Borders && GetPlayGameMode())
    GetPlayGameMode()->ShowLetterbox();
}

void VaelGame::OnLastBlockPopped(BlockKind kind)
{
  if (kind == BlockKind::CameraManager)
    m_CameraManager->TakeOver();
  if (kind == BlockKind::Gui && GetPlayGameMode())
  {
    m_GUIIngame->SetVisible(true);
    m_AwarenessRadar->m_IsEnabled = true;
  }
  if (kind == BlockKind::Borders)
    GetGameModeManager()->FindMode<PlayGameMode>()->HideLetterbox();  // in all modes, or the bars might stay forever
}

// Camera

void VaelGame::AttachPlayerCamera()
{
  if (!m_Avatar)
    return;
  m_CameraManager->TakeOver();
  m_Avatar->AttachCamera();
}

void VaelGame::DetachPlayerCamera()
{
  m_CameraManager->StopHandheldManipulation();
  m_CameraManager->SwitchMode(kCameraMode_None, nullptr, {});
}

// Cheat menu

void VaelGame::OpenCheatMenu()
{
  // Assigning the new menu directly wouldn't do, because make_unique constructs it before the
  // assignment destroys the old one.
  m_CheatMenu = nullptr;  // the old menu must restore its changes before the new one saves the current values
  m_CheatMenu = std::make_unique<CheatMenu>();
}

CheatMenu* VaelGame::GetCheatMenu() const
{
  return m_CheatMenu && m_CheatMenu->IsOpen() ? m_CheatMenu.get() : nullptr;
}

// Mission goals. The HUD marks the goals of the current zone.

static bool IsGoalInCurrentZone(const MissionGoal& goal)
{
  const ZoneResource* zone = ZoneSceneManager::Get() ? ZoneSceneManager::Get()->GetCurrentZone() : nullptr;
  // A goal without a zone name counts in every zone, and also while there is no current zone.
  return goal.zoneName.IsEmpty() || (zone && zone->GetZoneName().EqualsI(goal.zoneName));
}

void VaelGame::UpdateMissionGoalPosition(const VString& name, const VString& zoneName, const hkvVec3& position)
{
  // The name is the key, so a second call moves the goal instead of adding one. If it moves out of
  // the current zone, its old marker has to go.
  m_MissionGoals[name] = {zoneName, position};
  if (IsGoalInCurrentZone(m_MissionGoals[name]))
    m_GUIIngame->m_Marks.SetMissionMarker(name, position);
  else
    m_GUIIngame->m_Marks.RemoveMissionMarker(name);
}

void VaelGame::RemoveMissionGoal(const VString& name)
{
  m_GUIIngame->m_Marks.RemoveMissionMarker(name);
  m_MissionGoals.erase(name);
}

void VaelGame::RebuildMissionMarkers()
{
  // UpdateMissionGoalPosition compares a goal with the zone that is current at that moment. After
  // a change of zone, the markers fit again only once they are rebuilt here.
  m_GUIIngame->m_Marks.ClearMissionMarkers();
  for (const auto& [name, goal] : m_MissionGoals)
    if (IsGoalInCurrentZone(goal))
      m_GUIIngame->m_Marks.SetMissionMarker(name, goal.position);
}

// Scene

static bool IsChallengeScene(const VString& name)
{
  const CampaignLevel* level = GetVaelApp()->FindCampaignLevelForScene(name);
  return level && level->isChallenge;
}

void VaelGame::OnSceneStarting(const VString& name)
{
  const VString fileName = VPathHelper::GetFilename(name.AsChar());
  m_SceneBaseName = VPathHelper::GetFilenameNoExt(name.AsChar());
  // For "Maps/Town/Gate.ext", 18 characters with a file name of 8, the folder is the first 9,
  // "Maps/Town", and the scene name the first 14, "Maps/Town/Gate". A name without a folder would
  // give a length of -1, which becomes 0 and leaves the folder empty.
  m_SceneFolder = name.Mid(0, std::max(0, name.GetLength() - fileName.GetLength() - 1));
  m_SceneName = name.Mid(0, name.GetLength() - fileName.GetLength() + m_SceneBaseName.GetLength());
  SetCrashDumpComment("Loading", m_SceneName.AsChar());
  m_ChallengeMode = IsChallengeScene(m_SceneName);
}

VString SplitPathAtSeparator(const VString& sceneName)
{
  // Removes the first folder: "Maps/Town/Gate" becomes "Town/Gate". A backslash is looked for only
  // if there is no slash. With neither, the position -1 plus 1 is 0, and the name stays whole.
  const int slash = sceneName.Find("/");
  return sceneName.Mid((slash >= 0 ? slash : sceneName.Find("\\")) + 1);
}

void VaelGame::OnSceneUnloaded()
{
  DetachPlayerCamera();
  GetCameraManager().ClearShakes();
  m_CinematicDialog = {};
  // Resetting the counters below doesn't call OnLastBlockPopped, so the letterbox is hidden here,
  // however many blocks still hold it.
  if (IsBlocked(BlockKind::Borders))
    OnLastBlockPopped(BlockKind::Borders);
  m_Blocks = {};
  ++m_SceneNumber;  // the owners of blocks that have just been removed won't remove others
  m_SkipRequest = SkipRequest::None;
  m_IsSkipBlocked = false;
  m_TutorialFilter = nullptr;
  m_TimeScaleBlend = {};
  m_ListenerHoldTime = 0.0f;
  // Dropping the blend above only stops further changes; the timer would keep the last scale and
  // carry it into the next scene.
  SetTimeScale(1.0f);
  m_Saves->CancelPendingSaves();
  m_MissionGoals.clear();
  m_CheatMenu = nullptr;
  m_Jobs->DisposeAll();
  MovementInputBlockTime = 0.0f;
  m_StartStage = "";
  m_ChallengeMode = false;
  // This table and the shape info are shared objects that outlive the scene. Left filled, they
  // would answer the next scene's lookups with old entries.
  GetStageTable().Clear();
  GetShapeInfo().Clear();
  ConditionManager::DisposeSceneConditionManager();
}
