/*
 * Supplies the settings and drawing resources for showing two eyes on one screen. Initialize
 * translates the mode into a layout, and this layout then decides the size of each eye's picture
 * and the part of the screen it covers, while the mode itself selects the shader. Before
 * Initialize the layout is None, so there is no eye mesh. Subclasses may replace the view angles
 * and the eye distance after the base initialisation.
 */
#include "Game/Effects/Stereo/StereoDisplayMode.h"

#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/Stereo/StereoOutput.h"

#include <cmath>
#include <cstdlib>

// Reads a colour of the form "red/green/blue". Missing or invalid numbers are 0.
static hkvVec3 ReadFilterColor(const char* key)
{
  const std::vector<VString> pieces = SplitString(GetGameGlobals()->GetSettings().GetString(key), '/');
  hkvVec3 color;
  for (int i = 0; i < 3 && i < std::ssize(pieces); ++i)
    color[i] = std::strtof(pieces[static_cast<size_t>(i)].AsChar(), nullptr);
  // strtof also accepts "nan", which would spoil the colour filter, so such a colour is dropped as
  // a whole.
  return color.IsValid() ? color : hkvVec3();
}

float StereoDisplayMode::ReadHalfEyeSeparation(float automatic)
{
  constexpr const char* kKey = "Screen.Stereo3D.IPD";
  const Settings& settings = GetGameGlobals()->GetSettings();
  // The setting is the full distance: "6.4" gives 3.2. A negative value means automatic, like
  // "auto", whereas 0 is kept and puts both eyes in one place.
  const float half = settings.GetString(kKey) == "auto" ? -1.0f : settings.GetFloat(kKey) * 0.5f;
  return half >= 0.0f ? half : automatic;
}

StereoDisplayMode::EyeLayout StereoDisplayMode::GetEyeLayout(StereoMode mode)
{
  switch (mode)
  {
    case StereoMode::SideBySide:
    case StereoMode::HeadMounted:
      return EyeLayout::SideBySide;
    case StereoMode::TopBottom:
      return EyeLayout::TopBottom;
    case StereoMode::Interlaced:
    case StereoMode::Anaglyph:
    case StereoMode::AnaglyphColor:
      return EyeLayout::FullScreen;
    default:
      return EyeLayout::None;
  }
}

bool StereoDisplayMode::Initialize()
{
  constexpr float kHorizontalFov = 70.0f, kUsualHalfSeparation = 3.1f;
  if (!DisplayMode::Initialize())
    return false;
  m_EyeCount = 2;
  m_HorizontalFov = kHorizontalFov;
  m_VerticalFov = kHorizontalFov / m_AspectRatio;
  m_HalfEyeSeparation = ReadHalfEyeSeparation(kUsualHalfSeparation);
  m_FilterColors[0] = ReadFilterColor("Screen.Stereo3D.Anaglyph.ColorLeft");
  m_FilterColors[1] = ReadFilterColor("Screen.Stereo3D.Anaglyph.ColorRight");
  m_EyeLayout = GetEyeLayout(m_Mode);
  return true;
}

void StereoDisplayMode::GetEyeResolution(int& width, int& height) const
{
  DisplayMode::GetEyeResolution(width, height);
  if (m_EyeLayout == EyeLayout::SideBySide)
    width /= 2;
  else if (m_EyeLayout == EyeLayout::TopBottom)
    height /= 2;
}

hkvVec3 StereoDisplayMode::GetEyeOffset(int eye) const
{
  return {0.0f, eye == 0 ? m_HalfEyeSeparation : -m_HalfEyeSeparation, 0.0f};
}

VSmartPtr<IVRendererNode> StereoDisplayMode::CreateOutputNode(VisRenderContext_cl& screen, VTextureObject* left,
                                                              VTextureObject* right)
{
  return new StereoOutputRendererNode(screen, *this, left, right);
}

EffectPass StereoDisplayMode::CreateEyeTechnique(int eye) const
{
  if (m_Mode == StereoMode::SideBySide || m_Mode == StereoMode::TopBottom)
    return {kLibrary, "CopyTexture"};
  // Both eyes are drawn over the same full screen. The parity, 0 for the left eye and 1 for the
  // right one, is the only difference between their passes.
  if (m_Mode == StereoMode::Interlaced)
    return {kLibrary, "CopyTexture", VTechniqueConfig(FormatString("ROW_PARITY=%i", eye))};
  // Hd3d and None have no pass; HeadMounted gets its own from the override in HmdDisplayMode.
  if (m_Mode != StereoMode::Anaglyph && m_Mode != StereoMode::AnaglyphColor)
    return {};
  VTechniqueConfig config("LuminanceEqualization");
  if (m_Mode == StereoMode::Anaglyph)
    config.AddInclusionTag("Greyscale");
  const hkvVec3& color = m_FilterColors[eye == 0 ? 0 : 1];
  return {kLibrary, "CopyTextureAnaglyph", config,
          FormatString("ColorFilter=%.4f,%.4f,%.4f", color.x, color.y, color.z).AsChar()};
}

VSmartPtr<VisMeshBuffer_cl> StereoDisplayMode::CreateEyeMesh(int eye) const
{
  if (m_EyeLayout == EyeLayout::None)
    return nullptr;
  const hkvVec2 size(m_EyeLayout == EyeLayout::SideBySide ? 0.5f : 1.0f,
                     m_EyeLayout == EyeLayout::TopBottom ? 0.5f : 1.0f);
  // The right eye's part ends at (1, 1): side by side it starts at (0.5, 0), with top and bottom
  // at (0, 0.5), and with full screen at (0, 0) like the left eye's.
  const hkvVec2 corner = eye == 0 ? hkvVec2() : hkvVec2(1, 1) - size;
  return DeferrishlyRendererNode::GetOverlayBuffer(GetXResAssert(), GetYResAssert(), corner, corner + size);
}
