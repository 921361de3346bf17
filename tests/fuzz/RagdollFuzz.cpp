/*
 * Loads the input as a ragdoll collection, maps it onto a humanoid skeleton and lets it fall for
 * ten steps, a third of a second. The collection is released last, after the mapping, the model
 * and the physics module that worked with it.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/Pose.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/Ragdoll.h"
#include "Engine/Scene/Entity.h"
#include "tests/Support/PhysicsScenery.h"
#include "tests/Support/TempFolder.h"

// Any ragdoll file must load or fail. If it loads, the ragdoll can fall onto a floor.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write("input.xml", {reinterpret_cast<const char*>(data), size});
  grp_collection* collection = grp_loadCollection("input.xml");
  if (!collection)
    return 0;
  {
    // The scope ends the physics module before the collection is released.
    vPhysXModule physics;
    PhysicsScenery scenery;
    scenery.AddFloor();
    GrannyModelInstance model;
    model.model = new GrannyModel(HumanoidRig::MakeSkeleton());
    auto* owner = new VisBaseEntity_cl;
    grp_mapping* ragdoll = grp_createMapping(*collection, *physics.GetNxScene(), model, *owner);
    for (int step = 0; step < 10; ++step)
      physics.Step(1.0f / 30.0f);
    GrannyWorldPose pose;
    // Creating the mapping can fail even when the collection loaded.
    if (ragdoll)
      grp_getWorldPose(*ragdoll, {}, pose);
    // The mapping was created with the owner, so it goes before the owner is disposed of.
    grp_releaseMapping(ragdoll);
    owner->DisposeObject();
  }
  grp_releaseCollection(collection);
  VisElementManager_cl::EndFrame();
  return 0;
}
