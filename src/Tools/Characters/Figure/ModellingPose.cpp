/*
 * Turns shoulders, arms, legs, feet and the jaw by fixed or given angles, chains the turns from
 * parent to child, and keeps the arm, leg and foot matrices as swings that are cheap to undo.
 */
#include "Tools/Characters/Figure/ModellingPose.h"

ModellingPose::ModellingPose(float jawDegrees)
{
  using namespace HumanoidRig;
  std::array<hkvQuat, kSkinBoneCount> turns;
  for (const auto& [left, degrees] :
       {std::pair{kLeftShoulder, -4.0f}, {kLeftArm, -44.0f}, {kLeftUpLeg, 4.0f}, {kLeftFoot, -4.0f}})
  {
    turns[left] = hkvQuat::FromAxisAndAngle({1, 0, 0}, degrees);
    // Relies on each right bone directly following its left one.
    turns[left + 1] = hkvQuat::FromAxisAndAngle({1, 0, 0}, -degrees);
  }
  turns[kJaw] = hkvQuat::FromAxisAndAngle({0, 1, 0}, jawDegrees);

  // The parent's matrix is read here, so each parent must come before its children in the list of
  // joints.
  for (size_t bone = 1; bone < kSkinBoneCount; ++bone)
  {
    const Joint& joint = GetSkinJoints()[bone];
    m_Matrices[bone] =
        GetMatrix(joint.parent) * hkvMat4(hkvMat3(turns[bone]), joint.position - turns[bone] * joint.position);
  }
  m_Arm = GetSwing(kLeftArm);
  m_Leg = GetSwing(kLeftUpLeg);
  m_Foot = GetSwing(kLeftFoot);
}

ModellingPose::Swing ModellingPose::GetSwing(int bone) const
{
  const hkvMat4& matrix = GetMatrix(bone);
  return {matrix.At(1, 1), matrix.At(2, 1), matrix.GetTranslation()};
}
