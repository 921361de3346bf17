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
  int width = 0;  // 0 uses the desktop's size
  int height = 0;
  bool fullscreen = false;
  VVerticalSync verticalSync = VVerticalSync::Double;
  bool isChecked = false;  // creates a debug context, in which the driver reports errors immediately; may be slower
  bool operator==(const VVideoConfig&) const = default;
};

// The window and its OpenGL context. Frames are rendered into a back-buffer texture, row 0 on top, which Present shows.
// Main thread only.
class VVideoDevice
{
public:
  static bool Initialize(const char* title, const VVideoConfig& config);  // falls back to the desktop's mode
  static void DeInitialize();
  static bool HasWindow();
  static bool IsMinimized();
  static bool IsSoftwareDriver();  // OpenGL runs on the CPU; needs a window
  static bool IsUnattended();      // the program was told to run without a display

  static bool SetMode(const VVideoConfig& config);  // on failure the old mode stays, and GetLastError gives the reason
  static const VVideoConfig& GetConfig();
  static std::vector<VVideoMode> GetAdapterModes();
  static int GetWidth();  // pixels of the back buffer
  static int GetHeight();
  static void FollowWindowSize();        // resizes the back buffer; called by VInput::Update after the window's events
  static const VString& GetLastError();  // "" if there is none
  static void ClearLastError();

  static void ResetMainContext();  // makes the back buffer's context the main context again
  static void BeginFrame();        // makes the back-buffer texture the target and clears it to black
  static void BeginPicture();      // does the same as BeginFrame between two frames, without counting a frame
  static void Present();           // copies the back buffer to the window and shows it
  // Reads the last presented frame; fails if the back buffer has been resized since.
  static bool ReadPicture(VImage& image);

  // While drawing is off, frames still cull and answer occlusion queries, but produce no pixels.
  static void SetDrawing(bool isDrawing);
  static bool IsDrawing();

  static void ShowErrorBox(const char* title, const char* text);
  static int GetDebugMessageCount();  // errors and warnings that the OpenGL driver has reported so far
};

int GetXResAssert();  // screen size in pixels; only with a window
int GetYResAssert();
