#pragma once

#include "Engine/Animation/InverseKinematics.h"
#include "Engine/Base/Math/Bounds.h"
#include "Game/Animations/Character/BoneIndices.h"
#include "Game/Animations/Character/Directions.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

class GStateInstance;
class VisObject3D_cl;
class VisSkeleton_cl;
struct GrannyFileInfo;

// A pose that is borrowed from a pose cache.
struct CachedPose
{
  GrannyLocalPose* pose = nullptr;
  GrannyPoseCache* cache = nullptr;
};
void ReleaseCachedPose(CachedPose& holder);
void SampleIntoCachedPose(CachedPose& holder, GrannyPoseCache& cache, GStateInstance& instance, float lod);

// Converts between the engine's column layout and the animation runtime's row layout. Does nothing if the source is
// null.
void TransposeMatrix4(float* destination, const float* source);
// Writes the matrix without its scaling, combined with the extra rotation if there is one.
void BuildCompositeTransform(const hkvMat4& matrix, GrannyMatrix4& out, const hkvQuat* extraRotation);

// Returns the largest allowed error at which a skeleton still has all bones before the given one, but not that bone
// itself. Bones of the same error disappear together. If that would leave no bones, returns the smallest error that
// keeps exactly the bones before the given one, or 0 if there is none.
float FindLodErrorForBoneCount(const GrannySkeleton& skeleton, int bone);

// The animated skeleton of one character: its model, its current pose, and the skinning matrices of its mesh.
//
// The mesh has a skeleton of its own, the "engine" skeleton. The bones of both are matched by name.
class CharacterRig
{
public:
  explicit CharacterRig(const VisObject3D_cl& owner);

  // Model. All functions below the bone maps need one.
  void LoadModel(const GrannyFileInfo* file);             // null or a file without models removes the model
  void RetargetSkeleton(const VisSkeleton_cl* skeleton);  // adopts the mesh's rest pose
  bool IsModelReady() const { return m_pModelInstance != nullptr; }
  // Shared by all characters with this file; clips fit its rest pose.
  const GrannyModel* GetFileModel() const { return m_FileModel; }
  const GrannyModel* GetModel() const { return m_pModel; }  // this character's copy, with the rest pose of its mesh
  const GrannyModelInstance* GetModelInstance() const { return m_pModelInstance.get(); }
  const GrannySkeleton& GetSkeleton() const;

  // Bone maps; -1 stands for a missing bone
  void ResolveBoneMaps(const VisSkeleton_cl* skeleton);
  void ClearBoneMaps();
  int GetGrannyBone(BoneIndices bone) const { return m_NamedGrannyBones[bone]; }
  int GetEngineBone(BoneIndices bone) const { return m_NamedEngineBones[bone]; }
  int ToGrannyBone(int engineBone) const;
  int FindBone(std::string_view name) const;  // ignores letter case

  // Level of detail, given as an allowed error in centimetres
  void BuildHeadTrackMask();
  void InitLod(int screenHeight);  // until this is called, all bones are sampled
  float GetLodValue(float cameraDistance, float horizontalFov) const;
  bool IsFaceWithinLod(float lod) const;

  // Local pose
  void Sample(GStateInstance& body, float lod);
  void MergeFace(GStateInstance& head, float lod, std::span<const BoneIndices> keptBones);  // requires a pose
  void ReleasePose();
  bool HasPose() const { return m_SampledPose.pose != nullptr; }
  void LowerHips(float offset);                         // lowers the hips by this offset from their sampled height
  void SetPoseFromWorld(const GrannyWorldPose& world);  // requires a pose
  std::vector<float> GetLocalPose() const;              // used for saved games; empty without a pose
  void SetLocalPose(std::span<const float> numbers);    // no effect if the current pose has another size

  // Smooths a sudden turn of the owner: the pose follows it over a few frames. Angles are in degrees, positive to the
  // left.
  void FollowTurn(float angle) { m_MissingTurn = WrapAngle180(m_MissingTurn + angle); }
  void ContinueTurn(float seconds);
  void FinishTurn() { m_MissingTurn = 0.0f; }
  float GetMissingTurn() const { return m_MissingTurn; }

  // World pose. It is calculated from the local pose and the owner's placement when it is first needed.
  void InvalidateWorldPose() { m_IsWorldPoseValid = false; }
  const GrannyWorldPose& GetWorldPose() const;         // requires a pose
  const GrannyMatrix4& GetRootTransform() const;       // requires a pose
  const GrannyMatrix4* GetBoneMatrix(int bone) const;  // null if there is no pose or no such bone
  GrannyIKPose GetIkPose();                            // requires a pose

  // Skinning. The matrices are kept in model space, so that the mesh is always drawn where the owner is now.
  void EnableSkinning(const VisSkeleton_cl& skeleton);  // the mesh starts in its rest pose
  void DisableSkinning();
  void BuildSkinningMatrices();                                                       // requires a pose
  const std::vector<hkvMat4>& GetSkinningBuffer() const { return m_SkinningBuffer; }  // one matrix for each engine bone
  void ComputeBoneBounds(const VisSkeleton_cl& skeleton, bool ofAllBones);
  const std::optional<hkvAlignedBBox>& GetBoneBounds() const { return m_BoneBounds; }  // in model space

private:
  GrannyLocalPose& GetPose() const;
  void BendElbows();
  hkvQuat GetPlacementInOwner() const;
  void BuildWorldPose() const;

  const VisObject3D_cl& m_Owner;
  VSmartPtr<const GrannyModel> m_FileModel;
  VSmartPtr<GrannyModel> m_pModel;
  std::unique_ptr<GrannyModelInstance> m_pModelInstance;

  std::vector<int> m_GrannyToEngineBone;
  std::vector<int> m_EngineToGrannyBone;
  std::array<int, BONE_COUNT> m_NamedGrannyBones;
  std::array<int, BONE_COUNT> m_NamedEngineBones;
  std::vector<int> m_HeadBones;  // all bones below "Head", in ascending order
  std::array<int, 2> m_Elbows;   // left and right elbow

  float m_fLodError = 0.0f;  // allowed error at a camera distance of 1
  float m_fHeadLodThreshold = 0.0f;
  float m_fMaxLodError = 0.0f;

  GrannyPoseCache m_pBodyPoseCache;
  GrannyPoseCache m_pHeadPoseCache;
  CachedPose m_SampledPose;
  float m_AppliedHipOffset = 0.0f;  // offset that has been applied to the sampled pose
  float m_MissingTurn = 0.0f;       // degrees by which the pose must still turn to face the owner's direction

  mutable GrannyMatrix4 m_RootTransform;
  mutable GrannyWorldPose m_pWorldPose;
  mutable bool m_IsWorldPoseValid = false;

  GrannyWorldPose m_pWorldPose2;  // the last pose that was passed to the renderer, in model space
  std::vector<hkvMat4> m_SkinningBuffer;
  std::optional<hkvAlignedBBox> m_BoneBounds;
};
