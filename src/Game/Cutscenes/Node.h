#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/Component.h"
#include "Game/Cutscenes/CutsceneParameters.h"
#include "Game/World/References/VaelReference.h"

#include <memory>
#include <vector>

class ConditionFlags;
class Cutscene;
class EntitySet;
class PositionTracker;
class VResourceSnapshot;

// Which of its cutscene's lists a node is in
enum class NodeState : uint8_t
{
  Idle,
  Pending,
  Running,
  Finished
};

struct NodeLink
{
  Node* node;
  VString channel;  // "" for any
};

// The flags that a node means. Archives hold the numbers.
enum class FlagScope : int32_t
{
  Scene = 0,
  Stage = 1,  // the zone of the cutscene
  Cutscene = 2,
  Global = 3,
  RootCutscene = 4
};
inline constexpr const char* kFlagScopes = "SCENE/STAGE/CUTSCENE/GLOBAL/ROOT_CUTSCENE";
inline constexpr const char* kFlagScopeHelp =
    "The scope of this flag. Scene is for the whole scene, Stage is for current stage and Cutscene is this cutscene "
    "instance only (will be reset at start of cutscene).";

// How long a node's change lasts
enum class DurationMode : int32_t
{
  Switch = 0,  // for good
  DuringNode = 1
};
inline constexpr const char* kDurationModes = "SWITCH/DURING_NODE";
inline constexpr const char* kDurationModeHelp = "Whether to set it permanently or only during node is running.";

// One step of a cutscene: it plays an animation, waits, sets a flag. NodeClass.h tells how to write a class of nodes.
class Node : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  static void Node_BuildVarList(VARIABLE_LIST& list);

  // What the classes of nodes override. The cutscene calls OnStart, then in every further frame ExecEachFrame and
  // IsFinished, and OnEnd at the end. A node that is aborted or cancelled gets OnAbort first.
  virtual void OnStart() {}
  virtual void ExecEachFrame() {}
  virtual bool IsFinished();  // after Length seconds; at the first test without a Length, never with -1
  virtual void OnAbort() {}
  virtual void OnEnd() {}
  // In place of OnStart, for a node that a loaded game finds running. The base lets it start once more, because saved
  // games leave out what it holds, such as callbacks and locks, and then gives it back its state. A node whose start
  // has changed the world for good overrides this. One that does nothing after its start is not called.
  virtual void OnResume();
  // The channels that it may finish with or emit.
  virtual void GetOutcomeChannels(std::vector<VString>& /*channels*/) {}
  // Adds the enemies that the cutscene has to take over for it. The base adds the one that engineObjectID names.
  virtual void CollectReferences(EntitySet& entities, const CutsceneParameterMap& parameters);
  virtual void ExchangeState();  // writes or reads the running state in a saved game, times and choices included
  virtual float GetAnimationLength(const VString& /*name*/) { return 0.0f; }  // for editors; seconds
  virtual void SetResultChannel(const char* /*channel*/) {}  // answers a node that waits for the player
  virtual VString GetDisplayName() const;                    // "DoorNode (12)"

  // For the classes of nodes
  Cutscene* GetCutscene() const;  // null while it is not attached
  // The object that engineObjectID names. Null, with an entry in the debug log, if there is none of that class.
  template <typename T>
  T* GetObject()
  {
    T* object = VaelReference<T>::Get(*this, true);
    if (!object)
      ReportMissing("engineObjectID", m_EngineObjectID);
    return object;
  }
  // Likewise for another property.
  template <typename T>
  T* FindObject(const char* property, const VString& reference)
  {
    T* object = VaelReference<T>::Resolve(reference, *this, true);
    if (!object)
      ReportMissing(property, reference);
    return object;
  }
  std::unique_ptr<PositionTracker> CreatePositionTracker(const VString& reference) const;  // null if unresolved
  // Likewise for a property that names an object or a place.
  std::unique_ptr<PositionTracker> FindTracker(const char* property, const VString& reference);
  hkvVec3 FindPosition(const char* property, const VString& reference);
  const std::vector<Node*>& GetSuccessors() const { return m_Successors; }
  const std::vector<Node*>& GetStartGroup() const { return m_StartGroup; }  // all that start together with it
  const std::vector<Node*>& GetEndGroup() const { return m_EndGroup; }
  void EmitChannel(const VString& channel);  // lets successors start while the node runs on
  VString GetLinkChannel(const Node* predecessor) const;
  bool IsRunning() const { return m_State == NodeState::Running; }
  void SetOutcomeChannel(const VString& channel) { m_OutcomeChannel = channel; }
  const VString& GetOutcomeChannel() const { return m_OutcomeChannel; }
  float GetRemainingTime() const { return m_RemainingTime; }
  void SetRemainingTime(float seconds) { m_RemainingTime = seconds; }
  // 0 at its start, 1 after Length. A node without a time limit gets nowhere: it stays at that value.
  float GetProgress(float withoutLimit = 1.0f) const;
  void AddFileDependency(const char* fileName, VResourceSnapshot& snapshot) const;  // for GetDependencies
  ConditionFlags& GetConditionManager(FlagScope scope) const;
  // Faults of the level's data go to the debug log, repeated ones only once a run.
  void AppendErrorText(const char* property, const VString& message);
  void ReportMissing(const char* property, const VString& reference);  // "Missing engineObjectID 'door'"

  // Engine
  void Serialize(VArchive& archive) override;
  void SetOwner(VisTypedEngineObject_cl* owner) override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // Properties
  int32_t m_NodeId = 0;
  VString m_NodeName;
  VString m_EngineObjectID;  // the object that the node acts on
  float m_Length = 0.0f;     // seconds; -1 for no limit
  bool m_DebugSkip = false;  // passes it over, as if it had finished at once
  VString m_NodeParams;      // "property=parameter;...": properties that the cutscene's parameters set

  // Links in the text form "3,5:yes": nodes, each perhaps with the channel that it has to finish with
  VString m_Ands;  // starts after all of them
  VString m_Ors;   // starts after one of them
  VString m_Outs;
  VString m_Start;  // start together
  VString m_End;    // end together

private:
  friend class Cutscene;
  friend VisTypedEngineObject_cl* GetNodeObject(Node& node, const VType& type, bool reportErrors);

  VString m_NativeEngineType;
  VWeakPtr<VisTypedEngineObject_cl> m_CachedObject;  // what engineObjectID names
  NodeState m_State = NodeState::Idle;
  float m_RemainingTime = 0.0f;  // seconds
  VString m_OutcomeChannel;
  std::vector<VString> m_EmittedChannels;  // in this frame
  VString m_LastError;

  // The cutscene builds these from the texts
  std::vector<NodeLink> m_AndLinks;
  std::vector<NodeLink> m_OrLinks;
  std::vector<Node*> m_Successors;
  std::vector<Node*> m_StartGroup;
  std::vector<Node*> m_EndGroup;
};
