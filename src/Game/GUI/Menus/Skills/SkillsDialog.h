#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

#include <map>

class SkillManager;
class SkillsTreeDialog;
class VDialogResource;

// The skill menu: the branches of what can be learned, the skills of the focused one, and a description. The input is
// either with the branches or inside the shown tree.
class SkillsDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnClosing() override;
  void FadeOut() override;

  void ReturnToGroups();
  void SetHelpText(std::string_view textId);  // what confirming does
  void ShowDescription(const VString& skillId);
  void UpdateButtons();
  void Flicker(const VDlgControlBase* control);  // a short flash on it; null is fine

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
  VSmartPtr<VDlgControlBase> m_Marker;  // enabled while the input is with the branches
  bool m_UsesMouse = false;

  static std::map<VString, VSmartPtr<VDialogResource>> s_Trees;  // by branch; made once
};

// The skills of one branch. Its dialog text is generated from the records of the skills.
class SkillsTreeDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

  void Activate(SkillsDialog& owner);  // takes the input
  bool IsMouseOnIcon() const { return FindIconUnderMouse() >= 0; }
  int GetLearnAllCost() const;  // in skill points
  void LearnAll();

private:
  void OnMenuTick(float seconds) override;
  int FindIconUnderMouse() const;  // its index; -1 for none, and while the mouse is not in use
  void OnIconFocused(const VString& skillId, bool isActivated);
  void Buy(VString skillId);
  void UpdateIcons();

  MenuNavigator m_Icons;
  VWindowWeakPtr<SkillsDialog> m_Owner;  // null until the input has been here
  VSmartPtr<VDlgControlBase> m_Marker;   // enabled while the input is here
};

SkillManager* FindSkillManager();                 // the avatar's; null without one
void AdvanceSkillLesson(const char* infoTextId);  // of the tutorial's help line, unless there is none or it is complete
