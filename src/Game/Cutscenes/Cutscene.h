#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/ConditionFlags.h"
#include "Game/Cutscenes/CutsceneActors.h"
#include "Game/Cutscenes/CutsceneGraph.h"
#include "Game/Cutscenes/CutsceneLocks.h"
#include "Game/Cutscenes/CutsceneParameters.h"

#include <vector>

class Enemy;

// The states of an enemy in which a cutscene may take control of it. A cutscene with a higher value takes precedence
// over one with a lower value.
enum class BrainHookType : int32_t
{
  Idle = 0,
  Fight = 1,
  Dead = 2,
  InstantKill = 3,
  SuperCapture = 4
};

// A script of the level. It is a graph of nodes, which are the cutscene's components. A node starts when the links into
// it are satisfied; when it ends, its successors may start. The cutscene ends when no node is running. docs/levels.md
// describes how to write one. Main thread only.
//
// The end of a run may delete a copy, so callers that continue to use it must hold a reference.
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
  // Restarts a running cutscene; does nothing if the cutscene is deactivated or may not be played again.
  void Start(bool resetFlags = true);
  // Call this after Start if the player waits for the first nodes. They start now, in this cutscene and in the copies
  // that it starts, instead of when all enemies have agreed some frames later.
  void BeginAtOnce();
  bool HasBegunAtOnce() const { return m_HasBegunAtOnce; }
  // Starts the nodes again that were running in a saved game. Call this before the first frame after the load, because
  // guards think before cutscenes, and must find them locked if the nodes lock them.
  void ResumeNodes();
  void Cancel();  // aborts all running nodes
  void End(bool isCancelled);
  void RequestCancel() { m_IsCancelRequested = true; }  // cancels it at the end of the current frame's step
  void SetActive(bool isActive);                        // an inactive cutscene can neither start nor be copied
  bool IsActive() const { return !m_IsDeactivated; }
  bool IsRunning() const { return m_IsRunning; }
  bool IsSkipping() const { return m_IsSkipping; }  // the player skips the waiting times of this frame
  // True if a node has started in this frame. A game saved now would start that node a second time after loading.
  bool HasNewNodes() const { return m_IsRunning && m_Graph.m_HasNewNodes; }
  bool HasPlayed() const { return m_HasPlayed; }  // only recorded for cutscenes with PlayOnlyOnce
  void SetPlayed(bool hasPlayed) { m_HasPlayed = hasPlayed; }
  bool HasStartLoadingScreenFadeNode() const;  // false if the node will not run any more

  // The parts that nodes, guards and tools talk to
  CutsceneGraph& GetGraph() { return m_Graph; }
  const CutsceneGraph& GetGraph() const { return m_Graph; }
  CutsceneActors& GetActors() { return m_Actors; }
  CutsceneLocks& GetLocks() { return m_Locks; }
  const CutsceneLocks& GetLocks() const { return m_Locks; }

  // Parameters (CutsceneParameters.cpp)
  bool SetVariable(const char* name, const char* text) override;  // the name may also be "<node>.<property>"
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  const VString& GetParam(int number) const { return m_Params[number - 1]; }  // number ranges from 1 to 5
  void SetParam(int number, const VString& text) { m_Params[number - 1] = text; }
  CutsceneParameterMap& GetParameterMap() { return m_ParameterMap; }
  // Adds the enemies that the nodes refer to. The extra map holds parameters from the cutscene that will start this
  // one.
  void CollectNodeReferences(EntitySet& entities, const CutsceneParameterMap& extraParameters);

  // Copies and chains (CutsceneCopies.cpp)
  VSmartPtr<Cutscene> Clone(int32_t instanceNumber = 0);  // 0 assigns a new number; null if it may not be played
  // Starts a copy, or returns null. The copy plays for the given enemy and begins with exactly the given flags.
  VSmartPtr<Cutscene> SpawnWithParams(const CutsceneParameterMap& parameters, VisBaseEntity_cl* enemy = nullptr,
                                      const std::vector<VString>* flagNames = nullptr);
  Cutscene* FindCopy(int32_t instanceNumber) const;
  bool IsCopy() const { return !m_SourceReference.IsEmpty(); }
  const VString& GetSourceReference() const { return m_SourceReference; }  // "" unless this is a copy
  int32_t GetInstanceNumber() const { return m_InstanceNumber; }           // unique among all cutscenes
  Cutscene* GetParentCutscene() const;            // the cutscene that started this one, or null
  Cutscene* GetRootCutscene();                    // the first cutscene of the chain
  std::vector<const Cutscene*> GetChain() const;  // returns the cutscenes from this one to the root

  // The cutscene's condition flags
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
  bool m_CapturesEnemies = true;  // false for the temporary cutscenes of the console

protected:
  void OnDispose() override;

private:
  // Cutscene.cpp
  void StartByItself();
  bool Step();
  bool IsStepping() const;
  void TakeInstanceNumber(int32_t number);
  void RegisterCallbacks();
  void DeregisterCallbacks();

  // CutsceneParameters.cpp
  void ApplyNodeParams();

  // CutsceneState.cpp
  void ExchangeState();
  void ResumeAfterLoading();

  // Parameters
  VString m_Params[kCutsceneParamCount];
  CutsceneParameterMap m_ParameterMap;
  bool m_IsCollecting = false;  // true during CollectNodeReferences
  FlagSet m_Flags;

  CutsceneGraph m_Graph{*this};
  CutsceneActors m_Actors{*this};
  CutsceneLocks m_Locks{*this};

  // Running state
  VSmartPtr<Cutscene> m_SelfReference;  // keeps the cutscene alive while it runs
  bool m_IsRunning = false;
  bool m_HasBegunAtOnce = false;
  bool m_IsSkipping = false;
  bool m_IsCancelRequested = false;
  bool m_HasPlayed = false;
  bool m_IsDeactivated = false;
  bool m_SkipsFirstThink = true;
  float m_RestartTimer = 0.0f;  // seconds until the cutscene may restart automatically

  // Copies
  int32_t m_InstanceNumber;
  VString m_SourceReference;
  std::vector<VWeakPtr<Cutscene>> m_Copies;
};

std::vector<Cutscene*> GetAllCutscenes();  // in the order of their creation
// Call this after loading a saved game, which recreates all copies that it refers to.
void DisposeUnusedCutsceneCopies();

void RegisterCutsceneProfiling();
void RegisterCutsceneConsoleCommands();
