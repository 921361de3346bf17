/*
 * Owns the physics side of a character's ragdoll: a reference to the cached ragdoll file, the
 * mapping created from it, and the list of the mapping's actors. TakeCollection has to come before
 * CreateMapping, and Release undoes both. The other methods work on the actor list, or on small
 * timers that their caller advances with the frame time.
 */
#include "Game/Animations/Character/CharacterRagdoll.h"

#include "Engine/Physics/PhysicsModule.h"
#include "Game/Animations/Files/GrannyFileCache.h"

#include <algorithm>
#include <utility>

void CharacterRagdoll::TakeCollection()
{
  if (!m_pRagdollCollection)
    m_pRagdollCollection = GrannyFileCache::GetRagdollCollection();
}

bool CharacterRagdoll::CreateMapping(const GrannyModelInstance& model, VisBaseEntity_cl& owner)
{
  constexpr float kMassFactor = 10.0f;  // the impulses of the game are tuned for bodies this heavy
  constexpr int kExtraSolverIterations = 2;
  vPhysXModule* physics = vPhysXModule::Get();
  // Refusing a second mapping also ensures that the masses below are multiplied only once.
  if (m_pRagdollMapping || !m_pRagdollCollection || !physics)
    return false;
  m_pRagdollMapping = grp_createMapping(*m_pRagdollCollection, *physics->GetNxScene(), model, owner);
  // If the creation has failed, the loop ends at once and the method returns false.
  for (int i = 0; m_pRagdollMapping && i < grp_getNumActors(*m_pRagdollMapping); ++i)
  {
    NxActor* actor = m_Actors.emplace_back(grp_getActor(*m_pRagdollMapping, i));
    actor->SetMass(actor->GetMass() * kMassFactor);
    actor->SetExtraSolverIterations(kExtraSolverIterations);
  }
  return m_pRagdollMapping != nullptr;
}

void CharacterRagdoll::Release()
{
  m_Actors.clear();
  // The mapping was created from the collection, so it goes first. Afterwards TakeCollection must
  // be called again before a new mapping can be created.
  grp_releaseMapping(std::exchange(m_pRagdollMapping, nullptr));
  if (m_pRagdollCollection)
    GrannyFileCache::ReleaseRagdollCollection(std::exchange(m_pRagdollCollection, nullptr));
}

NxActor* CharacterRagdoll::FindActor(const char* name) const
{
  return m_pRagdollMapping && name ? grp_findActorByName(*m_pRagdollMapping, name) : nullptr;
}

bool CharacterRagdoll::AreActorsAsleep() const
{
  // Also true if there are no actors.
  return std::ranges::all_of(m_Actors, &NxActor::IsSleeping);
}

void CharacterRagdoll::PutToSleep()
{
  std::ranges::for_each(m_Actors, &NxActor::PutToSleep);
}

void CharacterRagdoll::Move(const hkvVec3& offset)
{
  for (NxActor* actor : m_Actors)
    actor->SetGlobalPosition(actor->GetGlobalPosition() + offset);
}

void CharacterRagdoll::ShowMoveGently(GrannyWorldPose& pose, float seconds)
{
  constexpr float kSpeed = 200.0f;  // cm/s
  const float distance = m_DrawnOffset.GetLength();
  if (distance == 0.0f)
    return;
  // Shortens the offset without changing its direction: 30 cm after 0.05 s becomes 20 cm. The
  // maximum stops it at zero instead of letting it overshoot.
  m_DrawnOffset = m_DrawnOffset * (std::max(distance - kSpeed * seconds, 0.0f) / distance);
  for (GrannyMatrix4& matrix : pose.matrices)
  {
    matrix.m[3] += m_DrawnOffset.x;
    matrix.m[7] += m_DrawnOffset.y;
    matrix.m[11] += m_DrawnOffset.z;
  }
}

void CharacterRagdoll::RestartSleepTest(const hkvVec3& position)
{
  constexpr float kRestingTime = 5.0f;  // seconds
  m_RestingPosition = position;
  m_SecondsUntilSleep = kRestingTime;
}

void CharacterRagdoll::RunSleepTest(const hkvVec3& position, float seconds)
{
  constexpr float kRestingRadius = 5.0f;
  // The reference position only changes when the body leaves this radius, so a slow slide restarts
  // the timer too.
  if (position.GetDistanceTo(m_RestingPosition) > kRestingRadius)
    RestartSleepTest(position);
  m_SecondsUntilSleep -= seconds;
  if (m_SecondsUntilSleep > 0.0f)
    return;
  PutToSleep();
  RestartSleepTest(position);  // prepares the next test, in case something wakes the body
}

void CharacterRagdoll::LayDown(float seconds)
{
  constexpr float kSittingHeight = 35.0f;  // of the head above the hips
  constexpr float kRestingSpeed = 20.0f;   // cm/s
  constexpr float kPush = 150.0f;          // cm/s, in turn to the left and to the right
  constexpr float kMorePush = 50.0f;       // how much stronger each push is than the last, for narrow places
  constexpr float kPause = 0.5f;           // seconds between two pushes
  const NxActor *left = FindActor("LeftArm"), *right = FindActor("RightArm"), *head = FindActor("Head");
  NxActor* chest = FindActor("Spine2");
  m_SecondsUntilPush -= seconds;
  // The null checks must come first: without a mapping FindActor returns null, and front() is not
  // reached on an empty list.
  if (!left || !right || !head || !chest || m_PushesLeft == 0 || m_SecondsUntilPush > 0.0f ||
      head->GetGlobalPosition().z - m_Actors.front()->GetGlobalPosition().z < kSittingHeight ||
      chest->GetLinearVelocity().GetLength() > kRestingSpeed)
    return;
  const hkvVec3 side = Flatten(left->GetGlobalPosition() - right->GetGlobalPosition()).GetNormalized();
  // The first push has a speed of 150 and the sixth one of 400.
  const float push = kPush + kMorePush * static_cast<float>(kPushes - m_PushesLeft);
  chest->SetLinearVelocity(m_PushesLeft % 2 == 0 ? side * push : side * -push);
  m_SecondsUntilPush = kPause;
  --m_PushesLeft;
}
