#pragma once

#include "Game/GUI/Hud/HudPart.h"

#include <array>

// The subtitle of what somebody says, and the ring of answers from which the player chooses.
class HudConversation : public HudPart
{
public:
  static constexpr int kChoiceCount = 6;

  void Reset() override;
  void Update(float /*seconds*/) override {}

  // Subtitle
  int ShowSubtitle(const VString& text);  // returns the ID of the subtitle
  void CloseSubtitle(int id);             // no effect if another subtitle has replaced it
  void SetBehindMenu(bool isBehindMenu);  // hides the subtitle meanwhile, because it would shine through it

  // Player choice
  // If bit i of the mask is set, entry i can be selected. Returns the index of the entry for the current difficulty, or
  // -1.
  int ShowPlayerChoice(const std::array<VString, kChoiceCount>& textIds, int enableMask);
  std::vector<VRectanglef> GetPlayerChoiceTextBoxes() const;  // zero for entries that can't be selected
  void SetPlayerChoiceSelection(float radians, int index);    // angle clockwise from the top; index -1 selects nothing
  void ClosePlayerChoice();

private:
  DialogRef m_SubtitleDialog;
  int m_SubtitleId = 0;
  DialogRef m_ChoiceDialog;
  std::array<VWindowWeakPtr<VDlgControlBase>, kChoiceCount> m_ChoiceControls;
  VTransform2D m_SelectorTransform;
};
