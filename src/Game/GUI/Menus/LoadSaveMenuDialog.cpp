/*
 * Surrounds the list of saved games with page flipping, deletion and the way back. ShowPage is the
 * single place that creates a page: Build, a flip, a deletion and a failed load go through it, so
 * that page count, current page and arrows stay in step. The menu keeps the page number, while the
 * page itself knows which slot is selected.
 */
#include "Game/GUI/Menus/LoadSaveMenuDialog.h"

#include "Engine/Gui/Context.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Menus/LoadSavePage.h"
#include "Game/GUI/Modes/GameOverMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

V_DEFINE_CLASS(LoadSaveMenuDialog, VDialog, GameModule);

LoadSaveMenuDialog::LoadSaveMenuDialog() = default;
LoadSaveMenuDialog::~LoadSaveMenuDialog() = default;

bool LoadSaveMenuDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  const bool isSaving = LoadSavePage::IsSaveMode();
  Items().Require("title").SetTextId(isSaving ? "ui_loadsave_maincaption_save" : "ui_loadsave_maincaption_load");
  StartArrowPulse();
  ShowPage(false);
  return true;
}

void LoadSaveMenuDialog::FadeOut()
{
  // Emptying m_Page first keeps OnClosing from closing the same page again; the local pointer
  // holds it until the fade has been started.
  if (const VSmartPtr<LoadSavePage> page = std::exchange(m_Page, nullptr))
    page->FadeOutAndDelete();
  VDialog::FadeOut();
}

void LoadSaveMenuDialog::OnClosing()
{
  VDialog::OnClosing();
  if (const VSmartPtr<LoadSavePage> page = std::exchange(m_Page, nullptr))
    page->Close();
}

void LoadSaveMenuDialog::ShowPage(bool closeImmediately)
{
  if (m_Page && closeImmediately)
    m_Page->Close();
  else if (m_Page)
    m_Page->FadeOutAndDelete();

  // Counted anew for each page shown. If the last of 3 pages is open and 2 remain, index 2 becomes
  // 1. CountPages returns at least 1, so the index can't become negative.
  m_PageCount = LoadSavePage::CountPages();
  // The last page disappears when its last saved game was deleted.
  m_CurrentPage = std::min(m_CurrentPage, m_PageCount - 1);
  m_Page = ShowChildDialog<LoadSavePage>("GUI\\Dialogs\\LoadSavePage.xml");
  if (m_Page)
    m_Page->Fill(m_CurrentPage, *this);
  Items().Require("prev").SetAlpha(m_CurrentPage > 0 ? 1.0f : 0.0f);
  Items().Require("next").SetAlpha(m_CurrentPage < m_PageCount - 1 ? 1.0f : 0.0f);
}

void LoadSaveMenuDialog::OnMenuTick(float seconds)
{
  ShowDeviceHints();
  if (m_Page)
    m_Page->UpdateDeleteHelp(*this);

  // Back, delete and page flip are checked in this order, and the first two return, so one tick
  // handles at most one of them.
  if (IsBackRequested())
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    return ReturnToFirstMenuPage(LoadSavePage::IsSaveMode() ? "save" : "load");
  }
  if (IsDeleteRequested())
    return MessageBoxDialog::AskBeforeLoss(GetContext(), "ui_delete_q",
                                           BindWeakly(&LoadSaveMenuDialog::DeleteSelected));

  // TakePageFlip knows no page count, so steps beyond either end are dropped here.
  const int page = m_CurrentPage + TakePageFlip(seconds);
  if (page == m_CurrentPage || page < 0 || page >= m_PageCount)
    return;
  m_CurrentPage = page;
  ShowPage(false);
}

bool LoadSaveMenuDialog::IsDeleteRequested()
{
  if (GetCurrentGameMode<GameOverMode>())
    return false;
  const bool isClicked = TakeButtonClick(Items(), "delete_button");
  return m_Page && m_Page->GetSelectedSlot() >= 0 && (isClicked || IsTriggered(kTrigger_Delete));
}

void LoadSaveMenuDialog::DeleteSelected()
{
  // Checked again, because the page or its selection may have changed while the question was open.
  if (!m_Page || m_Page->GetSelectedSlot() < 0)
    return;
  VaelGame::Get()->GetSaves().DeleteSaveSlot(m_Page->GetSelectedSlot());
  ShowPage(true);
}
