/*
 * Sends rays from the origin along x, with a crate in front of a wall, and checks how a request
 * collects its hits and lets go of its objects. A queued ray has no answer until frames have run,
 * so those tests aim, enqueue and run frames before they read a result.
 */
#include "Engine/Physics/PhysicsModule.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/Physics/vPhysXEntity.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

// A crate from x = 70 to 130, and a wall at x = 300.
class RaycastRequestTest : public GameTest
{
protected:
  static constexpr hkvVec3 kEnd{1000, 0, 0};
  vPhysXModule& m_Physics = *vPhysXModule::Get();
  PhysicsScenery m_Scenery;
  VisStaticMeshInstance_cl* m_Wall = m_Scenery.AddSolidBox({300, -100, -100}, {320, 100, 200});
  vPhysXEntity* m_Crate = Spawn<vPhysXEntity>({100, 0, 0}, "m_ePhysicsType=Static;m_vBBoxSize=60/60/60");
};

TEST_F(RaycastRequestTest, KeepsTheClosestHitInAnyOrderOrStopsAtTheFirst)
{
  const auto makeHit = [](float x, VisTypedEngineObject_cl* object) {
    VisPhysicsHit_t hit;
    hit.fraction = x / kEnd.x;
    hit.point = {x, 0, 0};
    hit.object = object;
    return hit;
  };
  RaycastRequest request;
  request.Aim({}, kEnd, nullptr, m_Crate);
  EXPECT_TRUE(request.OnHit(makeHit(70, m_Crate)));
  EXPECT_FALSE(request.m_HasHit);
  // The nearest hit comes second: 300 must replace 320, and 310 must then not replace 300.
  for (const float x : {320.0f, 300.0f, 310.0f})
    EXPECT_TRUE(request.OnHit(makeHit(x, m_Wall)));
  EXPECT_EQ(request.m_Hit.point.x, 300);

  WeaponLaserRaycast any;
  any.m_End = kEnd;
  m_Physics.PerformRaycast(&any, kCollisionMask_Sight);
  EXPECT_TRUE(any.m_HasHit && any.m_IsDone);
  // A hit on the crate would have the fraction 70 / 1000 = 0.07, so 2 shows that this ray notes
  // only that something is in the way.
  EXPECT_EQ(any.m_Hit.fraction, 2.0f);
}

TEST_F(RaycastRequestTest, AQueuedRayIsAnsweredByTheNextFrame)
{
  const RayCastPtr request = CreateRayCast();
  request->Aim({}, kEnd, m_Crate);
  m_Physics.EnqueueRaycast(request.get());
  EXPECT_FALSE(request->m_IsDone);
  RunFrames();
  EXPECT_TRUE(request->m_IsDone && request->m_HasHit);
  EXPECT_EQ(request->m_Hit.object, m_Wall);
  EXPECT_FALSE(request->IsIgnored(m_Crate));

  request->Aim({}, kEnd);
  m_Physics.EnqueueRaycast(request.get(), kCollisionMask_AimedBullet);
  RunFrames();
  EXPECT_TRUE(request->m_IsDone);
  EXPECT_FALSE(request->m_HasHit);
}

TEST_F(RaycastRequestTest, ARayForgetsObjectsThatLeaveTheScene)
{
  RaycastRequest answered, queued;
  answered.Aim({}, kEnd, m_Crate);
  m_Physics.EnqueueRaycast(&answered);
  RunFrames();
  queued.Aim({}, kEnd, m_Crate);
  m_Physics.EnqueueRaycast(&queued);
  // No frame runs after this, so disposing must itself clear the pointers in an answered ray and
  // in one that still waits.
  m_Wall->DisposeObject();
  m_Crate->DisposeObject();
  EXPECT_EQ(answered.m_Hit.object, nullptr);
  EXPECT_EQ(queued.m_IgnoredObjects[0], nullptr);
}

TEST_F(RaycastRequestTest, AReleasedRayGetsNoMoreCallbacksEvenInsideOne)
{
  struct HookedRay : RaycastRequest
  {
    void OnFinished() override
    {
      m_Hook();
      RaycastRequest::OnFinished();
    }
    std::function<void()> m_Hook;
  };
  RayCastPtr holders[2];
  int calls = 0;
  for (RayCastPtr& holder : holders)
  {
    auto* ray = new HookedRay;
    ray->m_Hook = [&] {
      ++calls;
      // The first ray to finish drops both, itself included, while its OnFinished runs. The base
      // call after the hook still needs it, so it must stay alive until then, and the other ray
      // gets no call.
      holders[0].reset();
      holders[1].reset();
    };
    holder.reset(ray);
    m_Physics.EnqueueRaycast(ray);
  }
  RunFrames(2);
  EXPECT_EQ(calls, 1);
}
