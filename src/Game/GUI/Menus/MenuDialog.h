#pragma once

#include "Engine/Gui/Dialog.h"

#include <functional>

class MenuNavigator;
class VTextureObject;
struct CampaignLevel;

// Base of the full-screen menu dialogs. A menu that fades out no longer reacts, so that a double click or a repeated
// key can't confirm twice.
class MenuDialog : public VDialog
{
public:
  void OnTick(float seconds) final;

protected:
  virtual void OnMenuTick(float seconds) = 0;

  bool IsBackRequested();  // true for the back command and for a click on "back_button"
  void ShowDeviceHints();  // shows "help" for the pad, and "back_button" for keyboard and mouse

  // Opens a page or another part of this menu in the same context. If the file's dialog isn't of the class Child,
  // prints a warning and returns null.
  template <typename Child>
  Child* ShowChildDialog(const char* fileName)
  {
    return static_cast<Child*>(ShowChildDialog(fileName, Child::s_Type));
  }

  // Returns a callback for a message box. It does nothing if this dialog has closed before the answer.
  template <typename Dialog, typename... Arguments>
  std::function<void()> BindWeakly(void (Dialog::*function)(Arguments...), Arguments... arguments)
  {
    return [=, dialog = VWindowWeakPtr<Dialog>(static_cast<Dialog*>(this))] {
      if (const VSmartPtr<Dialog> alive = dialog.Get())
        (alive.Get()->*function)(arguments...);
    };
  }

  // Functions for lists of entries
  void SetUpEntryNavigator(MenuNavigator& navigator);           // uses the marker "selection" and animated texts
  static void FocusReturnedEntry(MenuNavigator& navigator);     // the entry whose submenu the player has just left
  void SetEntryEnabled(std::string_view name, bool isEnabled);  // also changes the text colour; ignores missing entries
  void MoveAcceptHint(const MenuNavigator& navigator);          // moves "accept_button" to the focused entry

  // Actions of such entries while a game is running
  static void ExitToMainMenu();
  static void QuitGame();

  // Functions for menus with the page arrows "prev" and "next"
  void StartArrowPulse();
  int TakePageFlip(float seconds);  // returns -1, 0 or 1; repeats every 0.3 seconds while a direction is held

private:
  VDialog* ShowChildDialog(const char* fileName, const VType& type);
  int ReadPageDirection();

  float m_FlipTimer = 0.0f;                 // seconds
  VSmartPtr<VDlgControlBase> m_HintedItem;  // the entry beside which the hint is shown
};

// True if it was unlocked by progress, if it is downloadable content, or in developer mode.
bool IsLevelUnlocked(const CampaignLevel& level);
VString FormatChapterText(int chapter);
// Returns the main menu's image if the file is missing.
VSmartPtr<VTextureObject> LoadLevelPreview(const VString& fileName);

// Navigation between dialogs, both in the main menu and in the pause menu. The argument is the name of the entry or row
// that the next dialog focuses.
VString GetMenuArgument();  // argument for the dialog that is being created
void ReturnToFirstMenuPage(const char* argument);
void ReturnToOptionsDialog(const char* argument);
void OpenSubMenu(const char* fileName);
