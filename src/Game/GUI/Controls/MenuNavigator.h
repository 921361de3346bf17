#pragma once

#include "Engine/Gui/Window.h"

// Moves the focus between the controls of a menu with pad, keyboard and mouse. A dialog has a navigator as a member,
// fills it with HighlightMenuControl, and calls NavigateMenu in each tick.
class MenuNavigator
{
public:
  // How the marker follows the focus. With any other value, it only follows instant selections.
  enum HighlightMode
  {
    kHighlight_Slide = 1,
    kHighlight_Blink = 2
  };

  // Settings
  bool pageMode = false;  // if set, only the triggers for pages move the focus, and only horizontally
  int highlightMode = kHighlight_Slide;
  float selectedTextOffsetX = 0.0f;  // offset of the text in a focused push button; only used if the two offsets differ
  float normalTextOffsetX = 0.0f;
  VString moveSound = "auto";  // "auto" selects the sound for pages or for selections; "" plays none
  VSmartPtr<VDlgControlBase> marker;
  bool hoverSelects = true;

  // State
  std::vector<VSmartPtr<VDlgControlBase>> items;
  int current = -1;          // index of the focused item
  float repeatTimer = 0.0f;  // seconds until a held direction moves the focus again
  IVGUIContext* context = nullptr;

  // Focus
  void Select(int index, bool instant);
  void SelectByName(std::string_view name);  // has no animation; an empty name clears the focus
  void SelectInitial(bool includeDisabled);  // selects the item in the upper left corner
  int MoveInDirection(int dx, int dy);       // returns the index of the item that is focused afterwards
  VSmartPtr<VDlgControlBase> GetCurrentItem() const { return GetItem(current); }  // null if there is none
  VDlgControlBase* GetItem(int index) const;                                      // null if the index is out of range

  // Input and feedback
  bool IsConfirmPressed(int index, bool mouseOnly) const;
  void PlayMoveFeedback() const;

private:
  void SetFocusLook(VDlgControlBase* item, bool focused) const;
  void AnimateFocusLook(VDlgControlBase* item, bool focused) const;
  hkvVec2 GetMarkerTarget(const VDlgControlBase& item) const;
  void AnimateMarker(hkvVec2 target) const;
};

struct MenuChoice
{
  VString name;  // ID name of the control that was just focused or confirmed; otherwise ""
  bool confirmed = false;
};

// Adds the visible, enabled controls that use the template to the navigator, and focuses the one in the upper left
// corner.
void HighlightMenuControl(MenuNavigator& navigator, const VMenuItemCollection& controls, std::string_view templateName);
// Does nothing while a message box waits for an answer, or while the dialog of the items fades out.
MenuChoice NavigateMenu(MenuNavigator& navigator, bool allowConfirm, bool mouseOnly, bool hoverNeedsMovement);

// Reads arrow keys, pad cross or left stick; positive to the right and downwards.
void ReadMenuDirection(int& dx, int& dy);
int ReadMenuAxis(int axisTrigger, int plusTrigger, int minusTrigger);  // returns -1, 0 or 1
VRectanglef ExpandHitBox(const VRectanglef& box);  // returns a box of three times the size with the same centre
