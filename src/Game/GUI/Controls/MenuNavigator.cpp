/*
 * Moves the focus through the items of a menu and returns what the user chose.
 * HighlightMenuControl collects the items and selects the first one; NavigateMenu is then meant to
 * run once per frame, since it counts down a timer by the frame's duration. It handles a suspended
 * menu, direction input, hovering and confirmation in this order, and the first that applies ends
 * the call. The focus reaches an item through Select, which also moves the marker.
 */
#include "Game/GUI/Controls/MenuNavigator.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Gui/Tween.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"

#include <limits>
#include <optional>

static constexpr float kDirectionRepeatTime = 0.3f;  // seconds

// Focus

VDlgControlBase* MenuNavigator::GetItem(int index) const
{
  // Null for an index outside the list is part of the contract: the loops below use it as their
  // end, and current is -1 while nothing has the focus.
  return index >= 0 && index < static_cast<int>(items.size()) ? items[static_cast<size_t>(index)].Get() : nullptr;
}

void MenuNavigator::Select(int index, bool instant)
{
  VDlgControlBase* item = GetItem(index);
  if (!item)
    return;
  // The previous item is null if nothing had the focus. An invalid index has already returned, so
  // it leaves the focus as it was.
  VDlgControlBase* previous = GetItem(std::exchange(current, index));
  if (!marker || instant)
  {
    // Deselecting comes first, because both pointers may be the same item, which must end up
    // selected.
    if (previous)
      previous->SetSelected(false);
    item->SetSelected(true);
  }
  if (!marker)
    return;

  // SelectByName hides the marker when it clears the focus, so the first item to get the focus
  // shows it again.
  if (!previous)
    marker->SetVisible(true);
  if (!instant)
  {
    AnimateFocusLook(previous, false);
    AnimateMarker(GetMarkerTarget(*item));
    AnimateFocusLook(item, true);
    return;
  }
  // Running tweens are dropped first, as they would move the marker away from the position set
  // below. A blink may have been stopped halfway, so its opacity is restored too.
  marker->ClearTweens();
  if (highlightMode == kHighlight_Blink)
    marker->SetAlpha(1.0f);
  marker->SetPosition(GetMarkerTarget(*item));
  SetFocusLook(previous, false);
  SetFocusLook(item, true);
}

void MenuNavigator::SelectByName(std::string_view name)
{
  // An empty name clears the focus. A name that no item has leaves it unchanged, and of several
  // items with the same name the first is taken.
  if (!name.empty())
  {
    for (int i = 0; GetItem(i); ++i)
      if (GetItem(i)->GetIDName() == name)
        return Select(i, true);
    return;
  }
  if (VDlgControlBase* previous = GetItem(current))
  {
    previous->SetSelected(false);
    SetFocusLook(previous, false);
  }
  current = -1;
  if (marker)
    marker->SetVisible(false);
}

void MenuNavigator::SelectInitial(bool includeDisabled)
{
  constexpr float kTolerance = 5.0f;  // items whose positions differ by less than this are in the same row or column
  // With the focus cleared, Select sees no previous item and shows the marker. If no item
  // qualifies, best stays -1 and the menu remains without a focus.
  current = -1;
  int best = -1;
  hkvVec2 bestPosition(1.0e6f, 1.0e6f);
  for (int i = 0; const VDlgControlBase* item = GetItem(i); ++i)
  {
    const hkvVec2 position = item->GetAbsPosition();
    // The highest row wins, and within it the leftmost item. For items at (100, 50), (40, 53) and
    // (10, 90), the second replaces the first, since it is only 3 lower and further left; the
    // third is 37 lower and is passed over.
    const bool isHigher = position.y < bestPosition.y - kTolerance;
    const bool isFurtherLeft = position.y - bestPosition.y < kTolerance && position.x < bestPosition.x - kTolerance;
    if ((item->IsEnabled() || includeDisabled) && (isHigher || isFurtherLeft))
    {
      best = i;
      bestPosition = position;
    }
  }
  Select(best, true);
}

int MenuNavigator::MoveInDirection(int dx, int dy)
{
  if (!GetItem(current) || (dx == 0 && dy == 0))
    return current;
  const hkvVec2 origin = GetItem(current)->GetAbsPosition();
  int best = current;
  float bestCost = std::numeric_limits<float>::max();
  for (int i = 0; const VDlgControlBase* item = GetItem(i); ++i)
  {
    const hkvVec2 way = item->GetAbsPosition() - origin;
    // An item must lie on the side of the movement; sideways distance only adds to its cost.
    // Moving down from (100, 100), an item at (130, 120) costs 50 and beats one directly below at
    // (100, 160), which costs 60. If costs are equal, the later item wins.
    const bool isAhead =
        (dx == 0 || static_cast<float>(dx) * way.x > 0.0f) && (dy == 0 || static_cast<float>(dy) * way.y > 0.0f);
    const float cost = std::abs(way.x) + std::abs(way.y);
    if (isAhead && cost <= bestCost)
    {
      best = i;
      bestCost = cost;
    }
  }
  if (best != current)
    Select(best, false);
  // The timer starts even if there was no item to move to, so a held direction is tried again only
  // after the pause.
  repeatTimer = kDirectionRepeatTime;
  return current;
}

// Highlighting the focus

void MenuNavigator::SetFocusLook(VDlgControlBase* item, bool focused) const
{
  auto* button = VCast<VPushButton>(item);
  if (!button)
    return;
  VTextStates& texts = button->Text();
  // Equal offsets or equal colours mean that the focus doesn't change this property, so the text
  // keeps what it has.
  if (selectedTextOffsetX != normalTextOffsetX)
    texts.SetOffset({focused ? selectedTextOffsetX : normalTextOffsetX, texts[kState_Normal].offset.y});
  if (texts.m_FocusedColor != texts.m_NormalColor)
    texts.SetColor(focused ? texts.m_FocusedColor : texts.m_NormalColor);
}

void MenuNavigator::AnimateFocusLook(VDlgControlBase* item, bool focused) const
{
  auto* button = VCast<VPushButton>(item);
  if (!button)
    return;
  const VTextStates& texts = button->Text();
  // The conditions match those in SetFocusLook, so that an animated and an instant change end with
  // the same look.
  if (texts.m_FocusedColor != texts.m_NormalColor)
    button->Animate<TextColorTween>(TweenMode::Replace, focused ? texts.m_FocusedColor : texts.m_NormalColor, 0.1f);
  const hkvVec2 offset(focused ? selectedTextOffsetX : normalTextOffsetX, texts[kState_Normal].offset.y);
  if (selectedTextOffsetX != normalTextOffsetX)
    button->Animate<OffsetTween>(TweenMode::Replace, offset, 0.3f, TweenInterpolation::Ease);
}

hkvVec2 MenuNavigator::GetMarkerTarget(const VDlgControlBase& item) const
{
  auto* button = VCast<VPushButton>(marker.Get());
  // The marker's text offset for the disabled state serves as its distance from the item. With an
  // offset of (-20, 4), an item at (200, 80) puts the marker at (180, 84). A marker that isn't a
  // push button is placed exactly at the item.
  return item.GetPosition() + (button ? button->Text()[kState_Disabled].offset : hkvVec2());
}

void MenuNavigator::AnimateMarker(hkvVec2 target) const
{
  constexpr float kSlideTime = 0.1f;
  constexpr float kBlinkTime = 0.02f;
  if (highlightMode == kHighlight_Slide)
    marker->Animate<PositionTween>(TweenMode::Replace, target, kSlideTime);
  if (highlightMode != kHighlight_Blink)
    return;
  // The order matters: the marker fades out, jumps while it is invisible and fades in at the new
  // item.
  marker->Animate<AlphaTween>(TweenMode::Queue, 0.0f, kBlinkTime);
  marker->Animate<PositionTween>(TweenMode::Queue, target, 0.0f);
  marker->Animate<AlphaTween>(TweenMode::Queue, 1.0f, kBlinkTime);
}

// Input and feedback

bool MenuNavigator::IsConfirmPressed(int index, bool mouseOnly) const
{
  const VDlgControlBase* item = GetItem(index);
  if (!item)
    return false;
  if (!context || !context->IsMouseActive())
    return !mouseOnly && IsTriggered(kTrigger_Confirm);
  // Enter counts wherever the cursor is, but the confirm trigger also reacts to the mouse button
  // and so needs the cursor over the item. The position is tested first, so that a click elsewhere
  // doesn't use up the press.
  return IsTriggered(kTrigger_Enter) ||
         (item->GetBoundingBox().Contains(context->GetMousePosition()) && IsTriggered(kTrigger_Confirm));
}

void MenuNavigator::PlayMoveFeedback() const
{
  // An empty name means no sound, but the pad still vibrates.
  if (moveSound == "auto")
    PlayMenuSound(pageMode ? kMenuSound_Page : kMenuSound_Select);
  else if (!moveSound.IsEmpty())
    PlayMenuSound(moveSound.AsChar());
  PlayMoveVibration();
}

int ReadMenuAxis(int axisTrigger, int plusTrigger, int minusTrigger)
{
  constexpr float kShortInterval = 0.05f;
  constexpr float kLongInterval = 0.2f;
  VaelInputMap& input = *GetInputMap();
  // The axis takes precedence, and the buttons are read only while it is zero. If both buttons are
  // held, plus wins.
  if (const float axis = input.GetTriggerState(axisTrigger); axis != 0.0f)
    return axis < 0.0f ? -1 : 1;
  if (input.GetTriggerWithRepeat(plusTrigger, kShortInterval, kLongInterval) != 0.0f)
    return 1;
  return input.GetTriggerWithRepeat(minusTrigger, kShortInterval, kLongInterval) != 0.0f ? -1 : 0;
}

void ReadMenuDirection(int& dx, int& dy)
{
  dy = ReadMenuAxis(kTrigger_MenuY, kTrigger_PadDownHeld, kTrigger_PadUpHeld);
  dx = ReadMenuAxis(kTrigger_MenuX, kTrigger_PadRightHeld, kTrigger_PadLeftHeld);
  // Vertical input wins, so the focus never moves diagonally.
  if (dy != 0)
    dx = 0;
  if (dx != 0 || dy != 0)
    return;
  // The stick is used only without other input, and only its stronger axis counts, from 0.5
  // upwards. The vertical sign is reversed because y grows downwards in menus: a stick at (0.3,
  // 0.8) gives dy = -1, which is up.
  const auto toStep = [](float axis) { return std::abs(axis) < 0.5f ? 0 : axis < 0.0f ? -1 : 1; };
  const hkvVec2 stick = GetInputMap()->GetMovementAxes(false);
  if (std::abs(stick.y) > std::abs(stick.x))
    dy = -toStep(stick.y);
  else
    dx = toStep(stick.x);
}

VRectanglef ExpandHitBox(const VRectanglef& box)
{
  // The box grows by its own size on each side and so becomes three times as wide and high: (10,
  // 10) to (30, 20) becomes (-10, 0) to (50, 30).
  return {box.min - box.GetSize(), box.max + box.GetSize()};
}

// Menus

void HighlightMenuControl(MenuNavigator& navigator, const VMenuItemCollection& controls, std::string_view templateName)
{
  for (VDlgControlBase* control : controls)
  {
    if (control->Template() != templateName || !control->IsVisible() || !control->IsEnabled())
      continue;
    // Items are appended to those already in the navigator, so calls for several templates can
    // build one menu.
    navigator.items.emplace_back(control);
    if (!navigator.context)
      navigator.context = GetWindowContext(*control);
  }
  navigator.SelectInitial(false);
}

namespace
{
// True if a message box is in front of the menu, unless the menu belongs to that message box.
bool IsMenuSuspended(const MenuNavigator& navigator)
{
  // The list must not be empty here; NavigateMenu has checked this before.
  const VWindowBase* root = navigator.items.front();
  while (root->GetOwner())
    root = root->GetOwner();
  // A dialog that is fading out takes no more input, so a choice can't be made twice. For the same
  // reason, a message box that is fading out no longer blocks the menu behind it.
  if (const auto* dialog = VCast<VDialog>(root); dialog && dialog->IsFadingOut())
    return true;
  const auto isUnanswered = [root](const VDialog* modal) { return modal && modal != root && !modal->IsFadingOut(); };
  return isUnanswered(MessageBoxDialog::GetCurrent()) ||
         (navigator.context && isUnanswered(navigator.context->GetModalDialog()));
}

VString GetFocusedName(const MenuNavigator& navigator)
{
  const VDlgControlBase* item = navigator.GetItem(navigator.current);
  return item ? item->GetIDName() : VString();
}

// Moves the focus in the direction of the input. Returns nothing if there was no such input.
std::optional<MenuChoice> FollowDirection(MenuNavigator& navigator)
{
  int dx = 0;
  int dy = 0;
  // If both page triggers arrive together, they cancel each other out.
  if (navigator.pageMode)
    dx = int{IsTriggered(kTrigger_NextPage)} - int{IsTriggered(kTrigger_PreviousPage)};
  else
    ReadMenuDirection(dx, dy);
  if (dx == 0 && dy == 0)
  {
    // Releasing the direction ends the pause, so quick taps each move the focus, while holding
    // repeats the step.
    navigator.repeatTimer = 0.0f;
    return std::nullopt;
  }
  if (navigator.repeatTimer > 0.0f)
    return std::nullopt;
  const int previous = navigator.current;
  if (navigator.MoveInDirection(dx, dy) != previous)
    navigator.PlayMoveFeedback();
  // This is returned even if the focus couldn't move, so the mouse and the confirm trigger are not
  // evaluated in this frame.
  return MenuChoice{GetFocusedName(navigator), false};
}

// Returns the index of the item under the mouse, or -1. If there are several, returns the one with the nearest centre.
// With needsMovement, a mouse cursor that was neither moved nor clicked is ignored.
int FindHoveredItem(const MenuNavigator& navigator, bool needsMovement)
{
  const bool isPointing = !needsMovement || VInput::HasCursorMoved() || IsMouseClicked();
  if (!navigator.context || !navigator.context->IsMouseActive() || !isPointing)
    return -1;
  const hkvVec2 mouse = navigator.context->GetMousePosition();
  int hovered = -1;
  float nearest = std::numeric_limits<float>::max();
  for (int i = 0; const VDlgControlBase* item = navigator.GetItem(i); ++i)
  {
    const VRectanglef box = item->GetBoundingBox();
    const hkvVec2 way = box.GetCenter() - mouse;
    // Boxes may overlap, so the centres decide. Squared distances are enough for the comparison.
    if (box.Contains(mouse) && way.Dot(way) < nearest)
    {
      hovered = i;
      nearest = way.Dot(way);
    }
  }
  return hovered;
}
}

MenuChoice NavigateMenu(MenuNavigator& navigator, bool allowConfirm, bool mouseOnly, bool hoverNeedsMovement)
{
  if (navigator.items.empty())
    return {};
  if (IsMenuSuspended(navigator))
  {
    // A direction that is still held when the message box closes must first wait out the pause, so
    // it doesn't move the focus at once.
    navigator.repeatTimer = kDirectionRepeatTime;
    return {};
  }
  // Unslowed time keeps the repeat rate constant when the game runs in slow motion.
  if (navigator.repeatTimer > 0.0f)
    navigator.repeatTimer -= Vision::GetTimer()->GetUnslowedTimeDifference();
  if (const std::optional<MenuChoice> choice = mouseOnly ? std::nullopt : FollowDirection(navigator))
    return *choice;

  const int hovered = FindHoveredItem(navigator, hoverNeedsMovement);
  const bool hoversOther = hovered >= 0 && hovered != navigator.current;
  const bool isClick = allowConfirm && hovered >= 0 && IsMouseClicked();
  // A click on another item must skip this branch, which would only move the focus and return
  // without confirming.
  if (hoversOther && navigator.hoverSelects && !isClick)
  {
    navigator.Select(hovered, false);
    navigator.PlayMoveFeedback();
    return {GetFocusedName(navigator), false};
  }

  // A click confirms the item under the cursor; a key confirms the focused item.
  if (!allowConfirm || !navigator.IsConfirmPressed(isClick ? hovered : navigator.current, mouseOnly))
    return {};
  // The focus has to move before the name is read: with item 0 focused and item 2 clicked, the
  // result must name item 2.
  if (isClick && hoversOther)
    navigator.Select(hovered, false);
  PlayConfirmVibration();
  return {GetFocusedName(navigator), true};
}
