/*
 * Manages dialogs through weak references, so an absent dialog is simply skipped, and reopened
 * when next needed.
 */
#include "Game/GUI/Hud/HudPart.h"

#include "Engine/Gui/Context.h"
#include "Game/GUI/Controls/GuiHelpers.h"

#include <utility>

VDialog* HudPart::OpenOnFirstNeed(DialogRef& dialog, const char* fileName)
{
  if (const VSmartPtr<IVGUIContext> context = dialog ? nullptr : GetMainGUIContext())
    dialog = context->ShowDialog(fileName);
  return dialog;
}

void HudPart::SetDialogVisible(VDialog* dialog, bool visible)
{
  if (dialog)
    dialog->SetVisible(visible);
}

void HudPart::FadeOutIfVisible(VDialog* dialog)
{
  if (dialog && dialog->IsVisible())
    dialog->FadeOut();
}

void HudPart::CloseAndForget(DialogRef& dialog)
{
  // The reference is emptied before Close runs, so code reached from Close already finds it empty.
  if (VDialog* open = std::exchange(dialog, {}))
    open->Close();
}
