/*
 * Checks components and data attached to lights and entities, without reading any pixels. Lights
 * are built with the values of a case and then asked for their fade, their linked flare or volume,
 * or the box that stands for them in visibility tests. VaelLightData keeps what it has worked out,
 * so tests that change a light afterwards have to call its update methods before they look again.
 * The last test follows a selection through the static SelectedEntity.
 */
#include "Engine/Render/Visibility/Visibility.h"
#include "Engine/Scene/Light.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Effects/Components/VaelerLensFlare.h"
#include "Game/Effects/Components/VolumetricSpotComponent.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "tests/Support/GameTest.h"

#include <gmock/gmock.h>

using ObjectComponentsTest = GameTest;

TEST_F(ObjectComponentsTest, LightsFadeWithTheDistanceOfTheCamera)
{
  struct Case
  {
    const char* story;
    float distance, start, end, radius, brightness, fade;
  };
  // Between start and end the fade falls evenly: at 250 it is (300 - 250) / (300 - 100) = 0.25. An
  // end of 0 means no limit. A start beyond the end leaves no range to fade over, so the light is
  // cut off at the end. A tiny radius or a multiplier of 0 gives 0 at any distance.
  constexpr Case kCases[] = {
      {"near", 50, 100, 300, 500, 1, 1},
      {"on the way", 250, 100, 300, 500, 1, 0.25f},
      {"at the end", 300, 100, 300, 500, 1, 0},
      {"no end", 9000, 100, 0, 500, 1, 1},
      {"start beyond the end, before it", 299, 400, 300, 500, 1, 1},
      {"start beyond the end, behind it", 350, 400, 300, 500, 1, 0},
      {"no reach", 50, 100, 300, 0.0001f, 1, 0},
      {"dark", 50, 100, 300, 500, 0, 0},
  };
  for (const Case& test : kCases)
  {
    // The light stands at (distance, 0, 0), so the table holds only for a camera at the origin.
    auto* light = Add<VisLightSource_cl>(VisLightType::Point, hkvVec3(test.distance, 0, 0), test.radius);
    light->m_FadeOutStart = test.start;
    light->m_FadeOutEnd = test.end;
    light->SetMultiplier(test.brightness);
    // The data is made last because it keeps the fade it finds at that moment.
    EXPECT_FLOAT_EQ(VaelLightData::GetOrCreate(*light).GetLightFade(), test.fade) << test.story;
  }
}

TEST_F(ObjectComponentsTest, FadesHoldForAFrameUnlessTheyAreUpdated)
{
  auto* light = Add<VisLightSource_cl>(VisLightType::Point, hkvVec3(), 500.0f);
  VaelLightData& data = VaelLightData::GetOrCreate(*light);
  EXPECT_EQ(data.GetLightFade(), 1.0f);
  light->SetMultiplier(0.0f);
  // Still the old value: a changed multiplier counts only after UpdateDistanceFade.
  EXPECT_EQ(data.GetLightFade(), 1.0f);
  data.UpdateDistanceFade();
  EXPECT_EQ(data.GetLightFade(), 0.0f);
}

TEST_F(ObjectComponentsTest, LightDataFindsThePartsOfItsLight)
{
  auto* light = Add<VisLightSource_cl>(VisLightType::Spot, hkvVec3(), 500.0f);
  auto* flare = new VaelerLensFlare;
  light->AddComponent(flare);
  VaelLightData& data = VaelLightData::GetOrCreate(*light);
  // A second call must find the data of the light and not make another.
  EXPECT_EQ(&data, &VaelLightData::GetOrCreate(*light));
  EXPECT_EQ(data.GetLensFlare(), flare);

  auto* volume = new VolumetricSpotComponent;
  light->AddComponent(volume);
  light->RemoveComponent(flare);
  // One update has to take up the new volume and drop the removed flare, to which the data would
  // otherwise still point.
  data.UpdateLinkedComponents();
  EXPECT_EQ(data.GetVolumetricSpot(), volume);
  EXPECT_EQ(data.GetLensFlare(), nullptr);
}

TEST_F(ObjectComponentsTest, OnlyRandomFlaresChooseTheirOwnAngle)
{
  auto* flare = new VaelerLensFlare;
  Add<VisLightSource_cl>()->AddComponent(flare);
  // Given in degrees and read in radians: 720 degrees are 4 pi, or 12.566. Whole turns are kept. A
  // random angle ignores this value and stays below one turn, 6.283.
  flare->SetVariable("Rotation", "720");
  for (const char* mode : {"Fixed", "Distance"})
  {
    flare->SetVariable("RotationMode", mode);
    EXPECT_NEAR(flare->GetRotation(), 12.566f, 0.001f) << mode;
  }
  flare->SetVariable("RotationMode", "RandomFixed");
  EXPECT_LT(flare->GetRotation(), 6.284f);
}

TEST_F(ObjectComponentsTest, TheVolumeOfASpotHasABoxAroundItsCone)
{
  // The default light is no spot, so the component is refused and the reason is logged.
  EXPECT_FALSE(Add<VisLightSource_cl>()->AddComponent(new VolumetricSpotComponent));
  EXPECT_THAT(m_Errors.GetTexts().back().AsChar(),
              testing::HasSubstr("Component can only be attached to spotlight sources"));

  auto* light = Add<VisLightSource_cl>(VisLightType::Spot, hkvVec3(100, 0, 0), 200.0f);
  auto* volume = new VolumetricSpotComponent;
  light->AddComponent(volume);
  EXPECT_TRUE(volume->SetVariable("m_IntensityDensityFactor", "0.5"));
  ASSERT_EQ(VisVisibilityObjectAABox_cl::GetBoxes().size(), 1u);
  const VisVisibilityObjectAABox_cl& box = *VisVisibilityObjectAABox_cl::GetBoxes().front();
  EXPECT_EQ(box.m_UserData, volume);
  EXPECT_EQ(box.m_TypeBits, 0x80000u);
  // The spot stands at x = 100 and reaches 200 along x, which gives 100 to 300. To the sides the
  // box extends by the same 200.
  EXPECT_LT(box.GetBoundingBox().m_vMin.GetDistanceTo({100, -200, -200}), 0.1f);
  EXPECT_LT(box.GetBoundingBox().m_vMax.GetDistanceTo({300, 200, 200}), 0.1f);

  light->RemoveComponent(volume);
  // The box goes together with its component, without waiting for a frame.
  EXPECT_TRUE(VisVisibilityObjectAABox_cl::GetBoxes().empty());
}

TEST_F(ObjectComponentsTest, ASelectionFadesInAndEndsWithItsEntity)
{
  auto* entity = Spawn<VaelBaseEntity>();
  auto* selection = new SelectionComponent;
  entity->AddComponent(selection);
  EXPECT_EQ(SelectionComponent::SelectedEntity, entity);
  EXPECT_TRUE(selection->GetColor().IsZero());
  RunSeconds(0.125f);
  // Half of the final 0.65 after 0.125 s, so an even fade is complete after 0.25 s.
  EXPECT_FLOAT_EQ(selection->GetColor().z, 0.325f);
  RunSeconds(1.0f);
  EXPECT_FLOAT_EQ(selection->GetColor().z, 0.65f);

  entity->Remove();
  RunFrames();
  // The static pointer has to be cleared, or it would outlive the entity it names.
  EXPECT_EQ(SelectionComponent::SelectedEntity, nullptr);
}
