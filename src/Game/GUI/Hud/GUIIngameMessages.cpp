/*
 * Puts messages, bars and the player's choice on the screen, in dialogs that are opened at first
 * need and then kept in members. Notices and event texts are queued: calls fill the queues, and
 * the update methods, given the elapsed seconds, run the timers, fade the dialogs and bring up
 * what waits. Subtitles feed the player choice, since ShowSubtitle stores the line that
 * ShowPlayerChoice may repeat as its question.
 */
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Texts/ReadingTime.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/Controls/MouseControllerAdaptableDialog.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/GUI/Modes/PdaMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Scripts continue behind the death screen, so some messages must be suppressed.
static bool IsAvatarDead()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  return avatar && !avatar->IsAlive();
}

// Opening dialogs

// Returns null if the file can't be opened. The next call tries it again.
VDialog* GUIIngame::OpenOnFirstNeed(DialogRef& dialog, const char* fileName)
{
  if (const VSmartPtr<IVGUIContext> context = dialog ? nullptr : GetMainGUIContext())
    dialog = context->ShowDialog(fileName);
  return dialog;
}

static void MoveDialogDown(VDialog* dialog, float distance)
{
  if (dialog)
    dialog->SetPosition(dialog->GetPosition() + hkvVec2(0.0f, distance));
}

VDialog* GUIIngame::OpenBelowLetterbox(DialogRef& dialog, const char* fileName) const
{
  // The offset is added just once, when the dialog opens; SetHudOffset moves it from then on.
  if (!dialog)
    MoveDialogDown(OpenOnFirstNeed(dialog, fileName), m_HudOffset);
  return dialog;
}

void GUIIngame::SetHudOffset(float y)
{
  // Only the difference is applied, as the dialogs already stand at the old offset: from 0 to 80
  // moves them down by 80, from 80 to 30 up by 50. A dialog not yet open is skipped and gets the
  // whole offset in OpenBelowLetterbox.
  const float distance = y - std::exchange(m_HudOffset, y);
  MoveDialogDown(m_EventTextDialog, distance);
  MoveDialogDown(m_XpDialog, distance);
}

// Notices

void GUIIngame::QueueNotice(const VString& textId)
{
  // Comes before the search for duplicates, so that each body found costs time even while the same
  // notice is still queued.
  if (VaelGame::Get()->m_ChallengeMode && textId == "ui_notice_ai_bodyfound")
    AddChallengePenalty();
  if (std::ranges::find(m_Notices, textId) == m_Notices.end())
    m_Notices.push_back(textId);
}

void GUIIngame::UpdateNotices(float seconds)
{
  constexpr float kNoticeTime = 2.5f;
  if (m_NoticeDialog && m_NoticeDialog->IsVisible())
  {
    // The timer crosses zero once per notice, so one entry is removed. Until then the entry stays
    // at the front, which keeps the same notice from being queued twice. During the fade-out
    // nothing more happens here; once the dialog is invisible, the last branch takes the next
    // entry.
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

// Event text

void GUIIngame::ShowEventText(const VString& text)
{
  constexpr float kUntilNextFrame = 0.001f;
  if (IsAvatarDead())
    return;
  VDialog* dialog = OpenBelowLetterbox(m_EventTextDialog, "GUI\\Dialogs\\EventText.xml");
  if (!dialog)
    return;
  if (text.IsEmpty())
  {
    m_WaitingEventTexts.clear();
    // UpdateEventText fades out only when the timer passes from positive to zero or below. A tiny
    // positive value therefore ends the text at the next update, while 0 would leave it standing.
    m_EventTextTimer = kUntilNextFrame;
    return;
  }
  m_WaitingEventTexts.push_back(text);
  if (m_IsVisible)
    ShowWaitingEventTexts(*dialog);
}

// Shows only as many lines at once as the player can read before they fade out. The others wait until then.
void GUIIngame::ShowWaitingEventTexts(VDialog& dialog)
{
  constexpr float kShortestTime = 3.0f;
  constexpr int kMaxLines = 3;
  // An invisible dialog has finished its last block, so counting starts again and the next line
  // replaces the old text.
  if (!dialog.IsVisible())
    m_EventLineCount = 0;
  VDlgControlBase& label = dialog.Items().Require("TEXT");
  // New lines go on top. With A, B, C and D waiting, the label ends as C, B, A, and D stays queued
  // until the dialog has faded out. Each line restarts the timer with the reading time of the
  // whole label, at least 3 seconds.
  for (; !m_WaitingEventTexts.empty() && m_EventLineCount < kMaxLines; ++m_EventLineCount)
  {
    const VString& text = m_WaitingEventTexts.front();
    label.SetText(m_EventLineCount > 0 ? text + "\r\n" + label.GetText() : text);
    // Must follow SetText, because text refers to the front entry.
    m_WaitingEventTexts.pop_front();
    m_EventTextTimer = std::max(kShortestTime, EstimateReadingTime(label.GetText().View()));
    dialog.FadeIn();
  }
}

void GUIIngame::UpdateEventText(float seconds)
{
  // The timer stands still while the HUD is hidden, so no text runs out unseen.
  if (!m_EventTextDialog || !m_IsVisible)
    return;
  if (m_EventTextTimer > 0.0f && (m_EventTextTimer -= seconds) <= 0.0f)
    m_EventTextDialog->FadeOut();
  ShowWaitingEventTexts(*m_EventTextDialog);
}

// Tutorial, subtitles and boxes

int GUIIngame::ShowTutorialMessage(const VString& textId, const VString& text)
{
  if (IsAvatarDead())
    return m_TutorialMessageId;
  VDialog* dialog = OpenOnFirstNeed(m_TutorialDialog, "GUI\\Dialogs\\TutorialMessage.xml");
  if (!dialog)
    return m_TutorialMessageId;
  if (!dialog->IsVisible())
    dialog->SetPosition(dialog->GetStartPosition());
  if (m_IsVisible)  // SetVisible shows the others
    dialog->FadeIn();
  dialog->Items().Require("TEXT").SetText(text);
  dialog->Items().Require("HINT").SetVisible(false);
  if (auto* adaptable = VCast<MouseControllerAdaptableDialog>(dialog))
    adaptable->ShowText(textId);
  // The counter is separate from the current ID, so numbering goes on from the last one given out,
  // whatever m_TutorialMessageId holds.
  return m_TutorialMessageId = ++m_LastTutorialMessageId;
}

int GUIIngame::ShowSubtitle(const VString& text)
{
  if (m_SubtitleDialog && !m_SubtitleDialog->IsVisible())
    m_SubtitleDialog->Close();
  VDialog* dialog = OpenOnFirstNeed(m_SubtitleDialog, "GUI\\Dialogs\\DialogSubtitle.xml");
  if (!dialog)
    return m_SubtitleId;
  if (m_IsVisible)
    dialog->SetVisible(true);
  dialog->Items().Require("TEXT").SetText(text);
  m_LastLine = text;
  m_LastLineTime = GetGameGlobals()->GetGameTimer().GetTime();
  // A negative ID is lifted to 0 first, so the new one is positive: -1 gives 1, and 4 gives 5.
  return m_SubtitleId = std::max(m_SubtitleId, 0) + 1;
}

void GUIIngame::ShowMessageBox(const VString& textId)
{
  MessageBoxDialog::Show(GetMainGUIContext(), textId, MessageBoxMode::Ok, false);
}

void GUIIngame::ShowDebugHint(const void* owner, const VString& text)
{
  constexpr float kBackdropSize = 500.0f;  // pixels
  // The owner is only compared, not accessed. A new one gets a new backdrop, centred for the
  // current size of the screen, and null removes it.
  if (std::exchange(m_DebugHintOwner, owner) != owner)
    m_DebugHintMask = nullptr;
  if (!owner)
    return;
  if (!m_DebugHintMask)
  {
    int width = 0;
    int height = 0;
    VisRenderContext_cl::GetMainContext()->GetSize(width, height);
    m_DebugHintMask = new ScreenMaskHandle("255,255,255,255.col");
    VisScreenMask_cl& mask = m_DebugHintMask->GetMask();
    mask.SetTargetSize(kBackdropSize, kBackdropSize);
    mask.SetPos((static_cast<float>(width) - kBackdropSize) * 0.5f,
                (static_cast<float>(height) - kBackdropSize) * 0.5f);
    mask.SetRenderOrder(kHook_Gui);
  }
  const hkvVec2 corner = m_DebugHintMask->GetMask().GetPos();
  DebugDraw2D::Text(corner.x, corner.y, text, {0, 0, 0});
}

void OpenPdaMode(const VString& pageName)
{
  PdaMode* mode = GetGameModeManager()->FindPdaMode();
  mode->m_PageName = pageName;
  GetGameModeManager()->SwitchMode(mode);
}

// Player choice

static constexpr float kChoiceSectorAngle = 1.0471976f;  // radians: 60 degrees

static bool NamesCurrentDifficulty(const VString& textId)
{
  const VString difficulty = GetGameGlobals()->GetDifficultySetting();
  return (difficulty == "easy" || difficulty == "normal" || difficulty == "hard") &&
         textId == VString("choice_difficulty") + difficulty;
}

int GUIIngame::ShowPlayerChoice(const std::array<VString, kChoiceCount>& textIds, int enableMask)
{
  ClosePlayerChoice();
  m_ChosenIndex = -1;
  VDialog* dialog = OpenOnFirstNeed(m_ChoiceDialog, "GUI\\Dialogs\\PlayerChoice.xml");
  if (!dialog)
    return -1;

  constexpr float kLongestAge = 10.0f;  // an older line has nothing to do with the answers
  // A line stored at 100 is still the question at 106, but no longer at 110.
  const bool isQuestion = GetGameGlobals()->GetGameTimer().GetTime() - m_LastLineTime < kLongestAge;
  dialog->Items().Require("question").SetText(isQuestion ? m_LastLine : VString());
  int preselected = -1;
  for (int i = 0; i < kChoiceCount; ++i)
  {
    const VString& textId = textIds[static_cast<size_t>(i)];
    VDlgControlBase* control = dialog->Items().FindItem(VGUIManager::GetID(FormatString("TEXT%i", i + 1)));
    m_ChoiceControls[static_cast<size_t>(i)] = control;
    // Shifting binds tighter than &, so this tests bit i: a mask of 5 enables entries 0 and 2. An
    // entry without its bit or without a text ID loses its image.
    if (control && enableMask & 1 << i && !textId.IsEmpty())
      control->SetTextId(textId);
    else if (control)
      SetImageStatesTexture(*control, nullptr);
    if (NamesCurrentDifficulty(textId))
      preselected = i;
  }
  SetPlayerChoiceSelection(preselected < 0 ? 0.0f : (static_cast<float>(preselected) + 0.5f) * kChoiceSectorAngle,
                           preselected);
  // The pointer begins on the dial, where it hides nobody's face, and where a click chooses nothing.
  dialog->GetContext()->SetMousePosition(dialog->Items().Require("RING").GetBoundingBox().GetCenter());
  return preselected;
}

void GUIIngame::SetPlayerChoiceSelection(float radians, int index)
{
  if (!m_ChoiceDialog)
    return;
  m_ChosenIndex = index;
  for (int i = 0; i < kChoiceCount; ++i)
    if (VDlgControlBase* control = m_ChoiceControls[static_cast<size_t>(i)])
      control->SetSelected(i == m_ChosenIndex);

  VDlgControlBase* selector = m_ChoiceDialog->Items().FindItem("SELECTOR");
  const VDlgControlBase* ring = m_ChoiceDialog->Items().FindItem("RING");
  if (selector && ring)  // the selector's image points to the middle of the first sector
    RotateControlOnRing(*ring, m_SelectorTransform, *selector, radians - 0.5f * kChoiceSectorAngle);
}

std::vector<VRectanglef> GUIIngame::GetPlayerChoiceTextBoxes() const
{
  std::vector<VRectanglef> boxes;
  if (!m_ChoiceDialog)
    return boxes;
  // An entry that can't be selected still adds a default rectangle, so an index in the result
  // matches the entry as long as the dialog lists its texts in order.
  for (const VDlgControlBase* item : m_ChoiceDialog->Items())
    if (item->GetIDName().BeginsWith("TEXT"))
      boxes.push_back(item->IsVisible() && !item->GetText().IsEmpty() ? item->GetBoundingBox() : VRectanglef());
  return boxes;
}

void GUIIngame::ClosePlayerChoice()
{
  if (m_ChoiceDialog)
    m_ChoiceDialog->Close();
  m_ChoiceControls = {};
  m_SelectorTransform = {};
}

// Bars

void GUIIngame::SetProgressBar(float fraction)
{
  if (!m_ProgressDialog)
  {
    VDialog* dialog = OpenOnFirstNeed(m_ProgressDialog, "GUI\\Dialogs\\Progressbar.xml");
    m_ProgressBar = dialog ? dialog->Items().FindItem("BAR") : nullptr;
    if (!m_ProgressBar)
      return;
    // The full size must be kept before the bar is first shortened, as each later call scales from
    // it.
    m_ProgressBarSize = m_ProgressBar->GetSize();
    dialog->SetVisible(m_IsVisible);
  }
  if (!m_ProgressBar)
    return;
  // Written so that NaN also gives 0; values above 1 become 1.
  fraction = fraction > 0.0f ? std::min(fraction, 1.0f) : 0.0f;
  m_ProgressBar->SetSize({m_ProgressBarSize.x * fraction, m_ProgressBarSize.y});
  // The texture is cut by the same fraction, so the image is cropped and not squeezed: at 0.25, a
  // bar 200 wide becomes 50 wide and shows the left quarter.
  if (VImageStates* images = m_ProgressBar->GetImageStates())
    SetImageStatesTextureRect(*images, {{0.0f, 0.0f}, {fraction, 1.0f}});
}

void GUIIngame::FadeOutProgressBar()
{
  if (m_ProgressDialog)
    m_ProgressDialog->FadeOutAndDelete();
  // Forgetting the dialog lets the next SetProgressBar open a new one while this one still fades.
  m_ProgressDialog = nullptr;
}

void GUIIngame::CloseProgressBar()
{
  if (m_ProgressDialog)
    m_ProgressDialog->Close();
}

void GUIIngame::SetXpProgress(float value)
{
  if (IsAvatarDead())
    return;
  VDialog* dialog = OpenBelowLetterbox(m_XpDialog, "GUI\\Dialogs\\XpProgress.xml");
  // A dialog among the paused rewards keeps its old value; the new one is dropped.
  const bool isWaiting = std::ranges::find(m_PausedRewards, dialog, &DialogRef::Get) != m_PausedRewards.end();
  if (!dialog || isWaiting)
    return;
  dialog->Items().Require<ProgressBar>("xp").SetCroppedValue(value);
  dialog->FadeIn();
  if (!m_IsVisible)
    PauseRewards();
}
