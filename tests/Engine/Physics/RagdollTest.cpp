/*
 * Drops, throws, drags and drives the ragdoll of a humanoid rig and checks where its limbs end up.
 * Create builds it on the model and stands it up. BuildPose writes a wanted pose into m_Pose, and
 * RunUntilAsleep overwrites that with the pose of the bodies. GetBone and ExpectWholeBody read
 * m_Pose, so after an impulse they describe the body only once RunUntilAsleep has been called,
 * while GetActor leads to the body itself.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/Pose.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Physics/Ragdoll.h"
#include "tests/Engine/Physics/PhysicsTest.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

using namespace HumanoidRig;

// The game's own ragdoll on the rig, with the masses that characters use.
class RagdollTest : public PhysicsTest
{
protected:
  RagdollTest()
  {
    Vision::File.AddDataDirectory(m_Folder.GetPath());
    // Data beside the test program, found through Linux's /proc, so that the working directory
    // does not matter.
    Vision::File.AddDataDirectory((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data").c_str());
    m_Model.model = new GrannyModel(MakeSkeleton());
    m_Scenery.AddFloor();
  }
  ~RagdollTest() override
  {
    // Goes before the base class disposes of the owner and the scene that the ragdoll lives in.
    grp_releaseMapping(m_Ragdoll);
    for (const VString& directory : Vision::File.GetDataDirectories())
      Vision::File.RemoveDataDirectory(directory.AsChar());
  }

  // Creates a ragdoll that stands with its arms hanging.
  void Create(const hkvVec3& position, float yaw = 0)
  {
    // Lets a test call this once for each direction without keeping the former ragdoll.
    grp_releaseMapping(m_Ragdoll);
    grp_collection* collection = grp_loadCollection("ragdoll/collection.xml");
    m_Ragdoll = grp_createMapping(*collection, GetScene(), m_Model, *m_Owner);
    // The mapping stands on its own from here on.
    grp_releaseCollection(collection);
    ForEachActor([](NxActor& actor) {
      actor.SetMass(10 * actor.GetMass());
      actor.SetExtraSolverIterations(2);
    });
    BuildPose(position, yaw);
    grp_setWorldPose(*m_Ragdoll, m_Pose);
  }
  void BuildPose(const hkvVec3& position, float yaw = 0)
  {
    GrannyLocalPose local;
    GrannyBuildRestLocalPose(m_Model.model->skeleton, local);
    for (const int arm : {kLeftArm, kRightArm})
      local.transforms[arm].orientation = local.transforms[arm].orientation * hkvQuat::FromAxisAndAngle({0, 0, 1}, -75);
    const GrannyMatrix4 root = GrannyBuildCompositeTransform4x4({position, hkvQuat::FromAxisAndAngle({0, 0, 1}, yaw)});
    GrannyBuildWorldPoseNoComposite(m_Model.model->skeleton, local, root, m_Pose);
  }

  void ForEachActor(const std::function<void(NxActor&)>& action)
  {
    for (int i = 0; i < grp_getNumActors(*m_Ragdoll); ++i)
      action(*grp_getActor(*m_Ragdoll, i));
  }
  NxActor& GetActor(const char* name) { return *grp_findActorByName(*m_Ragdoll, name); }
  hkvVec3 GetBone(int bone) const { return m_Pose.matrices[static_cast<size_t>(bone)].GetTranslation(); }

  // The hips stand for the whole body. After 900 steps it gives up and returns 15, which spoils a
  // mean value instead of hanging the test.
  float RunUntilAsleep()  // returns seconds
  {
    int steps = 0;
    for (; steps < 900 && !GetActor("Hips").IsSleeping(); ++steps)
      RunSteps();
    grp_getWorldPose(*m_Ragdoll, {}, m_Pose);
    return static_cast<float>(steps) * kStep;
  }

  void ExpectWholeBody()
  {
    const std::span<const Joint> joints = GetJoints();
    // Starts after the hips, because each bone is measured against its parent. The distance in the
    // rig gives the length, and 3 is what a joint may be off.
    for (size_t bone = kSpine; bone < kBoneCount; ++bone)
    {
      const int parent = joints[bone].parent;
      const float restLength = joints[bone].position.GetDistanceTo(joints[static_cast<size_t>(parent)].position);
      EXPECT_NEAR(GetBone(static_cast<int>(bone)).GetDistanceTo(GetBone(parent)), restLength, 3.0f)
          << joints[bone].name;
    }
    // The dot product is the sine of the bend past a straight leg, so 0.15 allows about 9 degrees.
    for (const auto& [thigh, shin] : {std::pair(kLeftUpLeg, kLeftLeg), std::pair(kRightUpLeg, kRightLeg)})
      EXPECT_LT(m_Pose.matrices[shin].GetAxis(0).Dot(m_Pose.matrices[thigh].GetAxis(1)), 0.15f)
          << "a knee bends backward";
    // The two arms are mirrored, hence the opposite sign for the right elbow.
    EXPECT_GT(m_Pose.matrices[kLeftForeArm].GetAxis(0).Dot(m_Pose.matrices[kLeftArm].GetAxis(2)), -0.15f)
        << "left elbow";
    EXPECT_LT(m_Pose.matrices[kRightForeArm].GetAxis(0).Dot(m_Pose.matrices[kRightArm].GetAxis(2)), 0.15f)
        << "right elbow";
  }

  TempFolder m_Folder;
  GrannyModelInstance m_Model;
  GrannyWorldPose m_Pose;
  ContactListener* m_Owner = AddEntity({});
  grp_mapping* m_Ragdoll = nullptr;
};

TEST_F(RagdollTest, FallsFlatAndSettlesWhicheverWayItIsPushed)
{
  // A mean value, because a single fall may end in a slow roll; characters put such ragdolls to sleep.
  float meanSeconds = 0.0f;
  for (float yaw = 0; yaw < 360; yaw += 45)
  {
    SCOPED_TRACE(yaw);
    Create({}, yaw);
    GetActor("Spine2").AddForce({40000, 0, 12000}, NX_IMPULSE);
    meanSeconds += RunUntilAsleep() / 8;
    ExpectWholeBody();
    // Between 1 and 45: neither under the floor nor still standing.
    for (const int bone : {kHips, kSpine2, kHead, kLeftFoot, kRightFoot, kLeftHand, kRightHand})
      EXPECT_NEAR(GetBone(bone).z, 23, 22) << GetJoints()[static_cast<size_t>(bone)].name;
    EXPECT_NEAR(GetBone(kSpine2).x, 90, 80);
  }
  EXPECT_LT(meanSeconds, 8.0f);
}

TEST_F(RagdollTest, DoesNotKeepItsKneesUpOnItsBack)
{
  constexpr float kThighFlexion = 45.0f, kKneeFlexion = 110.0f;
  Create({});
  GrannyLocalPose local;
  GrannyBuildRestLocalPose(m_Model.model->skeleton, local);
  const auto bend = [&](int bone, float degrees) {
    hkvQuat& orientation = local.transforms[static_cast<size_t>(bone)].orientation;
    orientation = orientation * hkvQuat::FromAxisAndAngle({0, 0, 1}, degrees);
  };
  for (const auto& [thigh, shin] : {std::pair(kLeftUpLeg, kLeftLeg), std::pair(kRightUpLeg, kRightLeg)})
  {
    bend(thigh, kThighFlexion);
    bend(shin, -kKneeFlexion);
  }
  const GrannyMatrix4 root =
      GrannyBuildCompositeTransform4x4({hkvVec3(0, 0, 14), hkvQuat::FromAxisAndAngle({0, 1, 0}, -90)});
  GrannyBuildWorldPoseNoComposite(m_Model.model->skeleton, local, root, m_Pose);
  // Makes sure that the knees are up at the start, or the last check would prove nothing.
  EXPECT_GT(GetBone(kLeftLeg).z, 40);
  grp_setWorldPose(*m_Ragdoll, m_Pose);
  RunUntilAsleep();
  ExpectWholeBody();
  for (const int knee : {kLeftLeg, kRightLeg})
    EXPECT_LT(GetBone(knee).z, 20);
}

TEST_F(RagdollTest, TumblesDownStairsAndRestsOnThem)
{
  m_Scenery.AddStairs({0, 0, 0}, 20, 18, 30, 1000);
  float meanSeconds = 0.0f;
  for (float yaw = 0; yaw < 360; yaw += 90)
  {
    SCOPED_TRACE(yaw);
    // The middle of the top step, which reaches from 570 to 600 at height 20 * 18 = 360.
    Create({585, 0, 360}, yaw);
    GetActor("Spine2").AddForce({-90000, 0, 12000}, NX_IMPULSE);
    meanSeconds += RunUntilAsleep() / 4;
    ExpectWholeBody();
    EXPECT_LT(GetBone(kHead).z, 330);
    ForEachActor([](NxActor& actor) {
      const hkvVec3 position = actor.GetGlobalPosition();
      EXPECT_GT(position.z, std::max(0.0f, 0.6f * position.x) - 2) << actor.GetName().AsChar();
    });
  }
  EXPECT_LT(meanSeconds, 12.0f);
}

TEST_F(RagdollTest, StaysWholeAndInTheRoomWhenThrownAtAWall)
{
  // Only 1 thick, so a fast limb could be before it in one step and behind it in the next.
  m_Scenery.AddSolidBox({400, -2000, 0}, {401, 2000, 2000});
  Create({});
  GetActor("Spine2").AddForce({700000, 0, 100000}, NX_IMPULSE);
  RunUntilAsleep();
  ExpectWholeBody();
  ForEachActor([](NxActor& actor) { EXPECT_LT(actor.GetGlobalPosition().x, 400) << actor.GetName().AsChar(); });
}

TEST_F(RagdollTest, ASleepingBodyFollowsTheLimbThatIsDragged)
{
  Create({});
  GetActor("Spine2").AddForce({40000, 0, 0}, NX_IMPULSE);
  RunUntilAsleep();
  NxActor& arm = GetActor("LeftArm");
  // Only the arm is led; the rest is asleep and has to be woken through the joints.
  arm.RaiseBodyFlag(NX_BF_KINEMATIC);
  for (int step = 0; step < 240; ++step)
  {
    // The arm rises by 45 in the first 30 steps and goes 480 along in all. Hips that stayed asleep
    // would be left far outside the 65 allowed.
    arm.MoveGlobalPosition(arm.GetGlobalPosition() + hkvVec3(2, 0, step < 30 ? 1.5f : 0.0f));
    RunSteps();
  }
  EXPECT_LT(GetActor("Hips").GetGlobalPosition().GetDistanceTo(arm.GetGlobalPosition()), 65);
}

TEST_F(RagdollTest, KinematicLimbsFollowThePoseForRaysAndPushNothing)
{
  Create({});
  ForEachActor([](NxActor& actor) { actor.RaiseBodyFlag(NX_BF_KINEMATIC); });
  const vPhysXRigidBody* crate = AddBox({100, 0, 0});
  for (float x = 0; x <= 200; x += 5)
  {
    BuildPose({x, 0, 0});
    grp_moveWorldPose(*m_Ragdoll, m_Pose);
    RunSteps();
  }
  EXPECT_NEAR_POINT(GetPosition(crate), hkvVec3(100, 0, 0), 0.5f);
  const auto hit = GetScene().raycastClosestShape({500, 0, 168}, {0, 0, 168}, {.mask = kCollisionMask_Sight});
  // 12 ahead of the last pose at 200, which shows that the shapes have moved with it and not
  // stayed at the origin.
  EXPECT_NEAR(hit.value().point.x, 212, 2);
  EXPECT_EQ(hit->object, m_Owner);
  EXPECT_EQ(hit->type, VisHitType::Character);
}

TEST_F(RagdollTest, OnlyADrivenRagdollReportsItsContacts)
{
  const VisStaticMeshInstance_cl* beam = m_Scenery.AddSolidBox({100, -100, 165}, {120, 100, 200});
  // At 5 the feet keep clear of the floor, which would otherwise be a partner as well.
  Create({0, 0, 5});
  std::vector<std::string> limbs;
  m_Owner->m_OnContact = [&](const vPhysXContactReport& report) {
    if (report.partners[1].actor->GetOwner() == beam)
      limbs.push_back(report.partners[0].actorName);
  };
  m_Owner->m_Partners.clear();
  for (float x = 0; limbs.empty() && x <= 120; x += 3)
  {
    BuildPose({x, 0, 5});
    grp_moveWorldPoseDynamic(*m_Ragdoll, m_Pose);
    RunSteps();
    ASSERT_NEAR(GetActor("Hips").GetGlobalPosition().x, x, 2);
  }
  EXPECT_EQ(limbs, std::vector<std::string>{"Head"});
  EXPECT_EQ(m_Owner->m_Partners.size(), 1u) << "its own limbs are no partners";
  // No pose drives it any more. It falls limply onto the floor, and those contacts are not
  // reported.
  RunUntilAsleep();
  EXPECT_EQ(m_Owner->m_Partners.size(), 1u);
}

TEST_F(RagdollTest, BodiesWithoutABoneAreLeftOutWithTheirJoints)
{
  std::vector<Joint> joints(GetJoints().begin(), GetJoints().end());
  // Done before Create, which matches bodies to bones by name: nothing is called LeftLeg now, so
  // that body and its joints have no place.
  joints[kLeftLeg].name = "PegLeg";
  m_Model.model = new GrannyModel(MakeSkeleton(joints));
  Create({});
  EXPECT_EQ(grp_getNumActors(*m_Ragdoll), 13);
  EXPECT_EQ(grp_getActor(*m_Ragdoll, 0)->GetName(), "Hips");
  EXPECT_FALSE(grp_findActorByName(*m_Ragdoll, "LeftLeg"));
  RunUntilAsleep();
  EXPECT_LT(GetBone(kHips).GetLength(), 150);
}

TEST_F(RagdollTest, ADamagedFileCostsOneWarningWithItsName)
{
  const std::string hips = R"(<body bone="Hips" shape="sphere" radius="5"/>)";
  const std::string head = R"(<body bone="Head" shape="sphere" radius="5"/>)";
  // One fault in each: an open tag, no body, a bone twice, an unknown shape, a side of zero, a
  // radius that is no number, a negative mass, a joint to a missing body, one from a body to
  // itself, and limits in the wrong order.
  const std::string kContents[] = {"<body",
                                   "",
                                   hips + hips,
                                   R"(<body bone="Hips" shape="cone"/>)",
                                   R"(<body bone="Hips" shape="box" size="1 0 1"/>)",
                                   R"(<body bone="Hips" shape="sphere" radius="nan"/>)",
                                   R"(<body bone="Hips" shape="sphere" radius="5" mass="-1"/>)",
                                   hips + R"(<joint from="Hips" to="Head" kind="cone"/>)",
                                   hips + R"(<joint from="Hips" to="Hips" kind="cone"/>)",
                                   hips + head + R"(<joint from="Hips" to="Head" kind="hinge" min="20" max="10"/>)"};
  for (const std::string& content : kContents)
  {
    // New for each file, so the count starts from zero.
    const HeardErrors errors;
    m_Folder.Write("bad.xml", "<ragdoll version='1'>" + content + "</ragdoll>");
    EXPECT_FALSE(grp_loadCollection("bad.xml")) << content;
    ASSERT_EQ(errors.GetTexts().size(), 1u) << content;
    EXPECT_TRUE(errors.GetTexts()[0].Contains("bad.xml"));
  }
}
