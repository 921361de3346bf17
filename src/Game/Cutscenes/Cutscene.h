#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/ConditionFlags.h"
#include "Game/Cutscenes/CutsceneParameters.h"
#include "Game/Cutscenes/EntitySet.h"

#include <vector>

class Enemy;
class Node;
enum class BlockKind : int32_t;
enum class NodeState : uint8_t;
struct NodeLink;

// What an enemy must be doing for a cutscene to take it over. A higher value overrules cutscenes with a lower one.
enum class BrainHookType : int32_t
{
  Idle = 0,
  Fight = 1,
  Dead = 2,
  InstantKill = 3,
  SuperCapture = 4
};

// A script of the level: a graph of nodes, which are its components. A node starts when the links into it are
// satisfied, and its end lets its successors start. The cutscene ends when no node runs any more. docs/levels.md tells
// how to write one. Main thread only.
//
// Ending a run may delete a copy: callers that go on using it hold a reference.
class Cutscene : public VisBaseEntity_cl, public ConditionFlags, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life (Cutscene.cpp)
  Cutscene();
  ~Cutscene() override;
  static void Cutscene_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void PreThinkFunction() override { SetPreThinkFunctionStatus(false); }
  void ThinkFunction() override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Running
  void Start(bool resetFlags = true);  // restarts a running one; refused while deactivated or if it may play only once
  void Cancel();                       // aborts all running nodes
  void End(bool isCancelled);
  void RequestCancel() { m_IsCancelRequested = true; }  // at the end of the current frame's step
  void SetActive(bool isActive);                        // an inactive one can neither start nor be copied
  bool IsActive() const { return !m_IsDeactivated; }
  bool IsRunning() const { return m_IsRunning; }
  bool IsSkipping() const { return m_IsSkipping; }  // in this frame the player skips what takes time
  // A node has started in this frame. A game that is saved now would let it do its work again.
  bool HasNewNodes() const { return m_IsRunning && m_HasNewNodes; }
  bool HasPlayed() const { return m_HasPlayed; }  // only kept for those with PlayOnlyOnce
  void SetPlayed(bool hasPlayed) { m_HasPlayed = hasPlayed; }

  // Nodes (CutsceneGraph.cpp)
  std::vector<Node*> GetNodes() const;  // in the order of the level's file
  Node* FindNode(int32_t nodeId) const;
  const std::vector<Node*>& GetPendingNodes() const { return m_Pending; }
  const std::vector<Node*>& GetRunningNodes() const { return m_Running; }
  const std::vector<Node*>& GetFinishedNodes() const { return m_Finished; }
  void RebuildNodeLinks();
  void StartNode(Node* node);
  void FinishNode(Node* node, bool isRecorded);  // one that is recorded lets its successors start
  void AbortNode(int32_t nodeId);                // its successors will not start
  void FinishNodeById(int32_t nodeId);
  void ResetPath(int32_t firstNodeId, int32_t lastNodeId);  // lets all nodes from the first to the last run again
  std::vector<Node*> CollectLinkedNodes(const VString& linkText) const;  // of a text such as "3,5:yes"
  bool HasStartLoadingScreenFadeNode() const;                            // false if it will not play any more
  void OnChannelEmitted() { m_WereChannelsEmitted = true; }

  // Parameters (CutsceneParameters.cpp)
  bool SetVariable(const char* name, const char* text) override;  // also "<node>.<property>"
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  const VString& GetParam(int number) const { return m_Params[number - 1]; }  // 1 to 5
  void SetParam(int number, const VString& text) { m_Params[number - 1] = text; }
  CutsceneParameterMap& GetParameterMap() { return m_ParameterMap; }
  void ApplyNodeParams();
  // Adds the enemies that the nodes name. The extra map holds the parameters of a cutscene that will start this one.
  void CollectNodeReferences(EntitySet& entities, const CutsceneParameterMap& extraParameters);

  // Enemies whose brains the cutscene takes over (CutsceneActors.cpp). Other objects are ignored
  void CaptureEnemy(Enemy& enemy);               // while the cutscene runs; no effect on one that it holds
  void AttachEnemy(VisBaseEntity_cl* entity);    // it has accepted and is captured
  void DetachEnemy(VisBaseEntity_cl* entity);    // it is dead or deactivated; the cutscene plays without it
  bool ReleaseEntity(VisBaseEntity_cl* entity);  // gives it its brain back; false if the cutscene does not hold it
  void UpdateGuardPostAtEnd(Enemy& enemy);       // it then guards the place where the cutscene has left it
  const EntitySet& GetCapturedEnemies() const { return m_Captured; }
  Enemy* GetActingEnemy() const;  // the one that it was spawned for, or null

  // Input locks, counted by the first cutscene of a chain (CutsceneLocks.cpp)
  void LockInput(BlockKind kind, bool full);
  void UnlockInput(BlockKind kind);
  void SetInputLocked(bool isLocked);  // all kinds that LockUserInput takes
  bool IsInputLocked() const;          // by this cutscene or one that it belongs to
  void PrepareAvatar(bool full);       // ends what the avatar is doing, once input is locked; full also leaves cover

  // Copies and chains (CutsceneCopies.cpp)
  VSmartPtr<Cutscene> Clone(int32_t instanceNumber = 0);  // 0 takes a new one; null if it may not be played
  // Starts a copy, or returns null. It plays for the given enemy, and begins with exactly the given flags.
  VSmartPtr<Cutscene> SpawnWithParams(const CutsceneParameterMap& parameters, VisBaseEntity_cl* enemy = nullptr,
                                      const std::vector<VString>* flagNames = nullptr);
  Cutscene* FindCopy(int32_t instanceNumber) const;
  bool IsCopy() const { return !m_SourceReference.IsEmpty(); }
  const VString& GetSourceReference() const { return m_SourceReference; }  // "" unless it is a copy
  int32_t GetInstanceNumber() const { return m_InstanceNumber; }           // unique among all cutscenes
  Cutscene* GetParentCutscene() const;                                     // the one that started it, or null
  Cutscene* GetRootCutscene();                                             // itself without a parent

  // Its own condition flags
  bool IsFlagSet(std::string_view name, bool normalise = true) const override;
  void SetFlag(std::string_view name) override;
  void ClearFlag(std::string_view name) override;
  void ClearAllFlags() override { m_Flags.Clear(); }
  VString GetDisplayName() const override;

  // Properties
  bool m_LockUserInput = false;
  bool m_PlayOnlyOnce = false;
  bool m_StartWithAvatarEnterZone = false;
  bool m_StartWithZoneLoaded = false;
  BrainHookType m_BrainHookType = BrainHookType::Idle;
  bool m_CapturesEnemies = true;  // false for the console's temporary cutscenes

protected:
  void OnDispose() override;

private:
  friend class Node;

  // Cutscene.cpp
  void StartByItself();
  bool Step();
  bool IsStepping() const;
  void TakeInstanceNumber(int32_t number);
  void RegisterCallbacks();
  void DeregisterCallbacks();

  // CutsceneGraph.cpp
  bool HasNodeOfClass(std::string_view className) const;
  void ResetNodeLists();
  void ClearNodeLists();
  void MoveNode(Node& node, NodeState state);
  void ForgetNode(Node& node);  // it leaves the cutscene
  std::vector<NodeLink> ParseLinks(const VString& text) const;
  void CollectGroup(const Node& node, VString Node::*linkText, std::vector<Node*>& group) const;
  static void AddSuccessor(const std::vector<NodeLink>& predecessors, Node* node);
  bool CheckPredecessors(Node& node, bool withGroup);
  bool CheckOrLinks(Node& node);
  void AbortNode(Node& node);
  void ResetPath(Node* node, int32_t lastNodeId, std::vector<Node*>& visited);
  void StartPendingNodes();
  bool StepFirstFrame();  // false while it waits for enemies
  void StepNodes();
  bool StepNode(Node& node, float seconds);
  void AbortRunningNodes();
  void ResumeNodes();
  void ForgetEmittedChannels();

  // CutsceneActors.cpp
  void CaptureActors();
  void AskActors();
  void ReattachActors();  // after loading
  void ReleaseActors();

  // CutsceneCopies.cpp
  std::vector<const Cutscene*> GetChain() const;  // from this one to the root

  // CutsceneState.cpp
  void ExchangeState();
  void ExchangeNodeList(const std::vector<Node*>& list, NodeState state);
  void ResumeAfterLoading();

  // Parameters
  VString m_Params[kCutsceneParamCount];
  CutsceneParameterMap m_ParameterMap;
  bool m_IsCollecting = false;  // the references of its nodes
  FlagSet m_Flags;

  // Graph
  std::vector<Node*> m_Pending;  // a node is in one of these lists at the most
  std::vector<Node*> m_Running;
  std::vector<Node*> m_Finished;
  bool m_AreLinksBuilt = false;

  // Running state
  VSmartPtr<Cutscene> m_SelfReference;  // while it runs
  bool m_IsRunning = false;
  bool m_IsFirstStepDone = false;
  bool m_IsSkipping = false;
  bool m_IsCancelRequested = false;
  bool m_WereChannelsEmitted = false;  // in this frame
  bool m_HasNewNodes = false;          // likewise
  bool m_HasPlayed = false;
  bool m_IsDeactivated = false;
  bool m_SkipsFirstThink = true;
  float m_RestartTimer = 0.0f;  // seconds until it may start by itself again

  // Copies
  int32_t m_InstanceNumber;
  VString m_SourceReference;
  std::vector<VWeakPtr<Cutscene>> m_Copies;

  // Enemies
  EntitySet m_Awaited;      // asked, but not yet with us
  EntitySet m_Captured;     // their brains are ours
  EntitySet m_Unavailable;  // dead or deactivated
  EntitySet m_Released;
  VWeakPtr<VisBaseEntity_cl> m_ActingEnemy;

  // Input locks
  bool m_IsInputLocked = false;
  int32_t m_InputLockCount = 0;  // of the chain, in its first cutscene
  bool m_IsAvatarPrepared = false;
  bool m_IsAvatarPreparationPending = false;
};

std::vector<Cutscene*> GetAllCutscenes();  // in creation order
void DisposeUnusedCutsceneCopies();        // after a saved game has been loaded, which has made all that it mentions

void RegisterCutsceneProfiling();
void RegisterCutsceneConsoleCommands();
