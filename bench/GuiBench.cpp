// Opening dialogs, and the cost of the play screen.

#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "tests/Support/TempFolder.h"

#include <filesystem>

#include <benchmark/benchmark.h>

namespace
{
// The interface advances by the same step in each frame, however long the drawing takes.
constexpr float kFrameTime = 1.0f / 60.0f;

// Measures only the main thread. A software driver fills the pixels afterwards.
void TickAndPaint()
{
  VGUIManager::GlobalManager().Update(kFrameTime);
  VGUIManager::GlobalManager().Render();
}

// Opens a dialog that has been open before, and draws its first frame. At most 10 ms.
void OpenDialog(benchmark::State& state, const std::string& fileName)
{
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  for (auto _ : state)
  {
    context->ShowDialog(fileName.c_str());
    TickAndPaint();
    state.PauseTiming();
    // Lets the driver finish while the clock stands still, so that leftover drawing does not slow
    // down the next opening.
    glFinish();
    context->CloseAllDialogs();  // the options write the settings when they are closed
    state.ResumeTiming();
  }
}

// Shows everything that the HUD contains at the same time. At most 0.5 ms a frame.
void PlayScreen(benchmark::State& state)
{
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  GUIIngame& hud = *GetGUIIngame();
  hud.SetVisible(true);
  hud.m_Notices.ShowEventText("Unseen: +50 experience");
  hud.m_Notices.ShowEventText("A silent meal: +100 experience");
  hud.m_Conversation.ShowSubtitle(
      "Two hundred years, and they never oiled her. One key, four guards, and plenty of night.");
  hud.m_Lessons.ShowTutorialMessage("infotext_leap", "");
  hud.m_Gauges.SetProgressBar(0.5f);
  // Each name needs its file in the dialog folder, because FadeIn is called on the result at once.
  for (const char* name : {"Bloodpoints", "ShadowLeap", "DamageOverTime", "AiZoneState", "AiStateMessage"})
    context->ShowDialog(FormatString("GUI\\Dialogs\\%s.xml", name).AsChar())->FadeIn();
  // A whole second in a single step carries the fades forward. This call and the next two do the
  // work that occurs once, so that the loop measures only what a frame repeats.
  VGUIManager::GlobalManager().Update(1.0f);
  TextureStreamingManager::Get()->Flush();
  VGUIManager::GlobalManager().Render();  // rasterises the glyphs
  for (auto _ : state)
  {
    TickAndPaint();
    state.PauseTiming();
    glFinish();
    state.ResumeTiming();
  }
  // The Open benchmarks run later in the same context and would otherwise draw these five dialogs
  // too.
  context->CloseAllDialogs();
}
}

int main(int argc, char** argv)
{
  const TempFolder user;
  // The environment and the settings file have to be ready before StartUp. A last argument of 0
  // respects a value from outside, while XDG_DATA_HOME is always replaced, which keeps the user's
  // own settings out.
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("XDG_DATA_HOME", user.GetPath(), 1);
  user.Write("Sabrel Media/Vael/config.cfg",
             "Screen.Fullscreen=false\nScreen.VSync=off\nScreen.Width=1280\n"
             "Screen.Height=720\nVideo.ShowIntro=false\n");
  benchmark::Initialize(&argc, argv);
  if (!StartUp({}))
    return 1;
  GetGameModeManager()->SwitchMode(kGameMode_None);
  VVideoDevice::BeginFrame();

  // With a fixed number of iterations, the library calls the function once. Otherwise it would
  // repeat it, including the preparation, to find a suitable number.
  benchmark::RegisterBenchmark("PlayScreen", PlayScreen)->Unit(benchmark::kMillisecond)->Iterations(300);
  const std::filesystem::path data = GetGameGlobals()->GetDataDirectory().AsChar();
  for (const auto& entry : std::filesystem::directory_iterator(data / "GUI/Dialogs"))
  {
    const std::string fileName = "GUI\\Dialogs\\" + entry.path().filename().string();
    // Opening each file once sorts out those that give no dialog, and keeps the first opening out
    // of the measurement. ShadowLeap.xml becomes Open/ShadowLeap.
    const bool opens = GetMainGUIContext()->ShowDialog(fileName.c_str()) != nullptr;
    GetMainGUIContext()->CloseAllDialogs();
    if (opens)
      benchmark::RegisterBenchmark(("Open/" + entry.path().stem().string()).c_str(), OpenDialog, fileName)
          ->Unit(benchmark::kMillisecond)
          ->Iterations(20);
  }
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
}
