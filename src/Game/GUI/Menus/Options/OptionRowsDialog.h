#pragma once

#include "Engine/Base/Math/Color.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/Options/OptionsDialogBase.h"

#include <optional>

class ProgressTickBar;

inline constexpr VColorRef kRowColor_Focused{255, 255, 255};
inline constexpr VColorRef kRowColor_Dim{185, 91, 113};

// Base of the options pages and graphics dialogs. Handles the focus, the input and the animations of their rows.
// Derived classes define what each row means.
//
// A row R is a control with the template "OptionLabel". It may have these additional controls: "R_dash", the text
// "R_value", the help line "R_help", or a container "R_slider" with the tick bar "R_value", the arrows "R_left" and
// "R_right", and the text "R_number".
class OptionRowsDialog : public OptionsDialogBase
{
protected:
  void SetUpRows(const VString& focusName);  // call this at the end of Build
  void OnMenuTick(float seconds) override;

  // Changes a value by one step in a direction (-1 or 1), or, for sliders moved with the mouse, by a given amount.
  virtual void ChangeRow(const VString& row, int direction, std::optional<float> delta) = 0;
  virtual void OnRowConfirmed(const VString& /*row*/) {}

  // Controls of a row; null if the row doesn't have them
  std::vector<VString> GetRowNames();  // includes disabled rows
  VDlgControlBase* FindSliderPart(const VString& row, const char* suffix);
  ProgressTickBar* FindTickBar(const VString& row);
  VDlgControlBase& GetValueLabel(const VString& row) { return Items().Require(row + "_value"); }

  // Changing values
  // Plays the sound and the animation; false if the last step was too recent.
  bool BeginValueStep(const VString& row, int direction);
  void PlaySliderSound();                                      // at most once in 0.3 seconds
  static float MoveSlider(ProgressTickBar& bar, float value);  // returns the value, limited to the bar's range

  float m_FrameTime = 1.0f / 30.0f;  // seconds

private:
  bool HandleLeaving();
  void OnRowFocused(const VString& row, bool isConfirmed);
  void HighlightRow(const VString& row, bool isOn);
  int HandleValueInput(bool isConfirmed);  // returns the direction of the change
  int ClickSliderArrow(const VString& row);
  void AnimateValueStep(VDlgControlBase& value, int direction);
  void BindTickBars(const VMenuItemCollection& controls);
  void OnTickBarChanged(const ProgressTickBar& bar, float value);

  MenuNavigator m_Rows;
  VSmartPtr<VDlgControlBase> m_CurrentRow;
  VDlgControlBase* m_LeftArrow = nullptr;  // arrow of the current row's slider; null if it has none
  VDlgControlBase* m_RightArrow = nullptr;
  float m_CycleCooldown = 0.0f;  // seconds
  float m_SliderSoundCooldown = 0.0f;
};
