/*
 * Plays videos through the running program and checks what the player sees, hears and can press
 * meanwhile. A test first queues timed actions with At and TapAt, then calls one of the Watch
 * methods, which blocks until the video is over. During that time the frame callback advances
 * m_Time and runs the actions that fall due. The returned seconds tell whether a press ended the
 * video or was ignored.
 */
#include "Engine/Base/Vision.h"
#include "Game/App/Display.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "tests/Game/GUI/MenuTest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
// Tests the video mode in the whole program, with the real intro. Videos run their own frames, so a script presses the
// controls.
class VideoModeTest : public MenuTest, private IVisCallbackHandler_cl
{
protected:
  static constexpr float kIntroSeconds = 26;

  // An action for a moment of the video. Cues due in the same frame run in the order in which they
  // were added.
  struct Cue
  {
    float time;  // seconds since the video began
    std::function<void()> action;
  };

  VideoModeTest() { Vision::Callbacks.OnNewFrame.RegisterCallback(this); }

  static VideoMode& GetVideoMode() { return *GetGameModeManager()->FindVideoMode(); }

  // Call it before the video starts, since Watch clears the cues when it ends. An action must not
  // call it, because the callback is then walking through m_Cues.
  void At(float time, std::function<void()> action) { m_Cues.push_back({time, std::move(action)}); }
  void TapAt(float time, const char* control)
  {
    const int code = GetControlCode(VString("CT_") + control);
    At(time, [code] { VInput::InjectControl(code, 1); });
    // If the press ends the video, the release never runs: Watch drops it with the other cues.
    At(time + 0.1f, [code] { VInput::InjectControl(code, 0); });
  }

  // Returns the seconds for which the video mode ran.
  float Watch(const std::function<void()>& start)
  {
    // The start function has to block until the video is over, because the time is read and the
    // cues are cleared as soon as it returns.
    m_Time = 0;
    start();
    m_Cues.clear();
    return m_Time;
  }
  float WatchSceneChange(const char* video = "intro")
  {
    return Watch([&] {
      GetApp().RequestScene("Test/Empty", kGameMode_Play);
      GetApp().m_NextVideo = video;
      GetApp().Run();
    });
  }
  float WatchIntro()
  {
    GoToMainMenu();
    GetSettings().Set("Video.ShowIntro", "true");
    // Reaching the menu may have raised errors; from here on m_Errors holds those of the intro.
    m_Errors.Forget();
    return Watch([&] { GetApp().ShowIntroAndTitle(); });
  }

private:
  void OnHandleCallback(IVisCallbackDataObject_cl*) override
  {
    // Frames outside the video mode add no time, so loading and menus don't count, and a run
    // without a video gives exactly 0.
    if (!GetCurrentGameMode<VideoMode>())
      return;
    // The interval includes its start but not its end, so a cue fires in one frame only. If a
    // frame goes from 1.00 to 1.02, a cue at 1.00 runs now and one at 1.02 in the next frame.
    const float before = std::exchange(m_Time, m_Time + kFrameTime);
    for (const Cue& cue : m_Cues)
      if (before <= cue.time && cue.time < m_Time)
        cue.action();
  }

  std::vector<Cue> m_Cues;
  float m_Time = 0;
};

TEST(FitAspectRectTest, CentresTheLargestRectangleOfTheSameShape)
{
  // The rectangle is left, top, right, bottom. At 4:3, a height of 720 allows a width of 960,
  // which leaves (1280 - 960) / 2 = 160 on each side.
  EXPECT_EQ(FitAspectRect(1280, 720, 640, 480), (VVideoRect{160, 0, 1120, 720}));
  EXPECT_EQ(FitAspectRect(1024, 768, 1280, 720), (VVideoRect{0, 96, 1024, 672}));
  EXPECT_EQ(FitAspectRect(1920, 1080, 1280, 720), (VVideoRect{0, 0, 1920, 1080}));
  // A shape of 1:2 gets 25 x 50, and (101 - 25) / 2 = 38 is the left edge.
  EXPECT_EQ(FitAspectRect(101, 50, 1, 2), (VVideoRect{38, 0, 63, 50}));
}

TEST_F(VideoModeTest, TheIntroPlaysToItsEndWithSubtitlesAndLeadsToTheTitle)
{
  At(0.5f, [] { EXPECT_EQ(TextOf("text"), ""); });
  At(2, [] { EXPECT_EQ(TextOf("text"), GetText("dlg_intro_1")); });
  At(21, [] { EXPECT_EQ(TextOf("text"), GetText("dlg_intro_4")); });
  At(25, [] { EXPECT_EQ(GetVideoMode().GetRenderer()->GetDroppedFrameCount(), 0); });
  At(25, [&] { EXPECT_THAT(m_Errors.GetTexts(), ElementsAre()); });
  // The key is still held in the title screen.
  At(25.5f, [] { VInput::InjectControl(GetControlCode("CT_KB_SPACE"), 1); });
  // The Space pressed at 25.5 must not cut the intro short, as 25.5 is outside the tolerance.
  // Staying in PreTitleMode shows that the held key doesn't count as a press there either.
  EXPECT_NEAR(WatchIntro(), kIntroSeconds, 0.2f);
  Settle();
  EXPECT_EQ(GetMode(), "PreTitleMode");
}

TEST_F(VideoModeTest, BackSkipsTheIntroAtOnceAndTheTitleWithIt)
{
  TapAt(1, "PAD_B");
  // One press is enough here; no prompt comes first as it does for later videos.
  EXPECT_NEAR(WatchIntro(), 1, 0.1f);
  Settle();
  EXPECT_EQ(GetMode(), "MainMenuMode");
}

TEST_F(VideoModeTest, LaterVideosAreSkippedOnlyWhileThePromptShows)
{
  TapAt(1, "KB_ESC");
  At(2, [] { EXPECT_EQ(FindControlOnScreen("cancel_button")->GetAlpha(), 1); });
  At(6.5f, [] { EXPECT_EQ(GetMouseMode(), 0); });
  TapAt(7, "KB_ESC");  // the prompt has disappeared, so this only shows it again
  // Space doesn't skip even while the prompt shows: the expected length is 8, not 7.5.
  TapAt(7.5f, "KB_SPACE");
  TapAt(8, "KB_ESC");
  EXPECT_NEAR(WatchSceneChange(), 8, 0.1f);
  EXPECT_EQ(GetMode(), "PlayGameMode");
  Settle();
  EXPECT_EQ(GetMouseMode(), 0);
  GoToMainMenu();
  EXPECT_EQ(GetMouseMode(), 1) << "every hold of the mouse was released";
}

TEST_F(VideoModeTest, TheMouseSkipsWithTheButtonOfThePrompt)
{
  TapAt(0.5f, "MOUSE_LEFT_BUTTON");
  At(1, [] { MoveMouseTo(*FindControlOnScreen("cancel_button"), {0.5f, 0.5f}); });
  TapAt(1.5f, "MOUSE_LEFT_BUTTON");
  // The tolerance covers both the press at 1.5 and the release at 1.6.
  EXPECT_NEAR(WatchSceneChange(), 1.55f, 0.15f);
}

TEST_F(VideoModeTest, AnUnskippableQueueGoesPastMissingVideosAndPausesTheGamesSound)
{
  GetGameModeManager()->SwitchMode(kGameMode_Video);
  // Started while the video mode is on, so that it is held. It must outlast the 3.5 seconds of
  // video and end once play goes on.
  const VSoundObjectPtr bell = VSoundManager::GlobalManager().PlayEvent("vael/sfx/museum/lever");
  for (const char* name : {"lost_reel", "Video\\intro.WMV", "Video/intro"})
    GetVideoMode().QueueVideo(name);
  // A name found nowhere resolves to the folder of the language, while the intro is found in the
  // common one, whatever its case, slashes and extension.
  EXPECT_THAT(GetVideoMode().GetQueue()[0].AsChar(),
              testing::EndsWith("Localization_Common\\Video\\en\\lost_reel.wmv"));
  EXPECT_THAT(GetVideoMode().GetQueue()[1].AsChar(),
              testing::EndsWith("Localization_Common\\Video\\common\\intro.wmv"));

  // These two presses would skip a video if the queue could be skipped; they must have no effect.
  for (const float time : {0.5f, 1.0f})
    TapAt(time, "KB_ESC");
  At(1.5f, [] { GetVideoMode().m_IsSkippable = true; });
  for (const float time : {2.0f, 2.5f, 3.0f, 3.5f})  // each video needs two presses
    TapAt(time, "KB_ESC");
  // The missing reel takes no time, the presses at 2.0 and 2.5 end the first intro, and those at
  // 3.0 and 3.5 the second.
  EXPECT_NEAR(Watch([] { GetVideoMode().PlayQueue(); }), 3.5f, 0.1f);
  EXPECT_TRUE(GetSoundInstance(bell));

  GetGameModeManager()->SwitchMode(kGameMode_Play);
  Settle();
  EXPECT_FALSE(GetSoundInstance(bell));
}

TEST_F(VideoModeTest, QuittingEndsTheVideoAndLoadsNoScene)
{
  At(1, [&] { GetApp().Quit(); });
  EXPECT_NEAR(WatchSceneChange(), 1, 0.1f);
  EXPECT_FALSE(GetApp().IsSceneLoaded());
}

TEST_F(VideoModeTest, SettingsSwitchOffSubtitlesAndVideos)
{
  GetSettings().Set("Gameplay.subtitles", "false");
  At(2, [] { EXPECT_FALSE(Shows("dlg_intro_1")); });
  At(2.1f, [] { GetVideoMode().GetRenderer()->Stop(); });
  EXPECT_GT(WatchSceneChange(), 2);
  GetSettings().Set("Video.Enabled", "false");
  EXPECT_EQ(WatchSceneChange(), 0);
  EXPECT_EQ(GetMode(), "PlayGameMode");
}

TEST_F(VideoModeTest, ThePictureKeepsItsShapeBetweenBlackBars)
{
  GetSettings().Set("Screen.Height", "320");
  GetApp().OnGraphicSettingsChanged(true, false);
  // The lit wall stands behind the video, so a black pixel in the bar proves that the bar hides
  // the scene.
  AddStatic(MakeWall(300));
  AddLight({100, 0, 0}, 1000);
  VImage image;
  // Drawing is switched on shortly before the picture is read, so that there are drawn frames to
  // read.
  At(2.9f, [] { VVideoDevice::SetDrawing(true); });
  At(3, [&] {
    VVideoDevice::ReadPicture(image);
    GetVideoMode().GetRenderer()->Stop();
  });
  GetGameModeManager()->SwitchMode(kGameMode_Video);  // the video plays in front of the scene
  GetVideoMode().QueueVideo("intro");
  Watch([] { GetVideoMode().PlayQueue(); });

  ASSERT_EQ(image.height, 320);
  // Three bytes per pixel, row by row; the offset 2 picks blue, in column 200.
  const auto getBlue = [&](int y) { return image.pixels[static_cast<size_t>((y * image.width + 200) * 3 + 2)]; };
  EXPECT_EQ(getBlue(68), 0);
  EXPECT_GT(getBlue(72), 40) << "the night sky";
}

TEST_F(VideoModeTest, SubtitlesComeFromTheAudioLanguageInTheOrderOfTheFile)
{
  ReplaceFile("Subtitles.xml", R"(<video language="EN" name="a">
      <subtitle text="first" name="stage_yard" from="100" to="300"/>
      <subtitle name="stage_yard" from="200" to="400.5"/>
      <subtitle text="instant" from="500" to="soon"/>
    </video>
    <video language="de" name="a"><subtitle text="erste" to="9000"/></video>
    <video name="a"><subtitle text="no language" to="9000"/></video>
    <video language="en" name="a"><subtitle text="start"/></video>)");
  // The table of the real file has to go before the replaced one is loaded.
  VideoMode::UnloadSubtitles();
  VideoMode::LoadSubtitles();
  // At 300 two subtitles apply and the earlier one in the file wins; its text also goes before its
  // name. Ends are inclusive, as 300 and 400.5 show. The unreadable end "soon" leaves a subtitle
  // that lasts for its start time only, and 450 is empty because the German entry and the one
  // without a language don't count.
  const std::pair<float, std::string> cases[] = {
      {0, "start"}, {50, ""}, {300, "first"}, {400.5f, GetText("stage_yard")}, {450, ""}, {500, "instant"}, {501, ""}};
  for (const auto& [time, text] : cases)
    EXPECT_EQ(VideoMode::GetSubtitle("a", time).AsChar(), text) << time;
  EXPECT_EQ(VideoMode::GetSubtitle("b", 200), "");
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u);
  EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), HasSubstr("Subtitles.xml:4: to=\"soon\""));
  EXPECT_THAT(m_Errors.GetTexts()[1].AsChar(), HasSubstr("Subtitles.xml:7:"));
}

TEST_F(VideoModeTest, WithDamagedDialogAndSubtitlesAVideoCanStillBeSkipped)
{
  ReplaceFile("GUI/Dialogs/VideoSubtitle.xml", "<root><DIALOG");
  ReplaceFile("Subtitles.xml", "<root>\n<video");
  VideoMode::UnloadSubtitles();
  VideoMode::LoadSubtitles();
  TapAt(0.5f, "KB_ESC");
  TapAt(2, "KB_ESC");
  EXPECT_NEAR(WatchSceneChange(), 2, 0.1f);
  // One error for each damaged file; the two presses still work without the dialog.
  EXPECT_EQ(m_Errors.GetTexts().size(), 2u);
}
}
