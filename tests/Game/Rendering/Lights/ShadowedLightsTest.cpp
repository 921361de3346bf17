/*
 * Renders a lamp, a box and a wall to check that shadows take away the right amount of light, and
 * that a light is drawn exactly once whether its shadow is shown or not. The tests measure the
 * middle of the picture without a shadow first and then compare that value with frames in which
 * the shadow is fading, unavailable or blended.
 */
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Rendering/Lights/VaelLightsNonTiled.h"
#include "tests/Game/Rendering/Shadows/ShadowTest.h"

namespace
{
using enum VisLightType;

// A lamp on the left lights a wall. A box throws its shadow on the middle of the picture.
class ShadowedLightsTest : public ShadowTest
{
protected:
  static constexpr hkvVec3 kLamp = {200, 150, 0};  // the distance from the camera is 250

  // The box stands halfway between the lamp and the point {400, 0, 0} of the wall, so its shadow
  // falls on the middle of the picture.
  ShadowedLightsTest()
  {
    AddStatic(MakeWall(400));
    AddEntity({300, 75, 0}, 30);
  }

  hkvVec4 GetOpenLight() { return GetLight(kMiddleX - 70, kMiddleY); }
  float GetShadedLight() { return GetLight(kMiddleX, kMiddleY).x; }
};

TEST_F(ShadowedLightsTest, ALightKeepsItsBrightnessWhileItsShadowFadesIn)
{
  const float scale = GetShadowDistanceFadeFactor();
  for (const VisLightType type : {Spot, Point})
  {
    IVShadowMapComponent& shadow = AddShadow(kLamp, 1000, type, {{"EsmDepthScale", "350"}});
    auto& light = *static_cast<VisLightSource_cl*>(shadow.GetOwner());
    light.SetMultiplier(3.0f);
    const auto drawWithFade = [&](float fade) {
      // The component's distances get multiplied by the scale, so they are divided by it here. For
      // a fade of 0.5 the shadow ends at 299.99 and starts at 199.99, which gives a lamp at 250
      // about half its shadow. At 0 the end is 249.99, just short of the lamp, so no shadow map is
      // in use.
      shadow.m_FadeOutEnd = (249.99f + 100 * fade) / scale;
      shadow.m_FadeOutStart = shadow.m_FadeOutEnd - 100 / scale;
      DrawFrames();
    };
    drawWithFade(0.0f);
    ASSERT_FALSE(VaelLightData::GetOrCreate(light).GetActiveShadowMap());
    const hkvVec4 open = GetOpenLight();
    const float shaded = GetShadedLight();
    // The middle must be clearly lit without the shadow, or the comparisons below would prove
    // nothing.
    ASSERT_GT(shaded, 0.1f);
    for (const float fade : {0.01f, 0.5f, 1.0f})
    {
      drawWithFade(fade);
      EXPECT_NEAR(GetOpenLight().x, open.x, 0.01f * open.x) << fade;
      EXPECT_NEAR(GetOpenLight().w, open.w, 0.01f * open.x) << fade;
      EXPECT_NEAR(GetShadedLight(), shaded * (1 - fade), 0.01f * shaded) << fade;
    }
    light.Trigger();
  }
}

TEST_F(ShadowedLightsTest, ALightWhoseShadowCantBeShownIsDrawnOnceWithoutIt)
{
  IVShadowMapComponent& shadow = AddShadow(kLamp, 1000, Spot);
  ChangeSetting("Enabled", "false");
  DrawFrames();
  // The same brightness is expected in both cases below: darkness would mean that no pass took the
  // light, and double the value that two did.
  const float whole = GetShadedLight();
  ASSERT_GT(whole, 0.03f);

  ChangeSetting("Enabled", "true");
  shadow.SetVariable("ShadowMappingMode", "PCF4");
  DrawFrames();
  EXPECT_NEAR(GetShadedLight(), whole, 0.01f * whole) << "in a mode that no shader reads";

  shadow.SetVariable("ShadowMappingMode", "ESM");
  GetNode().RemoveComponent(GetNode().FindExactComponent<VaelLightsNonTiled>());
  DrawFrames();
  EXPECT_NEAR(GetShadedLight(), whole, 0.01f * whole) << "with the tiles alone";
}

// A shadow that fades from the real map to an empty one.
template <typename Component>
class BlendingShadow : public Component
{
public:
  VLightShadow GetShadow() const override
  {
    VLightShadow shadow = Component::GetShadow();
    // The empty map shares the matrices of the real one. Its single texel holds the farthest
    // depth, so nothing is in shadow there.
    shadow.target = {m_EmptyMap, shadow.current.matrices};
    shadow.blend = 0.25f;
    return shadow;
  }

private:
  static constexpr float kFarthest = 1.0f;
  VSmartPtr<VTextureObject> m_EmptyMap = VTextureObject::Create("Empty", 1, 1, VTextureFormat::Float1, &kFarthest);
};

TEST_F(ShadowedLightsTest, TwoMapsOfALightAreBlended)
{
  for (const VisLightType type : {Spot, Point})
  {
    VisLightSource_cl* light = AddLight(kLamp, 1000, type);
    DrawFrames();
    const float whole = GetShadedLight();
    if (type == Spot)
      light->AddComponent(new BlendingShadow<VShadowMapComponentSpotDir>);
    else
      light->AddComponent(new BlendingShadow<VShadowMapComponentPoint>);
    // The shadow joins a light that has already been drawn, so the light's data is brought up to
    // date before the next frames.
    VaelLightData::GetOrCreate(*light).UpdateLinkedComponents();
    DrawFrames();
    // The middle is dark in the real map and lit in the empty one: 0.75 * 0 + 0.25 * 1.
    EXPECT_NEAR(GetShadedLight(), 0.25f * whole, 0.01f * whole);
    light->Trigger();
  }
}
}
