/*
 * Shows a subtitle and a ring of six answers, each in its own dialog that is opened when needed.
 * ShowSubtitle hands out an ID that the caller gives back to CloseSubtitle. ShowPlayerChoice fills
 * the ring, remembers its controls and sets the first selection; later calls of
 * SetPlayerChoiceSelection mark one control and turn the selector. The selected index isn't stored
 * here, so the caller has to keep it.
 */
#include "Game/GUI/Hud/HudConversation.h"

#include "Engine/Base/Assert.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/GUI/Controls/GuiHelpers.h"

// The subtitle ID goes on counting, so an ID from before the reset can't close a later subtitle.
void HudConversation::Reset()
{
  CloseAndForget(m_SubtitleDialog);
  ClosePlayerChoice();
}

// Subtitle

int HudConversation::ShowSubtitle(const VString& text)
{
  if (m_SubtitleDialog && !m_SubtitleDialog->IsVisible())
    m_SubtitleDialog->Close();
  VDialog* dialog = OpenOnFirstNeed(m_SubtitleDialog, "GUI\\Dialogs\\DialogSubtitle.xml");
  if (!dialog)
    return m_SubtitleId;
  if (m_IsVisible)
    dialog->SetVisible(true);
  dialog->Items().Require("TEXT").SetText(text);
  return ++m_SubtitleId;
}

void HudConversation::CloseSubtitle(int id)
{
  if (id == m_SubtitleId)
    CloseAndForget(m_SubtitleDialog);
}

void HudConversation::SetBehindMenu(bool isBehindMenu)
{
  SetDialogVisible(m_SubtitleDialog, !isBehindMenu);
}

// Player choice

static constexpr float kChoiceSectorAngle = 1.0471976f;  // radians: 60 degrees

static bool NamesCurrentDifficulty(const VString& textId)
{
  const VString difficulty = GetGameGlobals()->GetDifficultySetting();
  // With the setting at hard, only choice_difficultyhard matches. A setting besides these three
  // matches nothing.
  return (difficulty == "easy" || difficulty == "normal" || difficulty == "hard") &&
         textId == VString("choice_difficulty") + difficulty;
}

int HudConversation::ShowPlayerChoice(const std::array<VString, kChoiceCount>& textIds, int enableMask)
{
  ClosePlayerChoice();
  VDialog* dialog = OpenOnFirstNeed(m_ChoiceDialog, "GUI\\Dialogs\\PlayerChoice.xml");
  if (!dialog)
    return -1;

  int preselected = -1;
  for (int i = 0; i < kChoiceCount; ++i)
  {
    const VString& textId = textIds[static_cast<size_t>(i)];
    VDlgControlBase* control = dialog->Items().FindItem(VGUIManager::GetID(FormatString("TEXT%i", i + 1)));
    m_ChoiceControls[static_cast<size_t>(i)] = control;
    if (control && enableMask & 1 << i && !textId.IsEmpty())
      control->SetTextId(textId);
    else if (control)
      SetImageStatesTexture(*control, nullptr);
    if (NamesCurrentDifficulty(textId))
      preselected = i;
  }
  // Half a sector is added to point at the middle of an entry: entry 2 gives 150 degrees. Without
  // a preselection the angle is 0, the border between the last and the first entry.
  SetPlayerChoiceSelection(preselected < 0 ? 0.0f : (static_cast<float>(preselected) + 0.5f) * kChoiceSectorAngle,
                           preselected);
  return preselected;
}

void HudConversation::SetPlayerChoiceSelection(float radians, int index)
{
  V_ASSERT(index >= -1 && index < kChoiceCount);
  if (!m_ChoiceDialog)
    return;
  for (int i = 0; i < kChoiceCount; ++i)
    if (VDlgControlBase* control = m_ChoiceControls[static_cast<size_t>(i)])
      control->SetSelected(i == index);

  VDlgControlBase* selector = m_ChoiceDialog->Items().FindItem("SELECTOR");
  const VDlgControlBase* ring = m_ChoiceDialog->Items().FindItem("RING");
  // The middle of entry 0 is at 30 degrees, which leaves a turn of 0.
  if (selector && ring)  // the selector's image points to the middle of the first sector
    RotateControlOnRing(*ring, m_SelectorTransform, *selector, radians - 0.5f * kChoiceSectorAngle);
}

std::vector<VRectanglef> HudConversation::GetPlayerChoiceTextBoxes() const
{
  std::vector<VRectanglef> boxes;
  if (!m_ChoiceDialog)
    return boxes;
  for (const VDlgControlBase* item : m_ChoiceDialog->Items())
    if (item->GetIDName().BeginsWith("TEXT"))
      boxes.push_back(item->IsVisible() && !item->GetText().IsEmpty() ? item->GetBoundingBox() : VRectanglef());
  return boxes;
}

void HudConversation::ClosePlayerChoice()
{
  CloseAndForget(m_ChoiceDialog);
  // Cleared with the dialog, so the next ring begins with its own controls and a fresh selector
  // transform.
  m_ChoiceControls = {};
  m_SelectorTransform = {};
}
