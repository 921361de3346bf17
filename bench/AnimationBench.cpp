/*
 * Times the animation runtime alone, without entities, physics or drawing. A Guard advances its
 * state machine, samples it into a local pose, turns that into world matrices, corrects them with
 * inverse kinematics and writes the skinning matrices. Each Guard owns its instance, cache and
 * buffers, while all share one skeleton and one table of clips. The data comes from the Data
 * folder beside the executable, whatever the working directory is.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/InverseKinematics.h"
#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Files/Files.h"

#include <filesystem>
#include <map>

#include <benchmark/benchmark.h>

// The animation runtime alone, with the game's own state machines and clips.
namespace
{
using namespace gstate;

constexpr float kFrame = 1.0f / 60.0f;

std::string GetDataPath(const std::string& name)
{
  return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data" / name;
}

GrannyFileInfo* ResolveClip(GStateCharacterInfo*, const char* name, void*)
{
  // Clips stay loaded until the program ends, so instances can share them. A missing clip keeps
  // its null entry and is not searched for again.
  static std::map<std::string, GrannyFile*> files;
  const auto [file, isNew] = files.try_emplace(name);
  if (const std::string path = isNew ? GetDataPath("Granny/") + VPathHelper::GetFilename(name) : "";
      isNew && std::filesystem::exists(path))
    file->second = GrannyReadEntireFile(path.c_str());
  return GrannyGetFileInfo(file->second);
}

GrannyModel* GetModel()
{
  // One model serves all guards. It is static, so the reference that each Guard keeps to its
  // skeleton stays valid.
  static const VSmartPtr<GrannyModel> model = new GrannyModel(HumanoidRig::MakeSkeleton());
  model->skeleton.lodType = GrannySkeletonLodType::Estimated;
  return model;
}

std::unique_ptr<GStateInstance> LoadBody()
{
  const std::unique_ptr<GrannyFile> file(GrannyReadEntireFile(GetDataPath("Granny_SM/Character.gsf").c_str()));
  GStateCharacterInfo& info = *GStateGetCharacterInfo(file.get());
  const int set = GStateGetIndexFromSetName(info, "PistolEnemy");
  GStateBindCharacterFileReferencesForSetIdx(info, set, ResolveClip, nullptr);
  return std::unique_ptr<GStateInstance>(GStateInstantiateRetargetedCharacter(info, 0.0f, set, GetModel(), GetModel()));
}

// A guard in the most expensive ordinary state: between walking and running, at an angle, with the upper-body layer
// half on.
class Guard
{
public:
  explicit Guard(int number) : m_Body(LoadBody())
  {
    state_machine& top = *m_Body->GetTopMachine();
    const auto set = [&](const char* path, int index, float value) {
      NodeCast<parameters>(top.FindChildRecursively(path))->SetValue(index, value);
    };
    NodeCast<state_machine>(top.FindChildRecursively("Normal|Move|LowerBody"))->ChangeToNamed("Move");
    set("Normal|Parameters", 0, 0.5f);
    set("Normal|Move|LowerBody|Move|Parameters", 0, 20.0f);
    set("Normal|Move|LowerBody|Move|WalkRun|Parameters", 0, 1.0f);
    set("Normal|Move|LowerBody|Move|WalkRun|Parameters", 1, 0.4f);
    // Guards start 0.37 seconds apart, at 0, 0.37, 0.74 and so on, so they don't all sample the
    // same moment of a clip.
    GStateAdvanceTime(*m_Body, 0.37f * static_cast<float>(number));
  }

  void Animate(float allowedError)
  {
    using namespace HumanoidRig;
    GStateAdvanceTime(*m_Body, kFrame);
    benchmark::DoNotOptimize(m_Body->GetTopMachine()->GetRootMotion(GStateInstanceTime(*m_Body), kFrame));
    // The interval is the step just advanced: it starts one frame before the present time and ends
    // at it.
    GStateProcessInterval(*m_Body, GStateInstanceTime(*m_Body) - kFrame, kFrame);
    GrannyLocalPose* local = GStateSampleAnimationLOD(*m_Body, m_Cache, allowedError);
    const GrannyMatrix4 root;
    const GrannyIKPose pose{m_Skeleton, *local, root, m_World};
    // The composite matrices are left out here because the inverse kinematics below still changes
    // the world pose. They are built once, after the last correction.
    GrannyBuildWorldPoseNoComposite(m_Skeleton, *local, root, m_World);
    GrannyIKAimAt(pose, kWeapon, 9, 7, {}, {1, 0, 0}, {0, 1, 0}, {}, {400, 100, 150});
    // Adding the side to a left bone gives the right one, so each right bone must directly follow
    // its left one in the rig's numbering.
    for (const int side : {0, 1})
    {
      GrannyIKUpdate2Bone(pose, kLeftFoot + side, {0, 0, 20}, {0, 1, 0}, 0, 0);
      GrannyIKUpdate(pose, kLeftToeBase + side, 1, 1, {13, 0, 14});
    }
    GrannyBuildCompositeBufferTransposed(m_Skeleton, m_World, m_Skinning);
    // The local pose is borrowed from the cache and must go back after its last use, or each frame
    // would take another one.
    GrannyReleaseCachePose(m_Cache, local);
  }

private:
  const GrannySkeleton& m_Skeleton = GetModel()->skeleton;
  std::unique_ptr<GStateInstance> m_Body;
  GrannyPoseCache m_Cache;
  GrannyWorldPose m_World;
  // Twelve floats for each bone: a transposed matrix without its constant row.
  float m_Skinning[HumanoidRig::kBoneCount * 12];
};

// Measures the animation runtime. Whole characters may take 4 ms a frame for 60 in full detail, and 10 ms for 300 far
// away. The runtime may use half of that.
void AnimateGuards(benchmark::State& state)
{
  std::vector<Guard> guards;
  for (int number = 0; number < state.range(0); ++number)
    guards.emplace_back(number);
  for (auto _ : state)
  {
    for (Guard& guard : guards)
      guard.Animate(static_cast<float>(state.range(1)));
  }
}
BENCHMARK(AnimateGuards)->ArgNames({"count", "error"})->Args({60, 0})->Args({300, 30})->Unit(benchmark::kMillisecond);

// Loads a state machine, as a worker does for each character. Below 3 ms.
void LoadBodyMachine(benchmark::State& state)
{
  // The clips and the model are kept after their first use, so later rounds read only the state
  // machine's file again.
  for (auto _ : state)
    benchmark::DoNotOptimize(LoadBody());
}
BENCHMARK(LoadBodyMachine)->Unit(benchmark::kMillisecond);
}

BENCHMARK_MAIN();
