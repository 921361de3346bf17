/*
 * Works out which points of the avatar's body an observer can see, with one physics ray that is
 * used again and again. An update looks up the avatar, searches for the next point inside the
 * cone, takes the result of the finished ray and sends the ray to the new point. The results build
 * up in a bit mask over several frames, so testing eight points takes at least eight rays.
 */
#include "Game/Entities/Surveillance/AvatarTracker.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

static bool avatar_tracker_show = false;

void AvatarTracker::RegisterConsoleCommands()
{
  new ConsoleBoolVariable(avatar_tracker_show, "avatar_tracker_show",
                          "Show or Hide information about UV lights and Cameras tracking the avatar");
}

AvatarTracker::AvatarTracker(float viewAngle, float range) : m_ViewAngle(viewAngle), m_SquaredRange(range * range) {}

void AvatarTracker::Update(const VisObject3D_cl& observer)
{
  if (!FindVisibleAvatar())
  {
    m_VisibleBits = 0;
    m_SeenTime = 0.0f;
    return;
  }
  if (avatar_tracker_show)
    DrawDebug(observer);
  const int point = FindNextPointInView(observer);
  if (point < 0)
  {
    m_SeenTime = 0.0f;
    return;
  }
  if (IsAvatarSeen())
    m_SeenTime += Vision::GetTimer()->GetTimeDifference();
  // While the ray is still under way, the chosen point is dropped and the search runs again in the
  // next frame. Once it is done, its result must be taken before LaunchRay reuses the ray and
  // overwrites m_RayPoint.
  if (!m_Ray->m_IsDone)
    return;
  TakeRayResult();
  LaunchRay(observer, point);
}

// Reads or writes the state. Loading creates a new avatar, whose body points must be found first.
void AvatarTracker::ExchangeState()
{
  // The search clears m_VisibleBits when it meets a new avatar, so it has to run before the saved
  // bits are read.
  if (!GetSaveStream()->IsWriting())
    FindVisibleAvatar();
  SaveGameExchangeInt(m_VisibleBits);
  SaveGameExchangeFloat(m_SeenTime);
}

// Avatar

// Returns the avatar, or null if it can't be seen. The body points are found here, because the avatar may be created
// after the observer and changes with each scene.
Avatar* AvatarTracker::FindVisibleAvatar()
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  // The comparison covers this move state and all that follow it in the enum, so the order of the
  // enum matters here.
  const bool isOnLedge = avatar && avatar->m_eMoveState >= AvatarMoveState::TeleportingToLedge;
  if (!avatar || AISensor::IsTypeDisabled(kAIStimulus_AvatarVisible) || isOnLedge || avatar->IsShadowKillSelected() ||
      avatar->GetSkillManager().IsSkillActive("shadow"))
    return nullptr;
  if (avatar == m_Avatar.Get() && !m_BodyPoints.empty())
    return avatar;

  m_Avatar = avatar;
  m_BodyPoints.clear();
  m_VisibleBits = 0;
  m_NextPoint = 0;
  // A ray sent for the former avatar may still be running. With -1, TakeRayResult ignores its
  // result.
  m_RayPoint = -1;
  // Bit i of the mask belongs to m_BodyPoints[i], not to a fixed bone. If the avatar has no
  // BONE_HIPS, BONE_LEFT_ARM moves up to bit 1.
  for (const BoneIndices bone : {BONE_HEAD, BONE_HIPS, BONE_LEFT_ARM, BONE_RIGHT_ARM, BONE_LEFT_FOREARM,
                                 BONE_RIGHT_FOREARM, BONE_LEFT_LEG, BONE_RIGHT_LEG})
  {
    if (avatar->GetGrannyBone(bone) >= 0)
      m_BodyPoints.push_back(bone);
  }
  return avatar;
}

hkvVec3 AvatarTracker::GetPointPosition(int point) const
{
  return m_Avatar->GetBonePosition(m_BodyPoints[static_cast<size_t>(point)]);
}

// Search

int AvatarTracker::FindNextPointInView(const VisObject3D_cl& observer)
{
  const int count = static_cast<int>(m_BodyPoints.size());
  for (int i = 0; i < count; ++i)
  {
    // With 8 points and m_NextPoint at 6, the order is 6, 7, 0, 1 and so on. Points outside the
    // cone lose their bit on the way, without a ray.
    const int point = (m_NextPoint + i) % count;
    if (IsInView(GetPointPosition(point), observer))
      return point;
    m_VisibleBits &= ~(1u << point);
  }
  return -1;
}

// Returns whether the point is inside the cone. An avatar in cover is invisible from the other side of the wall.
bool AvatarTracker::IsInView(const hkvVec3& point, const VisObject3D_cl& observer) const
{
  const hkvVec3 view = point - observer.GetPosition();
  return m_Avatar->GetCoverNormal().Dot(view) <= 0.0f &&
         view.GetAngleBetween(observer.GetDirection()) <= m_ViewAngle && view.GetLengthSquared() <= m_SquaredRange;
}

void AvatarTracker::TakeRayResult()
{
  if (m_RayPoint < 0)
    return;
  const uint32_t bit = 1u << m_RayPoint;
  // A hit counts as a blocked line of sight and clears the bit of this point. The other bits keep
  // their older results.
  m_VisibleBits = m_Ray->m_HasHit ? m_VisibleBits & ~bit : m_VisibleBits | bit;
}

void AvatarTracker::LaunchRay(const VisObject3D_cl& observer, int point)
{
  m_Ray->Aim(observer.GetPosition(), GetPointPosition(point), &observer, m_Avatar.Get());
  vPhysXModule::Get()->EnqueueRaycast(m_Ray.get());
  m_RayPoint = point;
  m_NextPoint = (point + 1) % static_cast<int>(m_BodyPoints.size());
}

void AvatarTracker::DrawDebug(const VisObject3D_cl& observer) const
{
  constexpr hkvVec3 kTextOffset(0.0f, 0.0f, 100.0f);
  constexpr VColorRef kMagenta(255, 0, 255);
  const hkvVec3 reach = observer.GetDirection() * std::sqrt(m_SquaredRange);
  GetDebugPrimitives().AddCone(observer.GetPosition(), observer.GetPosition() + reach, m_ViewAngle);
  std::string bits;
  for (size_t i = 0; i < m_BodyPoints.size(); ++i)
    bits += m_VisibleBits & (1u << i) ? '1' : '0';
  GetDebugPrimitives().AddText(bits.c_str(), kMagenta, 0.0f, observer.GetPosition() + kTextOffset);
}
