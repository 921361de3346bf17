/*
 * Builds one text from the running world, so that two states can be compared as strings and a
 * difference shows up in a readable line. DescribeWorld writes the game, goals, stages and main
 * layer, then each zone with its flags and content. It hands the object lists to DescribeObjects,
 * which sorts them and lets DescribeObject write one line for each object.
 */
#pragma once

#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

// Describes the visible state of the running scene as lines of text. It uses no functions of saved games, so it can
// tell whether a loaded game is the same. Clocks are left out.

inline VString DescribeExactly(const hkvVec3& vector)
{
  // Nine significant digits are enough to tell any two different floats apart: 0.1f becomes
  // 0.100000001, and its neighbours get other digits.
  return FormatString("%.9g/%.9g/%.9g", vector.x, vector.y, vector.z);
}

inline VString DescribeFlags(const FlagSet& flags)
{
  // The word is written even for an empty set, so a set without names still has its place in the
  // line.
  VString text = ", flags";
  for (const VString& name : flags.GetNames())
    text += " " + name;
  return text;
}

inline VString DescribeObject(const VisTypedEngineObject_cl& object)
{
  // The ID and key come first. The casts below are separate tests and not a chain, so an object
  // that matches several types gets a part for each of them.
  VString text = FormatString("%lli %s:", static_cast<long long>(object.GetUniqueID()), object.GetObjectKey().AsChar());
  if (const auto* trigger = VCast<VaelTrigger>(&object))
    text += trigger->IsEnabled() ? " enabled" : " disabled";
  if (const auto* light = VCast<VisLightSource_cl>(&object))
    text += FormatString(" %s, radius %.9g, colour %i/%i/%i", light->IsOn() ? "on" : "off", light->GetRadius(),
                         light->GetColor().r, light->GetColor().g, light->GetColor().b);
  if (const auto* fog = VCast<VFogObject>(&object))
    text += fog->IsActive() ? " on" : " off";
  if (const auto* effect = VCast<VisParticleEffect_cl>(&object))
    text += FormatString(" visible %i, paused %i", effect->IsVisible(), effect->IsPaused());
  if (const auto* entity = VCast<VisBaseEntity_cl>(&object))
    text += FormatString(" mask %x", entity->GetVisibleBitmask());
  if (const auto* place = VCast<VisObject3D_cl>(&object))
    text += " at " + DescribeExactly(place->GetPosition()) + ", turned " + DescribeExactly(place->GetOrientation());
  if (const auto* mesh = VCast<VisStaticMeshInstance_cl>(&object))
  {
    // The bitmasks are written in hexadecimal, and each submesh adds its own mask in the order of
    // the mesh.
    text += FormatString(" collision %x, masks", mesh->GetCollisionBitmask());
    for (const VisStaticSubmeshInstance_cl& submesh : mesh->GetSubmeshInstances())
      text += FormatString(" %x", submesh.m_VisibleBitmask);
  }
  return text;
}

// Describes the objects of a level file.
inline VString DescribeObjects(const ZoneContent& content)
{
  // This is a copy, so sorting does not change the order in the level itself.
  ZoneContent::ObjectList objects = content.GetObjects();
  // Sorting by ID makes the text independent of the order in which the objects were created or
  // loaded.
  std::ranges::sort(objects, {}, [](const auto& object) { return object->GetUniqueID(); });
  VString text;
  // Objects with the ID 0 add nothing, not even an empty line.
  for (const VSmartPtr<VisTypedEngineObject_cl>& object : objects)
    text += object->GetUniqueID() != 0 ? "  " + DescribeObject(*object) + "\n" : VString();
  return text;
}

inline VString DescribeWorld()
{
  // The game, the zone manager and the globals are used without a check, so a scene must be
  // running.
  const VaelGame& game = *VaelGame::Get();
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  GameGlobals& globals = *GetGameGlobals();
  VString text = FormatString("game: result %i, saves %i", globals.m_LevelResult, globals.m_SavesThisLevel) +
                 DescribeFlags(globals.GetFlags()) + "\n";
  for (const auto& [name, goal] : game.GetMissionGoals())
    text += "goal " + name + ": " + goal.zoneName + " " + DescribeExactly(goal.position) + "\n";
  for (const auto& stage : GetStageTable().GetStages())
    text += FormatString("stage %s: zone %s, layer %s, set %s\n", stage->GetName().AsChar(), stage->m_ZoneName.AsChar(),
                         stage->m_ChildLayer.AsChar(), stage->m_ZoneSet.AsChar());
  text += "scene " + game.m_SceneName + DescribeFlags(ConditionManager::GetSceneConditionManager()->GetFlags()) + "\n" +
          DescribeObjects(manager.GetMainLayer());
  for (int i = 0; i < manager.GetZoneCount(); ++i)
  {
    // Zones appear in the order of their index, whether they are loaded or not. The comparison of
    // addresses gives 1 for the current zone and 0 for the others.
    ZoneResource& zone = *manager.GetZoneAt(i);
    text += FormatString("zone %s: current %i, loaded %i, active %i, grading %s", zone.GetZoneName().AsChar(),
                         &zone == manager.GetCurrentZone(), zone.IsFullyLoaded(), zone.m_IsActive,
                         zone.m_GradingOverride.AsChar());
    text += DescribeFlags(zone.GetConditionManager()->GetFlags()) + "\n" + DescribeObjects(zone.GetContent());
  }
  return text;
}
