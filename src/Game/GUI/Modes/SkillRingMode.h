#pragma once

#include "Engine/Gui/Rectangle.h"
#include "Game/GUI/GameMode.h"

#include <array>

class Skill;
class VDialog;
class VGUIMainContext;

// The ring with the avatar's eight skills. The world stands still behind it. The player points at a skill with a stick
// or the mouse, and selects it or assigns it to one of the pad's quick slots. An icon flies to the place of the
// assigned skill.
class SkillRingMode : public GameMode
{
  V_DECLARE_CLASS

public:
  SkillRingMode();
  ~SkillRingMode() override;

  // Game mode
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  void Close();  // the mode ends after a flying icon has arrived and the ring has disappeared
  void SetInfoText(const VString& textId);  // shows a help line for tutorials; it is cleared when the mode is left
  VString GetInfoTextName() const { return m_InfoTextName; }
  // 1 to 8, clockwise from the upper right; 0 or -1 if there is none.
  int GetCurrentSlot() const { return m_CurrentSlot; }

private:
  bool IsUsable() const;  // true if there is an avatar and all dialogs are open
  void OpenDialogs();
  void ShowSkills();
  void ShowDeviceHints();

  // Input
  bool TakeSkillOnInput();
  hkvVec2 ReadPointer() const;
  void PointAt(hkvVec2 direction);
  void AssignOnInput();

  void SelectSlot(int slot);
  void ResizeSlot(int slot, float size);
  void ShowCurrentSkill();
  void TurnSelector(float radians);
  void StartFlyer(int assignTarget);
  void FinishFlight();
  void RefreshQuickSlots();
  Skill* FindAvailableSkill() const;  // skill in the current slot; null if there is none

  VSmartPtr<VGUIMainContext> m_Context;  // kept when the mode is left
  VSmartPtr<VDialog> m_Ring;
  VSmartPtr<VDialog> m_Flyer;  // null unless an icon is flying
  VSmartPtr<VDialog> m_QuickSlots;
  VSmartPtr<VDialog> m_Help;
  VString m_InfoTextName;

  int m_CurrentSlot = -1;
  float m_PointerAngle = 0.0f;  // radians, clockwise from the first slot
  VTransform2D m_SelectorTransform;
  std::array<hkvVec2, 8> m_SlotCentres;
  bool m_IsClosing = false;
  int m_AssignTarget = 0;  // quick slot to which the icon flies; 0 for the place of the selected skill
  int m_FlyingSlot = -1;
};
