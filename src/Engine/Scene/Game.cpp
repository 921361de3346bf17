/*
 * Lets game code create, remove, find and message objects. CreateEntity makes its checks before it
 * creates the instance, so a null result leaves no half-built entity behind.
 */
#include "Engine/Scene/Game.h"

#include "Engine/Base/Error.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Path.h"

void VisGame_cl::SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA, intptr_t paramB)
{
  if (target)
    target->MessageFunction(id, paramA, paramB);
}

// An unknown name only causes a warning, and the remaining variables are still set.
static void SetVariables(VisBaseEntity_cl& entity, const std::map<VString, VString>& variables)
{
  for (const auto& [name, value] : variables)
  {
    if (!entity.SetVariable(name.AsChar(), value.AsChar()))
      VisError_cl::Warning("VisGame_cl::CreateEntity: a %s has no variable '%s'", entity.GetTypeId()->GetClassName(),
                           name.AsChar());
  }
}

VisBaseEntity_cl* VisGame_cl::CreateEntity(const char* className, const hkvVec3& position, const char* model,
                                           const std::map<VString, VString>* variables)
{
  const VString modelName(model);
  // The smart pointer keeps the mesh alive until the entity has it, and releases it if the class
  // check below fails.
  const VSmartPtr<VDynamicMesh> mesh(modelName.IsEmpty() ? nullptr : VDynamicMesh::LoadFromFile(model));
  if (!mesh && !modelName.IsEmpty())
    return nullptr;
  const VType* type = Vision::FindType(className);
  if (!type || !type->IsDerivedFrom(VisBaseEntity_cl::s_Type) || type->IsAbstract())
    return nullptr;
  auto* entity = static_cast<VisBaseEntity_cl*>(type->CreateInstance());
  entity->SetPosition(position);
  if (mesh)
    entity->SetMesh(mesh);
  if (variables)
    SetVariables(*entity, *variables);
  // Runs last, so that InitFunction finds the position, mesh and variables in place.
  entity->InitFunction();
  return entity;
}

void VisGame_cl::RemoveEntity(VisBaseEntity_cl* entity)
{
  if (entity)
    entity->Remove();
}

VisPath_cl* VisGame_cl::SearchPath(const char* key)
{
  // Objects of other classes may share the key, so the cast skips them.
  for (VisTypedEngineObject_cl* object : VisTypedEngineObject_cl::GetObjectsByKey(key))
  {
    if (VisPath_cl* path = VCast<VisPath_cl>(object))
      return path;
  }
  return nullptr;
}
