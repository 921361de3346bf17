#pragma once

#include "Game/Animations/Character/ActingCharacter.h"

class VSoundObject;

// Places a character's feet on the ground, plays its footsteps and creates its footprints.
class SteppingCharacter : public ActingCharacter
{
public:
  // Footsteps (Footsteps.cpp)
  void PreloadFootstepSounds() const;
  const VString& GetLastFootstepText() const { return m_LastFootstepText; }
  void SetFootprintsVisible(bool visible);
  void RemoveExpiredFootprints();
  const std::vector<Footprint>& GetFootprints() const { return m_Footprints; }  // the oldest is the first
  VString m_FootstepEventPrefix;  // name of the sound event without the surface; "" for silent steps

protected:
  // Foot placement (FootPlacement.cpp)
  void InitFootIkReference();
  void UpdateFootIk();
  void FitStrideToGround();

  // Footsteps
  void TakeStep(bool isLeft);
  void DeleteFootprints();
  // Returns the parameter of the sound events: they play sneaking steps below 0.3, and ordinary steps above.
  virtual float GetFootstepVelocity(float speed) const;
  virtual void OnFootstep(VSoundObject* /*sound*/, bool /*isOnTrap*/, float /*speed*/) {}

  RayCastPtr m_GroundProbeRay = CreateRayCast();

private:
  // Foot placement
  void LiftTurningFeet();
  void UpdateFootIkBlend(bool enable);
  float GetFootIkBlendRate(bool enable);
  void CycleGroundProbes(bool isStanding);
  void StoreGroundProbe(bool isStanding);
  void RelaxHips();
  void ProbeGroundWhileMoving();
  void SolveFootIk();
  void TakeFeetAlong();
  float GetLowerGroundHeight() const;
  float GetShareOnGround(size_t side) const;
  FootTarget GetDesiredFootTarget(GroundProbeSlot footSlot, GroundProbeSlot toeSlot) const;
  void PlaceFoot(BoneIndices foot, BoneIndices toe, const FootTarget& target, float weight);
  void RecordAnimatedFeet();
  void UpdateStride(const FootStepper::Targets& animated);
  void SolveStride(const FootStepper::Targets& animated, float weight);
  float GetHipDropToReach(BoneIndices foot, const hkvVec3& animated, const hkvVec3& target) const;

  // Footsteps
  VString GetFootstepEvent(const VString& surface) const;
  void PlayFootstep(bool isLeft);
  void AddFootprint(bool isLeft);

  std::vector<Footprint> m_Footprints;
  bool m_bFootprintsVisible = false;
  VString m_LastFootstepText;
};
