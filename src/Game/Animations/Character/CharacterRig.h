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

// A pose that is borrowed from a cache.
struct CachedPose
{
  GrannyLocalPose* pose = nullptr;
  GrannyPoseCache* cache = nullptr;
};
void ReleaseCachedPose(CachedPose& holder);
void SampleIntoCachedPose(CachedPose& holder, GrannyPoseCache& cache, GStateInstance& instance, float lod);

// Converts between the engine's column layout and the animation runtime's row layout. A null source changes nothing.
void TransposeMatrix4(float* destination, const float* source);
// The rigid part of the matrix, turned by the extra rotation when there is one.
void BuildCompositeTransform(const hkvMat4& matrix, GrannyMatrix4& out, const hkvQuat* extraRotation);

// The largest allowed error that still keeps the bones before the given one, dropping it together with all bones of the
// same error. When that would drop every bone, the smallest error that keeps exactly those instead. 0 when none exists.
float FindLodErrorForBoneCount(const GrannySkeleton& skeleton, int bone);

// The animated skeleton of one character: its model, its current pose, and the skinning matrices of its mesh.
//
// The mesh has a skeleton of its own, the "engine" skeleton. The two are matched by bone name.
class CharacterRig
{
public:
  explicit CharacterRig(const VisObject3D_cl& owner);

  // Model. Everything below the bone maps needs one.
  void LoadModel(const GrannyFileInfo* file);             // null, or a file without models, leaves none
  void RetargetSkeleton(const VisSkeleton_cl* skeleton);  // adopts the mesh's rest pose
  bool IsModelReady() const { return m_pModelInstance != nullptr; }
  const GrannyModel* GetFileModel() const { return m_FileModel; }  // shared; the clips fit its rest pose
  const GrannyModel* GetModel() const { return m_pModel; }         // this character's retargeted copy
  const GrannyModelInstance* GetModelInstance() const { return m_pModelInstance.get(); }
  const GrannySkeleton& GetSkeleton() const { return m_pModel->skeleton; }

  // Bone maps; -1 stands for a missing bone
  void ResolveBoneMaps(const VisSkeleton_cl* skeleton);
  void ClearBoneMaps();
  int GetGrannyBone(BoneIndices bone) const { return m_NamedGrannyBones[bone]; }
  int GetEngineBone(BoneIndices bone) const { return m_NamedEngineBones[bone]; }
  int ToGrannyBone(int engineBone) const;
  int FindBone(std::string_view name) const;  // ignores letter case

  // Level of detail, as an allowed error in centimetres
  void BuildHeadTrackMask();
  void InitLod(int screenHeight);  // without this call every bone is always sampled
  float GetLodValue(float cameraDistance, float horizontalFov) const;
  bool IsFaceWithinLod(float lod) const;

  // Local pose
  void Sample(GStateInstance& body, float lod);
  void MergeFace(GStateInstance& head, float lod, std::span<const BoneIndices> keptBones);
  void ReleasePose();
  bool HasPose() const { return m_SampledPose.pose != nullptr; }
  void LowerHips(float offset);  // from their sampled height
  void SetPoseFromWorld(const GrannyWorldPose& world);
  std::vector<float> GetLocalPose() const;            // for saved games; empty without a pose
  void SetLocalPose(std::span<const float> numbers);  // no effect without a pose of that size

  // The pose follows a sudden turn of its owner over a few frames. Angles are in degrees, positive to the left.
  void FollowTurn(float angle) { m_MissingTurn = WrapAngle180(m_MissingTurn + angle); }
  void ContinueTurn(float seconds);
  void FinishTurn() { m_MissingTurn = 0.0f; }
  float GetMissingTurn() const { return m_MissingTurn; }

  // World pose. It follows the local pose and the owner's placement, and is rebuilt when it is next asked for.
  void InvalidateWorldPose() { m_IsWorldPoseValid = false; }
  const GrannyWorldPose& GetWorldPose() const;  // needs a local pose
  const GrannyMatrix4& GetRootTransform() const;
  const GrannyMatrix4* GetBoneMatrix(int bone) const;  // null without a pose or such a bone
  GrannyIKPose GetIkPose();                            // needs a local pose

  // Skinning. The matrices are kept in model space, so that the mesh is always drawn where the owner is now.
  void EnableSkinning(const VisSkeleton_cl& skeleton);  // starts in the rest pose
  void DisableSkinning();
  void BuildSkinningMatrices();
  const std::vector<hkvMat4>& GetSkinningBuffer() const { return m_SkinningBuffer; }  // by engine bone
  void ComputeBoneBounds(const VisSkeleton_cl& skeleton, bool ofAllBones);
  const std::optional<hkvAlignedBBox>& GetBoneBounds() const { return m_BoneBounds; }  // in model space

private:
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
  std::vector<int> m_HeadBones;  // all below "Head", ascending
  std::array<int, 2> m_Elbows;   // left, right

  float m_fLodError = 0.0f;  // at a distance of 1
  float m_fHeadLodThreshold = 0.0f;
  float m_fMaxLodError = 0.0f;

  GrannyPoseCache m_pBodyPoseCache;
  GrannyPoseCache m_pHeadPoseCache;
  CachedPose m_SampledPose;
  float m_AppliedHipOffset = 0.0f;  // already subtracted from the sampled pose
  float m_MissingTurn = 0.0f;       // until the pose looks where its owner does

  mutable GrannyMatrix4 m_RootTransform;
  mutable GrannyWorldPose m_pWorldPose;
  mutable bool m_IsWorldPoseValid = false;

  GrannyWorldPose m_pWorldPose2;  // in model space: the last pose that was handed to the renderer
  std::vector<hkvMat4> m_SkinningBuffer;
  std::optional<hkvAlignedBBox> m_BoneBounds;
};
