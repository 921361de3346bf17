#include "Game/App/VaelApp.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Media/Input.h"
#include "Game/App/Display.h"
#include "Game/App/IdlePicture.h"
#include "Game/Console/VaelInputMap.h"

VaelApp::VaelApp() : m_RunElement(VisProfiling_cl::AllocateElements(1))
{
  VisProfiling_cl::AddGroup("Application", {{"VaelApp::Run", m_RunElement}});
}

VaelApp::~VaelApp() = default;

VaelApp* GetVaelApp()
{
  return static_cast<VaelApp*>(Vision::GetApplication());
}

bool VaelApp::Initialize()
{
  if (!VVideoDevice::Initialize("Vael", GetVideoSettings()))
    return false;
  VisError_cl::SetReportDialogFunction([](const VString& text) { VVideoDevice::ShowErrorBox("Vael", text.AsChar()); });
  VInput::Initialize();
  m_IdlePicture = std::make_unique<IdlePicture>();
  // Camera of the main render context, texture streaming, default textures, shadow maps, interface.
  OnGraphicSettingsChanged(false, true);
  ApplyMouseMode(1);
  return true;
}

bool VaelApp::StartGame()
{
  // Game modes, without entering one.
  m_InputMap = std::make_unique<VaelInputMap>();
  // Game object; background pictures of the menus.
  // The introduction film, when the settings want it and no scene is asked for; then the title.
  return true;
}

void VaelApp::DeInitialize()
{
  UnloadScene();
  // What teleport effects share, game object, game modes, shadow maps.
  m_InputMap = nullptr;
  m_IdlePicture = nullptr;
}
