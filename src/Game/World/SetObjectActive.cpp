/*
 * Switches an object of the scene on or off, whatever its kind. SetObjectActive finds the first
 * table row that fits the object's runtime type; the row's function casts the object, and the
 * overload of SetActive for that type does the work. A new kind needs an overload above
 * SetKindActive and a row in front of those of its bases.
 */
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Particles.h"
#include "Engine/Scene/StaticMesh.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/World/StageTable.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
// What it means for each kind

void SetActive(VisLightSource_cl& light, bool active)
{
  if (active)
    VaelGame::Get()->SwitchLightOn(&light);
  else
    VaelGame::Get()->SwitchLightOff(&light);
}

void SetActive(VFogObject& fog, bool active)
{
  fog.SetActive(active);
}

void SetActive(VisStaticMeshInstance_cl& mesh, bool active)
{
  // Visibility and solidity change together, so that a hidden mesh doesn't remain solid.
  mesh.SetVisibleBitmask(active ? VisStaticMeshInstance_cl::kDefaultVisibleBitmask : 0u);
  mesh.m_IsSolid = active;
}

void SetActive(VisParticleEffect_cl& effect, bool active)
{
  effect.SetVisible(active);
  effect.SetPause(!active);
}

void SetActive(VaelBaseEntity& entity, bool active)
{
  entity.SetVisible(active);
}

void SetActive(VisBaseEntity_cl& entity, bool active)
{
  // Reached only by entities that the earlier row for VaelBaseEntity hasn't caught.
  entity.SetVisibleBitmask(active ? 0xffffffffu : 0u);
}

template <typename T>
void SetKindActive(VisTypedEngineObject_cl& object, bool active)
{
  // The cast is unchecked; it relies on the row's type having been tested with IsOfType.
  SetActive(static_cast<T&>(object), active);
}

// The first row that fits counts: derived classes stand before their bases. Enemies, blockers, decals, cutscenes and
// components that can be switched off have their rows here, too.
constexpr struct
{
  const VType* kind;
  void (*set)(VisTypedEngineObject_cl& object, bool active);
} kKinds[] = {
    {&VisLightSource_cl::s_Type, SetKindActive<VisLightSource_cl>},
    {&VFogObject::s_Type, SetKindActive<VFogObject>},
    {&VisStaticMeshInstance_cl::s_Type, SetKindActive<VisStaticMeshInstance_cl>},
    {&VisParticleEffect_cl::s_Type, SetKindActive<VisParticleEffect_cl>},
    {&VaelBaseEntity::s_Type, SetKindActive<VaelBaseEntity>},
    {&VisBaseEntity_cl::s_Type, SetKindActive<VisBaseEntity_cl>},
};
}

void SetObjectActive(VisTypedEngineObject_cl* object, bool active)
{
  if (!object)
    return;
  const auto row = std::ranges::find_if(kKinds, [&](const auto& kind) { return object->IsOfType(*kind.kind); });
  // Objects of a kind without a row stay as they are.
  if (row != std::end(kKinds))
    row->set(*object, active);
}
