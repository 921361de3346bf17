#pragma once

#include "Engine/Gui/Context.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "tests/Support/GameTest.h"

// A game without a game mode. So the mouse is free, and only the test's own dialogs read the input.
class GuiGameTest : public GameTest
{
protected:
  GuiGameTest()
  {
    GetGameModeManager()->SwitchMode(kGameMode_None);
    MoveMouseTo({0, 0});
  }

  VDialog& ShowDialog(const std::string& dialogElement)  // shows a dialog in the main context
  {
    const std::string name = "Dialog" + std::to_string(++m_DialogCount) + ".xml";
    m_Data.Write(name.c_str(), "<root>" + dialogElement + "</root>");
    return *GetMainGUIContext()->ShowDialog(name.c_str());
  }

  void Hold(const char* control, float value) { VInput::InjectControl(GetControlCode(control), value); }
  void Tap(const char* control)
  {
    for (const float value : {1.0f, 0.0f})
    {
      Hold(control, value);
      RunFrames();
    }
  }
  void MoveMouseTo(hkvVec2 position)  // client units of the main context
  {
    const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
    const hkvVec2 way = position - context->GetMousePosition();
    VInput::InjectMouseMove(way.x * context->GetScale().x, way.y * context->GetScale().y);
    RunFrames();
  }

private:
  int m_DialogCount = 0;
};
