#pragma once

#include "Engine/Render/Device/VideoDevice.h"

// A picture size that the options offer.
struct ListedDisplayMode
{
  int width = 0;
  int height = 0;
  int refreshRate = 0;
  VString name;  // with its shape: "1920x1080@60Hz (16:9)"
};
std::vector<ListedDisplayMode> ListDisplayModes(const std::vector<VVideoMode>& adapterModes);  // the largest first

// The settings of the display
VVideoConfig GetVideoSettings();
void StoreVideoSettings(const VVideoConfig& config);
void ApplyFirstStartSettings();  // once the window is open; lowers the start values for a software driver
int GetStereoModeSetting();      // 0 none, 1 to 6 stereo pictures, 7 a head-mounted display
float GetToneMappingBrightness(float brightness);  // what the tone mapping takes for the player's 0 to 2

// 0 gives the mouse to the game; 1 frees it, with a cursor for the interface. Dialogs put the old mode back.
void ApplyMouseMode(int mode);
int GetMouseMode();

bool TakeScreenShot(const VString& fileName);  // into the folder for them; false after a warning
void TakeNextScreenShot();                     // under the first free number
