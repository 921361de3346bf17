// Registers object kinds for the engine's classes, which don't know the game and can't do it themselves.

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Trigger.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

namespace
{
// Works through the game object instead of the light, so VaelGame must exist whenever a light is
// shown, hidden, saved or loaded.
void SetLightActive(VisLightSource_cl& light, bool active)
{
  if (active)
    VaelGame::Get()->SwitchLightOn(&light);
  else
    VaelGame::Get()->SwitchLightOff(&light);
}

// The same calls serve both directions: a value is taken from the light, passed through the stream
// and set again. Saving therefore sets what the light already has; loading sets what the stream
// has put in its place.
void ExchangeLight(VaelSaveGame& stream, VisLightSource_cl& light)
{
  bool isOn = light.IsOn();
  stream.Exchange(isOn);
  SetLightActive(light, isOn);
  // Cutscenes change colour and radius for good.
  VColorRef color = light.GetColor();
  float radius = light.GetRadius();
  // The colour is stored as raw bytes, so its memory layout is part of the save format.
  stream.Exchange(&color, sizeof color);
  stream.Exchange(radius);
  light.SetColor(color);
  light.SetRadius(radius);
}

void ExchangeFog(VaelSaveGame& stream, VFogObject& fog)
{
  bool isActive = fog.IsActive();
  stream.Exchange(isActive);
  fog.SetActive(isActive);
}

void SetMeshActive(VisStaticMeshInstance_cl& mesh, bool active)
{
  // A hidden mesh must also stop being solid, or it would go on blocking things unseen.
  mesh.SetVisibleBitmask(active ? VisStaticMeshInstance_cl::kDefaultVisibleBitmask : 0u);
  mesh.SetSolid(active);
}

void ExchangeMesh(VaelSaveGame& stream, VisStaticMeshInstance_cl& mesh)
{
  bool isSolid = mesh.IsSolid();
  stream.Exchange(isSolid);
  mesh.SetSolid(isSolid);
  // The count is also saved, because the model may have changed when the game is loaded.
  const std::span<VisStaticSubmeshInstance_cl> submeshes = mesh.GetSubmeshInstances();
  const size_t count = static_cast<size_t>(stream.ExchangeCount(submeshes.size(), sizeof(uint32_t)));
  // If five masks were saved and the model now has three submeshes, masks 3 and 4 are read into
  // spare, which keeps the stream in step for the data that follows.
  for (size_t i = 0; i < count; ++i)
  {
    uint32_t spare = 0;
    stream.Exchange(i < submeshes.size() ? submeshes[i].m_VisibleBitmask : spare);
  }
}

void SetParticlesActive(VisParticleEffect_cl& effect, bool active)
{
  effect.SetVisible(active);
  effect.SetPause(!active);
}

void ExchangeParticles(VaelSaveGame& stream, VisParticleEffect_cl& effect)
{
  bool isPaused = effect.IsPaused();
  bool isFinished = effect.IsFinished();
  stream.Exchange(effect.m_VisibleBitmask);
  stream.Exchange(isPaused);
  stream.Exchange(isFinished);
  effect.SetPause(isPaused);
  // This goes one way: a saved false leaves the effect as it is.
  if (isFinished)
    effect.SetFinished();
}

void SetEntityActive(VisBaseEntity_cl& entity, bool active)
{
  // Showing sets all 32 bits, whatever the mask was before.
  entity.SetVisibleBitmask(active ? 0xffffffffu : 0u);
}

void ExchangeEntity(VaelSaveGame& stream, VisBaseEntity_cl& entity)
{
  uint32_t mask = entity.GetVisibleBitmask();
  stream.Exchange(mask);
  entity.SetVisibleBitmask(mask);
}

// Saves or loads the state with the entities inside, because they must not trigger the box again.
void ExchangeTriggerBox(VaelSaveGame& stream, TriggerBoxEntity_cl& box)
{
  bool isWatching = box.IsWatching();
  stream.Exchange(isWatching);
  box.SetWatching(isWatching);
  std::vector<VWeakPtr<VisBaseEntity_cl>> inside = box.GetEntitiesInside();
  ExchangeEntityWeakRefs(stream, inside);
  // The list is a copy, so after loading it has to be handed back to the box.
  if (!stream.IsWriting())
    box.SetEntitiesInside(std::move(inside));
}

// Initialising the array runs the registrations. A member function such as VFogObject::SetActive
// fits because std::function passes the object as its first argument. Rows without a saving order
// take it from the nearest base class that has one, or else count as Scenery.
const bool s_AreEngineKindsRegistered[] = {
    RegisterObjectKind<VisLightSource_cl>({SetLightActive, ExchangeLight}),
    RegisterObjectKind<VFogObject>({&VFogObject::SetActive, ExchangeFog}),
    RegisterObjectKind<VisStaticMeshInstance_cl>({SetMeshActive, ExchangeMesh}),
    RegisterObjectKind<VisParticleEffect_cl>({SetParticlesActive, ExchangeParticles}),
    RegisterObjectKind<VisBaseEntity_cl>({SetEntityActive, ExchangeEntity, SavingOrder::Entities}),
    RegisterObjectKind<TriggerBoxEntity_cl>({&TriggerBoxEntity_cl::SetWatching, ExchangeTriggerBox}),
};
}
