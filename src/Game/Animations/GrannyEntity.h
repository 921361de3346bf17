#pragma once

#include "Game/Animations/Character/SteppingCharacter.h"

#include <optional>

class GrannyEntityLoadTask;
class VSkeletalBoneProxyObject;
struct CharacterRecord;

// An animated character: the base of the avatar, the guards and the figures of cutscenes. A model without "char_" in
// its name makes a simple animated object instead, which has a rigid body and only plays one-shots.
//
// What a character can do is split over a chain of base classes in Character/. Each knows only those above it:
//
//   StatefulCharacter   the state machines of body and face
//   PosedCharacter      skeleton and pose, bones, inverse kinematics, mesh
//   PhysicalCharacter   capsule and ragdoll
//   MovingCharacter     single clips, walking and turning, slides, teleporting
//   ActingCharacter     weapon, aiming and looking, crouching, cover, idle poses
//   SteppingCharacter   feet on the ground, footsteps and footprints
//
// This class loads them all, runs them in the passes of a frame, and saves them. Missing models, bones, states and
// clips are harmless: the operation does nothing. Main thread only.
class GrannyEntity : public SteppingCharacter, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  GrannyEntity();
  ~GrannyEntity() override;
  static void BuildVariableList(VARIABLE_LIST& list);

  // Life (GrannyEntity.cpp, Loading.cpp, SavedState.cpp)
  bool PrepareResources() override { return LoadStateMachines(); }
  bool ReleaseResources() override { return ReleaseStateMachines(); }
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void OnVariableValueChanged(VisVariable_cl*, const char*) override {}
  void GetDependencies(VResourceSnapshot& snapshot) override;
  virtual void OnModelLoaded() {}
  void SetAnimationSet(const VString& name);  // also reloads the state machines of a character that is already loaded
  // Shows or hides the character when its layer is switched; keeps the collision settings.
  void SetLayerActive(bool active);
  virtual VampireVisionKind GetVampireVisionHighlight() const;
  const VString& GetVoiceOverride() const { return m_VoiceOverride; }

  // The passes of a frame, in the order of their execution (FrameUpdate.cpp)
  void ParallelRenderThink() override;  // advances and samples the animations; aims
  void PreThinkFunction() override;     // raises events, places the feet and updates the skinning matrices
  void ThinkFunction() override;        // moves the character and updates the playbacks
  bool IsUpdatedThisFrame() const { return m_bUpdateThisFrame; }  // false in zones that are not shown
  float m_fSpeedFactor = 1.0f;                                    // scales the time for this character

  // Events of clips (Events.cpp)
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  // Returns nothing if the text is another kind of event.
  std::optional<CutsceneEvent> ParseCutsceneEvent(const VString& text);

  // Keeps one of this character's clips in step with one of its partner's (AnimationSync.cpp)
  void StartAnimationSync(GrannyEntity* partner, float offset, const VString& ownState, const VString& partnerState,
                          float strength);
  void StopAnimationSync();

  hkvVec3 m_InitialPosition;       // the character stays here if "NeverChangePosition" is set
  IntrusiveList m_WeakRefs{this};  // weak references to this character

protected:
  bool LoadStateMachines();     // returns true as long as it must be called again
  bool ReleaseStateMachines();  // always returns false, because it finishes at once
  void OnDispose() override;
  void DrawBoneNames() const;
  virtual bool IsSeenOrHeard() const { return IsVisible(); }  // if not, the events of its clips have no effect
  virtual void OnFallenOutOfWorld() {}                        // called when it has been placed on the ground again
  // Returns what the designers have chosen for vampire vision; "automatic" is used unless they have chosen something.
  VampireVisionKind ApplyHighlightProperty(VampireVisionKind automatic, bool isDead) const;

private:
  enum class LoadProgress : uint8_t
  {
    NotStarted,
    ModelPrepared,
    Loaded
  };

  // GrannyEntity.cpp
  void BindBoneProxy(VSkeletalBoneProxyObject& proxy, int engineBone) const;

  // Loading.cpp
  void PrepareModel();
  const AnimationSetEntry* FindModelEntry() const;
  void ChooseAnimationSet();
  void LoadModel(const VString& name);
  const char* GetBodyMachineFile() const;
  void StartLoadTask();
  void WaitForLoadTask() const;
  void TakeLoadTaskResults();
  void ReportMissingStates() const;
  void SetupCutsceneAnimEntity();
  void SetupCharacter(bool isSwitching);
  void SetupBodyStates();
  void SetupPhysics(bool isSwitching);
  void AddCharacterLighting();
  void EnterStartState();
  void EnterStaticPose();
  void SetHeadVocalBlend();

  // SavedState.cpp
  void ExchangeSavedState(CharacterRecord& record);
  void SaveState();
  void DescribeCreatedNodes(CharacterRecord& record) const;
  void DescribeRagdoll(CharacterRecord& record) const;
  void LoadState();
  void RestoreRagdoll(const CharacterRecord& record);
  void RestoreStates(const CharacterRecord& record);
  void RestorePhysics(const CharacterRecord& record);
  void RestorePlaybacks(CharacterRecord& record);
  void RestoreMotion(const CharacterRecord& record);
  void RestoreFeet(const CharacterRecord& record);

  // FrameUpdate.cpp
  bool IsInShownZone() const;
  bool WasSeenByCamera() const;
  void AdvanceAnimation(bool selectMesh);
  void UpdateAnimatedBody();
  void CatchFallOutOfWorld();
  void UpdateMovement();
  void UpdateFaceAndLayers();

  // Events.cpp, AnimationSync.cpp
  void HandleAnimationEvent(const VString& text);
  void UpdateAnimationSync();

  // DebugDisplay.cpp
  void DrawDebugInfo();
  void DrawCutsceneInfo() const;
  void DrawAimingDebug() const;
  void DrawStateBlock() const;
  void DrawLodDebug() const;
  void DrawSkeletonDebug() const;
  void DrawFootstepDebug();
  void DrawSyncBars(const GrannyEntity& partner) const;

  // Properties
  VString m_PreviewAnimationPose;
  float m_PreviewAnimationTime = 0.1f;  // as a fraction of the clip's duration
  bool m_UsePreviewPoseAsStaticPose = false;
  HighlightProperty m_VampireVisionHighlight = HighlightProperty::Automatic;
  VString m_VoiceOverride;

  LoadProgress m_LoadState = LoadProgress::NotStarted;
  std::unique_ptr<GrannyEntityLoadTask> m_LoadTask;  // null unless the state machines are loading
  bool m_HasLod = true;
  bool m_bUpdateThisFrame = false;
  bool m_bUseDetailMesh = false;  // the mesh is about to change, so the pre-think pass samples the animations
  AnimationSync m_Sync;
  std::vector<VString> m_RestoredStatePaths;  // from the last loaded saved game, for the debug display
};

void RegisterGrannyConsole();
void RegisterGrannyProfiling();
