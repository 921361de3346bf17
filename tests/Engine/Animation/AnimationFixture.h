/*
 * Supplies the clips, the models and the state-machine fixture that the animation tests share. A
 * test registers clips with AddClip and then calls Load or LoadFile, which bind those clips by
 * name and make the instance. Run then moves the instance on, and Describe, GetMark and the
 * recorded events show what came of it. The event hook is global and its list is static, so SetUp
 * and TearDown have to frame each test.
 */
#pragma once

#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Files/Files.h"

#include <map>

#include <gmock/gmock.h>

// Writes the actual point to the listener, so that a failure shows where it was.
MATCHER_P2(IsNearPoint, point, tolerance, "")
{
  *result_listener << "(" << arg.x << ", " << arg.y << ", " << arg.z << ")";
  return arg.GetDistanceTo(point) <= tolerance;
}

inline VSmartPtr<GrannyModel> MakeHumanoid()
{
  return new GrannyModel(HumanoidRig::MakeSkeleton());
}

// A clip that is easy to recognise in a pose, because it holds the hips and the head at x = mark.
struct TestClip
{
  float mark = 0.0f;
  float duration = 1.0f;
  hkvVec3 way{};
  float yaw = 0.0f;  // radians
  std::vector<GrannyTextEntry> events{};

  VSmartPtr<GrannyAnimation> Make() const
  {
    VSmartPtr<GrannyAnimation> animation = new GrannyAnimation;
    animation->duration = duration;
    animation->frameCount = 2;
    // Both keys of a bone are equal, so the mark can be read at any time within the clip. In a
    // blend of marks 10 and 20 the value tells the weights: 15 means half each.
    for (const char* bone : {"Hips", "Head"})
      animation->tracks.push_back({bone, {{}, {}}, {{mark, 0, 0}, {mark, 0, 0}}});
    // The root goes from rest to the full way and yaw over one pass of the clip.
    animation->rootKeys = {{}, {way, yaw}};
    animation->trackGroups.emplace_back().textTracks.emplace_back().entries.assign(events.begin(), events.end());
    return animation;
  }
};

// A character that is controlled by the text of a state-machine file.
class StateMachineTest : public testing::Test
{
protected:
  void SetUp() override
  {
    s_Events.clear();
    GStateSetEventHook([](const char* text, intptr_t) { s_Events.push_back(text); });
  }
  void TearDown() override { GStateSetEventHook(nullptr); }

  // The name is the key that Resolve looks up, so clips must be added before the file that uses
  // them is loaded.
  void AddClip(const std::string& name, const TestClip& clip) { m_Clips[name].animations = {clip.Make()}; }

  // Loads a state machine and frees its file at once, because an instance must not need it.
  void LoadFile(const std::string& text, int setIndex = 0, float startTime = 0.0f)
  {
    const std::unique_ptr<GrannyFile> file(GrannyReadEntireFileFromMemory(text.size(), text.data(), "Test.gsf"));
    // A failed assertion leaves only this function, and m_Instance keeps what it held before.
    ASSERT_TRUE(file);
    GStateCharacterInfo& info = *GStateGetCharacterInfo(file.get());
    GStateBindCharacterFileReferencesForSetIdx(info, setIndex, Resolve, this);
    m_Instance.reset(GStateInstantiateRetargetedCharacter(info, startTime, setIndex, m_SourceModel, m_Model));
  }
  void Load(const std::string& machine, float startTime = 0.0f)
  {
    LoadFile("<gsf version='1'><set name='Avatar' prefix=''/>" + machine + "</gsf>", 0, startTime);
  }

  template <typename T = gstate::Node>
  T* Find(std::string_view path) const
  {
    gstate::Node* node = Top().FindChildRecursively(path);
    if constexpr (std::is_same_v<T, gstate::Node>)
      return node;
    else
      return gstate::NodeCast<T>(node);
  }
  gstate::state_machine& Top() const { return *m_Instance->GetTopMachine(); }
  // The result is dereferenced at once, so the path must lead to a machine.
  gstate::state_machine& Machine(std::string_view path) const { return *Find<gstate::state_machine>(path); }

  // Returns "A", or "A>B" during a transition.
  static std::string Describe(const gstate::state_machine& machine)
  {
    if (const auto* transition = gstate::NodeCast<gstate::Transition>(machine.GetActiveElement()))
      return std::string(transition->GetSource()->GetName()) + ">" + transition->GetTarget()->GetName().AsChar();
    return machine.GetActiveElement()->GetName().AsChar();
  }

  // Runs frames in the same order as the game. Returns their root motion.
  GrannyRootMotion Run(float seconds, int frames = 1, bool includeLeaving = true)
  {
    const float step = seconds / static_cast<float>(frames);
    GrannyRootMotion motion;
    for (int frame = 0; frame < frames; ++frame)
    {
      // The motion is asked for by the start of the step, which has to be noted before the
      // advance.
      const float before = GStateInstanceTime(*m_Instance);
      GStateAdvanceTime(*m_Instance, step);
      // Chains the steps, so that each one continues from the place and heading that the last one
      // reached.
      motion = motion.Then(Top().GetRootMotion(before, step, includeLeaving));
      GStateProcessInterval(*m_Instance, GStateInstanceTime(*m_Instance) - step, step);
    }
    return motion;
  }

  float GetMark(int bone = HumanoidRig::kHips, float allowedError = 0.0f)
  {
    // The cache lives only in this call, so the number is taken out of the pose before returning.
    GrannyPoseCache cache;
    return GrannyGetLocalPoseTransform(*GStateSampleAnimationLOD(*m_Instance, cache, allowedError), bone)->position.x;
  }

  static inline std::vector<std::string> s_Events;
  std::map<std::string, GrannyFileInfo> m_Clips;
  // Two separate models, so that a test can change the target skeleton and leave the source as it
  // is.
  VSmartPtr<GrannyModel> m_SourceModel = MakeHumanoid();
  VSmartPtr<GrannyModel> m_Model = MakeHumanoid();
  // Declared last and so destroyed first, while the models and clips still exist.
  std::unique_ptr<GStateInstance> m_Instance;

private:
  // Ignores the folder and the extension of the path. A null result tells the binding that there
  // is no such clip.
  static GrannyFileInfo* Resolve(GStateCharacterInfo*, const char* path, void* user)
  {
    auto& clips = static_cast<StateMachineTest*>(user)->m_Clips;
    const auto clip = clips.find(VPathHelper::GetFilenameNoExt(path).AsChar());
    return clip == clips.end() ? nullptr : &clip->second;
  }
};
