/*
 * Connects the stored settings with the video device, the mouse and the screenshot folder.
 * GetVideoSettings and StoreVideoSettings are counterparts that translate between setting texts
 * and a device configuration; storing alone doesn't change the screen mode.
 * ApplyFirstStartSettings writes its values first and then builds the new mode from the settings.
 * The mouse mode is kept here, so that GetMouseMode can return the one applied last.
 */
#include "Game/App/Display.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Scene/Game.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <tuple>
#include <utility>

namespace
{
Settings& GetSettings()
{
  return GetGameGlobals()->GetSettings();
}

constexpr std::pair<VVerticalSync, const char*> kVerticalSyncNames[] = {
    {VVerticalSync::Off, "off"}, {VVerticalSync::Double, "double"}, {VVerticalSync::Triple, "triple"}};

// The position in this list is the number that GetStereoModeSetting returns, so the order must not
// change.
constexpr const char* kStereoModes[] = {"none",     "side_by_side",   "top_bottom", "interlaced",
                                        "anaglyph", "anaglyph_color", "hd3d",       "rift"};

int g_MouseMode = 1;

// Returns a text such as "16:9": the first ratio of whole numbers that is close enough.
VString GetShapeName(int width, int height)
{
  // Neither side may be 0. ListDisplayModes ensures this by dropping small modes first.
  const float ratio = static_cast<float>(std::max(width, height)) / static_cast<float>(std::min(width, height));
  int longSide = 0;
  int shortSide = 0;
  for (int side = 1; side < 50 && longSide == 0; ++side)
  {
    const float other = ratio * static_cast<float>(side);
    // For 1920x1080 the ratio is 1.778. Sides 1 to 8 miss a whole number by more than 0.1, and 9
    // gives 16, so the result is "16:9". The tolerance also turns 1366x768, with 16.008, into
    // "16:9".
    if (std::abs(other - std::round(other)) < 0.1f)
      std::tie(longSide, shortSide) = std::pair(static_cast<int>(std::round(other)), side);
  }
  // 1280x800 is found as 8:5 but is commonly called 16:10.
  if (longSide == 8 && shortSide == 5)
    std::tie(longSide, shortSide) = std::pair(16, 10);
  return width < height ? FormatString("%i:%i", shortSide, longSide) : FormatString("%i:%i", longSide, shortSide);
}
}

std::vector<ListedDisplayMode> ListDisplayModes(const std::vector<VVideoMode>& adapterModes)
{
  std::vector<ListedDisplayMode> modes;
  for (const VVideoMode& mode : adapterModes)
  {
    if (mode.bitsPerPixel < 24 || mode.width < 800 || mode.height < 600)
      continue;
    const VString name = FormatString("%ix%i@%iHz (%s)", mode.width, mode.height, mode.refreshRate,
                                      GetShapeName(mode.width, mode.height).AsChar());
    modes.push_back({mode.width, mode.height, mode.refreshRate, name});
  }
  std::ranges::stable_sort(modes, [](const ListedDisplayMode& left, const ListedDisplayMode& right) {
    // Compares the size alone, largest first. The sort is stable, so the refresh rates of one size
    // keep the adapter's order.
    return std::tie(left.width, left.height) > std::tie(right.width, right.height);
  });
  return modes;
}

// Settings

VVideoConfig GetVideoSettings()
{
  const Settings& settings = GetSettings();
  VVideoConfig config{settings.GetInt("Screen.Width"), settings.GetInt("Screen.Height"),
                      settings.GetBool("Screen.Fullscreen"), VVerticalSync::Off, settings.GetBool("Debug")};
  // A name that isn't in the table leaves the synchronisation off.
  for (const auto& [value, name] : kVerticalSyncNames)
    if (settings.GetString("Screen.VSync").EqualsI(name))
      config.verticalSync = value;
  return config;
}

void StoreVideoSettings(const VVideoConfig& config)
{
  Settings& settings = GetSettings();
  settings.SetInt("Screen.Width", config.width);
  settings.SetInt("Screen.Height", config.height);
  settings.Set("Screen.Fullscreen", config.fullscreen ? "true" : "false");
  for (const auto& [value, name] : kVerticalSyncNames)
    if (config.verticalSync == value)
      settings.Set("Screen.VSync", name);
}

void ApplyFirstStartSettings()
{
  Settings& settings = GetSettings();
  // The low values are meant for a first start without a hardware driver; later starts keep what
  // the player has chosen.
  if (!settings.IsFirstStart() || !VVideoDevice::IsSoftwareDriver())
    return;
  const std::pair<const char*, const char*> kValues[] = {
      {"Graphics.Preset", "low"}, {"Screen.Fullscreen", "false"}, {"Screen.Width", "960"}, {"Screen.Height", "540"}};
  for (const auto& [key, value] : kValues)
  {
    const auto option = settings.GetOptions().find(std::string_view(key));
    // Overruled options keep their value, which GetVideoSettings then reads for the new mode as
    // well.
    if (option != settings.GetOptions().end() && !option->second.isOverruled)
      settings.Set(key, value);
  }
  VVideoDevice::SetMode(GetVideoSettings());
}

int GetStereoModeSetting()
{
  const VString& setting = GetSettings().GetString("Screen.Stereo3D.Mode");
  const auto mode = std::ranges::find_if(kStereoModes, [&](const char* name) { return setting.EqualsI(name); });
  // An unknown name counts as 0, which is "none".
  return mode == std::end(kStereoModes) ? 0 : static_cast<int>(mode - std::begin(kStereoModes));
}

float GetToneMappingBrightness(float brightness)
{
  // NaN is caught separately, because clamp would pass it through.
  const float setting = std::isnan(brightness) ? 1.0f : std::clamp(brightness, 0.0f, 2.0f);
  const float light = std::pow(setting * 0.5f, 0.45775f);
  // The settings 0, 1 and 2 give a brightness of about 0.43, 1.17 and 1.71. At 1, light is 0.728
  // and the exponent is 0.1.
  return std::pow(5.0f, light * 0.857f + 0.476f - 1.0f);
}

// Mouse

void ApplyMouseMode(int mode)
{
  g_MouseMode = mode;
  const bool isWholeScreen = VVideoDevice::GetConfig().fullscreen || GetSettings().GetBool("Debug.Fullscreen");
  // In a window the cursor stays free, even if "Mouse.Capture" is on.
  const bool isConfined = isWholeScreen && GetSettings().GetBool("Mouse.Capture");
  // Before the application object exists, the setting alone decides.
  const bool usesHardwareCursor =
      GetSettings().GetBool("Mouse.Hardware") && (!GetVaelApp() || GetVaelApp()->AllowsHardwareCursor());
  VGUIManager::GlobalManager().SetMouseMode(mode != 0, usesHardwareCursor, isConfined);
}

int GetMouseMode()
{
  return g_MouseMode;
}

// Pictures

bool TakeScreenShot(const VString& fileName)
{
  // The folder may not exist yet, so it is created before the picture is saved.
  VFileHelper::MkDirRecursive(GetScreenshotFolder().AsChar());
  return VisGame_cl::SaveScreenShot(VPathHelper::CombineDirAndFile(GetScreenshotFolder(), fileName).AsChar());
}

void TakeNextScreenShot()
{
  VString name;
  std::error_code error;  // if the name can't be looked up, it counts as free
  int number = 0;
  // Takes the lowest free number, starting at 1. If pictures 0001 and 0003 exist, the next one is
  // 0002, so gaps left by deleted pictures are filled.
  do
    name = FormatString("picture_%04i.bmp", ++number);
  while (std::filesystem::exists(VPathHelper::CombineDirAndFile(GetScreenshotFolder(), name).AsChar(), error));
  TakeScreenShot(name);
}
