/*
 * Follows weapons from their definition files over their shots to their saved state. The test of
 * the files gives a fresh manager right and wrong texts and counts the definitions that remain.
 * The tests of shots build a gun with MakeWeapon, pull its trigger, and look at its clip or at the
 * hits that a Victim has recorded. Bullets need some frames to arrive, so the hits are counted
 * after RunFrames. The last tests compare a weapon with its loaded copy and watch the effect of a
 * bullet's trail.
 */
#include "tests/Game/AI/Weapons/WeaponTest.h"

#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Weapons/Projectiles.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/World/Saves/SaveStream.h"

#include <gmock/gmock.h>

// Definition files

TEST_F(WeaponTest, AMistakeInADefinitionFileEndsTheReadingAndIsTold)
{
  const std::string good = "<ProjectileDef name='good'><Property name='damageAmount' value='7'/></ProjectileDef>";
  // Stands behind the mistakes to show whether reading went on. After a duplicate or a nameless
  // definition 'late' is missing and the count is 1, while an unknown property is merely reported
  // and the count is 3.
  const std::string late = "<ProjectileDef name='late'/>";
  const struct
  {
    std::string text;
    const char* warning;
    size_t count;  // number of valid definitions
  } kCases[] = {
      {"<Other/>", "root element <ProjectileDefs> not found", 0},
      {"<ProjectileDefs>" + good + late + "</ProjectileDefs>", nullptr, 2},
      {"<ProjectileDefs>" + good + "\n" + good + late + "</ProjectileDefs>", "line #2: there is already a Def", 1},
      {"<ProjectileDefs>" + good + "<ProjectileDef/>" + late + "</ProjectileDefs>", "lacks attribute 'name'", 1},
      {"<ProjectileDefs>" + good + "<ProjectileDef name='half'><Property name='speed'/></ProjectileDef>" + late +
           "</ProjectileDefs>",
       "<Property> element lacks attribute 'value'", 2},
      {"<ProjectileDefs>" + good + "<ProjectileDef name='odd'><Property name='sped' value='1'/></ProjectileDef>" +
           late + "</ProjectileDefs>",
       "'odd' has no property 'sped'", 3},
  };
  for (const auto& [text, warning, count] : kCases)
  {
    m_Data.Write("WeaponSystem/Test.xml", text);
    // Errors and definitions must not carry over to the next case: the errors are counted for each
    // text, and 'good' would be a duplicate in a manager that already had it.
    m_Errors.Forget();
    ProjectileDefMgr definitions;
    definitions.LoadFromFile("ProjectileDefs", "WeaponSystem/Test.xml", "ProjectileDef");
    EXPECT_EQ(count, definitions.GetAll().size()) << text;
    EXPECT_EQ(warning ? 1u : 0u, m_Errors.GetTexts().size()) << text;
    for (const VString& told : m_Errors.GetTexts())
      EXPECT_THAT(told.AsChar(), testing::HasSubstr(warning ? warning : "nothing"));
    EXPECT_EQ(count > 0, definitions.Find("good") && definitions.Find("good")->damageAmount == 7);
  }
}

TEST_F(WeaponTest, TheGamesOwnWeaponsHaveTheBonesThatTheirDefinitionsName)
{
  for (const auto& [name, definition] : g_WeaponDefs.GetAll())
  {
    if (definition->modelFileName.IsEmpty())
      continue;  // a ghoul spits without a weapon model
    const Weapon* weapon = Weapon::Create(name.AsChar(), {});
    // A muzzle clearly ahead of the weapon's origin is taken as the sign that the model has the
    // named bones.
    EXPECT_GT(weapon->GetMuzzleOffset().x, 5.0f) << name.AsChar();
  }
}

// Shots

TEST_F(WeaponTest, AClipRunsDownAndIsFilledAgain)
{
  Weapon* weapon = MakeWeapon("<Property name='clipSizeMin' value='3'/><Property name='clipSizeMax' value='2'/>");
  // The fourth pull meets an empty clip, which must stay at 0 and not go below it.
  for (const int left : {2, 1, 0, 0})
  {
    weapon->PullTrigger({}, {});
    EXPECT_EQ(left, weapon->GetClip());
  }
  weapon->Reload();
  EXPECT_EQ(3, weapon->GetClip()) << "the largest clip is at least the smallest";
}

TEST_F(WeaponTest, ATargetIsHitByItsDistanceAndStance)
{
  constexpr int kShots = 10;
  // The chances are chosen so that luck plays no part. A target at 100 is within the 150 of a
  // definitive hit, and a sneaking one at 600 has a hit chance of 1. The same distance without
  // sneaking gives no hits.
  constexpr struct
  {
    float distance;
    MOVETYPE stance;
    int hits;
  } kCases[] = {{100, MOVE_NORMAL, kShots}, {600, MOVE_NORMAL, 0}, {600, MOVE_SNEAK, kShots}};
  Weapon* weapon = MakeWeapon(
      "<Property name='hitChanceTargetSneaking' value='1'/>"
      "<Property name='maxDistanceInCentimetersForDefinitiveHit' value='150'/>");
  for (const auto& [distance, stance, hits] : kCases)
  {
    Victim& victim = SpawnVictim({distance, 0, 0});
    victim.SetMoveType(stance);
    RunFrames(2);
    for (int i = 0; i < kShots; ++i)
    {
      weapon->PullTrigger({victim.GetPosition(), &victim}, {0, 0, 100});
      RunFrames(3);
    }
    EXPECT_EQ(hits, victim.m_Hits.size()) << distance << " " << stance;
    // The damage is the damageAmount of the projectile that MakeWeapon defines.
    for (const HitRecord& hit : victim.m_Hits)
      EXPECT_EQ(5, hit.damagePoints);
    RemoveVictim();
  }
}

TEST_F(WeaponTest, AShotMayHaveSeveralBullets)
{
  Weapon* weapon = MakeWeapon(
      "<Property name='numBulletsPerShot' value='7'/>"
      "<Property name='maxDistanceInCentimetersForDefinitiveHit' value='150'/>");
  Victim& victim = SpawnVictim({100, 0, 0});
  RunFrames(2);
  // The victim's hits add up over both pulls, and each of the 7 bullets leaves a record of its
  // own.
  for (const size_t hits : {7u, 14u})
  {
    weapon->PullTrigger({victim.GetPosition(), &victim}, {0, 0, 100});
    RunFrames(3);
    EXPECT_EQ(hits, victim.m_Hits.size());
  }
  RemoveVictim();
}

// Saved games

static std::vector<uint8_t> SaveWeapon(Weapon& weapon)
{
  VaelSaveGame stream;
  // ExchangeState takes no stream but uses the one in scope. The same call writes here and reads
  // in the test below, where the stream is made from saved bytes.
  const SaveStreamScope scope(stream);
  weapon.ExchangeState();
  return stream.TakeData();
}

TEST_F(WeaponTest, ItsClipAndLaserAreSavedAndAFadingOneIsGone)
{
  Weapon* weapon = MakeWeapon("<Property name='clipSizeMin' value='9'/><Property name='clipSizeMax' value='9'/>");
  weapon->PullTrigger({}, {});
  weapon->SetLaserWanted(true);
  RunSeconds(1.0f);  // seconds in which the beam sways
  for (const bool isFading : {false, true})
  {
    if (isFading)
      weapon->FadeOut();
    const std::vector<uint8_t> saved = SaveWeapon(*weapon);
    VWeakPtr<Weapon> loaded(Weapon::Create(weapon->GetDef().name.AsChar(), {}));
    // Reads from a copy, because the saved bytes are needed again for the comparison below.
    VaelSaveGame stream{std::vector<uint8_t>(saved)};
    {
      const SaveStreamScope scope(stream);
      loaded->ExchangeState();
    }
    EXPECT_EQ(0u, stream.GetRemaining());
    if (!isFading)
    {
      EXPECT_EQ(8, loaded->GetClip());
      // Saving the loaded weapon must give the same bytes, which covers the laser as well without
      // a look at its parts.
      EXPECT_EQ(saved, SaveWeapon(*loaded.Get()));
    }
    // A weapon that was fading when it was saved can still be read, but it removes itself within
    // these frames, and the weak pointer shows it.
    RunFrames(2);
    EXPECT_EQ(!isFading, static_cast<bool>(loaded));
  }
}

TEST_F(WeaponTest, ATrailEndsWithTheBullet)
{
  m_Data.Write("particles/trail.xml", "<effect><group rate='60' emit='0' life='0.05'/></effect>");
  const size_t effectCount = VisParticleEffect_cl::GetEffects().size();
  // The way of 300 at a speed of 1000 takes 0.3 seconds. The effect is still there after 0.25
  // seconds, and after 0.5 its last particles, which live for 0.05, are gone too.
  InstantBulletParticleTrailSystem::Get().AddBullet("particles/trail.xml", {}, {300, 0, 0}, 1000.0f);
  RunSeconds(0.25f);
  EXPECT_EQ(VisParticleEffect_cl::GetEffects().size(), effectCount + 1);
  RunSeconds(0.25f);
  EXPECT_EQ(VisParticleEffect_cl::GetEffects().size(), effectCount);
}
