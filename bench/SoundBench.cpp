#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Timer.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Media/Video/VideoEngineRenderer.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Textures/Texture.h"

#include <filesystem>

#include <benchmark/benchmark.h>

static std::string GetDataFolder()
{
  return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data";
}

static VSoundManager& StartSound(VSoundOutput output)
{
  static const bool s_IsMounted = Vision::File.AddDataDirectory(GetDataFolder().c_str());
  VSoundManager& sound = VSoundManager::GlobalManager();
  sound.Initialize(output);
  if (s_IsMounted)
    sound.LoadProject("fmod\\vael.fev");
  return sound;
}

// Mixes one second of 64 voices in a hall, including decoding: the three-layer music, and moving sounds that are
// resampled for slow motion. At most 50 ms, which is 5 % of one core.
static void SixtyFourVoices(benchmark::State& state)
{
  VSoundManager& sound = StartSound(VSoundOutput::Loopback);
  sound.SetEnvironment("hall");
  sound.SetTimeScale(0.9f);
  sound.SetMusic("vael/music/default");
  const char* loops[] = {"uv_hum", "fuse_hum", "wind", "moths", "alarm", "clock_gears", "clock_tick"};
  std::vector<VSoundObjectPtr> sounds;
  for (size_t i = 0; i < 56; ++i)
    sounds.push_back(sound.PlayEvent(VString("vael/sfx/museum/") + loops[i % 7], {.position = hkvVec3()}));
  while (sounds.size() < VSoundManager::kMaxVoices - 1)
    sounds.push_back(sound.PlayEvent("vael/sfx/office/bluesparks", {.position = hkvVec3()}));

  float angle = 0;
  for (auto _ : state)
    for (int frame = 0; frame < 60; ++frame)
    {
      for (const VSoundObjectPtr& loop : sounds)
      {
        angle += 0.1f;
        if (VSoundInstance* instance = GetSoundInstance(loop))
          instance->Set3D({500 * std::cos(angle), 500 * std::sin(angle), 0}, {});
      }
      sound.Update(1.0f / 60);
    }
  state.counters["voices"] = sound.GetVoiceCount();
  sound.DeInitialize();
}
BENCHMARK(SixtyFourVoices)->Unit(benchmark::kMillisecond);

// Starts a footstep and gives it a voice. At most 0.1 ms.
static void StartFootstep(benchmark::State& state)
{
  VSoundManager& sound = StartSound(VSoundOutput::Loopback);
  for (auto _ : state)
  {
    sound.PreloadEvent("vael/sfx/footsteps/footstep_guard_wood");
    sound.PlayEvent("vael/sfx/footsteps/footstep_guard_wood", {.position = hkvVec3(300, 0, 0)});
    sound.Update(0);
  }
  sound.DeInitialize();
}
BENCHMARK(StartFootstep)->Unit(benchmark::kMicrosecond);

// Plays the 720p intro in real time at 60 frames a second. The sound device plays in real time without output, unless
// ALSOFT_DRIVERS selects another one. No picture may be dropped, and each must appear within 40 ms of its sound.
static void PlayIntro(benchmark::State& state)
{
  VSoundManager& sound = StartSound(VSoundOutput::Device);
  VideoEngineRenderer video;
  if (!VVideoDevice::Initialize("Video", {}) ||
      !video.InitVideo((GetDataFolder() + "/Localization_Common/Video/common/intro.wmv").c_str(), 1))
    return state.SkipWithError("there is no window or no intro");
  video.SetVideoTarget(VTextureObject::Create("Video", 1280, 720, VTextureFormat::Color32), {0, 0, 1280, 720});

  std::vector<int> offsets;  // milliseconds; positive if the picture is late
  for (auto _ : state)
  {
    video.StartVideo();
    for (double last = VGetClock(); !video.FinishedPlaying();)
    {
      const int shown = video.GetPictureTime();
      video.UpdateTexture();
      while (VGetClock() < last + 1.0 / 60)  // the picture appears at the end of the frame
        VSleep(1);
      const double now = VGetClock();
      sound.Update(static_cast<float>(now - std::exchange(last, now)));
      if (video.GetPictureTime() != shown)
        offsets.push_back(video.GetHeardTime() - video.GetPictureTime());
    }
  }
  state.counters["dropped"] = video.GetDroppedFrameCount();
  std::ranges::sort(offsets);
  state.counters["median_offset_ms"] = offsets.at(offsets.size() / 2);
  state.counters["worst_offset_ms"] = std::max(-offsets.front(), offsets.back());
  video.DeInitVideo();
  sound.DeInitialize();
  VVideoDevice::DeInitialize();
}
BENCHMARK(PlayIntro)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kSecond);

int main(int argumentCount, char** arguments)
{
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("ALSOFT_DRIVERS", "null", 0);
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
