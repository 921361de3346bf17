#pragma once

#include "Game/Animations/GrannyEntity.h"
#include "Game/Avatar/AvatarHealth.h"
#include "Game/Avatar/AvatarProperties.h"
#include "Game/Avatar/AvatarStimuli.h"
#include "Game/Avatar/AvatarVoice.h"
#include "Game/Avatar/DashFlight.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/GameHolds.h"

#include <array>
#include <cfloat>
#include <optional>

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

// How the avatar moves. The numbers are stored in saved games.
enum class AvatarMoveState : int32_t
{
  Normal = 0,
  InCover = 1,
  EnteringCover = 3,       // by a dash or teleport, from normal movement
  ChangingCover = 5,       // by a dash or teleport, from another cover
  TeleportingToCover = 6,  // by a dash that has turned into a teleport
  TeleportingToLedge = 8,
  OnLedge = 9,
  ClimbingRailing = 10,
  LeavingLedge = 11  // changes to Normal at once
};

// The player's character, a vampire. Every playable scene has one; VaelGame::m_Avatar points to it while it is
// initialised. Each heading names the file that implements the functions.
class Avatar : public GrannyEntity
{
  V_DECLARE_CLASS

public:
  Avatar();
  ~Avatar() override;
  static void BuildVariableList(VARIABLE_LIST& list);
  // Called by editors.
  void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) const;
  static void RegisterConsoleCommands();

  // Life (Avatar.cpp, AvatarThink.cpp)
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void PreThinkFunction() override;
  void ThinkFunction() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // handles the ends of moves (AvatarCover.cpp)
  bool IsAvatar() const override { return true; }
  int GetRagdollCollisionGroup() const override { return 31; }
  int GetControllerCollisionGroup() const override { return 30; }
  void RestoreControllerGravity() override;

  // The player's controls (AvatarActions.cpp; the movement input: AvatarMovement.cpp)
  void HandleMoveInput(float right, float forward);  // call this every frame; both values range from -1 to 1
  void HandleControls();                             // call this every frame
  void ReleaseControls();                            // call this when play continues after a menu
  void OnActivateSkillPressed();           // also called for a press that came while the ring of skills closed
  void SetControlEnabled(bool isEnabled);  // if disabled, the avatar can only walk
  bool IsControlEnabled() const { return m_bControlEnabled; }
  void EnterCutsceneMode(bool full);  // ends skills; with full, also dragging, cover and ledges
  bool CanAct() const;

  // The avatar's state (AvatarActions.cpp)
  bool IsAlive() const { return m_bAlive; }
  bool IsInCover() const { return m_eMoveState == AvatarMoveState::InCover; }
  bool IsTakingCover() const;  // also true on the way to a cover
  bool IsUsingLedge() const { return GetLedge() != nullptr; }
  bool IsTeleporting() const { return m_bTeleporting; }
  bool IsDragging() const { return m_bDragging; }
  bool IsZoomed() const { return m_bZoomed; }
  bool IsAimingLeap() const;  // with the pad, releasing the control then leaps; else, the kill control does
  bool IsDrainingTarget(const VisTypedEngineObject_cl* target) const;  // also true before the drain starts
  bool IsShadowKillSelected() const;                                   // also true during a teleport
  bool IsBurningInUvLight() const { return m_bInUvLight || m_bWasInUvLight; }

  // Movement (AvatarMovement.cpp)
  static hkvVec3 GetCameraRelativeMove(float right, float forward);
  // Direction of the last movement input, in world space.
  const hkvVec3& GetDesiredMove() const { return m_vDesiredMove; }
  void SetSneaking(bool isSneaking) { m_bSneaking = isSneaking; }  // outside of special moves
  bool WantsToSneak() const { return m_bSneaking; }
  float GetTimeSinceSneaking() const { return m_bSneaking ? 0.0f : m_fTimeSinceSneaking; }  // in seconds
  void SetSpeedMultiplier(float multiplier, float seconds);  // changes the speed for the given time
  float GetSpeedMultiplier() const { return m_fSpeedMultiplierTime > 0.0f ? m_fSpeedMultiplier : 1.0f; }
  void UpdateSneakSpeeds();  // call this when the values of the skills have changed
  // Moves the avatar to the ground below the position at once and resets the selection of targets.
  void PlaceAt(const hkvVec3& position);
  void MarkAsPlaced();  // call this when anything else has moved the avatar to another place
  bool WasJustPlaced() const { return m_iPlacedCountdown > 0; }

  // View (AvatarView.cpp)
  void AttachCamera();  // lets the player's camera and the streaming of zones follow the avatar
  void EndZoom();       // call this when anything other than the player moves the avatar or the camera
  const hkvVec3& GetLookAtPoint() const { return m_CameraLookAtHit; }  // the point in the middle of the picture

  // Special moves (AvatarMoves.cpp, AvatarCover.cpp; doors: AvatarActions.cpp)
  void PlayOpenDoor(VaelDoor& door);
  void StartDragging(GrannyEntity* body);  // not while he drags another one
  void StopDragging();
  void StartTeleport(const hkvVec3& target);
  TeleportEffect& GetTeleportEffect() const { return *m_pTeleportEffect; }  // cutscenes use it for their own teleports
  bool StartCoverMove(const CoverCandidate& target, bool dash);
  void LeaveCover(bool stopSteerer) override;
  const CoverCandidate& GetCoverTarget() const { return m_CoverTarget; }  // target of the current or last cover move
  // Normal of the wall that hides the avatar, or zero.
  const hkvVec3& GetCoverNormal() const { return m_vStimulusVelocity; }
  void StartRailingJump(VaelLedge* ledge, const hkvVec3& target);
  void LeaveLedge();

  // Damage and blood (AvatarDamage.cpp). An invalid source means damage without a direction.
  void ApplyDamage(const hkvVec3& source, float damage, bool noFeedback, bool playHitReaction);
  // Call this in every frame that the avatar is in the light.
  void ApplyUvLightDamage(const hkvVec3& lightPosition, const UvLight& uvLight);
  void Stun(float stunTime, float stunImmunity);  // both times are in seconds
  void Die(const hkvVec3& source);
  float GetMaxHitPoints() const;
  void AddBloodPoints(int amount, bool playSound);
  void RemoveBloodPoints(int amount);

  // Skills and experience (AvatarSkills.cpp)
  SkillManager& GetSkillManager() const;  // the first call loads the skills
  // Call this when a skill that slows the world starts or ends, and when the game mode changes.
  void ApplyWorldSpeedup();
  static void ConfuseEnemiesInRadius(float radius, const hkvVec3& centre, float seconds, const Enemy* excluded);
  bool GetStimulusRadius(AIStimulusType type, float& radius) const;  // noise of takedowns; false for other types
  void AddExperience(const char* noticeTextId, int xp, int extraSkillPoints, bool isBonus);

  // Parts and state that other classes access directly
  AvatarProperties m_Properties;
  SkillPermissions m_Permissions;
  ExperienceAccount m_Experience;
  BloodSupply m_Blood;
  AvatarHealth m_Health;
  AvatarStimuli m_Stimuli;
  AvatarMoveState m_eMoveState = AvatarMoveState::Normal;
  // Skill slots for the pad's directions: up, right, down, left; 0 for none.
  std::array<int, 4> m_DpadSkillSlots{0, 7, 0, 0};

protected:
  void OnDispose() override;
  bool IsSeenOrHeard() const override { return IsVisible() || m_bZoomed; }  // zooming hides him
  void OnFallenOutOfWorld() override;
  float GetFootstepVelocity(float speed) const override;
  void OnFootstep(VSoundObject* sound, bool isOnTrap, float speed) override;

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
  // Opens doors, uses objects and takes cover; otherwise, holding the control drains and releasing it kills.
  void OnKillPressed();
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
  bool IsFree() const;  // true if nothing but m_bControlEnabled keeps the avatar from acting
  void LetGoOfReleasedControls();
  void EndMoves();

  // AvatarMovement.cpp
  bool CanMove() const;
  void MoveNormally();
  void MoveInCover();
  void HangOnLedge();
  void ApplySneakSpeeds(float slowFactor, float fastFactor, float runFactor);

  // AvatarView.cpp
  static CameraManager& GetCamera();
  void UpdateCameraModeForSpeed(float speed);  // the speed is a fraction of the run speed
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
  hkvVec3 FindPlaceOnWayBack() const;
  void FinishTeleport(bool atTarget);  // with false, the avatar appears where it is now, or near there

  // AvatarDamage.cpp
  void ReleaseFromFreeze();
  void PlayHitReaction(const hkvVec3& source);
  float GetDamageFactor() const;
  void LimitDamage();
  void ShowHit(const hkvVec3& source, float damage);
  void LetGoOfEverything();
  void UpdateRegeneration(float seconds);
  void UpdateStimuli();

  // AvatarCover.cpp
  void EnterCover();
  void LeaveLoadedCover();
  bool IsMovingToCover() const;
  bool FindCoverSwitch(float direction);  // looks for the next position along the wall
  bool TurnCorner();
  void OnClipFinished(const AnimationFinishedData& playback);
  void OnMoveFinished();
  void UpdateCoverAndLedge();
  void ReleaseCoverHands();
  VaelLedge* GetLedge() const;  // returns the ledge that the avatar uses, or null
  void EnterLedge();
  void TryClimbOverRailing();
  AnimPlayRequest MakeClimbRequest() const;
  void LeapBehindBlockedLedge();
  void FinishLedgeMove();
  void SetFreeOfWorld(bool isFree);

  bool m_bAlive = true;
  hkvVec3 m_vStartPosition;
  bool m_bFirstThinkSnap = false;                         // the avatar must still be placed on the ground
  mutable std::unique_ptr<SkillManager> m_pSkillManager;  // null until GetSkillManager is called
  AvatarVoice m_Voice;

  // Controls
  bool m_bControlEnabled = true;  // changed together by SetControlEnabled
  bool m_bMovementEnabled = true;
  bool m_WasFree = false;  // the result of IsFree in the last frame
  bool m_bShadowLeapPressed = false;
  float m_fKillHoldTime = -FLT_MAX;  // in seconds; negative if pressing the control has already had an effect

  // Movement
  hkvVec3 m_vDesiredMove;
  bool m_bSneaking = false;  // chosen by the player or a cutscene, or after a cover
  float m_fTimeSinceSneaking = 0.0f;
  float m_fSpeedMultiplier = 0.0f;
  float m_fSpeedMultiplierTime = 0.0f;  // in seconds
  uint8_t m_iPlacedCountdown = 0;       // in frames
  hkvVec3 m_vLastGravityVelocity;       // the last falling velocity other than zero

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
  VString m_GrabBone2;  // the other leg if the avatar holds a leg, else ""

  // Dash and teleport
  std::optional<GameBlock> m_DashBlock;  // the player can't control the avatar meanwhile
  std::optional<GameBlock> m_TeleportBlock;
  std::optional<GameBlock> m_DeathBlock;
  bool m_bDashing = false;
  DashFlight m_Dash;
  bool m_bTeleporting = false;
  bool m_bTeleportFirstFrame = false;
  hkvVec3 m_vTeleportStart;
  hkvVec3 m_vTeleportTarget;
  std::unique_ptr<TeleportEffect> m_pTeleportEffect;

  // Cover and ledges
  CoverCandidate m_CoverTarget;
  hkvVec3 m_vStimulusVelocity;          // returned by GetCoverNormal
  int m_iCoverSide = 0;                 // 0: the cover is on his right, 1: on his left
  float m_fCoverSideSign = 0.0f;        // +1 or -1; determines the animation states and the camera mode
  int m_iCoverApproachKind = 0;         // 0 for a slide, 1 for a roll, 3 for none
  float m_fCornerTimeLeft = 0.0f;       // remaining seconds to walk around a corner of the cover
  hkvVec3 m_CornerInput;                // desired move at the last corner of the cover, while the player keeps to it
  bool m_bLeaveCoverAfterLoad = false;  // set after loading; the avatar then leaves cover unless its control is held
  VSmartPtr<LedgeOccupancy> m_pLedgeToken;  // held while the avatar uses a ledge
  hkvVec3 m_vClimbPosition;                 // first on the ledge, then beyond the railing

  // Damage
  bool m_bInUvLight = false;     // the avatar is in UV light in this frame
  bool m_bWasInUvLight = false;  // the avatar was in UV light in the last frame
  VSmartPtr<VSoundObject> m_pUvBurnSound;
  VWeakPtr<Cutscene> m_pStunCutscene;
  float m_fWorldTimeFactor = 1.0f;
  bool m_bWorldSlowed = false;
};
