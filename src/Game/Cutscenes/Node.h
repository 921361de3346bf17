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

// Tells in which of its cutscene's lists a node is.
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
  VString channel;  // "" for any channel
};

// The flags on which a node acts. Levels store the numbers.
enum class FlagScope : int32_t
{
  Scene = 0,
  Stage = 1,  // flags of the zone in which the cutscene is
  Cutscene = 2,
  Global = 3,
  RootCutscene = 4
};
inline constexpr const char* kFlagScopes = "SCENE/STAGE/CUTSCENE/GLOBAL/ROOT_CUTSCENE";
inline constexpr const char* kFlagScopeHelp =
    "The scope of this flag. Scene is for the whole scene, Stage is for current stage and Cutscene is this cutscene "
    "instance only (will be reset at start of cutscene).";

// Tells how long a node's change lasts.
enum class DurationMode : int32_t
{
  Switch = 0,  // permanently
  DuringNode = 1
};
inline constexpr const char* kDurationModes = "SWITCH/DURING_NODE";
inline constexpr const char* kDurationModeHelp = "Whether to set it permanently or only during node is running.";

// One step of a cutscene, such as playing an animation, waiting, or setting a flag. NodeClass.h explains how to write a
// node class.
class Node : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  static void Node_BuildVarList(VARIABLE_LIST& list);

  // Functions that node classes override. The cutscene calls OnStart in the first frame, ExecEachFrame and IsFinished
  // in every further frame, and OnEnd at the end. If the node is aborted or cancelled, OnAbort is called before OnEnd.
  virtual void OnStart() {}
  virtual void ExecEachFrame() {}
  virtual bool IsFinished();  // true after Length seconds; at the first test if Length is 0, never if it is -1
  virtual void OnAbort() {}
  virtual void OnEnd() {}
  // Called instead of OnStart for nodes that were running when the game was saved. The default calls OnStart again,
  // because saved games don't contain callbacks and locks, and then restores the node's state. Override it if OnStart
  // changes the world permanently. Not called for classes that only override OnStart.
  virtual void OnResume();
  // Registers the callbacks that a running node waits for. Also called while a saved game is loaded, because characters
  // move on before the cutscene's first step: a clip may reach its end or an event in between.
  virtual void Listen() {}
  // Appends the channels that the node may emit or finish with.
  virtual void GetOutcomeChannels(std::vector<VString>& /*channels*/) {}
  // Adds the enemies that the cutscene has to capture for this node. The default adds the enemy that engineObjectID
  // refers to.
  virtual void CollectReferences(EntitySet& entities, const CutsceneParameterMap& parameters);
  // Reads or writes the state of a running node in a saved game, including timers and random choices.
  virtual void ExchangeState();
  virtual void SetResultChannel(const char* /*channel*/) {}  // answers a node that waits for the player
  virtual VString GetDisplayName() const;                    // a text such as "DoorNode (12)"

  // Helpers for node classes
  Cutscene* GetCutscene() const;  // null while the node is not attached to a cutscene
  // Returns the object that engineObjectID refers to. If there is no such object of this class, reports it in the debug
  // log and returns null.
  template <typename T>
  T* GetObject()
  {
    T* object = VaelReference<T>::Get(*this, true);
    if (!object)
      ReportMissing("engineObjectID", m_EngineObjectID);
    return object;
  }
  // Does the same as GetObject for another property.
  template <typename T>
  T* FindObject(const char* property, const VString& reference)
  {
    T* object = VaelReference<T>::Resolve(reference, *this, true);
    if (!object)
      ReportMissing(property, reference);
    return object;
  }
  // Null if the reference can't be resolved.
  std::unique_ptr<PositionTracker> CreatePositionTracker(const VString& reference) const;
  // Does the same for a property that refers to an object or a place, and reports missing ones.
  std::unique_ptr<PositionTracker> FindTracker(const char* property, const VString& reference);
  hkvVec3 FindPosition(const char* property, const VString& reference);
  const std::vector<Node*>& GetSuccessors() const { return m_Successors; }
  // All nodes that start together with this one.
  const std::vector<Node*>& GetStartGroup() const { return m_StartGroup; }
  const std::vector<Node*>& GetEndGroup() const { return m_EndGroup; }
  void EmitChannel(const VString& channel);  // lets successors start while this node is still running
  VString GetLinkChannel(const Node* predecessor) const;
  bool IsRunning() const { return m_State == NodeState::Running; }
  void SetOutcomeChannel(const VString& channel) { m_OutcomeChannel = channel; }
  const VString& GetOutcomeChannel() const { return m_OutcomeChannel; }
  float GetRemainingTime() const { return m_RemainingTime; }
  void SetRemainingTime(float seconds) { m_RemainingTime = seconds; }
  // Returns 0 at the start of the node and 1 after Length seconds, or the given value for a node without a time limit.
  float GetProgress(float withoutLimit = 1.0f) const;
  void AddFileDependency(const char* fileName, VResourceSnapshot& snapshot) const;  // helper for GetDependencies
  ConditionFlags& GetConditionManager(FlagScope scope) const;
  // Faults in the level's data are reported in the debug log. The same fault is reported only once in a run.
  void AppendErrorText(const char* property, const VString& message);
  void ReportMissing(const char* property, const VString& reference);  // reports "Missing engineObjectID 'door'"

  // Engine
  void Serialize(VArchive& archive) override;
  void SetOwner(VisTypedEngineObject_cl* owner) override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // Properties
  int32_t m_NodeId = 0;
  VString m_NodeName;
  VString m_EngineObjectID;  // reference to the object on which the node acts
  float m_Length = 0.0f;     // seconds; -1 for no limit
  bool m_DebugSkip = false;  // skips the node, as if it finished immediately
  VString m_NodeParams;  // "property=parameter;...": properties that get their values from parameters of the cutscene

  // Links to other nodes, as texts of the form "3,5:yes": node IDs, optionally with the channel with which the node
  // must finish.
  VString m_Ands;  // this node starts after all of these nodes
  VString m_Ors;   // this node starts after any of these nodes
  VString m_Outs;
  VString m_Start;  // nodes that start together with this one
  VString m_End;    // nodes that end together with this one

private:
  friend class CutsceneGraph;
  friend VisTypedEngineObject_cl* GetNodeObject(Node& node, const VType& type, bool reportErrors);

  VString m_NativeEngineType;
  VWeakPtr<VisTypedEngineObject_cl> m_CachedObject;  // the object that engineObjectID refers to
  NodeState m_State = NodeState::Idle;
  float m_RemainingTime = 0.0f;  // seconds
  bool m_IsRepeated = false;     // true after a loop has reset the node
  VString m_OutcomeChannel;
  std::vector<VString> m_EmittedChannels;  // channels that were emitted in this frame
  VString m_LastError;

  // The cutscene builds these lists from the link texts
  std::vector<NodeLink> m_AndLinks;
  std::vector<NodeLink> m_OrLinks;
  std::vector<Node*> m_Successors;
  std::vector<Node*> m_StartGroup;
  std::vector<Node*> m_EndGroup;
};
