#pragma once

#include "Game/GUI/Hud/HudChallenge.h"
#include "Game/GUI/Hud/HudConversation.h"
#include "Game/GUI/Hud/HudDamage.h"
#include "Game/GUI/Hud/HudGauges.h"
#include "Game/GUI/Hud/HudLessons.h"
#include "Game/GUI/Hud/HudMarks.h"
#include "Game/GUI/Hud/HudNotices.h"

// The heads-up display. Each part owns what it shows. VaelGame owns the HUD.
class GUIIngame : public IVisCallbackHandler_cl
{
public:
  GUIIngame();
  void Update();  // called once a frame in play mode
  void Reset();   // called when a scene is loaded or unloaded
  void SetVisible(bool visible, bool keepBloodPoints = false);
  bool IsVisible() const { return m_IsVisible; }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  HudNotices m_Notices;
  HudLessons m_Lessons;
  HudConversation m_Conversation;
  HudGauges m_Gauges;
  HudMarks m_Marks;
  HudDamage m_Damage;

  void ShowMessageBox(const VString& textId);  // with one button

private:
  std::array<HudPart*, 7> GetParts();

  HudChallenge m_Challenge;
  bool m_IsVisible = false;
};

GUIIngame* GetGUIIngame();  // returns VaelGame's HUD; null if there is no game

void OpenPdaMode(const VString& pageName);
void RegisterGUIIngameConsole();
