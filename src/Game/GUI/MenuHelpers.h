#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Dialog.h"

#include <initializer_list>

struct CampaignLevel;

// Functions that the game modes and their dialogs share.

// Dialog files that several classes use
inline constexpr const char* kDialog_Background = "GUI\\Dialogs\\BackgroundPlasma.xml";
inline constexpr const char* kDialog_InGameMenu = "GUI\\Dialogs\\InGameMenu.xml";
inline constexpr const char* kDialog_LoadSave = "GUI\\Dialogs\\LoadSave.xml";
inline constexpr const char* kDialog_Options = "GUI\\Dialogs\\Options.xml";

// Opens a dialog that must react to the player. If the file contains no dialog class, it counts as damaged, because the
// dialog could never be closed. In that case, prints a warning and returns null.
VDialog* ShowMenuDialog(IVGUIContext& context, const char* fileName);
void CloseAndRelease(VSmartPtr<VDialog>& dialog);  // ignores null
void CloseMenuDialogs(IVGUIContext& context);      // closes all dialogs immediately, even if they are fading out

void SetItemVisible(VWindowBase& owner, std::string_view name, bool isVisible);  // no effect if there is no such item
void SetTextColor(VWindowBase* control, VColorRef color);                        // changes all states; ignores null
void ConsumeTriggers(std::initializer_list<int> triggers);  // the triggers' presses read as 0 for the rest of the frame

// Challenge results. The time is shown as minutes and seconds. If there is a text ID, the time replaces "{0}" in that
// text.
void SetChallengeTimeText(const char* textId, VDialog* dialog, std::string_view controlName, float seconds);
// Shows the trophy for this time, or hides the control if there is none.
void SetChallengeTrophy(VDialog* dialog, std::string_view controlName, float seconds, const CampaignLevel& level);
