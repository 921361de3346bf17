/*
 * Small helpers for menus: opening and closing dialogs, changing single controls, and showing
 * challenge results. They keep no state of their own and work on the context, dialog or control
 * passed in, apart from the current message box, the input map and the game's texts, which are
 * global.
 */
#include "Game/GUI/MenuHelpers.h"

#include "Engine/Base/Error.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/App/Campaign.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"

#include <utility>

// Dialogs

VDialog* ShowMenuDialog(IVGUIContext& context, const char* fileName)
{
  VDialog* dialog = context.ShowDialog(fileName);
  // The exact type VDialog means that the file created no derived class.
  if (!dialog || dialog->GetTypeId() != &VDialog::s_Type)
    return dialog;
  VisError_cl::Warning("ShowMenuDialog: \"%s\" names no menu class; the page is skipped", fileName);
  context.CloseDialog(dialog);
  return nullptr;
}

void CloseAndRelease(VSmartPtr<VDialog>& dialog)
{
  // The caller's pointer is cleared before Close runs, while the local reference keeps the dialog
  // alive until Close has returned.
  if (const VSmartPtr<VDialog> closed = std::exchange(dialog, nullptr))
    closed->Close();
}

void CloseMenuDialogs(IVGUIContext& context)
{
  // The current message box is global and may belong to another context, in which case it stays
  // open.
  const MessageBoxDialog* box = MessageBoxDialog::GetCurrent();
  if (box && box->GetContext() == &context)
    MessageBoxDialog::CloseCurrent();
  context.CloseAllDialogs();
}

// Controls and input

void SetItemVisible(VWindowBase& owner, std::string_view name, bool isVisible)
{
  const VMenuItemCollection* items = owner.GetItems();
  if (VDlgControlBase* item = items ? items->FindItem(name) : nullptr)
    item->SetVisible(isVisible);
}

void SetTextColor(VWindowBase* control, VColorRef color)
{
  if (control && control->GetTextStates())
    control->GetTextStates()->SetColor(color);
}

void ConsumeTriggers(std::initializer_list<int> triggers)
{
  for (const int trigger : triggers)
    GetInputMap()->ConsumeTrigger(trigger);
}

// Challenges

void SetChallengeTimeText(const char* textId, VDialog* dialog, std::string_view controlName, float seconds)
{
  if (!dialog)
    return;
  // Fractions are cut off, not rounded: 125.9 seconds become 125 and show as "02:05". There are no
  // hours, so 3725 seconds show as "62:05".
  const int whole = static_cast<int>(seconds);
  const VString time = FormatString("%02i:%02i", whole / 60, whole % 60);
  const VString text = textId ? GetGameGlobals()->GetTexts().GetTextWithArgument(textId, time) : time;
  dialog->Items().Require(controlName).SetText(text);
}

void SetChallengeTrophy(VDialog* dialog, std::string_view controlName, float seconds, const CampaignLevel& level)
{
  VImageControl* trophy = dialog ? dialog->Items().FindItem<VImageControl>(controlName) : nullptr;
  if (!trophy)
    return;
  // The limits are inclusive and tested from the best trophy down, so they must rise from gold to
  // bronze. With gold at 60 and silver at 90, a time of 60 earns gold and 61 earns silver.
  const char* file = seconds <= level.goldTime     ? "\\Textures\\Gui\\challenge_trophy_gold.zct"
                     : seconds <= level.silverTime ? "\\Textures\\Gui\\challenge_trophy_silver.zct"
                     : seconds <= level.bronzeTime ? "\\Textures\\Gui\\challenge_trophy_bronze.zct"
                                                   : nullptr;
  trophy->SetVisible(file != nullptr);
  if (file)
    SetImageStatesTextureFile(trophy->Image(), file);
}
