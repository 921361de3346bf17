#pragma once

#include "Game/Animations/Character/BoneIndices.h"
#include "Game/Animations/Character/FootPlacement.h"
#include "Game/Animations/Character/StatefulCharacter.h"

#include <memory>

class CharacterRagdoll;
class CharacterRig;
class VisSkeleton_cl;

// Gives a character its skeleton and the pose of each frame, which its state machines or its ragdoll determine: answers
// where a bone is, bends bones towards targets, and hands the pose to the renderer.
//
// Bone numbers are those of the animated skeleton; -1 stands for a missing bone.
class PosedCharacter : public StatefulCharacter
{
public:
  PosedCharacter();
  ~PosedCharacter() override;

  // Bones (Skeleton.cpp)
  int GetGrannyBone(BoneIndices bone) const;
  int GetEngineBone(BoneIndices bone) const;        // returns the bone number in the mesh's skeleton
  int FindGrannyBone(std::string_view name) const;  // not case-sensitive
  bool HasBone(std::string_view name) const;
  // Returns false and stores nothing if the bone is missing.
  bool GetBoneWorldPosition(int bone, hkvVec3& position, hkvMat3& rotation) const;
  bool GetBoneWorldPose(int bone, hkvVec3& position, hkvQuat& rotation) const;
  hkvVec3 GetBonePosition(BoneIndices bone) const;  // returns the entity's position if the bone is missing

  // Mesh and skinning (Skeleton.cpp)
  void SetMesh(VDynamicMesh* mesh) override;  // null is ignored
  void ApplyPoseToSkeleton();
  // Stores the transform from the bind pose to world space for a bone of the mesh's skeleton. Returns false if there is
  // no such bone.
  bool GetPoseBoneMatrix(int engineBone, hkvMat4& matrix) const;
  bool GetSkinningMatrices(std::vector<hkvMat4>& matrices) const override;
  bool HasBonesInWorld() const override;

  // Sources of the pose (PosedCharacter.cpp)
  bool WasVisible() const { return m_bWasVisible; }  // characters out of sight move, but keep their last pose
  bool IsRagdollEnabled() const;
  bool IsRagdollAsleep() const;

  // Inverse kinematics (BoneIk.cpp). Bones are given by name. Weights range from 0, which leaves the animated pose, to
  // 1.
  const ArmReach& GetArmReach() const { return m_ArmReach; }
  void RequestArmIk(const hkvVec3& target, const hkvVec3& normal, float duration, ArmSide side, ArmIkMode mode);
  void SolveIKForBone(const hkvVec3& target, const char* bone, int linkCount, float weight);

  // Feet (PosedCharacter.cpp). SteppingCharacter places them.
  void SetFootIkEnabled(bool enabled) { m_Feet.m_FootIkAllowed = m_Feet.m_FootIkConfigured = enabled; }
  void ResetAfterTeleport();
  FootPlacement m_Feet;

protected:
  // The pose
  float GetLodValue() const;
  void SampleAnimations(float seconds);  // advances the state machines
  static bool IsCameraCut();             // true if the last picture doesn't tell which characters are visible
  bool NeedsPose() const;                // true if the character was seen or the camera has jumped
  bool IsShownOrAvatar() const { return IsVisible() || IsAvatar(); }
  void ResetFootStepTargets() { m_Feet.stepper.Reset(); }

  // Mesh and skinning
  const VisSkeleton_cl* GetEngineSkeleton() const;
  void ResolveBoneMaps();
  VDynamicMesh* GetRenderMesh() const;
  void SelectDetailMesh() { ChangeMesh(GetRenderMesh()); }
  void EnableSkinningTexture();
  void ReleaseSkinningTexture();
  void UpdateSkinning();

  // Inverse kinematics
  void UpdateArmIk();
  void OrientBoneTowards(const char* bone, float weight, const hkvVec3& localAxis, const hkvVec3& point);
  void AimBoneAt(const char* bone, const hkvVec3& target, int linkCount, int inactiveLinkCount, float weight,
                 const hkvVec3& aimAxis, const hkvVec3& levelAxis, const hkvVec3& offset);
  void SolveLegIk(const char* footBone, const hkvVec3& target, float weight);
  void SolveToeIk(const char* toeBone, const hkvVec3& target, float weight);

  const std::unique_ptr<CharacterRig> m_Rig;
  const std::unique_ptr<CharacterRagdoll> m_Ragdoll;
  VSmartPtr<VDynamicMesh> m_DetailMesh;  // mesh that the character changes to in its next frame
  bool m_bWasVisible = false;
  bool m_IsVisibilityRestored = false;  // set by loading a saved game, cleared by the next think pass
  ArmReach m_ArmReach;

private:
  void OnTransformChanged() override;
  void MergeFace(float seconds, float lod);
  void ChangeMesh(VDynamicMesh* mesh);
  void UpdateVisibilityBounds();
  int FindBoneToSolve(const char* name, float weight) const;
  void SolveArmIk(const char* hand, const char* foreArm, const char* upperArm, const hkvVec3& target, float weight,
                  const hkvVec3* pole);
};
