#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiSetup.h"
#include "Game/GUI/HeadsetPanel.h"
#include "Game/GUI/LoadingScreen.h"
#include "Game/GUI/Modes/BenchmarkMode.h"
#include "Game/Rendering/DisplayMode.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"

// Toolkit

void VaelApp::StartGui()
{
  InitializeGuiToolkit();
  SetGamma(GetGamma());
  m_GuiContext = new VGUIMainContext;
  m_GuiContext->Activate(true);
  UpdateGuiGeometry();
  ApplyMouseMode(1);
}

// Closes the dialogs while the game object still exists, because some of them refer to it.
void VaelApp::ShutDownGui()
{
  VGUIManager::GlobalManager().DeInit();
  m_GuiContext = nullptr;
  ReleaseHeadsetPanel();
}

// Updates the dialogs. Each press of a control is read only once, so that a single "back" doesn't close two pages.
void VaelApp::UpdateGui()
{
  GetInputMap()->SetReadOnce(true);
  VGUIManager::GlobalManager().Update(GetGameGlobals()->GetGameTimer().GetTimeDifference());
  GetInputMap()->SetReadOnce(false);
}

bool VaelApp::AllowsHardwareCursor() const
{
  const DisplayMode* mode = m_RenderSetup->GetDisplayMode();
  return !mode || mode->AllowsHardwareCursor();
}

// Loading screen

void VaelApp::OpenLoadingScreen(const VString& sceneName)
{
  m_LoadingScreen->Open(*m_GuiContext, FindCampaignLevelForScene(sceneName));
  m_HoldsLoadingScreen = true;
  GetGameGlobals()->ClearFlag("_StartLoadingScreenFade");
  VSoundManager::GlobalManager().Update(0.0f);  // otherwise the last click in the menu would be heard after the loading
  RenderLoadingScreen();
}

void VaelApp::CloseLoadingScreen()
{
  m_LoadingScreen->FadeOut();
  m_HoldsLoadingScreen = false;
}

bool VaelApp::IsLoadingScreenShowing() const
{
  return m_LoadingScreen->IsOpen() && GetLoadingScreenFade() > 0.0f;
}

float VaelApp::GetLoadingScreenFade() const
{
  return m_LoadingScreen->GetFadeValue();
}

// Closes the loading screen once the avatar or a cutscene has released it. Without an avatar, and in a benchmark, where
// no cutscene starts, it is released here.
void VaelApp::UpdateLoadingScreen()
{
  m_LoadingScreen->Advance(GetGameGlobals()->GetGameTimer().GetTimeDifference());
  if (!m_IsSceneLoaded)
    return;
  if (!m_Game->m_Avatar || GetCurrentGameMode<BenchmarkMode>())
    m_HoldsLoadingScreen = false;
  if (!m_HoldsLoadingScreen)
    CloseLoadingScreen();
}

void VaelApp::RenderLoadingScreen()
{
  const bool mayRender =
      VVideoDevice::HasWindow() && !VVideoDevice::IsMinimized() && (!m_IsSceneLoaded || m_ShaderExamples);
  if (!mayRender || !m_LoadingScreen->IsOpen() || !m_LoadingScreen->FollowRealTime())
    return;
  m_RenderSetup->UpdateProjection();
  VVideoDevice::BeginPicture();
  m_RenderSetup->DrawWithoutScene([] {
    VGUIManager::GlobalManager().Render();
    DrawHeadsetPanel();
  });
  VVideoDevice::Present();
}
