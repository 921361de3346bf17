/*
 * Loads the input as a state machine and drives it for 60 frames with random requests. In each
 * frame MakeRequest changes the tree, then time advances, and root motion, the passed interval and
 * a pose are evaluated. Clips named by the file are replaced by one built-in clip, so no other
 * files are needed.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/StateMachine/Instance.h"

#include <random>

namespace
{
// Builds the clip on the first call and returns the same static object afterwards, so callers must
// not delete it.
GrannyFileInfo* ResolveToOneClip(GStateCharacterInfo*, const char*, void*)
{
  static GrannyFileInfo file = [] {
    VSmartPtr<GrannyAnimation> clip = new GrannyAnimation;
    clip->duration = 0.5f;
    clip->frameCount = 2;
    clip->tracks.push_back({"Hips", {{}, {0, 0, 1, 0}}, {}});
    clip->rootKeys = {{}, {{50, 0, 0}, 1.0f}};
    clip->trackGroups.emplace_back().textTracks.emplace_back().entries = {{0.0f, "start"}, {0.5f, "end"}};
    return GrannyFileInfo{{}, {}, {clip}};
  }();
  return &file;
}

// Sends a request to a random node of the tree.
void MakeRequest(gstate::container& parent, std::minstd_rand& random)
{
  using namespace gstate;
  // The extra 1 prevents a division by zero in an empty container. It also allows an index just
  // past the last child.
  Node* child = parent.GetChild(static_cast<int>(random() % static_cast<unsigned>(parent.GetChildCount() + 1)));
  // Goes deeper in two of three cases; otherwise the container itself is the target.
  if (container* inner = NodeCast<container>(child); inner && random() % 3 != 0)
    return MakeRequest(*inner, random);
  // The values range from -20 to 379.5.
  if (parameters* values = NodeCast<parameters>(child))
    return values->SetValue(static_cast<int>(random() % 3), static_cast<float>(random() % 800) / 2.0f - 20.0f);
  state_machine* machine = NodeCast<state_machine>(&parent);
  if (!machine)
    return;
  // Values 4 to 7 ask for an ordinary change, as does 3 when no transition is running.
  const unsigned choice = static_cast<unsigned>(random() % 8);
  if (choice == 0)
    machine->DeleteChild(child);
  else if (choice == 1)
    machine->Force(child);
  else if (choice == 2)
    machine->SetStartState(child);
  else if (Transition* running = machine->GetRunningTransition(); running && choice == 3)
    running->SetNodes(running->GetSource(), child);
  else
    machine->ChangeTo(child);
}
}

// Any state-machine file must load or fail. If it loads, it accepts any requests.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const VSmartPtr<GrannyModel> model = new GrannyModel(HumanoidRig::MakeSkeleton());
  const std::unique_ptr<GrannyFile> file(GrannyReadEntireFileFromMemory(size, data));
  GStateCharacterInfo* info = GStateGetCharacterInfo(file.get());
  if (!info)
    return 0;
  GStateBindCharacterFileReferences(*info, ResolveToOneClip, nullptr);
  const std::unique_ptr<GStateInstance> instance(GStateInstantiateRetargetedCharacter(*info, 0.0f, 0, model, model));

  // The seed comes from the input, so the same input repeats the same requests.
  std::minstd_rand random(VHashString::GetHash({reinterpret_cast<const char*>(data), size}));
  GrannyPoseCache cache;
  for (int frame = 0; frame < 60; ++frame)
  {
    MakeRequest(*instance->GetTopMachine(), random);
    const float step = static_cast<float>(random() % 30) / 100.0f;
    GStateAdvanceTime(*instance, step);
    instance->GetTopMachine()->GetRootMotion(GStateInstanceTime(*instance), step);
    // Time has already advanced, so the interval starts one step back.
    GStateProcessInterval(*instance, GStateInstanceTime(*instance) - step, step);
    // Returns the pose to the cache, so that later frames can use it again.
    GrannyReleaseCachePose(cache, GStateSampleAnimationLOD(*instance, cache, 0.0f));
  }
  return 0;
}
