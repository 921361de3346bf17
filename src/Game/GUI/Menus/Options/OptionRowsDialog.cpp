/*
 * Runs the rows of an options page: it tracks the focus, turns keys, pad and mouse into value
 * changes and animates the result. Each tick first checks whether the player leaves, then moves
 * the focus, and then passes a change to the derived class through ChangeRow. That class calls
 * back into BeginValueStep for choices, or PlaySliderSound and MoveSlider for sliders. Dragging a
 * tick bar reaches ChangeRow through a callback instead. Controls are found by name, as the row's
 * ID plus a suffix.
 */
#include "Game/GUI/Menus/Options/OptionRowsDialog.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Tween.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/GUI/MenuHelpers.h"

#include <algorithm>

static constexpr const char* kRowTemplate = "OptionLabel";
static constexpr const char* kValueStepSound = "vael/sfx/menu/options_horizontalswitch";
// Time between two steps of a value, and between two sounds of a slider.
static constexpr float kValueStepSeconds = 0.3f;

void OptionRowsDialog::SetUpRows(const VString& focusName)
{
  HighlightMenuControl(m_Rows, Items(), kRowTemplate);
  if (!focusName.IsEmpty())
    m_Rows.SelectByName(focusName);
  // All rows are dimmed before the current one is lit, because each call of HighlightRow also
  // replaces the arrow pointers. The focused row must be the last one.
  for (const VDlgControlBase* row : m_Rows.items)
    HighlightRow(row->GetIDName(), false);
  m_CurrentRow = m_Rows.GetCurrentItem();
  if (m_CurrentRow)
    HighlightRow(m_CurrentRow->GetIDName(), true);
  RefreshRows();
  BindTickBars(Items());
}

// Controls

std::vector<VString> OptionRowsDialog::GetRowNames()
{
  std::vector<VString> names;
  for (const VDlgControlBase* control : Items())
    if (control->Template() == kRowTemplate)
      names.push_back(control->GetIDName());
  return names;
}

VDlgControlBase* OptionRowsDialog::FindSliderPart(const VString& row, const char* suffix)
{
  // The parts of a slider are inside a container. For the row "fov" and the suffix "_number", this
  // looks for "fov_number" in "fov_slider".
  auto* slider = Items().FindItem<VItemContainer>(row + "_slider");
  return slider ? slider->Items().FindItem(row + suffix) : nullptr;
}

ProgressTickBar* OptionRowsDialog::FindTickBar(const VString& row)
{
  // Rows with choices have a text named "R_value" outside such a container, so it isn't found
  // here. This is how the code tells sliders from choices.
  return VCast<ProgressTickBar>(FindSliderPart(row, "_value"));
}

// Frame

void OptionRowsDialog::OnMenuTick(float seconds)
{
  // Must be set before the input is handled, since derived classes scale the movement of held
  // sliders by it.
  m_FrameTime = seconds;
  for (const char* control : {"ok_button", "cancel_button", "back_button"})
    SetItemVisible(*this, control, IsMouseActive(*this));
  const bool isOnControls = m_CurrentRow && m_CurrentRow->GetIDName() == "controls";
  SetItemVisible(*this, "back", !isOnControls && !IsMouseActive(*this));
  SetItemVisible(*this, "back_and_select", isOnControls && !IsMouseActive(*this));
  // Once the dialog is being left, the rows get no more input in this tick.
  if (HandleLeaving())
    return;

  const MenuChoice choice = NavigateMenu(m_Rows, true, false, true);
  if (!choice.name.IsEmpty())
    OnRowFocused(choice.name, choice.confirmed);

  // Both timers run down to zero before the input is read, so a step is possible in the same tick
  // in which its timer expires.
  m_CycleCooldown = std::max(m_CycleCooldown - seconds, 0.0f);
  m_SliderSoundCooldown = std::max(m_SliderSoundCooldown - seconds, 0.0f);
  const int direction = m_CurrentRow ? HandleValueInput(choice.confirmed) : 0;
  if (m_LeftArrow)
    m_LeftArrow->SetSelected(direction < 0);
  if (m_RightArrow)
    m_RightArrow->SetSelected(direction > 0);
}

bool OptionRowsDialog::HandleLeaving()
{
  const bool isCancelled = TakeButtonClick(Items(), "cancel_button");
  if (!isCancelled && !IsBackRequested() && !TakeButtonClick(Items(), "ok_button"))
    return false;
  // Only the cancel button reverts. All three ways out then end in Accept, and the back command
  // keeps the changes just as the OK button does.
  if (isCancelled)
    Revert();
  Accept();
  return true;
}

// Focus

void OptionRowsDialog::OnRowFocused(const VString& row, bool isConfirmed)
{
  if (m_CurrentRow != m_Rows.GetCurrentItem())
  {
    // The old row goes first, because the arrow pointers must end up on the new one.
    if (m_CurrentRow)
      HighlightRow(m_CurrentRow->GetIDName(), false);
    m_CurrentRow = m_Rows.GetCurrentItem();
    HighlightRow(row, true);
  }
  if (isConfirmed)
    OnRowConfirmed(row);
}

void OptionRowsDialog::HighlightRow(const VString& row, bool isOn)
{
  for (const char* suffix : {"", "_dash", "_value"})
    SetTextColor(Items().FindItem(row + suffix), isOn ? kRowColor_Focused : kRowColor_Dim);
  if (VDlgControlBase* help = Items().FindItem(row + "_help"))
    help->Animate<AlphaTween>(TweenMode::Replace, isOn ? 1.0f : 0.0f, 0.3f);

  if (ProgressTickBar* bar = FindTickBar(row))
    bar->SetAlpha(isOn ? 1.0f : 0.3f);
  // The pointers follow the row of the latest call, even if it was dimmed, and become null for
  // rows without a slider.
  m_LeftArrow = FindSliderPart(row, "_left");
  m_RightArrow = FindSliderPart(row, "_right");
  for (VDlgControlBase* arrow : {m_LeftArrow, m_RightArrow})
  {
    if (!arrow)
      continue;
    arrow->SetSelected(false);
    arrow->SetAlpha(isOn ? 0.25f : 0.05f);
  }
}

// Changing values

int OptionRowsDialog::HandleValueInput(bool isConfirmed)
{
  // The caller makes sure that there is a current row.
  const VString& row = m_CurrentRow->GetIDName();
  const bool isRightClick = IsMouseActive(*this) && IsTriggered(kTrigger_MouseRight);
  int direction = 0;
  int vertical = 0;
  ReadMenuDirection(direction, vertical);
  // Clicks and confirmation count only if no direction is held.
  if (direction == 0 && (isConfirmed || isRightClick))
  {
    if (FindTickBar(row))
      return ClickSliderArrow(row);
    // A right click on the row steps back, and confirming steps forward. A right click elsewhere
    // gives 0 unless the row is also confirmed, so nothing changes.
    direction = isRightClick && IsMouseInside(*m_CurrentRow) ? -1 : int{isConfirmed};
  }
  // Without a delta, the derived class decides how far a step goes.
  if (direction != 0)
    ChangeRow(row, direction, std::nullopt);
  return direction;
}

int OptionRowsDialog::ClickSliderArrow(const VString& row)
{
  const auto isHit = [](VDlgControlBase* arrow) { return arrow && IsMouseInside(*arrow); };
  const int direction = isHit(m_LeftArrow) ? -1 : int{isHit(m_RightArrow)};
  if (direction == 0)
    return 0;

  VDlgControlBase& arrow = direction < 0 ? *m_LeftArrow : *m_RightArrow;
  // Tweens left from an earlier click are removed, so that the flash starts anew. It takes 0.2
  // seconds: 0.05 to light up, 0.1 to wait and 0.05 to fade.
  arrow.ClearTweens();
  arrow.Animate<AlphaTween>(TweenMode::Queue, 1.0f, 0.05f);
  arrow.Animate<WaitTween>(TweenMode::Queue, 0.1f);
  arrow.Animate<AlphaTween>(TweenMode::Queue, 13.0f / 255.0f, 0.05f);
  // Clears the timer so that each click is heard, even if clicks follow each other faster than the
  // sound's limit.
  m_SliderSoundCooldown = 0.0f;
  // A click moves the bar by one whole increment, regardless of the frame time. The bar exists, as
  // HandleValueInput has checked it.
  ChangeRow(row, direction, static_cast<float>(direction) * FindTickBar(row)->GetIncrement());
  return direction;
}

bool OptionRowsDialog::BeginValueStep(const VString& row, int direction)
{
  // Holding a direction thus gives a step every 0.3 seconds. Callers must change the label only
  // after this method, since the animation copies the text that is still shown.
  if (m_CycleCooldown > 0.0f)
    return false;
  m_CycleCooldown = kValueStepSeconds;
  PlayMenuSound(kValueStepSound);
  AnimateValueStep(GetValueLabel(row), direction);
  return true;
}

// Animates a changed value. The item "rotator" moves the old text away while the new one comes in from the other side.
void OptionRowsDialog::AnimateValueStep(VDlgControlBase& value, int direction)
{
  VDlgControlBase* rotator = Items().FindItem("rotator");
  if (!rotator || !value.GetTextStates())
    return;
  // The start position is used, not the current one, which may still be shifted by a running
  // animation. Otherwise, quick steps could move the text away bit by bit.
  const hkvVec2 home = value.GetStartPosition();
  // For direction 1, the new text comes in from 30 units to the right, while the old one leaves to
  // the left.
  const hkvVec2 shift(static_cast<float>(direction) * 30.0f, 0.0f);

  rotator->SetPosition(home);
  rotator->SetText(value.GetText());
  SetTextColor(rotator, (*value.GetTextStates())[value.GetCurrentState()].color);
  rotator->SetAlpha(1.0f);
  rotator->Animate<PositionTween>(TweenMode::Parallel, home - shift, 0.05f);
  rotator->Animate<AlphaTween>(TweenMode::Parallel, 0.0f, 0.1f, TweenInterpolation::Ease);

  value.SetPosition(home + shift);
  value.SetAlpha(0.0f);
  value.Animate<PositionTween>(TweenMode::Parallel, home, 0.1f);
  value.Animate<AlphaTween>(TweenMode::Parallel, 1.0f, 0.1f, TweenInterpolation::Ease);
}

void OptionRowsDialog::PlaySliderSound()
{
  if (m_SliderSoundCooldown > 0.0f)
    return;
  PlayMenuSound(kValueStepSound);
  m_SliderSoundCooldown = kValueStepSeconds;
}

float OptionRowsDialog::MoveSlider(ProgressTickBar& bar, float value)
{
  // NaN would pass through std::clamp, because its comparisons are all false, so it is replaced by
  // the minimum.
  bar.SetValue(std::isnan(value) ? bar.min : std::clamp(value, bar.min, bar.max));
  return bar.value;
}

void OptionRowsDialog::BindTickBars(const VMenuItemCollection& controls)
{
  for (VDlgControlBase* control : controls)
  {
    // Tick bars are nested in slider containers, hence the recursion. The callback holds a plain
    // pointer to this dialog and must not be called after the dialog is gone.
    if (auto* bar = VCast<ProgressTickBar>(control))
      bar->onValueChanged = [this](const ProgressTickBar& changed, float value) { OnTickBarChanged(changed, value); };
    else if (control->GetItems())
      BindTickBars(*control->GetItems());
  }
}

void OptionRowsDialog::OnTickBarChanged(const ProgressTickBar& bar, float value)
{
  constexpr std::string_view kSuffix = "_value";
  std::string_view row = bar.GetIDName();
  // Turns the bar's name back into that of its row, such as "fov_value" into "fov".
  if (row.ends_with(kSuffix))
    row.remove_suffix(kSuffix.size());
  // The bar must still have its old value here, as the change is passed on as a difference. If it
  // is at 60 and dragged to 75, the delta is 15, which the slider code adds to 60 again. A menu
  // that fades out ignores the drag.
  if (!IsFadingOut())
    ChangeRow(row, 0, value - bar.value);
}
