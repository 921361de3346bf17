#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Physics/Raycast.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <functional>
#include <optional>
#include <vector>

class Avatar;
class Enemy;
class VParticleWallmark;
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
  // The person to whom the leap to the last main target leads, or null.
  Enemy* GetPerson() const;
  // Cover near the avatar, in the direction of his movement.
  const CoverCandidate& GetCoverDashTarget() const { return m_CoverDashTarget; }
  void RequestCoverDash() { m_IsCoverDashRequested = true; }  // requests a search in the next update

  // True if the avatar could still leap to the place, or throw a lure there.
  bool IsFree(const hkvVec3& place) const;
  // True if the player looked at this point on the top of a railing in the last search for a leap's target.
  bool IsLookingAt(const hkvVec3& railing) const;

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

  // Search for another cover, and for one near the avatar
  void SearchNextCover(const Avatar& avatar);
  void ScatterRays(const hkvVec3& camera, const hkvVec3& direction, float rayLength);
  void CastWallRay(const hkvVec3& start, const hkvVec3& end, bool isMiddle = false);
  bool IsStillVisible(const CoverCandidate& last) const;
  void ChooseMainTarget();
  void SearchCoverDash(const Avatar& avatar);
  void SearchCoverAround(const hkvVec3& origin, const hkvVec3& way);

  // Search for the target of a leap or a lure, which is where the player looks (ViewTarget.cpp)
  struct Choice
  {
    float cost;  // the lower, the better
    hkvVec3 point;
  };
  void SearchInView(const Avatar& avatar);
  std::optional<CoverCandidate> FindPlaceInView(Enemy*& person) const;
  bool LookAhead(const Avatar& avatar);
  bool CanKeepTarget() const;
  bool IsTrembling(const CoverCandidate& found) const;
  bool IsFloorInView(const hkvVec3& ground, float markHeight) const;
  bool HasRoomToStand(const CoverCandidate& place) const;
  bool HangsOnEdge(const CoverCandidate& place) const;
  bool IsInDanger(const hkvVec3& place) const;
  bool IsWorthALeap(const hkvVec3& place) const;
  std::optional<CoverCandidate> FindFloor(const hkvVec3& point, float markHeight) const;
  std::optional<CoverCandidate> FindCoverInView() const;
  bool IsRightBeforeAvatar(const hkvVec3& thing) const;
  bool IsLookingAtFloor() const;
  bool IsLookingAtTop() const;
  hkvVec3 GetFrontOfView() const;
  hkvVec3 GetPointBeforeView() const;
  hkvVec3 GetPointBeyondView() const;
  bool IsOpen(const CoverCandidate& place) const;
  std::optional<CoverCandidate> ChoosePlace(std::vector<Choice> choices, float emberHeight, float costOfHiding,
                                            const std::function<bool(const CoverCandidate&)>& isAccepted) const;
  std::vector<Choice> ListPlacesInView(const hkvVec3& point) const;
  std::optional<CoverCandidate> FindFloorInView() const;
  CoverCandidate MoveTowards(const hkvVec3& point, const CoverCandidate& place) const;
  bool IsBeforeArmour(const Enemy& person) const;
  Enemy* FindPersonInView() const;
  Enemy* FindPersonBefore(const hkvVec3& place) const;
  std::vector<Choice> ListPlacesAround(const Enemy& person) const;
  std::optional<CoverCandidate> FindPlaceBeside(const Enemy& person) const;

  // Tests of candidates (CoverTests.cpp)
  bool IsWall(const hkvVec3& normal) const;
  bool CanHide(const VisPhysicsHit_t& hit) const;  // a wall at which the avatar may take cover
  CoverCandidate MakeCandidate(const VisPhysicsHit_t& wall) const;
  bool FindGround(CoverCandidate& candidate) const;
  void FilterByGround();
  void FilterByRange(const Avatar& avatar);
  void FilterByShape();  // keeps places that are free, allowed, and at a wall that is solid and wide enough
  void FilterPlaces();   // keeps those of them that lie outside ultraviolet light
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
  hkvVec3 m_MiddleHit;      // the point at which the player looks
  bool m_IsAiming = false;  // the player is aiming a leap
  float m_Range = 0.0f;     // range of the skill

  // The player's view while he aims
  struct View
  {
    hkvVec3 eye;
    hkvVec3 direction;
    hkvVec3 feet;                        // position of the avatar
    hkvVec3 end;                         // point on the line of sight at the limit of the skill's range
    hkvVec3 point;                       // point at which the player looks, at most the end
    std::optional<VisPhysicsHit_t> hit;  // what is there
  };
  View m_View;
  hkvVec3 m_ChosenDirection;  // of the view when the target was chosen
  float m_SecondsWithoutPlace = 0.0f;

  CoverCandidate m_MainTarget;  // kept while nothing better is found, so that it doesn't flicker
  VWeakPtr<Enemy> m_Person;     // the main target is beside him; null for a mere place
  CoverCandidate m_CoverDashTarget;
  bool m_IsCoverDashRequested = false;

  std::vector<VaelAnnotationBox*> m_AnnotationBoxes;  // in the order of their registration
  std::vector<VSmartPtr<VParticleWallmark>> m_Decals;
  int m_FirstProfilingElement = 0;
};
