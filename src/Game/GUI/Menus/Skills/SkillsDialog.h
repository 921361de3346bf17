#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

#include <functional>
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
  void RefuseSkill(const VString& skillId);  // says below the description why the player can't learn the skill
  void UpdateButtons();
  void Flicker(const VDlgControlBase* control);  // flashes the control for a moment; ignores null

private:
  void OnMenuTick(float seconds) override;
  void BuildTrees();
  void ShowTree(const VString& groupId, bool enter);
  void OpenTree(const VString& groupId);
  void EnterTree(bool isConfirmed);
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

  // The player now navigates in this tree. If he has confirmed it, he may want to learn its first gift.
  void Activate(SkillsDialog& owner, bool isConfirmed);
  bool IsMouseOnIcon() const { return FindIconUnderMouse() >= 0; }
  int GetLearnAllCost() const;  // in skill points
  void LearnAll();

private:
  void OnMenuTick(float seconds) override;
  void Leave();
  int FindIconUnderMouse() const;  // -1 if there is none, or if the mouse is not used
  void OnIconFocused(const VString& skillId, bool isActivated);
  void AskToBuy(const SkillManager& skills, const VString& skillId, std::function<void()> onYes,
                std::function<void()> onNo = {});
  void Buy(VString skillId);
  void BuyFirst(VString skillId);
  void UpdateIcons();

  MenuNavigator m_Icons;
  VWindowWeakPtr<SkillsDialog> m_Owner;  // null until Activate is called
  VSmartPtr<VDlgControlBase> m_Marker;   // enabled while the player navigates in this tree
  // The mouse reaches trees and gifts alike, so that one press of Escape then closes the menu, as its button does.
  bool m_WasEnteredByClick = false;
};

SkillManager* FindSkillManager();  // the avatar's skill manager; null if there is no avatar
// Continues the help line of the tutorial, if there is one and it isn't complete.
void AdvanceSkillLesson(const char* infoTextId);
