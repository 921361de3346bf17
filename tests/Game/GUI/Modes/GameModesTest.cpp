/*
 * Checks the modes that take turns in controlling the program: play, pause, messages, letters, the
 * skill menu and the benchmark. The manager calls the hooks of the current mode frame by frame,
 * and a switch lets the old mode leave before the new one enters. The tests switch modes by keys,
 * by commands or directly, then run a set time and look at what a mode controls, such as the
 * mouse, letterbox, exposure or dialogs. Effects of one scene must not reach into the next.
 */
#include "Engine/Gui/Atlas.h"
#include "Game/AI/Weapons/Grenade.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/Display.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/GUI/Modes/TutorialMessageMode.h"
#include "tests/Game/GUI/MenuTest.h"
#include "tests/Support/PhysicsScenery.h"

namespace
{
class GameModesTest : public MenuTest
{
protected:
  static PlayGameMode& GetPlayMode() { return *GetGameModeManager()->FindMode<PlayGameMode>(); }
  void Resize(int width, int height)
  {
    ASSERT_TRUE(VVideoDevice::SetMode({width, height, false, VVerticalSync::Off}));
    RunSeconds(kFrameTime);
  }
};

// Writes each hook into a shared log as "name.hook", followed by a blank if the mode is current at
// that moment and by "! " if not. The log is held by reference, so it has to outlive the modes.
class RecordingMode : public GameMode
{
public:
  RecordingMode(const char* name, std::string& log) : m_Name(name), m_Log(log) {}
  void ProcessInput() override { Record("input"); }
  void PreThink() override { Record("prethink"); }
  void Update() override { Record("update"); }
  void ParallelRenderThink() override { Record("renderthink"); }
  void OnEnter() override { Record("enter"); }
  void OnLeave(GameMode*) override { Record("leave"); }

private:
  void Record(const char* hook) { m_Log += m_Name + "." + hook + (GetCurrentGameMode() == this ? " " : "! "); }

  std::string m_Name;
  std::string& m_Log;
};
}

TEST_F(GameModesTest, CallsTheHooksOfTheCurrentModeInOrder)
{
  std::string log;
  const VSmartPtr<GameMode> first = new RecordingMode("a", log);
  const VSmartPtr<GameMode> second = new RecordingMode("b", log);
  GameModeManager& modes = *GetGameModeManager();
  modes.SwitchMode(first);
  // A switch to the mode that is already current must add nothing to the log.
  modes.SwitchMode(first);
  GetApp().Run();
  modes.SwitchMode(second);
  // A modal count above 0 keeps input from the mode, so the log has no "b.input", while the other
  // hooks go on.
  GetGame().modalCount = 1;
  GetApp().Run();
  GetGame().modalCount = 0;
  modes.SwitchMode(nullptr);
  GetApp().Run();
  // "a.leave" without an exclamation mark shows that a mode is still the current one while it
  // leaves.
  EXPECT_EQ(log, "a.enter a.input a.prethink a.update a.leave b.enter b.prethink b.update b.leave ");
}

TEST_F(GameModesTest, PausingFreezesTheWorldAndFreesTheMouse)
{
  EXPECT_EQ(GetMouseMode(), 0);
  const int dialogsInPlay = CountOpenDialogs();
  Tap("KB_ESC");
  const int frames = GetGame().GetFrameCounter();
  const float levelTime = GetGameGlobals()->m_LevelTime;
  Settle();
  EXPECT_EQ(GetMode(), "InGameMenuMode");
  EXPECT_EQ(GetMouseMode(), 1);
  EXPECT_EQ(GetGame().GetFrameCounter(), frames);
  EXPECT_EQ(GetGameGlobals()->m_LevelTime, levelTime);

  Tap("KB_ESC");
  EXPECT_EQ(GetMode(), "PlayGameMode");
  EXPECT_EQ(GetMouseMode(), 0);
  EXPECT_GT(GetGame().GetFrameCounter(), frames);
  EXPECT_EQ(CountOpenDialogs(), dialogsInPlay);

  GetPlayMode().SetMouseHoldWanted(false);  // a choice in a conversation continues after the pause
  Tap("KB_ESC KB_ESC");
  EXPECT_EQ(GetMouseMode(), 1);
}

TEST_F(GameModesTest, LetterboxSlidesTurnsRoundAndSurvivesAPause)
{
  Resize(384, 240);  // a fifth of 1920 x 1200
  GetApp().RequestFieldOfView(60.0f);
  Settle();
  GetGame().PushBlock(BlockKind::Borders);
  RunSeconds(0.75f);
  // The full height is 135 / 5 = 27 pixels and the slide takes 1.5 seconds, so half the time gives
  // 13.5.
  EXPECT_NEAR(GetPlayMode().GetLetterboxHeight(), 135.0f / 5 / 2, 0.01f);
  EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, 75.0f, 0.01f);
  GetGame().PopBlock(BlockKind::Borders);
  RunSeconds(0.375f);
  // Turning round starts from where the bars are: 0.375 seconds take a quarter off the half, which
  // leaves 6.75.
  EXPECT_NEAR(GetPlayMode().GetLetterboxHeight(), 135.0f / 5 / 4, 0.01f);

  GetGame().PushBlock(BlockKind::Borders);
  RunSeconds(1.5f);
  Tap("KB_ESC");
  // The new size is a fifth of 1920 x 1080. Its bars are 75 / 5 = 15 pixels high, so the height
  // has to be worked out again and not kept from before the pause.
  Resize(384, 216);
  Tap("KB_ESC");
  EXPECT_FLOAT_EQ(GetPlayMode().GetLetterboxHeight(), 75.0f / 5);

  GoToMainMenu();  // ends the scene, and with it the scene's blocks
  GetApp().LoadScene("Test/Empty");
  RunSeconds(1.6f);
  EXPECT_EQ(GetPlayMode().GetLetterboxHeight(), 0.0f);
}

TEST_F(GameModesTest, FlashHoldsThenEasesBackToTheSavedExposure)
{
  VaelToneMapping& toneMapper = *GetToneMappers().at(0);
  toneMapper.m_HasAutomaticExposure = false;
  toneMapper.SetExposure(0.5f, 9.0f);
  GetPlayMode().StartFlashEffect(100.0f, 5.0f);
  RunSeconds(0.5f);
  GetPlayMode().StartFlashEffect(4.0f, 2.0f);  // must keep the exposure that the first flash has saved
  RunSeconds(1.0f);
  EXPECT_FLOAT_EQ(toneMapper.m_MaximumExposure, 1.0f);
  RunSeconds(0.5f);
  // The way back goes through the reciprocals: halfway between 1 and 1/9 lies 5/9, and its inverse
  // is 9/5. Even steps from 1 to 9 would give 5 here.
  EXPECT_NEAR(toneMapper.m_MaximumExposure, 9.0f / 5.0f, 0.001f);
  RunSeconds(0.5f);
  EXPECT_EQ(toneMapper.m_MaximumExposure, 9.0f);
  EXPECT_EQ(toneMapper.m_MinimumExposure, 0.5f);
  EXPECT_FALSE(toneMapper.m_HasAutomaticExposure);
}

TEST_F(GameModesTest, AFlashGrenadeBlindsWhoLooksAtIt)
{
  constexpr struct
  {
    float distance;  // from the camera
    float yaw;       // away from the viewing direction
    bool isBlinded;
  } kCases[] = {{300, 0, true}, {300, 55, true}, {300, 80, false}, {300, 180, false}, {1200, 0, false}};
  GrenadeDef definition;
  definition.type = GRENADE_BLEND;
  definition.explosionRadius = 600;
  // An angle of 140 reaches 70 degrees to each side, so 55 is inside and 80 outside. The radius of
  // 600 takes in 300 but not 1200.
  definition.blendAngle = 140;
  definition.blendDuration = 1;
  PhysicsScenery scenery;
  scenery.AddFloor();
  GetGame().m_Avatar = VCast<Avatar>(VisGame_cl::CreateEntity("Avatar", {}));
  RunSeconds(1.0f);
  const VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  VaelToneMapping& toneMapper = *GetToneMappers().at(0);
  for (const auto& [distance, yaw, isBlinded] : kCases)
  {
    // A flash turns the automatic exposure off, which makes this flag the sign of being blinded.
    // It has to be set again for each row.
    toneMapper.m_HasAutomaticExposure = true;
    const float angle = (camera.GetOrientation().x + yaw) / kDegreesPerRadian;
    const hkvVec3 way(std::cos(angle) * distance, std::sin(angle) * distance, 0.0f);
    Grenade::Spawn(camera.GetPosition() + way, {}, definition)->Drop();
    // After this wait the grenade has gone off and its flash of one second still lasts. The wait
    // after the check lets it end before the next row.
    RunSeconds(3.1f);
    EXPECT_EQ(isBlinded, !toneMapper.m_HasAutomaticExposure) << distance << " " << yaw;
    RunSeconds(1.0f);
  }
}

TEST_F(GameModesTest, FlashAndFreeMouseEndWithTheirScene)
{
  GetToneMappers().at(0)->SetExposure(0.5f, 9.0f);
  GetPlayMode().StartFlashEffect(100.0f, 5.0f);
  GetPlayMode().SetMouseHoldWanted(false);
  RunSeconds(0.5f);
  GetApp().RequestScene("Test/Empty", kGameMode_Play);
  RunSeconds(2 * kFrameTime);
  EXPECT_EQ(GetMouseMode(), 0);

  // Fetched again after the scene change. The old flash would have run out within the next five
  // seconds and put its saved 9 back, so a lasting 3 shows that it ended with its scene.
  VaelToneMapping& toneMapper = *GetToneMappers().at(0);
  toneMapper.m_HasAutomaticExposure = false;
  toneMapper.SetExposure(1.0f, 3.0f);
  RunSeconds(5.0f);
  EXPECT_EQ(toneMapper.m_MaximumExposure, 3.0f);
}

TEST_F(GameModesTest, ContextsFollowTheScreen)
{
  const VSmartPtr<VGUIMainContext> menu = CreateMenuGUIContext();
  const VSmartPtr<VGUIMainContext> hud = CreateHudGUIContext();
  hud->SetClientSize(100, 100);
  hud->SetGUISpace(100, 100, 0, 0);
  Resize(480, 360);
  // The width stays 1920 units and the height follows the screen: 480 / 1920 = 0.25, and 360 /
  // 0.25 = 1440. The other context keeps the size that was set for it, but takes the same scale.
  EXPECT_EQ(menu->GetClientSize(), hkvVec2(1920, 1440));
  EXPECT_EQ(menu->GetScale(), hkvVec2(0.25f, 0.25f));
  EXPECT_EQ(CreateMenuGUIContext()->GetScale(), menu->GetScale());
  EXPECT_EQ(hud->GetClientSize(), hkvVec2(100, 100));
  EXPECT_FLOAT_EQ(hud->GetScale().x, 0.25f);

  const VSmartPtr<VTextureObject> texture = VTextureObject::Create("atlas", 64, 32, VTextureFormat::Color32);
  // The second pair is a size and not a corner: 0.25 of 64 is 16, and 1 of 32 is 32.
  EXPECT_EQ(CreateImageGUIContext({texture, {{0.5f, 0.0f}, {0.25f, 1.0f}}})->GetClientSize(), hkvVec2(16, 32));
}

TEST_F(GameModesTest, TutorialMessageLetsTheWorldRunAndWaitsForItsOwnControls)
{
  const auto show = [this] {
    GetGameModeManager()->SwitchMode(kGameMode_TutorialMessage);
    GetCurrentGameMode<TutorialMessageMode>()->SetMessage("infotext_leap");
    Settle();
  };
  const int frames = GetGame().GetFrameCounter();
  show();
  EXPECT_GT(GetGame().GetFrameCounter(), frames);
  Tap("MOUSE_LEFT_BUTTON");  // clicks beside the button
  EXPECT_EQ(TextOf("TEXT"), GetText("infotext_leap_mouse"));
  // The text follows the device used last: the mouse gives the text ending in "_mouse", the pad
  // the plain one. PAD_X changes the text without closing the message, which is left to PAD_A.
  Tap("PAD_X");
  EXPECT_EQ(TextOf("TEXT"), GetText("infotext_leap"));
  Tap("PAD_A");
  EXPECT_EQ(GetMode(), "PlayGameMode");

  show();
  Tap("KB_ESC");  // must not open the pause menu at the same time
  EXPECT_EQ(GetMode(), "PlayGameMode");
  show();
  Click("back_button");
  EXPECT_EQ(GetMode(), "PlayGameMode");
}

TEST_F(GameModesTest, LetterScrollsAndClosesOrGivesWayToThePauseMenu)
{
  ExecuteCommandLine("pda hint_house_mail_2");
  Settle();
  EXPECT_TRUE(Shows("hint_house_mail_2"));
  EXPECT_FALSE(FindControlOnScreen("scroll"));
  Tap("PAD_B");
  EXPECT_EQ(GetMode(), "PlayGameMode");

  ExecuteCommandLine("pda hint_house_mail_1");
  VDlgControlBase& text = *FindControlOnScreen("text");
  text.SetText(std::string(29, '\n') + "the thirtieth line");
  // Thirty lines of 35 units with a spacing of 1.1 make 1155, and what exceeds the frame is the
  // farthest the text may scroll. The key moves it 200 units a second, so half a second gives 100.
  const float overflow = 30 * 35.0f * 1.1f - FindControlOnScreen("frame")->GetSize().y;
  Settle();
  Hold("KB_DOWN", 0.5f);
  EXPECT_FLOAT_EQ(text.GetPosition().y, -100.0f);
  Hold("KB_DOWN", 3.0f);
  EXPECT_NEAR(text.GetPosition().y, -overflow, 0.01f);
  Click("frame");  // a click anywhere puts it back
  EXPECT_EQ(GetMode(), "PlayGameMode");

  ExecuteCommandLine("pda hint_house_mail_1");
  Settle();
  Tap("KB_ESC");
  EXPECT_EQ(GetMode(), "InGameMenuMode");
}

TEST_F(GameModesTest, SkillMenuStacksItsHelpLineInFront)
{
  ReplaceFile("GUI/Dialogs/SkillMenu.xml",
              "<root><DIALOG class='AutoFadeOut'><timeUntilFadeOut time='2'/></DIALOG></root>");
  FindSkillMenuMode()->SetInfoText("infotext_walk");
  GetGameModeManager()->SwitchMode(kGameMode_SkillMenu);
  RunSeconds(1.5f);
  std::vector<int> orders;
  for (const VDialog* dialog : FindControlOnScreen("help")->GetContext()->GetDialogs())
    orders.push_back(dialog->GetOrder());
  EXPECT_THAT(orders, testing::ElementsAre(-10, 0, 2));
  EXPECT_TRUE(Shows("infotext_walk"));
  RunSeconds(1.0f);  // enough time for the dialog to close by itself
  EXPECT_EQ(GetMode(), "PlayGameMode");
  EXPECT_TRUE(FindSkillMenuMode()->GetInfoTextName().IsEmpty());

  GetGameModeManager()->SwitchMode(kGameMode_SkillMenu);
  Tap("PAD_BACK");
  EXPECT_EQ(GetMode(), "PlayGameMode");
}

TEST_F(GameModesTest, BenchmarkFliesItsPathLogsAndQuits)
{
  m_Data.Write("Test/Run.xml", R"(<Scene version="1"><Objects><Object class="VisPath_cl" id="1" key="BenchmarkPath">
    <Node pos="0/0/0"/><Node pos="0/1000/0"/></Object></Objects></Scene>)");
  GetGameModeManager()->SwitchMode(kGameMode_PreTitle);  // at the start, this mode is active for one frame
  GetApp().RequestScene("Test/Run", kGameMode_Benchmark);
  GetApp().Run();
  EXPECT_FALSE(FindControlOnScreen("pretitleback"));

  GetGame().m_Avatar = VCast<Avatar>(VisGame_cl::CreateEntity("Avatar", {}));
  // Starts at one, because a frame has run before the loop. The bound of 1000 ends the loop if the
  // benchmark never quits.
  int frames = 1;
  while (GetApp().Run() && frames < 1000)
    ++frames;
  GetGame().m_Avatar = nullptr;
  EXPECT_NEAR(frames, 240, 1);
  EXPECT_NEAR(GetCamera().GetDirection().GetAngleBetween({1, 0, 0}), 120.0f, 1.5f);
  const std::vector<VString> lines = SplitString(m_User.Read("Sabrel Media/Vael/Bench_Test.csv"), '\n', true);
  ASSERT_EQ(lines.size(), 21u);
  EXPECT_THAT(lines[0].AsChar(), testing::MatchesRegex(", 0.000000, 45.8[0-9]+, 0.000000, 0.015625, [0-9.]+"));
}
