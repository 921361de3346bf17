#pragma once

#include "Game/GUI/Hud/HudPart.h"

#include <deque>

// Short texts that tell the player what has happened: what the guards know, what he has earned, or that the game has
// been saved. The bar of his experience belongs to them.
class HudNotices : public HudPart
{
public:
  void Reset() override;
  void SetVisible(bool visible) override;
  void Update(float seconds) override;
  void UpdateEventText(float seconds);  // called in every frame of the play mode, also while a scene hides the HUD

  void QueueNotice(const VString& textId);  // shown one after the other; no effect if the text is already queued
  void ShowEventText(const VString& text);  // adds a line above the current ones; an empty text fades them all out
  void SetXpProgress(float value);          // 0 to 1
  void AddChallengePenalty();               // adds to the time of a challenge, and tells the player
  void SetHudOffset(float y);               // moves the event text and the experience bar out of the letterbox bars
  void HideEventText();                     // also hides the experience bar; both would shine through a menu

private:
  VDialog* OpenBelowLetterbox(DialogRef& dialog, const char* fileName) const;

  DialogRef m_NoticeDialog;
  std::deque<VString> m_Notices;  // IDs of the texts; the first one is being shown
  float m_NoticeTimer = 0.0f;

  DialogRef m_EventTextDialog;
  float m_EventTextTimer = 0.0f;
  DialogRef m_XpDialog;
  float m_HudOffset = 0.0f;
};
