/*
 * Saves or restores the place, the activity and the class-specific state of a scene object, with
 * the same code for both directions. Values are taken from the object, passed through the stream
 * and set again, in ExchangePlace only when loading. ExchangeActivity picks a function from a
 * table by the object's type, while ExchangeOwnState leaves the work to the object's message
 * handling. The order of the stream calls is the save format, so a changed order no longer fits
 * data saved before.
 */
#include "Game/World/ObjectState.h"

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles.h"
#include "Engine/Scene/StaticMesh.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/World/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static void ExchangeRotation(VaelSaveGame& stream, hkvMat3& rotation)
{
  for (hkvVec3& column : rotation.columns)
    stream.Exchange(column);
}

// What turns on and on needs the angles that it has reached, too: a rotation has several.
void ExchangePlace(VaelSaveGame& stream, VisObject3D_cl& object)
{
  hkvVec3 position = object.GetPosition();
  hkvVec3 orientation = object.GetOrientation();
  hkvMat3 rotation = object.GetRotationMatrix();
  stream.Exchange(position);
  stream.Exchange(orientation);
  ExchangeRotation(stream, rotation);
  // Saving ends here, so an object is not moved, even to its own place, by being saved.
  if (stream.IsWriting())
    return;
  object.SetPosition(position);
  object.SetOrientation(orientation);
  // The matrix is set last, so that the saved one stands, whatever setting the angles has done to
  // the rotation.
  object.SetRotationMatrix(rotation);
}

namespace
{
// What it means for each kind

void Exchange(VaelSaveGame& stream, VisLightSource_cl& light)
{
  bool isOn = light.IsOn();
  stream.Exchange(isOn);
  if (isOn)
    VaelGame::Get()->SwitchLightOn(&light);
  else
    VaelGame::Get()->SwitchLightOff(&light);
}

void Exchange(VaelSaveGame& stream, VFogObject& fog)
{
  bool isActive = fog.IsActive();
  stream.Exchange(isActive);
  fog.SetActive(isActive);
}

void Exchange(VaelSaveGame& stream, VisStaticMeshInstance_cl& mesh)
{
  stream.Exchange(mesh.m_IsSolid);
  // With their number: the model may have been made anew since.
  const std::span<VisStaticSubmeshInstance_cl> submeshes = mesh.GetSubmeshInstances();
  const size_t count = static_cast<size_t>(stream.ExchangeCount(submeshes.size(), sizeof(uint32_t)));
  // With four masks saved and six submeshes present, the loop fills submeshes 0 to 3 and leaves 4
  // and 5 alone. With six saved and four present, the last two go into spare, so that the data
  // behind them is read from the right place.
  for (size_t i = 0; i < count; ++i)
  {
    uint32_t spare = 0;
    stream.Exchange(i < submeshes.size() ? submeshes[i].m_VisibleBitmask : spare);
  }
}

void Exchange(VaelSaveGame& stream, VisParticleEffect_cl& effect)
{
  bool isPaused = effect.IsPaused();
  bool isFinished = effect.IsFinished();
  stream.Exchange(effect.m_VisibleBitmask);
  stream.Exchange(isPaused);
  stream.Exchange(isFinished);
  effect.SetPause(isPaused);
  if (isFinished)
    effect.SetFinished();
}

void Exchange(VaelSaveGame& stream, VaelBaseEntity& entity)
{
  bool isVisible = entity.IsVisible();
  stream.Exchange(isVisible);
  entity.SetVisible(isVisible);
}

void Exchange(VaelSaveGame& stream, VisBaseEntity_cl& entity)
{
  uint32_t mask = entity.GetVisibleBitmask();
  stream.Exchange(mask);
  entity.SetVisibleBitmask(mask);
}

// Gives the overloads a common signature for the table. The cast is valid only because
// ExchangeActivity has checked the object against the type in the same row.
template <typename T>
void ExchangeKind(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  Exchange(stream, static_cast<T&>(object));
}

// The first row that fits counts: derived classes stand before their bases.
constexpr struct
{
  const VType* kind;
  void (*exchange)(VaelSaveGame& stream, VisTypedEngineObject_cl& object);
} kKinds[] = {
    {&VisLightSource_cl::s_Type, ExchangeKind<VisLightSource_cl>},
    {&VFogObject::s_Type, ExchangeKind<VFogObject>},
    {&VisStaticMeshInstance_cl::s_Type, ExchangeKind<VisStaticMeshInstance_cl>},
    {&VisParticleEffect_cl::s_Type, ExchangeKind<VisParticleEffect_cl>},
    {&VaelBaseEntity::s_Type, ExchangeKind<VaelBaseEntity>},
    {&VisBaseEntity_cl::s_Type, ExchangeKind<VisBaseEntity_cl>},
};
}

// Bodies with physics have their velocity here, too, and whether they sleep.
void ExchangeActivity(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  // An object that fits no row neither writes nor reads anything, so adding a row changes the
  // format of saved data.
  const auto row = std::ranges::find_if(kKinds, [&](const auto& kind) { return object.IsOfType(*kind.kind); });
  if (row != std::end(kKinds))
    row->exchange(stream, object);
}

void ExchangeOwnState(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  // The message has no stream among its arguments; the scope lasts until SendMsg has returned.
  const SaveStreamScope scope(stream);
  VisGame_cl::SendMsg(&object, stream.IsWriting() ? VAEL_MSG_SAVE_STATE : VAEL_MSG_LOAD_STATE);
}
