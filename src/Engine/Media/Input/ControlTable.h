#pragma once

// The kind of device input that a control is read from.
enum class VControlSource
{
  None,  // mouse movement and wheel
  Key,
  MouseButton,
  PadButton,
  PadAxis
};

int FindControl(VControlSource source, int number);  // returns the control code, or 0 if the game has none for it
int GetKeyScanCode(int keyCode);                     // 0 for an unassigned key code
