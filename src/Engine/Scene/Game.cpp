#include "Engine/Scene/Game.h"

#include "Engine/Scene/TypedEngineObject.h"

void VisGame_cl::SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA, intptr_t paramB)
{
  if (target)
    target->MessageFunction(id, paramA, paramB);
}
