/*
 * Supplies the defaults for a mono picture and derives the GUI's canvas and its place on the
 * screen from the aspect ratio. Initialize must come first, since it computes that ratio from the
 * resolution.
 */
#include "Game/Rendering/DisplayMode.h"

#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RendererNode.h"

#include <algorithm>
#include <utility>

bool DisplayMode::Initialize()
{
  constexpr float kVerticalFov = 70.0f;
  if (std::exchange(m_IsInitialized, true))
    return false;
  // Stored only here, whereas GetEyeResolution asks for the current size. After a change of
  // resolution, the ratio is renewed by DeInitialize and Initialize.
  m_AspectRatio = static_cast<float>(GetXResAssert()) / static_cast<float>(GetYResAssert());
  m_HorizontalFov = m_AspectRatio * kVerticalFov;
  m_VerticalFov = kVerticalFov;
  return true;
}

bool DisplayMode::DeInitialize()
{
  return std::exchange(m_IsInitialized, false);
}

void DisplayMode::GetEyeResolution(int& width, int& height) const
{
  width = GetXResAssert();
  height = GetYResAssert();
}

VSmartPtr<IVRendererNode> DisplayMode::CreateOutputNode(VisRenderContext_cl& /*screen*/, VTextureObject* /*left*/,
                                                        VTextureObject* /*right*/)
{
  return nullptr;
}

void DisplayMode::SetFieldOfView(float horizontal, float vertical)
{
  m_HorizontalFov = horizontal;
  m_VerticalFov = vertical;
}

// The canvas has the aspect ratio of the picture, and at least 1920 x 1080 units.
hkvVec2 DisplayMode::GetGuiResolution(int /*layout*/) const
{
  constexpr hkvVec2 kSmallest(1920.0f, 1080.0f);
  // A 2560 x 1080 picture gives 2.37 * 0.5625 = 1.33, so the canvas is 2560 x 1080. A 4:3 picture
  // gives 0.75 and a canvas of 1920 x 1440.
  const bool isWider = m_AspectRatio * (kSmallest.y / kSmallest.x) > 1.0f;
  return isWider ? hkvVec2(kSmallest.y * m_AspectRatio, kSmallest.y)
                 : hkvVec2(kSmallest.x, kSmallest.x / m_AspectRatio);
}

// Returns the largest rectangle with the canvas's aspect ratio in the middle of an eye's picture.
DisplayMode::GuiViewport DisplayMode::GetGuiViewport(int layout) const
{
  const hkvVec2 canvas = GetGuiResolution(layout);
  const float shape = canvas.x / canvas.y;
  // The base canvas has the picture's shape, so both parts are 1. If a subclass returns a 4:3
  // canvas for a 16:9 picture, the width is 75% and x is 0.125.
  const float partOfWidth = std::min(shape / m_AspectRatio, 1.0f);
  const float partOfHeight = std::min(m_AspectRatio / shape, 1.0f);
  int width = 0;
  int height = 0;
  GetEyeResolution(width, height);
  return {static_cast<float>(width) * partOfWidth, static_cast<float>(height) * partOfHeight,
          (1.0f - partOfWidth) * 0.5f, (1.0f - partOfHeight) * 0.5f};
}
