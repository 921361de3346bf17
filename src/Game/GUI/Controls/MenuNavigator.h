#pragma once

#include "Engine/Gui/Window.h"

// The focus of a menu over its controls, moved by pad, keyboard and mouse. A dialog holds one by value, fills it with
// HighlightMenuControl and calls NavigateMenu in every tick.
class MenuNavigator
{
public:
  // How the marker follows the focus. With another value it moves on instant selections only.
  enum HighlightMode
  {
    kHighlight_Slide = 1,
    kHighlight_Blink = 2
  };

  // Settings
  bool pageMode = false;  // only the page triggers move the focus, horizontally
  int highlightMode = kHighlight_Slide;
  float selectedTextOffsetX = 0.0f;  // of a focused push button; used only when the two offsets differ
  float normalTextOffsetX = 0.0f;
  VString moveSound = "auto";  // "auto" picks the page or the select sound; empty is silent
  VSmartPtr<VDlgControlBase> marker;
  bool hoverSelects = true;

  // State
  std::vector<VSmartPtr<VDlgControlBase>> items;
  int current = -1;          // index of the focused item
  float repeatTimer = 0.0f;  // seconds until a held direction moves the focus again
  IVGUIContext* context = nullptr;

  // Focus
  void Select(int index, bool instant);
  void SelectByName(std::string_view name);  // instantly; an empty name clears the focus
  void SelectInitial(bool includeDisabled);  // the top left item
  int MoveInDirection(int dx, int dy);       // returns the index that has the focus afterwards
  VSmartPtr<VDlgControlBase> GetCurrentItem() const { return GetItem(current); }  // or null
  VDlgControlBase* GetItem(int index) const;                                      // null for an index out of range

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
  VString name;  // ID name of the control that has just taken the focus or was confirmed; else empty
  bool confirmed = false;
};

// Appends the visible, enabled controls made from the template to the navigator and focuses the top left one.
void HighlightMenuControl(MenuNavigator& navigator, const VMenuItemCollection& controls, std::string_view templateName);
// Does nothing behind an unanswered modal dialog, nor while the items' own dialog fades out.
MenuChoice NavigateMenu(MenuNavigator& navigator, bool allowConfirm, bool mouseOnly, bool hoverNeedsMovement);

void ReadMenuDirection(int& dx, int& dy);  // arrow keys, d-pad or left stick; right and down are positive
int ReadMenuAxis(int axisTrigger, int plusTrigger, int minusTrigger);  // -1, 0 or 1
VRectanglef ExpandHitBox(const VRectanglef& box);                      // three times the size, same centre
