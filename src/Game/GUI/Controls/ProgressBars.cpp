/*
 * Implements a plain bar and a slider made of ticks. The plain bar paints two images that meet at
 * the current fraction, while the slider lights its first currentTick ticks. Both read their range
 * through ReadBarRange, which leaves max above min, so that the divisions by max - min work. Mouse
 * input on the slider goes to onValueChanged only; the bar itself stores nothing until SetValue is
 * called.
 */
#include "Game/GUI/Controls/ProgressBars.h"

#include "Engine/Base/Files/Xml.h"
#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"

#include <algorithm>

V_DEFINE_CLASS(ProgressBar, VDlgControlBase, GameModule);
V_DEFINE_CLASS(ProgressTickBar, VDlgControlBase, GameModule);

// Replaces an empty or reversed range by one of length 1: 5 to 5 becomes 5 to 6, and 10 to 2
// becomes 10 to 11.
static void ReadBarRange(const VGuiAttributes& attributes, float& min, float& max)
{
  attributes.Read("min", min);
  attributes.Read("max", max);
  if (min >= max)
    max = min + 1.0f;
}

// Plain bar

void ProgressBar::BuildContent(TiXmlElement* element, const char* path)
{
  constexpr VColorRef kDefaultBackColor(61, 61, 61);
  TiXmlElement* back = XMLHelper::SubNode(element, "backImage");
  image.Build(XMLHelper::SubNode(element, "image"), path, false);
  backImage.Build(back, path, false);
  if (!backImage[kState_Normal].texture)
  {
    backImage.SetTexture(VGUIManager::GlobalManager().GetPlainWhiteTexture());
    backImage.SetColor(kDefaultBackColor);
    // Moves a special opacity into the colour, which then is white instead of grey: 0.5 gives an
    // alpha of 127.
    for (VImageState& state : backImage)
      if (const float alpha = std::exchange(state.opacity, 1.0f); alpha != 1.0f)
        state.color = {255, 255, 255, static_cast<int>(std::clamp(alpha, 0.0f, 1.0f) * 255.0f)};
  }
  ReadBarRange(VGuiAttributes(element), min, max);
  ResolveNegativeSize(image[kState_Normal].GetImageSize());
}

void ProgressBar::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  const VItemRenderInfo barInfo{info.alpha, IsEnabled() ? info.state : kState_Disabled};
  const float fraction = std::clamp((value - min) / (max - min), 0.0f, 1.0f);
  const VRectanglef box = GetBoundingBox();
  backImage.OnPaint(graphics, barInfo, box.GetPart({{fraction, 0.0f}, {1.0f, 1.0f}}));
  image.OnPaint(graphics, barInfo, box.GetPart({{0.0f, 0.0f}, {fraction, 1.0f}}));
}

void ProgressBar::SetAlpha(float alpha)
{
  VDlgControlBase::SetAlpha(alpha);
  // Must follow the base call, so that the back image gets the alpha that the main image has
  // afterwards.
  for (VImageState& state : backImage)
    state.color.a = image[kState_Normal].color.a;
}

void ProgressBar::SetCroppedValue(float newValue)
{
  // NaN fails the comparison and becomes min; std::clamp would let it through.
  value = newValue > min ? std::min(newValue, max) : min;
  const float fraction = (value - min) / (max - min);
  SetImageStatesTextureRect(image, {{0.0f, 0.0f}, {fraction, 1.0f}});
  SetImageStatesTextureRect(backImage, {{fraction, 0.0f}, {1.0f, 1.0f}});
}

// Tick bar

void ProgressTickBar::BuildContent(TiXmlElement* element, const char* /*path*/)
{
  constexpr int kDefaultTicks = 20;
  m_Tick.SetTexture(VGUIManager::GlobalManager().LoadTexture("progress_settings_tick.zct", "\\Textures\\GUI"));
  const VGuiAttributes attributes(element);
  attributes.Read("ticks", ticks);
  // At least one tick is needed, because the painting and GetIncrement divide by the count.
  if (ticks < 1)
    ticks = kDefaultTicks;
  attributes.Read("currentTick", currentTick);
  attributes.Read("tickSpace", tickSpace);
  attributes.Read("increment", increment);
  ReadBarRange(attributes, min, max);
  value = min;
  const hkvVec2 tickSize = m_Tick.GetImageSize();
  // Each tick brings one gap: 20 ticks of width 10 with a space of 4 take 280 units.
  ResolveNegativeSize({(tickSize.x + tickSpace) * static_cast<float>(ticks), tickSize.y});
}

void ProgressTickBar::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  constexpr int kUnlitAlpha = 64;
  const float step = GetSize().x / static_cast<float>(ticks);
  // All ticks are the same number of whole pixels wide. If each edge were rounded separately, some ticks would look
  // thicker.
  const float pixelsPerUnit = graphics.GetTransform().scale.x;
  const float width = std::max(step - tickSpace, 1.0f);
  // Rounds in pixels and converts back: a width of 10 units at scale 1.25 is 12.5 pixels, rounded
  // to 13, which is 10.4 units.
  const hkvVec2 size(std::max(std::round(width * pixelsPerUnit), 1.0f) / pixelsPerUnit, GetSize().y);
  for (int i = 0; i < ticks; ++i)
  {
    const hkvVec2 position = GetAbsPosition() + hkvVec2(static_cast<float>(i) * step, 0.0f);
    const VColorRef color(255, 255, 255, i < currentTick ? 255 : kUnlitAlpha);
    graphics.DrawQuad(m_Tick.texture, VRectanglef::FromSize(position, size), m_Tick.baseRange,
                      ScaleAlpha(color, info.alpha * GetAlpha()));
  }
}

void ProgressTickBar::SetValue(float newValue)
{
  value = newValue;
  // The factor is ticks + 1 because 20 ticks can show 21 counts, 0 to 20, and each gets an equal
  // share of the range. In a range of 0 to 1, 0.5 gives 10.5 and lights 10 ticks; 1 gives 21,
  // which is limited to 20.
  const float tick = (value - min) / (max - min) * static_cast<float>(ticks + 1);
  currentTick = tick > 0.0f ? static_cast<int>(std::min(tick, static_cast<float>(ticks))) : 0;
}

float ProgressTickBar::GetIncrement() const
{
  // NaN marks a missing step size. A range of 0 to 1 with 20 ticks then gives 0.05.
  return std::isnan(increment) ? (max - min) / static_cast<float>(ticks) : increment;
}

void ProgressTickBar::OnTick(float seconds)
{
  VDlgControlBase::OnTick(seconds);
  // Comes before the early return, so that a release outside the bar also ends the drag. A drag
  // starts only with a press inside, so a button held from elsewhere changes nothing.
  if (!IsTriggered(kTrigger_MouseLeftHeld))
    dragging = false;
  if (!onValueChanged || !IsMouseActive(*this) || !IsMouseInside(*this) || GetSize().x <= 0.0f)
    return;
  if (IsTriggered(kTrigger_MouseLeft))
    dragging = true;
  const bool isClicked = IsMouseClicked() && IsTriggered(kTrigger_Confirm);
  const bool isHeld = GetInputMap()->GetTriggerWithRepeat(kTrigger_MouseLeftHeld, 0.01f, 0.1f) != 0.0f;
  if (!isClicked && !(isHeld && dragging))
    return;
  // The checks above keep the width positive and the mouse inside. With the bar at 100, a width of
  // 200 and the mouse at 150, the fraction is 0.25.
  const float fraction = (GetContext()->GetMousePosition().x - GetAbsPosition().x) / GetSize().x;
  onValueChanged(*this, min + (max - min) * fraction);
}
