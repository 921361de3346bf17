#include "Engine/Base/Files/Files.h"
#include "Tools/Sounds/Effects/RecipeBook.h"
#include "Tools/Sounds/Synthesis/Loudness.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/SoundRecording.h"

#include <filesystem>
#include <fstream>
#include <numeric>
#include <regex>
#include <set>

#include <gtest/gtest.h>

namespace
{
// Tests the sounds that the build has made, as the engine's mixer plays them.
class GameSoundsTest : public testing::Test
{
protected:
  static constexpr const char* kVoiceFolder = VAEL_DATA "/Localization_Common/Voices/en";
  static constexpr hkvVec3 kNear = {100, 0, 0};

  GameSoundsTest()
  {
    Vision::File.AddDataDirectory(VAEL_DATA);
    Vision::File.AddDataDirectory(kVoiceFolder);
    m_Sound.Initialize(VSoundOutput::Loopback);
    m_Sound.LoadProject("fmod\\vael.fev");
  }
  ~GameSoundsTest() override
  {
    for (const VString& text : m_Errors.GetTexts())
      ADD_FAILURE() << text.AsChar();
    m_Sound.DeInitialize();
    Vision::File.RemoveDataDirectory(VAEL_DATA);
    Vision::File.RemoveDataDirectory(kVoiceFolder);
  }

  static float GetLoudness(const SoundRecording& recording, LoudnessSpan span = LoudnessSpan::LoudestMoment)
  {
    return MeasureLoudness({&recording.left, &recording.right}, span);
  }

  SoundRecording Hear(const VString& event, float seconds, const VSoundStart& start)
  {
    const VSoundObjectPtr sound = m_Sound.PlayEvent(event, start);
    const SoundRecording recording = SoundRecording::Record(seconds);
    if (VSoundInstance* instance = GetSoundInstance(sound))
      instance->Stop();
    SoundRecording::Record(0.1f);
    return recording;
  }

  HeardErrors m_Errors;
  VSoundManager& m_Sound = VSoundManager::GlobalManager();
};

TEST_F(GameSoundsTest, EveryEventIsHeardBelowFullScale)
{
  ASSERT_GT(m_Sound.GetEventPaths().size(), 100u);
  for (const VString& event : m_Sound.GetEventPaths())
  {
    const SoundRecording recording =
        Hear(event, 1.5f,
             {.soundName = "dlg_opening_3", .position = kNear, .parameters = {{{"velocity", 1}, {"intensity", 1}}}});
    EXPECT_GT(GetLoudness(recording), -56) << event.AsChar();
    EXPECT_LT(recording.GetPeak(), 0.95f) << event.AsChar();
  }
}

TEST_F(GameSoundsTest, EverySpokenLineHasItsVoice)
{
  std::ifstream texts(VAEL_SOURCE "/data/texts/en/texts.csv");
  for (std::string row; std::getline(texts, row);)
    if (row.starts_with("quip_") || row.starts_with("dlg_"))
    {
      const VSoundObjectPtr line = m_Sound.PlayEvent("vael/dialogue/ai3d", {.soundName = SplitAt(row, ',').first});
      EXPECT_TRUE(line && line->GetInstance()->GetLength() > 200) << row;
    }
}

// Finds the paths of events in code and data. Some are only the beginning of an event's name, because the code
// completes them.
TEST_F(GameSoundsTest, CodeAndDataNameEveryEventAndNoOthers)
{
  const std::regex pathPattern("vael/(sfx|music|dialogue)/[A-Za-z0-9_/]*");
  const std::vector<VString> events = m_Sound.GetEventPaths();
  std::set<VString> silent(events.begin(), events.end());
  for (const char* folder : {VAEL_SOURCE "/src", VAEL_SOURCE "/data"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    {
      std::ifstream file(entry.path());
      std::smatch match;
      for (std::string line; entry.path().filename() != "sounds.txt" && std::getline(file, line);)
        for (; line.find("vael/") != line.npos && std::regex_search(line, match, pathPattern); line = match.suffix())
        {
          const VString path = match.str();
          EXPECT_TRUE(std::ranges::any_of(events, [&](const VString& event) { return event.ContainsI(path); }))
              << entry.path() << " names " << path.AsChar();
          if (!path.EndsWith("/"))
            std::erase_if(silent, [&](const VString& event) { return event.BeginsWith(path); });
        }
    }
  for (const VString& event : silent)
    ADD_FAILURE() << "nothing plays " << event.AsChar();
}

TEST_F(GameSoundsTest, TheMixKeepsThePlannedLoudness)
{
  const struct
  {
    const char* event;
    float velocity;
    float lufs;
  } cases[] = {{"vael/sfx/guns/pistol", 0, -18},
               {"vael/sfx/museum/clock_strike", 0, -18},
               {"vael/sfx/footsteps/footstep_guard_wood", 0.4f, -25},
               {"vael/sfx/footsteps/footstep_heavy_wood", 0.4f, -23.5f},
               {"vael/sfx/footsteps/footstep_ava_wood", 0.6f, -30},
               {"vael/sfx/footsteps/footstep_ava_wood", 0.15f, -38},
               {"vael/sfx/menu/global_confirm", 0, -28},
               {"vael/sfx/aiStingerInHostile", 0, -19}};
  constexpr float kCentreLoss = -0.5f;  // dB; loss of mono sounds in the centre by the mixer's pan law
  for (const auto& row : cases)
    EXPECT_NEAR(GetLoudness(Hear(row.event, 3, {.position = kNear, .parameters = {{{"velocity", row.velocity}}}})),
                row.lufs + (VString(row.event).Contains("Stinger") ? 0 : kCentreLoss), 1.2)
        << row.event;
}

TEST_F(GameSoundsTest, TheMusicGrowsWithTheAlarmAndStaysCentred)
{
  for (const auto& [intensity, lufs] : {std::pair(0.0f, -29), {0.5f, -26}, {1.0f, -24}})
  {
    const SoundRecording music = Hear("vael/music/default", 32, {.parameters = {{{"intensity", intensity}}}});
    EXPECT_NEAR(GetLoudness(music, LoudnessSpan::Whole), lufs, 1.5) << intensity;
    EXPECT_NEAR(music.GetBalance(), 0, 2.5) << intensity;
  }
}

TEST_F(GameSoundsTest, StreamedMusicLoopsToTheSampleAndResumesWhereItWasFrozen)
{
  constexpr size_t kLoopLength = 64 * VSoundManager::kMixRate;
  const auto getDifference = [](const float* first, const float* second) {
    return std::transform_reduce(first, first + 20000, second, 0.0f, std::plus(),
                                 [](float a, float b) { return std::abs(a - b); }) /
           20000;
  };
  const VSoundObjectPtr music = m_Sound.PlayEvent("vael/music/menu");
  m_Sound.Update(0);
  const std::vector<float> round = SoundRecording::Record(70).left;
  EXPECT_LT(getDifference(&round[5000], &round[5000 + kLoopLength]), 1e-4);

  m_Sound.SetGamePaused(true);
  m_Sound.Update(0);
  SoundRecording::Record(3);
  m_Sound.SetGamePaused(false);
  EXPECT_NEAR(music->GetInstance()->GetPosition(), 6000, 1);
  m_Sound.Update(0);
  const std::vector<float> resumed = SoundRecording::Record(1).left;
  EXPECT_LT(getDifference(&resumed[5000], &round[5000 + 6 * VSoundManager::kMixRate]), 2e-3);
}

TEST_F(GameSoundsTest, AGuardsStepTwelveMetresAwayRisesAboveTheCalmMusic)
{
  const float music = GetLoudness(Hear("vael/music/default", 16, {}), LoudnessSpan::Whole);
  for (const char* floor : {"wood", "conc", "meta", "gras", "clot", "wate"})
  {
    const SoundRecording step = Hear(VString("vael/sfx/footsteps/footstep_guard_") + floor, 0.6f,
                                     {.position = hkvVec3(0, 1200, 0), .parameters = {{{"velocity", 0.4f}}}});
    EXPECT_GT(20 * std::log10(step.GetPeak()), music + 3) << floor;
    EXPECT_GT(step.GetBalance(), 10) << floor;
  }
}

TEST_F(GameSoundsTest, AGunfightDoesNotClip)
{
  m_Sound.SetEnvironment("hall");
  m_Sound.SetIntensity(1);
  m_Sound.SetMusic("vael/music/default");
  SoundRecording::Record(4);
  for (const char* event : {"guns/grenade_explosion", "guns/grenade_flash", "guns/rifle", "guns/rifle", "guns/pistol",
                            "guns/pistol", "museum/alarm", "aiStingerInHostile"})
    m_Sound.PlayEvent(VString("vael/sfx/") + event, {.position = hkvVec3(0, 150, 0)});
  EXPECT_LE(SoundRecording::Record(3).GetPeak(), 1.0f);
}

// The levels are relative to the direct sound at a distance of three metres.
TEST_F(GameSoundsTest, EachRoomEchoesAsItShould)
{
  const auto hear = [&] { return Hear("vael/sfx/museum/fuse_lever", 4, {.position = hkvVec3(300, 0, 0)}); };
  const SoundRecording direct = hear();
  const struct
  {
    const char* room;
    float decibels;
  } cases[] = {{"outs", -26}, {"room", -17}, {"hall", -12}, {"corr", -14}, {"stai", -12}, {"bath", -11}};
  for (const auto& row : cases)
  {
    m_Sound.SetEnvironment(row.room);
    SoundRecording echo = hear();
    for (size_t i = 0; i < echo.left.size(); ++i)
    {
      echo.left[i] -= direct.left[i];
      echo.right[i] -= direct.right[i];
    }
    EXPECT_NEAR(echo.GetLevel() - direct.GetLevel(), row.decibels, 1) << row.room;
  }
}

TEST_F(GameSoundsTest, LoopsCloseWithoutAClick)
{
  const RecipeBook book(VAEL_SOURCE "/data/sounds/sounds.txt");
  for (const SoundRecipe& recipe : book.GetRecipes())
  {
    if (!recipe.Loops())
      continue;
    const Wave wave = book.Render(recipe, 0);
    const auto getJerk = [&](size_t i) {  // the third difference between samples, across the end of the loop
      const auto before = [&](size_t steps) { return wave[(i + wave.size() - steps) % wave.size()]; };
      return std::abs(before(0) - 3 * before(1) + 3 * before(2) - before(3));
    };
    float usual = 1.0f / 32768;
    for (size_t i = 0; i < wave.size(); ++i)
      usual += getJerk(i) / static_cast<float>(wave.size());
    EXPECT_LT(getJerk(0), 6 * usual) << recipe.name;
  }
}
}
