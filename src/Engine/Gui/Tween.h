#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Window.h"

#include <functional>

enum class TweenInterpolation
{
  Linear = 0,
  Ease = 1  // slow at both ends
};

// An animation of one window over a time in seconds. It ends early when the window is deleted.
class Tween
{
public:
  virtual ~Tween() = default;

  bool Advance(float seconds);  // true when the tween has ended
  virtual bool IsInstant() const { return m_Duration <= 0.0f; }
  VWindowBase* GetWindow() const { return m_Window; }

protected:
  Tween(VWindowBase& window, float duration, TweenInterpolation interpolation = TweenInterpolation::Linear)
      : m_Window(&window),
        m_Duration(duration),
        m_Interpolation(interpolation)
  {}

  virtual void OnStart(VWindowBase& /*window*/) {}  // called before the first step
  // Gets the shares of the way that remain after and before this step. In the last step, 0 remains.
  virtual void OnStep(VWindowBase& /*window*/, float /*remaining*/, float /*remainingBefore*/) {}
  virtual bool Run(VWindowBase& window);  // replaced by tweens without a fixed duration; returns true at the end
  float GetElapsed() const { return m_Elapsed; }

private:
  VWindowWeakPtr<VWindowBase> m_Window;
  float m_Duration;
  TweenInterpolation m_Interpolation;
  float m_Elapsed = 0.0f;
  float m_Remaining = 1.0f;
  bool m_HasStarted = false;
};

// Moves a value of the window to a target, from the value at the start of the tween.
template <typename Value>
class ValueTween : public Tween
{
public:
  ValueTween(VWindowBase& window, Value target, float duration,
             TweenInterpolation interpolation = TweenInterpolation::Linear)
      : Tween(window, duration, interpolation),
        m_Target(target)
  {}

protected:
  virtual Value GetValue(VWindowBase& window) const = 0;
  virtual void SetValue(VWindowBase& window, Value value) const = 0;

private:
  void OnStart(VWindowBase& window) override { m_Value = GetValue(window); }
  void OnStep(VWindowBase& window, float remaining, float remainingBefore) override
  {
    m_Value = remaining > 0.0f ? m_Target + (m_Value - m_Target) * (remaining / remainingBefore) : m_Target;
    SetValue(window, m_Value);
  }

  Value m_Target;
  Value m_Value{};  // kept here, because the window may store it rounded
};

// Changes VWindowBase::SetAlpha, from 0 to 1.
class AlphaTween : public ValueTween<float>
{
public:
  using ValueTween::ValueTween;

private:
  float GetValue(VWindowBase& window) const override { return window.GetAlpha(); }
  void SetValue(VWindowBase& window, float alpha) const override { window.SetAlpha(alpha); }
};

class PositionTween : public ValueTween<hkvVec2>
{
public:
  using ValueTween::ValueTween;

private:
  hkvVec2 GetValue(VWindowBase& window) const override { return window.GetPosition(); }
  void SetValue(VWindowBase& window, hkvVec2 position) const override { window.SetPosition(position); }
};

// Changes the size and keeps the top left corner. Add a PositionTween to grow about the centre.
class SizeTween : public ValueTween<hkvVec2>
{
public:
  using ValueTween::ValueTween;

private:
  hkvVec2 GetValue(VWindowBase& window) const override { return window.GetSize(); }
  void SetValue(VWindowBase& window, hkvVec2 size) const override { window.SetSize(size); }
};

// Changes the text offset of all four states.
class OffsetTween : public ValueTween<hkvVec2>
{
public:
  using ValueTween::ValueTween;

private:
  hkvVec2 GetValue(VWindowBase& window) const override;
  void SetValue(VWindowBase& window, hkvVec2 offset) const override;
};

// Base of the two colour tweens. The channels run from 0 to 255.
class ColorTween : public ValueTween<hkvVec4>
{
public:
  ColorTween(VWindowBase& window, VColorRef target, float duration,
             TweenInterpolation interpolation = TweenInterpolation::Linear);
};

// Changes the drawn text colour of all four states.
class TextColorTween : public ColorTween
{
public:
  using ColorTween::ColorTween;

private:
  hkvVec4 GetValue(VWindowBase& window) const override;
  void SetValue(VWindowBase& window, hkvVec4 color) const override;
};

// Changes the image colour of all four states.
class BackgroundColorTween : public ColorTween
{
public:
  using ColorTween::ColorTween;

private:
  hkvVec4 GetValue(VWindowBase& window) const override;
  void SetValue(VWindowBase& window, hkvVec4 color) const override;
};

// Lets the window's scale swing between two values without end. The speed is in radians per second.
class SizePulseTween : public Tween
{
public:
  SizePulseTween(VWindowBase& window, float minScale, float maxScale, float speed);
  bool IsInstant() const override { return false; }

private:
  bool Run(VWindowBase& window) override;

  float m_MinScale;
  float m_MaxScale;
  float m_Speed;
};

// Shows or hides the window after a delay.
class VisibleTween : public Tween
{
public:
  VisibleTween(VWindowBase& window, bool visible, float delay) : Tween(window, delay), m_Visible(visible) {}

private:
  void OnStep(VWindowBase& window, float remaining, float remainingBefore) override;

  bool m_Visible;
};

class WaitTween : public Tween
{
public:
  WaitTween(VWindowBase& window, float duration) : Tween(window, duration) {}
};

// Waits until another window has no tweens left or is gone.
class WaitUntilFinishedTween : public Tween
{
public:
  WaitUntilFinishedTween(VWindowBase& window, VWindowBase& other) : Tween(window, 0.0f), m_Other(&other) {}
  bool IsInstant() const override { return false; }

private:
  bool Run(VWindowBase& /*window*/) override { return !m_Other || !m_Other->HasTweens(); }

  VWindowWeakPtr<VWindowBase> m_Other;
};

// Calls a function once a frame until it returns true.
class CallbackTween : public Tween
{
public:
  CallbackTween(VWindowBase& window, std::function<bool(VWindowBase&)> callback)
      : Tween(window, 0.0f),
        m_Callback(std::move(callback))
  {}
  bool IsInstant() const override { return false; }

private:
  bool Run(VWindowBase& window) override { return m_Callback(window); }

  std::function<bool(VWindowBase&)> m_Callback;
};
