#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/AITypes.h"

// What kind of guard an enemy is. Several kinds may share a model; the sub ID tells them apart. All names refer to
// other definition files, and "" means none.
struct AICharacterDef
{
  VString model;  // file name without folder
  VString subID;
  VString BTAlias;          // behaviour tree
  VString WeaponDef;        // carried in the hand
  VString SpitWeaponDef;    // for the attack without a weapon
  VString SensorConfigSet;  // AISensorConfigSet
  int HitPoints = 0;
  VString GrenadeSet;  // AIGrenadeSet
  VString AnimSet;
  AICharacterType CharacterType = kAICharacterType_Invalid;
  VString FootStepPrefix;  // of the sound events of its steps

  static constexpr const char* kFile = "AIDB/AICharacterDefs.xml";
  // After the definitions that they name. Stops at the first error.
  static bool LoadFromXmlFile(VString& errorText);
  static void Clear();
  static const AICharacterDef* Find(const char* modelPath, const char* subID);  // ignores letter case; or null
  static const AICharacterDef& GetEmpty();                                      // for guards without a definition
  static VString MakeKey(const char* model, const char* subID);
};
