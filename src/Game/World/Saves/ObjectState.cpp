#include "Game/World/Saves/ObjectState.h"

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Game/World/Saves/SaveStream.h"

static void ExchangeRotation(VaelSaveGame& stream, hkvMat3& rotation)
{
  for (hkvVec3& column : rotation.columns)
    stream.Exchange(column);
}

// Saves the Euler angles in addition to the rotation matrix. The same rotation can have different angles, and objects
// that are turned in small steps depend on theirs.
void ExchangeTransform(VaelSaveGame& stream, VisObject3D_cl& object)
{
  hkvVec3 position = object.GetPosition();
  hkvVec3 orientation = object.GetOrientation();
  hkvMat3 rotation = object.GetRotationMatrix();
  stream.Exchange(position);
  stream.Exchange(orientation);
  ExchangeRotation(stream, rotation);
  if (stream.IsWriting())
    return;
  object.SetPosition(position);
  object.SetOrientation(orientation);
  object.SetRotationMatrix(rotation);
}

void ExchangeOwnState(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
{
  const SaveStreamScope scope(stream);
  VisGame_cl::SendMsg(&object, stream.IsWriting() ? VAEL_MSG_SAVE_STATE : VAEL_MSG_LOAD_STATE);
}
