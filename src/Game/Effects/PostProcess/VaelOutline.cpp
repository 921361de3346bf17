/*
 * Sets up and draws two passes over the scene's colours, both fed with the depth and normals of
 * the G-buffer: one for the whole picture, then one for the selected entity, limited to its
 * rectangle on the screen where that is known. InitializePostProcessor creates the target context
 * and the passes; before that, UpdateParameters returns without effect. UpdateParameters turns the
 * settings, the field of view, the far plane and the target's size into shader constants, so it
 * must run again after they change. Execute draws with the constants that were sent last.
 */
#include "Game/Effects/PostProcess/VaelOutline.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>

V_DEFINE_CLASS(VaelOutline, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(VaelOutline, VaelOutline_BuildVarList, "Outline postprocessor (deferred only)");

// Life

VaelOutline::VaelOutline(InferredRenderingSystem* node) : VPostProcessingBaseComponent(node)
{
  m_Priority = RenderOrder::kOutline;
  m_RequiredBuffers = kBuffer_SceneColor | kBuffer_Depth | kBuffer_Normals;
}

void VaelOutline::VaelOutline_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&VaelOutline::FadeOutDistance>(
      "FadeOutDistance", "1000",
      "Distance in units the outlines begin to fade out. Locked because it needs to "
      "be in sync with outline fadeout, otherwise it looks baaaad.",
      "Clamp(100,10000)");
  list.Add<&VaelOutline::FadeOutRange>("FadeOutRange", "500",
                                       "Range the outlines fade linearly from 1 to 0. Locked because it needs to be in "
                                       "sync with outline fadeout, otherwise it looks baaaad.",
                                       "Clamp(10,10000)");
  list.Add<&VaelOutline::DepthBarrier>(
      "DepthBarrier", "12.0", "World space depth delta required at 1m depth to specify an outline", "Clamp(0,100)");
  list.Add<&VaelOutline::DepthOffset>("DepthOffset", "0.99", "0 < x <= 0.5 ... please!", "Clamp(0,1)");
  list.Add<&VaelOutline::NormOffset>("NormOffset", "0.99", "0 < x <= 0.5 ... please!", "Clamp(0,1)");
  list.Add<&VaelOutline::m_OutlineColor>("m_OutlineColor", "0/0/0",
                                         "Outline color. Can not be transparent due to performance reasons on xbox360");
  list.Add<&VaelOutline::m_Selection_Color>(
      "m_Selection_Color", "0/1/0",
      "Outline color of selected object. Can not be transparent due to performance reasons on xbox360");
  // The two flags are int32_t fields, so their type is given explicitly to have them treated as
  // booleans.
  list.Add<&VaelOutline::Selection_ApplyToneMapping, VULPTYPE_BOOL>("Selection_ApplyToneMapping", "FALSE");
  list.Add<&VaelOutline::Selection_Emissive, VULPTYPE_BOOL>("Selection_Emissive", "TRUE");
}

void VaelOutline::Serialize(VArchive& archive)
{
  uint8_t version = 0;
  IVRendererNode* node = GetNode();
  // The order of these values is the format of the archive, so saving and loading depend on it.
  // The version is exchanged, but doesn't affect what follows.
  archive.Exchange(version, m_IsActive, FadeOutDistance, FadeOutRange, DepthBarrier, DepthOffset, NormOffset,
                   m_OutlineColor, m_Selection_Color, Selection_ApplyToneMapping, Selection_Emissive);
  UpdateParameters();
  // When loading, this yields the node the effect belongs to. The effect is attached to it, unless
  // that node is already the owner.
  archive.ExchangeReference(node);
  if (node && node != GetOwner())
    node->AddComponent(this);
}

bool VaelOutline::SetVariable(const char* name, const char* text)
{
  const bool isKnown = VPostProcessingBaseComponent::SetVariable(name, text);
  // Also runs for an unknown name, where it only sends the same constants again.
  UpdateParameters();
  return isKnown;
}

void VaelOutline::CopyParametersFrom(VPostProcessingBaseComponent* other)
{
  // An effect of another type is ignored. Only the colours and the flags of the selection are
  // taken over; the distances, offsets and the depth barrier keep their values.
  const auto* source = VCast<VaelOutline>(other);
  if (!source)
    return;
  m_OutlineColor = source->m_OutlineColor;
  m_Selection_Color = source->m_Selection_Color;
  Selection_ApplyToneMapping = source->Selection_ApplyToneMapping;
  Selection_Emissive = source->Selection_Emissive;
  UpdateParameters();
}

void VaelOutline::InitializePostProcessor()
{
  InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
  if (!node)
    return;
  ScheduleEffect(*this, CreateEffectContext(*node, "VaelOutline : TargetBlend", node->GetSceneColorTarget(),
                                            node->GetDepthStencilTarget()));
  VTextureObject* depthAndObject = node->GetGBuffer(IVRendererNode::kGBuffer_DepthAndObject);
  const hkvVec4 texel = GetInverseAndSize(*depthAndObject);
  VTechniqueConfig config;
  // The tag only goes to the technique of the outlines. The selection's pass is created without
  // this configuration.
  if (m_HasLowDetail)
    config.AddInclusionTag("LOW_DETAIL");
  m_Outline = EffectPass(kEffectsLibrary, "Outline_DCF", config);
  m_Selection = EffectPass(kEffectsLibrary, "Outline_DCF_Selection");
  for (const EffectPass* pass : {&m_Outline, &m_Selection})
  {
    pass->SetTexture(0, depthAndObject);
    pass->SetTexture(1, node->GetGBuffer(IVRendererNode::kGBuffer_Normals));
    pass->SetTexture(2, depthAndObject);
    pass->Set("InvTexSize", {texel.x, texel.y, texel.x, texel.y});
  }
  // UpdateParameters returns at once while this is false, and needs the target context and both
  // passes. So the flag is set after they exist, but before the call.
  m_IsInitialized = true;
  UpdateParameters();
}

void VaelOutline::DeInitializePostProcessor()
{
  UnscheduleEffect(*this);
  m_Outline = m_Selection = {};
  m_IsInitialized = false;
}

// Constants

// Returns the selection's colour. The fourth component contains both flags.
hkvVec4 VaelOutline::GetSelectionConstant() const
{
  // The two summands give each combination its own value: 0 for tone mapping alone, 0.334 for
  // neither, 0.667 for both and 1.001 for emissive alone, which is the default.
  return hkvVec4(m_Selection_Color,
                 (Selection_ApplyToneMapping ? 0.0f : 0.334f) + (Selection_Emissive ? 0.667f : 0.0f));
}

void VaelOutline::SetSelectionColor(const hkvVec3& color)
{
  m_Selection_Color = color;
  // The other constants don't depend on this colour, so a full update isn't necessary.
  for (const EffectPass* pass : {&m_Outline, &m_Selection})
    pass->Set("SelectionColor", GetSelectionConstant());
}

// Updates the constants. Lines are always one pixel wide, so their fade distance is adapted to the size of objects in
// pixels.
void VaelOutline::UpdateParameters()
{
  if (!m_IsInitialized)
    return;
  float nearPlane = 0.0f, farPlane = 0.0f, fovX = 0.0f, fovY = 0.0f;
  m_TargetContext->GetClipPlanes(nearPlane, farPlane);
  m_TargetContext->GetFOV(fovX, fovY);
  const hkvVec2 size = GetTextureSize(*m_TargetContext->GetRenderTarget(0));
  // Both factors are 1 for the reference view of 90 degrees and 1280 x 720 pixels. The smaller
  // ratio decides the scale, so 1920 x 720 pixels still give 1.
  const float wideness = fovX / 90.0f;
  const float scale = std::min(size.y / 720.0f, size.x / 1280.0f);
  for (const EffectPass* pass : {&m_Outline, &m_Selection})
  {
    pass->Set("OutlineColor", hkvVec4(m_OutlineColor, 0.0f));
    pass->Set("SelectionColor", GetSelectionConstant());
    // The barrier is in cm per metre. At 90 degrees, 12 becomes 0.12 cm per cm of distance, and
    // with a far plane at 10000 cm, 0.0012 as a fraction of the depth range.
    pass->Set("OutlineParameters",
              {DepthOffset, NormOffset, DepthBarrier * wideness / 100.0f, DepthBarrier * wideness / farPlane});
    // The start of the fade as a fraction of the far plane's distance, then the reciprocal of the
    // fade's length in the same unit. With 1920 x 1080 pixels, 90 degrees and a far plane at 10000
    // cm, the defaults give 1000 * 1.5 / 10000 = 0.15 and 10000 / 750 = 13.3.
    pass->Set("FadeParameters",
              {FadeOutDistance * scale / (wideness * farPlane), farPlane / (FadeOutRange * scale), 0, 0});
  }
}

// Returns the pixels that the line around the selected entity may cover, or nothing if the entity is partly behind the
// camera.
std::optional<VPixelRectangle> VaelOutline::GetSelectedArea() const
{
  // Widens the rectangle on each side, so that a line just outside of the projected box isn't cut
  // off.
  constexpr float kMargin = 4.0f;  // pixels
  const hkvAlignedBBox& box = SelectionComponent::SelectedEntity->GetVisibilityBoundingBox();
  // The limits start reversed and far outside of the screen, so the first projected corner
  // replaces both.
  hkvVec2 low(1e6f, 1e6f), high(-1e6f, -1e6f);
  for (int corner = 0; corner < 8; ++corner)
  {
    // Each of the three bits selects the maximum or minimum of one axis: corner 5 has the largest
    // x, the smallest y and the largest z.
    const hkvVec3 point((corner & 1 ? box.m_vMax : box.m_vMin).x, (corner & 2 ? box.m_vMax : box.m_vMin).y,
                        (corner & 4 ? box.m_vMax : box.m_vMin).z);
    hkvVec2 place;
    if (!m_TargetContext->Project(point, place.x, place.y))
      return std::nullopt;
    low = {std::min(low.x, place.x), std::min(low.y, place.y)};
    high = {std::max(high.x, place.x), std::max(high.y, place.y)};
  }
  const hkvVec2 size = GetTextureSize(*m_TargetContext->GetRenderTarget(0));
  // Both edges are clamped before the subtraction, so the size can't become negative. If the box
  // reaches from x = -10 to 100, left is 0 and the width 104. A box far beyond the left edge gets
  // the width 0.
  const auto clip = [](float value, float limit) { return static_cast<int>(std::clamp(value, 0.0f, limit)); };
  const int left = clip(low.x - kMargin, size.x), top = clip(low.y - kMargin, size.y);
  return VPixelRectangle{left, top, clip(high.x + kMargin, size.x) - left, clip(high.y + kMargin, size.y) - top};
}

void VaelOutline::Execute()
{
  const VPerformanceMarker marker("VaelOutline");
  m_Outline.Draw();
  if (!SelectionComponent::SelectedEntity)
    return;
  // If the area is unknown, this passes the same empty value as the reset below, and the selection
  // is drawn without a limit.
  VisRenderStates_cl::SetScissor(GetSelectedArea());
  m_Selection.Draw();
  // The scissor is a shared render state. If it stayed set, it would also cut off what is drawn
  // afterwards.
  VisRenderStates_cl::SetScissor({});
}
