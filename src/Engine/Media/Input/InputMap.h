#pragma once

#include "Engine/Media/Input/Input.h"

#include <span>
#include <vector>

enum class VTriggerKind
{
  Press,    // not 0 only in the frame in which the control goes down
  Held,     // not 0 while the control is down
  Release,  // not 0 only in the frame in which the control comes up
  Axis,
};

// Maps controls to numbered triggers. A trigger takes the value of its mapping with the greatest magnitude, and keeps
// it for the whole frame.
class VInputMap
{
public:
  explicit VInputMap(int triggerCount) : m_Triggers(static_cast<size_t>(triggerCount)) {}
  virtual ~VInputMap() = default;

  void MapTrigger(int trigger, VInputDevice device, int controlCode, VTriggerKind kind, float scale = 1.0f,
                  float deadZone = 0.0f);
  // The control counts only while the modifier is held.
  void MapTriggerWithModifier(int trigger, int modifierCode, VInputDevice device, int controlCode, VTriggerKind kind);
  void ClearMappings();
  int GetTriggerCount() const { return static_cast<int>(m_Triggers.size()); }

  virtual void Update();  // call this once after each VInput::Update
  float GetTriggerState(int trigger);
  float PeekTriggerState(int trigger) const;  // reads without consuming

  // While this is on, reading a press or release consumes it for later readers.
  void SetReadOnce(bool readOnce) { m_ReadOnce = readOnce; }
  void ConsumeTrigger(int trigger);    // the trigger's presses and releases read 0 for the rest of the frame
  void ConsumeAll(bool held = false);  // if held is true, held controls read 0, too; both until the next update

  // Presses that nothing can answer yet. HoldBackControls and ReturnControls forget them.
  void PressTrigger(int trigger);  // the trigger counts as pressed in the next update

  // A press only counts on the screen on which the player has made it. Held controls that belong to another screen read
  // 0 until the player has released them. Mouse movement always counts.
  void HoldBackControls();  // call this when a screen opens: all held controls belong to the game before it
  // Call this when the game goes on: controls that were held back count again. Those that fire one of these triggers,
  // and were pressed on the screen, belong to the screen.
  void ReturnControls(std::span<const int> screenTriggers);

private:
  struct Mapping
  {
    VInputDevice device;
    int control;
    int modifier;
    VTriggerKind kind;
    float scale;
    float deadZone;
    bool wasDown = false;
    bool isHeldBack = false;  // the player pressed the control on another screen, and still holds it
    float value = 0.0f;

    bool IsMomentary() const { return kind == VTriggerKind::Press || kind == VTriggerKind::Release; }
    bool IsMouseMovement() const { return device == VInputDevice::Mouse && kind == VTriggerKind::Axis; }
    float ReadControl() const;
    void HoldBack();
    void Update();
  };
  struct Trigger
  {
    std::vector<Mapping> mappings;
    bool isConsumed = false;
    float delayed = 0.0f;      // the press of an earlier update that counts in this one
    float nextDelayed = 0.0f;  // the same for the next update
  };

  void AddMapping(int trigger, Mapping mapping);
  const Trigger* FindTrigger(int trigger) const;
  void ForgetDelayedPresses();

  std::vector<Trigger> m_Triggers;
  bool m_ReadOnce = false;
  bool m_AllConsumed = false;
};
