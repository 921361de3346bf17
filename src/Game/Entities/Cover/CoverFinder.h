#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <vector>

class VaelAnnotationBox;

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
// the level. Distances are centimetres, angles degrees.
class CoverFinder : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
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

  // Every cover of the current zone, shown as decals
  void CalculateEditorSampling();
  void LoadEditorSampling();

private:
  CoverCandidate m_MainTarget;
  CoverCandidate m_CoverDashTarget;
  bool m_IsCoverDashRequested = false;
};
