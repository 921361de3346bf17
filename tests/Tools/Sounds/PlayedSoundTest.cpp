#include "Engine/Media/Sound/SoundFile.h"
#include "Tools/Sounds/Synthesis/Loudness.h"
#include "tests/Support/TempFolder.h"

#include <filesystem>
#include <future>

#include <gmock/gmock.h>

namespace
{
struct Session
{
  const char* name;
  const char* scene;
  const char* start;                 // commands before the script
  const char* script;                // a file in tests/Drive
  std::map<std::string, int> heard;  // expected events, with their minimum numbers
  float loudness = -23;              // of the whole, in LUFS
};

void PrintTo(const Session& row, std::ostream* out)
{
  *out << row.name;
}

struct SoundLabel
{
  float time;
  std::string event;
};

// Plays a script twice, once with silent voices. The game does exactly the same both times, so the difference of the
// sounds is the speech.
class PlayedSoundTest : public testing::TestWithParam<Session>
{
protected:
  void Play()
  {
    auto silent = std::async([&] { return Record("rest", " --set Sound.DialogueVolume=0.0001"); });
    m_All = Record("all", "");
    m_Rest = silent.get();
    std::ifstream labels(m_Folder.GetPath("all/sound.txt"));
    for (SoundLabel label; labels >> label.time >> label.time >> label.event;)
      m_Labels.push_back(label);
    m_Speech = m_All;
    for (size_t i = 0; i < std::min(m_All.GetLength(), m_Rest.GetLength()); ++i)
    {
      m_Speech.left[i] -= m_Rest.left[i];
      m_Speech.right[i] -= m_Rest.right[i];
    }
  }

  static float GetLoudness(const StereoWave& wave, LoudnessSpan span)
  {
    return MeasureLoudness({&wave.left, &wave.right}, span);
  }

  // Returns the highest loudness within two seconds.
  static float GetLoudnessAt(const StereoWave& wave, float time)
  {
    const size_t start = std::min(ToSamples(time), wave.GetLength()),
                 end = std::min(ToSamples(time + 2), wave.GetLength());
    StereoWave part(end - start);
    std::copy(&wave.left[start], &wave.left[end], part.left.begin());
    std::copy(&wave.right[start], &wave.right[end], part.right.begin());
    return GetLoudness(part, LoudnessSpan::LoudestMoment);
  }

  TempFolder m_Folder;
  StereoWave m_All, m_Rest, m_Speech;
  std::vector<SoundLabel> m_Labels;

private:
  StereoWave Record(const std::string& name, const std::string& options) const
  {
    const std::string script = std::string(VAEL_SOURCE "/tests/Drive/") + GetParam().script;
    m_Folder.Write(name + "/run.drive", "options --user . --set Screen.Width=320 --set Screen.Height=180 --scene " +
                                            std::string(GetParam().scene) + options + "\nrecord on\ndraw off\n" +
                                            GetParam().start + "\nplay " + script + "\nrecord sound\n");
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "VaelDrive";
    const std::string command =
        "cd '" + m_Folder.GetPath(name) + "' && '" + program.string() + "' run.drive > output.txt 2>&1";
    const int status = std::system(command.c_str());
    EXPECT_EQ(status, 0) << m_Folder.Read(name + "/output.txt");
    return status == 0 ? Read(m_Folder.Read(name + "/sound.wav")) : StereoWave();
  }

  static StereoWave Read(const std::string& file)
  {
    const std::shared_ptr<VSoundFile> sound = VSoundFile::Decode({file.begin(), file.end()});
    StereoWave wave(static_cast<size_t>(sound->GetFrameCount()));
    Wave samples(2 * wave.GetLength());
    sound->OpenReader()->Read(samples);
    for (size_t i = 0; i < wave.GetLength(); ++i)
    {
      wave.left[i] = samples[2 * i];
      wave.right[i] = samples[2 * i + 1];
    }
    return wave;
  }
};
}

TEST_P(PlayedSoundTest, IsAsLoudAsItShouldBeAndLetsVoicesStandOut)
{
  Play();
  ASSERT_FALSE(m_Labels.empty());
  EXPECT_NEAR(GetLoudness(m_All, LoudnessSpan::Whole), GetParam().loudness, 2);
  const auto countFullSamples = [](const Wave& wave) {
    constexpr float kFull = 0.89f;  // -1 dB
    return std::ranges::count_if(wave, [](float sample) { return std::abs(sample) > kFull; });
  };
  EXPECT_LT(countFullSamples(m_All.left) + countFullSamples(m_All.right), ToSamples(0.01f))
      << "Blows that coincide may reach full scale, but no longer than that.";

  constexpr float kDistantVoice = -30;  // shots nearby may drown a fainter one
  constexpr float kLongestKill = 2;     // seconds until the victim has made its last sound
  std::vector<float> leads;
  float lastKill = -kLongestKill;
  for (const SoundLabel& label : m_Labels)
  {
    if (label.event == "vael/sfx/avatarStingerKill")
      lastKill = label.time;
    const bool isCry = label.event.ends_with("joren3d") || label.time < lastKill + kLongestKill;
    if (!label.event.starts_with("vael/dialogue") || isCry)
      continue;
    if (const float speech = GetLoudnessAt(m_Speech, label.time); speech > kDistantVoice)
      leads.push_back(speech - GetLoudnessAt(m_Rest, label.time));
  }
  ASSERT_FALSE(leads.empty());
  std::ranges::sort(leads);
  EXPECT_GT(leads[leads.size() / 2], 6);

  for (const auto& [event, count] : GetParam().heard)
    EXPECT_GE(std::ranges::count(m_Labels, event, &SoundLabel::event), count) << event;
  int faintStrikes = 0;
  for (const SoundLabel& label : m_Labels)
    if (label.event == "vael/sfx/museum/clock_strike")
      faintStrikes += GetLoudnessAt(m_Rest, label.time) <= -30;
  EXPECT_LE(faintStrikes, 1) << "The end of the chapter may cut off the last one.";
}

INSTANTIATE_TEST_SUITE_P(
    Sessions, PlayedSoundTest,
    testing::Values(Session{"Story",
                            "Museum/Nocturne",
                            "",
                            "museum-story.drive",
                            {{"vael/sfx/museum/clock_strike", 6},
                             {"vael/sfx/museum/clock_wind", 1},
                             {"vael/sfx/museum/fuse_lever", 1},
                             {"vael/sfx/museum/lever", 1},
                             {"vael/sfx/museum/lock_turn", 1}}},
                    Session{
                        "Fight", "Museum/Nocturne", "", "museum-chase.drive", {{"vael/sfx/aistinger_normalagain", 1}}},
                    Session{"Boss",
                            "Museum/Undercroft",
                            "opening on\nframes 120",
                            "campaign/undercroft.part",
                            {{"vael/sfx/porter/crash", 3}, {"vael/sfx/porter/current", 3}},
                            -22}),
    [](const auto& info) { return std::string(info.param.name); });
