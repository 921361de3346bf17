/*
 * Creates GUI contexts and adapts them when the screen changes. Contexts that are not fixed get
 * the client size and GUI space of the display mode. Fixed ones, such as the HUD and single
 * images, are drawn with one scale for both axes, which is derived from the main context. The
 * Create functions set these values for a new context, and ApplyGUISpace sets them again for the
 * contexts of the GUI manager, so both must follow the same rules.
 */
#include "Game/GUI/GuiContexts.h"

#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/Display.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/Rendering/RenderSetup.h"

#include <algorithm>

// Returns null if there is no window. Contexts then keep their default size of 1920 x 1080 units, with one pixel for
// each unit.
static const DisplayMode* GetGuiDisplayMode()
{
  return GetVaelApp()->GetRenderSetup().GetDisplayMode();
}

// Returns the scale at which the main context's client area fits into its GUI space without distortion.
static float ComputeFixedGuiScale()
{
  constexpr float kHeadMountedScale = 0.65f;
  const VSmartPtr<IVGUIContext> main = GetMainGUIContext();
  if (!main)
    return 1.0f;
  const hkvVec2 space = main->GetGUISpaceSize();
  const hkvVec2 client = main->GetClientSize();
  // The smaller ratio makes both axes fit: a space of 1280 x 800 for 1920 x 1080 units gives
  // min(0.67, 0.74) = 0.67, or about 0.43 in the head-mounted mode.
  const float scale = std::min(space.x / client.x, space.y / client.y);
  return GetVaelApp()->GetRenderSetup().m_DisplayModeNumber == kHeadMountedMode ? scale * kHeadMountedScale : scale;
}

// Creation

static VSmartPtr<VGUIMainContext> CreateContextInGuiSpace()
{
  const VSmartPtr<VGUIMainContext> context = new VGUIMainContext;
  if (const DisplayMode* display = GetGuiDisplayMode())
  {
    const hkvVec2 client = display->GetGuiResolution(GetVaelApp()->m_PlayGuiFlag);
    const DisplayMode::GuiViewport space = display->GetGuiViewport(GetVaelApp()->m_PlayGuiFlag);
    context->SetClientSize(client.x, client.y);
    context->SetGUISpace(space.width, space.height, space.x, space.y);
  }
  context->Activate(true);
  return context;
}

VSmartPtr<VGUIMainContext> CreateMenuGUIContext()
{
  const VSmartPtr<VGUIMainContext> context = CreateContextInGuiSpace();
  // In a head-mounted display, menus are drawn into a texture; otherwise this is null.
  if (const VSmartPtr<IVGUIContext> main = GetMainGUIContext())
    context->SetRenderContext(main->GetRenderContext());
  return context;
}

VSmartPtr<VGUIMainContext> CreateHudGUIContext()
{
  const VSmartPtr<VGUIMainContext> context = CreateContextInGuiSpace();
  const float scale = ComputeFixedGuiScale();
  // From now on, ApplyGUISpace changes only the scale of this context.
  context->SetFixed(true);
  context->SetFixedScale(scale, scale, 0.0f, 0.0f);
  return context;
}

VSmartPtr<VGUIMainContext> CreateImageGUIContext(const VAtlasImage& image)
{
  const VSmartPtr<VGUIMainContext> context = CreateHudGUIContext();
  // The range is a part of the texture in relative coordinates, and its size may be negative,
  // hence the absolute value. A range of 0.25 in a texture of 512 pixels gives 128 units.
  const float width = static_cast<float>(image.texture->GetWidth()) * std::abs(image.range.GetSize().x);
  const float height = static_cast<float>(image.texture->GetHeight()) * std::abs(image.range.GetSize().y);
  context->SetPicture(image.texture, image.range);
  context->SetClientSize(width, height);
  // Client size and space are equal, so only the fixed scale changes the size on the screen.
  context->SetGUISpace(width, height, 0.0f, 0.0f);
  return context;
}

// Changes of the screen

void ApplyGUISpace()
{
  const DisplayMode* display = GetGuiDisplayMode();
  if (!display)
    return;
  const hkvVec2 client = display->GetGuiResolution(GetVaelApp()->m_PlayGuiFlag);
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
    if (!context->IsFixed())
      context->SetClientSize(client.x, client.y);
  ApplyGuiSpaceRect(display->GetGuiViewport(GetVaelApp()->m_PlayGuiFlag));
  // Must follow the changes above, because the scale is computed from the main context's new size
  // and space. Without that context it would only be the fallback of 1.
  if (GetMainGUIContext())
    ApplyFixedGuiScale(ComputeFixedGuiScale());
  // Last, so that the callbacks find the contexts up to date.
  VGUIManager::OnGuiSpaceChanged.TriggerCallbacks();
}

void ApplyGuiSpaceRect(const DisplayMode::GuiViewport& space)
{
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
    if (!context->IsFixed())
      context->SetGUISpace(space.width, space.height, space.x, space.y);
}

void ApplyFixedGuiScale(float scale)
{
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
    if (context->IsFixed())
      context->SetFixedScale(scale, scale, 0.0f, 0.0f);
}
