/*
 * Sets the application up in two stages and takes it down in one. Initialize opens the window and
 * starts input, sound, rendering and texture streaming; StartGame builds physics, GUI, game modes
 * and the game object on top of that, then shows the intro or the title. DeInitialize ends both
 * stages, beginning with the current game mode.
 */
#include "Game/App/Program/VaelApp.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Gui/Context.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/ShaderExamples.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/LoadingScreen.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/Rendering/InferredRenderLoops.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

VaelApp::VaelApp()
    : m_RenderSetup(std::make_unique<RenderSetup>()),
      m_LoadingScreen(std::make_unique<LoadingScreen>()),
      m_RunElement(VisProfiling_cl::AllocateElements(1))
{
  VisProfiling_cl::AddGroup("Application", {{"VaelApp::Run", m_RunElement}});
}

// Defined here because the header only declares the types held by the unique pointers, and
// destroying them needs the complete types.
VaelApp::~VaelApp() = default;

VaelApp* GetVaelApp()
{
  // The cast isn't checked, so the registered application must be a VaelApp. Null stays null.
  return static_cast<VaelApp*>(Vision::GetApplication());
}

// Starts the sound system. Tests and driven runs use no sound device, because they don't run in real time.
static void StartSound()
{
  VSoundManager& sound = VSoundManager::GlobalManager();
  const bool isSilent = VVideoDevice::IsUnattended() || Vision::GetThreadManager()->IsLockstep();
  sound.Initialize(isSilent ? VSoundOutput::Loopback : VSoundOutput::Device);
  sound.LoadProject("fmod\\vael.fev");
}

bool VaelApp::Initialize()
{
  // Comes first because the rest builds on it: StartSound asks the video device whether the run is
  // unattended, and the render setup needs the main context's camera.
  if (!VVideoDevice::Initialize("Vael", GetVideoSettings()))
    return false;
  ApplyFirstStartSettings();
  VisError_cl::SetReportDialogFunction([](const VString& text) { VVideoDevice::ShowErrorBox("Vael", text.AsChar()); });
  VInput::Initialize();
  StartSound();
  m_RenderSetup->Activate(VisRenderContext_cl::GetMainContext()->GetCamera());
  StartTextureStreaming();
  LoadDefaultRenderTextures();
  ShadowMapManager::Get().Initialize();
  OnGraphicSettingsChanged(false, true);
  return true;
}

void VaelApp::StartTextureStreaming()
{
  const GameConstants::TextureManager& constants = GetGameGlobals()->GetConstants().textureManager;
  m_TextureStreaming = std::make_unique<TextureStreamingManager>(
      constants.TexturePanicUnloadStart, constants.TexturePanicUnloadEnd, constants.TexturePanicModeEnabled == 1.0f,
      constants.TexturePanicResetAllPanicTextures);
}

bool VaelApp::StartGame()
{
  m_Physics = std::make_unique<vPhysXModule>();
  GetEnginePlugin_VXaitMapEnginePlugin()->Initialize();
  StartGui();
  m_GameModes = std::make_unique<GameModeManager>();
  m_Game = std::make_unique<VaelGame>();
  if (!m_Game->Initialize())
    return false;
  LoadMenuBackgroundTextures(true, *m_GameModes->FindMainMenuMode());
  ShowIntroAndTitle();
  return true;
}

void VaelApp::ShowIntroAndTitle()
{
  if (GetGameGlobals()->GetSettings().GetBool("Video.ShowIntro") && m_StartScene.IsEmpty())
  {
    m_GameModes->FindVideoMode()->m_PromptsBeforeBack = false;
    PlaySkippableVideo("intro");
  }
  // Also leaves the video mode, which is still active after the intro.
  m_GameModes->SwitchMode(kGameMode_PreTitle);
}

void VaelApp::PlaySkippableVideo(const VString& name)
{
  VideoMode& mode = *m_GameModes->FindVideoMode();
  m_GameModes->SwitchMode(&mode);
  mode.m_IsSkippable = true;
  mode.QueueVideo(name);
  mode.PlayQueue();
}

void VaelApp::DeInitialize()
{
  if (m_GameModes)  // lets the last mode end while GUI, sound and game object still exist
    m_GameModes->SwitchMode(kGameMode_Quit);
  UnloadScene();
  TeleportEffect::ReleaseSharedResources();
  ShutDownGui();
  // Null if StartGame hasn't got as far as creating the game, just as m_GameModes may be above.
  if (m_Game)
    m_Game->Shutdown();
  // The game goes before the game modes, then the Xait plugin and physics: the reverse of their
  // creation in StartGame.
  m_Game = nullptr;
  m_GameModes = nullptr;
  VSoundManager::GlobalManager().DeInitialize();
  GetEnginePlugin_VXaitMapEnginePlugin()->DeInitialize();
  m_Physics = nullptr;
  ShadowMapManager::Get().DeInitialize();
  m_RenderSetup->Deactivate();
  m_TextureStreaming = nullptr;
}
