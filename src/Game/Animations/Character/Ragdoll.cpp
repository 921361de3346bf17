/*
 * Moves a character between animation and physics simulation. With the ragdoll off, UpdateRagdoll
 * makes the actors follow the animated pose; with it on, the actors are dynamic, and the entity
 * and its pose follow them instead. Between the two lies an armed state, in which dynamic actors
 * are still steered by the animation until OnRagdollContact turns the ragdoll on.
 * SetRagdollEnabled ends the armed state and switches either way. The functions towards the end
 * act on all actors or on a single one found by name.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Character/PhysicalCharacter.h"

#include <algorithm>

static constexpr float kRecoverySampleTime =
    0.1f;  // seconds of animation that bring the body out of the ragdoll's pose

// Switching

void PhysicalCharacter::CreateRagdollMapping()
{
  // If the mapping isn't created, the actors keep their groups, flags and poses. After a success
  // they start out kinematic and in the animated pose, so callers that want a simulation must make
  // them dynamic afterwards.
  if (!m_Rig->IsModelReady() || !m_Ragdoll->CreateMapping(*m_Rig->GetModelInstance(), *this))
    return;
  SetRagdollCollision(true);
  MakeRagdollKinematic();
  PlaceRagdollAtPose();
}

void PhysicalCharacter::PlaceRagdollAtPose()
{
  if (m_Ragdoll->GetMapping() && m_Rig->HasPose())
    grp_setWorldPose(*m_Ragdoll->GetMapping(), m_Rig->GetWorldPose());
}

void PhysicalCharacter::SetRagdollEnabled(bool enable)
{
  // Cleared for both directions, so that later contacts return early from OnRagdollContact and
  // don't enable the ragdoll again.
  m_Ragdoll->m_IsArmed = false;
  if (enable)
    return EnableRagdoll();
  m_Ragdoll->m_RagdollRestoreFrames = -1;  // cancels the restoration of a ragdoll from a saved game
  DisableRagdoll();
}

void PhysicalCharacter::EnableRagdoll()
{
  CreateRagdollMapping();
  // The flag is set further down, so this runs only on the change from animation to ragdoll. A
  // repeated call doesn't shift a body that is already being simulated.
  if (!IsRagdollEnabled())
    MoveRagdollIntoFreeSpace();
  SetRagdollCollision(true);
  MakeRagdollDynamic();
  if (m_Controller)
    m_Controller->SetControllerGravityEnabled(false);
  DetachCharacterController();
  m_Ragdoll->m_IsEnabled = true;
  m_Ragdoll->RestartSleepTest(GetPosition());
  // The state machines stop while the ragdoll is enabled, so no playback would reach its end.
  OnRagdollEnabled();
}

// Moves the ragdoll away from walls. A clip may put the trunk or a limb into a wall, and the simulation would keep them
// stuck there.
void PhysicalCharacter::MoveRagdollIntoFreeSpace()
{
  constexpr float kTrunkRadius = 12.0f;  // radius of the head, and half that of the trunk
  constexpr float kLimbRadius = 6.0f;
  constexpr float kFloorClearance = 4.0f;
  static constexpr std::pair<BoneIndices, float> kParts[] = {
      {BONE_SPINE2, kTrunkRadius},    {BONE_HEAD, kTrunkRadius},     {BONE_LEFT_HAND, kLimbRadius},
      {BONE_RIGHT_HAND, kLimbRadius}, {BONE_LEFT_LEG, kLimbRadius},  {BONE_RIGHT_LEG, kLimbRadius},
      {BONE_LEFT_TOE, kLimbRadius},   {BONE_RIGHT_TOE, kLimbRadius},
  };
  const vPhysXModule* physics = vPhysXModule::Get();
  if (!physics || m_Ragdoll->GetActors().empty())
    return;
  const NxQueryFilter filter{.mask = kCollisionMask_StopsDynamicBody, .ignoredObjects = {this, nullptr}};
  const auto getFreeWay = [&](const hkvVec3& start, const hkvVec3& way, float radius) {
    // The sweep returns the free share of the way. If a hand is 40 units out and the share is
    // 0.75, the free way is 30 units, and the missing part is a vector of 10 units that points
    // back to the capsule.
    const float share = physics->GetNxScene()->linearSphereSweep({start, radius}, way, filter);
    return share > 0.0f ? way * share : way;  // 0 means that the start is not free either; then ignore the result
  };

  hkvVec3 wayOut;
  for (const auto& [bone, radius] : kParts)
  {
    const hkvVec3 end = GetBonePosition(bone);
    hkvVec3 start = GetPosition();  // the capsule's position is always free
    // Lifts the sphere off the floor for low parts, which would otherwise touch it from the start.
    // With the character at height 0 and a toe at 5, the centre is at 0 + 6 + 4 = 10.
    start.z = std::max(end.z, start.z + radius + kFloorClearance);
    const hkvVec3 way = Flatten(end - start);
    // Only the longest correction is kept. They aren't added up, because one move shifts the whole
    // body, and several parts in the same wall would push it too far.
    if (const hkvVec3 missing = getFreeWay(start, way, radius) - way; missing.GetLength() > wayOut.GetLength())
      wayOut = missing;
  }
  if (wayOut.IsZero())
    return;
  const NxActor* hips = m_Ragdoll->GetActors().front();
  // The correction is swept as well, starting at the hips, so that leaving one wall doesn't push
  // the body into another.
  const hkvVec3 offset = getFreeWay(hips->GetGlobalPosition(), wayOut, kTrunkRadius);
  m_Ragdoll->Move(offset);
  m_Ragdoll->HideMove(offset);
}

void PhysicalCharacter::DisableRagdoll()
{
  // Only a ragdoll that was enabled has replaced the animated pose, so only then is a new one
  // sampled. The steps below run in any case, because they also undo the armed state, which
  // detaches the controller, makes the actors dynamic and changes their group.
  if (std::exchange(m_Ragdoll->m_IsEnabled, false))
  {
    SampleAnimations(kRecoverySampleTime);
    ApplyPoseToSkeleton();
  }
  RestoreControllerGravity();
  MakeRagdollKinematic();
  AttachCharacterController();
  if (m_Controller)
    m_Controller->SetControllerGroup(GetControllerCollisionGroup());
  SetRagdollCollision(true);
}

void PhysicalCharacter::HitRagdollActor(const hkvVec3& impulse, const char* actorName)
{
  // Comes first, because a kinematic actor doesn't react to an impulse.
  SetRagdollEnabled(true);
  AddForceToRagdollActor(actorName, impulse);
}

// Brings the actors back to an animated pose without disabling the ragdoll. FollowRagdoll falls
// back on this when the position of the hips is no longer valid.
void PhysicalCharacter::ResetRagdoll()
{
  if (!m_Ragdoll->GetMapping())
    return;
  MakeRagdollDynamic();
  SampleAnimations(kRecoverySampleTime);
  PlaceRagdollAtPose();  // also stops the actors
}

// Armed for collision

void PhysicalCharacter::ActivateRagdollOnCollision()
{
  if (m_Ragdoll->m_IsArmed || !m_Rig->HasPose())
    return;
  CreateRagdollMapping();
  MakeRagdollDynamic();
  DetachCharacterController();
  // Must come after CreateRagdollMapping, which puts the actors into their normal collision group.
  SetRagdollActorsGroup(kCollisionGroup_Debris);
  m_Ragdoll->m_IsArmed = true;
  m_Ragdoll->m_ArmedPoseIndex = 0;
  // Fills every entry, so that a contact before the first updates finds a usable pose, too.
  m_Ragdoll->m_ArmedPoses.fill(m_Rig->GetWorldPose());
}

// Ignores contacts of the feet, which always touch the floor, and contacts with other characters.
void PhysicalCharacter::OnRagdollContact(const vPhysXContactReport& report)
{
  const auto& [own, other] = report.partners;
  const auto isLimb = [this](const NxActor* actor) { return std::ranges::count(m_Ragdoll->GetActors(), actor) > 0; };
  if (!m_Ragdoll->m_IsArmed || !isLimb(own.actor) || !other.actor || isLimb(other.actor) ||
      VCast<vPhysXCharacterController>(other.object))
    return;
  if (own.actor->GetName() == GetBoneName(BONE_LEFT_FOOT) || own.actor->GetName() == GetBoneName(BONE_RIGHT_FOOT))
    return;
  // The index names the entry that is overwritten next, which is the older pose. If frame A went
  // into entry 0 and frame B into entry 1, the index is 0 again and the actors are steered towards
  // A, the pose before the latest one.
  grp_moveWorldPoseDynamic(*m_Ragdoll->GetMapping(), m_Ragdoll->m_ArmedPoses[m_Ragdoll->m_ArmedPoseIndex]);
  m_Ragdoll->m_ArmedPoses = {};
  SetRagdollEnabled(true);
}

// Every frame

void PhysicalCharacter::UpdateRagdoll()
{
  CharacterRagdoll& ragdoll = *m_Ragdoll;
  // A sleeping ragdoll costs nothing here, but its entity and pose also stay as they are until it
  // wakes up.
  if (!m_Rig->HasPose() || !ragdoll.GetMapping() || IsRagdollAsleep())
    return;
  const VProfilingScope profiling(g_CharacterProfiling.ragdoll);
  if (ragdoll.m_IsEnabled)
  {
    const float seconds = Vision::GetTimer()->GetTimeDifference();
    ragdoll.LayDown(seconds);
    ragdoll.RunSleepTest(GetPosition(), seconds);
    FollowRagdoll();
  }
  else if (ragdoll.m_IsArmed)
  {
    grp_moveWorldPoseDynamic(*ragdoll.GetMapping(), m_Rig->GetWorldPose());
    ragdoll.m_ArmedPoses[ragdoll.m_ArmedPoseIndex] = m_Rig->GetWorldPose();
    ragdoll.m_ArmedPoseIndex = 1 - ragdoll.m_ArmedPoseIndex;
  }
  else
    grp_moveWorldPose(*ragdoll.GetMapping(), m_Rig->GetWorldPose());
}

// The entity moves to the hips first, because the pose is relative to it. Skinning is updated here, because it stops
// once the ragdoll sleeps.
void PhysicalCharacter::FollowRagdoll()
{
  // The first actor is taken for the hips, so the ragdoll needs at least one actor here.
  const hkvVec3 hips = m_Ragdoll->GetActors().front()->GetGlobalPosition();
  if (!hips.IsValid())
    return ResetRagdoll();
  PlaceBody(hips);
  // MoveRagdollTo gets here without the check for a pose in UpdateRagdoll.
  if (!m_Rig->HasPose())
    return;
  GrannyWorldPose pose = m_Rig->GetWorldPose();
  grp_getWorldPose(*m_Ragdoll->GetMapping(), m_Rig->GetRootTransform(), pose);
  m_Ragdoll->ShowMoveGently(pose, Vision::GetTimer()->GetTimeDifference());
  m_Rig->SetPoseFromWorld(pose);
  UpdateSkinning();
}

// Uses the distance from the hips, because the simulation may have moved them since the entity followed them.
void PhysicalCharacter::MoveRagdollTo(const hkvVec3& hips)
{
  if (m_Ragdoll->GetActors().empty())  // the ragdoll file is damaged
    return PlaceBody(hips);
  // Shifts all actors by the same offset, which keeps the posture: with the hips at x = 100 and a
  // target of 250, each actor moves by 150.
  m_Ragdoll->Move(hips - m_Ragdoll->GetActors().front()->GetGlobalPosition());
  for (NxActor* actor : m_Ragdoll->GetActors())
  {
    actor->SetLinearVelocity({});
    actor->SetAngularVelocity({});
    actor->WakeUp();
  }
  FollowRagdoll();
}

void PhysicalCharacter::RestoreSavedRagdoll()
{
  CharacterRagdoll& ragdoll = *m_Ragdoll;
  // A negative counter means that nothing is to be restored. A counter of 2 lets the first call
  // pass and restores in the second one, while 0 and 1 both restore at once.
  if (ragdoll.m_RagdollRestoreFrames < 0 || --ragdoll.m_RagdollRestoreFrames > 0)
    return;
  ragdoll.m_RagdollRestoreFrames = -1;
  // Has to precede the saved poses, because enabling may place the actors at the animated pose and
  // move them out of walls.
  SetRagdollEnabled(true);
  const std::vector<hkvMat4> poses = std::exchange(ragdoll.m_RagdollActorPoses, {});
  std::vector<hkvVec3> velocities = std::exchange(ragdoll.m_RagdollActorVelocities, {});
  // Each actor has two entries, first the linear and then the angular velocity, so actor 3 reads
  // entries 6 and 7. Resizing fills up a list that is too short and keeps the reads within bounds.
  velocities.resize(2 * poses.size());
  for (size_t i = 0; i < std::min(poses.size(), ragdoll.GetActors().size()); ++i)
  {
    ragdoll.GetActors()[i]->SetGlobalPose(poses[i]);
    ragdoll.GetActors()[i]->SetLinearVelocity(velocities[2 * i]);
    ragdoll.GetActors()[i]->SetAngularVelocity(velocities[2 * i + 1]);
  }
  ragdoll.HideMove({});  // SetRagdollEnabled may have hidden a move that the saved poses undo
  UpdateRagdoll();
  // Comes last, because UpdateRagdoll skips a sleeping ragdoll, and the entity would not move to
  // the restored hips.
  if (ragdoll.m_bRagdollAsleep)
    ragdoll.PutToSleep();
}

// All actors

void PhysicalCharacter::MakeRagdollKinematic()
{
  for (NxActor* actor : m_Ragdoll->GetActors())
    actor->RaiseBodyFlag(NX_BF_KINEMATIC);
}

void PhysicalCharacter::MakeRagdollDynamic()
{
  for (NxActor* actor : m_Ragdoll->GetActors())
  {
    actor->ClearBodyFlag(NX_BF_KINEMATIC);
    actor->WakeUp();
  }
  // Also takes back an earlier DisableRagdollGravity, so gravity has to be switched off again
  // after each call.
  EnableRagdollGravity();
}

void PhysicalCharacter::DisableRagdollGravity()
{
  for (NxActor* actor : m_Ragdoll->GetActors())
    actor->RaiseBodyFlag(NX_BF_DISABLE_GRAVITY);
}

void PhysicalCharacter::EnableRagdollGravity()
{
  for (NxActor* actor : m_Ragdoll->GetActors())
    actor->ClearBodyFlag(NX_BF_DISABLE_GRAVITY);
}

void PhysicalCharacter::SetRagdollActorsGroup(int group)
{
  for (NxActor* actor : m_Ragdoll->GetActors())
    actor->SetGroup(group);
}

void PhysicalCharacter::SetRagdollCollision(bool on)
{
  SetRagdollActorsGroup(on ? GetRagdollCollisionGroup() : kCollisionGroup_None);
}

// Single actors

void PhysicalCharacter::SetRagdollActorCollision(const char* actorName, bool on)
{
  if (NxActor* actor = m_Ragdoll->FindActor(actorName))
    actor->SetGroup(on ? GetRagdollCollisionGroup() : kCollisionGroup_None);
}

void PhysicalCharacter::GetRagdollActorPosition(const char* actorName, hkvVec3& position) const
{
  // Leaves the position unchanged if there is no such actor. FlyTowards relies on this and keeps
  // the entity's position as its start.
  if (const NxActor* actor = m_Ragdoll->FindActor(actorName))
    position = actor->GetGlobalPosition();
}

hkvVec3 PhysicalCharacter::GetRagdollSpineVelocity() const
{
  const NxActor* spine = m_Ragdoll->FindActor(GetBoneName(BONE_SPINE2));
  return spine ? spine->GetLinearVelocity() : hkvVec3();
}

void PhysicalCharacter::MoveRagdollActor(const char* actorName, const hkvVec3& position)
{
  NxActor* actor = m_Ragdoll->FindActor(actorName);
  if (!actor)
    return;
  // The actor stays kinematic, and thus ignores forces, until ReleaseRagdollActor or
  // MakeRagdollDynamic clears the flag.
  actor->RaiseBodyFlag(NX_BF_KINEMATIC);
  if (actor->GetGlobalPosition() != position)
    actor->MoveGlobalPosition(position);
}

void PhysicalCharacter::ReleaseRagdollActor(const char* actorName)
{
  NxActor* actor = m_Ragdoll->FindActor(actorName);
  if (!actor)
    return;
  actor->ClearBodyFlag(NX_BF_KINEMATIC);
  actor->WakeUp();
}

void PhysicalCharacter::AddForceToRagdollActor(const char* actorName, const hkvVec3& impulse)
{
  if (NxActor* actor = m_Ragdoll->FindActor(actorName))
    actor->AddForce(impulse, NX_IMPULSE);
}

void PhysicalCharacter::AccelerateRagdollActor(const char* actorName, const hkvVec3& velocityChange)
{
  // Unlike an impulse, a velocity change doesn't depend on mass: an impulse of 200 speeds up a
  // mass of 10 by 20, whereas a velocity change of 20 does so for every mass.
  if (NxActor* actor = m_Ragdoll->FindActor(actorName))
    actor->AddForce(velocityChange, NX_VELOCITY_CHANGE);
}

void PhysicalCharacter::SetRagdollActorVelocity(const char* actorName, const hkvVec3& velocity)
{
  NxActor* actor = m_Ragdoll->FindActor(actorName);
  if (!actor)
    return;
  actor->WakeUp();
  actor->SetLinearVelocity(velocity);
  actor->SetAngularVelocity({});
}

void PhysicalCharacter::PushRagdollHips(const hkvVec3& offset)
{
  NxActor* hips = m_Ragdoll->FindActor(GetBoneName(BONE_HIPS));
  if (!hips)
    return;
  hips->RaiseBodyFlag(NX_BF_KINEMATIC);
  hips->WakeUp();
  hips->MoveGlobalPosition(hips->GetGlobalPosition() + offset);
}

// The simulation has moved the hips since the entity followed them, so the step begins there.
void PhysicalCharacter::FlyTowards(const hkvVec3& target, float speed)
{
  hkvVec3 position = GetPosition();
  if (IsRagdollEnabled())
    GetRagdollActorPosition(GetBoneName(BONE_HIPS), position);
  const hkvVec3 way = target - position;
  // Limited to the remaining way, so the target isn't overshot. At a speed of 300 and a frame of
  // 0.02 seconds the step is 6 units, but only 4 if no more are left.
  const hkvVec3 step = way.GetNormalized() * std::min(speed * Vision::GetTimer()->GetTimeDifference(), way.GetLength());
  PushRagdollHips(step);
  // The entity is placed at the end of the step right away, whereas the kinematic hips get there
  // in the next simulation step.
  PlaceBody(position + step);
}

void PhysicalCharacter::RotateRagdollHips(const hkvVec3& radians)
{
  NxActor* hips = m_Ragdoll->FindActor(GetBoneName(BONE_HIPS));
  if (!hips)
    return;
  const hkvVec3 degrees = radians * kDegreesPerRadian;
  // The quaternions take degrees, so a quarter turn arrives as about 1.571 and is passed on as 90.
  // The order of the factors matters once more than one angle is set.
  const hkvQuat turn = hkvQuat::FromAxisAndAngle({1, 0, 0}, degrees.x) *
                       hkvQuat::FromAxisAndAngle({0, 1, 0}, degrees.y) *
                       hkvQuat::FromAxisAndAngle({0, 0, 1}, degrees.z);
  hips->RaiseBodyFlag(NX_BF_KINEMATIC);
  hips->MoveGlobalOrientation(hkvMat3(turn) * hips->GetGlobalOrientation());
}
