#pragma once

#include "Engine/Animation/HumanoidRig.h"

#include <array>

// The relaxed pose in which figures are modelled: arms half lowered, legs apart, the mouth open. Shoulders, armpits and
// lips then look right in the poses that the game shows, and not only with the arms stretched sideways.
class ModellingPose
{
public:
  explicit ModellingPose(float jawDegrees);

  // Returns the matrix that moves a point of the rest pose along with the bone.
  const hkvMat4& GetMatrix(int bone) const { return m_Matrices[static_cast<size_t>(bone)]; }

  // These functions convert a point from the modelling pose to the rest space of a left limb.
  hkvVec3 ToArm(const hkvVec3& p) const { return m_Arm.Undo(p); }
  hkvVec3 ToLeg(const hkvVec3& p) const { return m_Leg.Undo(p); }
  hkvVec3 ToFoot(const hkvVec3& p) const { return m_Foot.Undo(p); }

private:
  // Limbs only turn about the x axis, which makes the inverse cheap.
  struct Swing
  {
    float cosine = 1, sine = 0;
    hkvVec3 offset;
    hkvVec3 Undo(const hkvVec3& point) const
    {
      const hkvVec3 p = point - offset;
      return {p.x, p.y * cosine + p.z * sine, p.z * cosine - p.y * sine};
    }
  };
  Swing GetSwing(int bone) const;

  std::array<hkvMat4, HumanoidRig::kSkinBoneCount> m_Matrices;
  Swing m_Arm, m_Leg, m_Foot;
};
