// Opens every screen with damaged dialog files. The game must not crash, whatever the files lack.

#include "Game/GUI/GuiSetup.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/InGameMenuMode.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/GUI/Modes/TutorialMessageMode.h"
#include "tests/Game/GUI/SkillScreenTest.h"

#include <filesystem>

#include <tinyxml.h>

namespace
{
// A test calls DamageFiles first and UseEveryScreen second, because the screens have to be built
// from files that are already damaged. How a screen looks is not checked; getting through all of
// them is the point.
class DamagedDialogsTest : public SkillScreenTest
{
protected:
  using Damage = std::function<void(TiXmlElement&)>;

  DamagedDialogsTest()
  {
    const std::filesystem::path folder = GetGameGlobals()->GetDataDirectory().AsChar();
    for (const auto& entry : std::filesystem::directory_iterator(folder / "GUI/Dialogs"))
      m_Dialogs.push_back("GUI/Dialogs/" + entry.path().filename().string());
  }

  // Damages all dialog files and the templates. The function is called for each element, from the inside out.
  void DamageFiles(const Damage& damage)
  {
    // A copy, so that the templates are damaged too without becoming a screen that UseEveryScreen
    // would open.
    std::vector<std::string> files = m_Dialogs;
    files.emplace_back("GUI/Templates.xml");
    for (const std::string& name : files)
    {
      TiXmlDocument document;
      ASSERT_TRUE(document.LoadFile((GetGameGlobals()->GetDataDirectory() + "/" + name).AsChar())) << name;
      DamageElement(*document.RootElement(), damage);
      TiXmlPrinter printer;
      document.Accept(&printer);
      ReplaceFile(name, printer.Str());
    }
    // The toolkit has to start anew once the files are replaced, or it would go on with the intact
    // ones it has already read.
    GetHud().Reset();
    VGUIManager::GlobalManager().DeInit();  // forgets the files that it has read
    InitializeGuiToolkit();
  }

  void UseEveryScreen()
  {
    ShowEverythingInPlay();
    GameModeManager& modes = *GetGameModeManager();
    for (const GameModeIndex mode : {kGameMode_SkillMenu, kGameMode_SkillRing, kGameMode_Pda, kGameMode_TutorialMessage,
                                     kGameMode_PreTitle, kGameMode_ChallengeIntro, kGameMode_GameOver})
    {
      // Each screen is entered from play, not from the screen before it.
      modes.SwitchMode(kGameMode_Play);
      modes.SwitchMode(mode);
      // The lookup gives null in the other modes, so just the tutorial message gets a text here.
      if (auto* lesson = GetCurrentGameMode<TutorialMessageMode>())
        lesson->SetMessage("infotext_walk");
      UseScreen();
    }
    ASSERT_EQ(GetGame().m_Avatar, m_Avatar) << "the screens of the game need him";
    // The folder also holds dialogs of the HUD, so the menu has to cope with files that were not
    // made for it.
    for (const std::string& file : m_Dialogs)
    {
      SCOPED_TRACE(file);
      modes.SwitchMode(kGameMode_InGameMenu);
      GetCurrentGameMode<InGameMenuMode>()->ReplaceDialog(file.c_str());
      UseScreen();
    }
    for (const std::string& file : m_Dialogs)
    {
      SCOPED_TRACE(file);
      modes.SwitchMode(kGameMode_MainMenu);
      GetCurrentMainMenuMode()->ShowPage(file.c_str(), nullptr);
      UseScreen();
    }
  }

  static GUIIngame& GetHud() { return *GetGUIIngame(); }

  // Paths relative to the data directory, such as GUI/Dialogs/EventText.xml; the same string
  // serves to load, replace and open a file.
  std::vector<std::string> m_Dialogs;

private:
  void ShowEverythingInPlay()
  {
    GetGameModeManager()->SwitchMode(kGameMode_Play);
    GetHud().m_Lessons.ShowTutorialMessage("infotext_walk", "walk");
    GetHud().m_Conversation.ShowSubtitle("subtitle");
    GetHud().m_Conversation.ShowPlayerChoice({"continue"}, 1);
    GetHud().m_Notices.QueueNotice("ui_notice_ai_hostile");
    GetHud().m_Notices.ShowEventText("event");
    GetHud().m_Notices.SetXpProgress(0.5f);
    GetHud().m_Gauges.SetProgressBar(0.5f);
    GetHud().m_Gauges.FlashBloodPointSlots();
    GetGame().UpdateMissionGoalPosition("here", "", {1, 2, 3});
    RunSeconds(0.2f);
  }

  void UseScreen()
  {
    RunSeconds(0.2f);
    // Each control is pressed (1) and released (0) with two frames after either step, so a press
    // is over before the next control begins.
    for (const char* control : {"KB_DOWN", "KB_RIGHT", "KB_ENTER", "PAD_DOWN", "PAD_Y", "MOUSE_LEFT_BUTTON", "KB_ESC"})
      for (const float state : {1.0f, 0.0f})
      {
        VInput::InjectControl(GetControlCode(VString("CT_") + control), state);
        RunSeconds(2 * kFrameTime);
      }
  }

  static void DamageElement(TiXmlElement& element, const Damage& damage)
  {
    // The next sibling is read after the child has been damaged. The function may therefore remove
    // children of the element it gets, but not that element itself.
    for (TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
      DamageElement(*child, damage);
    damage(element);
  }
};

void RemoveChildren(TiXmlElement& element, const char* name)
{
  // RemoveChild deletes the child, so the search starts again from the parent instead of going on
  // from the removed one.
  while (TiXmlElement* child = element.FirstChildElement(name))
    element.RemoveChild(child);
}
}

TEST_F(DamagedDialogsTest, ScreensWorkWithoutTemplates)
{
  DamageFiles([](TiXmlElement& element) { RemoveChildren(element, "template"); });
  UseEveryScreen();
}

TEST_F(DamagedDialogsTest, ScreensWorkWithControlsOfTheWrongClass)
{
  DamageFiles([](TiXmlElement& element) {
    // Controls lose their class whatever it is. Other elements keep one that ends in "Dialog", so
    // the dialogs themselves are still created with their own class and meet controls they do not
    // expect.
    if (element.ValueStr() == "control" || !VString(element.Attribute("class")).EndsWith("Dialog"))
      element.RemoveAttribute("class");
  });
  UseEveryScreen();
}

TEST_F(DamagedDialogsTest, ScreensWorkWithoutControls)
{
  DamageFiles([](TiXmlElement& element) { RemoveChildren(element, "control"); });
  UseEveryScreen();
}
