#pragma once

#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/Window.h"

#include <functional>
#include <limits>

// A bar that is filled from the left.
class ProgressBar : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  VImageStates* GetImageStates() override { return &image; }
  void SetAlpha(float alpha) override;

  // Clamps the value and crops both images to their parts of the bar, so that neither is squeezed.
  void SetCroppedValue(float newValue);

  float min = 0.0f;
  float max = 1.0f;
  float value = 0.0f;
  VImageStates image;
  VImageStates backImage;

private:
  void BuildContent(TiXmlElement* element, const char* path) override;
};

// A slider drawn as a row of ticks, which the mouse can click and drag.
class ProgressTickBar : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnTick(float seconds) override;
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;

  void SetValue(float newValue);
  float GetIncrement() const;  // the file's, else the value of one tick

  float min = 0.0f;
  float max = 1.0f;
  float value = 0.0f;
  float increment = std::numeric_limits<float>::quiet_NaN();
  int ticks = 20;
  int currentTick = 0;  // the number of lit ticks
  float tickSpace = 4.0f;
  bool dragging = false;
  // Told the value under the mouse. The callback decides what to store; without one the bar ignores the mouse.
  std::function<void(ProgressTickBar& bar, float value)> onValueChanged;

private:
  void BuildContent(TiXmlElement* element, const char* path) override;

  VImageState m_Tick;
};
