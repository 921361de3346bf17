#pragma once

#include "Game/Animations/Character/MovingCharacter.h"

// Lets a character act while it stands or walks: handles its weapon, aims, looks at things, crouches, climbs and takes
// cover, and strikes the idle poses of stories.
class ActingCharacter : public MovingCharacter
{
public:
  // Upper body and weapon (UpperBody.cpp)
  void RequestUpperBodyState(std::string_view name, bool force);
  const char* GetActiveMoveStateName() const;  // of the upper-body action; null while that layer rests
  void DrawWeapon();
  void HolsterWeapon();
  void Reload();
  void Shoot();
  void ReturnToWeaponPulled();
  bool IsShooting() const;
  bool IsWeaponAnimationBusy() const;  // the weapon is up: pulled, shooting or reloading
  bool IsWeaponBusy() const;           // the same, or it is being drawn

  // Aiming and looking (Aiming.cpp)
  void AimAt(const hkvVec3& target, float speed);  // a speed above 2 turns the whole body at once
  void UpdateAimDirection(const hkvVec3& direction);
  void StopAiming(bool immediate);
  void LookAt(const hkvVec3& target);  // lasts half a second unless it is renewed
  LookAtState m_Look;

  // Move types (MoveTypes.cpp)
  void SetMoveType(MOVETYPE type);  // a crouching avatar first waits for a ray to find headroom

  // The guards' cover and the idle poses of stories (Stances.cpp)
  void EnterCover(const hkvVec3& position, const hkvVec3& direction, const hkvVec2& sideReference, CoverSize size);
  void LeaveCover();
  bool StartCoverLeanIn();  // both return true when the character is there or on its way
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
