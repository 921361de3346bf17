// Tests the application in a running game.

#include "Engine/Base/Vision.h"
#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/World/VaelGame.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <functional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ResultOf;

namespace
{
// Starts the application before a test and shuts it down after it. The data folder and the
// settings file must exist before StartUp, which then opens a small window without an intro. A
// throw from the constructor fails the test, and ShutDown is not called then.
class VaelAppTest : public testing::Test
{
protected:
  VaelAppTest()
  {
    setenv("XDG_DATA_HOME", m_Home.GetPath(), 1);
    m_Home.Write("Sabrel Media/Vael/config.cfg",
                 "Video.ShowIntro=false\nScreen.Width=320\nScreen.Height=200\nScreen.Fullscreen=false\n");
    if (!StartUp({}))
      throw std::runtime_error("no game");
    // Created after start-up, so the exact lists of texts that the tests expect hold no message
    // from start-up.
    m_Errors = std::make_unique<HeardErrors>();
  }
  // The body runs before the members are destroyed, so the folder and the error listener still
  // exist during the shutdown.
  ~VaelAppTest() override { ShutDown(); }

  VaelApp& GetApp() { return *GetVaelApp(); }
  Settings& GetSettings() { return GetGameGlobals()->GetSettings(); }

  TempFolder m_Home;
  std::unique_ptr<HeardErrors> m_Errors;
};

// Calls a function in the middle of each frame.
class FrameHandler : public IVisCallbackHandler_cl
{
public:
  // The lambdas in the tests capture locals by reference, so a handler has to be declared after
  // the locals it uses.
  explicit FrameHandler(std::function<void()> function) : m_Function(std::move(function))
  {
    Vision::Callbacks.OnPerFrameUpdate.RegisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl*) override { m_Function(); }

private:
  std::function<void()> m_Function;
};

auto Says(const char* part)
{
  // HasSubstr needs a standard string, so the matcher converts the VString first.
  return ResultOf([](const VString& text) { return std::string(text.AsChar()); }, HasSubstr(part));
}
}

TEST_F(VaelAppTest, TakesTheWholeRequestForAScene)
{
  // One call of Run consumes the whole request. The warning about the video comes before the one
  // about the scene, and the fields are reset although both failed, so the next frame doesn't try
  // again.
  VaelApp& app = GetApp();
  app.m_NextScene = "Nowhere/One";
  app.m_NextVideo = "no_such_video";
  app.m_NextModeIndex = 12;
  app.m_ShowCreditsOnMainMenu = true;
  app.m_CarryAvatarProgress = true;
  EXPECT_TRUE(app.Run());
  EXPECT_THAT(m_Errors->GetTexts(), ElementsAre(Says("no_such_video.wmv is missing"), Says("Nowhere/One")));
  EXPECT_TRUE(app.m_NextScene.IsEmpty() && app.m_NextVideo.IsEmpty());
  EXPECT_TRUE(app.m_NextModeIndex == 0 && !app.m_ShowCreditsOnMainMenu && !app.m_CarryAvatarProgress);

  m_Errors->Forget();
  app.m_NextScene = VaelApp::kNoScene;
  EXPECT_TRUE(app.Run());
  EXPECT_THAT(m_Errors->GetTexts(), IsEmpty());
}

TEST_F(VaelAppTest, BeginsLevelsOfTheCampaignAnew)
{
  // The flag shows whether progress was wiped: an unknown level must leave it set, a real one
  // clears it.
  GetGameGlobals()->SetFlag("skill_shadow_leap_1");
  GetApp().m_NextLevel = "no such level";
  GetApp().Run();
  EXPECT_THAT(m_Errors->GetTexts(), ElementsAre(Says("no such level")));
  EXPECT_TRUE(GetGameGlobals()->IsFlagSet("skill_shadow_leap_1"));

  const CampaignLevel first = GetApp().GetCampaignLevels().at(0);
  VaelGame::Get()->SetPlayTime(600.0f);
  GetApp().m_NextLevel = first.id;
  GetApp().Run();
  EXPECT_EQ(VaelGame::Get()->GetPlayTime(), 0.0f);
  EXPECT_TRUE(GetApp().m_IsCameraCut);  // without a cut, the lamps would fade in one after the other
  EXPECT_TRUE(GetApp().IsSceneLoaded());
  EXPECT_EQ(VaelGame::Get()->m_SceneName, first.map);
  EXPECT_FALSE(GetGameGlobals()->IsFlagSet("skill_shadow_leap_1"));
}

TEST_F(VaelAppTest, LeavesTheSceneAloneInsideOfAFrame)
{
  // The outer Run calls the handler, which calls Run again. The inner call reaches the handler a
  // second time and returns at once, hence a depth of 2 and two counted frames. The scene request
  // waits until the outer frame is over, so its warning is absent inside.
  int depth = 0;
  size_t warningsInside = 0;
  FrameHandler film([&] {
    if (depth++ > 0)
      return;
    GetApp().m_NextScene = "Nowhere/One";
    GetApp().Run();
    warningsInside = m_Errors->GetTexts().size();
  });
  GetApp().Run();
  EXPECT_EQ(depth, 2);
  EXPECT_EQ(GetApp().GetFrameNumber(), 2u);
  EXPECT_EQ(warningsInside, 0u);
  EXPECT_THAT(m_Errors->GetTexts(), ElementsAre(Says("Nowhere/One")));
}

TEST_F(VaelAppTest, CutsTheCameraForTheRestOfThisFrameAndTheNext)
{
  GetApp().Run();  // a new renderer starts with a camera cut
  // The handler reads the flag before it sets it. The first frame gives false, the second still
  // sees the cut that was set in the middle of the first, and the third sees it cleared.
  std::vector<bool> seen;
  FrameHandler cutscene([&] {
    seen.push_back(GetApp().m_IsCameraCut);
    if (seen.size() == 1)
      GetApp().m_IsCameraCut = true;
  });
  for (int frame = 0; frame < 3; ++frame)
    GetApp().Run();
  EXPECT_THAT(seen, ElementsAre(false, true, false));
}

TEST_F(VaelAppTest, ShowsTheFieldOfViewThatIsAskedFor)
{
  float horizontal = 0.0f;
  float vertical = 0.0f;
  GetApp().Run();
  GetApp().GetRendererNodes().at(0)->GetFinalFieldOfView(horizontal, vertical);
  EXPECT_FLOAT_EQ(horizontal, 90.0f);

  // The angle scales with the sides of the screen, not with its tangent: 50 * 320 / 200 = 80
  // degrees.
  GetApp().RequestFieldOfView(0.0f, 50.0f);
  GetApp().Run();
  GetApp().GetRendererNodes().at(0)->GetFinalFieldOfView(horizontal, vertical);
  EXPECT_FLOAT_EQ(horizontal, 80.0f);
}

TEST_F(VaelAppTest, EndsTheFrameInWhichItIsAskedToQuit)
{
  bool isFinished = false;
  FrameHandler menu([] { GetVaelApp()->Quit(); });
  class : public IVisCallbackHandler_cl
  {
  public:
    void OnHandleCallback(IVisCallbackDataObject_cl*) override { *isReached = true; }
    bool* isReached;
  } end;
  // A local class can't capture variables, so it gets a pointer, which must be set before Run
  // calls it.
  end.isReached = &isFinished;
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(&end);
  EXPECT_FALSE(GetApp().Run());
  EXPECT_TRUE(isFinished);
}

TEST_F(VaelAppTest, KeepsThePictureWhenTheScreenRefusesANewSize)
{
  GetSettings().SetInt("Screen.Width", 640);
  GetSettings().SetInt("Screen.Height", 400);
  GetApp().OnGraphicSettingsChanged(true, false);
  EXPECT_EQ(GetApp().GetScreenWidth(), 640);
  EXPECT_EQ(GetApp().GetScreenHeight(), 400);

  // A refused size is rolled back in the settings too, so that they agree with the picture that is
  // still shown.
  GetSettings().SetInt("Screen.Width", 10000000);
  GetApp().OnGraphicSettingsChanged(true, false);
  EXPECT_EQ(GetApp().GetScreenWidth(), 640);
  EXPECT_EQ(GetSettings().GetInt("Screen.Width"), 640);
  EXPECT_THAT(m_Errors->GetTexts(), Contains(Says("stays at 640x400")));
  EXPECT_TRUE(GetApp().Run());
}

TEST_F(VaelAppTest, TakesSenselessGammaAsNeutral)
{
  // Zero, negative, unreadable and far too large values fall back to 2.2.
  for (const char* setting : {"0", "-1", "nan", "none", "180"})
  {
    GetSettings().Set("Graphics.Gamma", setting);
    EXPECT_FLOAT_EQ(GetApp().GetGamma(), 2.2f) << setting;
  }
  // The setting is a factor of 2.2: 1.1 / 2.2 = 0.5.
  GetApp().SetGamma(1.1f);
  EXPECT_FLOAT_EQ(GetSettings().GetFloat("Graphics.Gamma"), 0.5f);
  EXPECT_FLOAT_EQ(GetApp().GetGamma(), 1.1f);
}

// Doesn't use the fixture, because its settings file would fix the size of the window. The home
// folder is empty here.
TEST(FirstStartTest, ChoosesLowDetailInAWindowForASoftwareDriverOnce)
{
  const TempFolder home;
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);
  ASSERT_TRUE(StartUp({"-scene", "Skips/TheIntro"}));
  EXPECT_EQ(GetVaelApp()->GetScreenWidth(), 960);
  EXPECT_EQ(GetVaelApp()->GetScreenHeight(), 540);
  EXPECT_FALSE(VVideoDevice::GetConfig().fullscreen);
  ShutDown();
  EXPECT_THAT(home.Read("Sabrel Media/Vael/machine-config.cfg"), HasSubstr("Graphics.Preset=low"));

  // Reads the same folders as a second start would. What the first start has saved there must keep
  // the preset from being chosen again.
  Settings nextStart;
  nextStart.Load(home.GetPath(), home.GetPath("Sabrel Media/Vael").c_str());
  EXPECT_FALSE(nextStart.IsFirstStart());
}
