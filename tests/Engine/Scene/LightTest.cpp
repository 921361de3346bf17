/*
 * Checks what lights and light grids compute, without drawing: the list of living lights, the box
 * that a light reaches, the planes that project its picture, and the grid that lights an entity.
 * Most tests place one object, change its settings and compare the result with numbers worked out
 * by hand.
 */
#include "Engine/Scene/Light.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/ZoneResource.h"
#include "tests/Support/SceneFixture.h"

#include <algorithm>

using LightTest = SceneFixture;

TEST_F(LightTest, AreListedByAgeWhileTheyAreInTheScene)
{
  VisLightSource_cl* lamp = Add<VisLightSource_cl>();
  VisLightSource_cl* lantern = Add<VisLightSource_cl>();
  // This light is held by the smart pointer, so clearing the pointer is enough to take it off the
  // list; the lamp is disposed explicitly.
  VSmartPtr<VisLightSource_cl> flash = new VisLightSource_cl(VisLightType::Point, {1, 2, 3}, 100.0f);
  EXPECT_EQ(VisLightSource_cl::GetLights(), (std::vector<VisLightSource_cl*>{lamp, lantern, flash}));
  flash = nullptr;
  lamp->DisposeObject();
  EXPECT_EQ(VisLightSource_cl::GetLights(), (std::vector<VisLightSource_cl*>{lantern}));
}

TEST_F(LightTest, TheirBoxHoldsWhatTheyReach)
{
  VisLightSource_cl* light = Add<VisLightSource_cl>();
  light->SetPosition({1000, 0, 0});
  light->SetRadius(100);
  // A negative radius must leave the 100 in force, which the boxes below depend on.
  light->SetRadius(-5);
  light->SetOrientation({90, 0, 0});
  // Turned by 90 degrees, the light looks along +y. A cone of 53.13 degrees has a half angle with
  // tangent 0.5, so at depth 100 it reaches 50 to each side. At 120 degrees the cone would reach
  // 173, but the radius limits it to 100. At 200 degrees it also reaches behind the light, so the
  // box is that of a point light.
  const struct
  {
    VisLightType type;
    float angle;
    hkvVec3 low, high;
  } cases[] = {
      {VisLightType::Point, 90, {900, -100, -100}, {1100, 100, 100}},
      {VisLightType::Spot, 53.13f, {950, 0, -50}, {1050, 100, 50}},
      {VisLightType::Spot, 120, {900, 0, -100}, {1100, 100, 100}},
      {VisLightType::Spot, 200, {900, -100, -100}, {1100, 100, 100}},
  };
  for (const auto& test : cases)
  {
    light->SetType(test.type);
    light->SetProjectionAngle(test.angle);
    ExpectNear(light->GetBoundingBox().m_vMin, test.low);
    ExpectNear(light->GetBoundingBox().m_vMax, test.high);
  }
  light->SetType(VisLightType::Directional);
  EXPECT_TRUE(light->GetBoundingBox().Contains({-1e6f, 1e6f, 0}));
}

TEST_F(LightTest, CastTheirPictureAlongTheCone)
{
  VisLightSource_cl* projector = Add<VisLightSource_cl>();
  projector->SetPosition({0, 0, 100});
  projector->SetProjectionAngle(90);
  // The third plane gives the depth along the view; dividing the other two by it gives picture
  // coordinates, with 0.5 in the middle.
  const auto project = [&](const hkvVec3& point) {
    const std::array<hkvVec4, 3> planes = projector->GetProjectionPlanes();
    const float depth = planes[2].Dot({point, 1});
    return hkvVec3(planes[0].Dot({point, 1}) / depth, planes[1].Dot({point, 1}) / depth, depth);
  };
  ExpectNear(project({50, 0, 100}), {0.5f, 0.5f, 50});
  // With 90 degrees the picture is as wide to each side as the point is deep, so an offset of 50
  // at depth 50 lies on the corner.
  ExpectNear(project({50, 50, 150}), {0, 0, 50});  // left and up
  ExpectNear(project({200, -200, -100}), {1, 1, 200});
}

namespace
{
class EmptyScene : public IVisSceneManager_cl
{
public:
  EmptyScene() { Vision::SetSceneManager(this); }
  VisObject3D_cl* GetStreamingReferenceSafe() const override { return nullptr; }
};
}

TEST_F(LightTest, ComesFromEverywhereAsTheZoneElseTheSceneSays)
{
  VisBaseEntity_cl* guard = Add<VisBaseEntity_cl>();
  EXPECT_EQ(guard->GetRelevantLightGrid(), nullptr);
  EXPECT_EQ(guard->GetLightGridColors()[3], hkvVec3());

  EmptyScene scene;
  scene.m_Environment.lightGrid = VLightGrid_cl({0, 0, 51});
  const VSmartPtr<VisZoneResource_cl> cellar = new VisZoneResource_cl;
  guard->SetParentZone(cellar);
  // The zone has no grid of its own yet, so the scene's is used: 51 / 255 = 0.2.
  ExpectNear(guard->GetLightGridColors()[0], {0, 0, 0.2f});
  cellar->m_LightGrid = VLightGrid_cl({255, 0, 0});
  ExpectNear(guard->GetLightGridColors()[5], {1, 0, 0});
  guard->SetParentZone(nullptr);
  ExpectNear(guard->GetLightGridColors()[0], {0, 0, 0.2f});
}
