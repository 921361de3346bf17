/*
 * Runs the page of the skill menu that lists the trees, and coordinates two further dialogs: the
 * tree of the focused group and the description. A group's control ID is also the name of the
 * tree's root skill, so one string finds the dialog resource, the skills and the description.
 * Whether m_Marker is enabled decides who has the input: EnterTree disables it and activates the
 * tree, and ReturnToGroups enables it again. After something is learned, the marks, points and
 * description are refreshed from the skill manager, which holds the actual state.
 */
#include "Game/GUI/Menus/Skills/SkillsDialog.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Gui/Tween.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/Skills/SkillDescription.h"
#include "Game/GUI/Menus/Skills/SkillTree.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

V_DEFINE_CLASS(SkillsDialog, VDialog, GameModule);

// The description of a skill. SkillsDialog sets its texts.
class SkillsDescriptionDialog : public VDialog
{
  V_DECLARE_CLASS
};
V_DEFINE_CLASS(SkillsDescriptionDialog, VDialog, GameModule);

// The icon of a skill or a tree. All its parts have the same state.
class SkillButton : public VItemContainer
{
  V_DECLARE_CLASS

private:
  void OnStatusFlagsChanged(int oldFlags, int newFlags) override
  {
    VItemContainer::OnStatusFlagsChanged(oldFlags, newFlags);
    for (VDlgControlBase* item : Items())
    {
      // Only the flags that changed are passed on, so the other flags of an item stay as they are.
      // A change from binary 01 to 10 sets 10 and clears 01.
      item->SetStatus(newFlags & ~oldFlags, true);
      item->SetStatus(oldFlags & ~newFlags, false);
    }
  }
};
V_DEFINE_CLASS(SkillButton, VItemContainer, GameModule);

std::map<VString, VSmartPtr<VDialogResource>> SkillsDialog::s_Trees;

SkillManager* FindSkillManager()
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  return avatar ? &avatar->GetSkillManager() : nullptr;
}

void AdvanceSkillLesson(const char* infoTextId)
{
  SkillMenuMode* mode = FindSkillMenuMode();
  // An empty name means that no lesson is running. Text 4 is the last step: once it is shown,
  // going back to the list of trees must not return the lesson to an earlier one.
  const VString current = mode->GetInfoTextName();
  if (!current.IsEmpty() && current != "infotext_skillpoint_4")
    mode->SetInfoText(infoTextId);
}

// Life

bool SkillsDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  m_Marker = &Items().Require("selection");
  m_Groups.marker = m_Marker;
  m_Groups.highlightMode = MenuNavigator::kHighlight_Blink;
  m_Groups.hoverSelects = false;
  m_Groups.moveSound = "vael/sfx/menu/selectmenu_move";
  HighlightMenuControl(m_Groups, Items(), "SkillIcon");
  // Must come before ShowTree, because OpenTree only looks up finished resources and creates none.
  BuildTrees();
  // Stored before the first tick, so that OnMenuTick doesn't take the initial device for a change.
  m_UsesMouse = GetContext()->IsMouseActive();
  if (const VSmartPtr<VDlgControlBase> group = m_Groups.GetCurrentItem())
    ShowTree(group->GetIDName(), false);
  UpdateButtons();
  if (m_UsesMouse)
    m_Groups.Select(0, false);
  return true;
}

void SkillsDialog::BuildTrees()
{
  const SkillManager* skills = FindSkillManager();
  // The map is static and outlives the dialog, so the trees are only generated when the menu is
  // first opened with an avatar. Later changes to the skill records don't reach resources that
  // already exist.
  if (!skills || !s_Trees.empty())
    return;
  for (const VDlgControlBase* group : m_Groups.items)
    if (!group->GetIDName().IsEmpty())
      s_Trees[group->GetIDName()] = BuildSkillTreeResource(*skills, group->GetIDName());
}

void SkillsDialog::OnClosing()
{
  // The tree and the description are shown by the GUI context as dialogs of their own, so they
  // have to be closed here together with the page.
  for (VDialog* dialog : {static_cast<VDialog*>(m_Tree.Get()), m_Description.Get()})
    if (dialog && dialog->IsOpen())
      dialog->Close();
  m_Tree = nullptr;
  m_Description = nullptr;
  VDialog::OnClosing();
}

void SkillsDialog::FadeOut()
{
  VDialog::FadeOut();
  for (VDialog* dialog : {static_cast<VDialog*>(m_Tree.Get()), m_Description.Get()})
    if (dialog)
      dialog->FadeOut();
}

// The shown branch

void SkillsDialog::ShowTree(const VString& groupId, bool enter)
{
  if (VImageStates* images = m_Marker->GetImageStates())
    images->RestartAnimation();
  // Confirming the group whose tree is already shown goes straight to EnterTree and keeps the
  // dialog with its state.
  if (groupId != m_CurrentTreeId)
    OpenTree(groupId);
  if (enter)
    EnterTree();
}

void SkillsDialog::OpenTree(const VString& groupId)
{
  constexpr int kOrder = -2;
  if (m_Tree)
  {
    m_Tree->ResetFade();  // it would shine through the new one
    m_Tree->FadeOut();
  }
  m_Tree = nullptr;
  // Set even if there is no resource for the group. m_Tree is null then, and the description is
  // still shown.
  m_CurrentTreeId = groupId;
  if (const auto resource = s_Trees.find(groupId); resource != s_Trees.end())
    m_Tree = VCast<SkillsTreeDialog>(resource->second->CreateInstance(GetContext()).Get());
  if (m_Tree)
  {
    m_Tree->SetPosition(m_Tree->GetStartPosition());
    GetContext()->ShowDialog(m_Tree);
    m_Tree->SetOrder(kOrder);
    // The new order of the tree only counts after sorting, so this has to follow SetOrder.
    GetContext()->GetDialogs().SortByOrder();
    if (!IsFadedIn())
      m_Tree->ResetFade();  // the first branch appears together with the page, others at once
  }
  ShowDescription(groupId);
}

void SkillsDialog::EnterTree()
{
  AdvanceSkillLesson("infotext_skillpoint_3");
  PlayMenuSound("vael/sfx/menu/selectmenu_choosegroup");
  // Without a tree the marker stays enabled, so the player keeps control of the list.
  if (!m_Tree)
    return;
  // Takes the input from the list before the tree enables its own marker in Activate. Otherwise
  // both dialogs would react to the same triggers.
  m_Marker->SetEnabled(false);
  Flicker(m_Groups.GetCurrentItem());
  m_Tree->Activate(*this);
}

void SkillsDialog::ReturnToGroups()
{
  AdvanceSkillLesson("infotext_skillpoint_2");
  // Reverses EnterTree. The tree has already disabled its own marker when it calls this method.
  // Help text and description are set again because the tree replaced them with those of its
  // focused skill.
  m_Marker->SetEnabled(true);
  SetHelpText("ui_confirm");
  if (const VSmartPtr<VDlgControlBase> group = m_Groups.GetCurrentItem())
  {
    ShowDescription(group->GetIDName());
    Flicker(group);
  }
}

void SkillsDialog::Flicker(const VDlgControlBase* control)
{
  constexpr float kFlickerTime = 0.07f;  // seconds
  if (!control)
    return;
  VDlgControlBase& flash = Items().Require("flickering");
  // Removes what is left of an earlier flash, so that quick calls don't queue up. The new one
  // jumps to the control while it is transparent, then takes 0.07 seconds to appear and 0.07 to
  // vanish.
  flash.ClearTweens();
  flash.SetAlpha(0.0f);
  flash.Animate<PositionTween>(TweenMode::Queue, control->GetAbsPosition() - GetPosition(), 0.0f);
  flash.Animate<AlphaTween>(TweenMode::Queue, 1.0f, kFlickerTime);
  flash.Animate<AlphaTween>(TweenMode::Queue, 0.0f, kFlickerTime);
}

// Texts and marks

void SkillsDialog::SetHelpText(std::string_view textId)
{
  if (auto* help = Items().FindItem<VItemContainer>("help"))
    help->Items().Require("1").SetTextId(textId);
}

void SkillsDialog::UpdateButtons()
{
  const SkillManager* skills = FindSkillManager();
  if (!skills)
    return;
  for (const VSmartPtr<VDlgControlBase>& group : m_Groups.items)
  {
    const std::vector<VString> names = GetSkillsOfTree(*skills, group->GetIDName());
    // A tree is marked only when all of its skills are learned. With two of three learned, the
    // mark stays hidden.
    const bool isComplete = std::ranges::all_of(names, [&](const VString& name) { return skills->IsLearned(name); });
    SetItemVisible(*group, "selected", isComplete);
  }
  if (m_Description)
    m_Description->Items().Require("costs").SetEnabled(skills->CanLearnSkill(m_DescribedSkill));
  UpdatePointsText();
}

void SkillsDialog::UpdatePointsText()
{
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar)
    return;
  const TextTable& texts = GetGameGlobals()->GetTexts();
  Items().Require("POINTS").SetTextRaw(FormatString(
      "%s: \uE105%i  \uE103%s:\uE105 %i", texts.GetText("ui_skillmenu_skillpoints").AsChar(),
      avatar->m_Experience.UnusedSkillPoints, texts.GetText("ui_skillmenu_xp").AsChar(), avatar->m_Experience.XP));
}

void SkillsDialog::ShowDescription(const VString& skillId)
{
  const SkillManager* skills = FindSkillManager();
  if (!m_Description)
    m_Description = GetContext()->ShowDialog("GUI\\Dialogs\\SkillMenuDescription.xml");
  // Stored before the early return, because UpdateButtons, LearnAll and a change of the input
  // device refresh the description of this skill later.
  m_DescribedSkill = skillId;
  if (!m_Description || !skills)
    return;
  VMenuItemCollection& items = m_Description->Items();
  m_Description->SetVisible(true);
  items.Require("selection").SetVisible(false);
  items.Require("header").SetTextId(("ui_skills_" + skillId).View());
  items.Require("costs").SetEnabled(skills->CanLearnSkill(skillId));
  GetContext()->SetFocus(m_Description);
  if (const SkillManager::LearnableSkill* record = FindShownRecord(*skills, skillId))
    items.Require("description").SetText(DescribeSkill(*record, GetContext()->IsMouseActive()));
}

// Input

void SkillsDialog::OnMenuTick(float /*seconds*/)
{
  const bool usesMouse = GetContext()->IsMouseActive();
  // std::exchange stores the new device and returns the previous one, so the text is rebuilt only
  // in the tick in which the device changes.
  if (usesMouse != std::exchange(m_UsesMouse, usesMouse))
    ShowDescription(m_DescribedSkill);  // texts depend on the input device
  const bool canLearnAll = CanLearnAll();
  ShowDeviceControls(canLearnAll);

  const bool hasGroupInput = m_Marker->IsEnabled();
  // The button closes the menu at any time, the trigger only while the player is in the list.
  // Within a tree, SkillsTreeDialog handles the trigger and returns to the list.
  if (TakeButtonClick(Items(), "back_button") || (hasGroupInput && IsTriggered(kTrigger_Back)))
  {
    PlayConfirmVibration();
    return FindSkillMenuMode()->Close();
  }
  if (canLearnAll && (usesMouse ? TakeButtonClick(Items(), "buy_all_button") : IsTriggered(kTrigger_PadY)))
    AskToLearnAll();
  // With a controller, the list rests while the player is in a tree. With the mouse, its groups
  // can still be chosen.
  if (!usesMouse && !hasGroupInput)
    return;
  const MenuChoice choice = NavigateMenu(m_Groups, true, !hasGroupInput, !usesMouse);
  if (!choice.name.IsEmpty())
    ShowTree(choice.name, choice.confirmed);
}

void SkillsDialog::ShowDeviceControls(bool canLearnAll)
{
  SetItemVisible(*this, "help_all", !m_UsesMouse && canLearnAll);
  SetItemVisible(*this, "buy_all_button", m_UsesMouse && canLearnAll);
  ShowDeviceHints();
}

bool SkillsDialog::CanLearnAll() const
{
  // The cost is also 0 if all skills of the tree are learned, so there is no offer then. It is all
  // or nothing: a cost of 5 needs at least 5 unused points.
  const int cost = m_Tree && m_Groups.GetCurrentItem() ? m_Tree->GetLearnAllCost() : 0;
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  return cost > 0 && avatar && avatar->m_Experience.UnusedSkillPoints >= cost;
}

void SkillsDialog::AskToLearnAll()
{
  // LearnAll runs as the callback of the message box and acts on the tree that is shown at that
  // time.
  PlayMenuSound(kMenuSound_Confirm);
  MessageBoxDialog::Show(GetContext(), "ui_skillmenu_learn_all_q", MessageBoxMode::YesNo, false,
                         BindWeakly(&SkillsDialog::LearnAll));
}

void SkillsDialog::LearnAll()
{
  if (m_Tree)
    m_Tree->LearnAll();
  // The tree only calls UpdateButtons if it has an owner, and it has none until the player first
  // enters it. "Learn all" is also possible from the list, so the update is needed here.
  UpdateButtons();
  ShowDescription(m_DescribedSkill);
}
