/*
 * Places spot lights with shadows at several distances and checks the fade that their light data
 * reports after an update of its linked components.
 */
#include "Game/Effects/Components/VaelLightData.h"
#include "tests/Game/Rendering/Shadows/ShadowTest.h"

using ShadowFadeTest = ShadowTest;

TEST_F(ShadowFadeTest, ShadowsFadeByTheirOwnDistancesOrBeyondTheReachOfTheLight)
{
  ChangeSetting("DistanceFadeFactor", "2");
  struct Case
  {
    float distance;
    const char* start;
    float fade;
  };
  // The factor 2 stretches 100 to 300 into 200 to 600, so 300 gives (600 - 300) / 400 = 0.75. A
  // start of -1 fades from 8 to 10 times the reach of 250.
  constexpr Case kCases[] = {{200, "100", 1}, {300, "100", 0.75f}, {600, "100", 0},
                             {2000, "-1", 1}, {2250, "-1", 0.5f},  {2500, "-1", 0}};
  for (const Case& test : kCases)
  {
    const IVShadowMapComponent& shadow = AddShadow({test.distance, 0, 0}, 250, VisLightType::Spot,
                                                   {{"FadeOutStart", test.start}, {"FadeOutEnd", "300"}});
    VaelLightData& data = VaelLightData::GetOrCreate(*VCast<VisLightSource_cl>(shadow.GetOwner()));
    data.UpdateLinkedComponents();
    EXPECT_FLOAT_EQ(data.GetShadowFade(), test.fade) << test.distance;
  }
}
