#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <optional>
#include <vector>

class Avatar;
class VParticleWallmark;
class VaelAnnotationBox;
struct VisPhysicsHit_t;

enum class CoverKind : uint8_t
{
  Cover = 0,    // a place at a wall
  Position = 1  // a place on free ground
};

// A place that the avatar can go to. The ".editorsampling" files hold it as it lies in memory.
struct CoverCandidate
{
  CoverKind kind = CoverKind::Cover;
  bool isValid = false;
  uint16_t reserved = 0;
  hkvVec3 wallPoint;
  hkvVec3 wallNormal;   // away from the wall
  hkvVec3 coverPoint;   // before the wall, at the height of the wall point
  hkvVec3 groundPoint;  // below it
  hkvVec3 target;       // where the avatar goes
  hkvVec3 side;         // along the wall, to the left of one who faces it
};
static_assert(sizeof(CoverCandidate) == 76);

// Finds where the avatar can take cover or leap to, with tests against the physics scene and the annotation boxes of
// the level. Zones that are still loading count as empty. Distances are centimetres, angles degrees.
class CoverFinder : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  CoverFinder();
  ~CoverFinder() override;
  static void CoverFinder_BuildVarList(VARIABLE_LIST& list);

  void Init();    // reads "CoverFinder\coverfinder.xml"
  void Update();  // once a frame, while the game is played

  // Answers of the last update; invalid when nothing was searched for or found
  const CoverCandidate& GetMainTarget() const { return m_MainTarget; }            // before the camera
  const CoverCandidate& GetCoverDashTarget() const { return m_CoverDashTarget; }  // near the avatar, where it moves to
  void RequestCoverDash() { m_IsCoverDashRequested = true; }                      // of the next update

  // Immediate tests
  bool IsPathFree(const hkvVec3& target) const;  // of the avatar's straight way
  // The next place along the wall of the candidate. A positive distance is to the right of one who faces it.
  bool FindSneakPosition(CoverCandidate& cover, float distance);
  // The number of shapes in the avatar's capsule, whose feet are at the point. The lowered capsule starts higher.
  int TestCapsule(const hkvVec3& point, bool isLowered = false, bool draws = false, float radiusScale = 1.0f) const;
  bool IsInsideAllowedArea(const hkvVec3& point) const;

  // Boxes that allow or forbid places
  void AddAnnotationBox(VaelAnnotationBox& box);
  void RemoveAnnotationBox(VaelAnnotationBox& box);

  // Every cover of the current zone, shown as decals and kept in a file beside the zone (EditorSampling.cpp)
  void CalculateEditorSampling();
  void LoadEditorSampling();

private:
  using Candidates = std::vector<CoverCandidate>;
  class SamplingTask;

  // Searches
  void SearchBeforeCamera(const Avatar& avatar, float rayLength);
  void ScatterRays(const hkvVec3& camera, const hkvVec3& direction, float rayLength);
  void SearchCoverDash(const Avatar& avatar);
  void CastWallRay(const hkvVec3& start, const hkvVec3& end, bool isMiddle = false);
  bool IsWall(const hkvVec3& normal) const;
  bool IsStillVisible(const CoverCandidate& last) const;
  void ChooseCoverTarget();
  void ChoosePositionTarget();
  const CoverCandidate& ChooseResult(bool prefersCover) const;

  // Tests of candidates (CoverTests.cpp)
  CoverCandidate MakeCandidate(const VisPhysicsHit_t& wall) const;
  bool FindGround(CoverCandidate& candidate) const;
  void FilterByGround();
  void FilterByRange(const Avatar& avatar);
  void FilterPlaces();  // free, allowed, and at a wall that is solid and wide enough
  bool PlaceOnGround(CoverCandidate& candidate) const;
  bool HasSolidWall(const CoverCandidate& candidate) const;
  bool IsWallWide(const CoverCandidate& candidate) const;

  // Sneaking along a wall (SneakTest.cpp)
  std::optional<CoverCandidate> FindWallBeside(const CoverCandidate& cover, float distance);
  bool GoesOn(const CoverCandidate& corner, float distance) const;
  std::optional<CoverCandidate> FindSneakWall(const hkvVec3& start, const hkvVec3& end, const hkvVec3& side,
                                              float minAngle, float maxAngle);

  void ShowSampling();

  // Properties
  float WallDistance = 31.0f;
  float UniqueRayMinDistanceSquared = 1.0f;
  float MaxWallRayNormalAberration = 0.01f;
  float MaxGroundRayDistance = 250.0f;
  float OverlapCapsuleRadius = 30.9f;
  float OverlapCapsuleHeight = 118.6f;  // not read: the capsule is as high as four radii
  float OverlapGroundOffsetNormal = 1.0f;
  float OverlapGroundOffsetStair = 26.0f;
  float OverlapWallSolidRadius = 5.0f;
  float OverlapWallSolidOffsetLow = 10.0f;
  float OverlapWallSolidOffsetMiddle = 30.0f;
  float OverlapWallSolidOffsetHigh = 50.0f;
  float SneakTestMoveTowardsWall = 5.0f;
  float SneakTestMoveAwayFromWall = 5.0f;
  float SneakTestMoveDiscance1 = 65.0f;
  float SneakTestMoveDiscance2 = 75.0f;
  float WidthTest = 40.0f;
  float LinearWallMinAngle = 0.0f;
  float LinearWallMaxAngle = 45.0f;
  float RoundWallMinAngle = 10.0f;
  float RoundWallMaxAngle = 85.0f;
  bool UseParallelWallRays = true;
  int ScatterHorizontal = 2;
  int ScatterVertical = 2;
  float ScatterWidth = 50.0f;
  float ScatterHeight = 50.0f;

  // The running search
  Candidates m_Candidates;
  std::vector<hkvVec3> m_GroundHits;
  hkvVec3 m_MiddleHit;             // where the ray in the middle of the picture ended
  bool m_IsAiming = false;         // a leap or another skill
  bool m_IsChangingCover = false;  // from the present one to the next, without a skill
  float m_Range = 0.0f;            // of the skill

  // The last choices, which are kept as long as they serve
  CoverCandidate m_CoverTarget;
  CoverCandidate m_PositionTarget;
  bool m_IsCoverChanged = false;
  bool m_IsPositionChanged = false;

  CoverCandidate m_MainTarget;
  CoverCandidate m_CoverDashTarget;
  bool m_IsCoverDashRequested = false;

  std::vector<VaelAnnotationBox*> m_AnnotationBoxes;  // in the order of their registration
  std::vector<VSmartPtr<VParticleWallmark>> m_Decals;
  int m_FirstProfilingElement = 0;
};
