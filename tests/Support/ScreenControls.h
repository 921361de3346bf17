#pragma once

#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Media/Input/Input.h"

inline VDlgControlBase* FindVisibleControl(const VMenuItemCollection& items, std::string_view name)
{
  for (VDlgControlBase* item : items)
  {
    if (!item->IsVisible())
      continue;
    if (item->GetIDName() == name)
      return item;
    if (VDlgControlBase* child = item->GetItems() ? FindVisibleControl(*item->GetItems(), name) : nullptr)
      return child;
  }
  return nullptr;
}

// Returns the front-most visible control with that ID name, or null. Ignores dialogs that are fading out.
inline VDlgControlBase* FindControlOnScreen(std::string_view name)
{
  const std::vector<IVGUIContext*>& contexts = VGUIManager::GlobalManager().GetContexts();
  for (auto context = contexts.rbegin(); context != contexts.rend(); ++context)
    for (VDialog* dialog : (*context)->GetDialogs())
      if (VDlgControlBase* control = FindVisibleControl(dialog->Items(), name))
        if (dialog->IsVisible() && !dialog->IsFadingOut())
          return control;
  return nullptr;
}

// Moves the mouse onto the control in the next frame. The point is given in fractions of the control's box.
inline void MoveMouseTo(const VDlgControlBase& control, hkvVec2 fractions = {0.5f, 0.5f})
{
  const VGuiTransform toPixels{control.GetContext()->GetScale(), control.GetContext()->GetOffset()};
  const hkvVec2 target = toPixels.Apply(control.GetBoundingBox().GetPoint(fractions));
  hkvVec2 cursor;
  VInput::GetMousePosition(cursor.x, cursor.y);
  VInput::InjectMouseMove(target.x - cursor.x, target.y - cursor.y);
}
