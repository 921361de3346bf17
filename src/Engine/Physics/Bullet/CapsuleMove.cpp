#include "Engine/Physics/Bullet/CapsuleMove.h"

#include <algorithm>

namespace
{
constexpr int kMaxSlides = 4;
constexpr float kWalkableNormalZ = 0.7f;  // slopes of up to 45 degrees
constexpr float kWallNormalZ = 0.05f;
constexpr float kBackOff = 0.12f;  // distance from obstacles in cm; Bullet takes anything within 0.1 for a touch
constexpr float kSmallestMotion = 0.001f;
constexpr hkvVec3 kUpward(0, 0, 1);

btTransform GetUprightPose(const hkvVec3& center)
{
  return btTransform(btMatrix3x3::getIdentity(), ToBullet(center));
}
}

CapsuleMove::CapsuleMove(PhysicsWorld& world, const Settings& settings, const hkvVec3& center,
                         const ActorFilter& filter)
    : m_World(world),
      m_Settings(settings),
      m_Filter(filter),
      m_Center(center)
{}

float CapsuleMove::GetFeetHeight() const
{
  return m_Center.z - 0.5f * m_Settings.height - m_Settings.radius - m_Settings.groundClearance;
}

hkvVec3 CapsuleMove::FindWayOutOfKinematicBodies() const
{
  btCapsuleShapeZ shape(m_Settings.radius * kMetresPerUnit, m_Settings.height * kMetresPerUnit);
  const auto isKinematicBody = [this](const BulletActor& actor) {
    return actor.GetRole() == ActorRole::Body && actor.GetMode() == PhysicsMode::Kinematic && m_Filter(actor);
  };
  hkvVec3 way;
  for (const ShapeContact& contact : FindOverlaps(m_World, shape, GetUprightPose(m_Center), isKinematicBody))
    way += Flatten(contact.normal) * contact.depth;
  return way;
}

// Sweeps the capsule with its lower end lifted. A capsule that is shorter than the lift is lifted as a whole.
std::optional<ShapeContact> CapsuleMove::FindObstacle(const hkvVec3& center, float lift, const hkvVec3& motion) const
{
  constexpr float kGrazing = -0.002f;  // cosine between the motion and the normal of a surface that it runs along
  const float height = std::max(0.0f, m_Settings.height - lift);
  const btCapsuleShapeZ shape(m_Settings.radius * kMetresPerUnit, height * kMetresPerUnit);
  const hkvVec3 liftedCenter = center + kUpward * (lift + 0.5f * (height - m_Settings.height));
  for (const ShapeContact& hit : SweepShape(m_World, shape, GetUprightPose(liftedCenter), motion, m_Filter))
  {
    if (hit.normal.Dot(motion) < kGrazing * motion.GetLength())
      return hit;
  }
  return std::nullopt;
}

// Sideways

CapsuleMove::Slide CapsuleMove::SlideAlongWalls(float lift, const hkvVec3& motion) const
{
  Slide slide{m_Center, {}};
  hkvVec3 rest = motion;
  for (int i = 0; i < kMaxSlides && !rest.IsZero(kSmallestMotion); ++i)
  {
    const std::optional<ShapeContact> hit = FindObstacle(slide.center, lift, rest);
    if (!hit)
    {
      slide.center += rest;
      break;
    }
    const hkvVec3 wallNormal = Flatten(hit->normal).GetNormalized();
    slide.center += rest * hit->fraction + wallNormal * kBackOff;
    slide.obstacles.push_back(*hit);
    rest = (rest - wallNormal * rest.Dot(wallNormal)) * (1.0f - hit->fraction);
    if (rest.Dot(motion) <= 0.0f)  // a corner
      break;
  }
  return slide;
}

// Moves horizontally. If a low obstacle, which may be a step, stops the move, a second try goes over it.
void CapsuleMove::MoveSideways(const hkvVec3& motion)
{
  constexpr float kGain = 0.05f;  // cm that the second try must gain
  m_Lift = 0.0f;
  Slide slide = SlideAlongWalls(0.0f, motion);
  const auto isLow = [](const ShapeContact& hit) { return hit.normal.z >= kWallNormalZ; };
  if (std::ranges::any_of(slide.obstacles, isLow))
  {
    const float lift = m_Settings.stepHeight;
    Slide lifted = SlideAlongWalls(lift, motion);
    const std::vector<ShapeContact> below = ProbeBelow(lifted.center, lift, 0.0f);
    if ((lifted.center - slide.center).Dot(motion.GetNormalized()) > kGain &&
        (below.empty() || CanStandOn(below.front())))
    {
      slide = std::move(lifted);
      m_Lift = lift;
    }
  }
  m_Center = slide.center;
  m_Obstacles = std::move(slide.obstacles);
}

// Up and down

// Sweeps the capsule's lower end downwards, from the lift above its place to the depth below it. Ignores walls.
std::vector<ShapeContact> CapsuleMove::ProbeBelow(const hkvVec3& center, float lift, float depth) const
{
  const btSphereShape lowerEnd(m_Settings.radius * kMetresPerUnit);
  const hkvVec3 start = center + kUpward * (lift - 0.5f * m_Settings.height);
  std::vector<ShapeContact> hits =
      SweepShape(m_World, lowerEnd, GetUprightPose(start), kUpward * -(lift + depth), m_Filter);
  std::erase_if(hits, [](const ShapeContact& hit) { return hit.normal.z < kWallNormalZ; });
  return hits;
}

// Returns whether the capsule can stand at the contact. The edge of a step touches the capsule at a steep angle, so the
// test looks at the surface just behind the edge.
bool CapsuleMove::CanStandOn(const ShapeContact& contact) const
{
  constexpr float kTolerance = 0.5f, kBehindEdge = 1.5f, kReach = 3.0f;
  if (contact.actor->GetRole() == ActorRole::Controller ||
      contact.point.z > GetFeetHeight() + m_Settings.stepHeight + kTolerance)
    return false;
  if (contact.normal.z >= kWalkableNormalZ)
    return true;
  const hkvVec3 behind = contact.point - Flatten(contact.normal).GetNormalized() * kBehindEdge;
  const auto surface = CastClosestRay(m_World, behind + kUpward * kReach, behind - kUpward * kReach,
                                      [&contact](const BulletActor& actor) { return &actor == contact.actor; });
  return surface && surface->normal.z >= kWalkableNormalZ;
}

void CapsuleMove::MoveVertically(float distance, float settleDistance)
{
  constexpr float kTolerance = 0.2f;  // cm; keeps a standing capsule on its ground
  m_Ground.reset();
  if (distance > 0.0f)
    SlideVertically(distance);
  const float depth = m_Settings.groundClearance + std::max(-distance, 0.0f) + settleDistance + kTolerance;
  for (const ShapeContact& hit : ProbeBelow(m_Center, m_Lift, depth))
  {
    if (!CanStandOn(hit))
      continue;
    // The contact gives a more exact height than the sweep's fraction.
    const float lowerEndHeight = hit.point.z + hit.normal.z * m_Settings.radius;
    m_Center.z = lowerEndHeight + 0.5f * m_Settings.height + m_Settings.groundClearance;
    m_Ground = hit;
    return;
  }
  if (distance < 0.0f)
    SlideVertically(distance);
}

// A falling capsule slips off steep slopes and other characters; a rising one stops.
void CapsuleMove::SlideVertically(float distance)
{
  hkvVec3 rest = kUpward * distance;
  for (int i = 0; i < kMaxSlides && !rest.IsZero(kSmallestMotion); ++i)
  {
    const std::optional<ShapeContact> hit = FindObstacle(m_Center, 0.0f, rest);
    if (!hit)
    {
      m_Center += rest;
      return;
    }
    m_Center += rest * hit->fraction + hit->normal * kBackOff;
    m_Obstacles.push_back(*hit);
    rest = (rest - hit->normal * rest.Dot(hit->normal)) * (1.0f - hit->fraction);
    if (distance > 0.0f || rest.z > 0.0f)
      return;
  }
}
