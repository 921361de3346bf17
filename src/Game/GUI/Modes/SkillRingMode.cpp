/*
 * Runs the skill ring: OnEnter opens the dialogs and selects the slot of the avatar's current
 * skill, ProcessInput turns stick or mouse directions into a slot, and a button then takes the
 * skill or assigns it to a quick slot. Both actions start a flying icon, and a quick slot receives
 * its skill when the flight is finished. Close queues the closing animation, and Update leaves the
 * mode once the tweens have ended. Code that touches the ring, the quick slots or the avatar
 * relies on IsUsable having been checked first.
 */
#include "Game/GUI/Modes/SkillRingMode.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Tween.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/SkillSlot.h"
#include "Game/GUI/Controls/SoundTween.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>
#include <numbers>

V_DEFINE_ABSTRACT_CLASS(SkillRingMode, GameMode, GameModule);

namespace
{
constexpr int kRingSlotCount = 8;
constexpr float kSlotAngle = std::numbers::pi_v<float> / 4.0f;
constexpr float kSlotSize = 92.0f;  // GUI units
constexpr float kCurrentSlotSize = 110.0f;
constexpr float kRingTime = 0.4f;  // seconds for opening and closing the ring, and for a flying icon
constexpr const char* kSound_Ring = "vael/sfx/menu/tutorial_hud";
constexpr const char* kSound_Assign = "vael/sfx/menu/ymenu_assignskill";

// Scales the whole dialog around its centre.
class RingScaleTween : public ValueTween<float>
{
public:
  using ValueTween::ValueTween;

private:
  // Reading x is enough, because SetValue gives both axes the same scale.
  float GetValue(VWindowBase& window) const override { return window.GetScale().x; }
  void SetValue(VWindowBase& window, float scale) const override { window.SetScale({scale, scale}); }
};

// Needs an avatar, so call it only after IsUsable has returned true.
SkillManager& GetSkills()
{
  return VaelGame::Get()->m_Avatar->GetSkillManager();
}

// Corrects the direction of a stick that is almost at a diagonal.
hkvVec2 SnapToDiagonal(hkvVec2 direction)
{
  constexpr float kTolerance = 0.12f, kSmallestLength = 0.6f;
  const float difference = std::abs(std::abs(direction.x) - std::abs(direction.y));
  if (difference >= kTolerance || std::hypot(direction.x, direction.y) <= kSmallestLength)
    return direction;
  return hkvVec2(std::copysign(1.0f, direction.x), std::copysign(1.0f, direction.y)) *
         (1.0f / std::numbers::sqrt2_v<float>);
}
}

SkillRingMode::SkillRingMode() = default;
SkillRingMode::~SkillRingMode() = default;

// Opening and closing

bool SkillRingMode::IsUsable() const
{
  // The help dialog is not required; code that uses it tests it separately.
  return m_Ring && m_QuickSlots && VaelGame::Get()->m_Avatar;
}

void SkillRingMode::OnEnter()
{
  GetVaelApp()->SetPlayGuiFlag(true);
  PlayMenuSound(kSound_Ring);
  m_IsClosing = false;
  m_AssignTarget = 0;
  m_FlyingSlot = -1;
  // With -1, the SelectSlot call below counts as a change even for slot 0, so the centre of the
  // ring is always initialised. It also suppresses the turning sound.
  m_CurrentSlot = -1;
  if (!m_Context)
    m_Context = CreateMenuGUIContext();
  OpenDialogs();
  if (!IsUsable())
    return;  // Update returns to the game
  // Must come before SelectSlot, which needs the slot centres that are measured here.
  ShowSkills();
  const Skill* selected = GetSkills().GetSelectedSkill();
  // Without a selected skill, or with one whose slot is beyond the ring, nothing is selected.
  SelectSlot(selected && selected->m_iSlot <= kRingSlotCount ? selected->m_iSlot : 0);
  // Slot 1 is at angle 0 and each further slot adds 45 degrees, so slot 3 gives 90 degrees.
  TurnSelector(m_CurrentSlot > 0 ? static_cast<float>(m_CurrentSlot - 1) * kSlotAngle : 0.0f);
  RefreshQuickSlots();
  m_Ring->SetScale({0.0f, 0.0f});
  m_Ring->Animate<RingScaleTween>(TweenMode::Queue, 1.0f, kRingTime);
  ShowDeviceHints();
}

void SkillRingMode::OpenDialogs()
{
  m_QuickSlots = m_Context->ShowDialog("GUI\\Dialogs\\SkillSelector.xml");
  m_Ring = m_Context->ShowDialog("GUI\\Dialogs\\SkillRing.xml");
  m_Help = m_Context->ShowDialog("GUI\\Dialogs\\SkillRing_Help.xml");
  if (m_QuickSlots)
  {
    m_QuickSlots->BringToFront();  // draws the quick slots above the ring, which darkens everything behind it
    SetItemVisible(*m_QuickSlots, "SELECTOR", false);
  }
  // Applies a text that was set before the help dialog existed.
  SetInfoText(m_InfoTextName);
}

void SkillRingMode::ShowSkills()
{
  for (int slot = 1; slot <= kRingSlotCount; ++slot)
  {
    const SkillSlot controls(m_Ring->Items(), slot);
    // The centres are stored at the normal size, so that ResizeSlot and the glare don't depend on
    // a slot's size or position in the middle of an animation.
    m_SlotCentres[static_cast<size_t>(slot - 1)] =
        controls.background.GetPosition() + controls.background.GetSize() * 0.5f;
    const Skill* skill = GetSkills().FindSkillBySlot(slot);
    const bool isAvailable = skill && skill->IsAvailable();
    for (VDlgControlBase* control : {&controls.background, &controls.icon, &controls.frame})
      control->SetEnabled(isAvailable);
    // A skill that is not available keeps its icon, but disabled. An empty slot shows no icon.
    controls.icon.SetVisible(skill != nullptr);
    controls.cooldown.SetVisible(false);
    if (!skill)
      continue;
    controls.ShowIcon(skill->m_Id.View());
    controls.ShowCooldownOf(*skill);
  }
}

void SkillRingMode::ShowDeviceHints()
{
  // The quick slots are assigned with the pad's cross, so they are hidden while the mouse is
  // active.
  const bool usesPad = !m_Context->IsMouseActive();
  m_QuickSlots->SetVisible(usesPad);
  if (!m_Help)
    return;
  SetItemVisible(*m_Help, "helpbuttons", usesPad);
  SetItemVisible(*m_Help, "helpkeys", !usesPad);
}

void SkillRingMode::SetInfoText(const VString& textId)
{
  m_InfoTextName = textId;
  if (m_Help)
    m_Help->Items().Require("help").SetTextId(m_InfoTextName);
}

void SkillRingMode::Close()
{
  if (m_IsClosing)
    return;
  m_IsClosing = true;
  if (m_Ring)
  {
    // Gives the icon time to arrive. The sound and the shrinking are queued behind this wait, so
    // they start together after it.
    if (m_Flyer)
      m_Ring->Animate<WaitTween>(TweenMode::Queue, kRingTime);
    m_Ring->Animate<SoundTween>(TweenMode::Queue, kSound_Ring);
    m_Ring->Animate<RingScaleTween>(TweenMode::Queue, 0.0f, kRingTime);
  }
  for (VDialog* dialog : {m_QuickSlots.Get(), m_Help.Get()})
    if (dialog)
      dialog->FadeOut();
  // The quick slots are kept, unlike the help: IsUsable requires them, and FinishFlight still has
  // to write to them.
  m_Help = nullptr;
}

void SkillRingMode::Update()
{
  // The flight counts as movement too, so the mode does not end before the icon has landed.
  const bool isMoving =
      IsUsable() && (m_Ring->HasTweens() || (m_Flyer && m_Flyer->Items().Require("flying_sk").HasTweens()));
  if (!IsUsable() || (m_IsClosing && !isMoving))
    GetGameModeManager()->SwitchMode(kGameMode_Play);
}

void SkillRingMode::OnLeave(GameMode* /*next*/)
{
  // A quick slot is written on landing, so an assignment still in flight would be lost here. This
  // must happen before the dialogs are closed.
  if (m_Flyer && IsUsable())
    FinishFlight();
  GetVaelApp()->SetPlayGuiFlag(false);
  CloseMenuDialogs(*m_Context);
  m_Ring = nullptr;
  m_Flyer = nullptr;
  m_QuickSlots = nullptr;
  m_Help = nullptr;
  m_InfoTextName = "";
}

// Input

void SkillRingMode::ProcessInput()
{
  if (!IsUsable())
    return;
  ShowDeviceHints();
  // Stays ahead of the test for closing, because an icon can still land while the ring closes.
  if (m_Flyer && !m_Flyer->Items().Require("flying_sk").HasTweens())
    FinishFlight();
  if (m_IsClosing)
    return;
  if (IsTriggered(kTrigger_Back))
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    return Close();
  }
  if (TakeSkillOnInput())
    return Close();
  PointAt(ReadPointer());
  // There is one set of flight data, so no new assignment starts during a flight.
  if (!m_Flyer)
    AssignOnInput();
}

// Returns true if the ring must close. The pad's Y button also closes it if there is no skill to take.
bool SkillRingMode::TakeSkillOnInput()
{
  const bool isPadY = IsTriggered(kTrigger_PadY);
  if (!isPadY && !IsTriggered(kTrigger_Confirm))
    return false;
  PlayConfirmVibration();
  const Skill* skill = FindAvailableSkill();
  // Confirm on an empty or unavailable slot leaves the ring open, whereas Y closes it.
  if (!skill)
    return isPadY;
  // Taking the skill that is already selected just closes the ring, without a flight.
  if (skill != GetSkills().GetSelectedSkill())
  {
    PlayMenuSound(kSound_Assign);
    StartFlyer(0);
    bool hasChanged = false;
    GetSkills().SelectSkillBySlot(m_CurrentSlot, hasChanged);
  }
  return true;
}

// Returns the direction in which the player points; x points right, y up.
hkvVec2 SkillRingMode::ReadPointer() const
{
  VaelInputMap& input = *GetInputMap();
  hkvVec2 direction(input.GetTriggerState(kTrigger_LookX), -input.GetTriggerState(kTrigger_LookY));
  // The movement stick is read when the look stick is exactly at zero.
  if (direction == hkvVec2())
    direction = input.GetMovementAxes(false);
  direction = SnapToDiagonal(direction);
  // A mouse that lies still gives no direction, so it does not override a slot chosen with the
  // stick.
  if (direction != hkvVec2() || !m_Context->IsMouseActive() || !VInput::HasCursorMoved())
    return direction;
  const hkvVec2 offset = m_Context->GetMousePosition() - m_Context->GetClientSize() * 0.5f;
  const float length = std::hypot(offset.x, offset.y);
  // Flips y to point up and scales to length 1: an offset of (30, -40) becomes (0.6, 0.8). The
  // larger part of such a vector is at least 0.71, so the mouse always passes the dead zone. Right
  // at the centre there is no usable direction.
  return length > 1.0f ? hkvVec2(offset.x, -offset.y) * (1.0f / length) : hkvVec2();
}

void SkillRingMode::PointAt(hkvVec2 direction)
{
  constexpr float kDeadZone = 0.5f, kFullTurn = 2.0f * std::numbers::pi_v<float>;
  if (std::abs(direction.x) <= kDeadZone && std::abs(direction.y) <= kDeadZone)
    return;
  // Swapping the arguments of atan2 measures clockwise from the top; subtracting one slot puts
  // zero at slot 1 in the upper right.
  const float angle = std::atan2(direction.x, direction.y) - kSlotAngle;
  // Adding half a slot centres the sectors on the slots, and the full turn keeps the value
  // positive. Pointing right gives 45 + 22.5 = 67.5 degrees, thus slot 2; pointing up gives -45 +
  // 22.5 + 360 = 337.5 degrees, thus slot 8.
  const float fromFirstEdge = std::fmod(angle + 0.5f * kSlotAngle + kFullTurn, kFullTurn);
  SelectSlot(1 + static_cast<int>(fromFirstEdge / kSlotAngle) % kRingSlotCount);
  if (angle != m_PointerAngle)
    TurnSelector(angle);
}

// Assigns the current skill to a quick slot with the pad's cross. If the slot contains this skill already, it is
// cleared.
void SkillRingMode::AssignOnInput()
{
  // The order defines the numbers of the quick slots: right is 1, down 2, left 3 and up 4. If
  // several are pressed at once, the first in this list wins.
  static constexpr int kTriggers[kQuickSlotCount] = {kTrigger_PadRight, kTrigger_PadDown, kTrigger_PadLeft,
                                                     kTrigger_PadUp};
  const auto pressed = std::ranges::find_if(kTriggers, IsTriggered);
  if (pressed == std::end(kTriggers))
    return;
  Avatar& avatar = *VaelGame::Get()->m_Avatar;
  const int target = 1 + static_cast<int>(pressed - std::begin(kTriggers));
  if (FindAvailableSkill() && GetQuickSlot(avatar, target) != m_CurrentSlot)
  {
    // Removes the skill from its old place, so it is in one quick slot at most. If skill 5 moves
    // from quick slot 1 to 2, slot 1 becomes 0 now, and slot 2 becomes 5 when the icon lands.
    for (int quickSlot = 1; quickSlot <= kQuickSlotCount; ++quickSlot)
      if (GetQuickSlot(avatar, quickSlot) == m_CurrentSlot)
        GetQuickSlot(avatar, quickSlot) = 0;
    StartFlyer(target);
  }
  else
    GetQuickSlot(avatar, target) = 0;
  RefreshQuickSlots();
  if (!m_IsClosing)
    PlayMenuSound(kSound_Assign);
}

// The ring

Skill* SkillRingMode::FindAvailableSkill() const
{
  Skill* skill = m_CurrentSlot > 0 ? GetSkills().FindSkillBySlot(m_CurrentSlot) : nullptr;
  return skill && skill->IsAvailable() ? skill : nullptr;
}

void SkillRingMode::SelectSlot(int slot)
{
  if (slot == m_CurrentSlot)
    return;
  if (m_CurrentSlot > 0)
  {
    PlayMenuSound("vael/sfx/menu/ymenu_turnwheel");
    ResizeSlot(m_CurrentSlot, kSlotSize);
  }
  m_CurrentSlot = slot;
  // Hidden first, because ShowCurrentSkill returns early for a slot without a skill.
  SetItemVisible(*m_Ring, "glare", false);
  ShowCurrentSkill();
}

// Changes the size of a slot. The cooldown covers its lower part.
void SkillRingMode::ResizeSlot(int slot, float size)
{
  constexpr float kTime = 0.1f;  // seconds
  const SkillSlot controls(m_Ring->Items(), slot);
  const hkvVec2 centre = m_SlotCentres[static_cast<size_t>(slot - 1)];
  const hkvVec2 cooldown = controls.cooldown.GetSize();
  const auto resize = [&](VDlgControlBase& control, float heightShare) {
    const hkvVec2 newSize(size, size * heightShare);
    control.Animate<SizeTween>(TweenMode::Replace, newSize, kTime);
    // Aligns the control with the slot's lower edge. At size 110 and a share of 0.5, the height is
    // 55 and the top lies at the centre, so the lower half is covered; a share of 1 covers the
    // whole slot.
    control.Animate<PositionTween>(TweenMode::Replace, centre + hkvVec2(-0.5f * size, 0.5f * size - newSize.y), kTime);
  };
  for (VDlgControlBase* control : {&controls.background, &controls.icon, &controls.frame})
    resize(*control, 1.0f);
  // Height divided by width is the share of the cooldown, which must survive the change of size.
  // The test avoids a division by zero.
  resize(controls.cooldown, cooldown.x > 0.0f ? cooldown.y / cooldown.x : 0.0f);
}

void SkillRingMode::ShowCurrentSkill()
{
  VMenuItemCollection& items = m_Ring->Items();
  const SkillSlot centre(items, "_");
  const Skill* skill = m_CurrentSlot > 0 ? GetSkills().FindSkillBySlot(m_CurrentSlot) : nullptr;
  for (VDlgControlBase* control : {&centre.background, &centre.icon, &centre.frame})
    control->SetVisible(skill != nullptr);
  centre.cooldown.SetVisible(false);
  items.Require("TEXT").SetText("");
  items.Require("hotkey").SetText("");
  if (!skill)
    return;

  // Enlarges just slots that contain a skill; an empty one keeps its normal size.
  ResizeSlot(m_CurrentSlot, kCurrentSlotSize);
  VDlgControlBase& glare = items.Require("glare");
  glare.SetPosition(m_SlotCentres[static_cast<size_t>(m_CurrentSlot - 1)] - glare.GetSize() * 0.5f);
  glare.SetVisible(skill->IsAvailable());
  centre.icon.SetEnabled(skill->IsAvailable());
  centre.frame.SetEnabled(skill->IsAvailable());
  centre.ShowIcon(skill->m_Id.View());
  centre.ShowCooldownOf(*skill);
  const TextTable& texts = GetGameGlobals()->GetTexts();
  items.Require("TEXT").SetText(texts.GetText("ui_skills_" + skill->m_Id));
  if (m_Context->IsMouseActive())
  {
    const int control = GetInputMap()->GetFirstControl(FormatString("cmd_select_skill_%i", m_CurrentSlot).View());
    const VString key = GetInputMap()->GetControlText(GetControlCodeName(control).View());
    items.Require("hotkey").SetText(texts.GetTextWithArgument("ui_hotkey", key));
  }
  PlayMoveVibration();
}

void SkillRingMode::TurnSelector(float radians)
{
  m_PointerAngle = radians;
  VMenuItemCollection& items = m_Ring->Items();
  RotateControlOnRing(items.Require("_bg"), m_SelectorTransform, items.Require("SELECTOR"), radians);
}

// The flying icon

void SkillRingMode::StartFlyer(int assignTarget)
{
  // Completes the previous flight before its target and slot are overwritten below.
  if (m_Flyer)
    FinishFlight();
  m_AssignTarget = assignTarget;
  m_FlyingSlot = m_CurrentSlot;
  m_Flyer = m_Context->ShowDialog("GUI\\Dialogs\\SkillRing_Flyer.xml");
  // Without the dialog, the assignment takes effect at once; the target and slot are already set
  // for this.
  if (!m_Flyer)
    return FinishFlight();
  const SkillSlot start(m_Ring->Items(), m_CurrentSlot);
  const hkvVec2 target =
      assignTarget == 0 ? kSkillInHand : SkillSlot(m_QuickSlots->Items(), assignTarget).icon.GetAbsPosition();
  VDlgControlBase& icon = m_Flyer->Items().Require("flying_sk");
  // Converts absolute positions into ones relative to the flyer's dialog, as for the target below.
  icon.SetPosition(start.icon.GetAbsPosition() - m_Flyer->GetPosition());
  icon.SetVisible(true);
  // Both callers have made sure that the current slot has an available skill; otherwise this would
  // dereference null.
  SetSkillIcon(icon, FindAvailableSkill()->m_Id.View());
  icon.Animate<PositionTween>(TweenMode::Replace, target - m_Flyer->GetPosition(), kRingTime, TweenInterpolation::Ease);
  FlashSlot(start.background, 2);
}

void SkillRingMode::FinishFlight()
{
  if (m_AssignTarget != 0 && m_FlyingSlot > 0)
  {
    // Uses the slot stored at the start, since the player may have pointed at another one during
    // the flight.
    GetQuickSlot(*VaelGame::Get()->m_Avatar, m_AssignTarget) = m_FlyingSlot;
    FlashSlot(SkillSlot(m_QuickSlots->Items(), m_AssignTarget).background, 1);
  }
  else
  {
    GetGUIIngame()->m_Gauges.FadeRefreshSkillIcon();
    GetGUIIngame()->m_Gauges.FlickerSkillIcon();
  }
  m_AssignTarget = 0;
  m_FlyingSlot = -1;
  if (m_Flyer)
    m_Flyer->Close();
  m_Flyer = nullptr;
  RefreshQuickSlots();
}

void SkillRingMode::RefreshQuickSlots()
{
  for (int quickSlot = 1; quickSlot <= kQuickSlotCount; ++quickSlot)
  {
    const SkillSlot controls(m_QuickSlots->Items(), quickSlot);
    const Skill* skill = FindQuickSkill(*VaelGame::Get()->m_Avatar, quickSlot);
    const bool isAvailable = skill && skill->IsAvailable();
    controls.background.SetEnabled(isAvailable);
    controls.frame.SetEnabled(isAvailable);
    // Unlike in the ring, the icon of an unavailable skill is hidden here.
    controls.icon.SetVisible(isAvailable);
    controls.cooldown.SetVisible(false);
    if (!skill)
      continue;
    controls.ShowIcon(skill->m_Id.View());
    controls.ShowCooldownOf(*skill);
  }
}
