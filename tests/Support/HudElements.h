#pragma once

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Dialog.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/TextStates.h"
#include "Engine/Render/RenderContext.h"

#include <algorithm>
#include <utility>
#include <vector>

// Something that the player sees on the play screen.
struct HudElement
{
  VDialog* dialog;
  VRectanglef box;      // what its pictures and texts cover, in pixels
  bool followsAnObject;  // prompts and goal marks; they may pass over anything
};

inline void Unite(VRectanglef& box, const VRectanglef& other)
{
  if (other.min == other.max)
    return;
  if (box.min == box.max)
    box = other;
  box.min = {std::min(box.min.x, other.min.x), std::min(box.min.y, other.min.y)};
  box.max = {std::max(box.max.x, other.max.x), std::max(box.max.y, other.max.y)};
}

// Returns the area that the window's visible pictures and texts cover, in client units. Labels are often larger than
// their texts.
inline VRectanglef GetPaintedBox(VWindowBase& window)
{
  VRectanglef painted;
  if (!window.IsVisible())
    return painted;
  const VControlState state = window.GetCurrentState();
  const VRectanglef box = window.GetBoundingBox();
  if (const VImageStates* images = window.GetImageStates(); images && (*images)[state].color.a > 0)
    Unite(painted, box);
  if (VTextStates* texts = window.GetTextStates())
    Unite(painted, texts->GetTextBox(state, box));
  if (const VMenuItemCollection* items = window.GetItems())
    for (VDlgControlBase* item : *items)
      Unite(painted, GetPaintedBox(*item));
  return painted;
}

// Returns the visible dialogs of all contexts that are drawn to the screen. Those that fade out are left out.
inline std::vector<HudElement> GetHudElements()
{
  std::vector<HudElement> elements;
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
  {
    VGuiTransform transform;
    const bool isOnScreen = context->IsActive() && !context->GetRenderContext();
    if (!isOnScreen || !context->GetPlace(*VisRenderContext_cl::GetMainContext(), transform))
      continue;
    for (VDialog* dialog : context->GetDialogs())
    {
      const VRectanglef box = dialog->IsFadingOut() ? VRectanglef() : GetPaintedBox(*dialog);
      if (box.min != box.max)
        elements.push_back({dialog, transform.Apply(box), context->GetAnchor() != IVGUIContext::Anchor::None});
    }
  }
  return elements;
}

// Returns the pairs of elements with fixed places that cover each other, the lower one first.
inline std::vector<std::pair<VDialog*, VDialog*>> GetHudOverlaps()
{
  std::vector<HudElement> elements = GetHudElements();
  std::erase_if(elements, [](const HudElement& element) { return element.followsAnObject; });
  std::vector<std::pair<VDialog*, VDialog*>> overlaps;
  for (size_t i = 0; i < elements.size(); ++i)
    for (size_t j = 0; j < i; ++j)
    {
      const VRectanglef& upper = elements[i].box;
      const VRectanglef& lower = elements[j].box;
      if (upper.min.x < lower.max.x && lower.min.x < upper.max.x && upper.min.y < lower.max.y &&
          lower.min.y < upper.max.y)
        overlaps.emplace_back(elements[j].dialog, elements[i].dialog);
    }
  return overlaps;
}
