#pragma once

#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Avatar/AvatarProperties.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Physics/RaycastRequest.h"

#include <array>
#include <cfloat>
#include <map>
#include <set>

class AIStimulusWrapperSet;
class CameraManager;
class Cutscene;
class Enemy;
class LedgeOccupancy;
class SearchXaitPathJob;
class SkillManager;
class TeleportEffect;
class UvLight;
class VSoundObject;
class VaelDoor;
class VaelLedge;
class VisParticleEffect_cl;
class VisPath_cl;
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

// Asks one of the avatar's extra sets of visibility stimuli to act for one frame, as if the avatar stood elsewhere.
struct PendingStimulusRecord
{
  bool pending = false;
  hkvVec3 position;
  bool hasVelocity = false;
  hkvVec3 velocity;  // the normal of the cover's wall: from its other side the avatar is not seen
  bool lowerWhenSneaking = false;
  std::set<VisBaseEntity_cl*>* observers = nullptr;  // gets the guards that would see him; not owned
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

  // Life (Avatar.cpp)
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  bool IsAvatar() const override { return true; }
  int GetRagdollCollisionGroup() const override { return 31; }
  int GetControllerCollisionGroup() const override { return 30; }
  void RestoreControllerGravity() override;
  SkillManager& GetSkillManager() const;  // loads the skills at the first call

  // Frame (AvatarThink.cpp)
  void PreThinkFunction() override;
  void ThinkFunction() override;

  // Controls (AvatarActions.cpp). VaelGame calls one handler for each trigger that fires.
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
  void ReleaseControls();  // call it when play goes on after a menu
  bool CanAct() const;
  bool IsCastingRangedSkill() const;
  bool IsOpeningDoor() const;
  bool IsDrainingTarget(const VisTypedEngineObject_cl* target) const;  // or about to, with the control held
  void PlayOpenDoor(VaelDoor& door);
  static void ConfuseEnemiesInRadius(float radius, const hkvVec3& centre, float seconds, const Enemy* excluded);
  void EnterCutsceneMode(bool full);  // ends skills; full: also dragging and special moves

  // Movement (AvatarMovement.cpp)
  void HandleMoveInput(float right, float forward);  // call every frame; each from -1 to 1
  static hkvVec3 GetCameraRelativeMove(float right, float forward);
  void UpdateCameraModeForSpeed(float speed);  // a share of the run speed
  void AttachCamera();                         // the player's camera and the streaming of zones follow him
  void UpdateSneakSpeeds();                    // call it when the values of the skills have changed
  void PlaceAt(const hkvVec3& position);       // at once, on the ground below; the choice of targets starts anew
  const hkvVec3& GetStartPosition() const { return m_vStartPosition; }

  // Dragging, dash and teleport (AvatarMoves.cpp)
  void StartDragging(GrannyEntity* body);
  void StopDragging();
  void StartDash(const hkvVec3& target);
  void FinishDash(bool arrived);
  void StartTeleport(const hkvVec3& target);
  void FinishTeleport(bool atTarget);                                       // false: where the avatar is now
  TeleportEffect& GetTeleportEffect() const { return *m_pTeleportEffect; }  // for teleports by cutscenes

  // Damage (AvatarDamage.cpp). A source that is not valid stands for damage without a direction.
  void ApplyDamage(const hkvVec3& source, float damage, bool noFeedback, bool playHitReaction);
  void StartDamageOverTime(float damage, float seconds);                          // the damage is that of each second
  void ApplyUvLightDamage(const hkvVec3& lightPosition, const UvLight& uvLight);  // in every frame in its light
  void Stun(float stunTime, float stunImmunity);                                  // seconds
  void KnockDown(const hkvVec3& source);
  bool IsStunned() const;  // or has just been, and can't be again
  void Die(const hkvVec3& source);
  float GetMaxHitPoints() const;
  bool IsBurningInUvLight() const { return m_bInUvLight || m_bWasInUvLight; }
  void AddBloodPoints(int amount, bool playSound);
  void RemoveBloodPoints(int amount);
  void ApplyWorldSpeedup();  // call it when a skill that slows the world starts or stops, or the game mode changes
  bool IsShadowKillSelected() const;
  const hkvVec3& GetCoverNormal() const { return m_vStimulusVelocity; }  // of the wall that hides him, else zero
  bool GetStimulusRadius(AIStimulusType type, float& radius) const;      // false leaves the radius alone

  // Cover, ledges and zoom (AvatarCover.cpp)
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  bool StartCoverMove(const CoverCandidate& target, bool dash);
  void LeaveCover(bool stopSteerer);
  bool FindCoverSwitch(float direction);  // the next place along the wall
  void StartRailingJump(VaelLedge* ledge, const hkvVec3& target);
  void EnterLedge();
  void LeaveLedge();
  void TryClimbOverRailing();
  void FinishLedgeMove();
  void SetZoom(bool on);
  void EndZoom();  // whenever something else than the player moves him or the camera
  const CoverCandidate& GetCoverTarget() const { return m_CoverTarget; }  // of the running or last move
  VaelLedge* GetLedge() const;                                            // that he uses, or null
  bool IsUsingLedge() const { return GetLedge() != nullptr; }

  // Experience (AvatarExperience.cpp)
  void AddExperience(const char* noticeTextId, int xp, int extraSkillPoints, bool isBonus);

  static void RegisterConsoleCommands();  // AvatarConsole.cpp

  // State that the rest of the game reads and sets
  bool m_bAlive = true;
  bool m_bControlEnabled = true;   // false: most controls do nothing
  bool m_bMovementEnabled = true;  // false: the avatar only walks
  AvatarMoveState m_eMoveState = AvatarMoveState::Normal;
  bool m_bSneaking = false;
  bool m_bTeleporting = false;
  bool m_bDashing = false;
  bool m_bDragging = false;
  bool m_bZoomed = false;
  bool m_bShadowLeapPressed = false;                // a leap is prepared
  uint8_t m_iPlacedCountdown = 0;                   // frames for which the avatar counts as just placed
  hkvVec3 m_vDesiredMove;                           // of the last movement input, in the world
  float m_fTimeSinceSneaking = 0.0f;                // seconds; 0 while sneaking
  float m_fSpeedMultiplier = 0.0f;                  // of the movement input, while its time runs
  float m_fSpeedMultiplierTime = 0.0f;              // seconds
  std::array<int, 4> m_DpadSkillSlots{0, 7, 0, 0};  // up, right, down, left; 0 for none
  float m_fDamageTaken = 0.0f;                      // hit points
  float m_fDotTimeLeft = 0.0f;                      // of damage over time, in seconds
  float m_fDotDuration = 0.0f;
  float m_fRegenerationTimeLeft = 0.0f;  // of the skill, in seconds
  float m_fRegenerationRate = 0.0f;      // hit points per second
  hkvVec3 m_CameraLookAtHit;             // the point in the middle of the picture
  PendingStimulusRecord m_PendingStimulus1;
  PendingStimulusRecord m_PendingStimulus2;

  // Properties
  AvatarProperties m_Properties;
  SkillPermissions m_Permissions;
  ExperienceAccount m_Experience;
  BloodSupply m_Blood;

protected:
  void OnDispose() override;

private:
  // Avatar.cpp
  void EnterGame();
  void LeaveGame();
  void OnHit(const HitRecord& hit);
  void OnContact();
  VSmartPtr<VSoundObject> Say(const VString& textId) const;  // one of its variants
  void ExchangeState();
  void OnStateLoaded();

  // AvatarThink.cpp
  static void ReleaseLoadingScreen();
  void StandUpAtStart();
  void UpdateMoves();
  void UpdateLife(float seconds);
  void UpdateCameraRay();
  void UpdateDamageOverTime(float seconds);
  void UpdateUvLight();
  void Burn();
  void StopBurning();
  void UpdateTimers(float seconds);
  void UpdateVampiricRegeneration(float seconds);
  void DrawDebugInfo() const;

  // AvatarActions.cpp
  void EndMoves();
  bool IsFree() const;  // nothing keeps him from acting, apart from m_bControlEnabled

  // AvatarMovement.cpp
  bool CanMove() const;
  void MoveNormally();
  bool IsNearingDraggedBody() const;
  void MoveInCover();
  void HangOnLedge();
  void ApplySneakSpeeds(float slowFactor, float fastFactor, float runFactor);
  static CameraManager& GetCamera();

  // AvatarMoves.cpp
  void ChooseGrabBone(const GrannyEntity& body);
  void UpdateDragging();
  void HideBeforeDragCamera();
  void PullBody(GrannyEntity& body);
  void LetGoOfGround();
  void ReturnToGround();
  void UpdateDash();
  void TeleportInsteadOfDash();
  void FlyAlongDashPath();
  void UpdateTeleport();
  void FlyToTeleportTarget();

  // AvatarDamage.cpp
  void ReleaseFromFreeze();
  void PlayHitReaction(const hkvVec3& source);
  bool StartStunCutscene(const char* key, const std::map<VString, VString>& parameters);
  float GetDamageFactor() const;
  void LimitDamage();
  void ShowHit(const hkvVec3& source, float damage);
  void SayPainQuip();
  void LetGoOfEverything();
  void UpdateRegeneration(float seconds);
  void CreateStimuli();
  void UpdateStimuli();
  void UpdateExtraStimuli(AIStimulusWrapperSet& stimuli, PendingStimulusRecord& record) const;

  // AvatarCover.cpp
  void EnterCover();
  void LeaveLoadedCover();
  bool IsMovingToCover() const;
  bool TurnCorner();
  void OnClipFinished(const AnimationFinishedData& playback);
  void OnMoveFinished();
  void UpdateCoverAndLedge();
  void SetFreeOfWorld(bool isFree);
  AnimPlayRequest MakeClimbRequest() const;
  void LeapBehindBlockedLedge();
  void UpdateZoomFocus();
  void UpdateSkillVision();
  void ReleaseCoverHands();

  mutable std::unique_ptr<SkillManager> m_pSkillManager;  // null until somebody asks for it
  std::unique_ptr<TeleportEffect> m_pTeleportEffect;
  hkvVec3 m_vStartPosition;
  bool m_bFirstThinkSnap = false;       // still to be placed on the ground
  bool m_bLeaveCoverAfterLoad = false;  // unless its control is held
  hkvVec3 m_vLastGravityVelocity;       // the last one that was not zero
  RayCastPtr m_pCameraRay = CreateRayCast();
  std::unique_ptr<AIStimulusWrapperSet> m_VisibleStimuli;
  std::unique_ptr<AIStimulusWrapperSet> m_ExtraStimuli1;  // these two only find out who would see him
  std::unique_ptr<AIStimulusWrapperSet> m_ExtraStimuli2;

  // Controls
  float m_fKillHoldTime = -FLT_MAX;  // seconds; negative: the press has done something already

  // Moves
  hkvVec3 m_vTeleportTarget;
  bool m_bTeleportFirstFrame = false;
  hkvVec3 m_vDashTarget;
  XaitJobPtr<SearchXaitPathJob> m_pDashPathJob;
  float m_fDashProgress = 0.0f;  // share of the path
  int m_iDashWaitFrames = 0;     // for the path
  VSmartPtr<VisPath_cl> m_pDashPath;
  VSmartPtr<VisParticleEffect_cl> m_pDashEffect;
  VWeakPtr<GrannyEntity> m_pDraggedBody;
  float m_fDragSpeedFactor = 1.0f;
  VSmartPtr<VSoundObject> m_pDragSound;
  VString m_GrabBone;
  VString m_GrabBone2;  // the other leg, if the avatar holds one

  // Damage
  float m_fTimeSinceHit = 0.0f;  // seconds
  float m_fDotDamage = 0.0f;     // of each second of damage over time
  bool m_bInUvLight = false;     // in this frame
  bool m_bWasInUvLight = false;  // in the last frame
  VSmartPtr<VSoundObject> m_pUvBurnSound;
  VSmartPtr<VSoundObject> m_pQuipSound;
  float m_fQuipCooldown = 0.0f;  // seconds
  VWeakPtr<Cutscene> m_pStunCutscene;
  float m_fWorldTimeFactor = 1.0f;
  bool m_bWorldSlowed = false;
  hkvVec3 m_vStimulusVelocity;  // see PendingStimulusRecord

  // Cover, ledges and zoom
  CoverCandidate m_CoverTarget;             // of the running or last cover move
  VSmartPtr<LedgeOccupancy> m_pLedgeToken;  // held while the avatar uses a ledge
  int m_iCoverSide = 0;                     // 1: the cover is on the avatar's left
  float m_fCoverSideSign = 0.0f;            // +1 or -1; chooses the states and the camera mode
  int m_iCoverApproachKind = 0;             // 0 slide, 1 roll, 3 none
  bool m_bCoverMoveStarted = false;
  float m_fCornerTimeLeft = 0.0f;  // seconds for the way around a corner of the cover
  hkvVec3 m_vClimbPosition;        // on the ledge, then beyond the railing
  RayCastPtr m_pZoomRay = CreateRayCast();
};
