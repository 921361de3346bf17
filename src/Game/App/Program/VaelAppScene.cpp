#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/AvatarProgress.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/CommandLine.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/LoadingScreen.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <utility>

struct VaelApp::SceneRequest
{
  VString scene;
  VString level;
  VString video;
  int modeIndex;
  bool showsCredits;
  bool carriesProgress;
};

void VaelApp::RequestScene(const VString& name, int modeIndex)
{
  m_NextScene = name;
  m_NextVideo = "";
  m_NextModeIndex = modeIndex;
}

void VaelApp::RequestLevel(const VString& id, const VString& video, int modeIndex)
{
  m_NextLevel = id;
  m_NextVideo = video;
  m_NextModeIndex = modeIndex;
}

// Returns the requested scene change and clears all members, because the next caller may set only some of them.
VaelApp::SceneRequest VaelApp::TakeSceneRequest()
{
  SceneRequest request;
  request.scene = std::exchange(m_NextScene, VString());
  request.level = std::exchange(m_NextLevel, VString());
  request.video = std::exchange(m_NextVideo, VString());
  request.modeIndex = std::exchange(m_NextModeIndex, 0);
  request.showsCredits = std::exchange(m_ShowCreditsOnMainMenu, false);
  request.carriesProgress = std::exchange(m_CarryAvatarProgress, false);
  return request;
}

void VaelApp::PerformSceneChange()
{
  if (m_Game->GetSaves().PerformPendingLoad())
  {
    TakeSceneRequest();    // a scene change that was requested before loading a game is dropped
    CloseLoadingScreen();  // no cutscene will release it, because that cutscene ended before the game was saved
  }
  const bool hasHoles = m_IsSceneLoaded && m_SceneManager->m_HasHoles;
  const bool isRequested = !m_NextScene.IsEmpty() || !m_NextLevel.IsEmpty();
  if (!isRequested && !hasHoles)
    return;
  if (!isRequested)
    RequestScene(kNoScene, kGameMode_MainMenu);
  SceneRequest request = TakeSceneRequest();
  const std::optional<AvatarProgress> progress = request.carriesProgress ? GetAvatarProgress() : std::nullopt;
  const bool wantsTitle = request.level.IsEmpty() && request.scene == kNoScene && !hasHoles;
  UnloadScene();
  if (!request.level.IsEmpty())
    request.scene = BeginLevel(request.level);
  if (!request.video.IsEmpty())
  {
    PlaySkippableVideo(request.video);
    if (WantsToQuit())
      return;
  }
  if (request.scene != kNoScene && LoadScene(request.scene, kGameMode_None))
    ContinueProgress(progress, FindCampaignLevel(request.level));
  EnterRequestedMode(request);
  if (!m_IsSceneLoaded && !wantsTitle)
    m_Game->GetGUIIngame()->ShowMessageBox("ui_level_missing");
}

void VaelApp::EnterRequestedMode(const SceneRequest& request)
{
  if (m_IsSceneLoaded)
  {
    GameMode* mode = m_GameModes->GetMode(request.modeIndex);
    return m_GameModes->SwitchMode(mode ? mode : m_GameModes->GetMode(kGameMode_Play));
  }
  m_GameModes->SwitchMode(kGameMode_MainMenu);
  if (request.showsCredits)
    m_GameModes->FindMainMenuMode()->ShowCredits();
}

// Starts a new game in a level of the campaign, without earlier flags and skills. Returns the level's scene.
VString VaelApp::BeginLevel(const VString& id)
{
  const CampaignLevel* level = FindCampaignLevel(id);
  if (!level)
  {
    VisError_cl::Warning(
        "VaelApp::PerformSceneChange: \"campaign.xml\" is missing or has no level \"%s\"; back to the title",
        id.AsChar());
    return kNoScene;
  }
  GetGameGlobals()->ClearAllFlags();
  m_Game->SetPlayTime(0.0f);
  return level->map;
}

// Loading

bool VaelApp::LoadScene(const VString& name, int modeIndex)
{
  m_GameModes->SwitchMode(kGameMode_None);  // the dialogs of a menu would hide the loading screen
  VGUIManager::GlobalManager().FreeLargeTextures();
  OpenLoadingScreen(name);
  OnLoadSceneStatus(kLoadSceneStatus_Begin, 0.0f, name.AsChar());
  Vision::Callbacks.OnWorldInit.TriggerCallbacks();
  m_SceneManager = std::make_unique<ZoneSceneManager>();
  Vision::SetSceneManager(m_SceneManager.get());
  m_RenderSetup->CreateRendererNodesInferred();  // new nodes are necessary to apply all settings
  m_Game->OnSceneStarting(name);
  const VString fileName = m_Game->m_SceneName + ".xml";
  const bool isLoaded =
      Vision::File.Exists(fileName.AsChar()) && m_SceneManager->LoadScene(fileName) && !m_SceneManager->m_HasHoles;
  OnLoadSceneStatus(kLoadSceneStatus_End, 1.0f, name.AsChar());
  if (isLoaded)
  {
    BeginScene();
    m_GameModes->SwitchMode(m_GameModes->GetMode(modeIndex));
    return true;
  }
  VisError_cl::Warning("VaelApp::LoadScene: the scene \"%s\" can't be loaded; back to the title", name.AsChar());
  EndWorld();
  m_Game->OnSceneUnloaded();
  m_GameModes->SwitchMode(kGameMode_MainMenu);
  CloseLoadingScreen();
  return false;
}

static void ResetLevelStatistics(GameGlobals& globals)
{
  constexpr int kHardest = 2;
  globals.m_SavesThisLevel = 0;
  globals.m_LevelTime = 0.0f;
  globals.m_LevelResult = kHardest;
  globals.RecordLowestDifficulty();
}

// Runs the designers' commands for this scene, then the user's commands for all scenes.
static void ExecuteSceneCommands(const VString& sceneFolder)
{
  const VString designers = VPathHelper::CombineDirAndFile(sceneFolder, "default-scene.cfg");
  const VString users = VPathHelper::CombineDirAndFile(GetUserFolder(), "autoexec-scene.cfg");
  if (Vision::File.Exists(designers.AsChar()))
    ExecuteCommandFile(designers);
  if (VOpenFileByPath(users.AsChar()))
    ExecuteCommandFile(users);
}

void VaelApp::BeginScene()
{
  m_IsSceneLoaded = true;
  m_IsCameraCut = true;
  // Only campaign levels contain the objects that the examples stand for.
  m_NeedsShaderExamples = FindCampaignLevelForScene(m_Game->m_SceneName) != nullptr;
  VSceneLoader::s_sLastLoadedScene = m_Game->m_SceneName;
  Vision::Callbacks.OnSceneLoaded.TriggerCallbacks();
  m_Game->GetSelectionManager().LoadTargetMarkers();
  m_Game->GetGUIIngame()->Reset();
  m_Game->GetAwarenessRadar()->Reset();
  MessageBoxDialog::CloseCurrent();
  ResetLevelStatistics(*GetGameGlobals());
  Vision::GetTimer()->Restart();  // the loading time must not count as a frame
  GetGameGlobals()->GetGameTimer().Restart();
  m_Game->GetGUIIngame()->SetVisible(true);
  m_Game->AttachPlayerCamera();
  VSoundManager::GlobalManager().SetMusic("vael/music/default");  // plays until a script chooses other music
  ExecuteSceneCommands(m_Game->m_SceneFolder);
}

bool VaelApp::MayStartJobs() const
{
  return HasWorld() && !IsLoadingScreenShowing();
}

// Unloading

void VaelApp::UnloadScene()
{
  if (!m_IsSceneLoaded)
    return;
  m_OnSceneUnload.TriggerCallbacks();
  m_SceneManager->StopCutscenes();
  m_Game->GetSelectionManager().ReleaseTargetMarkers();
  VSoundManager::GlobalManager().StopAll();
  m_Game->GetGUIIngame()->Reset();
  m_Game->GetAwarenessRadar()->Reset();
  CloseFreeCamera();
  EndWorld();
  VSoundManager::GlobalManager().StopAll();  // a second time, because deleted objects may have started sounds
  m_Physics->ClearCookedMeshCache();
  GrannyFileCache::FreeUnused();
  VGUIManager::GlobalManager().FreeLargeTextures();
  m_Game->OnSceneUnloaded();
  m_IsSceneLoaded = false;
}

void VaelApp::EndWorld()
{
  // Must be called before any zone is unloaded: zones wait for their navigation jobs, and this callback clears the job
  // queues.
  Vision::Callbacks.OnBeforeWorldDeInit.TriggerCallbacks();
  m_SceneManager->UnloadScene();
  Vision::SetSceneManager(nullptr);  // nobody may use a scene manager that is partly deleted
  m_SceneManager = nullptr;
  Vision::Callbacks.OnWorldDeInit.TriggerCallbacks();
}

// Pauses texture streaming while a scene loads, so that loading can use the disc alone. Afterwards, loads all textures
// before the first picture.
void VaelApp::OnLoadSceneStatus(int status, float /*progress*/, const char* /*text*/)
{
  if (status == kLoadSceneStatus_Progress)
    RenderLoadingScreen();
  TextureStreamingManager* textures = TextureStreamingManager::Get();
  if (!textures)
    return;
  if (status == kLoadSceneStatus_Begin && m_LoadDepth++ == 0)
    textures->GetDiscReader().Pause();
  if (status == kLoadSceneStatus_End && --m_LoadDepth == 0)
    SettleTextures([this] { OnLoadSceneStatus(kLoadSceneStatus_Progress, 1.0f, ""); });
}
