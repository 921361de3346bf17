#pragma once

#include "Engine/Base/VString.h"

#include <vector>

struct VImage;

struct VVideoMode
{
  int width = 0;
  int height = 0;
  int refreshRate = 60;
  int bitsPerPixel = 32;
  VString name;
};

enum class VVerticalSync
{
  Off,
  Double,
  Triple
};

struct VVideoConfig
{
  int width = 0;  // 0: the desktop's
  int height = 0;
  bool fullscreen = false;
  VVerticalSync verticalSync = VVerticalSync::Double;
  bool isChecked =
      false;  // for Initialize: the driver looks for mistakes and reports each at once, which may be slower
  bool operator==(const VVideoConfig&) const = default;
};

// The window with its OpenGL context. Pictures are drawn into textures, row 0 on top; Present puts the last one on the
// screen. Main thread only.
class VVideoDevice
{
public:
  static bool Initialize(const char* title, const VVideoConfig& config);  // falls back to the desktop's mode
  static void DeInitialize();
  static bool HasWindow();
  static bool IsSoftwareDriver();  // OpenGL runs on the CPU; needs a window
  static bool IsUnattended();  // the program was told to run without a display

  static bool SetMode(const VVideoConfig& config);  // false: the old mode stays, GetLastError says why
  static const VVideoConfig& GetConfig();
  static std::vector<VVideoMode> GetAdapterModes();
  static int GetWidth();  // of the picture, in pixels
  static int GetHeight();
  static void FollowWindowSize();  // VInput::Update calls it after the window's events: the picture gets a new size
  static const VString& GetLastError();  // "" when there is none
  static void ClearLastError();

  static void ResetMainContext();          // the one of the back buffer is the main one again
  static void BeginFrame();                // the back-buffer texture becomes the target, cleared to black
  static void BeginPicture();              // the same between two frames, without counting one
  static void Present();                   // copies it to the window and shows it
  static bool ReadPicture(VImage& image);  // the last one presented; false when its size is gone with a change of mode

  // While drawing is off, frames still cull and answer occlusion queries, but produce no pixels.
  static void SetDrawing(bool isDrawing);
  static bool IsDrawing();

  static void ShowErrorBox(const char* title, const char* text);
  static int GetDebugMessageCount();  // errors and warnings that the OpenGL driver has reported so far
};

int GetXResAssert();  // screen size in pixels; only with a window
int GetYResAssert();
