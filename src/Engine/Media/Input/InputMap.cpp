/*
 * Turns the readings of keys, buttons and axes into one value for each numbered trigger. Update
 * evaluates the mappings once a frame, clears the consumed marks and moves the presses queued by
 * PressTrigger into the current frame. Readers then work on these stored values, so within a frame
 * a trigger changes only when it is consumed or when controls change hands. HoldBackControls and
 * ReturnControls do that handover between the game and a screen, through the isHeldBack mark of
 * each mapping.
 */
#include "Engine/Media/Input/InputMap.h"

#include "Engine/Base/ConsoleManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

void VInputMap::MapTrigger(int trigger, VInputDevice device, int controlCode, VTriggerKind kind, float scale,
                           float deadZone)
{
  AddMapping(trigger, {device, controlCode, kControl_None, kind, scale, deadZone});
}

void VInputMap::MapTriggerWithModifier(int trigger, int modifierCode, VInputDevice device, int controlCode,
                                       VTriggerKind kind)
{
  AddMapping(trigger, {device, controlCode, modifierCode, kind, 1.0f, 0.0f});
}

void VInputMap::AddMapping(int trigger, Mapping mapping)
{
  if (!FindTrigger(trigger))
    return;
  mapping.wasDown = mapping.ReadControl() != 0.0f;  // a control that is already held counts as no new press
  m_Triggers[trigger].mappings.push_back(mapping);
}

void VInputMap::ClearMappings()
{
  for (Trigger& trigger : m_Triggers)
    trigger.mappings.clear();
}

void VInputMap::Update()
{
  const IVConsoleManager* console = Vision::GetConsoleManager();
  const bool isKeyboardBlocked = console && console->IsOpen();
  for (Trigger& trigger : m_Triggers)
  {
    for (Mapping& mapping : trigger.mappings)
    {
      // A key that is released while the keyboard is blocked counts as released when the block ends.
      if (isKeyboardBlocked && mapping.device == VInputDevice::Keyboard)
        mapping.value = 0.0f;
      else
        mapping.Update();
    }
    trigger.isConsumed = false;
    // A press queued during frame 5 moves to delayed in the update of frame 6, and the update of
    // frame 7 replaces it with 0.
    trigger.delayed = std::exchange(trigger.nextDelayed, 0.0f);
  }
  m_AllConsumed = false;
}

// Without its modifier the control reads 0, so letting go of the modifier looks like a release of
// the control, and pressing it while the control is down looks like a press.
float VInputMap::Mapping::ReadControl() const
{
  if (modifier != kControl_None && VInput::GetControlValue(modifier) == 0.0f)
    return 0.0f;
  return VInput::GetControlValue(control, deadZone);
}

void VInputMap::Mapping::Update()
{
  const float read = ReadControl();
  const bool isDown = read != 0.0f;
  // The hold ends when the control reads 0 or is pressed anew. The second test catches a release
  // and a new press within one frame, where the reading does not drop to 0.
  isHeldBack = isHeldBack && isDown && !VInput::WentDown(control);
  if (isHeldBack)
    return;
  bool fires = false;
  switch (kind)
  {
    case VTriggerKind::Press:
      fires = isDown && (!wasDown || VInput::WentDown(control));
      break;
    case VTriggerKind::Held:
      fires = isDown;
      break;
    case VTriggerKind::Release:
      fires = wasDown && (!isDown || VInput::WentUp(control));
      break;
    case VTriggerKind::Axis:
      value = read * scale;
      return;
  }
  // The scale is the value of a firing trigger, so a scale of -1 lets a key drive the negative
  // side of an axis.
  value = fires ? scale : 0.0f;
  wasDown = isDown;
}

// Returns null for a number outside the range, which callers treat as a trigger that reads 0 and
// ignores requests.
const VInputMap::Trigger* VInputMap::FindTrigger(int trigger) const
{
  return trigger >= 0 && trigger < GetTriggerCount() ? &m_Triggers[trigger] : nullptr;
}

float VInputMap::PeekTriggerState(int trigger) const
{
  const Trigger* found = FindTrigger(trigger);
  if (!found || m_AllConsumed)
    return 0.0f;
  float state = found->isConsumed ? 0.0f : found->delayed;
  for (const Mapping& mapping : found->mappings)
  {
    // Consuming hides presses and releases, but held controls and axes still count. With values
    // 0.5 and -0.8 the result is -0.8; for equal magnitudes the earlier one stays.
    const bool counts = !found->isConsumed || !mapping.IsMomentary();
    if (counts && std::abs(mapping.value) > std::abs(state))
      state = mapping.value;
  }
  return state;
}

float VInputMap::GetTriggerState(int trigger)
{
  const float state = PeekTriggerState(trigger);
  if (m_ReadOnce && state != 0.0f)
    ConsumeTrigger(trigger);
  return state;
}

void VInputMap::ConsumeTrigger(int trigger)
{
  if (FindTrigger(trigger))
    m_Triggers[trigger].isConsumed = true;
}

void VInputMap::PressTrigger(int trigger)
{
  if (FindTrigger(trigger))
    m_Triggers[trigger].nextDelayed = 1.0f;
}

void VInputMap::ForgetDelayedPresses()
{
  for (Trigger& trigger : m_Triggers)
    trigger.delayed = trigger.nextDelayed = 0.0f;
}

void VInputMap::Mapping::HoldBack()
{
  if (IsMouseMovement() || ReadControl() == 0.0f)
    return;
  isHeldBack = true;
  wasDown = false;  // so that the control causes no release event later
  value = 0.0f;
}

void VInputMap::HoldBackControls()
{
  ForgetDelayedPresses();
  for (Trigger& trigger : m_Triggers)
    for (Mapping& mapping : trigger.mappings)
      mapping.HoldBack();
}

void VInputMap::ReturnControls(std::span<const int> screenTriggers)
{
  ForgetDelayedPresses();
  // Collect the screen's controls before the loop below clears isHeldBack: a control that is still
  // held back was pressed before the screen opened, and must go back to the game.
  std::vector<int> screenControls;
  for (const int trigger : screenTriggers)
    for (const Mapping& mapping : m_Triggers.at(static_cast<size_t>(trigger)).mappings)
      if (!mapping.isHeldBack)
        screenControls.push_back(mapping.control);
  for (Trigger& trigger : m_Triggers)
  {
    for (Mapping& mapping : trigger.mappings)
    {
      if (std::exchange(mapping.isHeldBack, false))
      {
        mapping.wasDown = true;  // it counts as held, not as a new press
        // Evaluate at once, so that a Held trigger has its value in this frame without waiting for
        // the next update.
        mapping.Update();
      }
      else if (std::ranges::find(screenControls, mapping.control) != screenControls.end())
        mapping.HoldBack();
    }
  }
}

void VInputMap::ConsumeAll(bool held)
{
  for (Trigger& trigger : m_Triggers)
    trigger.isConsumed = true;
  // A later call without held does not undo an earlier one with it.
  m_AllConsumed |= held;
}
