#include "Engine/Scene/Game.h"

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Mesh.h"

void VisGame_cl::SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA, intptr_t paramB)
{
  if (target)
    target->MessageFunction(id, paramA, paramB);
}

VisBaseEntity_cl* VisGame_cl::CreateEntity(const char* className, const hkvVec3& position, const char* model)
{
  const VString modelName(model);
  const VSmartPtr<VDynamicMesh> mesh(modelName.IsEmpty() ? nullptr : VDynamicMesh::LoadFromFile(model));
  if (!mesh && !modelName.IsEmpty())
    return nullptr;
  const VSmartPtr<VTypedObject> object(Vision::CreateInstance(className));
  auto* entity = VCast<VisBaseEntity_cl>(object.Get());
  if (!entity)
    return nullptr;
  entity->SetPosition(position);
  if (mesh)
    entity->SetMesh(mesh);
  entity->InitFunction();
  return entity;
}

void VisGame_cl::RemoveEntity(VisBaseEntity_cl* entity)
{
  if (entity)
    entity->Remove();
}
