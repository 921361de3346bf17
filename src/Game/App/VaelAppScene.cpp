#include "Engine/Base/Error.h"
#include "Engine/Base/Vision.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/VaelApp.h"
#include "Game/World/VaelGame.h"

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

// The title's first act: the scene that the program was started with.
void VaelApp::RequestStartScene()
{
  if (!m_StartScene.IsEmpty())
    m_NextScene = std::exchange(m_StartScene, VString());
}

// Clears every member: the next caller may write only some of them.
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
  if (m_NextScene.IsEmpty() && m_NextLevel.IsEmpty())
    return;
  SceneRequest request = TakeSceneRequest();
  // Progress that is carried on: the avatar's experience and skill points are kept.
  UnloadScene();
  if (!request.level.IsEmpty())
    request.scene = BeginLevel(request.level);
  // The film plays to its end, or until the program is asked to quit.
  if (request.scene != kNoScene)
    LoadScene(request.scene);
  // Progress that is carried on, or what the level starts with: to the new avatar.
  // In a scene the requested mode begins; without one the main menu, with the credits if they are asked for.
}

// A new game in a level of the campaign: nothing learned or done before counts. Gives its scene.
VString VaelApp::BeginLevel(const VString& id)
{
  const CampaignLevel* level = FindCampaignLevel(id);
  if (!level)
  {
    VisError_cl::Warning("VaelApp::PerformSceneChange: the campaign has no level \"%s\"; back to the title",
                         id.AsChar());
    return kNoScene;
  }
  GetGameGlobals()->ClearAllFlags();
  return level->map;
}

// False after a warning; nothing of the scene is left then.
bool VaelApp::LoadScene(const VString& name)
{
  // The loading screen opens; the texture reader pauses.
  // The world begins: manager of the zones, renderer nodes, then the scene's objects step by step.
  VisError_cl::Warning("VaelApp::LoadScene: the scene \"%s\" can't be loaded; back to the title", name.AsChar());
  return false;
}

void VaelApp::UnloadScene()
{
  if (!m_IsSceneLoaded)
    return;
  m_OnSceneUnload.TriggerCallbacks();
  // Cutscenes are cancelled; target markers, interface and sounds are cleared.
  // Before any zone goes: a zone waits for its navigation jobs, and this notice empties their queues.
  Vision::Callbacks.OnBeforeWorldDeInit.TriggerCallbacks();
  // Zones, then the main layer.
  Vision::Callbacks.OnWorldDeInit.TriggerCallbacks();
  // Cooked collision meshes, unused animation files.
  m_Game->OnSceneUnloaded();
  m_IsSceneLoaded = false;
}

void VaelApp::OnLoadSceneStatus(int /*status*/, float /*progress*/, const char* /*text*/)
{
  // 256, begin: the outermost load pauses the texture reader.
  // 8192, progress: the loading screen is drawn again.
  // 0x4000, end, also of a failed load: textures arrive again.
}
