#pragma once

#include "Engine/Gui/Rectangle.h"
#include "Game/GUI/GameMode.h"

#include <array>

class Skill;
class VDialog;
class VGUIMainContext;

// The wheel of the avatar's eight skills, over the frozen world. The player points at one with a stick or the mouse,
// and takes it in hand or puts it on one of the pad's quick slots. An icon flies where the skill went.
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

  void Close();                          // the mode ends when the ring has shrunk away
  void SetInfoText(const char* textId);  // a help line for tutorials; leaving the ring clears it
  VString GetInfoTextName() const { return m_InfoTextName; }
  int GetCurrentSlot() const { return m_CurrentSlot; }  // 1 to 8, clockwise from the upper right; 0 or -1 for none

private:
  bool IsUsable() const;  // with its dialogs and an avatar
  void OpenDialogs();
  void ShowSkills();
  void ShowDeviceHints();

  // Input
  bool TakeSkillOnInput();  // true when the ring closes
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
  Skill* FindAvailableSkill() const;  // at the current slot; or null

  VSmartPtr<VGUIMainContext> m_Context;  // kept between visits
  VSmartPtr<VDialog> m_Ring;
  VSmartPtr<VDialog> m_Flyer;  // only while an icon flies
  VSmartPtr<VDialog> m_QuickSlots;
  VSmartPtr<VDialog> m_Help;
  VString m_InfoTextName;

  int m_CurrentSlot = -1;
  float m_PointerAngle = 0.0f;  // radians clockwise from the first slot
  VTransform2D m_SelectorTransform;
  std::array<hkvVec2, 8> m_SlotCentres;
  bool m_IsClosing = false;
  int m_AssignTarget = 0;  // the quick slot that the icon flies to; 0 for the skill in hand
  int m_FlyingSlot = -1;
};
