#include "Engine/Render/Device/VideoDevice.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Images/ImageFile.h"
#include "Engine/Render/Overlay/FlatBatch.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Game.h"

#include <algorithm>
#include <clocale>

#include <SDL.h>

namespace
{
struct Size
{
  int width = 0;
  int height = 0;
  bool operator==(const Size&) const = default;
};

// Sizes offered when the screen doesn't list its modes.
constexpr Size kWindowSizes[] = {{1280, 720}, {1366, 768}, {1600, 900}, {1920, 1080}, {2560, 1440}, {3840, 2160}};

constexpr int kUsualRefreshRate = 60;
constexpr int kLargestWindow = 16384;  // pixels; limit of SDL

struct
{
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  bool isVideoStarted = false;
  VVideoConfig config;
  VString lastError;
  VSmartPtr<VisRenderContext_cl> screen;  // draws into the back buffer
  bool hasFinishedPicture = false;
  bool isDrawing = true;
} g_Device;

// Starts a new line after a space or slash where a line would be too long. Some systems show each line of a message box
// as it is, however wide it becomes.
std::string BreakLongLines(std::string_view text)
{
  constexpr size_t kLineLength = 80;
  std::string result;
  size_t lineStart = 0;
  size_t lastBreak = 0;  // position in the line where a new one may start
  for (const char character : text)
  {
    result += character;
    if (character == '\n')
      lineStart = lastBreak = result.size();
    else if (character == ' ' || character == '/' || character == '\\')
      lastBreak = result.size();
    if (result.size() - lineStart <= kLineLength || lastBreak == lineStart)
      continue;
    result.insert(lastBreak, 1, '\n');
    lineStart = ++lastBreak;
  }
  return result;
}

bool Fail(const char* what, const char* why)
{
  g_Device.lastError = FormatString("%s: %s", what, why);
  return false;
}

int GetDisplay()
{
  return g_Device.window ? std::max(0, SDL_GetWindowDisplayIndex(g_Device.window)) : 0;
}

// Returns the bits of a colour mode. A mode that leaves 8 bits unused counts as 32.
int GetBitsPerPixel(uint32_t format)
{
  const int bits = SDL_BITSPERPIXEL(format);
  return bits == 24 ? 32 : bits;
}

// Returns 0, 0 if there is no screen.
Size GetDesktopSize()
{
  SDL_DisplayMode mode;
  if (SDL_GetDesktopDisplayMode(GetDisplay(), &mode) != 0)
    return {};
  return {mode.w, mode.h};
}

// Returns the size in pixels, which differ from window units on some screens.
Size GetWindowSize()
{
  Size size;
  SDL_GL_GetDrawableSize(g_Device.window, &size.width, &size.height);
  return size;
}

Size GetWantedSize(const VVideoConfig& config)
{
  if (config.width != 0 && config.height != 0)
    return {config.width, config.height};
  const Size desktop = GetDesktopSize();
  return desktop.width > 0 ? desktop : kWindowSizes[0];
}

bool IsPossible(Size size)
{
  const int largest = VGraphics::GetMaxTextureSize();
  return size.width > 0 && size.height > 0 && size.width <= largest && size.height <= largest;
}

void ShowAsWindow(Size size)
{
  const bool isFullscreen = SDL_GetWindowFlags(g_Device.window) & SDL_WINDOW_FULLSCREEN;
  if (!isFullscreen && GetWindowSize() == size)
    return;
  SDL_SetWindowFullscreen(g_Device.window, 0);
  SDL_SetWindowSize(g_Device.window, size.width, size.height);
  const Size pixels = GetWindowSize();
  if (pixels.width > size.width)
    SDL_SetWindowSize(g_Device.window, size.width * size.width / pixels.width,
                      size.height * size.height / pixels.height);
  const int center = static_cast<int>(SDL_WINDOWPOS_CENTERED_DISPLAY(GetDisplay()));
  SDL_SetWindowPosition(g_Device.window, center, center);
}

// A window may have any size, but a screen has only a few modes. If it has none of this size, the desktop's mode is
// used.
bool ShowFullscreen(Size size)
{
  SDL_DisplayMode wanted{};
  wanted.w = size.width;
  wanted.h = size.height;
  SDL_DisplayMode closest;
  const bool hasMode = SDL_GetClosestDisplayMode(GetDisplay(), &wanted, &closest) && Size{closest.w, closest.h} == size;
  if (!hasMode || size == GetDesktopSize())
    return SDL_SetWindowFullscreen(g_Device.window, SDL_WINDOW_FULLSCREEN_DESKTOP) == 0 ||
           Fail("Full screen", SDL_GetError());
  return (SDL_SetWindowDisplayMode(g_Device.window, &closest) == 0 &&
          SDL_SetWindowFullscreen(g_Device.window, SDL_WINDOW_FULLSCREEN) == 0) ||
         Fail("Full screen", SDL_GetError());
}

void SetVerticalSync(VVerticalSync sync)
{
  // Adaptive sync replaces triple buffering: it also shows a late frame at once instead of waiting for the next
  // refresh.
  if (sync == VVerticalSync::Triple && SDL_GL_SetSwapInterval(-1) == 0)
    return;
  SDL_GL_SetSwapInterval(sync == VVerticalSync::Off ? 0 : 1);
}

void ClearPicture()
{
  VGraphicsState state;
  state.depthStencil.depthWrite = true;
  VGraphics::SetState(state);
  glClearColor(0.0f, 0.0f, 0.0f, 1.0f);
  glClearDepth(1.0);
  glClearStencil(0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

// Gives the picture the window's size. Returns true if the size has changed. A window without pixels, which a hidden
// one may be, changes nothing.
bool UpdatePictureSize()
{
  const Size size = GetWindowSize();
  Size oldSize;
  g_Device.screen->GetSize(oldSize.width, oldSize.height);
  if (size == oldSize || !IsPossible(size))
    return false;
  g_Device.screen->SetRenderTarget(
      0, VTextureObject::Create("BackBuffer", size.width, size.height, VTextureFormat::Color32));
  g_Device.screen->SetDepthStencilTarget(
      VTextureObject::Create("BackBufferDepth", size.width, size.height, VTextureFormat::DepthStencil));
  g_Device.screen->Activate();
  ClearPicture();
  g_Device.config.width = size.width;
  g_Device.config.height = size.height;
  g_Device.hasFinishedPicture = false;
  return true;
}

bool ApplyMode(const VVideoConfig& config)
{
  const Size size = GetWantedSize(config);
  if (!IsPossible(size))
    return Fail("Video mode", FormatString("%i x %i pixels are not possible", size.width, size.height).AsChar());
  const bool hasScreen = GetDesktopSize().width > 0;
  if (!config.fullscreen || !hasScreen)
    ShowAsWindow(size);
  else if (!ShowFullscreen(size))
    return false;
  SetVerticalSync(config.verticalSync);
  g_Device.config.fullscreen = config.fullscreen;
  g_Device.config.verticalSync = config.verticalSync;
  UpdatePictureSize();
  return true;
}

bool IsWindowless(const char* driver)
{
  return driver && (VString(driver) == "offscreen" || VString(driver) == "dummy");
}

// Keeps X errors from ending the process, which is Xlib's default, while this object lives. Asking for OpenGL without a
// driver causes such an error. SDL's calls report the failure instead.
class XErrorGuard
{
public:
  XErrorGuard() : m_Library(VString(SDL_GetCurrentVideoDriver()) == "x11" ? SDL_LoadObject("libX11.so.6") : nullptr)
  {
    if (m_Library)
      m_SetHandler = reinterpret_cast<SetHandler>(SDL_LoadFunction(m_Library, "XSetErrorHandler"));
    if (m_SetHandler)
      m_OldHandler = m_SetHandler([](void*, void*) { return 0; });
  }
  ~XErrorGuard()
  {
    if (m_SetHandler)
      m_SetHandler(m_OldHandler);
    SDL_UnloadObject(m_Library);
  }
  XErrorGuard(const XErrorGuard&) = delete;
  XErrorGuard& operator=(const XErrorGuard&) = delete;

private:
  using Handler = int (*)(void* display, void* event);
  using SetHandler = Handler (*)(Handler);

  void* m_Library;
  SetHandler m_SetHandler = nullptr;
  Handler m_OldHandler = nullptr;
};

bool OpenWindow(const char* title, Size size, bool isChecked)
{
  const XErrorGuard guard;
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, isChecked ? SDL_GL_CONTEXT_DEBUG_FLAG : 0);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  g_Device.window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width, size.height,
                                     SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!g_Device.window)
    return Fail("No window with OpenGL can be opened", SDL_GetError());
  g_Device.context = SDL_GL_CreateContext(g_Device.window);
  if (!g_Device.context)
    return Fail("The game needs a graphics driver with OpenGL 3.3", SDL_GetError());
  return VGraphics::Initialize() || Fail("OpenGL 3.3", "the driver is too old");
}

bool OpenDevice(const char* title, const VVideoConfig& config)
{
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
    return Fail("Video", SDL_GetError());
  g_Device.isVideoStarted = true;
  // SDL's default is the cursor of the desktop's root window. Without a desktop theme, that is a large cross, which
  // hides what it points at. SDL deletes the arrow with the video subsystem.
  SDL_SetCursor(SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW));
  if (IsWindowless(SDL_GetCurrentVideoDriver()) && !SDL_getenv("SDL_VIDEODRIVER"))
    return Fail("There is no display",
                "start the game from a desktop, or set SDL_VIDEODRIVER=offscreen to run it unseen");
  // Restores "." as the decimal point of numbers in files, which input methods may have changed.
  std::setlocale(LC_NUMERIC, "C");
  const Size size = GetWantedSize(config);
  const bool isUsual = std::min(size.width, size.height) > 0 && std::max(size.width, size.height) <= kLargestWindow;
  if (!OpenWindow(title, isUsual ? size : kWindowSizes[0], config.isChecked))
    return false;
  if (!VFlatBatch::Create())
    return Fail("Video", "the first shader does not compile");
  g_Device.screen = new VisRenderContext_cl;
  g_Device.screen->SetName("Screen");
  VisRenderContext_cl::SetMainContext(g_Device.screen);
  if (ApplyMode(config))
    return true;
  VisError_cl::Warning("VVideoDevice::Initialize: %s; using the desktop's mode", g_Device.lastError.AsChar());
  return ApplyMode({0, 0, config.fullscreen, config.verticalSync});
}
}

bool VVideoDevice::Initialize(const char* title, const VVideoConfig& config)
{
  ClearLastError();
  if (OpenDevice(title, config))
    return true;
  const VString error = g_Device.lastError;
  DeInitialize();
  g_Device.lastError = error;
  return false;
}

void VVideoDevice::DeInitialize()
{
  VFlatBatch::Delete();
  ScratchTexturePool_cl::UnloadAllScratchTextures();
  Vision::GetTextureManager().ReleaseFixedTextures();
  VisRenderContext_cl::SetMainContext(nullptr);
  VisRenderContext_cl::Deactivate();
  g_Device.screen = nullptr;
  VGraphics::DeInitialize();
  if (g_Device.context)
    SDL_GL_DeleteContext(g_Device.context);
  if (g_Device.window)
    SDL_DestroyWindow(g_Device.window);
  if (g_Device.isVideoStarted)
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
  g_Device = {};
}

bool VVideoDevice::HasWindow()
{
  return g_Device.screen;
}

bool VVideoDevice::IsSoftwareDriver()
{
  return VGraphics::IsSoftware();
}

bool VVideoDevice::SetMode(const VVideoConfig& config)
{
  const VVideoConfig oldConfig = g_Device.config;
  const bool isApplied = ApplyMode(config);
  if (!isApplied)
  {
    const VString error = g_Device.lastError;
    ApplyMode(oldConfig);
    g_Device.lastError = error;
  }
  Vision::Callbacks.OnVideoChanged.TriggerCallbacks();
  return isApplied;
}

void VVideoDevice::FollowWindowSize()
{
  if (HasWindow() && UpdatePictureSize())
    Vision::Callbacks.OnVideoChanged.TriggerCallbacks();
}

const VVideoConfig& VVideoDevice::GetConfig()
{
  return g_Device.config;
}

std::vector<VVideoMode> VVideoDevice::GetAdapterModes()
{
  std::vector<VVideoMode> modes;
  const int display = GetDisplay();
  const char* name = SDL_GetDisplayName(display);
  for (int i = 0; i < SDL_GetNumDisplayModes(display); ++i)
  {
    SDL_DisplayMode mode;
    if (SDL_GetDisplayMode(display, i, &mode) == 0 && mode.w > 0)
      modes.push_back({mode.w, mode.h, mode.refresh_rate > 0 ? mode.refresh_rate : kUsualRefreshRate,
                       GetBitsPerPixel(mode.format), name});
  }
  if (modes.size() > 1)
    return modes;
  const Size largest = IsUnattended() ? kWindowSizes[std::size(kWindowSizes) - 1] : GetDesktopSize();
  for (const Size& size : kWindowSizes)
    if (size.width <= largest.width && size.height <= largest.height &&
        (modes.empty() || size != Size{modes[0].width, modes[0].height}))
      modes.push_back({size.width, size.height, kUsualRefreshRate, 32, name});
  return modes;
}

int VVideoDevice::GetWidth()
{
  return g_Device.config.width;
}

int VVideoDevice::GetHeight()
{
  return g_Device.config.height;
}

const VString& VVideoDevice::GetLastError()
{
  return g_Device.lastError;
}

void VVideoDevice::ClearLastError()
{
  g_Device.lastError = "";
}

void VVideoDevice::ResetMainContext()
{
  if (HasWindow())
    VisRenderContext_cl::SetMainContext(g_Device.screen);
}

void VVideoDevice::BeginFrame()
{
  VisRenderContext_cl::CountFrame();
  BeginPicture();
}

void VVideoDevice::BeginPicture()
{
  g_Device.screen->Activate();
  if (IsDrawing())
    ClearPicture();
}

void VVideoDevice::SetDrawing(bool isDrawing)
{
  g_Device.isDrawing = isDrawing;
  g_Device.hasFinishedPicture &= isDrawing;
}

bool VVideoDevice::IsDrawing()
{
  return g_Device.isDrawing;
}

bool VVideoDevice::IsMinimized()
{
  return HasWindow() && (SDL_GetWindowFlags(g_Device.window) & SDL_WINDOW_MINIMIZED);
}

void VVideoDevice::Present()
{
  if (!HasWindow() || !IsDrawing())
    return;
  const VTextureObject& picture = *g_Device.screen->GetRenderTarget(0);
  const Size window = GetWindowSize();
  const bool isSameSize = window == Size{picture.GetWidth(), picture.GetHeight()};
  VGraphics::SetState({});
  VGraphics::BindForReading(picture);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  glBlitFramebuffer(0, 0, picture.GetWidth(), picture.GetHeight(), 0, window.height, window.width, 0,
                    GL_COLOR_BUFFER_BIT, isSameSize ? GL_NEAREST : GL_LINEAR);
  SDL_GL_SwapWindow(g_Device.window);
  g_Device.screen->Activate();
  g_Device.hasFinishedPicture = true;
}

bool VVideoDevice::ReadPicture(VImage& image)
{
  if (!g_Device.hasFinishedPicture)
    return false;
  const VTextureObject& picture = *g_Device.screen->GetRenderTarget(0);
  image.width = picture.GetWidth();
  image.height = picture.GetHeight();
  image.pixels.resize(static_cast<size_t>(image.width) * static_cast<size_t>(image.height) * 3);
  VGraphics::BindForReading(picture);
  glReadPixels(0, 0, image.width, image.height, GL_RGB, GL_UNSIGNED_BYTE, image.pixels.data());
  return true;
}

bool VVideoDevice::IsUnattended()
{
  return IsWindowless(SDL_getenv("SDL_VIDEODRIVER"));
}

void VVideoDevice::ShowErrorBox(const char* title, const char* text)
{
  if (!IsUnattended())
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title, BreakLongLines(text).c_str(), g_Device.window);
}

int VVideoDevice::GetDebugMessageCount()
{
  return VGraphics::GetMessageCount();
}

int GetXResAssert()
{
  V_ASSERT(VVideoDevice::HasWindow());
  return VVideoDevice::GetWidth();
}

int GetYResAssert()
{
  V_ASSERT(VVideoDevice::HasWindow());
  return VVideoDevice::GetHeight();
}

bool VisGame_cl::SaveScreenShot(const char* path, bool /*alpha*/, bool /*withInterface*/)
{
  VImage image;
  if (VVideoDevice::ReadPicture(image))
    return VSaveImage(path, image);
  VisError_cl::Warning("VisGame_cl::SaveScreenShot: there is no picture for \"%s\" yet", path);
  return false;
}

#ifdef VAEL_SANITIZE
// Keeps the OpenGL driver in memory. Otherwise the leak check reports the memory of an unloaded library as lost.
extern "C" int dlclose(void*)
{
  return 0;
}

// Turns off a guess of GCC 12's leak check: it derives the extent of the driver's thread-local storage from its
// address, and crashes with some layouts of the heap. The check finds that storage without the guess, too.
extern "C" const char* __asan_default_options()
{
  return "intercept_tls_get_addr=0";
}
#endif
