#pragma once

#include "Game/Animations/GrannyEntity.h"
#include "Game/Avatar/AvatarHealth.h"
#include "Game/Avatar/AvatarProperties.h"
#include "Game/Avatar/AvatarStimuli.h"
#include "Game/Avatar/AvatarVoice.h"
#include "Game/Avatar/DashFlight.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Physics/RaycastRequest.h"

#include <array>
#include <cfloat>
#include <map>

class CameraManager;
class Cutscene;
class Enemy;
class LedgeOccupancy;
class SkillManager;
class TeleportEffect;
class UvLight;
class VSoundObject;
class VaelDoor;
class VaelLedge;
enum AIStimulusType : int;
struct HitRecord;
struct VVariableAttributes;

// How the avatar moves. Saved.
enum class AvatarMoveState : int32_t
{
  Normal = 0,
  InCover = 1,
  WalkingToCover = 2,        // never started
  EnteringCover = 3,         // by a dash or a teleport from normal movement
  WalkingBetweenCovers = 4,  // never started
  ChangingCover = 5,         // by a dash or a teleport from another cover
  TeleportingToCover = 6,    // a dash that goes on as a teleport
  HoldingCoverAgain = 7,     // never started
  TeleportingToLedge = 8,
  OnLedge = 9,
  ClimbingRailing = 10,
  LeavingLedge = 11  // passes into Normal at once
};

// The player's character, a vampire. One stands in every scene that can be played, and VaelGame::m_Avatar points to it
// while it is initialised. Each heading names the file that implements it.
class Avatar : public GrannyEntity
{
  V_DECLARE_CLASS

public:
  Avatar();
  ~Avatar() override;
  static void BuildVariableList(VARIABLE_LIST& list);
  void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) const;  // for editors
  static void RegisterConsoleCommands();

  // Life (Avatar.cpp, AvatarThink.cpp)
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void PreThinkFunction() override;
  void ThinkFunction() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // ends moves (AvatarCover.cpp)
  bool IsAvatar() const override { return true; }
  int GetRagdollCollisionGroup() const override { return 31; }
  int GetControllerCollisionGroup() const override { return 30; }
  void RestoreControllerGravity() override;

  // The player's controls (AvatarActions.cpp; the movement input: AvatarMovement.cpp)
  void HandleMoveInput(float right, float forward);  // call every frame; each from -1 to 1
  void HandleControls();                             // call every frame
  void ReleaseControls();                            // call it when play goes on after a menu
  void SetControlEnabled(bool isEnabled);            // off: the player can only make him walk
  bool IsControlEnabled() const { return m_bControlEnabled; }
  void EnterCutsceneMode(bool full);  // ends skills; full: he also drops a body, and leaves cover and ledges
  bool CanAct() const;

  // What he is doing (AvatarActions.cpp)
  bool IsAlive() const { return m_bAlive; }
  bool IsInCover() const { return m_eMoveState == AvatarMoveState::InCover; }
  bool IsUsingLedge() const { return GetLedge() != nullptr; }
  bool IsTeleporting() const { return m_bTeleporting; }
  bool IsDragging() const { return m_bDragging; }
  bool IsZoomed() const { return m_bZoomed; }
  bool IsLeapPrepared() const { return m_bShadowLeapPressed; }
  bool IsAimingLeap() const;  // the leap is prepared, and its control still held
  bool IsDrainingTarget(const VisTypedEngineObject_cl* target) const;  // or the player holds the control to begin it
  bool IsShadowKillSelected() const;                                   // it is under way, or he teleports
  bool IsBurningInUvLight() const { return m_bInUvLight || m_bWasInUvLight; }

  // Movement (AvatarMovement.cpp)
  static hkvVec3 GetCameraRelativeMove(float right, float forward);
  const hkvVec3& GetDesiredMove() const { return m_vDesiredMove; }  // the last input, in the world
  void SetSneaking(bool isSneaking) { m_bSneaking = isSneaking; }   // whether he sneaks outside of special moves
  bool WantsToSneak() const { return m_bSneaking; }
  float GetTimeSinceSneaking() const { return m_bSneaking ? 0.0f : m_fTimeSinceSneaking; }  // seconds
  void SetSpeedMultiplier(float multiplier, float seconds);                                 // for that time
  float GetSpeedMultiplier() const { return m_fSpeedMultiplierTime > 0.0f ? m_fSpeedMultiplier : 1.0f; }
  void UpdateSneakSpeeds();               // call it when the values of the skills have changed
  void PlaceAt(const hkvVec3& position);  // at once, on the ground below; the choice of targets starts anew
  void MarkAsPlaced();                    // call it when something else has moved him to another place
  bool WasJustPlaced() const { return m_iPlacedCountdown > 0; }

  // View (AvatarView.cpp)
  void AttachCamera();  // the player's camera and the streaming of zones follow him
  void EndZoom();       // call it when something else than the player moves him or the camera
  const hkvVec3& GetLookAtPoint() const { return m_CameraLookAtHit; }  // in the middle of the picture

  // Special moves (AvatarMoves.cpp, AvatarCover.cpp; doors: AvatarActions.cpp)
  void PlayOpenDoor(VaelDoor& door);
  void StartDragging(GrannyEntity* body);
  void StopDragging();
  void StartTeleport(const hkvVec3& target);
  TeleportEffect& GetTeleportEffect() const { return *m_pTeleportEffect; }  // for teleports by cutscenes
  bool StartCoverMove(const CoverCandidate& target, bool dash);
  void LeaveCover(bool stopSteerer);
  const CoverCandidate& GetCoverTarget() const { return m_CoverTarget; }  // of the running or last move
  const hkvVec3& GetCoverNormal() const { return m_vStimulusVelocity; }   // of the wall that hides him, else zero
  void StartRailingJump(VaelLedge* ledge, const hkvVec3& target);
  void LeaveLedge();

  // Damage and blood (AvatarDamage.cpp). A source that is not valid stands for damage without a direction.
  void ApplyDamage(const hkvVec3& source, float damage, bool noFeedback, bool playHitReaction);
  void ApplyUvLightDamage(const hkvVec3& lightPosition, const UvLight& uvLight);  // in every frame in its light
  void Stun(float stunTime, float stunImmunity);                                  // seconds
  void Die(const hkvVec3& source);
  float GetMaxHitPoints() const;
  void AddBloodPoints(int amount, bool playSound);
  void RemoveBloodPoints(int amount);

  // Skills and experience (AvatarSkills.cpp)
  SkillManager& GetSkillManager() const;  // loads the skills at the first call
  void ApplyWorldSpeedup();  // call it when a skill that slows the world starts or stops, or the game mode changes
  static void ConfuseEnemiesInRadius(float radius, const hkvVec3& centre, float seconds, const Enemy* excluded);
  bool GetStimulusRadius(AIStimulusType type, float& radius) const;  // of takedowns; false for other types
  void AddExperience(const char* noticeTextId, int xp, int extraSkillPoints, bool isBonus);

  // Parts and state that others read and set
  AvatarProperties m_Properties;
  SkillPermissions m_Permissions;
  ExperienceAccount m_Experience;
  BloodSupply m_Blood;
  AvatarHealth m_Health;
  AvatarStimuli m_Stimuli;
  AvatarMoveState m_eMoveState = AvatarMoveState::Normal;
  std::array<int, 4> m_DpadSkillSlots{0, 7, 0, 0};  // skill slots on the pad's cross: up, right, down, left; 0 for none

protected:
  void OnDispose() override;

private:
  // Avatar.cpp
  void EnterGame();
  void LeaveGame();
  void OnHit(const HitRecord& hit);
  void OnContact();
  void ExchangeState();
  void OnStateLoaded();

  // AvatarThink.cpp
  static void ReleaseLoadingScreen();
  void StandUpAtStart();
  void UpdateMoves();
  void UpdateLife(float seconds);
  void UpdateUvLight();
  void Burn();
  void StopBurning();
  void UpdateTimers(float seconds);
  void UpdateVampiricRegeneration(float seconds);
  void DrawDebugInfo() const;

  // AvatarActions.cpp. HandleControls calls the handler of each control that fires.
  void OnVampiricVision();
  void OnVampiricVisionHeld();
  void OnVampiricVisionReleased();
  void OnActivateSkillPressed();
  void OnKillPressed();  // opens, triggers or takes cover; else holding on drains and letting go kills
  void OnKillHeld();
  void OnKillReleased();
  void OnDragPressed();
  void OnDragReleased();
  void OnCoverPressed();
  void OnCoverHeld();
  void OnCoverReleased();
  void OnShadowLeapPressed();
  void OnShadowLeapCancelled();
  void OnShadowLeapReleased();
  void OnSneakTogglePressed();
  void OnZoomTogglePressed();
  bool IsCastingRangedSkill() const;
  bool IsOpeningDoor() const;
  bool IsFree() const;  // nothing keeps him from acting, apart from m_bControlEnabled
  void EndMoves();

  // AvatarMovement.cpp
  bool CanMove() const;
  void MoveNormally();
  bool IsNearingDraggedBody() const;
  void MoveInCover();
  void HangOnLedge();
  void ApplySneakSpeeds(float slowFactor, float fastFactor, float runFactor);

  // AvatarView.cpp
  static CameraManager& GetCamera();
  void UpdateCameraModeForSpeed(float speed);  // a share of the run speed
  void UpdateCameraRay();
  void SetZoom(bool on);
  void UpdateZoomFocus();
  void UpdateSkillVision();

  // AvatarMoves.cpp
  void ChooseGrabBone(const GrannyEntity& body);
  void UpdateDragging();
  void HideBeforeDragCamera();
  void PullBody(GrannyEntity& body);
  void LetGoOfGround();
  void ReturnToGround();
  void StartDash(const hkvVec3& target);
  void UpdateDash();
  void TeleportInsteadOfDash();
  void FinishDash(bool arrived);
  void UpdateTeleport();
  void FlyToTeleportTarget();
  void FinishTeleport(bool atTarget);  // false: where he is now

  // AvatarDamage.cpp
  void ReleaseFromFreeze();
  void PlayHitReaction(const hkvVec3& source);
  float GetDamageFactor() const;
  void LimitDamage();
  void ShowHit(const hkvVec3& source, float damage);
  void LetGoOfEverything();
  void UpdateRegeneration(float seconds);
  void KnockDown(const hkvVec3& source);
  bool IsStunned() const;  // also while he can't be stunned again
  bool StartStunCutscene(const char* key, const std::map<VString, VString>& parameters);
  void UpdateStimuli();

  // AvatarCover.cpp
  void EnterCover();
  void LeaveLoadedCover();
  bool IsMovingToCover() const;
  bool FindCoverSwitch(float direction);  // the next place along the wall
  bool TurnCorner();
  void OnClipFinished(const AnimationFinishedData& playback);
  void OnMoveFinished();
  void UpdateCoverAndLedge();
  void ReleaseCoverHands();
  VaelLedge* GetLedge() const;  // that he uses, or null
  void EnterLedge();
  void TryClimbOverRailing();
  AnimPlayRequest MakeClimbRequest() const;
  void LeapBehindBlockedLedge();
  void FinishLedgeMove();
  void SetFreeOfWorld(bool isFree);

  bool m_bAlive = true;
  hkvVec3 m_vStartPosition;
  bool m_bFirstThinkSnap = false;                         // still to be placed on the ground
  mutable std::unique_ptr<SkillManager> m_pSkillManager;  // null until somebody asks for it
  AvatarVoice m_Voice;

  // Controls
  bool m_bControlEnabled = true;  // these two are set together
  bool m_bMovementEnabled = true;
  bool m_bShadowLeapPressed = false;
  float m_fKillHoldTime = -FLT_MAX;  // seconds; negative: the press has done something already

  // Movement
  hkvVec3 m_vDesiredMove;
  bool m_bSneaking = false;
  float m_fTimeSinceSneaking = 0.0f;
  float m_fSpeedMultiplier = 0.0f;
  float m_fSpeedMultiplierTime = 0.0f;  // seconds
  uint8_t m_iPlacedCountdown = 0;       // frames
  hkvVec3 m_vLastGravityVelocity;       // the last one that was not zero

  // View
  RayCastPtr m_pCameraRay = CreateRayCast();
  hkvVec3 m_CameraLookAtHit;
  bool m_bZoomed = false;
  RayCastPtr m_pZoomRay = CreateRayCast();

  // Dragging
  bool m_bDragging = false;
  VWeakPtr<GrannyEntity> m_pDraggedBody;
  float m_fDragSpeedFactor = 1.0f;
  VSmartPtr<VSoundObject> m_pDragSound;
  VString m_GrabBone;
  VString m_GrabBone2;  // the other leg, if the avatar holds one

  // Dash and teleport
  bool m_bDashing = false;
  DashFlight m_Dash;
  bool m_bTeleporting = false;
  bool m_bTeleportFirstFrame = false;
  hkvVec3 m_vTeleportTarget;
  std::unique_ptr<TeleportEffect> m_pTeleportEffect;

  // Cover and ledges
  CoverCandidate m_CoverTarget;
  hkvVec3 m_vStimulusVelocity;              // see GetCoverNormal
  int m_iCoverSide = 0;                     // 1: the cover is on his left; not read
  float m_fCoverSideSign = 0.0f;            // +1 or -1; chooses the states and the camera mode
  int m_iCoverApproachKind = 0;             // 0 slide, 1 roll, 3 none
  bool m_bCoverMoveStarted = false;         // not read
  float m_fCornerTimeLeft = 0.0f;           // seconds for the way around a corner of the cover
  bool m_bLeaveCoverAfterLoad = false;      // unless its control is held
  VSmartPtr<LedgeOccupancy> m_pLedgeToken;  // held while the avatar uses a ledge
  hkvVec3 m_vClimbPosition;                 // on the ledge, then beyond the railing

  // Damage
  bool m_bInUvLight = false;     // in this frame
  bool m_bWasInUvLight = false;  // in the last frame
  VSmartPtr<VSoundObject> m_pUvBurnSound;
  VWeakPtr<Cutscene> m_pStunCutscene;
  float m_fWorldTimeFactor = 1.0f;
  bool m_bWorldSlowed = false;
};
