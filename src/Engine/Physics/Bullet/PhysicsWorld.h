#pragma once

#include "Engine/Physics/Bullet/BulletActor.h"

#include <atomic>
#include <mutex>
#include <set>
#include <shared_mutex>

#include <btBulletDynamicsCommon.h>

inline constexpr float kPhysicsGravity = 980.0f;  // cm/s^2, downwards

// Bullet's world with its actors, joints and contacts. Only the main thread changes it, and holds the write lock while
// it changes anything that a ray reads.
class PhysicsWorld
{
public:
  static constexpr int kSolverIterations = 20;

  PhysicsWorld();
  ~PhysicsWorld();  // takes the remaining actors out of the world

  // Threads
  [[nodiscard]] std::unique_lock<std::shared_mutex> LockForWriting();        // takes precedence over waiting rays
  [[nodiscard]] std::shared_lock<std::shared_mutex> LockForReading() const;  // does not lock on the main thread

  // Content
  uint64_t TakeSerialNumber() { return ++m_LastSerialNumber; }
  void Add(BulletActor& actor);
  void Remove(BulletActor& actor);                          // also removes the actor's joints
  void AddJoint(std::unique_ptr<btTypedConstraint> joint);  // the two joined actors don't collide
  // Call this with the lock held, after a change of what the actor collides with.
  void RefreshPairs(BulletActor& actor);
  void DropPairs(BulletActor& actor);
  CookedMeshCache& GetCookedMeshes() { return m_CookedMeshes; }
  btDiscreteDynamicsWorld& GetBulletWorld() { return m_World; }
  const btDbvtBroadphase& GetBroadphase() const { return m_Broadphase; }

  // The step
  void BeginStep(float frameSeconds, float simulatedSeconds);
  void Tick(float seconds);
  void AddContact(BulletActor& first, BulletActor& second);  // called once in a step for each pair
  void SendContactMessages();
  float m_UnsimulatedSeconds = 0.0f;  // always less than a tick

private:
  using PairKey = std::pair<uint64_t, uint64_t>;
  struct PairFilter : btOverlapFilterCallback
  {
    bool needBroadphaseCollision(btBroadphaseProxy* first, btBroadphaseProxy* second) const override;
  };
  struct BulletWorld : btDiscreteDynamicsWorld
  {
    using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;
    // Does nothing, because actors set the velocities of their kinematic moves themselves.
    void saveKinematicState(btScalar) override {}
  };
  static PairKey GetPairKey(const BulletActor& first, const BulletActor& second);
  void CollectNewTouches();
  void WakeActorsTouching(const BulletActor& actor);

  mutable std::shared_mutex m_Lock;
  std::atomic<int> m_WaitingWriters{0};
  CookedMeshCache m_CookedMeshes;

  PairFilter m_PairFilter;
  btDefaultCollisionConfiguration m_Configuration;
  btCollisionDispatcher m_Dispatcher{&m_Configuration};
  btDbvtBroadphase m_Broadphase;
  btSequentialImpulseConstraintSolver m_Solver;
  BulletWorld m_World{&m_Dispatcher, &m_Broadphase, &m_Solver, &m_Configuration};

  uint64_t m_LastSerialNumber = 0;
  std::vector<BulletActor*> m_MovableActors;  // dynamic and kinematic actors, in the order of their creation
  std::vector<std::unique_ptr<btTypedConstraint>> m_Joints;
  std::set<PairKey> m_Touching;                                         // pairs that touched after the last tick
  std::map<PairKey, std::array<VSmartPtr<BulletActor>, 2>> m_Contacts;  // contacts that have not been reported yet
};
