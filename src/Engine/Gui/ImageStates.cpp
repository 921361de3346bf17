/*
 * Fills the pictures that a control shows in its four states, from XML attributes or through
 * setters, and hands the one for the current state to the graphics. Build takes the control's
 * element as the common look and lays a sub-element per state over it. Textures enter a state
 * through SetTexture, which keeps texture and base range in step. The states share one clock, so
 * animation and spin run on when the state changes.
 */
#include "Engine/Gui/ImageStates.h"

#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

#include <tinyxml.h>

// Defined here, where the classes behind the smart pointers are complete; the header only declares
// them.
VImageState::VImageState() = default;
VImageState::VImageState(const VImageState&) = default;
VImageState& VImageState::operator=(const VImageState&) = default;
VImageState::~VImageState() = default;

void VImageState::SetTexture(VTextureObject* picture)
{
  texture = picture;
  // Starts from the whole texture, so that the atlas place of an earlier picture does not stay
  // behind.
  baseRange = kUnitRectangle;
  VGUIManager::GlobalManager().GetGuiAtlas().FixGuiImageState(*this);
}

hkvVec2 VImageState::GetImageSize() const
{
  if (!texture)
    return {};
  // A picture that covers 0.25 of a texture 1024 pixels wide is 256 pixels wide. Rounding removes
  // the small errors of such fractions.
  return {std::round(baseRange.GetSize().x * static_cast<float>(texture->GetWidth())),
          std::round(baseRange.GetSize().y * static_cast<float>(texture->GetHeight()))};
}

static VSmartPtr<VTextureObject> LoadNamedTexture(const VGuiAttributes& attributes, const char* name)
{
  VGUIManager& manager = VGUIManager::GlobalManager();
  if (!*name || !VVideoDevice::HasWindow())
    return nullptr;
  if (!manager.HasTexture(name))
    attributes.Warn("the texture \"%s\" is missing", name);
  return manager.LoadTexture(name);
}

// Finds a technique by an attribute, which is "library:technique" or the name of a technique in a loaded library.
static VSmartPtr<VCompiledTechnique> LoadNamedTechnique(const VString& name)
{
  if (name.IsEmpty() || !VVideoDevice::HasWindow())
    return nullptr;
  const int colon = name.Find(":");
  return colon < 0 ? VisShaders_cl::CreateTechnique(name.AsChar())
                   : VisShaders_cl::LoadTechnique(name.Mid(0, colon).AsChar(), name.Mid(colon + 1).AsChar());
}

static void ReadImageState(const TiXmlElement* element, VImageState& state)
{
  if (!element)
    return;
  const VGuiAttributes attributes(element);
  // An empty name yields null, so a state's sub-element can take away the picture that the
  // control's element gave.
  if (const char* name = attributes.Find("texture"))
    state.SetTexture(LoadNamedTexture(attributes, name));
  if (const char* name = attributes.Find("technique"))
    state.technique = LoadNamedTechnique(name);
  attributes.Read("color", state.color);
  attributes.Read("alpha", state.opacity);
  attributes.Read("range", state.range);
  attributes.Read("slice", state.slice);
  attributes.Read("spin", state.spin);
  if (const int fit = attributes.ReadChoice("fit", {"stretch", "cover"}); fit >= 0)
    state.covers = fit == 1;

  // The order matters: a frame count alone means a single row, so 8 frames get 8 columns, and
  // "columns" may then change this to 4 for two rows. Counts below 1 become 1.
  if (attributes.Read("frames", state.frameCount))
    state.frameColumns = state.frameCount = std::max(state.frameCount, 1);
  if (attributes.Read("columns", state.frameColumns))
    state.frameColumns = std::max(state.frameColumns, 1);
  attributes.Read("fps", state.framesPerSecond);
  attributes.Read("loop", state.loops);
}

bool VImageStates::Build(TiXmlElement* element, const char* /*path*/, bool write)
{
  if (!element || write)
    return false;
  for (int state = 0; state < kStateCount; ++state)
  {
    // The control's element is read again for each state, then the state's own sub-element
    // overrides it. A missing sub-element is null and changes nothing.
    ReadImageState(element, (*this)[state]);
    ReadImageState(element->FirstChildElement(kStateElementNames[state]), (*this)[state]);
  }
  return true;
}

void VImageStates::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info, const VRectanglef& box) const
{
  graphics.DrawImage((*this)[info.state], box, info.alpha, m_Time);
}

void VImageStates::SetTexture(VTextureObject* texture)
{
  for (VImageState& state : m_States)
    state.SetTexture(texture);
}

void VImageStates::SetColor(VColorRef color)
{
  for (VImageState& state : m_States)
    state.color = color;
}

void VImageStates::SetRange(const VRectanglef& fractions)
{
  for (VImageState& state : m_States)
    state.range = fractions;
}

void VImageStates::SetTransform(const std::optional<VTransform2D>& transform)
{
  for (VImageState& state : m_States)
    state.transform = transform;
}

void VImageStates::SetTechnique(VCompiledTechnique* technique)
{
  for (VImageState& state : m_States)
    state.technique = technique;
}
