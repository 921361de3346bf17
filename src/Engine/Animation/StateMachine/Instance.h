#pragma once

#include "Engine/Animation/AnimationFile.h"
#include "Engine/Animation/StateMachine/Sources.h"
#include "Engine/Animation/StateMachine/StateMachine.h"

// From a state-machine file to a running character. Loading uses no global state, so it may run on a worker thread.

// Files
GStateCharacterInfo* GStateGetCharacterInfo(GrannyFile* file);  // lives as long as the file; null for other files
int GStateGetIndexFromSetName(const GStateCharacterInfo& info, std::string_view name);  // exact; -1 when there is none

// Called with "Granny\<name>.gr2"; returns null, silently, for a name that does not exist. A clip is looked for with
// the prefix of its set, then with that of the set's base, and so on. Clips that are found nowhere play "pla_idle".
using GStateFileResolver = GrannyFileInfo* (*)(GStateCharacterInfo* info, const char* path, void* user);
// Both functions return false, after one warning, when clips are missing. Bound animations outlive their files.
bool GStateBindCharacterFileReferences(GStateCharacterInfo& info, GStateFileResolver resolve, void* user);
bool GStateBindCharacterFileReferencesForSetIdx(GStateCharacterInfo& info, int setIndex, GStateFileResolver resolve,
                                                void* user);

namespace gstate
{
struct QueuedEvent
{
  float seconds;  // time since the start of the step
  VSmartPtr<const GrannyAnimation> animation;
  const GrannyTextEntry* entry;
};
}

// The state machines of one character. It needs neither the info nor any file once it has been made.
class GStateInstance : public GrannyAllocated
{
public:
  GStateInstance(std::unique_ptr<gstate::state_machine> top, float startTime, const GrannyModel& sourceModel,
                 const GrannyModel& targetModel);

  gstate::state_machine* GetTopMachine() const { return m_Top.get(); }  // never null
  int GetBoneCount() const { return m_TargetModel->skeleton.GetBoneCount(); }

  float GetTime() const { return static_cast<float>(m_Time); }
  void SetTime(float time) { m_Time = time; }  // the nodes play on undisturbed
  unsigned GetStepNumber() const { return m_StepNumber; }
  float GetStepSeconds() const { return m_StepSeconds; }  // length of the last advance
  // 0 for a future time, or one so recent that a float can't tell it from the present.
  float GetSecondsAgo(float time) const;

  void Advance(float seconds);
  void RaiseEvents(float start, float length);
  void Sample(gstate::Node& node, GrannyPoseCache& cache, float allowedError, GrannyLocalPose& pose) const;
  void ExchangePlayback(GStatePlaybackRecord& record);

private:
  float GetTimeTolerance() const;

  std::unique_ptr<gstate::state_machine> m_Top;
  VSmartPtr<const GrannyModel> m_SourceModel;
  VSmartPtr<const GrannyModel> m_TargetModel;
  double m_Time;
  unsigned m_StepNumber = 0;
  float m_StepSeconds = 0.0f;
  GrannyArray<gstate::QueuedEvent> m_Events;  // events of the last step that have not been raised yet
};

// Instances
// Makes an instance for the target model from animations that were made for the source model: their positions are
// shifted by the difference of the two rest poses. Tracks find their bones by name. Returns null for a bad set index or
// a null model.
GStateInstance* GStateInstantiateRetargetedCharacter(const GStateCharacterInfo& info, float startTime, int setIndex,
                                                     const GrannyModel* sourceModel, const GrannyModel* targetModel);
gstate::state_machine* GStateGetStateMachine(const GStateInstance* instance);  // the top one; null for null

// Time and sampling
void GStateAdvanceTime(GStateInstance& instance, float seconds);  // a negative step counts as 0
float GStateInstanceTime(const GStateInstance& instance);
void GStateResetTime(GStateInstance& instance);  // sets the instance's clock to 0
// Returns a pose from the cache, which the caller releases. Bones beyond the level of detail are at rest.
GrannyLocalPose* GStateSampleAnimationLOD(GStateInstance& instance, GrannyPoseCache& cache, float allowedError);

// Text events
// Raises the events of the last advance that lie in (start, start + length], in time order and once each. Interprets
// the range like Node::GetRootMotion. The hook may change the state machines, and may free the instance.
void GStateProcessInterval(GStateInstance& instance, float start, float length);
// Receives the address of the instance's top machine.
using GStateEventHook = void (*)(const char* text, intptr_t topMachine);
void GStateSetEventHook(GStateEventHook hook);  // one hook for the whole process; null for none
