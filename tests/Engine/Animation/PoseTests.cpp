/*
 * Checks building, converting and bending of poses on the humanoid rig, without clips or state
 * machines. The fixture keeps a local and a world pose of the same skeleton, and the solvers get
 * both through m_Pose. Most checks read bones back through GetBone, which rebuilds the world pose
 * from the local one. Targets are often given in the space of the rig and moved into the world by
 * InWorld.
 */
#include "Engine/Animation/InverseKinematics.h"
#include "tests/Engine/Animation/AnimationFixture.h"

using namespace HumanoidRig;

namespace
{
// The rig at rest, with a position and rotation in the world.
class Poses : public testing::Test
{
protected:
  Poses()
  {
    // The world pose is computed from the local one, so this order matters.
    GrannyBuildRestLocalPose(m_Skeleton, m_Local);
    GrannyBuildWorldPose(m_Skeleton, m_Local, m_Root, m_World);
  }

  hkvVec3 InWorld(const hkvVec3& point) const { return m_Root.TransformPoint(point); }
  // Returns a bone's matrix from the local pose.
  GrannyMatrix4 GetBone(int bone) const
  {
    // Builds the world pose afresh and compares the bone's position with m_World. Each query thus
    // also checks that a solver has kept the two poses in step.
    GrannyWorldPose world;
    GrannyBuildWorldPoseNoComposite(m_Skeleton, m_Local, m_Root, world);
    EXPECT_THAT(m_World.matrices[static_cast<size_t>(bone)].GetTranslation(),
                IsNearPoint(GrannyGetWorldPose4x4(world, bone)->GetTranslation(), 0.01f));
    return *GrannyGetWorldPose4x4(world, bone);
  }
  hkvVec3 GetPosition(int bone) const { return GetBone(bone).GetTranslation(); }
  bool IsAtRest(int bone) const
  {
    // Looks at the bone's own rotation only. A bone that is carried along by a turned parent still
    // counts as at rest.
    return GrannyGetLocalPoseTransform(m_Local, bone)->orientation ==
           m_Skeleton.GetBone(bone).localTransform.orientation;
  }

  VSmartPtr<GrannyModel> m_Model = MakeHumanoid();
  // Refers into m_Model and is used by the members below, so the order of these declarations
  // matters.
  GrannySkeleton& m_Skeleton = m_Model->skeleton;
  // Shifted and turned, so that a mix-up of rig space and world space changes the results.
  GrannyMatrix4 m_Root = GrannyBuildCompositeTransform4x4({{500, -300, 40}, hkvQuat::FromAxisAndAngle({0, 0, 1}, 70)});
  GrannyLocalPose m_Local;
  GrannyWorldPose m_World;
  GrannyIKPose m_Pose{m_Skeleton, m_Local, m_Root, m_World};
};
}

TEST_F(Poses, AtRestEveryJointIsInPlaceAndSkinsByTheRootTransform)
{
  std::vector<float> buffer(kBoneCount * 12);
  GrannyBuildCompositeBufferTransposed(m_Skeleton, m_World, buffer);
  for (size_t bone = 0; bone < kBoneCount; ++bone)
  {
    EXPECT_THAT(GetPosition(static_cast<int>(bone)), IsNearPoint(InWorld(GetJoints()[bone].position), 0.01f));
    // At rest the inverse rest transform of a bone cancels its place in the rig, which leaves just
    // the root transform for each of them.
    for (size_t i = 0; i < 12; ++i)
      ASSERT_NEAR(buffer[bone * 12 + i], m_Root.m[i], 0.01f) << bone;
  }
}

TEST_F(Poses, TheLocalPoseComesBackFromTheWorldPose)
{
  // Bends the spine first, because a pose at rest could come back right by accident.
  GrannyIKOrientTowards(m_Pose, kSpine, {1, 0, 0}, InWorld({100, 50, 120}));
  const hkvVec3 hand = GetPosition(kLeftHand);
  // Emptied, so that the result can come only from the world pose.
  m_Local = {};
  GrannyLocalPoseFromWorldPoseNoScale(m_Skeleton, m_World, m_Root, m_Local);
  EXPECT_THAT(GetPosition(kLeftHand), IsNearPoint(hand, 0.01f));
  EXPECT_NEAR(GetBone(kSpine).GetAxis(0).GetAngleBetween(InWorld({100, 50, 120}) - GetPosition(kSpine)), 0.0f, 0.1f);
}

TEST_F(Poses, BonesAreFoundByNameAndDroppedByTheirError)
{
  // An arbitrary value that shows whether a failed search writes to the index.
  int index = -7;
  EXPECT_FALSE(GrannyFindBoneByName(m_Skeleton, "leftfoot", index));
  EXPECT_EQ(index, -7);
  EXPECT_TRUE(GrannyFindBoneByNameLowercase(m_Skeleton, "leftfoot", index));
  EXPECT_EQ(index, kLeftFoot);

  // Until the type is set to Estimated, even a large allowed error drops no bone.
  EXPECT_EQ(GrannyGetBoneCountForLOD(m_Skeleton, 50.0f), kBoneCount);
  m_Skeleton.lodType = GrannySkeletonLodType::Estimated;
  for (const auto& [error, count] : {std::pair(2.0f, 36), {2.1f, 27}, {25.0f, 19}, {100.0f, 17}, {101.0f, 0}})
    EXPECT_EQ(GrannyGetBoneCountForLOD(m_Skeleton, error), count) << error;
  // At a distance of 600, a view of 90 degrees is 1200 units high. Over 720 pixels that makes
  // 1.667 units each, and 6 pixels give 10.
  EXPECT_NEAR(GrannyFindAllowedLODError(6, 720, 1.5707964f, 600), 10.0f, 1e-3f);
}

TEST_F(Poses, ALegReachesItsTargetWithTheKneeForward)
{
  const hkvVec3 hip = GetPosition(kLeftUpLeg);
  for (const hkvVec3& target : {hkvVec3(10, 12, 30), hkvVec3(-20, 5, 25), hkvVec3(30, 9, 60)})
  {
    // Taken from the present bend of the leg, so each solve keeps the plane that the last one
    // left.
    const hkvVec3 normal = (hip - GetPosition(kLeftLeg)).Cross(GetPosition(kLeftLeg) - GetPosition(kLeftFoot));
    GrannyIKUpdate2Bone(m_Pose, kLeftFoot, InWorld(target), normal, 0, 0);
    EXPECT_THAT(GetPosition(kLeftFoot), IsNearPoint(InWorld(target), 0.05f));
    // The knee must lie more than 10 units ahead of the middle between hip and foot, measured
    // along the root's forward axis.
    EXPECT_GT((GetPosition(kLeftLeg) - (hip + InWorld(target)) * 0.5f).Dot(m_Root.GetAxis(0)), 10.0f);
  }
}

TEST_F(Poses, AStraightArmBendsInTheGivenPlaneAndDoesNotSnapStraight)
{
  const hkvVec3 shoulder = GetPosition(kRightArm);
  const hkvVec3 ahead = m_Root.GetAxis(0);
  // The arm can reach 53, and softening starts at 42.4.
  for (const auto& [wanted, reached] : {std::pair(30.0f, 30.0f), {52.4f, 47.4f}, {500.0f, 53.0f}})
  {
    // Softening starts at 80% of 53, which is 42.4, and beyond that only half of the excess
    // counts. A wish of 52.4 is 10 too far and gives 42.4 + 5 = 47.4. A wish of 500 ends at the
    // full reach.
    GrannyIKUpdate2BoneDetailed(m_Pose, kRightHand, kRightForeArm, kRightArm, shoulder + ahead * wanted, {0, 0, 1},
                                0.2f, 0.5f);
    EXPECT_THAT(GetPosition(kRightHand), IsNearPoint(shoulder + ahead * reached, 0.05f));
    // The plane's normal is the world's z axis, so the elbow has to stay level with the shoulder.
    EXPECT_NEAR(GetPosition(kRightForeArm).z, shoulder.z, 0.05f);
    EXPECT_LT((GetPosition(kRightForeArm) - shoulder).Dot(m_Root.GetAxis(1)), 0.1f);  // the elbow points outwards
  }
  EXPECT_TRUE(IsAtRest(kRightForeArmRoll));
}

TEST_F(Poses, AChainTurnsOnlyItsLinks)
{
  const hkvVec3 target = InWorld({40, 30, 120});
  GrannyIKUpdate(m_Pose, kLeftHand, 3, 30, target);
  EXPECT_THAT(GetPosition(kLeftHand), IsNearPoint(target, 0.5f));
  // The links lie between these two bones, so neither may get a rotation of its own.
  EXPECT_TRUE(IsAtRest(kLeftHand) && IsAtRest(kLeftShoulder));
}

TEST_F(Poses, AimingSharesTheTurnAmongTheActiveLinks)
{
  const hkvVec3 target = InWorld({200, -400, 220});
  const hkvVec3 muzzle(20, 0, 5);
  // The second round starts from the pose that the first one left, and adds a ground normal.
  for (const hkvVec3& groundNormal : {hkvVec3(), hkvVec3(0, 0, 1)})
  {
    GrannyIKAimAt(m_Pose, kWeapon, 9, 7, muzzle, {1, 0, 0}, {0, 0, 1}, groundNormal, target);
    const GrannyMatrix4 weapon = GetBone(kWeapon);
    // Measured from the muzzle and not from the weapon's origin, since the muzzle is offset from
    // it.
    EXPECT_LT(weapon.GetAxis(0).GetAngleBetween(target - weapon.TransformPoint(muzzle)), 0.1f);
    EXPECT_TRUE(IsAtRest(kSpine2) && IsAtRest(kHips) && !IsAtRest(kSpine1) && !IsAtRest(kSpine));
  }
  // With the ground normal given, the weapon's third axis must end up level.
  EXPECT_NEAR(GetBone(kWeapon).GetAxis(2).z, 0.0f, 0.01f);
}

TEST_F(Poses, BadRequestsLeaveThePoseAlone)
{
  // Two bone indices outside the skeleton, then a valid bone with a target that is not set.
  for (const auto& [bone, target] : {std::pair(-1, hkvVec3()), {999, hkvVec3()}, {kLeftFoot, hkvVec3::Unset()}})
  {
    GrannyIKUpdate(m_Pose, bone, 2, 1, target);
    GrannyIKUpdate2Bone(m_Pose, bone, target, {}, 0, 0);
    GrannyIKOrientTowards(m_Pose, bone, {1, 0, 0}, target);
    GrannyIKAimAt(m_Pose, bone, 2, 0, {}, {1, 0, 0}, {0, 1, 0}, {}, target);
  }
  GrannyIKUpdate2Bone(m_Pose, kHips, {}, {}, 0, 0);
  // The left hand does not hang from the right arm, so these bones form no chain.
  GrannyIKUpdate2BoneDetailed(m_Pose, kLeftHand, kRightForeArm, kRightArm, {}, {}, 0, 0);
  for (int bone = 0; bone < kBoneCount; ++bone)
    EXPECT_TRUE(IsAtRest(bone)) << bone;
}
