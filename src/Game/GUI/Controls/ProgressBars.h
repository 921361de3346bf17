#pragma once

#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/Window.h"

#include <functional>
#include <limits>

// A bar that is filled from left to right.
class ProgressBar : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  VImageStates* GetImageStates() override { return &image; }
  void SetAlpha(float alpha) override;

  // Sets the value, limited to the valid range. Both images are cropped, so that they are not distorted.
  void SetCroppedValue(float newValue);

  float min = 0.0f;
  float max = 1.0f;
  float value = 0.0f;
  VImageStates image;
  VImageStates backImage;

private:
  void BuildContent(TiXmlElement* element, const char* path) override;
};

// A slider that is drawn as a row of ticks. The mouse can click and drag it.
class ProgressTickBar : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnTick(float seconds) override;
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;

  void SetValue(float newValue);
  float GetIncrement() const;  // step size from the file, or the value of one tick

  float min = 0.0f;
  float max = 1.0f;
  float value = 0.0f;
  float increment = std::numeric_limits<float>::quiet_NaN();
  int ticks = 20;
  int currentTick = 0;  // number of lit ticks
  float tickSpace = 4.0f;
  bool dragging = false;
  // Called with the value under the mouse. The callback decides which value to store. Without a callback, the bar
  // ignores the mouse.
  std::function<void(ProgressTickBar& bar, float value)> onValueChanged;

private:
  void BuildContent(TiXmlElement* element, const char* path) override;

  VImageState m_Tick;
};
