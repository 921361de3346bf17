/*
 * Creates entities and lights, keeps particle effects loaded, and switches lights together with
 * their lamps. Lights and lamps don't point at each other: the shape info pairs their unique IDs,
 * and each lookup goes from an ID to the object, so a partner that doesn't exist simply yields
 * null.
 */
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/App/TextHelpers.h"
#include "Game/Effects/Components/LightGeometry.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

VSmartPtr<VisBaseEntity_cl> VaelGame::SpawnEntity(const char* className, const char* model, const hkvVec3& position,
                                                  const char* variables)
{
  std::map<VString, VString> values;
  TokenizeString(variables, values);
  return VisGame_cl::CreateEntity(className, position, model, &values);
}

VisLightSource_cl* VaelGame::SpawnLight(const hkvVec3& position, VisLightType type, float radius)
{
  auto* light = new VisLightSource_cl(type, position, radius);
  VaelLightData::GetOrCreate(*light);
  return light;
}

void VaelGame::PreloadParticleEffect(const char* fileName)
{
  const VSmartPtr<VisParticleEffectFile_cl> file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(fileName);
  // A failed load adds nothing, and a file that is already held is not added again, so repeated
  // preloading doesn't grow the list.
  if (file && std::ranges::find(m_PreloadedEffects, file) == m_PreloadedEffects.end())
    m_PreloadedEffects.push_back(file);
}

// Lights. The lamp that belongs to a light is switched with it.

void VaelGame::SwitchLightOn(VisLightSource_cl* light)
{
  // Trigger takes no target state and serves for both directions. Without this check, switching on
  // a light that is already on would turn it off.
  if (light->IsOn())
    return;
  light->Trigger();
  SetLightGeometryState(light, true);
}

void VaelGame::SwitchLightOff(VisLightSource_cl* light)
{
  if (!light->IsOn())
    return;
  light->Trigger();
  SetLightGeometryState(light, false);
}

void VaelGame::SetLightGeometryState(const VisLightSource_cl* light, bool isOn)
{
  const auto* lamp = VisTypedEngineObject_cl::GetObjectByUniqueID(GetShapeInfo().GetPairedEntity(light->GetUniqueID()));
  auto* glow = lamp ? lamp->FindExactComponent<LightGeometry>() : nullptr;
  if (!glow)
    return;
  const VColorRef color = light->GetColor();
  // Colour channels run from 0 to 255, so the division brings them to 0 to 1 before the multiplier
  // applies: a red of 51 with a multiplier of 2 gives 0.4. Bright lights can exceed 1.
  glow->BaseColor = hkvVec4(hkvVec3(color.r, color.g, color.b) * (light->GetMultiplier() / 255.0f), 0.0f);
  glow->SetStatus(isOn);
}

VisLightSource_cl* FindLightForEntity(const VisBaseEntity_cl* entity)
{
  const int64_t light = GetShapeInfo().GetPairedLight(entity->GetUniqueID());
  return VCast<VisLightSource_cl>(VisTypedEngineObject_cl::GetObjectByUniqueID(light));
}
