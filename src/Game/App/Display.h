#pragma once

#include "Engine/Render/Device/VideoDevice.h"

// A resolution offered in the options.
struct ListedDisplayMode
{
  int width = 0;
  int height = 0;
  int refreshRate = 0;
  VString name;  // with the aspect ratio: "1920x1080@60Hz (16:9)"
};
std::vector<ListedDisplayMode> ListDisplayModes(const std::vector<VVideoMode>& adapterModes);  // the largest first

inline constexpr int kHeadMountedMode = 7;  // of GetStereoModeSetting

// Display settings
VVideoConfig GetVideoSettings();
void StoreVideoSettings(const VVideoConfig& config);
void ApplyFirstStartSettings();  // once the window is open; lowers the start values for a software driver
int GetStereoModeSetting();      // 0 none, 1 to 6 the stereo modes, 7 head-mounted display
float GetToneMappingBrightness(float brightness);  // converts the player's setting, 0 to 2, to the tone mapper's factor

// Mode 0 captures the mouse for the game; mode 1 frees it and shows a cursor. Dialogs restore the previous mode.
void ApplyMouseMode(int mode);
int GetMouseMode();

bool TakeScreenShot(const VString& fileName);  // into the screenshot folder; warns and returns false on failure
void TakeNextScreenShot();                     // uses the first unused number as file name
