#pragma once

// What a device reports, by the number that the input library gives it.
enum class VControlSource
{
  None,  // movement, wheel
  Key,
  MouseButton,
  PadButton,
  PadAxis
};

int FindControl(VControlSource source, int number);  // its control code; 0 for one that the game has no code for
int GetKeyScanCode(int keyCode);                     // 0 for a key code without key
