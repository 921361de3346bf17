/*
 * Feeds the input to the Granny file reader and plays the first animation of the result through a
 * small state machine. Each round sets a speed, advances the instance, samples a pose, builds the
 * world pose from it and then bends that with both kinds of inverse kinematics. Root motion that
 * is not a valid number ends the process, which the fuzzer reports.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/InverseKinematics.h"
#include "Engine/Animation/StateMachine/Instance.h"

// Any model or animation file must load or fail. If it loads, it can be played, posed and used for inverse kinematics.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const VSmartPtr<GrannyModel> humanoid = new GrannyModel(HumanoidRig::MakeSkeleton());
  const std::unique_ptr<GrannyFile> file(GrannyReadEntireFileFromMemory(size, data));
  if (!file)
    return 0;
  const GrannyModel& model = file->info.models.empty() ? *humanoid : *file->info.models[0];

  auto top = std::make_unique<gstate::state_machine>();
  // The reference stays valid after top is moved into the instance, because only the ownership
  // changes hands.
  auto& source = *gstate::NodeCast<gstate::anim_source>(top->AddChild(gstate::CreateNode("anim_source")));
  source.BindAnimation(&file->info, 0);
  // Declared after file, so it is destroyed before the data its source is bound to.
  GStateInstance instance(std::move(top), 0.0f, *humanoid, model);

  GrannyPoseCache cache;
  GrannyWorldPose world;
  const GrannyMatrix4 root;
  for (const float speed : {1.0f, -3.0f, 40.0f})
  {
    source.SetSpeed(speed);
    source.SetPlayOnce(speed == 1.0f);
    GStateAdvanceTime(instance, 0.1f);
    GStateProcessInterval(instance, 0.0f, 1.0f);
    if (!source.GetRootMotion(GStateInstanceTime(instance), 0.1f).translation.IsValid())
      __builtin_trap();
    GrannyLocalPose& pose = *GStateSampleAnimationLOD(instance, cache, 0.0f);
    GrannyBuildWorldPose(model.skeleton, pose, root, world);
    const int lastBone = model.skeleton.GetBoneCount() - 1;
    GrannyIKUpdate2Bone({model.skeleton, pose, root, world}, lastBone, {10, 0, 20}, {0, 1, 0}, 0.2f, 0.5f);
    GrannyIKAimAt({model.skeleton, pose, root, world}, lastBone, 9, 1, {}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {90, 0, 0});
  }
  return 0;
}
