#pragma once

#include "Engine/Media/Sound/SoundManager.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "tests/Support/RenderingTest.h"
#include "tests/Support/ScreenControls.h"
#include "tests/Support/ScreenTexts.h"

#include <gmock/gmock.h>

// Runs the whole program in an empty scene, and uses the real controls. Nothing is drawn unless a test requests it.
//
//   Tap("KB_ESC");
//   Click("options");
//   EXPECT_TRUE(Shows("ui_option_difficulty"));
class MenuTest : public RenderingTest
{
protected:
  explicit MenuTest(const std::string& settings = "") : RenderingTest(settings)
  {
    VVideoDevice::SetDrawing(false);
    Settle();
  }

  void RunSeconds(float seconds)
  {
    for (float time = 0.0f; time < seconds; time += kFrameTime)
      GetApp().Run();
  }
  void Settle() { RunSeconds(0.625f); }  // longer than every fade and repeat delay

  // Input. The names of controls have no "CT_".
  void Hold(const char* control, float seconds)
  {
    const int code = GetControlCode(VString("CT_") + control);
    ASSERT_NE(code, kControl_None) << control;
    VInput::InjectControl(code, 1.0f);
    RunSeconds(seconds);
    VInput::InjectControl(code, 0.0f);
    Settle();
  }
  void Tap(const char* controls)  // names separated by blanks
  {
    for (const VString& control : SplitString(controls, ' '))
      Hold(control.AsChar(), kFrameTime);
  }
  void PointAt(const char* name, hkvVec2 fractions = {0.5f, 0.5f})
  {
    const VDlgControlBase* control = FindControlOnScreen(name);
    ASSERT_TRUE(control) << "no " << name << " among\n" << GetTextsOnScreen().AsChar();
    MoveMouseTo(*control, fractions);
    RunSeconds(2 * kFrameTime);
  }
  void Click(const char* names)  // ID names, separated by blanks
  {
    for (const VString& name : SplitString(names, ' '))
    {
      PointAt(name.AsChar());
      Tap("MOUSE_LEFT_BUTTON");
    }
  }

  // The screen
  static std::string GetText(const char* textId) { return GetGameGlobals()->GetTexts().ResolveText(textId).AsChar(); }
  static bool Shows(const char* textId)
  {
    return !GetText(textId).empty() && GetTextsOnScreen().Contains(GetText(textId));
  }
  static std::string TextOf(const char* name)
  {
    const VDlgControlBase* control = FindControlOnScreen(name);
    return control ? control->GetText().AsChar() : "<not shown>";
  }
  static bool IsEnabled(const char* name)
  {
    return FindControlOnScreen(name) && FindControlOnScreen(name)->IsEnabled();
  }
  static bool IsSelected(const char* name)
  {
    return FindControlOnScreen(name) && FindControlOnScreen(name)->IsSelected();
  }
  static int CountOpenDialogs()
  {
    int count = 0;
    for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
      count += context->GetDialogs().Count();
    return count;
  }
  static std::string GetMode() { return GetCurrentGameMode()->GetTypeId()->GetClassName(); }

  // The game
  static VaelGame& GetGame() { return *VaelGame::Get(); }
  static SaveGames& GetSaves() { return GetGame().GetSaves(); }
  std::string GetSetting(const char* key) { return GetSettings().GetString(key).AsChar(); }
  void GoToMainMenu()
  {
    GetApp().RequestScene(VaelApp::kNoScene, kGameMode_MainMenu);
    Settle();
  }
  // Replaces a file of the game by one in the user folder.
  void ReplaceFile(const std::string& name, std::string_view content)
  {
    m_User.Write("Sabrel Media/Vael/" + name, content);
  }
};
