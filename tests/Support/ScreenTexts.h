#pragma once

#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"

inline void AppendVisibleTexts(VWindowBase& window, VString& texts)
{
  if (!window.IsVisible())
    return;
  if (!window.GetText().IsEmpty())
    texts += window.GetText() + "\n";
  if (const VMenuItemCollection* items = window.GetItems())
    for (VDlgControlBase* item : *items)
      AppendVisibleTexts(*item, texts);
}

// Returns all visible texts in the dialogs of all contexts, one line for each control. Ignores dialogs that are fading
// out.
inline VString GetTextsOnScreen()
{
  VString texts;
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
    for (VDialog* dialog : context->GetDialogs())
      if (!dialog->IsFadingOut())
        AppendVisibleTexts(*dialog, texts);
  return texts;
}
