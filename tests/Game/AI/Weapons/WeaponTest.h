/*
 * Gives the tests of weapons and grenades a target that counts its hits and a way to make guns
 * with chosen properties. SpawnVictim makes the victim the avatar of the game, and RemoveVictim
 * undoes this, at the latest in the destructor. MakeWeapon writes a definition file, loads it into
 * the global managers and creates the weapon from it.
 */
#pragma once

#include "Engine/Scene/Messages.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Avatar/Avatar.h"
#include "tests/Support/GuardTest.h"

// An avatar that records its hits, and weapons and grenades with the properties that a test needs.
class WeaponTest : public GuardTest
{
protected:
  struct Victim : Avatar
  {
    void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
    {
      // The hit is copied and not passed on to Avatar, so it has no effect on the victim and he
      // can take many in one test.
      if (id == VAEL_MSG_HIT)
        m_Hits.push_back(*reinterpret_cast<const HitRecord*>(paramA));
      else
        Avatar::MessageFunction(id, paramA, paramB);
    }
    std::vector<HitRecord> m_Hits;
  };

  WeaponTest() { m_Scenery.AddFloor(); }
  ~WeaponTest() override { RemoveVictim(); }

  Victim& SpawnVictim(const hkvVec3& position)
  {
    auto* victim = static_cast<Victim*>(SpawnCharacter<Victim>(position, kPlayerModel));
    GetGame().m_Avatar = victim;
    return *victim;
  }
  void RemoveVictim()
  {
    // Without an avatar nothing happens, so a test may remove its victim itself before the
    // destructor does.
    if (GetGame().m_Avatar)
      GetGame().m_Avatar->DisposeObject();
    GetGame().m_Avatar = nullptr;
  }

  // Makes a weapon with its own definition, because definitions remain after a test.
  Weapon* MakeWeapon(const std::string& properties)
  {
    static int count = 0;
    const std::string number = std::to_string(++count);
    // The given properties come after the default ones and so replace them: a numBulletsPerShot of
    // 7 wins over the 1 written here.
    m_Data.Write("WeaponSystem/Test.xml",
                 "<Defs><ProjectileDef name='bullet" + number +
                     "'><Property name='maxTravelDistance' value='1000'/><Property name='damageAmount' value='5'/>"
                     "</ProjectileDef><WeaponDef name='gun" +
                     number + "'><Property name='projectileDefName' value='bullet" + number +
                     "'/><Property name='numShotsPerBurst' value='1'/><Property name='numBulletsPerShot' value='1'/>" +
                     properties + "</WeaponDef></Defs>");
    g_ProjectileDefs.LoadFromFile("Defs", "WeaponSystem/Test.xml", "ProjectileDef");
    g_WeaponDefs.LoadFromFile("Defs", "WeaponSystem/Test.xml", "WeaponDef");
    return Weapon::Create(("gun" + number).c_str(), {});
  }
};
