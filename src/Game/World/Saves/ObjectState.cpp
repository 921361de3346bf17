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

// The angles are saved besides the rotation, because one rotation has several sets of angles: an object that turns on
// and on in small steps needs its own.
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
