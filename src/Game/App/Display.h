#pragma once

#include "Engine/Render/Device/VideoDevice.h"

// A resolution offered in the options.
struct ListedDisplayMode
{
  int width = 0;
  int height = 0;
  int refreshRate = 0;
  VString name;  // contains the aspect ratio: "1920x1080@60Hz (16:9)"
};
// Sorted from the largest to the smallest.
std::vector<ListedDisplayMode> ListDisplayModes(const std::vector<VVideoMode>& adapterModes);

inline constexpr int kHeadMountedMode = 7;  // a value of GetStereoModeSetting

// Display settings
VVideoConfig GetVideoSettings();
void StoreVideoSettings(const VVideoConfig& config);
void ApplyFirstStartSettings();  // call this once the window is open; chooses low settings for a software driver
int GetStereoModeSetting();      // 0 none, 1 to 6 the stereo modes, 7 head-mounted display
float GetToneMappingBrightness(float brightness);  // converts the player's setting (0 to 2) to the tone mapper's factor

// Mode 0 captures the mouse for the game; mode 1 frees it and shows a cursor. Dialogs restore the previous mode.
void ApplyMouseMode(int mode);
int GetMouseMode();

bool TakeScreenShot(const VString& fileName);  // writes to the screenshot folder; warns and returns false on failure
void TakeNextScreenShot();                     // the file name is the first unused number
