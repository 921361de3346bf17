#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/BoneProxy.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/MemoryOverlay.h"
#include "Game/App/Program/ShaderExamples.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/LoadingScreen.h"
#include "Game/GUI/Modes/ChallengeModes.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/Rendering/DisplayMode.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/VaelComponent.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <utility>

// Vertical sync doesn't slow a minimised window down.
static void SaveWorkWhileMinimized()
{
  constexpr int kFrameTime = 200;  // milliseconds
  if (VVideoDevice::IsMinimized() && VVideoDevice::IsDrawing())
    VSleep(kFrameTime);
}

// Runs one frame. A frame may be nested in another one, for instance while the game waits for a video. Nested frames
// must not delete anything that the outer frame uses, so only the outermost frame ends the game of a dead avatar,
// streams zones and changes the scene.
bool VaelApp::Run()
{
  const bool isNested = m_FrameDepth++ > 0;
  ++m_FrameNumber;
  const bool wasCameraCut = m_IsCameraCut;
  VisProfiling_cl::StartElementProfiling(m_RunElement);

  VInput::Update();
  FollowScreenSize();
  GetInputMap()->Update();
  DoProcessInputStep();
  if (!isNested && !WantsToQuit())
    EndGameOfDeadAvatar();
  if (IsWorldRunning())
    RunRenderThink();
  OnUpdateScene();
  m_RenderSetup->UpdateProjection();
  if (PlayGameMode* play = m_Game->GetPlayGameMode())
    play->ParallelRenderThink();
  m_RenderSetup->SetFieldOfView(m_FieldOfView.x, m_FieldOfView.y);
  Render();
  m_ShaderExamples = nullptr;
  if (TextureStreamingManager* textures = TextureStreamingManager::Get())
    textures->Update();
  m_Game->UpdateSound();
  UpdateGui();
  HoldPictureAtCut();
  if (!IsPictureHeld())
    VVideoDevice::Present();
  SaveWorkWhileMinimized();
  UpdateTimers();
  UpdateLoadingScreen();
  m_IsCameraCut = m_IsCameraCut && !wasCameraCut;

  VisProfiling_cl::StopElementProfiling(m_RunElement);
  MeasureFrame();
  QuitAtFrameLimit();
  --m_FrameDepth;
  if (!isNested)
    PerformSceneChange();
  return !WantsToQuit();
}

// Replaces any menu that the player has opened after the avatar's death.
void VaelApp::EndGameOfDeadAvatar()
{
  const Avatar* avatar = m_Game->m_Avatar;
  if (avatar && !avatar->IsAlive() && !GetCurrentGameMode<ChallengeExtroMode>())
    m_GameModes->SwitchMode(kGameMode_GameOver);
}

bool VaelApp::RunNestedFrame()
{
  ++m_FrameDepth;
  const bool goesOn = Run();
  --m_FrameDepth;
  return goesOn;
}

bool VaelApp::IsWorldRunning() const
{
  const GameMode* mode = m_GameModes->GetCurrentMode();
  return HasWorld() && mode && mode->RunsWorld();
}

void VaelApp::DoProcessInputStep()
{
  GameMode* mode = m_GameModes->GetCurrentMode();
  if (mode && m_Game->modalCount == 0)
    mode->ProcessInput();
  RequestShutdownOnAltF4();
  if (GetInputMap()->GetTriggerState(kTrigger_Screenshot) != 0.0f)
    TakeNextScreenShot();
}

void VaelApp::RunRenderThink()
{
  VaelBaseEntity::RunParallelRenderThink();
  m_Game->GetComponents().RunParallelRenderThink();
}

static void UpdateParticles()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  VisParticleGroupManager_cl::Update(seconds);
  VWallmarkManager::GlobalManager().Update(seconds);
}

void VaelApp::OnUpdateScene()
{
  Vision::Callbacks.OnUpdateSceneBegin.TriggerCallbacks();
  Vision::Callbacks.OnNewFrame.TriggerCallbacks();
  Vision::Callbacks.OnPerFrameUpdate.TriggerCallbacks();
  if (GameMode* mode = m_GameModes->GetCurrentMode())
    mode->PreThink();
  if (IsWorldRunning())
    UpdateWorld();
  else
    m_GameModes->Update();
  if (m_FrameDepth == 1)  // a nested frame must not delete what the outer frame uses
  {
    VisElementManager_cl::EndFrame();
    if (m_SceneManager)
      m_SceneManager->UpdateStreaming();
  }
  if (std::exchange(m_NeedsShaderExamples, false) && VVideoDevice::IsDrawing())
    m_ShaderExamples = std::make_unique<ShaderExamples>();
  m_RenderSetup->RecomputeVisibility();
  if (IsWorldRunning())
    UpdateParticles();
  Vision::Callbacks.OnUpdateSceneFinished.TriggerCallbacks();
  m_Game->GetAsyncManager().WaitForTasks();
}

// Advances the world. Only called in game modes whose RunsWorld is true.
void VaelApp::UpdateWorld()
{
  ComponentRegistry& components = m_Game->GetComponents();
  components.RunPreThink();
  VisElementManager_cl::RunPreThink();
  m_Physics->Step(Vision::GetTimer()->GetTimeDifference());
  VisElementManager_cl::RunThink();
  components.RunThink();
  m_GameModes->Update();
  components.RunThinkFromCallback();
  VSkeletalBoneProxyObject::UpdateAll();
}

// Draws the scene. The player's head may turn while shadows and cube maps are drawn, so its orientation is read again
// before the eyes are drawn.
void VaelApp::RenderNode()
{
  const DisplayMode* mode = m_RenderSetup->GetDisplayMode();
  const bool followsHead = mode && mode->UsesHeadCamera();
  if (followsHead)
    m_RenderSetup->RefreshHeadOrientation();
  VisRenderer_cl::RenderContextsOfNoNode();
  if (followsHead)
    m_RenderSetup->RefreshHeadOrientation();
  m_Game->GetAwarenessRadar()->Render();  // must be called before the nodes draw screen masks and dialogs
  VisRenderer_cl::RenderNodes();
}

// Draws the first picture of a scene. The driver completes its shaders now, which takes several seconds at the very
// first start. Meanwhile, the loading screen is updated.
void VaelApp::RenderFirstPicture()
{
  VisRenderer_cl::s_BetweenContexts = [this] { RenderLoadingScreen(); };
  RenderNode();
  VisRenderer_cl::s_BetweenContexts = nullptr;
}

void VaelApp::RenderWithoutScene()
{
  m_RenderSetup->DrawWithoutScene([] {
    VisRenderLoopHelper_cl::RenderScreenMasks();
    VisionRenderLoop_cl::TriggerRenderHook(kHook_Gui);
  });
}

void VaelApp::Render()
{
  VVideoDevice::BeginFrame();
  DrawMemoryOverlay();
  GetDebugPrimitives().Draw();
  if (m_ShaderExamples)
    RenderFirstPicture();
  else if (m_IsSceneLoaded)
    RenderNode();
  else if (VVideoDevice::IsDrawing())
    RenderWithoutScene();
  VDebugDraw::Draw();  // draws the shapes that no renderer node has drawn
  VisMessage_cl::Draw();
  if (IVConsoleManager* console = Vision::GetConsoleManager())
  {
    console->Update();
    console->Draw();
  }
}

// When the camera jumps to another view, people, their poses and the lights follow within a frame. Until then, the last
// picture of the old view stays on the screen.
void VaelApp::HoldPictureAtCut()
{
  constexpr int kIncompletePictures = 2;
  m_HeldPictures = std::max(m_HeldPictures - 1, 0);
  const VisContextCamera_cl* camera = GetMainCamera();
  const int cut = camera ? camera->GetLastTeleportedFrame() : m_LastCut;
  if (std::exchange(m_LastCut, cut) != cut)
    m_HeldPictures = kIncompletePictures;
}

void VaelApp::UpdateTimers()
{
  Vision::GetTimer()->Update();
  GetGameGlobals()->GetGameTimer().Update();
  VManagedResource::g_fGlobalTime = GetGameGlobals()->GetGameTimer().GetTime();
  if (m_Game->GetPlayGameMode() && !IsLoadingScreenShowing())
    GetGameGlobals()->m_LevelTime += GetGameGlobals()->GetGameTimer().GetTimeDifference();
}

void VaelApp::MeasureFrame()
{
  VisProfiling_cl::EndFrame();
  const double now = VGetClock();
  const float milliseconds = static_cast<float>((now - m_LastFrameEnd) * 1000.0);
  const bool isFirstMeasurement = m_AverageFrameTime == 0.0f;
  if (m_LastFrameEnd > 0.0)
    m_AverageFrameTime += (milliseconds - m_AverageFrameTime) * (isFirstMeasurement ? 1.0f : 0.05f);
  m_LastFrameEnd = now;
}

// Ends the program after the number of frames in the settings. Build machines use this to check the last picture.
void VaelApp::QuitAtFrameLimit()
{
  const int limit = GetGameGlobals()->GetSettings().GetInt("Debug.QuitAfterFrames");
  if (limit <= 0 || m_FrameNumber != static_cast<uint32_t>(limit))
    return;
  TakeScreenShot("last.bmp");
  Quit();
}
