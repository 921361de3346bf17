/*
 * Opens the skill menu's dialogs in a context of its own and ends when they have faded out. Close
 * merely starts the fade; Update notices that the skill dialog is gone and switches to the game or
 * back to the challenge's intro. The help text has to be set before OnEnter, which creates the
 * help dialog only for a text that is not empty.
 */
#include "Game/GUI/Modes/SkillMenuMode.h"

#include "Engine/Gui/Context.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/MenuHelpers.h"

#include <utility>

V_DEFINE_ABSTRACT_CLASS(SkillMenuMode, GameMode, GameModule);

static VDialog* WithOrder(VDialog* dialog, int order)
{
  if (dialog)
    dialog->SetOrder(order);
  return dialog;
}

SkillMenuMode::SkillMenuMode() = default;
SkillMenuMode::~SkillMenuMode() = default;

void SkillMenuMode::OnEnter()
{
  if (!m_Context)
    m_Context = CreateMenuGUIContext();
  if (!m_ReturnsToChallengeIntro)
    m_Background = WithOrder(m_Context->ShowDialog(kDialog_Background), 2);
  m_Skills = WithOrder(ShowMenuDialog(*m_Context, "GUI\\Dialogs\\SkillMenu.xml"), 0);
  if (!m_InfoTextName.IsEmpty())
  {
    m_Help = WithOrder(m_Context->ShowDialog("GUI\\Dialogs\\SkillMenu_Help.xml"), -10);
    m_Context->GetDialogs().SortByOrder();
    // Sets the same name again, because the help control to receive it exists only now.
    SetInfoText(m_InfoTextName);
  }
  PlayMenuSound(kMenuSound_Confirm);
}

void SkillMenuMode::ProcessInput()
{
  if (IsTriggered(kTrigger_SkillMenu))
    Close();
}

void SkillMenuMode::Update()
{
  // A skill dialog that could not be opened also ends the mode here.
  if (m_Skills && m_Skills->IsVisible())
    return;
  // Resets the flag, so the next visit returns to the game unless the flag is set again.
  const bool returnsToIntro = std::exchange(m_ReturnsToChallengeIntro, false);
  GetGameModeManager()->SwitchMode(returnsToIntro ? kGameMode_ChallengeIntro : kGameMode_Play);
}

void SkillMenuMode::OnLeave(GameMode* /*next*/)
{
  CloseMenuDialogs(*m_Context);
  m_Background = nullptr;
  m_Skills = nullptr;
  m_Help = nullptr;
  m_InfoTextName = "";
}

void SkillMenuMode::Close()
{
  m_InfoTextName = "";
  // A second call during the fade stays silent.
  if (m_Skills && !m_Skills->IsFadingOut())
    PlayMenuSound(kMenuSound_Cancel);
  for (VDialog* dialog : {m_Background.Get(), m_Skills.Get(), m_Help.Get()})
    if (dialog)
      dialog->FadeOut();
}

void SkillMenuMode::SetInfoText(const VString& textId)
{
  m_InfoTextName = textId;
  if (m_Help)
    m_Help->Items().Require("help").SetTextId(m_InfoTextName);
}
