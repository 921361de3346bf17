/*
 * Lets the player move between the icons of one tree and buy skills, singly or all at once. Build
 * prepares the icons but leaves the marker disabled, and ticks are ignored until Activate sets the
 * owner and enables it. From then on, each focused icon goes through OnIconFocused, which updates
 * the owner's description and help text and may ask for a purchase. Buying changes the skill
 * manager first, and UpdateIcons then derives the icons and the owner's marks from it.
 */
#include "Engine/Gui/Context.h"
#include "Engine/Gui/ImageStates.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/Skills/SkillsDialog.h"

V_DEFINE_CLASS(SkillsTreeDialog, VDialog, GameModule);

static constexpr const char* kSound_Learn = "vael/sfx/menu/skill_learn";

bool SkillsTreeDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  m_Marker = &Items().Require("selection");
  m_Marker->SetEnabled(false);
  m_Icons.marker = m_Marker;
  m_Icons.highlightMode = MenuNavigator::kHighlight_Blink;
  m_Icons.moveSound = "vael/sfx/menu/selectmenu_move";
  HighlightMenuControl(m_Icons, Items(), "SkillIcon");
  m_Icons.SelectByName("");
  UpdateIcons();
  return true;
}

void SkillsTreeDialog::Activate(SkillsDialog& owner)
{
  // Must be set before OnIconFocused, which uses the owner without a check.
  m_Owner = &owner;
  BringToFront();
  m_Icons.SelectInitial(true);
  m_Marker->SetVisible(true);
  m_Marker->SetEnabled(true);
  const VSmartPtr<VDlgControlBase> icon = m_Icons.GetCurrentItem();
  owner.Flicker(icon);
  if (icon)
    OnIconFocused(icon->GetIDName(), false);
}

void SkillsTreeDialog::OnMenuTick(float /*seconds*/)
{
  if (!m_Owner || !m_Marker->IsEnabled())
    return;
  if (IsTriggered(kTrigger_Back))
  {
    PlayMenuFeedback("vael/sfx/menu/selectmenu_choosegroup");
    // The own marker goes off before the owner enables the one of the list, so only one of them
    // takes input.
    m_Marker->SetEnabled(false);
    m_Marker->SetVisible(false);
    return m_Owner->ReturnToGroups();
  }
  const MenuChoice choice = NavigateMenu(m_Icons, true, false, true);
  if (!choice.name.IsEmpty())
    OnIconFocused(choice.name, choice.confirmed);
}

void SkillsTreeDialog::OnIconFocused(const VString& skillId, bool isActivated)
{
  const SkillManager* skills = FindSkillManager();
  if (VImageStates* images = m_Marker->GetImageStates())
    images->RestartAnimation();
  m_Owner->ShowDescription(skillId);
  const bool canBuy = skills && skills->CanLearnSkill(skillId);
  // Confirming a skill that is learned or can't be learned yet only updates its description.
  if (isActivated && canBuy)
  {
    PlayMenuSound(kMenuSound_Confirm);
    MessageBoxDialog::Show(GetContext(), "ui_skillmenu_buy_q", MessageBoxMode::YesNo, false,
                           BindWeakly(&SkillsTreeDialog::Buy, skillId));
  }
  m_Owner->SetHelpText(canBuy ? "ui_skillmenu_buy" : "");
}

void SkillsTreeDialog::Buy(VString skillId)
{
  SkillManager* skills = FindSkillManager();
  if (!skills)
    return;
  if (skills->LearnSkill(skillId))
    PlayMenuSound(kSound_Learn);
  // Updates all icons, because one purchase can change whether other skills can be learned.
  UpdateIcons();
  if (m_Owner)
    OnIconFocused(skillId, false);  // updates the description, because the skill can't be learned a second time
  AdvanceSkillLesson("infotext_skillpoint_4");
}

// Updates the icons. Those of learned skills are bright, too.
void SkillsTreeDialog::UpdateIcons()
{
  const SkillManager* skills = FindSkillManager();
  if (!skills)
    return;
  for (const VSmartPtr<VDlgControlBase>& icon : m_Icons.items)
  {
    // Learned skills are marked and enabled, learnable ones only enabled, and the rest neither.
    const bool isLearned = skills->IsLearned(icon->GetIDName());
    SetItemVisible(*icon, "selected", isLearned);
    icon->SetEnabled(isLearned || skills->CanLearnSkill(icon->GetIDName()));
  }
  // The owner is still null when Build calls this method.
  if (m_Owner)
    m_Owner->UpdateButtons();
}

// Learning the whole tree

static std::vector<VString> GetUnlearned(const MenuNavigator& icons, const SkillManager& skills)
{
  // The names keep the order of the icons.
  std::vector<VString> names;
  for (const VDlgControlBase* icon : icons.items)
    if (!skills.IsLearned(icon->GetIDName()))
      names.push_back(icon->GetIDName());
  return names;
}

int SkillsTreeDialog::GetLearnAllCost() const
{
  const SkillManager* skills = FindSkillManager();
  int cost = 0;
  // The empty list stands in for a missing skill manager, so the loop body never uses the null
  // pointer. Unlearned skills for 1 and 2 points give 3.
  for (const VString& name : skills ? GetUnlearned(m_Icons, *skills) : std::vector<VString>())
    cost += skills->GetLearnableSkillPoints(name);
  return cost;
}

void SkillsTreeDialog::LearnAll()
{
  SkillManager* skills = FindSkillManager();
  if (!skills)
    return;
  if (skills->LearnSkills(GetUnlearned(m_Icons, *skills)))
    PlayMenuSound(kSound_Learn);
  UpdateIcons();
  // If the player is still in the list of trees, description and help text belong to the focused
  // group and must not be replaced by those of an icon.
  if (m_Owner && m_Marker->IsEnabled() && m_Icons.GetCurrentItem())
    OnIconFocused(m_Icons.GetCurrentItem()->GetIDName(), false);  // the focused skill can't be learned any more
}
