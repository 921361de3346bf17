#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"
#include "Game/AI/AITypes.h"

#include <map>

class VARIABLE_LIST;

// Definitions of weapons, shots and grenades, from the files in "WeaponSystem". Their properties have the names of the
// members; a property that the file leaves out is 0 or empty. Lengths are in centimetres, times in seconds. Definitions
// never change once the game has started, and exist until the program ends.

class ProjectileDef : public VTypedObject
{
  V_DECLARE_CLASS

public:
  static void ProjectileDef_BuildVarList(VARIABLE_LIST& list);

  VString name;
  VString modelFileName;
  VString travelParticleEffectFileName;  // flies from the muzzle to the hit
  VString impactParticleEffectFileName;
  VString impactSoundEventName;
  float impactSoundChance = 0.0f;  // 0 to 1
  VString wallmarkTextureFileName;
  float wallmarkScale = 0.0f;
  float wallmarkOffset = 0.0f;  // distance of the mark from the surface
  bool wallmarkAllowRotation = false;
  float wallmarkLifeTime = 0.0f;
  float wallmarkFadeTime = 0.0f;
  // If 0 or negative, the bullet hits at once, and the amount is the speed of the travelling effect.
  float speed = 0.0f;
  float maxTravelDistance = 0.0f;
  float minDesiredDistanceToTarget = 0.0f;
  float maxLifeDuration = 0.0f;
  int damageAmount = 0;
  int damageHits = 0;  // above 1, damageAmount is dealt each second for this many seconds
};

class WeaponDef : public VTypedObject
{
  V_DECLARE_CLASS

public:
  static void WeaponDef_BuildVarList(VARIABLE_LIST& list);

  VString name;
  VString overriddenWeaponBoneInHolder;  // name of a BoneIndices bone; "" for the default
  VString modelFileName;
  float grannyHeavyWeaponWeight = 0.0f;
  VString muzzleBoneName;
  VString muzzleParticleEffectFileName;
  VString shootSoundEventName;
  VString reloadSoundEventName;
  VString projectileDefName;
  int numBulletsPerShot = 0;
  int clipSizeMin = 0;
  int clipSizeMax = 0;                           // not below clipSizeMin
  float minRandomDeviationAngleNoTarget = 0.0f;  // degrees
  float maxRandomDeviationAngleNoTarget = 0.0f;
  float hitChanceTargetStanding = 0.0f;  // 0 to 1
  float hitChanceTargetSneaking = 0.0f;
  float maxDistanceInCentimetersForDefinitiveHit = 0.0f;
  float delayBetweenShots = 0.0f;
  int numShotsPerBurst = 0;  // at least 1
  VString shellEjectBoneName;
  VString shellEjectParticleEffectFileName;
  const ProjectileDef* projectile = nullptr;  // the definition named projectileDefName; never null after loading

  int DrawClipSize() const;
};

class GrenadeDef : public VTypedObject
{
  V_DECLARE_CLASS

public:
  static void GrenadeDef_BuildVarList(VARIABLE_LIST& list);

  GRENADE_TYPE type = GRENADE_HP;  // derived from the name
  VString meshFileName;
  VString particleTrailFileName;
  hkvVec3 boneOffset{};  // offset from the throwing hand
  float explosionRadius = 0.0f;
  float blendDuration = 0.0f;  // seconds for which the flash blinds the player
  float blendAngle = 0.0f;
  float blendFalloff = 0.0f;
  float explosionForce = 0.0f;
  int damage = 0;
  int hits = 0;
  VString throwSoundEventName;  // when the enemy takes the grenade in his hand, or spits
  VString landSoundEventName;   // when it hits the floor or a wall
  VString explosionSoundEventName;
};

// The definitions of one kind, by name.
class DefMgrBase
{
public:
  virtual ~DefMgrBase() = default;
  void LoadFromFile(const char* rootName, const char* fileName, const char* elementName);  // stops at the first error

protected:
  virtual bool Contains(const VString& name) const = 0;
  virtual VTypedObject& Create(const VString& name) = 0;
  virtual void OnDefLoaded(const VString& /*name*/, VTypedObject& /*definition*/) {}
};

template <typename Def>
class DefMgr : public DefMgrBase
{
public:
  const Def* Find(std::string_view name) const  // compares names exactly; null if there is none
  {
    const auto found = m_Defs.find(VString(name));
    return found == m_Defs.end() ? nullptr : found->second.Get();
  }
  const std::map<VString, VSmartPtr<Def>>& GetAll() const { return m_Defs; }

protected:
  bool Contains(const VString& name) const override { return m_Defs.contains(name); }
  VTypedObject& Create(const VString& name) override { return *(m_Defs[name] = new Def); }

  std::map<VString, VSmartPtr<Def>> m_Defs;
};

class ProjectileDefMgr : public DefMgr<ProjectileDef>
{
protected:
  void OnDefLoaded(const VString& name, VTypedObject& definition) override;
};

class WeaponDefMgr : public DefMgr<WeaponDef>
{
protected:
  // Ends the program if the weapon's projectile is not defined.
  void OnDefLoaded(const VString& name, VTypedObject& definition) override;
};

class GrenadeDefMgr : public DefMgr<GrenadeDef>
{
public:
  void Load();
  // Null if the file defines none of this type.
  const GrenadeDef* GetDef(GRENADE_TYPE type) const { return m_Table[type]; }

private:
  const GrenadeDef* m_Table[kAICount<GRENADE_TYPE>] = {};
};

extern ProjectileDefMgr g_ProjectileDefs;
extern WeaponDefMgr g_WeaponDefs;
extern GrenadeDefMgr g_GrenadeDefs;

void LoadWeaponSystem();  // loads all three files; call it once
