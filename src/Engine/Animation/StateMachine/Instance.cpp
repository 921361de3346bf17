/*
 * Binds the clips of a parsed state machine to animations, makes running instances from it and
 * drives them. Binding comes first, because an instance is built from the clips that its set holds
 * at that moment. Each Advance moves the clock and the nodes, which queue the text events they
 * pass. RaiseEvents hands these to the hook by time range, and the next Advance discards what is
 * left. Sampling reads the nodes into a pose and fills up the bones that the level of detail
 * leaves out.
 */
#include "Engine/Animation/StateMachine/Instance.h"

#include "Engine/Animation/StateMachine/CharacterInfo.h"
#include "Engine/Animation/StateMachine/Playback.h"
#include "Engine/Base/Error.h"

#include <algorithm>

namespace
{
// Looked up as it stands, without the prefix of a set.
constexpr const char* kLastResortClip = "pla_idle";

// Atomic, so that the hook can be set on one thread while another raises events.
constinit std::atomic<GStateEventHook> g_EventHook{nullptr};

// Binds the clips of animation sets, and remembers those that are found nowhere.
class ClipBinder
{
public:
  ClipBinder(GStateCharacterInfo& info, GStateFileResolver resolve, void* user)
      : m_Info(info),
        m_Resolve(resolve),
        m_User(user)
  {}

  void BindSet(size_t setIndex)
  {
    GStateCharacterInfo::AnimationSet& set = m_Info.sets[setIndex];
    // The list is refilled from the start, so a set can be bound again. It gets one entry for each
    // clip name, in the same order, because the nodes refer to clips by index. If even the last
    // resort is not found, a null entry keeps the later indices right.
    set.clips.clear();
    for (const VString& clip : m_Info.clipNames)
    {
      const GrannyAnimation* animation = FindInSetOrBase(static_cast<int>(setIndex), clip);
      if (!animation && m_MissingCount++ == 0)
        m_FirstMissing = set.prefix + clip;
      set.clips.push_back(animation ? animation : FindAnimation(kLastResortClip));
    }
  }

  bool ReportMissingClips() const
  {
    // The count covers all sets that this binder has bound, so a clip that is missing in three
    // sets counts three times.
    if (m_MissingCount > 0)
    {
      VisError_cl::Warning(
          "GStateBindCharacterFileReferences: %s: %i clips are missing, first '%s'; '%s' plays instead",
          m_Info.fileName.AsChar(), m_MissingCount, m_FirstMissing.AsChar(), kLastResortClip);
    }
    return m_MissingCount == 0;
  }

private:
  const GrannyAnimation* FindAnimation(const VString& name) const
  {
    const GrannyFileInfo* file = m_Resolve(&m_Info, FormatString("Granny\\%s.gr2", name.AsChar()).AsChar(), m_User);
    // A file stands for its first animation; one without animations counts as not found.
    return file && !file->animations.empty() ? file->animations[0].Get() : nullptr;
  }

  const GrannyAnimation* FindInSetOrBase(int setIndex, const VString& clip) const
  {
    // For the clip "run" in a set with prefix "a_" whose base has "b_", this tries "a_run" and
    // then "b_run". It asks the resolver and not the clips bound to the base, so a single set can
    // be bound while its base is not.
    while (setIndex >= 0)
    {
      const GStateCharacterInfo::AnimationSet& set = m_Info.sets[static_cast<size_t>(setIndex)];
      if (const GrannyAnimation* animation = FindAnimation(set.prefix + clip))
        return animation;
      setIndex = set.base;
    }
    return nullptr;
  }

  GStateCharacterInfo& m_Info;
  GStateFileResolver m_Resolve;
  void* m_User;
  int m_MissingCount = 0;
  VString m_FirstMissing;
};

bool IsSetIndex(const GStateCharacterInfo& info, int setIndex)
{
  // The cast turns a negative index into a huge number, so one comparison refuses both ends.
  return static_cast<size_t>(setIndex) < info.sets.size();
}

// Two loops that cross-fade in phase put the same foot down at the same moment; that is one footstep.
bool IsSameEvent(const gstate::QueuedEvent& first, const gstate::QueuedEvent& second)
{
  // Two entries of the same animation stay separate, even with equal text and time.
  return first.animation != second.animation && std::abs(first.seconds - second.seconds) < 1e-3f &&
         first.entry->text == second.entry->text;
}
}

// Files

GStateCharacterInfo* GStateGetCharacterInfo(GrannyFile* file)
{
  return file ? file->characterInfo.Get() : nullptr;
}

int GStateGetIndexFromSetName(const GStateCharacterInfo& info, std::string_view name)
{
  // If several sets share a name, the first is found. ReadSet calls this while the list is still
  // growing and so sees only earlier sets.
  const auto set = std::ranges::find_if(info.sets, [&](const auto& candidate) { return candidate.name == name; });
  return set == info.sets.end() ? -1 : static_cast<int>(set - info.sets.begin());
}

bool GStateBindCharacterFileReferences(GStateCharacterInfo& info, GStateFileResolver resolve, void* user)
{
  // One binder serves all sets, which sums up their missing clips in a single warning.
  ClipBinder binder(info, resolve, user);
  for (size_t setIndex = 0; setIndex < info.sets.size(); ++setIndex)
    binder.BindSet(setIndex);
  return binder.ReportMissingClips();
}

bool GStateBindCharacterFileReferencesForSetIdx(GStateCharacterInfo& info, int setIndex, GStateFileResolver resolve,
                                                void* user)
{
  // A bad index returns false without a warning.
  if (!IsSetIndex(info, setIndex))
    return false;
  ClipBinder binder(info, resolve, user);
  binder.BindSet(static_cast<size_t>(setIndex));
  return binder.ReportMissingClips();
}

// The instance

GStateInstance::GStateInstance(std::unique_ptr<gstate::state_machine> top, float startTime,
                               const GrannyModel& sourceModel, const GrannyModel& targetModel)
    : m_Top(std::move(top)),
      m_SourceModel(&sourceModel),
      m_TargetModel(&targetModel),
      m_Time(startTime)
{
  // Must be set before Enter, so that the nodes entered there belong to an instance already.
  m_Top->m_Instance = this;
  m_Top->Enter();
}

float GStateInstance::GetTimeTolerance() const
{
  // Times are handed in as floats, which get coarser as the clock grows. At 10000 seconds
  // neighbouring floats are about 0.001 apart, and the first term allows about 0.0024.
  return std::abs(GetTime()) * 2.0f * std::numeric_limits<float>::epsilon() + gstate::kTimeTolerance;
}

float GStateInstance::GetSecondsAgo(float time) const
{
  const float seconds = GetTime() - time;
  return seconds > GetTimeTolerance() ? seconds : 0.0f;
}

void GStateInstance::Advance(float seconds)
{
  // Events are dropped and the step is counted even when no time passes. A negative, infinite or
  // NaN step counts as 0 and leaves the nodes alone.
  m_Events.clear();
  ++m_StepNumber;
  m_StepSeconds = seconds > 0.0f && std::isfinite(seconds) ? seconds : 0.0f;
  if (m_StepSeconds == 0.0f)
    return;
  m_Time += m_StepSeconds;
  // The context refers to m_Events, so the nodes append to the queue directly.
  gstate::StepContext context{m_StepNumber, m_Events};
  m_Top->Advance({context, m_StepSeconds});

  // The sort has to come first, since unique compares only neighbours. Two different walk loops
  // with the same text at 0.2 and 0.2004 seconds leave one event. The sort is stable, so events at
  // equal times stay in the order in which they were queued.
  std::ranges::stable_sort(m_Events, {}, &gstate::QueuedEvent::seconds);
  m_Events.erase(std::unique(m_Events.begin(), m_Events.end(), IsSameEvent), m_Events.end());
}

void GStateInstance::RaiseEvents(float start, float length)
{
  if (m_Events.empty())
    return;
  // Converts the range to seconds since the start of the step, as the events have it. At time 10
  // after a step of 0.5, a start of 9.5 and a length of 0.25 end 0.25 seconds ago, which gives 0
  // to 0.25. The tolerance widens both ends against rounding.
  const float end = m_StepSeconds - GetSecondsAgo(start + length);
  const auto isOutside = [&](const gstate::QueuedEvent& event) {
    return event.seconds < end - length - gstate::kTimeTolerance || event.seconds > end + gstate::kTimeTolerance;
  };
  // Moves the events in range to the back, both groups keeping their order. They leave the queue
  // before the hook runs, so an overlapping later range does not raise them again. The copies hold
  // references to their animations and so don't depend on the queue.
  const auto inside = std::stable_partition(m_Events.begin(), m_Events.end(), isOutside);
  const std::vector<gstate::QueuedEvent> events(inside, m_Events.end());
  m_Events.erase(inside, m_Events.end());

  // The code below uses only local variables, because a listener may advance or free this instance.
  const intptr_t topMachine = reinterpret_cast<intptr_t>(m_Top.get());
  for (const gstate::QueuedEvent& event : events)
  {
    // Read again for each event, so a hook that a listener replaces or removes takes effect from
    // the next event on.
    if (const GStateEventHook hook = g_EventHook)
      hook(event.entry->text.AsChar(), topMachine);
  }
}

void GStateInstance::Sample(gstate::Node& node, GrannyPoseCache& cache, float allowedError, GrannyLocalPose& pose) const
{
  const GrannySkeleton& skeleton = m_TargetModel->skeleton;
  const size_t sampledCount = static_cast<size_t>(GrannyGetBoneCountForLOD(skeleton, allowedError));
  // Resized before data() is taken, because growing may move the transforms. The pose can come
  // from the cache with undefined content, so the bones that are not sampled have to be written as
  // well. They are the ones at the end of the skeleton.
  pose.transforms.resize(skeleton.bones.size());
  node.Sample({skeleton, m_SourceModel->skeleton, cache}, {pose.transforms.data(), sampledCount});
  for (size_t bone = sampledCount; bone < skeleton.bones.size(); ++bone)
    pose.transforms[bone] = skeleton.bones[bone].localTransform;
}

GStateInstance* GStateInstantiateRetargetedCharacter(const GStateCharacterInfo& info, float startTime, int setIndex,
                                                     const GrannyModel* sourceModel, const GrannyModel* targetModel)
{
  if (!IsSetIndex(info, setIndex) || !sourceModel || !targetModel)
    return nullptr;
  gstate::FileError error;  // stays empty, because parsing has already built the same tree
  // A set that was never bound passes an empty list, which BuildTree accepts. The caller owns the
  // new instance.
  return new GStateInstance(gstate::BuildTree(info.top, info.sets[static_cast<size_t>(setIndex)].clips, error),
                            startTime, *sourceModel, *targetModel);
}

gstate::state_machine* GStateGetStateMachine(const GStateInstance* instance)
{
  return instance ? instance->GetTopMachine() : nullptr;
}

void GStateAdvanceTime(GStateInstance& instance, float seconds)
{
  instance.Advance(seconds);
}

float GStateInstanceTime(const GStateInstance& instance)
{
  return instance.GetTime();
}

void GStateResetTime(GStateInstance& instance)
{
  // Only the clock changes. Times noted before the reset may now lie in the future, which
  // GetSecondsAgo reports as 0.
  instance.SetTime(0.0f);
}

GrannyLocalPose* GStateSampleAnimationLOD(GStateInstance& instance, GrannyPoseCache& cache, float allowedError)
{
  // Sized for the target model, whose skeleton Sample fills.
  GrannyLocalPose* pose = cache.Acquire(instance.GetBoneCount());
  instance.Sample(*instance.GetTopMachine(), cache, allowedError, *pose);
  return pose;
}

void GStateProcessInterval(GStateInstance& instance, float start, float length)
{
  instance.RaiseEvents(start, length);
}

void GStateSetEventHook(GStateEventHook hook)
{
  g_EventHook = hook;
}
