/*
 * Reads the projectile, weapon and grenade definitions from XML into three global managers.
 * LoadFromFile creates an object for each element, fills it through the variables registered in
 * the BuildVarList functions, then calls OnDefLoaded, where the manager corrects values and
 * resolves names. Projectiles have to be loaded before weapons, because a weapon looks up its
 * projectile as soon as it has been read. Grenades are afterwards also sorted into a table by
 * their enum value.
 */
#include "Game/AI/Weapons/WeaponDefs.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

#include <algorithm>

V_DEFINE_CLASS(ProjectileDef, VTypedObject, GameModule);
V_REGISTER_VARIABLES(ProjectileDef, ProjectileDef_BuildVarList, "Projectile");
V_DEFINE_CLASS(WeaponDef, VTypedObject, GameModule);
V_REGISTER_VARIABLES(WeaponDef, WeaponDef_BuildVarList, "Weapon");
V_DEFINE_CLASS(GrenadeDef, VTypedObject, GameModule);
V_REGISTER_VARIABLES(GrenadeDef, GrenadeDef_BuildVarList, "Grenade");

ProjectileDefMgr g_ProjectileDefs;
WeaponDefMgr g_WeaponDefs;
GrenadeDefMgr g_GrenadeDefs;

// The text in each entry is the property name expected in the XML file, followed by the default
// value. A field without an entry here can't be set from the file.
void ProjectileDef::ProjectileDef_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&ProjectileDef::modelFileName>("modelFileName", "", "");
  list.Add<&ProjectileDef::travelParticleEffectFileName>("travelParticleEffectFileName", "", "");
  list.Add<&ProjectileDef::impactParticleEffectFileName>("impactParticleEffectFileName", "", "");
  list.Add<&ProjectileDef::impactSoundEventName>("impactSoundEventName", "", "");
  list.Add<&ProjectileDef::impactSoundChance>("impactSoundChance", "0.0f", "");
  list.Add<&ProjectileDef::wallmarkTextureFileName>("wallmarkTextureFileName", "", "");
  list.Add<&ProjectileDef::wallmarkScale>("wallmarkScale", "1.0f", "");
  list.Add<&ProjectileDef::wallmarkOffset>("wallmarkOffset", "0.0f", "");
  list.Add<&ProjectileDef::wallmarkAllowRotation>("wallmarkAllowRotation", "false", "");
  list.Add<&ProjectileDef::wallmarkLifeTime>("wallmarkLifeTime", "0.0f", "");
  list.Add<&ProjectileDef::wallmarkFadeTime>("wallmarkFadeTime", "0.0f", "");
  // FireBullets casts rays only for a speed of zero or less. The default is above that, so a
  // projectile that hits at once has to set its speed to 0.
  list.Add<&ProjectileDef::speed>("speed", "100.0f", "");
  // This is also the length of a bullet's ray, measured from the origin of the shot.
  list.Add<&ProjectileDef::maxTravelDistance>("maxTravelDistance", "10000.0f", "");
  list.Add<&ProjectileDef::minDesiredDistanceToTarget>("minDesiredDistanceToTarget", "0.0f", "");
  list.Add<&ProjectileDef::maxLifeDuration>("maxLifeDuration", "2.0f", "");
  list.Add<&ProjectileDef::damageAmount>("damageAmount", "1", "");
  list.Add<&ProjectileDef::damageHits>(
      "damageHits", "1", "If set above 1, it will cause damageAmount damage every second for damageHits seconds");
}

void WeaponDef::WeaponDef_BuildVarList(VARIABLE_LIST& list)
{
  // A property of this name has no lasting effect, because OnDefLoaded overwrites it with the name
  // attribute of the element.
  list.Add<&WeaponDef::name>("name", "", "");
  list.Add<&WeaponDef::overriddenWeaponBoneInHolder>("overriddenWeaponBoneInHolder", "", "");
  list.Add<&WeaponDef::modelFileName>("modelFileName", "", "");
  list.Add<&WeaponDef::grannyHeavyWeaponWeight>("grannyHeavyWeaponWeight", "0.0f", "");
  list.Add<&WeaponDef::muzzleBoneName>("muzzleBoneName", "", "");
  list.Add<&WeaponDef::muzzleParticleEffectFileName>("muzzleParticleEffectFileName", "", "");
  list.Add<&WeaponDef::shootSoundEventName>("shootSoundEventName", "", "");
  list.Add<&WeaponDef::reloadSoundEventName>("reloadSoundEventName", "", "");
  // Has to match a loaded projectile. The default is empty, and a name that isn't found is a fatal
  // error in OnDefLoaded.
  list.Add<&WeaponDef::projectileDefName>("projectileDefName", "", "");
  list.Add<&WeaponDef::numBulletsPerShot>("numBulletsPerShot", "1", "");
  list.Add<&WeaponDef::clipSizeMin>("clipSizeMin", "1", "");
  list.Add<&WeaponDef::clipSizeMax>("clipSizeMax", "1", "");
  // Both angles are in degrees and apply to shots without a target entity. With 2 and 5, a bullet
  // is off by 2 to 5 degrees on each of the two axes.
  list.Add<&WeaponDef::minRandomDeviationAngleNoTarget>("minRandomDeviationAngleNoTarget", "0.0f", "");
  list.Add<&WeaponDef::maxRandomDeviationAngleNoTarget>("maxRandomDeviationAngleNoTarget", "0.0f", "");
  // Chances run from 0 to 1, and AimAtCharacter clamps what lies outside. With the default of 0,
  // shots at characters miss on purpose beyond the distance for definitive hits.
  list.Add<&WeaponDef::hitChanceTargetStanding>("hitChanceTargetStanding", "0.0f", "");
  list.Add<&WeaponDef::hitChanceTargetSneaking>("hitChanceTargetSneaking", "0.0f", "");
  list.Add<&WeaponDef::maxDistanceInCentimetersForDefinitiveHit>("maxDistanceInCentimetersForDefinitiveHit", "0.0f",
                                                                 "");
  list.Add<&WeaponDef::delayBetweenShots>("delayBetweenShots", "0.0f", "");
  list.Add<&WeaponDef::numShotsPerBurst>("numShotsPerBurst", "1", "");
  list.Add<&WeaponDef::shellEjectBoneName>("shellEjectBoneName", "", "");
  list.Add<&WeaponDef::shellEjectParticleEffectFileName>("shellEjectParticleEffectFileName", "", "");
}

void GrenadeDef::GrenadeDef_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&GrenadeDef::meshFileName>("meshFileName", "", "");
  list.Add<&GrenadeDef::particleTrailFileName>("particleTrailFileName", "", "");
  list.Add<&GrenadeDef::boneOffset>("boneOffset", "0/0/0", "");
  list.Add<&GrenadeDef::explosionRadius>("explosionRadius", "0.0f", "");
  list.Add<&GrenadeDef::blendDuration>("blendDuration", "0.0f", "");
  list.Add<&GrenadeDef::blendAngle>("blendAngle", "0.0f", "");
  list.Add<&GrenadeDef::blendFalloff>("blendFalloff", "0.0f", "");
  list.Add<&GrenadeDef::explosionForce>("explosionForce", "0.0f", "");
  list.Add<&GrenadeDef::damage>("damage", "0", "");
  list.Add<&GrenadeDef::hits>("hits", "0", "Number of damage hits this grenade causes (damge over time)");
  list.Add<&GrenadeDef::throwSoundEventName>("throwSoundEventName", "", "");
  list.Add<&GrenadeDef::landSoundEventName>("landSoundEventName", "", "");
  list.Add<&GrenadeDef::explosionSoundEventName>("explosionSoundEventName", "", "");
}

// Both limits are included: 5 and 8 give 5 plus a remainder from 0 to 3. The maximum must not be
// below the minimum, or the divisor could become zero; OnDefLoaded sees to that.
int WeaponDef::DrawClipSize() const
{
  return clipSizeMin + EngineRand() % (clipSizeMax - clipSizeMin + 1);
}

// Reading

void DefMgrBase::LoadFromFile(const char* rootName, const char* fileName, const char* elementName)
{
  // The row and the tag come from the element itself, so the same helper reports definitions and
  // their properties.
  const auto warn = [&](const TiXmlElement& element, const char* attribute) {
    VisError_cl::Warning("DefMgrBase::LoadFromFile: '%s' line #%i: <%s> element lacks attribute '%s' .", fileName,
                         element.Row(), element.Value(), attribute);
  };
  TiXmlDocument document;
  if (!LoadXml(document, fileName))
    return VisError_cl::Warning("DefMgrBase::LoadFromFile: could not load file '%s': %s.", fileName,
                                document.ErrorDesc());
  const TiXmlElement* root = document.FirstChildElement(rootName);
  if (!root)
    return VisError_cl::Warning("DefMgrBase::LoadFromFile: '%s': root element <%s> not found.", fileName, rootName);

  for (const TiXmlElement* element = root->FirstChildElement(elementName); element;
       element = element->NextSiblingElement(elementName))
  {
    const char* name = element->Attribute("name");
    // A missing name ends the reading of the file. Definitions read before it stay loaded.
    if (!name)
      return warn(*element, "name");
    // Names are the keys by which definitions are found, so the first one is kept and reading
    // stops at the second.
    if (Contains(name))
      return VisError_cl::Warning("DefMgrBase::LoadFromFile: '%s' line #%i: there is already a Def named '%s'.",
                                  fileName, element->Row(), name);
    VTypedObject& definition = Create(name);
    for (const TiXmlElement* property = element->FirstChildElement("Property"); property;
         property = property->NextSiblingElement("Property"))
    {
      const char* key = property->Attribute("name");
      const char* value = property->Attribute("value");
      // A property needs both attributes. The warning names the first one that is missing.
      if (!key || !value)
        return warn(*property, key ? "value" : "name");
      const VisVariable_cl* variable = definition.GetVariable(key);
      // A wrong key or value is reported, but reading goes on, unlike after a missing attribute.
      if (!variable || !variable->Accepts(value))
        VisError_cl::Warning("DefMgrBase::LoadFromFile: '%s' line #%i: '%s' has no property '%s' that can be '%s'.",
                             fileName, property->Row(), name, key, value);
      definition.SetVariable(key, value);
    }
    // Called after the last property, so the managers check the values from the file and not the
    // defaults.
    OnDefLoaded(name, definition);
  }
}

void ProjectileDefMgr::OnDefLoaded(const VString& name, VTypedObject& definition)
{
  static_cast<ProjectileDef&>(definition).name = name;
}

void WeaponDefMgr::OnDefLoaded(const VString& name, VTypedObject& definition)
{
  auto& weapon = static_cast<WeaponDef&>(definition);
  weapon.name = name;
  // A file may give just the minimum. With a minimum of 6 and the default maximum of 1, the
  // maximum becomes 6 and each clip holds 6 rounds.
  weapon.clipSizeMax = std::max(weapon.clipSizeMin, weapon.clipSizeMax);
  // A burst has at least one shot, so zero and negative numbers are reported and raised to 1.
  if (weapon.numShotsPerBurst < 1)
  {
    VisError_cl::Warning("WeaponDef '%s': numShotsPerBurst is %i; using 1", name.AsChar(), weapon.numShotsPerBurst);
    weapon.numShotsPerBurst = 1;
  }
  // The pointer refers to an object of g_ProjectileDefs, which therefore has to outlive the weapon
  // definitions. Firing uses it without a test, which is why a missing projectile is fatal here.
  weapon.projectile = g_ProjectileDefs.Find(weapon.projectileDefName);
  if (!weapon.projectile)
    VisError_cl::FatalError("WeaponDef '%s': the specified projectileDef '%s' does not exist", name.AsChar(),
                            weapon.projectileDefName.AsChar());
}

void GrenadeDefMgr::Load()
{
  // Clears the entries of an earlier load. A grenade type without a definition keeps a null entry,
  // so users of the table have to expect that.
  std::ranges::fill(m_Table, nullptr);
  LoadFromFile("GrenadeDefs", "WeaponSystem/GrenadeDefs.xml", "GrenadeDef");
  const std::vector<std::string> types = SplitAINameList(GetAINameList(GRENADE_TYPE()));
  for (const auto& [name, definition] : m_Defs)
  {
    // The position of a name in the list serves as its enum value, so the third name gets the
    // value 2. This needs an enum that counts up from 0 without gaps.
    const auto found = std::ranges::find(types, name.AsChar());
    if (found == types.end())
    {
      VisError_cl::Warning("GrenadeDef '%s' maps to unknown GRENADE_TYPE enum in C++", name.AsChar());
      // The definition stays in m_Defs under its name but gets no place in the table.
      continue;
    }
    definition->type = static_cast<GRENADE_TYPE>(found - types.begin());
    m_Table[definition->type] = definition;
  }
}

void LoadWeaponSystem()
{
  // Later calls do nothing once weapons are loaded, so the definitions that existing weapons point
  // to aren't read again.
  if (!g_WeaponDefs.GetAll().empty())
    return;
  // The order matters: weapons resolve their projectile names while they are being read.
  g_ProjectileDefs.LoadFromFile("ProjectileDefs", "WeaponSystem/ProjectileDefs.xml", "ProjectileDef");
  g_WeaponDefs.LoadFromFile("WeaponDefs", "WeaponSystem/WeaponDefs.xml", "WeaponDef");
  g_GrenadeDefs.Load();
}
