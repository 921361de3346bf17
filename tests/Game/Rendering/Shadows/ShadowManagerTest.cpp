/*
 * Checks which shadow level each light gets, from 0, the coarse one, to 2, the one with moving
 * shadows. The fixture places an avatar, AddLamp collects point lights around it, and
 * GetLevelsAfter draws frames and returns the target levels in the order in which the lamps were
 * added. Levels depend on the distance to the avatar, on the view and on the settings. Since
 * changes are spread over frames by turns and fades, the number of frames drawn before a check is
 * part of what is expected.
 */
#include "Game/Avatar/Avatar.h"
#include "Game/World/VaelGame.h"
#include "tests/Game/Rendering/Shadows/ShadowTest.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using enum VisLightType;

// The avatar, a cube with a size of 100, is in front of the camera.
class ShadowManagerTest : public ShadowTest
{
protected:
  static constexpr hkvVec3 kAvatar{1000, 0, 0};
  // A fade lasts a quarter of a second, so 16 frames mean 64 frames per second.
  static constexpr int kFadeFrames = 16;

  ShadowManagerTest()
  {
    // Half an edge of 50 gives the avatar an enclosing sphere with a radius of 50 * sqrt(3), about
    // 86.6. Together with 173.2 for a lamp of radius 100, that makes the 259.8 in AtGap, where a
    // negative gap means overlap.
    m_Avatar->SetMesh(VDynamicMesh::LoadFromFile(MakeModel({{-50, -50, -50}, {50, 50, 50}}, Look()).AsChar()));
    m_Avatar->SetPosition(kAvatar);
    VaelGame::Get()->m_Avatar = m_Avatar;
  }
  ~ShadowManagerTest() override
  {
    // The game has to let go of the avatar first, or it would still point to a disposed object.
    VaelGame::Get()->m_Avatar = nullptr;
    m_Avatar->DisposeObject();
  }

  IVShadowMapComponent& AddLamp(const hkvVec3& fromAvatar, float radius = 100.0f)
  {
    // Static lights stay at level 0, so lamps that are to change levels must not be static.
    m_Lamps.push_back(&AddShadow(kAvatar + fromAvatar, radius, Point, {{"IsStatic", "FALSE"}}));
    return *m_Lamps.back();
  }
  std::vector<int> GetLevelsAfter(int frames)  // returns the target levels
  {
    DrawFrames(frames);
    std::vector<int> levels;
    // The target level changes when a fade begins, so a new level can show long before its map has
    // fully replaced the old one.
    for (const IVShadowMapComponent* lamp : m_Lamps)
      levels.push_back(lamp->GetLevelSet()->GetTargetLevel());
    return levels;
  }
  // Returns a position with the given distance between the spheres around the avatar and around a lamp with radius 100.
  static hkvVec3 AtGap(float gap) { return {150.0f * std::sqrt(3.0f) + gap, 0, 0}; }

  const VSmartPtr<Avatar> m_Avatar = new Avatar;
  std::vector<IVShadowMapComponent*> m_Lamps;
};

TEST_F(ShadowManagerTest, OnlyLightsInViewAreActive)
{
  const IVShadowMapComponent& seen = AddLamp({});
  const IVShadowMapComponent& behind = AddLamp({-2000, 0, 0});
  const IVShadowMapComponent& dark = AddLamp({});
  dark.GetLight()->SetMultiplier(0);
  EXPECT_THAT(GetLevelsAfter(2), ElementsAre(2, 0, 0));
  EXPECT_TRUE(seen.IsActive());
  EXPECT_FALSE(behind.IsActive() || dark.IsActive());
}

TEST_F(ShadowManagerTest, LargeMapsTakeTurnsUnlessTheCameraJumps)
{
  AddStatic(MakeWall(400));
  const auto drawThreeLights = [&](int frames) {
    // Each call adds three more lights, so the second call draws six.
    for (int i = 0; i < 3; ++i)
      m_Lamps.push_back(&AddShadow({}, 1000, Spot, {{"ShadowMapSize", "512"}}));
    std::vector<float> light;
    for (int frame = 0; frame < frames; ++frame)
    {
      DrawFrames();
      light.push_back(GetLight(kMiddleX, kMiddleY).x);
    }
    return light;
  };
  DrawFrames(2);
  const std::vector<float> inTurns = drawThreeLights(4);
  // A light adds nothing to the picture until its map is drawn, so the first frame shows one
  // light, the next two, then three, and the fourth brings no more. The check against 0.1 keeps a
  // black picture from passing, since all multiples of 0 would match.
  const float one = inTurns[0];
  EXPECT_GT(one, 0.1f);
  EXPECT_THAT(inTurns, testing::Pointwise(testing::FloatNear(0.01f), {one, 2 * one, 3 * one, 3 * one}));
  GetCamera().MarkTeleported();
  EXPECT_NEAR(drawThreeLights(1)[0], 6 * one, 0.02f);
}

TEST_F(ShadowManagerTest, LevelsFollowTheAvatarWithoutFlicker)
{
  AddLamp({});
  const struct
  {
    float gap;  // the margin is 200
    int level;
  } way[] = {{300, 0}, {180, 0}, {170, 1}, {220, 1}, {5, 1}, {-5, 2}, {5, 1}, {230, 0}, {-5, 2}, {500, 0}};
  // Level 1 begins between gaps of 180 and 170 but ends only between 220 and 230, so at 220 the
  // light keeps the level it had. Level 2 comes with the overlap at -5 and is gone at 5.
  for (const auto& step : way)
  {
    m_Avatar->SetPosition(kAvatar - AtGap(step.gap));
    EXPECT_THAT(GetLevelsAfter(kFadeFrames + 2), ElementsAre(step.level)) << step.gap;
  }
  EXPECT_EQ(CountShadowViews(), 0);
}

TEST_F(ShadowManagerTest, StaticLightsAndLowSettingsStayCoarse)
{
  AddLamp({}).m_IsStatic = true;
  AddLamp({});
  EXPECT_THAT(GetLevelsAfter(kFadeFrames + 2), ElementsAre(0, 2));
  ChangeSetting("DynamicMax", "0");
  EXPECT_THAT(GetLevelsAfter(1), ElementsAre(0, 0));
}

TEST_F(ShadowManagerTest, FineMapsHaveTheirLimits)
{
  const struct
  {
    const char* factor;
    const char* limit;
    int texels;
  } cases[] = {{"2", "1024", 256}, {"4", "300", 300}, {"0.5", "64", 128}, {"1.5", "0", 128}};
  // The results fit a coarse map of 128 texels: 2 * 128 is 256, 4 * 128 is cut to the limit of
  // 300, and neither a factor of 0.5 nor a limit of 0 takes the fine map below 128.
  for (const auto& test : cases)
  {
    ChangeSetting("DynamicResolutionFactor", test.factor);
    ChangeSetting("ShadowUpperLimit", test.limit);
    const IVShadowMapComponent& shadow = AddShadow({}, 500, Spot);
    // Switches at once, because nobody has seen the shadow yet.
    shadow.GetLevelSet()->SwitchTo(VShadowMapLevelSet::kLevel_Near);
    EXPECT_EQ(GetTextureSize(shadow), test.texels) << test.factor;
  }
}

TEST_F(ShadowManagerTest, AFadeTakesAQuarterSecondEvenOutOfSight)
{
  const IVShadowMapComponent& lamp = AddLamp({});
  // The first frame starts the fade, and eight more of its 16 frames bring the blend to 8 / 16.
  DrawFrames(1 + kFadeFrames / 2);
  const VLightShadow shadow = lamp.GetShadow();
  EXPECT_FLOAT_EQ(shadow.blend, 0.5f);
  EXPECT_EQ(shadow.target.texture->GetWidth(), 2 * shadow.current.texture->GetWidth());

  GetCamera().SetPosition({5000, 0, 0});
  // The lamp is now behind the camera, but its fade still runs to the end, which the empty target
  // shows. Only after a second fade back to level 0 does the light become inactive.
  DrawFrames(kFadeFrames / 2);
  EXPECT_TRUE(lamp.IsActive());
  EXPECT_FALSE(lamp.GetShadow().target.texture);
  EXPECT_THAT(GetLevelsAfter(kFadeFrames + 2), ElementsAre(0));
  EXPECT_FALSE(lamp.IsActive());
}

TEST_F(ShadowManagerTest, OneLightAFrameBecomesFine)
{
  for (int i = 0; i < 3; ++i)
    AddLamp(AtGap(50));
  EXPECT_THAT(GetLevelsAfter(2), ElementsAre(1, 0, 0));
  EXPECT_THAT(GetLevelsAfter(1), ElementsAre(1, 1, 0));
  EXPECT_THAT(GetLevelsAfter(1), ElementsAre(1, 1, 1));
}

TEST_F(ShadowManagerTest, TheLargestOverlapsGetMovingShadowsAndHandThemOver)
{
  for (const float y : {140.0f, 60.0f, 120.0f, -80.0f, -130.0f})
    AddLamp({0, y, 0});
  EXPECT_THAT(GetLevelsAfter(kFadeFrames + 2), ElementsAre(0, 2, 0, 2, 0));
  // The distances become 80, 0, 60, 140 and 190, so the third lamp should take over from the
  // fourth. The fourth counts as moving until it has faded to level 1, so the third has to wait
  // for the 17th frame.
  m_Avatar->SetPosition(kAvatar + hkvVec3(0, 60, 0));
  EXPECT_THAT(GetLevelsAfter(kFadeFrames), ElementsAre(0, 2, 0, 1, 0));
  EXPECT_THAT(GetLevelsAfter(1), ElementsAre(0, 2, 2, 1, 0));  // at the end of the fade
}

TEST_F(ShadowManagerTest, BrightnessDecidesAmongEqualOverlaps)
{
  ChangeSetting("DynamicMax", "1");
  // The avatar fits well inside all three point lights, so being nearer doesn't help the blue one.
  // The third wins over the first, at the same place, with twice its brightness.
  AddLamp({0, 200, 0}, 500);
  AddLamp({0, 100, 0}, 500).GetLight()->SetColor({0, 0, 255});
  AddLamp({0, 200, 0}, 500).GetLight()->SetMultiplier(2);
  // The brightest light still loses: the avatar's center is 100 ahead and 110 to the side, about
  // 48 degrees off the axis, so overlap counts before brightness.
  IVShadowMapComponent& aside = AddShadow(kAvatar - hkvVec3(100, 110, 0), 500, Spot, {{"IsStatic", "FALSE"}});
  aside.GetLight()->SetMultiplier(3);
  m_Lamps.push_back(&aside);
  EXPECT_THAT(GetLevelsAfter(2), ElementsAre(0, 0, 2, 0));
}
