#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/AITypes.h"

// What kind of guard an enemy is. Several kinds may share a model; the sub ID tells them apart. All names refer to
// other definition files, and "" means none.
struct AICharacterDef
{
  VString model;  // file name without folder
  VString subID;
  VString BTAlias;          // name of the behaviour tree
  VString WeaponDef;        // weapon carried in the hand
  VString SpitWeaponDef;    // weapon for the attack without a gun
  VString SensorConfigSet;  // name of an AISensorConfigSet
  int HitPoints = 0;
  VString GrenadeSet;  // name of an AIGrenadeSet
  VString AnimSet;
  AICharacterType CharacterType = kAICharacterType_Invalid;
  VString FootStepPrefix;  // prefix of the sound events of the guard's steps

  static constexpr const char* kFile = "AIDB/AICharacterDefs.xml";
  // Call this after loading the definitions that the characters refer to. Stops at the first error.
  static bool LoadFromXmlFile(VString& errorText);
  static void Clear();
  // Ignores letter case; null if there is none.
  static const AICharacterDef* Find(const char* modelPath, const char* subID);
  static const AICharacterDef& GetEmpty();  // used for guards without a definition
  static VString MakeKey(const char* model, const char* subID);
};
