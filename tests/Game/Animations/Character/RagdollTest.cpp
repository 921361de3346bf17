/*
 * Checks the change between an animated character and a physical body, in both directions. A hit,
 * a direct call or a collision starts the ragdoll; from then on the entity follows the hips and
 * the drawn bones follow the physics actors. Long runs let the body come to rest before it is hit,
 * moved or stood up again.
 */
#include "Game/App/MathHelpers.h"
#include "tests/Support/CharacterTest.h"

namespace
{
// Members are initialised before the constructor's body runs, so the guard is spawned first and
// the floor added after it, both before the first frame.
class FallingCharacter : public CharacterTest
{
protected:
  FallingCharacter() { m_Scenery.AddFloor(); }

  GrannyEntity* m_Guard = SpawnCharacter();
};
}

TEST_F(FallingCharacter, FallsSleepsAndGetsUpAgain)
{
  RunFrames(2);
  m_Guard->HitRagdollActor({40000, 0, 0}, "Spine2");
  EXPECT_FALSE(m_Guard->HasControllerAttached());
  RunFrames(2);
  EXPECT_GT(m_Guard->GetRagdollSpineVelocity().x, 10.0f);
  EXPECT_NEAR(m_Guard->GetBonePosition(BONE_HEAD).z, 158.0f, 5.0f)
      << "the body stays in place while the entity moves to the hips";

  RunSeconds(10.0f);
  EXPECT_TRUE(m_Guard->IsRagdollAsleep());
  hkvVec3 head;
  m_Guard->GetRagdollActorPosition("Head", head);
  EXPECT_LT(head.z, 40.0f);
  EXPECT_TRUE(IsCloseTo(m_Guard->GetBonePosition(BONE_HEAD), head, 1.0f));
  // Either condition will do. A box still fitted to the standing figure, from the floor to a head
  // at 158, would have its centre near 79 and fail the second one.
  EXPECT_TRUE(m_Guard->GetVisibilityBoundingBox().Contains(head + hkvVec3(0, 0, 0.01f)) ||
              m_Guard->GetVisibilityBoundingBox().GetCenter().z < 40.0f);

  m_Guard->SetRagdollEnabled(false);
  RunSeconds(1.0f);
  EXPECT_TRUE(m_Guard->HasControllerAttached() && !m_Guard->IsRagdollAsleep());
  EXPECT_NEAR(m_Guard->GetBonePosition(BONE_HEAD).z, 158.0f, 1.0f);
}

TEST_F(FallingCharacter, ASleepingBodyCanBeHitAgain)
{
  m_Guard->SetRagdollEnabled(true);
  RunSeconds(12.0f);
  const hkvVec3 before = m_Guard->GetPosition();
  m_Guard->HitRagdollActor({200000, 0, 200000}, "Hips");
  RunSeconds(1.0f);
  EXPECT_GT(m_Guard->GetPosition().x, before.x + 30.0f);
}

TEST_F(FallingCharacter, ABodyIsMovedWithAllItsLimbs)
{
  m_Guard->SetRagdollEnabled(true);
  RunSeconds(12.0f);
  const hkvVec3 hips = m_Guard->GetPosition();
  const hkvVec3 hand = m_Guard->GetBonePosition(BONE_LEFT_HAND);
  constexpr hkvVec3 kWay(500, 300, 0);
  // Hips and hand must end up shifted by the same way, so the body keeps its pose.
  m_Guard->TeleportTo(Flatten(hips) + kWay, true, true);
  RunSeconds(1.0f);
  EXPECT_TRUE(IsCloseTo(m_Guard->GetPosition(), hips + kWay, 3.0f));
  EXPECT_TRUE(IsCloseTo(m_Guard->GetBonePosition(BONE_LEFT_HAND), hand + kWay, 5.0f));
}

TEST_F(FallingCharacter, HangsFromAHeldLimbUntilItIsReleased)
{
  m_Guard->SetRagdollEnabled(true);
  // Lifts the head by 2 units a frame, from 150 to 298 in 75 steps, so that the body is drawn up
  // gradually.
  for (float height = 150.0f; height < 300.0f; height += 2.0f)
  {
    m_Guard->MoveRagdollActor("Head", {0, 0, height});
    RunFrames();
  }
  EXPECT_GT(m_Guard->GetPosition().z, 200.0f);
  m_Guard->ReleaseRagdollActor("Head");
  RunSeconds(3.0f);
  EXPECT_LT(m_Guard->GetPosition().z, 50.0f);
}

TEST_F(FallingCharacter, AnArmedBodyFollowsItsClipUntilItHitsAWall)
{
  m_Scenery.AddSolidBox({120, -200, 0}, {160, 200, 300});
  m_Guard->PlayAnimationByName("pla_lunge");
  m_Guard->ActivateRagdollOnCollision();
  // Neither being armed nor standing on the floor may set off the fall; it takes the wall.
  RunSeconds(0.75f);
  EXPECT_FALSE(m_Guard->IsRagdollEnabled());
  RunSeconds(3.0f);
  EXPECT_TRUE(m_Guard->IsRagdollEnabled());
  EXPECT_LT(m_Guard->GetPosition().x, 120.0f);
}
