// Whole frames of the sample level, with the medium preset unless the name says something else.

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/VaelOfField.h"
#include "Game/Effects/Visions/VampireVision.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>
#include <ctime>

#include <benchmark/benchmark.h>

namespace
{
struct View
{
  const char* name;
  hkvVec3 position;
  hkvVec3 orientation;
  int milliseconds;  // limit at 1280 x 720; half of it applies at 640 x 360
};
constexpr View kViews[] = {
    {"yard", {-700, -1300, 170}, {45, -5, 0}, 30}, {"foyer", {655, 250, 170}, {50, 0, 0}, 40},
    {"garden", {2200, 680, 170}, {10, 0, 0}, 40},  {"gallery", {300, 2800, 600}, {-25, 15, 0}, 50},
    {"clock", {3800, 2300, 170}, {0, -15, 0}, 40},
};

// Call this only while a main renderer node exists, because the pointer is not checked.
InferredRenderingSystem& GetNode()
{
  return *GetVaelApp()->GetRenderSetup().GetMainRendererNode();
}

// The clock decides what is counted: the thread clock covers only the calling thread, the process
// clock adds up all threads. Only the difference between two readings means anything.
double GetMilliseconds(clockid_t clock)
{
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

// The driver may still be working when Run returns. Waiting for it puts the whole cost of a
// picture into the frame that caused it.
void DrawFrame()
{
  GetVaelApp()->Run();
  glFinish();
}

constexpr float kLongStep = 0.2f, kPlayStep = 1.0f / 60.0f;  // seconds of game time in a frame

// The engine's timer and the game's timer get the same step, so a frame advances the game equally
// however long it takes to draw.
void SetTimeStep(float seconds)
{
  for (IVTimer* timer : {Vision::GetTimer(), &GetGameGlobals()->GetGameTimer()})
    timer->SetFixedStep(seconds);
}

Avatar& GetAvatar()
{
  return *VaelGame::Get()->m_Avatar;
}

// The height follows from the width at 16:9, so 1280 gives 720, 960 gives 540 and 640 gives 360.
// The mode is set only if the width changes.
void SetWidth(int width)
{
  if (VVideoDevice::GetWidth() != width)
    VVideoDevice::SetMode({width, width * 9 / 16, false, VVerticalSync::Off});
}

// Moves the camera to the view, loads its textures, and waits until all fades are over.
void Visit(const View& view)
{
  constexpr int kLongFrames = 7;
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  PlaceFreeCamera(view.position, view.orientation);
  zones.EnterZone(zones.FindZoneAtPosition(view.position));
  zones.ReloadZones();
  // Seven frames of kLongStep make 1.4 seconds of game time for the fades. With kPlayStep they
  // would make only 0.12 seconds, so the long step must be set when this runs.
  for (int i = 0; i < kLongFrames; ++i)
  {
    TextureStreamingManager::Get()->Flush();
    DrawFrame();
  }
}

// Size and preset are applied before the visit, so that textures are loaded and fades run out
// under the settings that are measured.
void Prepare(const View& view, int width, const char* preset = "medium")
{
  SetWidth(width);
  GetGameGlobals()->GetSettings().Set("Graphics.Preset", preset);
  GetVaelApp()->OnGraphicSettingsChanged(false, true);
  Visit(view);
}

// Sets the focus like the player's camera, just before each picture. The free camera would show everything sharp.
class FocusOnFigure : public IVisCallbackHandler_cl
{
public:
  FocusOnFigure() { Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) override
  {
    if (const InferredRenderingSystem* node = GetVaelApp()->GetRenderSetup().GetMainRendererNode())
      node->FindComponent<VaelOfField>()->SetBlurParams({.fullSharpArea = 1000, .focusPoint = 300});
  }
};

// Counts the primitives of all passes in one frame, so shadow maps and full-screen passes are
// included, and so are triangles that end up hidden.
double CountTrianglesOfFrame()
{
  GLuint query = 0, count = 0;
  glGenQueries(1, &query);
  glBeginQuery(GL_PRIMITIVES_GENERATED, query);
  DrawFrame();
  glEndQuery(GL_PRIMITIVES_GENERATED);
  glGetQueryObjectuiv(query, GL_QUERY_RESULT, &count);
  glDeleteQueries(1, &query);
  return count;
}

// Expects the view to be prepared. The triangles are counted in an extra frame before the loop,
// which keeps the query out of the times.
void MeasureFrames(benchmark::State& state)
{
  state.counters["triangles"] = CountTrianglesOfFrame();
  std::vector<double> times;
  const double mainThreadStart = GetMilliseconds(CLOCK_THREAD_CPUTIME_ID);
  for (auto _ : state)
  {
    const double start = VGetClock();
    DrawFrame();
    times.push_back((VGetClock() - start) * 1000.0);
  }
  const double mainThread = GetMilliseconds(CLOCK_THREAD_CPUTIME_ID) - mainThreadStart;
  // Only vertices are processed in the main thread.
  state.counters["main_thread"] = {mainThread, benchmark::Counter::kAvgIterations};
  // Of 15 sorted times, this takes the one at index 7. A single slow frame hardly moves it, unlike
  // the average. At least one frame must have been measured.
  std::ranges::sort(times);
  state.counters["median"] = times[times.size() / 2];
}

// With all effects, a frame may take 35 % longer than without.
void Frame(benchmark::State& state, const View& view, int width)
{
  Prepare(view, width);
  MeasureFrames(state);
  // For the yard this gives 30 * 1.35 = 40.5 ms at width 1280 and 20.25 ms at 640. The limit is
  // only reported beside the median; nothing fails when it is exceeded.
  state.counters["to_reach"] = view.milliseconds * (width < 1280 ? 0.5 : 1.0) * 1.35;
}

void FrameWithoutEffects(benchmark::State& state, const View& view)
{
  Prepare(view, 1280);
  // Effects are matched by their class name. A name that the node doesn't have is simply passed
  // over, and effects that are not listed stay active.
  for (const char* type :
       {"VaelOutline", "FXAA", "VaelOfField", "VaelSSAO", "Bloom", "LensFlareEffects", "VolumeEffects"})
    for (VPostProcessingBaseComponent* effect : GetNode().GetPostProcessors())
      if (std::string_view(type) == effect->GetTypeId()->GetClassName())
        effect->SetActive(false);
  // The first frame after the change is drawn before the measurement starts.
  DrawFrame();
  MeasureFrames(state);
  state.counters["to_reach"] = view.milliseconds;
}

// The preset for machines without a graphics card, which must reach 30 frames a second.
void LowPreset(benchmark::State& state, const View& view)
{
  Prepare(view, 960, "low");
  MeasureFrames(state);
  state.counters["to_reach"] = 1000.0 / 30.0;
}

// Measures frames with the player's own camera and the avatar in front of it, while the game goes on.
void InPlay(benchmark::State& state, const View& view)
{
  constexpr int kFramesToSettle = 60;
  Prepare(view, 960, "low");
  // The step changes only after Prepare, whose visit needs the long one. The 60 frames below then
  // make one second of game time. The long step is restored at the end for the benchmarks that
  // follow.
  SetTimeStep(kPlayStep);
  CloseFreeCamera();
  GetAvatar().PlaceAt(view.position);
  for (int i = 0; i < kFramesToSettle; ++i)
    DrawFrame();
  MeasureFrames(state);
  SetTimeStep(kLongStep);
  state.counters["to_reach"] = 1000.0 / 30.0;
}

// Draws thirty guards, first normally, then in vampiric vision, which may take 25 % longer.
void VampiricVision(benchmark::State& state, const char* preset)
{
  constexpr int kRows = 5, kColumns = 6, kFrames = 20;
  constexpr hkvVec3 kFirst(1100, 1900, 10);
  constexpr float kSpacing = 110.0f;
  Prepare({"gallery", {720, 2170, 172}, {0, 0, 0}, 0}, 960, preset);
  GetAvatar().PlaceAt(kFirst);
  GetGameGlobals()->SetFlag("skill_vampiric_vision");
  GetAvatar().GetSkillManager().UpdateValues();
  std::vector<VSmartPtr<VisBaseEntity_cl>> guards;
  for (int i = 0; i < kRows * kColumns; ++i)
  {
    // Guard 7 gets row 1 and column 1, so it stands at (1210, 2010, 10).
    const hkvVec3 offset(static_cast<float>(i / kColumns), static_cast<float>(i % kColumns), 0);
    guards.emplace_back(
        VisGame_cl::CreateEntity("GrannyEntity", kFirst + offset * kSpacing, "Assets/char/char_museguard01.model"));
    guards.back()->SetVariable("VampireVisionHighlight", "Human (always alive)");
  }
  // The first 20 frames are not timed. At the long step they give a vision that was just added or
  // removed 4 seconds of game time to settle. The next 20 are averaged, with the work of all
  // threads.
  const auto measure = [] {
    for (int i = 0; i < kFrames; ++i)
      DrawFrame();
    const double start = GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
    for (int i = 0; i < kFrames; ++i)
      DrawFrame();
    return (GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - start) / kFrames;
  };
  double without = 0.0, with = 0.0;
  for (auto _ : state)
  {
    RemoveVision<VampireVision>();
    without += measure();
    AddVision<VampireVision>();
    with += measure();
  }
  RemoveVision<VampireVision>();
  // Both values are sums over the iterations, which the library divides by their number. The ratio
  // needs no division, because both sums cover equally many rounds.
  state.counters["without"] = {without, benchmark::Counter::kAvgIterations};
  state.counters["with"] = {with, benchmark::Counter::kAvgIterations};
  state.counters["ratio"] = with / without;
  state.counters["to_reach"] = 1.25;
  // The guards would otherwise remain in the gallery and be drawn in later benchmarks.
  for (const VSmartPtr<VisBaseEntity_cl>& guard : guards)
    guard->DisposeObject();
}

// Measures the frames in which all shadow maps of a view are drawn for the first time. The slowest must stay below 60
// ms.
void FirstShadows(benchmark::State& state, const View& view)
{
  Prepare(view, 1280);
  // The visit has already drawn the shadow maps. Switching shadows off and on again, with no frame
  // in between, makes the first measured frame draw them anew.
  for (const char* enabled : {"false", "true"})
  {
    GetGameGlobals()->GetSettings().Set("Graphics.Shadow.Enabled", enabled);
    GetVaelApp()->OnGraphicSettingsChanged(false, false);
  }
  std::vector<double> times;
  for (auto _ : state)
  {
    const double start = VGetClock();
    DrawFrame();
    times.push_back((VGetClock() - start) * 1000.0);
  }
  state.counters["slowest"] = std::ranges::max(times);
  state.counters["last"] = times.back();  // in this frame all static maps are already drawn
}

// Replaces the loop of a pass, and waits for the driver before and after it.
class TimedLoop : public IVisRenderLoop_cl
{
public:
  explicit TimedLoop(IVisRenderLoop_cl* loop) : m_Loop(loop) {}

  void OnDoRenderLoop(void* userData) override
  {
    // Waits for the work of earlier passes, which would otherwise count for this one. The second
    // wait includes this pass's own work.
    glFinish();
    const double start = GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
    m_Loop->OnDoRenderLoop(userData);
    glFinish();
    m_Times.push_back(GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - start);
  }

  // There is one time for each run of the loop. Sorting happens in place, so the order of the runs
  // is lost. A pass that never ran yields 0.
  double GetMedian()
  {
    std::ranges::sort(m_Times);
    return m_Times.empty() ? 0.0 : m_Times[m_Times.size() / 2];
  }

  // Keeps the replaced loop alive, so that Passes can put it back.
  const VSmartPtr<IVisRenderLoop_cl> m_Loop;

private:
  std::vector<double> m_Times;
};

// Measures each pass: the processor's milliseconds, summed over all threads.
void Passes(benchmark::State& state, const View& view, int width, const char* preset)
{
  Prepare(view, width, preset);
  const IVRenderContextContainer& passes = GetNode().GetContextContainer();
  for (int i = 0; i < passes.GetContextCount(); ++i)
    passes.GetContext(i)->SetRenderLoop(new TimedLoop(passes.GetContext(i)->GetRenderLoop()));
  for (auto _ : state)
    DrawFrame();
  for (int i = 0; i < passes.GetContextCount(); ++i)
  {
    VisRenderContext_cl& pass = *passes.GetContext(i);
    // This reference must be taken before the old loop is put back. The context then lets go of
    // the timer, whose loop and times are still needed.
    const VSmartPtr<TimedLoop> timed = static_cast<TimedLoop*>(pass.GetRenderLoop());
    pass.SetRenderLoop(timed->m_Loop);
    // The check needs the original loop, so it comes after the exchange. The passes of effects
    // carry their component as user data, and its class name says more than the pass's name.
    const auto* effect = VCast<PostProcessRenderLoop_cl>(pass.GetRenderLoop())
                             ? static_cast<VPostProcessingBaseComponent*>(pass.GetUserData())
                             : nullptr;
    const std::string_view name = effect ? effect->GetTypeId()->GetClassName() : pass.GetName();
    // Only the last word of the name is kept. Without a space, rfind returns npos, and adding 1
    // wraps around to 0, so the whole name remains.
    state.counters[std::string(name.substr(name.rfind(' ') + 1))] = timed->GetMedian();
  }
}

// Measures the lower limit: the same number of passes as a frame, each copying a whole picture, and the presentation.
void BarePasses(benchmark::State& state, int width)
{
  constexpr int kPasses = 8;  // initial, linear depth, two of lights, composition, fog, translucency, tone mapping
  SetWidth(width);
  const VSmartPtr<VCompiledTechnique> copy = VisShaders_cl::CreateTechnique("LightingDepth");
  for (auto _ : state)
  {
    VVideoDevice::BeginFrame();
    for (int i = 0; i < kPasses; ++i)
    {
      // Even passes draw into the view context and odd ones into the main context, so the target
      // changes with each pass.
      VisRenderContext_cl* pass = i % 2 ? VisRenderContext_cl::GetMainContext() : GetNode().GetViewContext();
      pass->Activate();
      GetNode().RenderVertices(GetNode().GetOverlayBufferFinal(), *copy->GetPass(0), GetNode().GetLinearDepth());
    }
    VVideoDevice::Present();
    glFinish();
  }
}

// The arguments are taken by value, because the benchmarks run only after the loops in main have
// ended. With a fixed number of iterations, the library doesn't repeat the costly preparation to
// find a suitable number.
template <typename... Arguments>
void Register(const VString& name, Arguments... arguments)
{
  constexpr int kFrames = 15;
  benchmark::RegisterBenchmark(name.AsChar(), arguments...)
      ->Iterations(kFrames)
      ->MeasureProcessCPUTime()
      ->UseRealTime()
      ->Unit(benchmark::kMillisecond);
}
}

int main(int argc, char** argv)
{
  const TempFolder user;
  // A video driver that is already set is kept, so the frames can also be shown in a window. The
  // data folder is always replaced, so the user's own settings neither affect the results nor get
  // changed. Both must be set before StartUp.
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("XDG_DATA_HOME", user.GetPath(), 1);
  user.Write("Sabrel Media/Vael/config.cfg", "Video.ShowIntro=false\nScreen.Fullscreen=false\nScreen.VSync=off\n");
  benchmark::Initialize(&argc, argv);
  if (!StartUp({}) || !GetVaelApp()->LoadScene("Museum/Nocturne"))
    return 1;
  GetVaelApp()->CloseLoadingScreen();
  if (VisBaseEntity_cl* opening = FindObjectsByKey("opening"))  // the opening cutscene would control the camera
    opening->DisposeObject();
  SetTimeStep(kLongStep);
  for (const int width : {1280, 640})
  {
    for (const View& view : kViews)
      Register(FormatString("Frame/%s/%i", view.name, width), Frame, view, width);
    Register(FormatString("BarePasses/%i", width), BarePasses, width);
  }
  for (const View& view : kViews)
  {
    Register(FormatString("FrameWithoutEffects/%s", view.name), FrameWithoutEffects, view);
    Register(FormatString("LowPreset/%s", view.name), LowPreset, view);
    Register(FormatString("Passes/%s", view.name), Passes, view, 1280, "medium");
    Register(FormatString("PassesOfLowPreset/%s", view.name), Passes, view, 960, "low");
  }
  for (const View& view : kViews)
    Register(FormatString("InPlay/%s", view.name), InPlay, view);
  // These don't use Register, because one iteration already draws 80 frames: 20 to settle and 20
  // to measure, without and with the vision.
  for (const char* preset : {"low", "medium"})
    benchmark::RegisterBenchmark(FormatString("VampiricVision/%s", preset).AsChar(), VampiricVision, preset)
        ->Iterations(3)
        ->Unit(benchmark::kMillisecond);
  for (const View& view : kViews)
    Register(FormatString("FirstShadows/%s", view.name), FirstShadows, view);
  // The callback keeps the address of this object, so it must exist for as long as frames are
  // drawn.
  const FocusOnFigure focus;
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
}
