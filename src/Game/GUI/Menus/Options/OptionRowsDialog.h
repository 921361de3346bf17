#pragma once

#include "Engine/Base/Math/Color.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/Options/OptionsDialogBase.h"

#include <optional>

class ProgressTickBar;

inline constexpr VColorRef kRowColor_Focused{255, 255, 255};
inline constexpr VColorRef kRowColor_Dim{185, 91, 113};

// The rows of the options pages and the graphics dialogs: their focus, their input and their animations. Derived
// classes say what each row stands for.
//
// A row R is a control of the template "OptionLabel" with optional siblings: "R_dash", the text "R_value", the help
// line "R_help", or a container "R_slider" with the tick bar "R_value", the arrows "R_left" and "R_right" and the text
// "R_number".
class OptionRowsDialog : public OptionsDialogBase
{
protected:
  void SetUpRows(const VString& focusName);  // the last step of Build
  void OnMenuTick(float seconds) override;

  // A step in a direction (-1 or 1), or for sliders moved by the mouse a change by a given amount.
  virtual void ChangeRow(const VString& row, int direction, std::optional<float> delta) = 0;
  virtual void OnRowHighlighted(const VString& /*row*/) {}
  virtual void OnRowConfirmed(const VString& /*row*/) {}

  // Controls; null when the row lacks them
  std::vector<VString> GetRowNames();  // also those of disabled rows
  VDlgControlBase* FindSliderPart(const VString& row, const char* suffix);
  ProgressTickBar* FindTickBar(const VString& row);
  VDlgControlBase& GetValueLabel(const VString& row) { return Items().Require(row + "_value"); }

  // Changing values
  bool BeginValueStep(const VString& row, int direction);  // sound and animation; false while the last step cools down
  void PlaySliderSound();                                  // at most every 0.3 seconds
  static float MoveSlider(ProgressTickBar& bar, float value);  // returns the value, clamped to the bar's range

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
  bool m_OpensPage = false;                // the current row, which has no value
  VDlgControlBase* m_LeftArrow = nullptr;  // of the current row's slider, if it has one
  VDlgControlBase* m_RightArrow = nullptr;
  float m_CycleCooldown = 0.0f;  // seconds
  float m_SliderSoundCooldown = 0.0f;
};
