/*
 * Checks what ends up in the shadow maps and in the lit picture. ShadowMapTest reads single texels
 * of a spotlight's map and turns them back into distances, while ShadowPictureTest compares the
 * brightness of drawn pixels. Static maps are drawn once and then kept, so the tests set up
 * casters and surfaces before the first frame and mostly take a new light, or reinitialize the old
 * one, for each case. Dynamic maps need enough frames for the fade to their level before they can
 * be read.
 */
#include "Engine/Render/Shaders/Shader.h"
#include "Game/Rendering/Shadows/ShadowMapGenerator.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Game/Rendering/Shadows/ShadowTest.h"

using enum VisLightType;

// A spotlight at the camera lights a wall at a distance of 400.
class ShadowMapTest : public ShadowTest
{
protected:
  static constexpr float kRadius = 1000.0f;
  static constexpr float kWall = 400.0f;
  static constexpr hkvVec3 kMiddle{kWall, 0, 0};

  ShadowMapTest() { AddStatic(MakeWall(kWall)); }
  IVShadowMapComponent& AddSpot(const Variables& variables = {}) { return AddShadow({}, kRadius, Spot, variables); }

  // Returns the share of the light that reaches a point.
  static float GetReach(const IVShadowMapComponent& shadow, const hkvVec3& point)
  {
    // The matrix takes the point to map coordinates from 0 to 1 after the division by w, so 0.5 in
    // a map of 128 texels means texel 64. The texel holds the distance as a share of the light's
    // radius, hence the factor kRadius: 0.4 means 400. The point must lie within the light's view.
    const VLightShadow::Map map = shadow.GetShadow().current;
    const hkvVec4 place = map.matrices[0] * hkvVec4(point, 1.0f);
    const auto size = static_cast<float>(map.texture->GetWidth());
    return ReadTexel(*map.texture, int(place.x / place.w * size), int(place.y / place.w * size)).x * kRadius;
  }
  static bool IsHidden(const IVShadowMapComponent& shadow, const hkvVec3& point = kMiddle)
  {
    // The margin of 50 absorbs inaccuracies: the middle of the wall is 400 away and counts as
    // hidden below 350, which a cube with its front at 200 easily achieves.
    return GetReach(shadow, point) < point.GetDistanceTo(shadow.GetLight()->GetPosition()) - 50.0f;
  }
};

TEST_F(ShadowMapTest, HoldsTheDistanceOfTheNearestCaster)
{
  // The front of this cube is at x = 200, so the second point below is the center of that face.
  // Its expected value is the full distance of about 229, not the depth of 200.
  AddEntity({220, 100, 50}, 40);
  const IVShadowMapComponent& shadow = AddSpot();
  DrawFrames();
  for (const hkvVec3& point : {kMiddle, hkvVec3(200, 100, 50), hkvVec3(kWall, -200, 100), hkvVec3(kWall, 200, -100)})
    EXPECT_NEAR(GetReach(shadow, point), point.GetLength(), 3.0f);
}

TEST_F(ShadowMapTest, WhatCastsAndWhatDoesnt)
{
  using Entity = VisBaseEntity_cl;
  using Static = VisStaticMeshInstance_cl;
  const struct
  {
    const char* what;
    bool isEntityCasting;
    bool isStaticCasting;
    Variables variables = {};
    // By default a case changes nothing. The function runs once for each of the two surfaces, so a
    // change to the entity or the mesh has to bear being applied twice.
    std::function<void(Entity&, Static&, VisSurface_cl&)> change = [](auto&...) {};
  } cases[] = {
      {"plain", true, true},
      {"entities alone", true, false, {{"GeometryTypes", "4"}}},
      {"meshes alone", false, true, {{"GeometryTypes", "2"}}},
      {"terrain unasked",
       true,
       false,
       {},
       [](auto&, Static& mesh, auto&) { mesh.m_GeometryType = VStaticGeometryType::Terrain; }},
      {"terrain",
       false,
       true,
       {{"GeometryTypes", "1"}},
       [](auto&, Static& mesh, auto&) { mesh.m_GeometryType = VStaticGeometryType::Terrain; }},
      {"entity's flag", false, true, {}, [](Entity& entity, auto&...) { entity.SetCastShadows(false); }},
      {"mesh's flag", true, false, {}, [](auto&, Static& mesh, auto&) { mesh.m_CastsShadows = false; }},
      {"filtered",
       false,
       true,
       {{"FilterBitmask", "1"}},
       [](Entity& entity, auto&...) { entity.SetVisibleBitmask(2); }},
      {"surface's flag",
       true,
       false,
       {},
       [](auto&, auto&, VisSurface_cl& look) { look.m_Flags |= kSurface_NoDynamicShadow; }},
      {"additive", false, false, {}, [](auto&, auto&, VisSurface_cl& look) { look.m_State.transparency = 3; }},
      {"alpha test",
       true,
       true,
       {},
       [](auto&, auto&, VisSurface_cl& look) {
         look.m_State.transparency = 4;
         look.m_Textures[0].SetTexture(VTextureObject::CreateSolid("leaf", {255, 255, 255, 255}));
       }},
      {"holes",
       false,
       false,
       {},
       [](auto&, auto&, VisSurface_cl& look) {
         // The same state as in the case before, but with an alpha of 0 the test discards every
         // texel, so nothing is cast.
         look.m_State.transparency = 4;
         look.m_Textures[0].SetTexture(VTextureObject::CreateSolid("hole", {255, 255, 255, 0}));
       }},
      {"own pass",
       true,
       true,
       {},
       [](auto&, auto&, VisSurface_cl& look) {
         // Transparency 3 alone casts nothing, as the additive case shows. A technique of its own
         // in the shadow slot makes the surface cast all the same.
         const VTechniqueConfig config("ESM_DEPTH");
         look.m_State.transparency = 3;
         look.SetTechnique(VisSurface_cl::kTechnique_ShadowFill,
                           VisShaders_cl::CreateTechnique("FillOpaqueDepth", nullptr, &config));
       }},
  };
  for (const auto& test : cases)
  {
    // Seen from the light, the entity covers (400, 100, 0) and the mesh covers (400, -100, 0),
    // since both rays pass x = 200 at y = 50 and y = -50. Each point therefore tells about one
    // caster alone.
    Entity* entity = AddEntity({200, 50, 0}, 40);
    Static* mesh = AddStatic({{180, -70, -20}, {220, -30, 20}});
    for (VisSurface_cl* surface : {entity->GetSurface(0), mesh->GetSubmeshInstances()[0].GetSurface()})
      test.change(*entity, *mesh, *surface);
    const IVShadowMapComponent& shadow = AddSpot(test.variables);
    DrawFrames();
    EXPECT_EQ(IsHidden(shadow, {kWall, 100, 0}), test.isEntityCasting) << test.what;
    EXPECT_EQ(IsHidden(shadow, {kWall, -100, 0}), test.isStaticCasting) << test.what;
    // The next case must find only the wall, or casters and lights from this one would affect its
    // result.
    for (VisTypedEngineObject_cl* object : std::array<VisTypedEngineObject_cl*, 3>{entity, mesh, shadow.GetLight()})
      object->DisposeObject();
  }
}

TEST_F(ShadowMapTest, CharactersAndTheirGearCastOnlyIntoDynamicMaps)
{
  VisBaseEntity_cl* guard = AddEntity({220, 0, 0}, 40, {.name = "char_body", .isSkinned = true});
  ASSERT_TRUE(guard->GetSurface(0)->GetTechnique(VisSurface_cl::kTechnique_ShadowFill));
  // The gear isn't skinned itself, but being attached to the guard must keep it out of the static
  // map too.
  AddEntity({300, 0, 0}, 40)->AttachToParent(guard);
  const IVShadowMapComponent& fixed = AddSpot();
  const IVShadowMapComponent& shadow = AddSpot({{"IsStatic", "FALSE"}});
  // 20 frames are more than the quarter second of a fade, so the dynamic map is the current one by
  // the time it is read.
  DrawFrames(20);
  EXPECT_FALSE(IsHidden(fixed));
  EXPECT_NEAR(GetReach(shadow, kMiddle), 200.0f, 1.0f);
  EXPECT_EQ(shadow.GetLevelSet()->GetCurrentLevel(), VShadowMapLevelSet::kLevel_Dynamic);
}

// Inside a box, the light hits the back faces of its sides.
TEST_F(ShadowMapTest, OnlyDoubleSidedSurfacesCastFromBehind)
{
  VisSurface_cl* surface = AddEntity({}, 100)->GetSurface(0);
  for (const bool isDoubleSided : {false, true})
  {
    surface->m_State.isDoubleSided = isDoubleSided;
    // The earlier light keeps the map it has drawn, so the changed surface needs a new light to
    // show its effect.
    const IVShadowMapComponent& shadow = AddSpot();
    DrawFrames();
    EXPECT_EQ(IsHidden(shadow), isDoubleSided);
  }
}

TEST_F(ShadowMapTest, StaticMapsAreDrawnOnceAndAfterTheirLightHasMoved)
{
  const IVShadowMapComponent& shadow = AddSpot();
  DrawFrames();
  AddEntity({200, 0, 0}, 40);
  DrawFrames(2);
  EXPECT_FALSE(IsHidden(shadow));
  EXPECT_EQ(CountShadowViews(), 0);

  // Moving the light isn't enough while it isn't marked as movable. Once the flag is set, the move
  // made before still counts and the map is drawn again, this time with the cube; after that it
  // rests again.
  shadow.GetLight()->SetPosition({1, 0, 0});
  DrawFrames(2);
  EXPECT_FALSE(IsHidden(shadow));
  shadow.GetLight()->m_IsMovable = true;
  DrawFrames();
  EXPECT_TRUE(IsHidden(shadow));
  DrawFrames();
  EXPECT_EQ(CountShadowViews(), 0);
}

TEST_F(ShadowMapTest, StaticMapsAreDrawnAgainWhenAZoneComesIntoTheirLight)
{
  const IVShadowMapComponent& shadow = AddSpot();
  DrawFrames(2);
  AddEntity({200, 0, 0}, 40);
  for (const bool isInLight : {false, true})
  {
    auto* zone = new ZoneResource;
    // The first box ends at x = -100, behind the spotlight but well within its radius of 1000. It
    // must not trigger a redraw, so the light's cone matters and not just its range. The second
    // box reaches into the cone.
    zone->m_BoundingBox = {{-500, -500, -500}, {isInLight ? 500.0f : -100.0f, 500, 500}};
    zone->m_Progress = VZoneProgress::Loaded;
    ZoneSceneManager::Get()->AddZone(zone);
    DrawFrames();
    EXPECT_EQ(IsHidden(shadow), isInLight);
  }
}

TEST_F(ShadowMapTest, DynamicMapsFollowWhatCanShadeTheView)
{
  VisBaseEntity_cl* before = AddEntity({200, 0, 0}, 40);
  AddEntity({-200, 0, 0}, 40);  // the shadow falls away from the view
  const IVShadowMapComponent& spot = AddSpot({{"IsStatic", "FALSE"}});
  const IVShadowMapComponent& point = AddShadow({100, 0, 0}, kRadius, Point, {{"IsStatic", "FALSE"}});
  DrawFrames(20);
  EXPECT_TRUE(IsHidden(spot));
  // The cube at x = -200 is only 300 away from the point light and well within its radius, yet it
  // is left out.
  EXPECT_EQ(point.GetLevelSet()->GetCurrentMap().GetGenerator()->GetCasters(), std::vector{before});
  // At y = 100 the cube spans 80 to 120 and frees the ray to the middle. A single frame must be
  // enough to show that in a dynamic map.
  before->SetPosition({200, 100, 0});
  DrawFrames();
  EXPECT_FALSE(IsHidden(spot));
}

TEST_F(ShadowMapTest, EveryBlurEndsInTheMap)
{
  AddStatic({{200, 0, 0}, {201, 200, 200}});  // hides the upper left quarter
  const struct
  {
    const char* count;
    const char* amount;
    bool isBlurredX, isBlurredY;
  } cases[] = {{"0", "1/1/0", false, false},
               {"1", "1/1/0", true, true},
               {"1", "1/0/0", true, false},
               {"3", "0/0.5/0", false, true},
               {"1", "1e30/-1/0", true, false}};
  for (const auto& test : cases)
  {
    const IVShadowMapComponent& shadow = AddSpot({{"EsmBlurCount", test.count}, {"EsmBlurAmount", test.amount}});
    DrawFrames();
    // Both edge points lie one unit inside the shade, about 224 from the light. Unblurred, the map
    // holds that distance; a blur across the edge mixes in the wall at twice the distance and
    // lifts the value by more than 20. Each point is near only one edge, so it reacts to one
    // direction.
    const auto isBlurred = [&](const hkvVec3& edge) { return GetReach(shadow, edge) > edge.GetLength() + 20.0f; };
    EXPECT_EQ(isBlurred({200, 1, 100}), test.isBlurredX) << test.amount;
    EXPECT_EQ(isBlurred({200, 100, 1}), test.isBlurredY) << test.amount;
  }
}

// The picture

class ShadowPictureTest : public ShadowTest
{
protected:
  std::vector<float> DrawLight()  // returns the brightness of every tenth pixel
  {
    DrawFrames();
    std::vector<float> light;
    for (int y = 3; y < kHeight; y += 10)
      for (int x = 3; x < kWidth; x += 10)
        light.push_back(GetLight(x, y).x);
    return light;
  }
};

TEST_F(ShadowPictureTest, TheFirstFrameOfALightHasItsShadow)
{
  AddStatic(MakeWall(400));
  AddEntity({300, 100, 0}, 40);
  // The line from this light to the middle of the wall runs from (200, 200) to (400, 0) and passes
  // through the cube at (300, 100). The pixel 80 to the left stays lit for comparison.
  AddShadow({200, 200, 0}, 1000, Point);
  DrawFrames();
  const float lit = GetLight(kMiddleX - 80, kMiddleY).x;
  EXPECT_GT(lit, 0.1f);
  EXPECT_LT(GetLight(kMiddleX, kMiddleY).x, 0.01f * lit);
}

// The views of a point light must meet without gaps, and walls must not throw shadows on themselves.
TEST_F(ShadowPictureTest, PointShadowsGoRoundAllWalls)
{
  for (int axis = 0; axis < 3; ++axis)
    for (const float side : {-310.0f, 300.0f})
    {
      // Each turn flattens the box along one axis into a wall 10 thick, from -310 to -300 or from
      // 300 to 310. The six walls enclose a room around the light, whose place off the center
      // makes the distances differ.
      hkvAlignedBBox wall({-310, -310, -310}, {310, 310, 310});
      wall.m_vMin[axis] = side;
      wall.m_vMax[axis] = side + 10;
      AddStatic(wall);
    }
  IVShadowMapComponent& shadow = AddShadow({20, -30, 40}, 1000, Point, {{"EsmDepthScale", "350"}});
  // This box surrounds the light. While single-sided, it shows the light only back faces and casts
  // nothing; when double-sided, it must darken the whole room.
  VisBaseEntity_cl* shade = AddEntity({20, -30, 40}, 20);
  DrawFrames();  // the projection settles during these frames
  for (const hkvVec3& look : {hkvVec3(1, 0, 0), {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}})
  {
    hkvMat3 rotation;
    rotation.setLookInDirectionMatrix(look);
    GetCamera().Set(rotation, look * 80.0f);
    // With no bits in the mask nothing casts, which gives the unshadowed picture. Changing the
    // mask doesn't renew the maps by itself, so they are reinitialized.
    shadow.m_FilterBitmask = 0;
    shadow.ReinitializeShadows();
    const std::vector<float> bare = DrawLight();
    shadow.m_FilterBitmask = 1;
    for (const bool isClosedIn : {false, true})
    {
      shade->GetSurface(0)->m_State.isDoubleSided = isClosedIn;
      shadow.ReinitializeShadows();
      const std::vector<float> light = DrawLight();
      // Dividing by the bare picture removes falloff and angle. A ratio of 1 means that the walls
      // don't shade themselves, and 0 means that no light leaks through where two views meet.
      for (size_t i = 0; i < light.size(); ++i)
        ASSERT_NEAR(light[i] / bare[i], isClosedIn ? 0.0f : 1.0f, 0.03f) << i;
    }
  }
}
