#pragma once

#include "Game/Animations/Character/MovingCharacter.h"

// Lets a character act while it stands or walks: handles its weapon, aims, looks at things, crouches, climbs and takes
// cover, and strikes the idle poses of stories.
class ActingCharacter : public MovingCharacter
{
public:
  // Upper body and weapon (UpperBody.cpp)
  void RequestUpperBodyState(std::string_view name, bool force);
  // Returns the state of the upper-body layer, or null while the layer is off.
  const char* GetActiveMoveStateName() const;
  void DrawWeapon();
  void HolsterWeapon();
  void Reload();
  void Shoot();
  void ReturnToWeaponPulled();
  bool IsShooting() const;
  bool IsWeaponAnimationBusy() const;  // true while the weapon is drawn, shooting or reloading
  bool IsWeaponBusy() const;           // the same, and also true while the weapon is being drawn

  // Aiming and looking (Aiming.cpp)
  void AimAt(const hkvVec3& target, float speed);  // with a speed above 2, the whole body turns at once
  void UpdateAimDirection(const hkvVec3& direction);
  void StopAiming(bool immediate);
  void LookAt(const hkvVec3& target);  // lasts half a second; call it again to continue
  LookAtState m_Look;

  // Move types (MoveTypes.cpp)
  void SetMoveType(MOVETYPE type);  // a sneaking avatar stands up only after a ray has found enough headroom

  // The guards' cover and the idle poses of stories (Stances.cpp)
  void EnterCover(const hkvVec3& position, const hkvVec3& direction, const hkvVec2& sideReference, CoverSize size);
  virtual void LeaveCover(bool stopSteerer);  // the avatar has covers of his own
  // StartCoverLeanIn and StartCoverLeanOut return true if the character has this pose or is changing to it.
  bool StartCoverLeanIn();
  bool StartCoverLeanOut();
  bool IsCoverLeanInActive() const;
  bool IsCoverLeanOutActive() const;
  void RequestCoverThrow();
  bool IsThrowingGrenade() const;
  void IdleDefault();
  void IdleStand();
  void IdleLean();
  void IdleLeanFoldArms();
  void IdleToDefault();
  void IdleToIdle01();
  void IdleToIdle02();
  void IdleToWindow();

protected:
  // Upper body
  void InitStateMachineParameters();
  void UpdateLayerBlends();
  void SetArmMaskWeights(float left, float right);

  // Aiming and looking
  void UpdateAiming();
  void UpdateHeadLookAt();
  void UpdateLookTimers();

  // Move types
  void UpdateMoveTypeState();
  void CrouchAgain();  // takes a sneaking character out of the upright idle state, in which other states end
  void UpdateControllerForMoveType();
  void SettleCapsule();
  void ApplyPendingCapsule();

private:
  // Aiming
  hkvQuat GetAimAxes(BoneIndices bone) const;
  float GetBlendOutStep();
  void StartAiming(const hkvVec3& direction);
  bool IsAimedAlong(const hkvVec3& direction) const;
  void UpdateAimBlend();
  void FollowAimTarget();
  void AimSpine(const hkvVec3& origin);
  void BendSpineTowards(const hkvVec3& point);
  void UpdateBodyYawTarget();
  void StopLookAt();
  virtual hkvVec3 GetMuzzleOffset() const { return {}; }  // from the hand that aims, in the bone's space

  // Move types
  void StartHeadroomTest(MOVETYPE type);
  void FinishHeadroomTest();
  void HoldOnWall();
  void LetGoOfWall();
  void RequestMoveTypeStates();
  void SetCapsule(const CapsuleRecord& capsule);

  // Idle poses
  void RequestDialogTransition(const char* name);
  void RequestStoryIdle(const char* transition);
};
