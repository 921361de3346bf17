/*
 * Checks three components that act for the entity they belong to: one starts a cutscene, one
 * searches for a grenade's path and one burns the avatar. The objects are loaded or spawned, a
 * call or a trigger sets the component off, and frames are run where the work takes time. Results
 * are read from the cutscene, the calculator and the avatar's health.
 */
#include "Engine/Scene/Trigger.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "Game/Entities/VaelTrigger.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

namespace
{
using InteractionOverwriteTest = GameTest;

TEST_F(InteractionOverwriteTest, StartsItsCutsceneWithTheOwnerAndTheInteraction)
{
  LoadObjects(
      "<Object class='Cutscene' id='1' key='scene'/>"
      "<Object class='VaelTrigger' id='2'><Component class='InteractionOverwrite'><P n='Cutscene' v='scene'/>"
      "<P n='AutoDisableOnUse' v='TRUE'/></Component></Object>");
  auto* scene = Find<Cutscene>("scene");
  InteractionOverwrite* overwrite = GetInteractionOverwrite(Find<VaelTrigger>("2"));
  ASSERT_TRUE(overwrite);
  // A flag from an earlier run must be cleared when the cutscene starts anew.
  scene->SetFlag("left over");
  overwrite->Perform("Trigger");
  EXPECT_TRUE(scene->IsFlagSet("Trigger"));
  EXPECT_FALSE(scene->IsFlagSet("left over"));
  // The owner is passed as a text reference, so it is resolved back to an object before comparing.
  EXPECT_EQ(ResolveObjectReference(scene->GetParam(1).AsChar()), overwrite->GetOwner());
  EXPECT_FALSE(overwrite->Enabled);

  // No cutscene has this key. The test asks only that the call returns.
  overwrite->m_Cutscene = "gone";
  overwrite->Perform("Trigger");
}

class GrenadeCurveTest : public GameTest
{
protected:
  GrenadeCurveTest()
  {
    m_Scenery.AddFloor();
    m_Thrower->AddComponent(m_Calculator);
  }
  bool FindCurve()
  {
    // The search is spread over frames, so it is polled. The limit of 300 frames keeps a search
    // that never ends from hanging the test.
    m_Calculator->StartThrow({0, 0, 150}, {1000, 0, 10});
    for (int frame = 0; frame < 300 && m_Calculator->IsBusy(); ++frame)
      RunFrames();
    EXPECT_FALSE(m_Calculator->IsBusy());
    return m_Calculator->IsResultReady();
  }
  float GetSlope()
  {
    float slope = 0.0f, curvature = 0.0f;
    hkvVec3 target, start;
    m_Calculator->GetThrowResult(slope, curvature, target, start);
    // The height at distance x is start.z + slope * (x - curvature * x * x), with x = 1000 here.
    // From a height of 150 to 10, a slope of 1 needs a curvature of 0.00114.
    EXPECT_NEAR(start.z + slope * (1000.0f - curvature * 1e6f), target.z, 0.1f) << "the curve ends at the target";
    return slope;
  }

  PhysicsScenery m_Scenery;
  VisBaseEntity_cl* m_Thrower = Spawn("VisBaseEntity_cl", {0, 0, 0});
  GrenadeCurveCalculator* m_Calculator = new GrenadeCurveCalculator;
};

TEST_F(GrenadeCurveTest, ThrowsSteeplyOverAWallAndNotAtAllInACellar)
{
  ASSERT_TRUE(FindCurve());
  EXPECT_EQ(GetSlope(), 1.0f);
  // The first curve would pass x = 480 at a height of about 367, below the wall's top at 420, so a
  // steeper one is needed.
  m_Scenery.AddSolidBox({480, -300, 0}, {520, 300, 420});
  ASSERT_TRUE(FindCurve());
  EXPECT_NEAR(GetSlope(), 2.237f, 0.001f);
  // The ceiling rests on the wall's top and leaves no gap to throw through.
  m_Scenery.AddSolidBox({-300, -300, 420}, {1300, 300, 440});
  EXPECT_FALSE(FindCurve());

  constexpr float kLongFrame = 0.25f, kLongestSearch = 2.0f;  // seconds
  Vision::GetTimer()->SetFixedStep(kLongFrame);
  m_Calculator->StartThrow({0, 0, 150}, {1000, 0, 10});
  // Eight long frames make up the two seconds, so the search has to be limited by time and not
  // just by a number of frames.
  RunFrames(static_cast<int>(kLongestSearch / kLongFrame));
  EXPECT_FALSE(m_Calculator->IsBusy()) << "the thrower would stand still while he searches";
}

using UvLightTest = GameTest;

TEST_F(UvLightTest, AVolumeOfFogBurnsBetweenItsTriggers)
{
  LoadObjects(
      "<Object class='VFogObject' id='1'><Component class='UvLight'/></Object>"
      "<Object class='VaelTrigger' id='2'><Trigger source='OnTriggered' to='1' target='Avatar enters UV "
      "light'/></Object>"
      "<Object class='VaelTrigger' id='3'><Trigger source='OnTriggered' to='1' target='Avatar leaves UV "
      "light'/></Object>");
  auto* avatar = Spawn<Avatar>();
  // The light is expected to act on the game's current avatar, so a spawned one has to be
  // registered here.
  GetGame().m_Avatar = avatar;
  auto* light = Find<VisObject3D_cl>("1")->FindComponent<UvLight>();
  ASSERT_TRUE(light);
  RunSeconds(1.0f);
  EXPECT_EQ(avatar->m_Health.m_fDamageTaken, 0.0f);

  FireTriggerTargets(Find<VaelTrigger>("2")->GetTriggerSource());
  RunSeconds(2.0f);
  // The rate starts at 5 and grows by 2 a second, so it reaches 9 after two seconds. The damage is
  // the sum over that time: 5 * 2 + 2 * 2 * 2 / 2 = 14.
  EXPECT_NEAR(light->GetDamageRate(), 9.0f, 0.1f) << "it grows";
  EXPECT_NEAR(avatar->m_Health.m_fDamageTaken, 14.0f, 0.3f);
  EXPECT_TRUE(avatar->IsBurningInUvLight());

  FireTriggerTargets(Find<VaelTrigger>("3")->GetTriggerSource());
  RunFrames(2);
  EXPECT_FALSE(avatar->IsBurningInUvLight());
  // Leaving resets the rate, so the next stay starts at 5 again.
  EXPECT_EQ(light->GetDamageRate(), 5.0f);
  GetGame().m_Avatar = nullptr;
}

}
