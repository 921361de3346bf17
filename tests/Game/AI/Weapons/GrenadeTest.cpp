/*
 * Lets grenades fly, drop and go off in a running scene, and checks their path, their fuse, their
 * damage, and how a guard chooses, holds and throws them. A grenade comes from Grenade::Spawn, and
 * Release or Drop sets it going, or from a guard who throws it. Where a test waits for the end of
 * a grenade it holds a weak pointer, which becomes null when the grenade is gone. The waits are
 * measured against kFuse.
 */
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/Grenade.h"
#include "tests/Game/AI/Weapons/WeaponTest.h"

namespace
{
class GrenadeTest : public WeaponTest
{
protected:
  static constexpr float kFuse = 3.0f;

  static GrenadeThrow ThrowTo(const hkvVec3& target)
  {
    GrenadeThrow flight;
    flight.slope = 0.5f;
    flight.target = target;
    return flight;
  }
};
}

TEST_F(GrenadeTest, ItFliesInAnArcAndGoesOffWhenItsFuseHasBurnt)
{
  GrenadeDef definition;
  VWeakPtr<Grenade> grenade(Grenade::Spawn({0, 0, 100}, {}, definition));
  grenade->Release(ThrowTo({900, 0, 0}));
  // In the air it covers 700 a second along x: 350 after 0.5 seconds and 770 after 1.1. At 1.2 it
  // would be at 840, but it has touched down and slowed, so it is near 800.
  RunSeconds(0.5f);
  EXPECT_NEAR(grenade->GetPosition().x, 350, 12);
  EXPECT_GT(grenade->GetPosition().z, 130);
  RunSeconds(0.6f);
  EXPECT_NEAR(grenade->GetPosition().x, 770, 12);
  RunSeconds(0.1f);
  EXPECT_NEAR(grenade->GetFuse(), kFuse - 1.2f, 0.05f);
  EXPECT_NEAR(grenade->GetPosition().x, 800, 12) << "it lands before the target and rolls on";
  // This makes 2.9 seconds, just short of the fuse, and the next step makes 3.2.
  RunSeconds(1.7f);
  EXPECT_TRUE(grenade);
  RunSeconds(0.3f);
  EXPECT_FALSE(grenade);
}

TEST_F(GrenadeTest, ItsBlastHurtsLessWithTheDistance)
{
  constexpr struct
  {
    float distance;
    // The damage falls evenly to 0 at the radius: 80 * (1 - 100 / 400) = 60 and 80 * (1 - 200 /
    // 400) = 40. At 399 there is still a hit, though its damage rounds to 0.
    int damage;  // 0 if there is no hit
  } kCases[] = {{100, 60}, {200, 40}, {399, 0}, {401, 0}};
  GrenadeDef definition;
  definition.explosionRadius = 400;
  definition.damage = 80;
  definition.hits = 2;
  for (const auto& [distance, damage] : kCases)
  {
    Victim& victim = SpawnVictim({distance, 0, 0});
    // The distance is taken from where the victim really stands after his spawn, not from the
    // place that was asked for.
    Grenade* grenade = Grenade::Spawn(victim.GetPosition() - hkvVec3(distance, 0, 0), {}, definition);
    grenade->Drop();
    RunSeconds(kFuse + 0.1f);
    ASSERT_EQ(distance < 400 ? 1u : 0u, victim.m_Hits.size()) << distance;
    if (!victim.m_Hits.empty())
    {
      EXPECT_NEAR(damage, victim.m_Hits[0].damagePoints, 1);
      EXPECT_EQ(2, victim.m_Hits[0].damageHits);
    }
    RemoveVictim();
  }
}

TEST_F(GrenadeTest, AGuardLetsGoWhenHisThrowHasEndedOrHeDies)
{
  GrenadeDef definition;
  for (const bool dies : {false, true})
  {
    LoadHouse("<Assumption name='$ai_isDead' invert='true'/>");
    Enemy& bill = GetGuard("bill");
    VWeakPtr<Grenade> grenade(bill.ThrowGrenade(definition));
    ASSERT_TRUE(grenade);
    RunSeconds(0.2f);
    EXPECT_EQ(kFuse, grenade->GetFuse()) << "in his hand it doesn't burn";
    if (dies)
      bill.Kill(true, hkvVec3::Unset(), nullptr);
    // A dying guard lets go at once, while a living one needs the time of his throw. A fuse below
    // its full length shows that the grenade has left his hand.
    RunSeconds(dies ? 0.2f : 2.0f);
    ASSERT_TRUE(grenade);
    EXPECT_LT(grenade->GetFuse(), kFuse);
    RunSeconds(kFuse);
    EXPECT_FALSE(grenade) << dies;
  }
}

TEST_F(GrenadeTest, ASpitHurtsWhatItMeets)
{
  GrenadeDef definition;
  definition.type = GRENADE_GHOULSPIT;
  definition.damage = 6;
  Victim& victim = SpawnVictim({400, 0, 0});
  // The pass without the wall must come first. The victim keeps his hits, so the count of 1 in the
  // second pass means that the wall has stopped the second spit.
  for (const bool isBehindWall : {false, true})
  {
    if (isBehindWall)
      m_Scenery.AddSolidBox({200, -100, 0}, {220, 100, 300});
    VWeakPtr<Grenade> spit(Grenade::Spawn({0, 0, 150}, {}, definition));
    spit->Release(ThrowTo({500, 0, 0}));
    RunSeconds(1.0f);
    EXPECT_FALSE(spit);
    ASSERT_EQ(1u, victim.m_Hits.size());
    EXPECT_EQ(6, victim.m_Hits[0].damagePoints);
  }
}

TEST_F(GrenadeTest, AGuardChoosesWhatFitsTheDistanceAndHurtsNoColleague)
{
  GrenadeDef gas, bomb;
  gas.type = GRENADE_BLEND;
  bomb.explosionRadius = 400;
  AIGrenadeSet set;
  // At distances that suit both, the guard takes the bomb.
  set.m_Entries = {{&gas, 100, 500, 1}, {&bomb, 300, 900, 1e6f}};
  LoadHouse("<Assumption name='$ai_isDead' invert='true'/>",
            VString(kBill) + "<Object class='Enemy' id='11' key='joe' model='char_guard.model' pos='200/1200/0'/>");
  Enemy& bill = GetGuard("bill");
  // The cases fit a guard at 200/500. At 450 both grenades are in range: he takes the bomb at
  // 650/500, but gas at 200/950, where the bomb would reach Joe 250 away. At 200/1110 the distance
  // of 610 suits the bomb alone, and Joe is too near, so there is no choice.
  const struct
  {
    hkvVec3 threat;
    const GrenadeDef* choice;
  } kCases[] = {{{250, 500, 0}, nullptr}, {{350, 500, 0}, &gas},     {{650, 500, 0}, &bomb},   {{800, 500, 0}, &bomb},
                {{200, 950, 0}, &gas},    {{200, 1110, 0}, nullptr}, {{1200, 500, 0}, nullptr}};
  for (const auto& [threat, choice] : kCases)
  {
    GetKnowledge(bill).believedThreat.position = threat;
    set.ChooseGrenade(bill.GetAI()->GetContext());
    EXPECT_EQ(choice, GetKnowledge(bill).chosenGrenade) << threat.x << " " << threat.y;
  }
}

TEST_F(GrenadeTest, AGuardWhoWasSavedInTheMiddleOfAThrowGoesOn)
{
  // The short wait gives the test time to set the chosen grenade before the throw. The regulator
  // behind the throw counts the guard once he gets past it.
  constexpr const char* kThrowOnce = R"(<Sequence><Action name="$wait"><Param name="$seconds" value="0.1"/></Action>
    <Action name="$throwGrenade"/><RegulatorDecorator regulatorName="one">
    <Assumption name="$ai_isDead" invert="true"/></RegulatorDecorator></Sequence>)";
  for (const float throwTime : {0.0f, 0.3f, 0.8f, 1.3f})
  {
    LoadHouse(kThrowOnce);
    GetKnowledge(GetGuard("bill")).chosenGrenade = g_GrenadeDefs.GetDef(GRENADE_HP);
    while (!GetGuard("bill").IsThrowingGrenade())
      RunFrames();
    RunSeconds(throwTime);
    // Noted before the unload, because the guard is created anew by the reload. That is also why
    // he is looked up again each time.
    const bool hasGrenade = GetGuard("bill").GetHeldGrenade();
    GetZone("hall").GetContent().Unload();
    GetZone("hall").Reload();
    EXPECT_EQ(hasGrenade, GetGuard("bill").GetHeldGrenade() != nullptr) << throwTime;
    RunSeconds(4.0f);
    EXPECT_FALSE(GetGuard("bill").IsThrowingGrenade()) << throwTime;
    // A count of 1 shows that the restored throw came to its end and the sequence went on to its
    // last step.
    EXPECT_EQ(GetAIZone("hall").regulators["one"]->GetCount(), 1) << throwTime;
  }
}
