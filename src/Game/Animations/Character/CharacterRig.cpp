/*
 * Keeps a character's skeleton in step with its animation, from sampling to the matrices for the
 * mesh. A model is loaded first and its bones are matched with the mesh by name; head bones and
 * level of detail build on those maps. Each frame, a local pose is sampled into a borrowed cache
 * entry and may then be edited, for example by merging a face or lowering the hips. The world pose
 * is derived from it on demand and kept until it is invalidated. Skinning uses a second, separate
 * pose in model space.
 */
#include "Game/Animations/Character/CharacterRig.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Assert.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Engine/Scene/Object3D.h"

#include <algorithm>
#include <numbers>

// Poses and matrices

void ReleaseCachedPose(CachedPose& holder)
{
  if (holder.cache)
    GrannyReleaseCachePose(*holder.cache, holder.pose);
  // Clearing the holder makes a second release harmless.
  holder = {};
}

void SampleIntoCachedPose(CachedPose& holder, GrannyPoseCache& cache, GStateInstance& instance, float lod)
{
  // The old pose must go back to its cache before the holder is overwritten, or nothing would
  // refer to it any more.
  ReleaseCachedPose(holder);
  holder = {GStateSampleAnimationLOD(instance, cache, lod), &cache};
}

void TransposeMatrix4(float* destination, const float* source)
{
  if (!source)
    return;
  // Element 12 of the source becomes element 3 of the destination. The two arrays must not
  // overlap, because entries would be overwritten before they are read.
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column)
      destination[row * 4 + column] = source[column * 4 + row];
}

void BuildCompositeTransform(const hkvMat4& matrix, GrannyMatrix4& out, const hkvQuat* extraRotation)
{
  const hkvQuat rotation = matrix.GetRotation().GetQuat();
  out =
      GrannyBuildCompositeTransform4x4({matrix.GetTranslation(), extraRotation ? rotation * *extraRotation : rotation});
}

static int LookUpBone(const std::vector<int>& map, int bone)
{
  // An empty map yields -1 for every bone, so callers need no check of their own.
  return bone >= 0 && bone < std::ssize(map) ? map[static_cast<size_t>(bone)] : -1;
}

// Model

CharacterRig::CharacterRig(const VisObject3D_cl& owner) : m_Owner(owner)
{
  // The arrays of named bones and elbows have no initial values; this fills them with -1.
  ResolveBoneMaps(nullptr);
}

void CharacterRig::LoadModel(const GrannyFileInfo* file)
{
  // The pose and the instance depend on the old model, so they are released before it. The bone
  // maps are not touched here: call ResolveBoneMaps after loading.
  ReleasePose();
  m_pModelInstance.reset();
  m_FileModel = nullptr;
  m_pModel = nullptr;
  if (!file || file->models.empty())
    return;
  const auto named =
      std::ranges::find_if(file->models, [](const auto& model) { return model->name == kGrannyRootName; });
  m_FileModel = (named != file->models.end() ? *named : file->models.front()).Get();
  // RetargetSkeleton and InitLod change the skeleton, which must not affect other characters that
  // use the same file.
  m_pModel = new GrannyModel(*m_FileModel);
  m_pModelInstance.reset(GrannyInstantiateModel(*m_pModel));
}

void CharacterRig::RetargetSkeleton(const VisSkeleton_cl* skeleton)
{
  if (!m_pModel || !skeleton)
    return;
  for (GrannyBone& bone : m_pModel->skeleton.bones)
  {
    const int engineBone = skeleton->GetBoneIndexByName(bone.name);
    // A bone that the mesh does not have keeps the rest transform from the file.
    if (engineBone < 0)
      continue;
    bone.localTransform = {skeleton->GetLocalPosition(engineBone), skeleton->GetLocalOrientation(engineBone)};
    TransposeMatrix4(bone.inverseWorld.m, skeleton->GetInverseRestMatrix(engineBone).m);
  }
}

const GrannySkeleton& CharacterRig::GetSkeleton() const
{
  V_ASSERT(m_pModel);
  return m_pModel->skeleton;
}

// Bone maps

void CharacterRig::ResolveBoneMaps(const VisSkeleton_cl* skeleton)
{
  ClearBoneMaps();
  if (m_pModel && skeleton)
  {
    m_EngineToGrannyBone.assign(static_cast<size_t>(skeleton->GetBoneCount()), -1);
    for (int bone = 0; bone < GetSkeleton().GetBoneCount(); ++bone)
    {
      const int engineBone = skeleton->GetBoneIndexByName(GetSkeleton().GetBone(bone).name);
      // Missing bones are added as -1 too, so that the position in the list stays equal to the
      // bone number.
      m_GrannyToEngineBone.push_back(engineBone);
      if (engineBone >= 0)
        m_EngineToGrannyBone[static_cast<size_t>(engineBone)] = bone;
    }
  }
  for (size_t i = 0; i < BONE_COUNT; ++i)
  {
    const char* name = GetBoneName(static_cast<BoneIndices>(i));
    m_NamedEngineBones[i] = skeleton ? skeleton->GetBoneIndexByName(name) : -1;
    m_NamedGrannyBones[i] = -1;
    if (m_pModel)
      GrannyFindBoneByName(GetSkeleton(), name, m_NamedGrannyBones[i]);
  }
  // The elbows are not part of BoneIndices and are therefore looked up separately.
  m_Elbows = {FindBone("LeftElbow"), FindBone("RightElbow")};
}

void CharacterRig::ClearBoneMaps()
{
  // Only the two maps are emptied; the named bones stay. BuildSkinningMatrices then has no bones
  // to copy.
  m_GrannyToEngineBone.clear();
  m_EngineToGrannyBone.clear();
}

int CharacterRig::ToGrannyBone(int engineBone) const
{
  return LookUpBone(m_EngineToGrannyBone, engineBone);
}

int CharacterRig::FindBone(std::string_view name) const
{
  int bone = -1;
  if (m_pModel)
    GrannyFindBoneByNameLowercase(GetSkeleton(), name, bone);
  return bone;
}

// Level of detail

void CharacterRig::BuildHeadTrackMask()
{
  m_HeadBones.clear();
  const int head = GetGrannyBone(BONE_HEAD);
  if (head < 0)
    return;
  for (int bone = head + 1; bone < GetSkeleton().GetBoneCount(); ++bone)  // parents come before their children
  {
    const int parent = GetSkeleton().GetBone(bone).parent;
    // One pass finds all descendants, and the list stays sorted for the binary search. With the
    // head at 10, bone 11 with parent 10 is added, then bone 12 with parent 11, but not bone 13
    // with parent 5.
    if (parent == head || std::ranges::binary_search(m_HeadBones, parent))
      m_HeadBones.push_back(bone);
  }
}

float FindLodErrorForBoneCount(const GrannySkeleton& skeleton, int bone)
{
  constexpr float kLargestError = 300.0f;
  if (skeleton.bones.empty())
    return 0.0f;
  const float error = skeleton.GetBone(std::clamp(bone, 0, skeleton.GetBoneCount() - 1)).lodError;
  // Requires errors in descending order; the two searches enclose all bones with the same error.
  // For errors 50, 20, 20, 5 and bone 2, the range is bones 1 and 2, and the result is 50, the
  // error of the bone before them.
  const auto first = std::ranges::lower_bound(skeleton.bones, error, std::greater(), &GrannyBone::lodError);
  const auto last = std::ranges::upper_bound(skeleton.bones, error, std::greater(), &GrannyBone::lodError);
  if (first != skeleton.bones.begin())
    return error < kLargestError ? std::min(std::prev(first)->lodError, kLargestError) : 0.0f;
  if (last == skeleton.bones.end() || last->lodError >= kLargestError)
    return 0.0f;
  // Reached only if the range starts at the first bone. For errors 50, 20, 20, 5 and bone 0, the
  // result lies just above 20, which keeps bone 0 alone.
  return std::nextafter(last->lodError, kLargestError);
}

void CharacterRig::InitLod(int screenHeight)
{
  constexpr int kFewestBonesToReduce = 15;
  constexpr int kAlwaysKeptBone = 13;
  constexpr float kErrorPixels = 6.0f;
  constexpr float kFieldOfView = std::numbers::pi_v<float> / 2.0f;
  // BuildHeadTrackMask and ResolveBoneMaps must have run before, since the head bones and forearms
  // are used below. Small skeletons return here and, on a first call, keep an allowed error of 0.
  if (!m_pModel || GetSkeleton().GetBoneCount() < kFewestBonesToReduce)
    return;
  m_pModel->skeleton.lodType = GrannySkeletonLodType::Estimated;
  if (screenHeight > 0)
    m_fLodError = GrannyFindAllowedLODError(kErrorPixels, static_cast<float>(screenHeight), kFieldOfView, 1.0f);
  const int lastKeptBone =
      std::max({kAlwaysKeptBone, GetGrannyBone(BONE_RIGHT_FOREARM), GetGrannyBone(BONE_LEFT_FOREARM)});
  // A result of 50 gives a limit of 48, and a result of 1 gives 0.
  m_fMaxLodError = std::max(FindLodErrorForBoneCount(GetSkeleton(), lastKeptBone) - 2.0f, 0.0f);
  if (!m_HeadBones.empty())
    m_fHeadLodThreshold = FindLodErrorForBoneCount(GetSkeleton(), m_HeadBones.back());
}

float CharacterRig::GetLodValue(float cameraDistance, float horizontalFov) const
{
  constexpr float kCloseUpDistance = 400.0f;
  // Close-ups get far more detail: a distance of 400 counts as 20, while 401 counts as 401. The
  // field of view is in degrees, and one of 45 halves the error compared with 90.
  const float distance = cameraDistance > kCloseUpDistance ? cameraDistance : std::sqrt(cameraDistance);
  return std::min(m_fMaxLodError, m_fLodError * (horizontalFov / 90.0f) * distance);
}

bool CharacterRig::IsFaceWithinLod(float lod) const
{
  return !m_HeadBones.empty() && m_fHeadLodThreshold > lod;
}

// Local pose

GrannyLocalPose& CharacterRig::GetPose() const
{
  V_ASSERT(HasPose());
  return *m_SampledPose.pose;
}

void CharacterRig::Sample(GStateInstance& body, float lod)
{
  SampleIntoCachedPose(m_SampledPose, m_pBodyPoseCache, body, lod);
  // A freshly sampled pose has not been lowered yet.
  m_AppliedHipOffset = 0.0f;
  InvalidateWorldPose();
}

// Samples the head animation into a pose of its own and copies only the bones below the head. It
// does not invalidate the world pose, so it must run after Sample and before the world pose is
// first read.
void CharacterRig::MergeFace(GStateInstance& head, float lod, std::span<const BoneIndices> keptBones)
{
  CachedPose face;
  SampleIntoCachedPose(face, m_pHeadPoseCache, head, lod);
  for (const int bone : m_HeadBones)
  {
    if (std::ranges::none_of(keptBones, [&](BoneIndices kept) { return GetGrannyBone(kept) == bone; }))
      *GrannyGetLocalPoseTransform(GetPose(), bone) = *GrannyGetLocalPoseTransform(*face.pose, bone);
  }
  // CachedPose has no destructor, so the borrowed pose must be returned by hand.
  ReleaseCachedPose(face);
}

void CharacterRig::ReleasePose()
{
  ReleaseCachedPose(m_SampledPose);
}

// Lowers the hips along the x axis of their parent bone, which points up.
void CharacterRig::LowerHips(float offset)
{
  GrannyTransform* hips = HasPose() ? GrannyGetLocalPoseTransform(GetPose(), GetGrannyBone(BONE_HIPS)) : nullptr;
  if (!hips || offset == m_AppliedHipOffset)
    return;
  // Only the difference is applied, so repeated calls do not add up: after an offset of 3, an
  // offset of 5 lowers the hips by another 2.
  hips->position.x -= offset - m_AppliedHipOffset;
  m_AppliedHipOffset = offset;
  InvalidateWorldPose();
}

std::vector<float> CharacterRig::GetLocalPose() const
{
  std::vector<float> numbers;
  for (int bone = 0; HasPose() && bone < GetSkeleton().GetBoneCount(); ++bone)
  {
    // SetLocalPose reads the same seven numbers in the same order.
    const auto& [position, rotation] = *GrannyGetLocalPoseTransform(GetPose(), bone);
    numbers.insert(numbers.end(), {position.x, position.y, position.z, rotation.x, rotation.y, rotation.z, rotation.w});
  }
  return numbers;
}

void CharacterRig::SetLocalPose(std::span<const float> numbers)
{
  constexpr size_t kNumbersPerBone = 7;
  // Everything is checked before the first write, so rejected numbers, including NaN and infinity,
  // leave the pose as it was.
  if (!HasPose() || numbers.size() != static_cast<size_t>(GetSkeleton().GetBoneCount()) * kNumbersPerBone ||
      !std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); }))
    return;
  for (int bone = 0; bone < GetSkeleton().GetBoneCount(); ++bone)
  {
    const float* at = &numbers[static_cast<size_t>(bone) * kNumbersPerBone];
    *GrannyGetLocalPoseTransform(GetPose(), bone) = {{at[0], at[1], at[2]}, {at[3], at[4], at[5], at[6]}};
  }
  InvalidateWorldPose();
}

void CharacterRig::SetPoseFromWorld(const GrannyWorldPose& world)
{
  GrannyLocalPoseFromWorldPoseNoScale(GetSkeleton(), world, GetRootTransform(), GetPose());
  // The new pose counts as not lowered, so the next LowerHips applies its full offset.
  m_AppliedHipOffset = 0.0f;
  InvalidateWorldPose();
}

void CharacterRig::ContinueTurn(float seconds)
{
  constexpr float kTurnRate = 900.0f;  // degrees per second
  // A frame of 0.02 s covers at most 18 degrees: 50 becomes 32, and 10 becomes 0 without
  // overshooting. The time must not be negative.
  m_MissingTurn -= std::clamp(m_MissingTurn, -kTurnRate * seconds, kTurnRate * seconds);
}

// World pose

hkvQuat CharacterRig::GetPlacementInOwner() const
{
  // The negative angle holds the pose back: after the owner has turned 90 degrees to the left, the
  // body still faces the old direction until ContinueTurn reduces the rest.
  return hkvQuat::FromAxisAndAngle({0.0f, 0.0f, 1.0f}, -m_MissingTurn) * m_pModel->initialPlacement.orientation;
}

void CharacterRig::BuildWorldPose() const
{
  // Only the flag is tested. A change of the owner's position or rotation goes unnoticed until
  // InvalidateWorldPose is called.
  if (m_IsWorldPoseValid)
    return;
  const hkvMat4 placement(m_Owner.GetRotationMatrix(), m_Owner.GetPosition());
  const hkvQuat placementInOwner = GetPlacementInOwner();
  BuildCompositeTransform(placement, m_RootTransform, &placementInOwner);
  GrannyBuildWorldPoseNoComposite(GetSkeleton(), GetPose(), m_RootTransform, m_pWorldPose);
  m_IsWorldPoseValid = true;
}

const GrannyWorldPose& CharacterRig::GetWorldPose() const
{
  BuildWorldPose();
  return m_pWorldPose;
}

const GrannyMatrix4& CharacterRig::GetRootTransform() const
{
  // The root transform is written together with the world pose, so that has to be up to date
  // first.
  BuildWorldPose();
  return m_RootTransform;
}

const GrannyMatrix4* CharacterRig::GetBoneMatrix(int bone) const
{
  return HasPose() ? GrannyGetWorldPose4x4(GetWorldPose(), bone) : nullptr;
}

GrannyIKPose CharacterRig::GetIkPose()
{
  BuildWorldPose();
  return {GetSkeleton(), GetPose(), m_RootTransform, m_pWorldPose};
}

// Skinning

void CharacterRig::EnableSkinning(const VisSkeleton_cl& skeleton)
{
  m_SkinningBuffer.assign(static_cast<size_t>(skeleton.GetBoneCount()), hkvMat4());
  m_BoneBounds.reset();
}

void CharacterRig::DisableSkinning()
{
  // With an empty buffer, the range check in BuildSkinningMatrices skips every bone.
  m_SkinningBuffer.clear();
  m_BoneBounds.reset();
}

// Turns the skin around each elbow by half the angle of the forearm. Otherwise a strongly bent sleeve would collapse.
void CharacterRig::BendElbows()
{
  for (const size_t side : {0, 1})
  {
    const int bone = GetGrannyBone(side == 0 ? BONE_LEFT_FOREARM : BONE_RIGHT_FOREARM);
    GrannyTransform* elbow = GrannyGetLocalPoseTransform(GetPose(), m_Elbows[side]);
    const GrannyTransform* forearm = GrannyGetLocalPoseTransform(GetPose(), bone);
    // Computed from the rest pose and the forearm, not from the elbow's previous value, so a
    // second call gives the same result.
    if (elbow && forearm)
      *elbow = GrannyBlendTransforms(GetSkeleton().GetBone(bone).localTransform, *forearm, 0.5f);
  }
}

void CharacterRig::BuildSkinningMatrices()
{
  BendElbows();
  // The owner's position and rotation are left out, but a missing turn is included. The result
  // goes into a second pose, so the world pose used for bone queries is not overwritten.
  const GrannyMatrix4 root = GrannyBuildCompositeTransform4x4({hkvVec3(), GetPlacementInOwner()});
  GrannyBuildWorldPose(GetSkeleton(), GetPose(), root, m_pWorldPose2);
  for (size_t bone = 0; bone < m_GrannyToEngineBone.size(); ++bone)
  {
    const int engineBone = m_GrannyToEngineBone[bone];
    // Engine bones without a counterpart keep the matrix that EnableSkinning gave them.
    if (engineBone >= 0 && engineBone < std::ssize(m_SkinningBuffer))
      TransposeMatrix4(m_SkinningBuffer[static_cast<size_t>(engineBone)].m, m_pWorldPose2.composites[bone].m);
  }
}

void CharacterRig::ComputeBoneBounds(const VisSkeleton_cl& skeleton, bool ofAllBones)
{
  // Uses the pose of the last BuildSkinningMatrices call, which must come first. The box starts as
  // a single point, so there is a result even if no bone contributes.
  hkvAlignedBBox bounds(hkvVec3{}, hkvVec3{});
  const auto include = [&](int bone) {
    const int engineBone = LookUpBone(m_GrannyToEngineBone, bone);
    const GrannyMatrix4* matrix = GrannyGetWorldPose4x4(m_pWorldPose2, bone);
    if (!matrix || engineBone < 0 || engineBone >= skeleton.GetBoneCount() ||
        !skeleton.GetBoundingBox(engineBone).IsValid())
      return;
    hkvMat4 transform;
    TransposeMatrix4(transform.m, matrix->m);
    bounds.ExpandToInclude(skeleton.GetBoundingBox(engineBone).GetTransformed(transform));
  };
  if (ofAllBones)
  {
    for (int bone = 0; bone < GetSkeleton().GetBoneCount(); ++bone)
      include(bone);
  }
  else
  {
    // A cheaper estimate from six bones, mostly the ends of the limbs.
    for (const BoneIndices bone :
         {BONE_LEFT_HAND, BONE_RIGHT_HAND, BONE_LEFT_FOOT, BONE_RIGHT_FOOT, BONE_HEAD, BONE_ROOT})
      include(GetGrannyBone(bone));
  }
  m_BoneBounds = bounds;
}
