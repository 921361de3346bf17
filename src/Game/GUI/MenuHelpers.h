#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Dialog.h"

#include <initializer_list>

struct CampaignLevel;

// Shared by the game modes and their dialogs.

// Dialog files that more than one class opens
inline constexpr const char* kDialog_Background = "GUI\\Dialogs\\BackgroundPlasma.xml";
inline constexpr const char* kDialog_InGameMenu = "GUI\\Dialogs\\InGameMenu.xml";
inline constexpr const char* kDialog_LoadSave = "GUI\\Dialogs\\LoadSave.xml";
inline constexpr const char* kDialog_Options = "GUI\\Dialogs\\Options.xml";

// Opens a dialog that must react to the player. A file that names no dialog class counts as damaged, because nothing
// would ever close its dialog: the result is null after a warning.
VDialog* ShowMenuDialog(IVGUIContext& context, const char* fileName);
void CloseAndRelease(VSmartPtr<VDialog>& dialog);  // null is fine
void CloseMenuDialogs(IVGUIContext& context);      // all of them, at once: also those that are still fading out

void SetItemVisible(VDialog& dialog, std::string_view name, bool isVisible);  // no effect if there is no such item
void SetTextColor(VWindowBase* control, VColorRef color);                     // of all states; null is fine
void ConsumeTriggers(std::initializer_list<int> triggers);  // their presses read 0 for the rest of the frame

// Challenge results. The time is shown as minutes and seconds; with a text ID, in place of that text's "{0}".
void SetChallengeTimeText(const char* textId, VDialog* dialog, std::string_view controlName, float seconds);
// Shows the trophy that the time earns in the level, or hides the control.
void SetChallengeTrophy(VDialog* dialog, std::string_view controlName, float seconds, const CampaignLevel& level);
