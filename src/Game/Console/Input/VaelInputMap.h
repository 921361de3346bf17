#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Console/Input/CommandBindings.h"
#include "Game/Console/Input/VaelTriggers.h"

#include <array>

// The game's input map: the fixed pad, menu and mouse controls, plus the player's bindings.
class VaelInputMap : public VInputMap
{
public:
  VaelInputMap();  // with the bindings of "input_default.txt" and "input_custom.cfg"
  ~VaelInputMap() override;

  void Update() override;

  // Reading
  // x right, y forward; keys give walking speed unless run is held.
  hkvVec2 GetMovementAxes(bool withWalkScaling = true);
  hkvVec2 GetMenuAxes();  // x right, y up: left stick, arrow keys and the keys for moving
  // Auto-repeat: fires on the press and again while the trigger is held, speeding up from the long interval to the
  // short one, in seconds.
  float GetTriggerWithRepeat(int trigger, float shortInterval, float longInterval);
  bool AnyInputPressed();  // true once when a key, mouse button or the pad's Start goes down after none was held
  bool m_WasAnyInputHeld = false;  // the latch of AnyInputPressed
  int m_ActiveDevice = 0;          // the one that gave input last: 0 keyboard and mouse, 1 pad

  // Commands
  CommandBindings m_CommandBindings;
  // Control 0 unbinds; saves the bindings immediately.
  void BindCommand(std::string_view commandName, VInputDevice device, int controlCode);
  int GetFirstControl(std::string_view commandName) const;  // 0 without one
  // The text ID of another thing that the control does in play; "" for none.
  VString FindOtherUse(std::string_view commandName, int controlCode) const;

  // Texts
  VString GetControlDisplayName(std::string_view controlName, bool shortForm = false) const;
  VString GetControlText(std::string_view controlName, bool shortForm = true) const;
  // If the text is a placeholder for a command or control, returns its label for the active device; other text is
  // returned unchanged.
  VString ResolveSign(const VString& text) const;

  // Vibrates the pad in a sawtooth that starts at the strength, 0 to 65535, and falls over each period of 1 / frequency
  // seconds.
  void PlayForceFeedback(int strength, float frequency, float seconds);
  void StopForceFeedback();

private:
  struct HeldTime
  {
    float now = -1.0f;  // seconds since it first fired; negative while it is released
    float before = -1.0f;
  };
  struct ForceFeedback
  {
    int strength = 0;
    float frequency = 0.0f;
    float seconds = 0.0f;  // 0 while there is no vibration
    float elapsed = 0.0f;
  };

  void RebuildMappings();
  void MapControl(const VaelTriggerRow& row, int control);
  void WriteCustomBindings() const;
  void MeasureHeldTimes(float seconds);
  void ShakePad(float seconds);

  CommandBindings m_DefaultBindings;
  std::array<HeldTime, kTriggerCount> m_HeldTimes;
  ForceFeedback m_ForceFeedback;
};

VaelInputMap* GetInputMap();                  // null before the game object has one
VString GetControlCodeName(int controlCode);  // for keyboard and mouse; otherwise "?"
bool DetectActivePad();                       // if a pad's Start is held, makes it the active pad and returns true
bool RequestShutdownOnAltF4();                // returns true if it requested the shutdown
