#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

#include <map>

class SkillManager;
class SkillsTreeDialog;
class VDialogResource;

// The skill menu: a list of skill trees, the skills of the focused tree, and a description. The player navigates either
// in the list of trees or within the shown tree.
class SkillsDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnClosing() override;
  void FadeOut() override;

  void ReturnToGroups();
  void SetHelpText(std::string_view textId);  // text that explains what confirming does
  void ShowDescription(const VString& skillId);
  void UpdateButtons();
  void Flicker(const VDlgControlBase* control);  // flashes the control for a moment; ignores null

private:
  void OnMenuTick(float seconds) override;
  void BuildTrees();
  void ShowTree(const VString& groupId, bool enter);
  void OpenTree(const VString& groupId);
  void EnterTree();
  void UpdatePointsText();

  // Input
  bool CanLearnAll() const;
  void ShowDeviceControls(bool canLearnAll);
  void AskToLearnAll();
  void LearnAll();

  MenuNavigator m_Groups;
  VString m_CurrentTreeId;
  VString m_DescribedSkill;
  VSmartPtr<SkillsTreeDialog> m_Tree;
  VSmartPtr<VDialog> m_Description;
  VSmartPtr<VDlgControlBase> m_Marker;  // enabled while the player navigates in the list of trees
  bool m_UsesMouse = false;

  static std::map<VString, VSmartPtr<VDialogResource>> s_Trees;  // dialog resources by tree; each is created once
};

// The skills of one tree. The content of the dialog is generated from the records of the skills.
class SkillsTreeDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

  void Activate(SkillsDialog& owner);  // the player now navigates in this tree
  int GetLearnAllCost() const;  // in skill points
  void LearnAll();

private:
  void OnMenuTick(float seconds) override;
  void OnIconFocused(const VString& skillId, bool isActivated);
  void Buy(VString skillId);
  void UpdateIcons();

  MenuNavigator m_Icons;
  VWindowWeakPtr<SkillsDialog> m_Owner;  // null until Activate is called
  VSmartPtr<VDlgControlBase> m_Marker;   // enabled while the player navigates in this tree
};

SkillManager* FindSkillManager();  // the avatar's skill manager; null if there is no avatar
// Continues the help line of the tutorial, if there is one and it isn't complete.
void AdvanceSkillLesson(const char* infoTextId);
