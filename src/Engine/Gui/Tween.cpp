/*
 * Moves window properties over time. Advance is called with the frame time: it resolves the
 * window, calls OnStart once and passes control to Run. The default Run turns the elapsed time
 * into the share of the way that remains and gives it to OnStep, from which value tweens compute
 * the next value for SetValue. Tweens without a fixed duration replace Run.
 */
#include "Engine/Gui/Tween.h"

#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/TextStates.h"

#include <algorithm>

bool Tween::Advance(float seconds)
{
  // The strong reference keeps the window alive through the step, even if the step removes it from
  // its owner.
  const VSmartPtr<VWindowBase> window = m_Window.Get();
  if (!window)
    return true;
  // Done at the first step and not in the constructor, so a queued tween starts from the value
  // that its predecessors left.
  if (!std::exchange(m_HasStarted, true))
    OnStart(*window);
  m_Elapsed += seconds;
  return Run(*window);
}

bool Tween::Run(VWindowBase& window)
{
  constexpr float kTolerance = 1.0e-5f;  // seconds; frame times rarely add up to the duration exactly
  // A duration of 0 ends here at once, which also keeps the division below from dividing by zero.
  const bool hasEnded = m_Elapsed >= m_Duration - kTolerance;
  const float time = hasEnded ? 1.0f : m_Elapsed / m_Duration;
  const float progress = m_Interpolation == TweenInterpolation::Ease ? time * time * (3.0f - 2.0f * time) : time;
  // The minimum keeps the remaining share from growing through rounding. A linear way from 10 to 0
  // with shares 1, 0.75 and 0.5 gives 7.5, then 7.5 * (0.5 / 0.75) = 5.
  const float remainingBefore = std::exchange(m_Remaining, std::min(1.0f - progress, m_Remaining));
  OnStep(window, m_Remaining, remainingBefore);
  return hasEnded;
}

// Text offset

hkvVec2 OffsetTween::GetValue(VWindowBase& window) const
{
  const VTextStates* texts = window.GetTextStates();
  return texts ? (*texts)[window.GetCurrentState()].offset : hkvVec2();
}

void OffsetTween::SetValue(VWindowBase& window, hkvVec2 offset) const
{
  if (VTextStates* texts = window.GetTextStates())
    texts->SetOffset(offset);
}

// Colours

static hkvVec4 ToChannels(VColorRef color)
{
  return hkvVec4(color.r, color.g, color.b, color.a);
}

static VColorRef FromChannels(hkvVec4 channels)
{
  // Adding 0.5 before the cut rounds to nearest for channels that are not negative: 99.6 becomes
  // 100.
  const auto round = [](float channel) { return static_cast<int>(channel + 0.5f); };
  return {round(channels.x), round(channels.y), round(channels.z), round(channels.w)};
}

ColorTween::ColorTween(VWindowBase& window, VColorRef target, float duration, TweenInterpolation interpolation)
    : ValueTween(window, ToChannels(target), duration, interpolation)
{}

hkvVec4 TextColorTween::GetValue(VWindowBase& window) const
{
  const VTextStates* texts = window.GetTextStates();
  return texts ? ToChannels((*texts)[window.GetCurrentState()].color) : hkvVec4();
}

void TextColorTween::SetValue(VWindowBase& window, hkvVec4 color) const
{
  if (VTextStates* texts = window.GetTextStates())
    texts->SetColor(FromChannels(color));
}

hkvVec4 BackgroundColorTween::GetValue(VWindowBase& window) const
{
  const VImageStates* images = window.GetImageStates();
  return images ? ToChannels((*images)[window.GetCurrentState()].color) : hkvVec4();
}

void BackgroundColorTween::SetValue(VWindowBase& window, hkvVec4 color) const
{
  if (VImageStates* images = window.GetImageStates())
    images->SetColor(FromChannels(color));
}

// Pulse and visibility

SizePulseTween::SizePulseTween(VWindowBase& window, float minScale, float maxScale, float speed)
    : Tween(window, 0.0f),
      m_MinScale(minScale),
      m_MaxScale(maxScale),
      m_Speed(speed)
{}

bool SizePulseTween::Run(VWindowBase& window)
{
  // Swings about the mean, where it also starts: limits of 0.9 and 1.1 give 1.0 + 0.1 * sin.
  const float scale = 0.5f * (m_MinScale + m_MaxScale + (m_MaxScale - m_MinScale) * std::sin(m_Speed * GetElapsed()));
  window.SetScale({scale, scale});
  return false;
}

void VisibleTween::OnStep(VWindowBase& window, float remaining, float /*remainingBefore*/)
{
  if (remaining <= 0.0f)
    window.SetVisible(m_Visible);
}
