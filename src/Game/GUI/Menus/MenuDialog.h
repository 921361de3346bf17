#pragma once

#include "Engine/Gui/Dialog.h"

#include <functional>

class MenuNavigator;
class VTextureObject;
struct CampaignLevel;

// Base of the full-screen menu dialogs. Once a menu fades out it no longer reacts, so that a double click or a repeated
// key cannot choose twice.
class MenuDialog : public VDialog
{
public:
  void OnTick(float seconds) final;

protected:
  virtual void OnMenuTick(float seconds) = 0;

  bool IsBackRequested();  // the back command, or a click on "back_button"
  void ShowDeviceHints();  // "help" for the pad, "back_button" for keyboard and mouse

  // Opens a page or another part of this menu in the same context. Null, after a warning, unless the file has that
  // class.
  template <typename Child>
  Child* ShowChildDialog(const char* fileName)
  {
    return static_cast<Child*>(ShowChildDialog(fileName, Child::s_Type));
  }

  // A callback for a message box, which does nothing if this dialog has closed by the time of the answer.
  template <typename Dialog, typename... Arguments>
  std::function<void()> BindWeakly(void (Dialog::*function)(Arguments...), Arguments... arguments)
  {
    return [=, dialog = VWindowWeakPtr<Dialog>(static_cast<Dialog*>(this))] {
      if (const VSmartPtr<Dialog> alive = dialog.Get())
        (alive.Get()->*function)(arguments...);
    };
  }

  // For lists of entries
  void SetUpEntryNavigator(MenuNavigator& navigator);           // with the marker "selection" and sliding texts
  void SetEntryEnabled(std::string_view name, bool isEnabled);  // with its text colour; the entry may be absent
  void MoveAcceptHint(const MenuNavigator& navigator);          // "accept_button", to the focused entry

  // What such entries do while a game runs
  void AskToExitToMainMenu();
  void AskToQuit();

  // For menus with the page arrows "prev" and "next"
  void StartArrowPulse();
  int TakePageFlip(float seconds);  // -1, 0 or 1; a held direction repeats every 0.3 seconds

private:
  VDialog* ShowChildDialog(const char* fileName, const VType& type);
  int ReadPageDirection();

  float m_FlipTimer = 0.0f;                 // seconds
  VSmartPtr<VDlgControlBase> m_HintedItem;  // the entry that the accept hint stands beside
};

bool IsLevelUnlocked(const CampaignLevel& level);  // by progress, as downloaded content, or for developers
VString FormatChapterText(int chapter);
VSmartPtr<VTextureObject> LoadLevelPreview(const VString& fileName);  // the main menu's picture if there is none

// Navigation between dialogs, in whichever of main menu and pause menu is current. The argument names the entry or row
// that the next dialog focuses.
VString GetMenuArgument();  // for the dialog that is being built
void ReturnToFirstMenuPage(const char* argument);
void ReturnToOptionsDialog(const char* argument);
void OpenSubMenu(const char* fileName);
