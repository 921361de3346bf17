#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Console/Input/CommandBindings.h"
#include "Game/Console/Input/VaelTriggers.h"

#include <array>

// The game's input map: the fixed pad, menu and mouse controls, plus the player's bindings.
class VaelInputMap : public VInputMap
{
public:
  VaelInputMap();  // reads the bindings from "input_default.txt" and "input_custom.cfg"
  ~VaelInputMap() override;

  void Update() override;

  // Reading
  // x points right, y forward. Keys give walking speed unless the run control is held.
  hkvVec2 GetMovementAxes(bool withWalkScaling = true);
  // Returns 1 when the trigger is pressed, and repeatedly while it is held. The intervals in seconds change from the
  // long one to the short one.
  float GetTriggerWithRepeat(int trigger, float shortInterval, float longInterval);
  // True once when a key, a mouse button or the pad's Start button is pressed and none was held before.
  bool AnyInputPressed();
  bool m_WasAnyInputHeld = false;  // state of AnyInputPressed
  int m_ActiveDevice = 0;          // device with the last input: 0 keyboard and mouse, 1 pad

  // Screens. Controls that the player has pressed for the game have no effect on a screen that opens, and the other way
  // round, until he releases them.
  // Call this when a screen opens. If it opens by itself, give the player some seconds to notice it; presses within
  // this time are still meant for the game.
  void BeginScreen(float secondsToNotice = 0.0f);
  bool IsScreenUnnoticed() const { return m_SecondsToNotice > 0.0f; }  // presses have no effect on it yet
  void ReturnToPlay();                                                 // call this when the game goes on

  // Commands
  CommandBindings m_CommandBindings;
  // Control 0 removes the binding. The bindings are saved immediately.
  void BindCommand(std::string_view commandName, VInputDevice device, int controlCode);
  int GetFirstControl(std::string_view commandName) const;  // 0 if there is none

  // Texts
  VString GetControlDisplayName(std::string_view controlName, bool shortForm = false) const;
  VString GetControlText(std::string_view controlName, bool shortForm = true) const;
  // If the text is the placeholder of a command or control, returns the name of that control on the active device.
  // Returns other texts unchanged.
  VString ResolveSign(const VString& text) const;

  // Vibrates the pad. The strength starts at the given value, 0 to 65535, and falls to 0 in each period of 1 /
  // frequency seconds.
  void PlayForceFeedback(int strength, float frequency, float seconds);
  void StopForceFeedback();

private:
  struct HeldTime
  {
    float now = -1.0f;  // seconds since the trigger was pressed; negative while it is released
    float before = -1.0f;
  };
  struct ForceFeedback
  {
    int strength = 0;
    float frequency = 0.0f;
    float seconds = 0.0f;  // remaining time; 0 without vibration
    float elapsed = 0.0f;
  };

  void RebuildMappings();
  void MapControl(const VaelTriggerRow& row, int control);
  void WriteCustomBindings() const;
  void MeasureHeldTimes(float seconds);
  void ShakePad(float seconds);

  CommandBindings m_DefaultBindings;
  float m_SecondsToNotice = 0.0f;  // remaining time in which presses don't count on the new screen
  std::array<HeldTime, kTriggerCount> m_HeldTimes;
  ForceFeedback m_ForceFeedback;
};

VaelInputMap* GetInputMap();                  // null until the game object has created it
VString GetControlCodeName(int controlCode);  // "?" unless it is a key or mouse button
bool DetectActivePad();         // returns true if the Start button of a pad is held, and makes that pad the active one
bool RequestShutdownOnAltF4();  // returns true if it has requested the shutdown
