#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Physics/Raycast.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <optional>
#include <vector>

class Avatar;
class VParticleWallmark;
class VisContextCamera_cl;
class VaelAnnotationBox;

enum class CoverKind : uint8_t
{
  Cover = 0,    // a place at a wall
  Position = 1  // a place on free ground
};

// A place to which the avatar can go. The ".editorsampling" files contain it in its memory layout.
struct CoverCandidate
{
  CoverKind kind = CoverKind::Cover;
  bool isValid = false;
  uint16_t reserved = 0;
  hkvVec3 wallPoint;
  hkvVec3 wallNormal;   // points away from the wall
  hkvVec3 coverPoint;   // point in front of the wall, at the height of wallPoint
  hkvVec3 groundPoint;  // ground below coverPoint
  hkvVec3 target;       // position to which the avatar goes
  hkvVec3 side;         // along the wall, to the left of somebody who faces it
};
static_assert(sizeof(CoverCandidate) == 76);

// Finds places where the avatar can take cover, or to which he can leap. It tests the physics scene and the annotation
// boxes of the level. Zones that are still loading count as empty. Distances are in centimetres and angles in degrees.
class CoverFinder : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  CoverFinder();
  ~CoverFinder() override;
  static void CoverFinder_BuildVarList(VARIABLE_LIST& list);

  void Init();    // reads "CoverFinder\coverfinder.xml"
  void Update();  // call this once a frame during play

  // Results of the last update; invalid if nothing was requested or found.
  // Target of a leap or a lure or, while the avatar is in cover, of the change to another one.
  const CoverCandidate& GetMainTarget() const { return m_MainTarget; }
  // Cover near the avatar, in the direction of his movement.
  const CoverCandidate& GetCoverDashTarget() const { return m_CoverDashTarget; }
  void RequestCoverDash() { m_IsCoverDashRequested = true; }  // requests a search in the next update

  // Tests that return the result at once
  // Tests the straight line from the avatar to the target. Intended for slides and rolls into cover, which the avatar
  // can't do yet.
  bool IsPathFree(const hkvVec3& target) const;
  // Finds the next place along the candidate's wall. A positive distance is to the right of somebody who faces the
  // wall.
  bool FindSneakPosition(CoverCandidate& cover, float distance);
  // Returns the number of shapes that intersect the avatar's capsule when his feet are at the point. The lowered
  // capsule begins higher above the feet.
  int TestCapsule(const hkvVec3& point, bool isLowered = false, bool draws = false, float radiusScale = 1.0f) const;
  bool IsInsideAllowedArea(const hkvVec3& point) const;

  // Boxes in which places are allowed or forbidden
  void AddAnnotationBox(VaelAnnotationBox& box);
  void RemoveAnnotationBox(VaelAnnotationBox& box);

  // Finds all covers of the current zone, shows them as decals and stores them in a file next to the zone's file.
  void CalculateEditorSampling();
  void LoadEditorSampling();

private:
  using Candidates = std::vector<CoverCandidate>;
  class SamplingTask;

  // Searches in the player's view, and near the avatar
  void SearchInView(const Avatar& avatar);
  void ScatterRays(const Avatar& avatar, const VisContextCamera_cl& camera);
  hkvVec3 CastWallRay(const hkvVec3& start, const hkvVec3& end);  // returns where the ray ends
  bool AddGroundAroundEnemy(const Avatar& avatar, const VisContextCamera_cl& camera);
  void AddGroundOnWay(const Avatar& avatar, const VisContextCamera_cl& camera);
  bool IsStillVisible(const CoverCandidate& last) const;
  bool IsFreeGround(const hkvVec3& point) const;
  void ChooseCoverTarget();
  void ChoosePositionTarget();
  const CoverCandidate& ChooseMainTarget() const;
  void SearchCoverDash(const Avatar& avatar);

  // Tests of candidates (CoverTests.cpp)
  bool IsWall(const hkvVec3& normal) const;
  CoverCandidate MakeCandidate(const VisPhysicsHit_t& wall) const;
  bool FindGround(CoverCandidate& candidate) const;
  void FilterByGround();
  void FilterByRange(const Avatar& avatar);
  void FilterPlaces();  // keeps places that are free, allowed, and at a wall that is solid and wide enough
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
  float OverlapCapsuleHeight = 118.6f;  // not used, because the capsule's height is four times its radius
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
  hkvVec3 m_MiddleHit;             // the point at which the player looks
  bool m_IsAiming = false;         // the player is aiming a leap
  bool m_IsChangingCover = false;  // he looks for another cover, and not for a skill's target
  float m_Range = 0.0f;            // range of the skill

  // The last choices, which are kept as long as they serve
  CoverCandidate m_CoverTarget;
  CoverCandidate m_PositionTarget;

  CoverCandidate m_MainTarget;
  CoverCandidate m_CoverDashTarget;
  bool m_IsCoverDashRequested = false;

  std::vector<VaelAnnotationBox*> m_AnnotationBoxes;  // in the order of their registration
  std::vector<VSmartPtr<VParticleWallmark>> m_Decals;
  int m_FirstProfilingElement = 0;
};
