#pragma once

#include "Game/Animations/Character/AnimationQueries.h"
#include "Game/Animations/Character/AnimationSets.h"
#include "Game/Animations/Character/BoneIndices.h"
#include "Game/Animations/Character/CharacterState.h"
#include "Game/Animations/Character/FootPlacement.h"
#include "Game/Animations/Character/LoadedStateMachine.h"
#include "Game/Animations/Character/Playback.h"
#include "Game/Animations/Character/StatePaths.h"
#include "Game/Entities/VaelBaseEntity.h"

#include <memory>
#include <optional>

class CharacterRagdoll;
class CharacterRig;
class GrannyEntityLoadTask;
class VSkeletalBoneProxyObject;
class VisSkeleton_cl;
class vPhysXCharacterController;
struct CharacterRecord;
struct GrannyFileInfo;
struct vPhysXContactReport;
namespace gstate
{
class Transition;
}

// An animated character: the base of the avatar, the guards and the figures of cutscenes. It joins a skeleton, a body
// and a head state machine, a physics capsule and a ragdoll. A model without "char_" in its name makes a simple
// animated object instead, which has a rigid body and only plays one-shots.
//
// Missing models, bones, states and clips are harmless: the operation does nothing. Main thread only. Each heading
// names the file in Character/ that implements it.
class GrannyEntity : public VaelBaseEntity, public IVisCallbackHandler_cl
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
  void SetAnimationSet(const VString& name);  // reloads the state machines of a loaded character
  AnimationSet GetAnimationSet() const { return m_AnimSetId; }
  const VString& GetAnimationSetName() const { return m_AnimSetName; }
  const VString& GetVoiceOverride() const { return m_VoiceOverride; }
  bool IsSimple() const { return m_IsSimple; }
  bool IsReady() const { return m_bInitialised; }

  // What derived classes are and what they are told
  virtual bool IsAvatar() const { return false; }
  virtual bool IsEnemy() const { return false; }
  virtual void RestoreControllerGravity();
  virtual void AttachCharacterController();
  virtual int GetRagdollCollisionGroup() const;
  virtual int GetControllerCollisionGroup() const;
  virtual uint32_t GetControllerCollisionMask() const;
  virtual void OnSteeringStopped() {}
  virtual void OnSteeringArrived(const hkvVec3& /*destination*/) {}
  virtual void OnSteeringStarted() {}
  virtual void OnModelLoaded() {}

  // The passes of a frame, in their order (FrameUpdate.cpp)
  void ParallelRenderThink() override;  // advances, samples, aims
  void PreThinkFunction() override;     // raises events, places the feet, hands the pose to the renderer
  void ThinkFunction() override;        // moves, and keeps the books of playbacks
  void SampleAnimations(float seconds);
  float GetLodValue() const;
  bool IsUpdatedThisFrame() const { return m_bUpdateThisFrame; }  // false in zones that are not shown
  bool WasVisible() const { return m_bWasVisible; }               // unseen characters move, but keep their last pose
  void StartAnimationSync(GrannyEntity* partner, float offset, const VString& ownState, const VString& partnerState,
                          float strength);
  void StopAnimationSync();

  // States (States.cpp). Paths such as "Normal|Move|UpperBody|Reload" ignore letter case. A request never hangs: a
  // state that no transition reaches is switched to directly.
  gstate::state_machine* GetRootStateMachine() const;  // of the body; null without one
  gstate::Node* FindState(std::string_view path) const;
  gstate::Node* GetState(BodyState state) const { return BodyStateTable[state]; }
  gstate::Node* GetState(CoverState state) const { return m_CoverStateTable[state]; }
  gstate::Node* GetState(HeadState state) const { return HeadStateTable[state]; }
  bool GoToState(gstate::Node* state);  // enters its parents too
  bool GoToStateByPath(std::string_view path);
  bool RequestChangeTo(gstate::Node* state);  // in its own machine only; false when it is current already
  bool RequestChangeToByPath(std::string_view path);
  void RequestChangeToByName(gstate::Node* state);
  bool RequestStateRecursive(gstate::Node* state, bool force);  // enters its parents, but changes no start state
  bool RequestStateByPath(std::string_view path);
  void RequestRootState(gstate::Node* state);
  void ReturnToIdle();
  void ForceState(gstate::Node* state);  // without a transition, in its own machine only
  void ForceStateByPath(std::string_view path);
  void ForceStateRecursive(gstate::Node* machine, std::string_view childName);  // the name is case-sensitive
  void ForceStatePathTo(gstate::Node* state);                                   // forces its parents too
  void ForceStatePathByPath(std::string_view path);
  bool IsStateCurrent(const gstate::Node* state) const;  // false for both ends of a running transition
  bool IsStateActive(const gstate::Node* state) const;   // true for both
  template <typename... States>
  bool IsAnyActive(States... states) const
  {
    return (IsStateActive(GetState(states)) || ...);
  }
  bool IsInStateByPath(std::string_view path) const;
  bool IsInTransition() const { return GetRootTransition() != nullptr; }
  gstate::Transition* GetRootTransition() const;
  VString GetRootTransitionSourceName() const;
  VString GetRootTransitionTargetName() const;
  VString GetCurrentStatePath() const;                // ends at the first blend or layer
  std::vector<VString> GetCurrentStatePaths() const;  // one for each active leaf
  const char* GetActiveMoveStateName() const;         // of the upper-body action; null while that layer rests
  float GetNodeParameter(const gstate::Node* parameters, int index) const;  // -1 without a body state machine
  void SetNodeParameter(gstate::Node* parameters, int index, float value);
  void SetAvatarParameter(float value);
  bool IsNodeParameterInRange() const;  // whether the character moves sideways or backwards

  // Facts about states and clips (AnimationQueries.cpp)
  std::vector<TextTrackEntry> GetStateTextTrackEntries(std::string_view path) const;
  float GetNodeBaseMotionSpeed(const gstate::Node* source) const;  // at playback speed 1
  float GetStateBaseMotionSpeed(std::string_view path) const;
  // The clip's whole root motion: the translation negated, from its end back to its start, and the final facing.
  void GetAnimationDisplacement(const char* name, hkvVec3& translation, hkvVec3& direction) const;
  void SetNodePlaybackDuration(gstate::Node* source, float seconds);

  // Playback (Playback.cpp). The play calls return a request id, or 0 when nothing plays. Every id is answered by
  // exactly one g_Callbacks.OnAnimationFinished.
  int PlayAnimation(const AnimPlayRequest& request, bool force = false);  // force: also when hidden or a ragdoll
  int PlayAnimationByName(const VString& name, bool force = false);       // without a transition
  int PlayOverlayAnimation(const AnimPlayRequest& request);               // holds its last pose to the very end
  int PlayOverlayAnimationByName(const VString& name);
  int CreateCutsceneNode(const AnimPlayRequest& request);  // on the upper body only
  void ReturnToPrevious();                                 // ends the upper-body action
  bool IsPlaying(int requestId) const;                     // until its end, which comes after the finish notice
  bool UpdateCutsceneAnimation(int requestId);             // skips to the end of that playback
  bool IsPlayingOneShot();
  bool IsPlayingOneShotNamed(const VString& name) const;
  int GetActiveOneShotSlot() const;  // 0, 1, or -1 for none
  const PlaybackState& GetPlayback() const { return m_Playback; }

  // Movement input (Locomotion.cpp). The clips' root motion does the moving.
  void Move(float x, float y);  // call every frame; the length is the share of the run speed
  void TurnTowards(const hkvVec3& direction, bool precise);
  void StopTurning();
  void ClimbSideMove(const hkvVec3& reference, float x, float y);
  void LeaveSpecialMoveState();
  void SetMoveSpeedParameters(float relativeSpeed);
  float GetMoveSpeedParameter() const;
  void SetRunBlend(bool running);
  void SetLocomotionSpeeds(float sneakSlow, float sneakFast, float run);  // playback speeds of the three clips
  float GetWalkSpeed() const;                                             // in the current move type
  float GetRunSpeed() const;
  bool IsSteererBusy() const;
  void StopSteerer();

  // Slides and root motion (RootMotion.cpp)
  void SetDesiredMovement(const hkvVec3& targetPosition, const hkvVec3& targetDirection, float duration);
  void StopMoving() { SetDesiredMovement(hkvVec3::Unset(), hkvVec3::Unset(), 0.0f); }  // ends a slide, too
  void StandStill();                                                                   // plays it; a slide goes on
  void EndSlide() { m_Slide = {}; }
  float GetSlideTimeLeft() const { return m_Slide.remaining; }
  void SetRootMotionEnabled(bool isEnabled) { m_Motion.isEnabled = isEnabled; }  // off while something carries it
  // Translations are in entity space, rotations are yaw, pitch and roll in degrees.
  void GetNodeRootMotion(const gstate::Node* source, hkvVec3& translation, hkvVec3& rotation) const;
  void GetNodeRootMotionOverRange(const gstate::Node* state, hkvVec3& translation, hkvVec3& rotation, float time,
                                  float delta) const;

  // The body in the physics world (Controller.cpp)
  void SetMoveType(MOVETYPE type);  // a crouching avatar first waits for a ray to find headroom
  MOVETYPE GetMoveType() const { return m_MoveType; }
  vPhysXCharacterController* GetController() const { return m_Controller; }  // also while detached; may be null
  bool HasControllerAttached() const;
  void DetachCharacterController();
  CapsuleRecord GetCapsule() const;
  int CheckCapsuleOverlap() const;  // 1 when the standing capsule would overlap a shape here, else 0
  bool IsCapsuleFreeAt(const hkvVec3& position, const GrannyEntity* other = nullptr) const;
  // Sweeps a thin capsule and writes the highest point that it touches. Returns true when it touches NOTHING.
  bool FindGroundBelow(const hkvVec3& start, hkvVec3& ground, const hkvVec3& motion) const;
  void TeleportTo(const hkvVec3& position, bool resetToIdle, bool snapToGround);
  void SetRotation(const hkvMat3& rotation);
  void StopPhysicsMotion();
  void SetRigidBodyCollision(bool on);
  void SetControllerCollisionFlag(bool on);
  void SetVisible(bool visible);     // unlike the base's, also switches collision and foot placement
  void SetLayerActive(bool active);  // shows or hides it with its layer, and keeps its collision settings

  // Upper body and weapon (UpperBody.cpp)
  void RequestUpperBodyState(std::string_view name, bool force);
  void DrawWeapon();
  void HolsterWeapon();
  void Reload();
  void Shoot();
  void ReturnToWeaponPulled();
  bool IsShooting() const;
  bool IsWeaponAnimationBusy() const;  // the weapon is up: pulled, shooting or reloading
  bool IsWeaponBusy() const;           // the same, or it is being drawn
  void SetArmMaskWeights(float left, float right);

  // Stance, the guards' cover and idle poses (Stances.cpp)
  bool IsSneaking() const;
  bool IsStanding() const;
  void EnterCover(const hkvVec3& position, const hkvVec3& direction, const hkvVec2& sideReference, CoverSize size);
  void LeaveCover();
  bool IsInEnemyCover() const;
  bool StartCoverLeanIn();  // both return true when the character is there or on its way
  bool StartCoverLeanOut();
  bool IsCoverLeanInActive() const;
  bool IsCoverLeanOutActive() const;
  void RequestCoverThrow();
  bool IsThrowingGrenade() const;
  const CoverPlacement& GetCover() const { return m_Cover; }
  void IdleDefault();
  void IdleStand();
  void IdleLean();
  void IdleLeanFoldArms();
  void IdleToDefault();
  void IdleToIdle01();
  void IdleToIdle02();
  void IdleToWindow();

  // Face (Face.cpp)
  bool SetMood(Mood mood, bool immediate, bool raised);  // raised: the mood also takes over the lips
  Mood GetMood() const { return m_Face.m_Mood; }
  bool SetFaceVocal(LipShape shape, bool immediate);
  void RequestEyesOpen();
  void RequestEyesClosed();
  bool AreEyesOpen() const;
  bool AreEyesClosed() const;

  // Aiming and looking (Aiming.cpp)
  void AimAt(const hkvVec3& target, float speed);  // a speed above 2 turns the whole body at once
  void UpdateAimDirection(const hkvVec3& direction);
  void StopAiming(bool immediate);
  void LookAt(const hkvVec3& target);  // lasts half a second unless it is renewed
  void StopLookAt();

  // Inverse kinematics on bones by name (BoneIk.cpp). Weights run from 0, as animated, to 1.
  const ArmReach& GetArmReach() const { return m_ArmReach; }
  void RequestArmIk(const hkvVec3& target, const hkvVec3& normal, float duration, ArmSide side, ArmIkMode mode);
  void SolveArmIk(const char* hand, const char* foreArm, const char* upperArm, const hkvVec3& target, float weight,
                  const hkvVec3* pole);
  void OrientBoneTowards(const char* bone, float weight, const hkvVec3& localAxis, const hkvVec3& point);
  void AimBoneAt(const char* bone, const hkvVec3& target, int linkCount, int inactiveLinkCount, float weight,
                 const hkvVec3& aimAxis, const hkvVec3& levelAxis, const hkvVec3& offset);
  void SolveIKForBone(const hkvVec3& target, const char* bone, int linkCount, float weight);

  // Foot placement (FootPlacement.cpp)
  void SetFootIkEnabled(bool enabled) { m_Feet.m_FootIkAllowed = m_Feet.m_FootIkConfigured = enabled; }
  void ResetFootStepTargets() { m_Feet.stepper.Reset(); }
  void ResetAfterTeleport();

  // Skeleton and mesh (Skeleton.cpp). Bone numbers are those of the animated skeleton; -1 stands for a missing bone.
  int GetGrannyBone(BoneIndices bone) const;
  int GetEngineBone(BoneIndices bone) const;        // in the mesh's skeleton instead
  int FindGrannyBone(std::string_view name) const;  // ignores letter case
  bool HasBone(std::string_view name) const;
  bool GetBoneWorldPosition(int bone, hkvVec3& position, hkvMat3& rotation) const;  // false writes nothing
  bool GetBoneWorldPose(int bone, hkvVec3& position, hkvQuat& rotation) const;
  hkvVec3 GetBonePosition(BoneIndices bone) const;  // the entity's position for a missing bone
  void ApplyPoseToSkeleton();
  // From the bind pose to world space, for a bone of the mesh's skeleton. False for an index without a bone.
  bool GetPoseBoneMatrix(int engineBone, hkvMat4& matrix) const;
  bool GetSkinningMatrices(std::vector<hkvMat4>& matrices) const override;
  bool HasBonesInWorld() const override;
  void ReleaseSkinningTexture();
  void SetMesh(VDynamicMesh* mesh) override;  // ignores null
  void ChangeMesh(VDynamicMesh* mesh);        // of a loaded character
  VDynamicMesh* GetRenderMesh() const;
  void SelectDetailMesh() { ChangeMesh(GetRenderMesh()); }
  VampireVisionKind GetVampireVisionHighlight() const;

  // Ragdoll (Ragdoll.cpp). Its actors are named after their bones.
  void SetRagdollEnabled(bool enable);
  bool IsRagdollEnabled() const;
  bool IsRagdollAsleep() const;
  void ActivateRagdollOnCollision();  // the clip goes on until a limb hits something
  void HitRagdollActor(const hkvVec3& impulse, const char* actorName);
  void ResetRagdoll();
  void MakeRagdollKinematic();
  void MakeRagdollDynamic();
  void DisableRagdollGravity();
  void EnableRagdollGravity();
  void SetRagdollActorsGroup(int group);
  void SetRagdollCollision(bool on);
  void SetRagdollActorCollision(const char* actorName, bool on);
  void GetRagdollActorPosition(const char* actorName, hkvVec3& position) const;  // writes nothing without the actor
  hkvVec3 GetRagdollSpineVelocity() const;
  void MoveRagdollActor(const char* actorName, const hkvVec3& position);  // holds it there until it is released
  void ReleaseRagdollActor(const char* actorName);
  void AddForceToRagdollActor(const char* actorName, const hkvVec3& impulse);
  void AccelerateRagdollActor(const char* actorName, const hkvVec3& velocityChange);  // whatever its mass
  void SetRagdollActorVelocity(const char* actorName, const hkvVec3& velocity);
  void PushRagdollHips(const hkvVec3& offset);
  void RotateRagdollHips(const hkvVec3& radians);  // about the world's axes

  // Animation events and footsteps (Events.cpp)
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  std::optional<CutsceneEvent> ParseCutsceneEvent(const VString& text);  // nothing for other events
  void PreloadFootstepSounds() const;
  const VString& GetLastFootstepText() const { return m_LastFootstepText; }
  void SetFootprintsVisible(bool visible);
  void RemoveExpiredFootprints();
  const std::vector<Footprint>& GetFootprints() const { return m_Footprints; }

  // State that the avatar, the AI, the steerer and cutscenes read and tune
  float m_fSpeedFactor = 1.0f;  // scales this character's time
  bool m_IsTalking = false;     // a line of dialogue moves its face
  AimState m_Aim;
  LookAtState m_Look;
  TurnState m_Turn;
  LocomotionState m_Locomotion;
  UpperBodyLayer m_UpperBody;
  FootPlacement m_Feet;
  RayCastPtr m_GroundProbeRay = CreateRayCast();
  hkvVec3 m_InitialPosition;             // where "NeverChangePosition" holds it
  VString m_FootstepEventPrefix;         // sound event without its surface; "" for silent steps
  VSmartPtr<VDynamicMesh> m_DetailMesh;  // the character changes to this mesh in its next frame
  IntrusiveList m_WeakRefs{this};        // the links of others to this character

protected:
  bool LoadStateMachines();     // returns true while it must be called again
  bool ReleaseStateMachines();  // finishes at once, so returns false
  void OnDispose() override;
  void OnTransformChanged() override;
  void PlaceBody(const hkvVec3& position);  // the entity and its controller
  void DrawBoneNames() const;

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
  bool IsShownOrAvatar() const { return IsVisible() || IsAvatar(); }
  bool NeedsPose() const;  // it was seen, or the camera has jumped
  bool WasSeenByCamera() const;
  void AdvanceAnimation(bool selectMesh);
  void MergeFace(float seconds, float lod);
  void UpdateAnimatedBody();
  void RaiseAnimationEvents();
  void CatchFallOutOfWorld();
  void UpdateMovement();
  void UpdatePlaybacks();
  void UpdateFaceAndLayers();
  void UpdateAnimationSync();

  // States.cpp
  void ResolveBodyStates();
  void ResolveHeadStates();
  void InitStateMachineParameters();
  bool ChangeState(gstate::state_machine& machine, gstate::Node& state);
  void ApplyStartStateRule(gstate::Node& state);
  void StampRequest();
  std::vector<VString> GetStatePathsToSave() const;
  float GetTimeSinceRequest() const { return m_fStateMachineTime - m_RequestStamp.instanceTime; }

  // Playback.cpp
  gstate::anim_source* GetSlotSource(int slot) const;
  void SetPlaybackSpeed(gstate::anim_source& source, const AnimPlayRequest& request);
  int LoadOneShotSlot(int slot, const VString& name, const GrannyFileInfo& file, const AnimPlayRequest& request);
  gstate::anim_source* AddCreatedNode(const VString& name, bool loops, bool hasEntry, float blendInTime = 0.0f,
                                      float blendOutTime = 0.0f);
  void EnterOneShotSlot(int slot, const AnimPlayRequest& request, bool isAlternating);
  void HoldOneShot(int slot);
  void UpdateOneShotSlots();
  void EndOneShotSlot(int slot);
  gstate::anim_source* GetNoBlendSource() const;
  int StartNoBlendOneShot(const AnimPlayRequest& request);
  void UpdateNoBlendOneShot();
  void EndNoBlendOneShot();
  void UpdateCreatedCutsceneNodes();
  gstate::anim_source* CutPlaybackShort(int requestId);
  void AdvanceAtOnce(float seconds);
  template <typename Record>
  void NotifyOnce(Record& playback);
  void NotifyAnimationFinished(const VString& name, int requestId);
  void FlushAnimationFinished(PlaybackState& playbacks);

  // Locomotion.cpp
  void MeasureMoveSpeeds();
  float GetWalkShare() const;
  void MoveWhileAiming(float x, float y);
  void MoveForward(float x, float y);
  void RotateFacing();
  void DriveByInput(float x, float y);
  hkvVec3 SteerAvatar(const hkvVec3& input, float speed);
  void DriveTowards(const hkvVec3& lookPoint, float x, float y);
  bool IsTurnClipActive() const;
  void UpdateTurn();
  void PlayTurnClip(float angleToRight);
  void CompletePreciseTurn();

  // RootMotion.cpp
  void ExtractRootMotion();
  void FollowGroundSlope();
  void ApplyRootMotion();
  void ApplyRootMotionTranslation();
  void ApplyRootMotionRotation();
  bool SlideStep();
  void SetupAlignment(int slot, const AnimPlayRequest& request);
  void UpdateAlignment();
  void StepAlignment(OneShotAlignment& alignment);

  // Controller.cpp
  void CreateCharacterController();
  void CreateRigidBody();
  void StartHeadroomTest(MOVETYPE type);
  void FinishHeadroomTest();
  void UpdateMoveTypeState();
  void HoldOnWall();
  void LetGoOfWall();
  void RequestMoveTypeStates();
  void UpdateControllerForMoveType();
  void SetCapsule(const CapsuleRecord& capsule);
  void SettleCapsule();
  float GetHipHeight() const;
  void ApplyPendingCapsule();
  void ReinitCapsuleController(const CapsuleRecord& capsule);

  // UpperBody.cpp, Stances.cpp, Face.cpp
  void UpdateLayerBlends();
  void ResolveCoverStates(bool isBig);
  bool IsEnemyInCover() const { return IsEnemy() && m_MoveType == MOVE_COVER; }
  void RequestDialogTransition(const char* name);
  void RequestStoryIdle(const char* transition);
  void ResetFace();
  void UpdateFaceStates();
  void UpdateBlink();

  // Aiming.cpp, BoneIk.cpp
  hkvQuat GetAimAxes(BoneIndices bone) const;
  float GetBlendOutStep();
  void StartAiming(const hkvVec3& direction);
  bool IsAimedAlong(const hkvVec3& direction) const;
  void UpdateAiming();
  void UpdateAimBlend();
  void FollowAimTarget();
  void AimSpine(const hkvVec3& origin);
  void BendSpineTowards(const hkvVec3& point);
  void UpdateBodyYawTarget();
  void UpdateHeadLookAt();
  void UpdateLookTimers();
  void UpdateArmIk();
  int FindBoneToSolve(const char* name, float weight) const;
  void SolveLegIk(const char* footBone, const hkvVec3& target, float weight);
  void SolveToeIk(const char* toeBone, const hkvVec3& target, float weight);

  // FootPlacement.cpp
  void InitFootIkReference();
  void UpdateFootIk();
  void LiftTurningFeet();
  void UpdateFootIkBlend(bool enable);
  float GetFootIkBlendRate(bool enable);
  void CycleGroundProbes(bool isStanding);
  void StoreGroundProbe(bool isStanding);
  void RelaxHips();
  void ProbeGroundWhileMoving();
  void SolveFootIk();
  float GetLowerGroundHeight() const;
  FootTarget GetDesiredFootTarget(GroundProbeSlot footSlot, GroundProbeSlot toeSlot) const;
  void PlaceFoot(BoneIndices foot, BoneIndices toe, const FootTarget& target, float weight);
  void RecordAnimatedFeet();
  void FitStrideToGround();
  void UpdateStride(const FootStepper::Targets& animated);
  void SolveStride(const FootStepper::Targets& animated, float weight);
  float GetHipDropToReach(BoneIndices foot, const hkvVec3& animated, const hkvVec3& target) const;

  // Skeleton.cpp
  const VisSkeleton_cl* GetEngineSkeleton() const;
  void ResolveBoneMaps();
  void EnableSkinningTexture();
  void UpdateSkinning();
  void UpdateVisibilityBounds();

  // Ragdoll.cpp
  void CreateRagdollMapping();
  void PlaceRagdollAtPose();
  void EnableRagdoll();
  void MoveRagdollIntoFreeSpace();
  void DisableRagdoll();
  void OnRagdollContact(const vPhysXContactReport& report);
  void UpdateRagdoll();
  void FollowRagdoll();
  void MoveRagdoll(const hkvVec3& offset);
  void RestoreSavedRagdoll();

  // Events.cpp
  void HandleAnimationEvent(const VString& text);
  VString GetFootstepEvent(const VString& surface) const;
  void PlayFootstep(bool isLeft);
  void AddFootprint(bool isLeft);
  void DeleteFootprints();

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
  float m_PreviewAnimationTime = 0.1f;  // share of that clip's duration
  AnimationSet m_AnimSetId = AnimationSet::Auto;
  bool m_UsePreviewPoseAsStaticPose = false;
  bool m_NeverChangePosition = false;
  bool m_UseSimpleStateMachine = false;
  HighlightProperty m_VampireVisionHighlight = HighlightProperty::Automatic;
  VString m_VoiceOverride;

  // Loaded data
  LoadProgress m_LoadState = LoadProgress::NotStarted;
  bool m_bInitialised = false;
  bool m_IsSimple = false;
  bool m_HasLod = true;
  VString m_AnimSetName;
  const std::unique_ptr<CharacterRig> m_Rig;
  const std::unique_ptr<CharacterRagdoll> m_Ragdoll;
  std::unique_ptr<GrannyEntityLoadTask> m_LoadTask;  // while the state machines load
  LoadedStateMachine m_pBodyInstance;
  LoadedStateMachine m_pHeadInstance;
  StateTable<BodyState> BodyStateTable;
  StateTable<HeadState> HeadStateTable;
  StateTable<CoverState> m_CoverStateTable;
  MoveSpeeds m_Speeds;

  // This frame
  float m_fTimeStep = 0.0f;          // the frame time, scaled by m_fSpeedFactor
  float m_fStateMachineTime = 0.0f;  // the clock of the body state machine
  bool m_bUpdateThisFrame = false;
  bool m_bUseDetailMesh = false;  // the mesh changes, so sampling waits for the pre-think pass
  bool m_bWasVisible = false;
  bool m_IsVisibilityRestored = false;  // by a load, until the next think
  RootMotion m_Motion;

  // Running state
  MOVETYPE m_MoveType = MOVE_NORMAL;
  VSmartPtr<vPhysXCharacterController> m_Controller;
  ControllerState m_Capsules;
  PlaybackState m_Playback;
  RequestStamp m_RequestStamp;
  AnimationSync m_Sync;
  Slide m_Slide;
  CoverPlacement m_Cover;
  FaceState m_Face;
  ArmReach m_ArmReach;
  std::vector<Footprint> m_Footprints;  // oldest first
  bool m_bFootprintsVisible = false;
  VString m_LastFootstepText;
  std::vector<VString> m_RestoredStatePaths;  // of the last load, for the debug display
};

void RegisterGrannyConsole();
void RegisterGrannyProfiling();
