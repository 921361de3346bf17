/*
 * Shows queued notices one at a time, and event texts and experience in dialogs of their own.
 * QueueNotice only stores an ID; Update takes the first one, shows it and removes it when its time
 * is over. Event texts are shown at once and share one timer, which UpdateEventText counts down.
 * Their dialog and the experience bar also follow m_HudOffset.
 */
#include "Game/GUI/Hud/HudNotices.h"

#include "Engine/Base/Assert.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

void HudNotices::Reset()
{
  SetDialogVisible(m_NoticeDialog, false);
  m_Notices.clear();
  m_NoticeTimer = 0.0f;
  HideEventText();
}

void HudNotices::SetVisible(bool visible)
{
  HudPart::SetVisible(visible);
  // Queue and timer are kept, so Update can show the interrupted notice again for the rest of its
  // time.
  if (!visible)
    SetDialogVisible(m_NoticeDialog, false);
}

// Notices

void HudNotices::QueueNotice(const VString& textId)
{
  V_ASSERT(!textId.IsEmpty());
  // Comes before the check for duplicates, so every such report costs time, even if its text is
  // already queued.
  if (VaelGame::Get()->m_ChallengeMode && textId == "ui_notice_ai_bodyfound")
    AddChallengePenalty();
  if (std::ranges::find(m_Notices, textId) == m_Notices.end())
    m_Notices.push_back(textId);
}

void HudNotices::Update(float seconds)
{
  constexpr float kNoticeTime = 2.5f;
  if (m_NoticeDialog && m_NoticeDialog->IsVisible())
  {
    // While the timer is above 0, the first ID in the queue is the one on screen, so there is one
    // to remove. During the fade the timer has run out but the dialog is still visible, which
    // holds back the next notice.
    if (m_NoticeTimer > 0.0f && (m_NoticeTimer -= seconds) <= 0.0f)
    {
      m_Notices.pop_front();
      m_NoticeDialog->FadeOut();
    }
  }
  else if (m_NoticeDialog && m_NoticeTimer > 0.0f)  // the HUD was hidden before the end of the notice
    m_NoticeDialog->SetVisible(true);
  else if (!m_Notices.empty() && OpenOnFirstNeed(m_NoticeDialog, "GUI\\Dialogs\\AiStateMessage.xml"))
  {
    m_NoticeDialog->Items().Require("TEXT").SetTextId(m_Notices.front());
    m_NoticeDialog->FadeIn();
    m_NoticeTimer = kNoticeTime;
  }
}

void HudNotices::AddChallengePenalty()
{
  if (const Avatar* avatar = VaelGame::Get()->m_Avatar; avatar && !avatar->IsAlive())
    return;  // he has lost the challenge, and the text would stay on its result
  GameGlobals& globals = *GetGameGlobals();
  const int seconds = globals.GetConstants().challenge.penalty;
  ShowEventText(FormatString("%s (+%i)", globals.GetTexts().GetText("ui_challenge_penalty").AsChar(), seconds));
  globals.m_LevelTime += static_cast<float>(seconds);
}

// Event text and experience

static void MoveDialogDown(VDialog* dialog, float distance)
{
  if (dialog)
    dialog->SetPosition(dialog->GetPosition() + hkvVec2(0.0f, distance));
}

// Applies the offset once, on opening. After that, SetHudOffset moves the dialog by differences.
VDialog* HudNotices::OpenBelowLetterbox(DialogRef& dialog, const char* fileName) const
{
  if (!dialog)
    MoveDialogDown(OpenOnFirstNeed(dialog, fileName), m_HudOffset);
  return dialog;
}

void HudNotices::SetHudOffset(float y)
{
  // If the offset goes from 0 to 80 and then to 50, open dialogs move by 80 and then by -30. Those
  // not open yet get the full offset later.
  const float distance = y - std::exchange(m_HudOffset, y);
  MoveDialogDown(m_EventTextDialog, distance);
  MoveDialogDown(m_XpDialog, distance);
}

void HudNotices::ShowEventText(const VString& text)
{
  constexpr float kShowTime = 3.0f, kUntilNextFrame = 0.001f;
  VDialog* dialog = OpenBelowLetterbox(m_EventTextDialog, "GUI\\Dialogs\\EventText.xml");
  if (!dialog)
    return;
  // An empty text leaves a tiny rest of time instead of 0, because UpdateEventText ignores a timer
  // that is already at 0.
  m_EventTextTimer = text.IsEmpty() ? kUntilNextFrame : kShowTime;
  if (text.IsEmpty())
    return;
  VDlgControlBase& label = dialog->Items().Require("TEXT");
  // Older lines stay below the new one while the dialog is visible, and the restarted timer
  // applies to them as well.
  label.SetText(dialog->IsVisible() ? text + "\r\n" + label.GetText() : text);
  dialog->FadeIn();
}

void HudNotices::UpdateEventText(float seconds)
{
  // Counts only while the timer is above 0, so FadeOut is called once per run.
  if (m_EventTextDialog && m_EventTextTimer > 0.0f && (m_EventTextTimer -= seconds) <= 0.0f)
    m_EventTextDialog->FadeOut();
}

void HudNotices::HideEventText()
{
  // Stops the countdown, which would otherwise fade out a dialog that is already hidden.
  m_EventTextTimer = 0.0f;
  SetDialogVisible(m_EventTextDialog, false);
  SetDialogVisible(m_XpDialog, false);
}

void HudNotices::SetXpProgress(float value)
{
  VDialog* dialog = OpenBelowLetterbox(m_XpDialog, "GUI\\Dialogs\\XpProgress.xml");
  if (!dialog)
    return;
  dialog->Items().Require<ProgressBar>("xp").SetCroppedValue(value);
  dialog->FadeIn();
}
