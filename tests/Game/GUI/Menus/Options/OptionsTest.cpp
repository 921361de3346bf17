/*
 * Changes options through the real pages and checks three places where a change can arrive: the
 * settings in memory, the part of the game that uses them, and the files on disk. Leaving a page
 * with ok or Escape keeps the changes, and cancel takes them back. A new resolution or vertical
 * sync is applied at once but needs a confirmation, and refusing or quitting brings the old mode
 * back. Values that a page must find are set before OpenOptions leads there from play.
 */
#include "Game/App/Display.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "tests/Game/GUI/MenuTest.h"

using testing::HasSubstr;
using testing::Not;

namespace
{
class OptionsTest : public MenuTest
{
protected:
  // Needs the game to be in play, because Escape closes the pause menu if it is already open. The
  // names work as in Click, so "video vsync ok_button" opens a tab, changes a row and applies it.
  void OpenOptions(const char* clicks = nullptr)
  {
    Tap("KB_ESC");
    Click("options");
    if (clicks)
      Click(clicks);
  }
  // Adds a row for crowds. The class supports it, but no page of the game has it, because the campaign has no crowds.
  void ShowCrowds()
  {
    // The copy in the user folder takes the place of the game's page, so this has to run before
    // the page opens. If the ok button isn't found, insert throws instead of leaving a page
    // without the rows.
    const std::vector<uint8_t> file = Vision::File.ReadAll("GUI/Dialogs/Graphics_Performance.xml");
    std::string page(file.begin(), file.end());
    page.insert(page.find("<control ID=\"ok_button\""),
                "<control ID='dancers' template='OptionLabel' pos='160,748'/>"
                "<control ID='dancers_value' template='OptionValue' pos='760,748'/>");
    ReplaceFile("GUI/Dialogs/Graphics_Performance.xml", page);
  }
  std::string ReadSettingsFiles() const
  {
    return m_User.Read("Sabrel Media/Vael/machine-config.cfg") + m_User.Read("Sabrel Media/Vael/config.cfg");
  }
};
}

// Changes each row by a step with the keyboard, and leaves the page with Escape.
TEST_F(OptionsTest, EveryRowChangesItsSettingAndReachesTheFiles)
{
  const struct
  {
    const char* path;
    const char* row;
    // The numbers are cut short, because the line is searched as a part of the files: "0.916" also
    // matches 0.916667.
    const char* line;
  } rows[] = {
      {"gameplay", "difficulty", "Gameplay.difficulty=easy"},
      {"gameplay", "crosshair", "Gameplay.crosshair=false"},
      {"gameplay", "mission_goal", "Gameplay.mission_goal=false"},
      {"gameplay", "subtitles", "Gameplay.subtitles=false"},
      {"gameplay", "invertcontrollery", "Gameplay.invertcontrollery=true"},
      {"gameplay", "x_sensitivity", "Gameplay.x_sensitivity=0.833"},
      {"gameplay", "y_sensitivity", "Gameplay.y_sensitivity=0.833"},
      {"sound", "sound_master", "Sound.MasterVolume=0.916"},
      {"sound", "sound_music", "Sound.MusicVolume=0.916"},
      {"sound", "sound_sfx", "Sound.SfxVolume=0.916"},
      {"sound", "sound_dialogue", "Sound.DialogueVolume=0.916"},
      {"video", "brightness", "Graphics.Brightness=0.833"},
      {"video", "gamma", "Graphics.Gamma=0.916"},
      {"video", "performance_preset", "Graphics.Preset=low"},
      {"video graphics_performance", "texture_resolution", "Graphics.MipLevel=low"},
      {"video graphics_performance", "texture_filter", "Graphics.TextureFilter=anisotropic"},
      {"video graphics_performance", "anisotropic", "Graphics.MaxAnisotropy=16"},
      {"video graphics_performance", "shadows", "Graphics.Shadow.PresetAmount=none"},
      {"video graphics_performance", "shadow_quality", "Graphics.Shadow.PresetQuality=high"},
      {"video graphics_performance", "ssao", "Graphics.SSAO=high"},
      {"video graphics_performance", "blurring", "Graphics.DOF=off"},
      {"video graphics_performance", "dancers", "Misc.AmbientNpcs=3"},
      {"video graphics_other", "fov", "FOV.Fixed=88.33"},
      {"video graphics_other", "vr_ipd", "Screen.Stereo3D.IPD=6.03"},
      {"video graphics_other", "vr_strength", "Screen.Stereo3D.Strength=0.916"},
      {"video graphics_other", "vr_swap_eyes", "Screen.Stereo3D.SwapEyes=true"},
  };
  ShowCrowds();
  for (const auto& row : rows)
  {
    // The low preset has already changed these settings.
    if (row.row == std::string("texture_resolution"))
      GetSettings().Set("Graphics.MipLevel", "high");
    if (row.row == std::string("blurring"))
      GetSettings().Set("Graphics.DOF", "low");
    OpenOptions(row.path);
    PointAt(row.row, {0.1f, 0.5f});
    // Pointing has given the row the focus. A quarter of a second is too short for the key to
    // repeat, so this is one step; two take half a second.
    Hold("KB_LEFT", 0.25f);
    EXPECT_THAT(ReadSettingsFiles(), Not(HasSubstr(row.line))) << "written while the dialog is open";
    // The number of pages to leave differs: gameplay needs two presses, graphics_performance
    // three. Stopping in play matters, because another Escape would open the pause menu again.
    for (int presses = 0; presses < 3 && GetMode() != "PlayGameMode"; ++presses)
      Tap("KB_ESC");
    EXPECT_THAT(ReadSettingsFiles(), HasSubstr(row.line));
  }
}

TEST_F(OptionsTest, CancelUndoesWhatTookEffectAtOnce)
{
  OpenOptions("difficulty");
  EXPECT_EQ(GetSetting("Gameplay.difficulty"), "hard");
  Click("cancel_button");
  EXPECT_EQ(GetSetting("Gameplay.difficulty"), "normal");
  EXPECT_TRUE(IsSelected("options"));

  const float brightness = GetToneMappers().at(0)->m_Brightness;
  // Brightness works at once, so it can be seen in the tone mapper and has to be undone. The
  // preset changes on its row but not yet in the settings, which stay at medium all along.
  Click("options video performance_preset brightness_right");
  EXPECT_EQ(GetSetting("Graphics.Brightness"), "1.100000");
  EXPECT_GT(GetToneMappers().at(0)->m_Brightness, brightness);
  EXPECT_EQ(GetSetting("Graphics.Preset"), "medium");
  Click("cancel_button");
  EXPECT_EQ(GetToneMappers().at(0)->m_Brightness, brightness);
  EXPECT_EQ(GetSetting("Graphics.Preset"), "medium");
}

TEST_F(OptionsTest, MouseDragsSlidersAndStepsBothWays)
{
  OpenOptions("sound");
  PointAt("sound_music_value", {0.25f, 0.5f});
  Tap("MOUSE_LEFT_BUTTON");
  EXPECT_NEAR(GetSettings().GetFloat("Sound.MusicVolume"), 0.25f, 0.02f);
  // The new volume is audible in the menu.
  EXPECT_NEAR(VSoundManager::GlobalManager().GetVolume(kSoundGroup_Music), 0.25f, 0.02f);

  Click("gameplay");
  PointAt("difficulty");
  Tap("MOUSE_RIGHT_BUTTON");
  EXPECT_EQ(TextOf("difficulty_value"), "Easy");
  Hold("KB_RIGHT", 0.5f);  // the time for two steps
  EXPECT_EQ(TextOf("difficulty_value"), "Hard");
}

TEST_F(OptionsTest, FieldOfViewReachesTheFreeCamera)
{
  OpenFreeCamera({}, {1, 0, 0});
  // The first ok closes the inner page, the second the options, and continue ends the pause, so
  // the value is read back in play.
  OpenOptions("video graphics_other fov_right fov_right ok_button ok_button continue");
  EXPECT_EQ(GetApp().GetRequestedFieldOfView().x, 92.0f);
}

TEST_F(OptionsTest, ValuesOutsideTheChoices)
{
  GetSettings().Set("Screen.VSync", "true");
  GetSettings().Set("Graphics.SSAO", "ultra");
  GetSettings().Set("Misc.AmbientNpcs", "7");
  ShowCrowds();
  GetSettings().Set("Graphics.FXAA", "true");
  GetSettings().Set("Graphics.Volumes", "true");
  OpenOptions("video");
  EXPECT_EQ(TextOf("vsync_value"), "Off");
  EXPECT_EQ(TextOf("resolution_value"), "320x180");
  EXPECT_EQ(TextOf("performance_preset_value"), "Custom");
  Click("graphics_performance");
  EXPECT_EQ(TextOf("dancers_value"), "Custom");
  // A click also leads from a value that is no choice back to a listed one: 7 becomes 4 and ultra
  // becomes medium.
  Click("dancers ssao fxaa volumes ok_button");
  EXPECT_EQ(GetSetting("Misc.AmbientNpcs"), "4");
  EXPECT_EQ(GetSetting("Graphics.SSAO"), "medium");
  EXPECT_FALSE(GetSettings().GetBool("Graphics.FXAA") || GetSettings().GetBool("Graphics.Volumes"));
  EXPECT_TRUE(IsSelected("graphics_performance"));
}

TEST_F(OptionsTest, NewVideoModeMustBeConfirmed)
{
  OpenOptions("video");
  PointAt("resolution");
  // Page Down applies the change and stays on the page. Escape, as used further down, applies it
  // and leaves, so the answer then leads to the pause menu.
  Tap("KB_LEFT KB_PAGEDOWN");
  EXPECT_TRUE(Shows("ui_warn_acceptnewsettings"));
  EXPECT_GT(VVideoDevice::GetWidth(), kWidth);

  Tap("KB_ESC");  // restores the old mode, and keeps the tab
  EXPECT_EQ(VVideoDevice::GetWidth(), kWidth);
  EXPECT_TRUE(IsSelected("video"));
  EXPECT_TRUE(Shows("ui_option_resolution"));

  PointAt("resolution");
  Tap("KB_LEFT KB_ESC KB_ENTER");
  EXPECT_GT(VVideoDevice::GetWidth(), kWidth);
  EXPECT_TRUE(IsSelected("options"));
  EXPECT_THAT(ReadSettingsFiles(), HasSubstr("Screen.Width=" + std::to_string(VVideoDevice::GetWidth())));
}

// The rows must show the real settings again, and other changes can still be cancelled.
TEST_F(OptionsTest, ARefusedVideoModeIsNotAskedForAgain)
{
  OpenOptions("difficulty video vsync ok_button no_button");
  EXPECT_EQ(TextOf("vsync_value"), "Off");
  Tap("KB_ESC");
  EXPECT_FALSE(Shows("ui_warn_acceptnewsettings"));
  EXPECT_TRUE(IsSelected("options"));
}

TEST_F(OptionsTest, StoredSizeCanBeChosenAfterTheWindowWasResized)
{
  // The settings name the smallest size while the window still has kWidth. Choosing the stored
  // size must count as a change, so the window has to decide this and not the setting.
  const ListedDisplayMode smallest = VaelApp::ListDisplayModes().back();
  GetSettings().SetInt("Screen.Width", smallest.width);
  GetSettings().SetInt("Screen.Height", smallest.height);
  OpenOptions("video");
  PointAt("resolution");
  Tap("KB_LEFT KB_ESC");
  EXPECT_EQ(VVideoDevice::GetWidth(), smallest.width);
  Tap("KB_ESC");
  EXPECT_EQ(VVideoDevice::GetWidth(), kWidth);
}

TEST_F(OptionsTest, QuittingInsteadOfAnsweringKeepsTheOldVideoMode)
{
  OpenOptions("video vsync ok_button");
  EXPECT_EQ(GetSetting("Screen.VSync"), "double");
  // The new mode is already in the settings while the question waits. Leaving has to put the old
  // value back before the files are written, and to return the count of open questions to 0.
  GetGameModeManager()->SwitchMode(kGameMode_Quit);
  EXPECT_THAT(ReadSettingsFiles(), HasSubstr("Screen.VSync=off"));
  EXPECT_EQ(GetGame().modalCount, 0);
}

TEST_F(OptionsTest, CanBeLeftWhenTheQuestionsFileIsDamaged)
{
  ReplaceFile("GUI/Dialogs/MessageBoxBig.xml", "");
  OpenOptions("video vsync ok_button");
  EXPECT_TRUE(Shows("ui_warn_acceptnewsettings"));
  Tap("KB_ENTER");
  EXPECT_TRUE(IsSelected("options"));
}

TEST_F(OptionsTest, RefusedVideoModeComesBackByItself)
{
  // No display mode has this width, so applying fails. The old size and vertical sync return
  // without a question, and Escape later finds nothing left to confirm.
  GetSettings().SetInt("Screen.Width", 10000000);
  OpenOptions("video vsync ok_button");
  EXPECT_TRUE(Shows("ui_warn_videomode_refused"));
  EXPECT_EQ(GetSettings().GetInt("Screen.Width"), kWidth);
  Tap("KB_ENTER");
  EXPECT_EQ(TextOf("vsync_value"), "Off");
  Tap("KB_ESC");
  EXPECT_TRUE(IsSelected("options"));
}

TEST_F(OptionsTest, CapturesOneControlForACommand)
{
  const struct
  {
    const char* pressed;
    // The rows share one binding and build on each other: Escape cancels, so it still expects the
    // A of the row before.
    const char* bound;
  } cases[] = {{"KB_A", "CT_KB_A"},
               {"KB_ESC", "CT_KB_A"},
               {"KB_DOWN", "CT_KB_DOWN"},
               {"KB_ENTER", "CT_KB_ENTER"},
               {"MOUSE_RIGHT_BUTTON", "CT_MOUSE_RIGHT_BUTTON"},
               {"MOUSE_WHEEL_DOWN", "CT_MOUSE_WHEEL_DOWN"},
               {"MOUSE_LEFT_BUTTON", "CT_MOUSE_LEFT_BUTTON"},
               {"KB_BACKSP", ""}};
  OpenOptions("controls action");
  for (const auto& row : cases)
  {
    SCOPED_TRACE(row.pressed);
    Click("cmd_kill");
    EXPECT_EQ(TextOf("cmd_kill_value"), GetText("ui_option_keybindings_press_key"));
    // While the page waits for a key, the mouse is in the mode it has in play; the free pointer
    // has to be back after the press.
    EXPECT_EQ(GetMouseMode(), 0);
    Tap(row.pressed);
    EXPECT_EQ(GetInputMap()->GetFirstControl("cmd_kill"), GetControlCode(row.bound));
    EXPECT_EQ(TextOf("cmd_kill_value"), *row.bound ? GetInputMap()->GetControlDisplayName(row.bound).AsChar() : "");
    EXPECT_TRUE(IsSelected("cmd_kill"));  // the press must have no other effect
    EXPECT_EQ(GetMouseMode(), 1);
    if (FindControlOnScreen("ok_button"))  // this question appears if the key already belongs to another command
      Tap("KB_ENTER");
  }
  Click("back_button");
  EXPECT_TRUE(IsSelected("controls"));
}

TEST_F(OptionsTest, EveryCommandHasARow)
{
  OpenOptions("controls");
  // A set counts a command once even if it has rows on several tabs, so the size equals
  // kCommandCount only if none is missing.
  std::set<int> commands;
  for (const char* tab : {"move", "action", "skills"})
  {
    Click(tab);
    for (int command = 0; command < kCommandCount; ++command)
      if (FindControlOnScreen(GetCommandName(command)))
        commands.insert(command);
  }
  EXPECT_EQ(std::ssize(commands), kCommandCount);
}
