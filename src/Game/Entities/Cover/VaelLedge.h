#pragma once

#include "Game/Entities/Cover/VaelDockingObject.h"

class VisContextCamera_cl;

// An edge or railing. The avatar can leap to it, hang on it and climb over it. Its line is the top edge of its first
// enabled side.
class VaelLedge : public VaelDockingObject
{
  V_DECLARE_CLASS

public:
  VaelLedge();
  ~VaelLedge() override;

  // Life
  void Serialize(VArchive& archive) override;
  void OnLoaded() override;

  // Selects the point on the ledge: the nearest one to the query point, or the one that the main camera looks at,
  // between two distances.
  struct Search
  {
    bool isAlongView = false;
    float nearDistance = 0.0f;
    float farDistance = 0.0f;
  };
  // Returns false if the point is behind the ledge. The normal points to the side of the query point.
  bool GetLedgePoint(const hkvVec3& query, hkvVec3& point, hkvVec3& normal, const Search& search) const;

  struct ClimbPositions
  {
    hkvVec3 normal;
    hkvVec3 ledgePoint;
    hkvVec3 teleport;  // position of the avatar hanging on the ledge
    hkvVec3 jumpOver;  // position of the avatar after jumping over it
  };
  // If checksCapsule is set, also returns false if the avatar has no room to hang.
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
  float m_Depth = 1.0f;              // depth of the box behind the line
  std::array<uint8_t, 2> m_Flags{};  // stored in levels, but not used
};
