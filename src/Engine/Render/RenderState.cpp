#include "Engine/Render/RenderState.h"

#include "Engine/Render/Device/Graphics.h"

#include <algorithm>
#include <array>

namespace
{
struct
{
  std::optional<VDepthStencilState> depthStencil;
  std::optional<VPixelRectangle> scissor;
  float depthBias = 0.0f;
  bool writesSrgb = false;
  VTextureFilter filter = VTextureFilter::Trilinear;
  int anisotropy = 1;
} g_States;

using BlendStates = std::array<VBlendState, QxRenderLoopHelper::kTransparencyTypes>;

struct BlendRow
{
  int transparency;
  VBlendFactor source;
  VBlendFactor target;
  bool hidesTarget;  // the source's alpha hides the target
  bool scalesTarget;
};
using enum VBlendFactor;
constexpr BlendRow kBlendRows[] = {
    {1, TargetColor, Zero, false, true},
    {2, SourceAlpha, InverseSourceAlpha, true, false},
    {3, SourceAlpha, One, false, false},
    {5, TargetColor, One, false, true},
    {6, One, One, false, false},
    {8, TargetColor, SourceColor, false, true},
    {9, Zero, InverseSourceColor, false, true},
    {10, One, InverseSourceAlpha, true, false},
    {11, SourceAlpha, InverseSourceAlpha, true, false},
    {12, SourceAlpha, InverseSourceAlpha, true, false},
    {15, SourceAlpha, InverseSourceAlpha, true, false},
};
constexpr size_t kNoColorWrite = 7;

constexpr BlendStates MakeOriginalStates()
{
  BlendStates states;
  for (const BlendRow& row : kBlendRows)
    states[static_cast<size_t>(row.transparency)] = {true, row.source, row.target, row.source, row.target};
  states[kNoColorWrite].writtenTargets = 0;
  return states;
}

// Blend states for a separate picture, which is composed with the scene later. Target 0 collects the added light; its
// alpha is the share of the scene that remains visible. Target 1 is the factor that multiplies the scene. Opaque pixels
// hide the scene.
constexpr BlendStates MakeOffscreenStates()
{
  BlendStates states;
  states.fill({true, One, Zero, Zero, Zero, 1});
  for (const BlendRow& row : kBlendRows)
    states[static_cast<size_t>(row.transparency)] = {true,
                                                     row.source,
                                                     row.target,
                                                     Zero,
                                                     row.hidesTarget ? InverseSourceAlpha : One,
                                                     row.scalesTarget ? uint8_t(3) : uint8_t(1)};
  states[kNoColorWrite].writtenTargets = 0;
  return states;
}

constexpr BlendStates kOriginalStates = MakeOriginalStates();
constexpr BlendStates kOffscreenStates = MakeOffscreenStates();
const BlendStates* g_ActiveStates = &kOriginalStates;

const VBlendState& FindState(const BlendStates& states, int transparency)
{
  const bool isKnown = transparency >= 0 && transparency < QxRenderLoopHelper::kTransparencyTypes;
  return states[isKnown ? static_cast<size_t>(transparency) : 0];
}
}

void VisRenderStates_cl::SetDepthStencilState(const VDepthStencilState* state)
{
  g_States.depthStencil = state ? std::optional(*state) : std::nullopt;
}

void VisRenderStates_cl::SetScissor(const std::optional<VPixelRectangle>& area)
{
  g_States.scissor = area;
}

void VisRenderStates_cl::SetDepthBias(float bias)
{
  g_States.depthBias = bias;
}

void VisRenderStates_cl::SetSrgbWrite(bool enabled)
{
  g_States.writesSrgb = enabled;
}

void VisRenderStates_cl::SetDefaultFilter(VTextureFilter filter, int anisotropy)
{
  g_States.filter = filter == VTextureFilter::Default ? VTextureFilter::Trilinear : filter;
  g_States.anisotropy = std::clamp(anisotropy, 1, 16);
}

VTextureFilter VisRenderStates_cl::GetDefaultFilter()
{
  return g_States.filter;
}

int VisRenderStates_cl::GetMaximumAnisotropy()
{
  return g_States.anisotropy;
}

void VGraphics::ApplyGlobalStates(VGraphicsState& state)
{
  if (g_States.scissor)
    state.clip = g_States.scissor;
  if (g_States.depthStencil)
    state.depthStencil = *g_States.depthStencil;
  if (state.depthStencil.depthComparison != VComparison::Equal)  // a bias would make every comparison for equality fail
    state.rasterizer.depthBias += g_States.depthBias;
  state.writesSrgb = g_States.writesSrgb;
}

void QxRenderLoopHelper::SetDefaultBlendStateOffscreen()
{
  g_ActiveStates = &kOffscreenStates;
}

void QxRenderLoopHelper::SetDefaultBlendStateOriginal()
{
  g_ActiveStates = &kOriginalStates;
}

const VBlendState& QxRenderLoopHelper::GetDefaultBlendState(int transparency)
{
  return FindState(*g_ActiveStates, transparency);
}

const VBlendState& QxRenderLoopHelper::GetOriginalBlendState(int transparency)
{
  return FindState(kOriginalStates, transparency);
}
