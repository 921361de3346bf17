/*
 * Finds places the avatar can leap or dash to: covers at walls and free ground. Update sets the
 * range and the mode, serves a requested cover dash and, while the avatar aims, lures or is in
 * cover, runs SearchInView. That search sets m_MiddleHit, the point the player looks at, gathers
 * covers in m_Candidates and ground points in m_GroundHits, filters them and picks the ones
 * nearest to m_MiddleHit. SearchCoverDash picks by angle instead. Both use m_Candidates as scratch
 * space and clear it first.
 */
#include "Game/Entities/Cover/CoverFinder.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/Entities/VaelAnnotationBox.h"
#include "Game/World/VaelGame.h"
#include "Game/World/VaelTechLevel.h"

#include <algorithm>
#include <limits>
#include <utility>

V_DEFINE_CLASS(CoverFinder, VisTypedEngineObject_cl, GameModule);
V_REGISTER_VARIABLES(CoverFinder, CoverFinder_BuildVarList, "Finds covers and places to leap to");

void CoverFinder::CoverFinder_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&CoverFinder::WallDistance>("WallDistance", "31", "Distance of avatar pos to the wall");
  // The distance is entered squared: for 3 units, the value is 9.
  list.Add<&CoverFinder::UniqueRayMinDistanceSquared>(
      "UniqueRayMinDistanceSquared", "1",
      "Min distance (squared) of the x/y start position of the ground ray to be unique. Rays below this distance will "
      "be thrown away...");
  list.Add<&CoverFinder::MaxWallRayNormalAberration>("MaxWallRayNormalAberration", "0.01",
                                                     "Max aberration of the wall-ray hit.vImpactNormal.z from 0.0f");
  list.Add<&CoverFinder::MaxGroundRayDistance>("MaxGroundRayDistance", "250", "Max distance of ground-ray raycast");
  list.Add<&CoverFinder::OverlapCapsuleRadius>("OverlapCapsuleRadius", "30.9",
                                               "Radius of the overlap capsule used as avatar shape");
  list.Add<&CoverFinder::OverlapCapsuleHeight>("OverlapCapsuleHeight", "118.6",
                                               "Height of the overlap capsule used as avatar shape");
  list.Add<&CoverFinder::OverlapGroundOffsetNormal>("OverlapGroundOffsetNormal", "1",
                                                    "Ground height offset for overlap test (normal)");
  list.Add<&CoverFinder::OverlapGroundOffsetStair>("OverlapGroundOffsetStair", "26",
                                                   "Ground height offset for overlap test (stair)");
  list.Add<&CoverFinder::OverlapWallSolidRadius>("OverlapWallSolidRadius", "5",
                                                 "Radius of the sphere for the wall solid overlap test");
  list.Add<&CoverFinder::OverlapWallSolidOffsetLow>(
      "OverlapWallSolidOffsetLow", "10",
      "Height offset for the sphere pos for 1st the wall solid overlap test (low pos)");
  list.Add<&CoverFinder::OverlapWallSolidOffsetMiddle>(
      "OverlapWallSolidOffsetMiddle", "30",
      "Height offset for the sphere pos for 2st the wall solid overlap test (middle pos)");
  list.Add<&CoverFinder::OverlapWallSolidOffsetHigh>(
      "OverlapWallSolidOffsetHigh", "50",
      "Height offset for the sphere pos for 3st the wall solid overlap test (high pos)");
  list.Add<&CoverFinder::SneakTestMoveTowardsWall>(
      "SneakTestMoveTowardsWall", "5",
      "Try to move towards wall while sneeking - used to follow notches and stuff in walls");
  list.Add<&CoverFinder::SneakTestMoveAwayFromWall>(
      "SneakTestMoveAwayFromWall", "5",
      "Try to move away from wall while sneeking - used to follow notches and stuff in walls");
  list.Add<&CoverFinder::SneakTestMoveDiscance1>("SneakTestMoveDiscance1", "65", "Sneak distance for first ray");
  list.Add<&CoverFinder::SneakTestMoveDiscance2>("SneakTestMoveDiscance2", "75", "Sneak distance for second ray");
  list.Add<&CoverFinder::WidthTest>("WidthTest", "40",
                                    "Units to go left _and_ right for width test (so the cover actually needs to be at "
                                    "least two times as big as this value)");
  list.Add<&CoverFinder::LinearWallMinAngle>("LinearWallMinAngle", "0",
                                             "Min wall hit normal angle diff in degrees for linear wall test");
  list.Add<&CoverFinder::LinearWallMaxAngle>("LinearWallMaxAngle", "45",
                                             "Max wall hit normal angle diff in degrees for linear wall test");
  list.Add<&CoverFinder::RoundWallMinAngle>("RoundWallMinAngle", "10",
                                            "Min wall hit normal angle diff in degrees for round wall test");
  list.Add<&CoverFinder::RoundWallMaxAngle>("RoundWallMaxAngle", "85",
                                            "Max wall hit normal angle diff in degrees for round wall test");
  list.Add<&CoverFinder::UseParallelWallRays>("UseParallelWallRays", "TRUE",
                                              "Use parallel rays to find cover positions");
  list.Add<&CoverFinder::ScatterHorizontal>(
      "ScatterHorizontal", "2", "Number of rays to send to the top _and_ to the bottom beside the original middle one");
  list.Add<&CoverFinder::ScatterVertical>(
      "ScatterVertical", "2", "Number of rays to send to the left _and_ to the right beside the original middle one");
  // This is the spacing between neighbouring rays, not the total width. With ScatterHorizontal = 2
  // and a width of 50, the outermost rays end 100 units beside the middle one.
  list.Add<&CoverFinder::ScatterWidth>("ScatterWidth", "50",
                                       "Distance at the rayEndPos of the scattered horizontal rays");
  list.Add<&CoverFinder::ScatterHeight>("ScatterHeight", "50",
                                        "Distance at the rayEndPos of the scattered vertical rays");
}

// Life

CoverFinder::CoverFinder() = default;
CoverFinder::~CoverFinder() = default;

void CoverFinder::Init()
{
  // A component that is already there is kept, so its file isn't replaced by the default.
  if (!FindComponent<VaelTechLevel>())
  {
    auto* values = new VaelTechLevel;
    values->m_File = "CoverFinder\\coverfinder.xml";
    AddComponent(values);
  }
  m_FirstProfilingElement = VisProfiling_cl::AllocateElements(kCoverProfilingCount);
  std::vector<VisProfiling_cl::Element> elements;
  // The size of the list numbers the names: "all" gets the first allocated element, "wallray" the
  // next one. The order must therefore match the offsets used when profiling; SearchInView uses
  // the first element for "all".
  for (const char* name : {"all", "wallray", "groundray", "overlap", "wallsolid", "width"})
    elements.push_back({name, m_FirstProfilingElement + static_cast<int>(elements.size())});
  VisProfiling_cl::AddGroup("CoverFinder", elements);
}

void CoverFinder::AddAnnotationBox(VaelAnnotationBox& box)
{
  // Keeps each box in the list only once, so that one removal is enough. The list holds plain
  // pointers, so a box has to be removed before it is destroyed.
  RemoveAnnotationBox(box);
  m_AnnotationBoxes.push_back(&box);
}

void CoverFinder::RemoveAnnotationBox(VaelAnnotationBox& box)
{
  std::erase(m_AnnotationBoxes, &box);
}

// Excluding boxes have priority over including ones. If a level has no boxes, everything is allowed.
bool CoverFinder::IsInsideAllowedArea(const hkvVec3& point) const
{
  const auto isInside = [&](AnnotationBoxType type) {
    return std::ranges::any_of(m_AnnotationBoxes, [&](const VaelAnnotationBox* box) {
      return box->m_eBoxType == type && box->ContainsPoint(point);
    });
  };
  // As soon as there is a box, a point must lie in an including one. A point that lies in both
  // kinds is refused.
  return m_AnnotationBoxes.empty() || (!isInside(kAnnotationBox_Exclude) && isInside(kAnnotationBox_Include));
}

// Frame

void CoverFinder::Update()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "\t\tCoverFinder");
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  if (!avatar)
    return;
  const VProfilingScope profiling(element);
  const SkillManager& skills = avatar->GetSkillManager();
  const Skill* lure = skills.GetSkill("shadow_lure");
  m_IsAiming = avatar->IsAimingLeap();
  // Aiming a leap takes precedence over a selected lure, and the range then comes from the leap.
  const bool isLuring = lure && skills.GetSelectedSkill() == lure && !m_IsAiming;
  const Skill* skill = isLuring ? lure : skills.GetSkill("shadow_leap");
  // Without the skill the range is 0.
  m_Range = skill ? skill->GetMaxDistance() : 0.0f;

  // Both results are made invalid before searching, so a frame without a search doesn't leave an
  // old target in force.
  m_CoverDashTarget.isValid = false;
  // Reads and resets the request in one step: each request gets one search, whether or not it
  // finds a cover.
  if (std::exchange(m_IsCoverDashRequested, false))
    SearchCoverDash(*avatar);
  m_MainTarget.isValid = false;
  // Makes ChooseMainTarget prefer covers, since the avatar is moving from one cover to the next.
  m_IsChangingCover = avatar->IsInCover() && !m_IsAiming && !isLuring;
  // The search uses the camera without a test, so it must exist here.
  if (GetMainCamera() && (m_IsAiming || avatar->IsInCover() || isLuring))
    SearchInView(*avatar);
}

// The search in the player's view

void CoverFinder::SearchInView(const Avatar& avatar)
{
  const VProfilingScope profiling(m_FirstProfilingElement);
  m_Candidates.clear();
  m_GroundHits.clear();
  const VisContextCamera_cl& camera = *GetMainCamera();
  // Has to come first: it sets m_MiddleHit, from which AddGroundOnWay measures its way and by
  // which the choices below are ranked.
  ScatterRays(avatar, camera);
  // An enemy in view replaces the ground on the way altogether and moves m_MiddleHit to himself.
  // This applies only while aiming.
  if (!m_IsAiming || !AddGroundAroundEnemy(avatar, camera))
    AddGroundOnWay(avatar, camera);
  FilterByGround();
  // The last choices compete again, so a place that this frame's rays happen to miss can still
  // win. They join after FilterByGround, but have to pass the two filters below like the others.
  if (IsStillVisible(m_CoverTarget))
    m_Candidates.push_back(m_CoverTarget);
  if (IsStillVisible(m_PositionTarget))
    m_GroundHits.push_back(m_PositionTarget.target);
  FilterByRange(avatar);
  FilterPlaces();
  ChooseCoverTarget();
  ChoosePositionTarget();
  m_MainTarget = ChooseMainTarget();
}

constexpr float kShortestLeap = 120.0f;  // what is nearer to the avatar is no goal

// Returns the number of grid steps to the next wall.
static int CountFreeSteps(const hkvVec3& start, const hkvVec3& step, int count)
{
  const std::optional<VisPhysicsHit_t> hit = CastCoverRay(start, start + step * static_cast<float>(count));
  // Rounds down, so that no ray starts inside the wall: with 2 steps and a hit at 0.7 of the way,
  // 1.4 becomes 1 step.
  return hit ? static_cast<int>(hit->fraction * static_cast<float>(count)) : count;
}

// The player looks past what is at arm's length, such as a doorpost: of the rays that find a goal, the one nearest to
// the crosshair tells where he looks.
void CoverFinder::ScatterRays(const Avatar& avatar, const VisContextCamera_cl& camera)
{
  // Must exceed the largest sum of squares below. With 2 steps to each side that is 2 * 2 + 2 * 2
  // = 8.
  constexpr int kNoGoal = 1000;  // puts a ray behind all others
  const hkvVec3& direction = camera.GetDirection();
  const hkvVec3 start = camera.GetPosition() + direction;
  // The range counts from the avatar, but the rays start at the camera. With a range of 1000 and
  // the camera 300 away from him, they are 1300 long.
  const hkvVec3 end = start + direction * (m_Range + camera.GetPosition().GetDistanceTo(avatar.GetPosition()));
  // Swapping x and y and negating one gives a level vector at a right angle to the view.
  const hkvVec3 side = hkvVec3(direction.y, -direction.x, 0.0f).GetNormalized() * ScatterWidth;
  const hkvVec3 up(0.0f, 0.0f, ScatterHeight);
  const int right = CountFreeSteps(start, side, ScatterHorizontal);
  const int left = CountFreeSteps(start, -side, ScatterHorizontal);
  const int above = CountFreeSteps(start, up, ScatterVertical);
  const int below = CountFreeSteps(start, -up, ScatterVertical);
  int leastAside = std::numeric_limits<int>::max();
  // With 2 free steps on each side this makes 5 * 5 = 25 rays. The middle ray is among them even
  // if there are walls on all sides, because a count of 0 still leaves i = j = 0.
  for (int i = -left; i <= right; ++i)
  {
    for (int j = -below; j <= above; ++j)
    {
      const hkvVec3 offset = side * static_cast<float>(i) + up * static_cast<float>(j);
      // Parallel rays are shifted as a whole; otherwise they fan out from a single point and only
      // their ends are shifted.
      const hkvVec3 seen = CastWallRay(UseParallelWallRays ? start + offset : start, end + offset);
      // A hit is a goal if it lies far enough beyond the avatar along the view, or if he could
      // stand there. A doorpost beside him is neither.
      const bool isGoal = (seen - avatar.GetPosition()).Dot(direction) > kShortestLeap || IsFreeGround(seen);
      // A goal one step right and one step down ranks 2 and beats a middle ray without a goal,
      // which ranks 1000. If no ray finds a goal, the middle one wins.
      const int aside = i * i + j * j + (isGoal ? 0 : kNoGoal);
      if (aside >= leastAside)
        continue;
      leastAside = aside;
      m_MiddleHit = seen;
    }
  }
}

// Returns the point of the enemy's body at which the player looks.
static std::optional<hkvVec3> FindPointInView(const Enemy& enemy, const VisContextCamera_cl& camera)
{
  constexpr float kHalfWidth = 35.0f, kHeight = 195.0f;
  const float distance = Flatten(enemy.GetPosition() - camera.GetPosition()).GetLength();
  const float speed = Flatten(camera.GetDirection()).GetLength();
  // A view straight up or down has no horizontal part, and the division below would fail.
  if (!enemy.IsActive() || !enemy.IsVisible() || speed <= 0.0f)
    return std::nullopt;
  // Follows the view until it is as far away horizontally as the enemy. For a direction of (0.8,
  // 0, -0.6) and a distance of 400, the factor is 400 / 0.8 = 500, and the point lies 300 below
  // the camera.
  const hkvVec3 point = camera.GetPosition() + camera.GetDirection() * (distance / speed);
  const hkvVec3 offset = point - enemy.GetPosition();
  // The body is taken as an upright cylinder that stands on the enemy's position.
  const bool isOnBody = Flatten(offset).GetLength() < kHalfWidth && offset.z > 0.0f && offset.z < kHeight;
  return isOnBody && !CastCoverRay(camera.GetPosition(), point) ? std::optional(point) : std::nullopt;
}

// The rays pass through people. A player who looks at an enemy wants to leap to him, though, and not to a wall far
// behind him, or nowhere if there is only the sky. Returns false if there is no enemy within reach.
bool CoverFinder::AddGroundAroundEnemy(const Avatar& avatar, const VisContextCamera_cl& camera)
{
  constexpr float kArmLength = 90.0f, kTurn = 45.0f, kFullTurn = 360.0f;
  constexpr float kTowardsBack = 20.0f;  // prefers his back, unless the player looks at one of his sides
  constexpr hkvVec3 kStep(0.0f, 0.0f, 50.0f);
  const float avatarDistance = Flatten(avatar.GetPosition() - camera.GetPosition()).GetLength();
  const Enemy* nearest = nullptr;
  float nearestDistance = std::numeric_limits<float>::max();
  for (const Enemy& enemy : EnemyRange())
  {
    const float distance = Flatten(enemy.GetPosition() - camera.GetPosition()).GetLength();
    // Skips enemies beside or before the avatar as seen from the camera, those behind a nearer one
    // that was already found, and those out of reach. The first two tests use level distances, the
    // last one the full distance.
    if (distance < avatarDistance + kShortestLeap || distance > nearestDistance ||
        enemy.GetPosition().GetDistanceTo(avatar.GetPosition()) > m_Range)
      continue;
    if (const std::optional<hkvVec3> point = FindPointInView(enemy, camera))
    {
      nearest = &enemy;
      nearestDistance = distance;
      // Moves the point against the direction he faces, so places behind him rank as nearer when
      // the ground is chosen.
      m_MiddleHit = *point - enemy.GetDirection() * kTowardsBack;
    }
  }
  // Tries 360 / 45 = 8 places around him, and none if no enemy was found.
  for (float angle = 0.0f; nearest && angle < kFullTurn; angle += kTurn)
  {
    const hkvVec3 place = nearest->GetPosition() + RotateAroundUpAxis({kArmLength, 0.0f, 0.0f}, angle);
    if (CastCoverRay(nearest->GetPosition() + kStep, place + kStep))  // the place may be inside something hollow
      continue;
    // Accepts ground up to 50 units above or below his feet. At a ledge, the ray finds nothing and
    // the place is dropped.
    if (const std::optional<VisPhysicsHit_t> ground = CastCoverRay(place + kStep, place - kStep))
      m_GroundHits.push_back(ground->point);
  }
  // This is true even if all places around him were rejected; SearchInView then adds no ground on
  // the way.
  return nearest != nullptr;
}

// Adds the ground between the avatar and what the player looks at. That may be out of reach, or something may stand
// where he would land; then he leaps towards it, as far as he can. The player must see the place.
void CoverFinder::AddGroundOnWay(const Avatar& avatar, const VisContextCamera_cl& camera)
{
  constexpr float kStep = 50.0f;
  constexpr hkvVec3 kDown(0.0f, 0.0f, -700.0f);  // from a balcony, too
  constexpr hkvVec3 kChest(0.0f, 0.0f, 100.0f);
  const hkvVec3 way = m_MiddleHit - camera.GetPosition();
  const hkvVec3 direction = way.GetNormalized();
  // Measured along the view, so that it can be compared with the distances in the loop.
  const float avatarDistance = (avatar.GetPosition() - camera.GetPosition()).Dot(direction);
  // Walks back from the seen point, starting one step before it to keep off the wall. With a way
  // of 600 and the avatar at 200, it tests 550, 500, 450, 400 and 350, since 300 is not beyond 200
  // + 120.
  for (float distance = way.GetLength() - kStep; distance > avatarDistance + kShortestLeap; distance -= kStep)
  {
    const hkvVec3 point = camera.GetPosition() + direction * distance;
    const std::optional<VisPhysicsHit_t> ground = CastCoverRay(point, point + kDown);
    // Visibility is tested at chest height, so ground behind a low wall still counts.
    if (ground && !CastCoverRay(camera.GetPosition(), ground->point + kChest))
      m_GroundHits.push_back(ground->point);
  }
}

// True if the last choice is still on the screen and not hidden.
bool CoverFinder::IsStillVisible(const CoverCandidate& last) const
{
  // The validity comes first because an invalid candidate may still hold an old position.
  if (!last.isValid || !IsInPicture(last.target))
    return false;
  const hkvVec3& camera = GetMainCamera()->GetPosition();
  const hkvVec3 low = last.target + hkvVec3(0.0f, 0.0f, OverlapGroundOffsetNormal);
  // One visible point is enough. With the default offsets, the points are 1 and 27 units above the
  // ground, so a low step in front doesn't hide the place.
  return !CastCoverRay(camera, low) || !CastCoverRay(camera, low + hkvVec3(0.0f, 0.0f, OverlapGroundOffsetStair));
}

// Chooses the cover nearest to the middle of the picture.
void CoverFinder::ChooseCoverTarget()
{
  float nearest = std::numeric_limits<float>::max();
  m_CoverTarget.isValid = false;
  for (const CoverCandidate& candidate : m_Candidates)
  {
    const float distance = candidate.target.GetDistanceTo(m_MiddleHit);
    // At equal distance, the later candidate wins.
    if (distance > nearest)
      continue;
    nearest = distance;
    m_CoverTarget = candidate;
  }
}

bool CoverFinder::IsFreeGround(const hkvVec3& point) const
{
  // The capsule is lifted a little, so that the ground it stands on doesn't count as an overlap.
  return TestCapsule(point + hkvVec3(0.0f, 0.0f, OverlapGroundOffsetNormal)) == 0 && IsInsideAllowedArea(point);
}

// Chooses the free ground nearest to the middle of the picture.
void CoverFinder::ChoosePositionTarget()
{
  // Sorting first means that the capsule test runs only until the first free place is found, not
  // for every point.
  std::ranges::stable_sort(m_GroundHits, {}, [this](const hkvVec3& point) { return point.GetDistanceTo(m_MiddleHit); });
  const auto place = std::ranges::find_if(m_GroundHits, [this](const hkvVec3& point) { return IsFreeGround(point); });
  // The previous choice can be dropped here, because SearchInView has already copied its position
  // into m_GroundHits if it still counts.
  m_PositionTarget = {};
  m_PositionTarget.kind = CoverKind::Position;
  m_PositionTarget.isValid = place != m_GroundHits.end();
  if (m_PositionTarget.isValid)
    m_PositionTarget.target = *place;
}

const CoverCandidate& CoverFinder::ChooseMainTarget() const
{
  // With only one valid target, that one is the answer. With none, the invalid position is
  // returned, so users of m_MainTarget have to test isValid.
  if (!m_PositionTarget.isValid || !m_CoverTarget.isValid)
    return m_CoverTarget.isValid ? m_CoverTarget : m_PositionTarget;
  const bool isCoverNearer =
      m_CoverTarget.target.GetDistanceTo(m_MiddleHit) < m_PositionTarget.target.GetDistanceTo(m_MiddleHit);
  // At equal distance the position wins, unless the avatar is changing cover; then a valid cover
  // wins at any distance.
  return isCoverNearer || m_IsChangingCover ? m_CoverTarget : m_PositionTarget;
}

// The search for a cover near the avatar

// Finds the cover that lies straightest ahead of the avatar's steps or, while he stands, of the view.
void CoverFinder::SearchCoverDash(const Avatar& avatar)
{
  constexpr int kRaysPerSide = 5;
  const VisContextCamera_cl* camera = GetMainCamera();
  hkvVec3 direction = avatar.GetDesiredMove();
  if (direction.IsZero() && camera)
    direction = camera->GetDirection();
  // The height is dropped, so the rays stay level even if the camera looks down.
  direction = Flatten(direction).GetNormalized();
  const hkvVec3 origin = avatar.GetPosition() + hkvVec3(0.0f, 0.0f, OverlapWallSolidOffsetMiddle);
  const hkvVec3 way = direction * avatar.m_Properties.CoverDashDistanceMax;
  const hkvVec3 across = hkvVec3(-direction.y, direction.x, 0.0f) * avatar.m_Properties.CoverLTdeltaX;
  m_Candidates.clear();
  // Sends 11 rays from one point, whose ends lie side by side. With a CoverLTdeltaX of 20, the
  // outermost ones end 5 * 20 = 100 units aside.
  for (int i = -kRaysPerSide; i <= kRaysPerSide; ++i)
    CastWallRay(origin, origin + way + across * static_cast<float>(i));
  // The reach is limited by the length of the rays here, so FilterByRange with the skill's range
  // isn't applied.
  FilterByGround();
  FilterPlaces();
  // No angle between two vectors is larger, so the first candidate is always accepted. Without
  // candidates, the target stays invalid, as Update has set it.
  float smallestAngle = 180.0f;
  for (const CoverCandidate& candidate : m_Candidates)
  {
    // Compares level directions, so a cover that is higher or lower than the origin isn't at a
    // disadvantage.
    const float angle = direction.GetAngleBetween(Flatten(candidate.target - origin));
    if (angle > smallestAngle)
      continue;
    smallestAngle = angle;
    m_CoverDashTarget = candidate;
  }
}
