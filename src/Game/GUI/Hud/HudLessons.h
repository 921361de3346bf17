#pragma once

#include "Game/GUI/Hud/HudPart.h"

class ScreenMaskHandle;

// Texts that teach the player: the message of a lesson, the help for a leap with the pad, and the hints of unfinished
// levels.
class HudLessons : public HudPart
{
public:
  HudLessons();
  ~HudLessons() override;
  void Reset() override;
  void SetVisible(bool visible) override;
  void Update(float seconds) override;

  int ShowTutorialMessage(const VString& textId, const VString& text);  // returns the ID of the message
  void HideTutorialMessage();
  int GetTutorialMessageId() const { return m_TutorialMessageId; }  // 0 if there is no message

  // Must be called in every frame; a null owner removes the hint.
  void ShowDebugHint(const void* owner, const VString& text);

private:
  DialogRef m_TutorialDialog;
  int m_TutorialMessageId = 0;
  int m_LastTutorialMessageId = 0;
  DialogRef m_LeapHelpDialog;
  const void* m_DebugHintOwner = nullptr;
  VSmartPtr<ScreenMaskHandle> m_DebugHintMask;
};
