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

// The dialogs close while the game object, which some of them tell, still exists.
void VaelApp::ShutDownGui()
{
  VGUIManager::GlobalManager().DeInit();
  m_GuiContext = nullptr;
  ReleaseHeadsetPanel();
}

// A press is read only once, by the first dialog that wants it, so that one "back" does not close two pages.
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
  VSoundManager::GlobalManager().Update(0.0f);  // or the menu's last click would sound only after the loading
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

// The avatar or a cutscene releases the loading screen. Without an avatar, and in a benchmark, where no cutscene
// starts, nothing else would.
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
  const bool mayRender = VVideoDevice::HasWindow() && (!m_IsSceneLoaded || m_ShaderExamples);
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
