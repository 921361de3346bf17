#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Console/Input/CommandBindings.h"
#include "Game/Console/Input/VaelTriggers.h"

#include <array>

// The game's triggers: fixed controls of pad, menus and mouse, and what the player has bound to the commands.
class VaelInputMap : public VInputMap
{
public:
  VaelInputMap();  // with the bindings of "input_default.txt" and "input_custom.cfg"
  ~VaelInputMap() override;

  void Update() override;

  // Reading
  hkvVec2 GetMovementAxes(bool withWalkScaling = true);  // x right, y forward; by key a walk unless running
  // Fires at once and then again while the trigger is held, from the long interval on ever sooner; in seconds.
  float GetTriggerWithRepeat(int trigger, float shortInterval, float longInterval);
  bool AnyInputPressed();          // once, when a key, mouse button or pad's start is held after none was
  bool m_WasAnyInputHeld = false;  // the latch behind it
  int m_ActiveDevice = 0;          // the one that gave input last: 0 keyboard and mouse, 1 pad

  // Commands
  CommandBindings m_CommandBindings;
  void BindCommand(std::string_view commandName, VInputDevice device, int controlCode);  // 0 unbinds; written at once
  int GetFirstControl(std::string_view commandName) const;                               // 0 without one

  // Texts
  VString GetControlDisplayName(std::string_view controlName, bool shortForm = false) const;
  VString GetControlText(std::string_view controlName, bool shortForm = true) const;
  // A text that is one sign for a command or control gives what stands for it on the device in use; others stay.
  VString ResolveSign(const VString& text) const;

  // Pad vibration that starts at the strength, 0 to 65535, and falls over each period of 1 / frequency seconds.
  void PlayForceFeedback(int strength, float frequency, float seconds);
  void StopForceFeedback();

private:
  struct HeldTime
  {
    float now = -1.0f;  // seconds since it began to fire, negative while it doesn't
    float before = -1.0f;
  };
  struct ForceFeedback
  {
    int strength = 0;
    float frequency = 0.0f;
    float seconds = 0.0f;  // 0 while nothing shakes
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
VString GetControlCodeName(int controlCode);  // of keyboard and mouse; else "?"
bool DetectActivePad();                       // true while a pad's start is held; that one becomes the active pad
bool RequestShutdownOnAltF4();                // true when the program will end
