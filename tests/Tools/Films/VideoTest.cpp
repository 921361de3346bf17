/*
 * Writes short films with FilmWriter or Storyboard and plays them with VideoEngineRenderer into a
 * small texture, while the sound manager's mix is recorded. WriteFilm makes the file, Start opens
 * it, and PlayUntil runs frames until a condition holds or the film ends. The change from blue to
 * red and the start of the tone both lie at one second, so comparing picture and recording shows
 * whether they keep step.
 */
#include "Engine/Media/Video/VideoEngineRenderer.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Textures/Texture.h"
#include "Tools/Films/FilmWriter.h"
#include "Tools/Films/Storyboard.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/SoundProject.h"
#include "tests/Support/SoundRecording.h"

#include <random>

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
// The tool writes films, and the engine plays them. They are blue for a second, and then red with a tone.
class VideoTest : public testing::Test
{
protected:
  static constexpr int kSide = 64;  // size of the square texture
  static constexpr float kFrameTime = 1.0f / 60;

  void SetUp() override
  {
    ASSERT_TRUE(VVideoDevice::Initialize("Video", {.width = kSide, .height = kSide}));
    m_Texture = VTextureObject::Create("Video", kSide, kSide, VTextureFormat::Color32);
  }
  // The video and the texture are released before the device is shut down.
  void TearDown() override
  {
    m_Video.DeInitVideo();
    m_Texture = nullptr;
    VVideoDevice::DeInitialize();
  }

  static VImage MakePicture(VColorRef color)
  {
    VImage picture{160, 80, {}};
    for (int i = 0; i < picture.width * picture.height; ++i)
      picture.pixels.insert(picture.pixels.end(), {color.r, color.g, color.b});
    return picture;
  }

  std::string WriteFilm(float soundSeconds = 2) const
  {
    // Two interleaved channels, hence twice the samples.
    std::vector<float> sound(2 * static_cast<size_t>(soundSeconds * FilmWriter::kSampleRate));
    // Starts one second in and steps by two, so the tone is in the left channel only. With a sound
    // of one second or less the loop doesn't run and the film is silent; with 0 there are no
    // samples at all.
    for (size_t i = 2 * FilmWriter::kSampleRate; i < sound.size(); i += 2)
      sound[i] = 0.4f * std::sin(0.1f * static_cast<float>(i / 2));
    const std::string path = m_Sound.GetFolder().GetPath("Video/film.wmv");
    FilmWriter writer(path, 160, 80, sound);
    // The pictures last two seconds whatever the length of the sound.
    for (int frame = 0; frame < 2 * FilmWriter::kFrameRate; ++frame)
      writer.AddPicture(MakePicture(frame < FilmWriter::kFrameRate ? VColorRef(0, 0, 200) : VColorRef(200, 0, 0)));
    writer.Finish();
    return path;
  }

  bool Start(const std::string& path, float volume = 1)
  {
    if (!m_Video.InitVideo(path.c_str(), volume))
      return false;
    // The rectangle covers the rows 16 to 47 of the texture. Its 64 x 32 has the 2:1 shape of the
    // film, and the rows outside it show whether the video keeps to its place.
    m_Video.SetVideoTarget(m_Texture, {0, 16, kSide, 48});
    m_Video.StartVideo();
    return true;
  }

  // Runs the updates in the order of the game's frame. Returns the elapsed seconds.
  float PlayUntil(const std::function<bool()>& isDone, float frameTime = kFrameTime)
  {
    float seconds = 0;
    // The texture is updated before the condition is tested, so isDone sees the current picture.
    // The limit of 600 seconds ends the loop even if a film never finishes.
    for (m_Video.UpdateTexture(); !isDone() && !m_Video.FinishedPlaying() && seconds < 600; m_Video.UpdateTexture())
    {
      VSoundManager::GlobalManager().Update(frameTime);
      // The recording goes on through successive calls, so its length marks a moment in the film.
      m_Heard.AddLastMix();
      seconds += frameTime;
    }
    return seconds;
  }
  float PlayToEnd(float frameTime = kFrameTime)
  {
    return PlayUntil([] { return false; }, frameTime);
  }

  VColorRef GetPixel(int x, int y) const
  {
    std::vector<std::array<uint8_t, 4>> pixels(kSide * kSide);
    m_Texture->GetDeviceTexture()->ReadLevel(0, pixels.data());
    const auto [red, green, blue, alpha] = pixels[static_cast<size_t>(y * kSide + x)];
    return {red, green, blue, alpha};
  }

  TestSoundProject m_Sound;
  HeardErrors m_Errors;
  VSmartPtr<VTextureObject> m_Texture;
  VideoEngineRenderer m_Video;
  SoundRecording m_Heard;
};

TEST_F(VideoTest, ShowsEveryPictureInItsRectangleInStepWithTheSound)
{
  ASSERT_TRUE(Start(WriteFilm()));
  int width = 0, height = 0;
  m_Video.GetVideoDimensions(width, height);
  EXPECT_EQ(std::pair(width, height), std::pair(160, 80));

  PlayUntil([&] { return m_Video.GetTickCount() > 200; });
  EXPECT_NEAR(GetPixel(32, 16).b, 200, 5);
  // One row above the rectangle, which must stay untouched.
  EXPECT_EQ(GetPixel(32, 15), VColorRef(0, 0, 0));
  PlayUntil([&] { return GetPixel(32, 47).r > 190; });
  // The number of samples heard when the last row of the rectangle turns red. The tone's first
  // loud sample is counted in the same recording, so their difference divided by the mix rate is
  // the lag in seconds.
  const auto samplesAtFlash = std::ssize(m_Heard.left);
  EXPECT_NEAR(m_Video.GetTickCount(), 1000, 70);

  PlayToEnd();
  const auto samplesAtTone =
      std::ranges::find_if(m_Heard.left, [](float x) { return x > 0.2f; }) - m_Heard.left.begin();
  EXPECT_NEAR(static_cast<double>(samplesAtTone - samplesAtFlash) / VSoundManager::kMixRate, 0, 0.025);
  EXPECT_GT(m_Heard.GetBalance(), 30);
  EXPECT_NEAR(m_Video.GetTickCount(), 2000, 70);
  EXPECT_EQ(m_Video.GetDroppedFrameCount(), 0);
  EXPECT_TRUE(m_Errors.GetTexts().empty());
}

TEST_F(VideoTest, KeepsItsLengthWhateverTheSoundAndTheFrameRate)
{
  // No sound at all, a sound that ends before the pictures, and game frames longer than those of
  // the film.
  for (const auto& [soundSeconds, frameTime] : {std::pair(0.0f, kFrameTime), {0.5f, kFrameTime}, {2.0f, 0.1f}})
  {
    ASSERT_TRUE(Start(WriteFilm(soundSeconds)));
    EXPECT_NEAR(PlayToEnd(frameTime), 2.05f + frameTime, 0.1f) << soundSeconds;
    // Pictures may be dropped only when a game frame lasts longer than a film frame, and then some
    // must be.
    EXPECT_EQ(m_Video.GetDroppedFrameCount() > 0, frameTime > 1.0f / FilmWriter::kFrameRate);
  }
}

TEST_F(VideoTest, ItsSoundHasItsOwnVolumeIgnoresThePausesAndEndsWithStop)
{
  const auto hearTone = [&](float volume) {
    Start(WriteFilm(), volume);
    // At 1200 ms the tone has begun, and the 0.3 seconds recorded next end well before the film
    // does.
    PlayUntil([&] { return m_Video.GetTickCount() > 1200; });
    return SoundRecording::Record(0.3f).GetLevel();
  };
  const float full = hearTone(1);
  VSoundManager::GlobalManager().SetGamePaused(true);
  VSoundManager::GlobalManager().SetPaused(true);
  // Half the amplitude is 20 * log10(0.5), about -6 decibels. Both pauses are on, so they must not
  // silence the film.
  EXPECT_NEAR(hearTone(0.5f), full - 6, 0.2);

  m_Video.Stop();
  EXPECT_TRUE(m_Video.FinishedPlaying());
  // The first moments after the stop are recorded and thrown away, so a fading rest doesn't count.
  SoundRecording::Record(0.05f);
  EXPECT_LT(SoundRecording::Record(0.1f).GetLevel(), -90);
}

TEST_F(VideoTest, FindsItsFileInAnySpellingAndSkipsBadOnes)
{
  WriteFilm();
  const TempFolder& folder = m_Sound.GetFolder();
  EXPECT_TRUE(Start(folder.GetPath("video\\FILM.wmv")));
  EXPECT_TRUE(m_Errors.GetTexts().empty());

  EXPECT_FALSE(Start(folder.GetPath("missing.wmv")));
  EXPECT_FALSE(Start(folder.Write("text.wmv", "This is no film.")));
  EXPECT_TRUE(m_Video.FinishedPlaying());
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u);
  EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), HasSubstr("missing.wmv"));
  EXPECT_THAT(m_Errors.GetTexts()[1].AsChar(), HasSubstr("text.wmv"));
}

TEST_F(VideoTest, ADamagedFilmAlwaysEndsWithAtMostOneWarning)
{
  WriteFilm();
  const std::string whole = m_Sound.GetFolder().Read("Video/film.wmv");
  // The default seed gives the same damage in each run, so a failing round can be repeated.
  std::minstd_rand random;
  for (size_t round = 0; round < 60; ++round)
  {
    // Every third round also cuts the film at a random length. Round 0 is only cut; round 59 keeps
    // its length and has up to 590 bytes overwritten. A cut may leave nothing, so the loop checks
    // for an empty string before taking the remainder by its size.
    std::string damaged = whole.substr(0, round % 3 == 0 ? random() % whole.size() : whole.size());
    for (size_t i = 0; i < round * 10 && !damaged.empty(); ++i)
      damaged[random() % damaged.size()] = static_cast<char>(random());
    m_Errors.Forget();
    // Whether the film starts doesn't matter: a refused one counts as finished, and PlayToEnd
    // returns at once.
    Start(m_Sound.GetFolder().Write("damaged.wmv", damaged));
    EXPECT_LT(PlayToEnd(0.1f), 60) << round;
    EXPECT_LE(m_Errors.GetTexts().size(), 1u) << round;
  }
}

TEST_F(VideoTest, AStoryboardDissolvesBetweenItsStillsAndNamesItsMistakes)
{
  const TempFolder& folder = m_Sound.GetFolder();
  VSaveImage(folder.GetPath("red.png").c_str(), MakePicture({200, 0, 0}));
  VSaveImage(folder.GetPath("blue.png").c_str(), MakePicture({0, 0, 200}));
  const auto make = [&](const std::string& lastFraming) {
    const std::string path = folder.Write("film.xml", R"(<film size="64 32" seconds="3">
      <shot still="red.png" time="0 2" fade="0 1" from="0.5 0.5 1" to="0.5 0.5 2"/>
      <shot still="blue.png" time="1 3" fade="1 0" from="0.5 0.5 1" to=")" +
                                                          lastFraming + "\"/></film>");
    Storyboard(path, folder.GetPath(), folder.GetPath()).WriteFilm(folder.GetPath("film.wmv"));
  };
  EXPECT_THAT([&] { make("0.9 0.5 2"); }, testing::ThrowsMessage<std::runtime_error>(HasSubstr("film.xml:3: \"to\"")));

  make("0.75 0.5 2");
  ASSERT_TRUE(Start(folder.GetPath("film.wmv")));
  // Red fades out and blue fades in from 1000 to 2000 ms, so near 1500 each has about half of its
  // 200.
  PlayUntil([&] { return m_Video.GetPictureTime() >= 1520; });
  EXPECT_NEAR(GetPixel(32, 32).r, 100, 15);
  EXPECT_NEAR(GetPixel(32, 32).b, 100, 15);
}
}
