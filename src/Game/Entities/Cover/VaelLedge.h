#pragma once

#include "Game/Entities/Cover/VaelDockingObject.h"

class VisContextCamera_cl;

// An edge or railing that the avatar leaps to, hangs on and climbs over. Its line is the top edge of its first side.
class VaelLedge : public VaelDockingObject
{
  V_DECLARE_CLASS

public:
  VaelLedge();
  ~VaelLedge() override;

  // Life
  void Serialize(VArchive& archive) override;
  void OnLoaded() override;

  // How to search for the point on the ledge: nearest to the query point, or along the view of the main camera between
  // the two distances.
  struct Search
  {
    bool isAlongView = false;
    float nearDistance = 0.0f;
    float farDistance = 0.0f;
  };
  // False for a point behind the ledge. The normal points to the side of the query point.
  bool GetLedgePoint(const hkvVec3& query, hkvVec3& point, hkvVec3& normal, const Search& search) const;

  struct ClimbPositions
  {
    hkvVec3 normal;
    hkvVec3 ledgePoint;
    hkvVec3 teleport;  // hanging on it
    hkvVec3 jumpOver;  // landed behind it
  };
  // With the capsule check it also fails where the avatar has no room to hang.
  bool ComputeClimbPositions(const hkvVec3& query, ClimbPositions& positions, bool checksCapsule,
                             const Search& search) const;

  static LedgeOccupancy* GetOccupantToken(VaelLedge& ledge) { return ledge.GetOccupancy(); }

protected:
  void OnUsableChanged() override;

private:
  void ComputeLine();
  void FollowView(const VisContextCamera_cl& camera, const hkvVec3& query, const Search& search, hkvVec3& point) const;

  hkvVec3 m_Start;
  hkvVec3 m_End;
  float m_Depth = 1.0f;              // of the box behind the line
  std::array<uint8_t, 2> m_Flags{};  // stored with the level; without a meaning
};
