/*
 * Loads the input both as a static and as a dynamic mesh, places them and sends the same ray
 * through the scene before and after a bone is moved. The results of loading are not checked, so
 * the later steps also run for a refused model.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/AnimConfig.h"
#include "Engine/Scene/Meshes/CollisionToolkit.h"
#include "Engine/Scene/Meshes/PosedMesh.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "tests/Support/TempFolder.h"

// Any model must load or fail. If it loads, it can be placed, posed and hit by rays.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write("input.model", {reinterpret_cast<const char*>(data), size});

  const VSmartPtr<VisStaticMeshInstance_cl> wall(new VisStaticMeshInstance_cl);
  wall->SetMesh(VStaticMesh::LoadFromFile("input.model"));
  const VSmartPtr<VisBaseEntity_cl> entity(new VisBaseEntity_cl);
  entity->SetMesh(VDynamicMesh::LoadFromFile("input.model"));
  entity->SetTraceAccuracy(VisBaseEntity_cl::kTrace_Mesh);
  VisCollisionToolkit_cl::TraceLine({0, 0, 100}, {1, 1, -100});
  const VSmartPtr<VisAnimConfig_cl> config = VisAnimConfig_cl::CreateSkeletalConfig(entity->GetMesh());
  entity->SetAnimConfig(config);
  // There may be no config, and then the second ray meets the entity unposed.
  if (config)
    config->GetFinalResult()->SetCustomBoneTranslation(0, {1, 2, 3});
  VisCollisionToolkit_cl::TraceLine({0, 0, 100}, {1, 1, -100});

  for (VisTypedEngineObject_cl* object :
       {static_cast<VisTypedEngineObject_cl*>(wall.Get()), static_cast<VisTypedEngineObject_cl*>(entity.Get())})
    object->DisposeObject();
  // The smart pointers hold both objects until the function returns, so the meshes are released by
  // hand. Only then can the purge drop them, which matters because the next input uses the same
  // file name.
  wall->SetMesh(nullptr);
  entity->SetMesh(nullptr);
  VisTypedEngineObject_cl::FreeDisposedObjects();
  PurgeAllResourceManager();
  return 0;
}
