#include "Engine/Base/Error.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/RenderState.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/HeadsetPanel.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"

#include <utility>

std::vector<InferredRenderingSystem*> VaelApp::GetRendererNodes() const
{
  return m_RenderSetup->GetRendererNodes();
}

// Returns the size of the main node's picture, which in stereo may be smaller than the window.
static std::pair<int, int> GetPictureSize(const RenderSetup& setup)
{
  std::pair size(VVideoDevice::GetWidth(), VVideoDevice::GetHeight());
  if (const InferredRenderingSystem* node = setup.GetMainRendererNode())
    node->GetReferenceContext()->GetSize(size.first, size.second);
  return size;
}

int VaelApp::GetScreenWidth() const
{
  return GetPictureSize(*m_RenderSetup).first;
}

int VaelApp::GetScreenHeight() const
{
  return GetPictureSize(*m_RenderSetup).second;
}

std::vector<ListedDisplayMode> VaelApp::ListDisplayModes()
{
  return ::ListDisplayModes(VVideoDevice::GetAdapterModes());
}

// Graphics settings

static void ReportVideoError(const char* moment)
{
  if (VVideoDevice::GetLastError().IsEmpty())
    return;
  VisError_cl::SystemMessage("%s - LastError: %s", moment, VVideoDevice::GetLastError().AsChar());
  VVideoDevice::ClearLastError();
}

// Changes the video mode. If the screen refuses it, the old mode is written back to the settings, because otherwise
// every later start would request the bad mode again.
static void ChangeVideoMode()
{
  const int mouseMode = GetMouseMode();
  ApplyMouseMode(0);
  const VVideoConfig wanted = GetVideoSettings();
  if (!VVideoDevice::SetMode(wanted))
  {
    const VVideoConfig& kept = VVideoDevice::GetConfig();
    VisError_cl::Warning("The screen can't show %ix%i, so it stays at %ix%i.", wanted.width, wanted.height, kept.width,
                         kept.height);
    StoreVideoSettings(kept);
  }
  ApplyMouseMode(mouseMode);
}

// Creates the renderer for the display mode of the settings or, if that is impossible, for the standard mode.
void VaelApp::CreateRenderer()
{
  for (const int number : {GetStereoModeSetting(), 0})
  {
    m_RenderSetup->m_DisplayModeNumber = number;
    if (m_RenderSetup->CreateDisplayMode())
      return m_RenderSetup->CreateRendererNodesInferred();
    VisError_cl::Warning("VaelApp::OnGraphicSettingsChanged: the screen can't show display mode %i", number);
  }
}

static void ApplyTextureFilter()
{
  const Settings& settings = GetGameGlobals()->GetSettings();
  const VString& name = settings.GetString("Graphics.TextureFilter");
  const VTextureFilter filter = name.EqualsI("bilinear")      ? VTextureFilter::Bilinear
                                : name.EqualsI("anisotropic") ? VTextureFilter::Anisotropic
                                                              : VTextureFilter::Trilinear;
  VisRenderStates_cl::SetDefaultFilter(filter, settings.GetInt("Graphics.MaxAnisotropy"));
}

void VaelApp::OnGraphicSettingsChanged(bool reinitializeDevice, bool reinitializeRendering)
{
  ReportVideoError("Before OnGraphicSettingsChanged");
  if (reinitializeDevice)
  {
    ChangeVideoMode();
    ReportVideoError("After deviceMode");
  }
  const bool changesPicture = reinitializeDevice || reinitializeRendering;
  if (changesPicture)
  {
    CreateRenderer();
    SetBrightness(GetGameGlobals()->GetSettings().GetFloat("Graphics.Brightness"));
    ReportVideoError("After renderMode");
  }
  m_IsCameraCut = true;  // makes the next frame draw all shadow maps, instead of one after the other
  ApplyTextureFilter();
  ApplyMipLevelSetting();
  ShadowMapManager::Get().ApplySettings();
  if (changesPicture)
    UpdateGuiGeometry();
}

void VaelApp::UpdateGuiGeometry()
{
  m_GuiScreenSize = {VVideoDevice::GetWidth(), VVideoDevice::GetHeight()};
  ApplyGUISpace();
  UpdateHeadsetPanel();
  m_OnGuiChanged.TriggerCallbacks();
}

// Adapts the GUI after the player has resized the window.
void VaelApp::FollowScreenSize()
{
  if (m_GuiScreenSize != std::pair(VVideoDevice::GetWidth(), VVideoDevice::GetHeight()))
    UpdateGuiGeometry();
}

void VaelApp::SetPlayGuiFlag(bool isPlayScreen)
{
  if (std::exchange(m_PlayGuiFlag, isPlayScreen) != int{isPlayScreen})
    UpdateGuiGeometry();
}

// Brightness

void VaelApp::SetBrightness(float brightness)
{
  Settings& settings = GetGameGlobals()->GetSettings();
  if (brightness != settings.GetFloat("Graphics.Brightness"))
    settings.SetFloat("Graphics.Brightness", brightness);
  for (VaelToneMapping* toneMapper : GetToneMappers())
  {
    toneMapper->m_Brightness = GetToneMappingBrightness(brightness);
    toneMapper->SetupTechniques();
  }
}

static constexpr float kNeutralGamma = 2.2f;

void VaelApp::SetGamma(float gamma)
{
  if (gamma != GetGamma())
    GetGameGlobals()->GetSettings().SetFloat("Graphics.Gamma", gamma / kNeutralGamma);
  for (VaelToneMapping* toneMapper : GetToneMappers())
  {
    toneMapper->m_GammaEncode = 1.0f / GetGamma();
    toneMapper->SetupTechniques();
  }
  for (const InferredRenderingSystem* node : GetRendererNodes())
    if (auto* bloom = node->FindComponent<Bloom>())
    {
      bloom->m_GammaMod = 1.0f / GetGamma();
      if (bloom->IsInitialized())
        bloom->SyncToneMapping();
    }
  GuiShaderPass::SetGammaOfAll(GetGamma() / kNeutralGamma);
  VGUIManager::GlobalManager().SetGamma(GetGamma() / kNeutralGamma);
}

// Returns the neutral value if the setting is not a usable number, because callers divide by the result.
float VaelApp::GetGamma() const
{
  const float gamma = GetGameGlobals()->GetSettings().GetFloat("Graphics.Gamma") * kNeutralGamma;
  return gamma >= 0.1f && gamma <= 10.0f ? gamma : kNeutralGamma;
}
