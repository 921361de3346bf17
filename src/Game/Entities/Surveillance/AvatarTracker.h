#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/TypedEngineObject.h"
#include "Game/Entities/Physics/RaycastRequest.h"

class Avatar;
class VisObject3D_cl;
enum BoneIndices : int;

// Finds out how much of the avatar a light or camera sees. It tests points on the avatar's body against a cone and the
// line of sight, with one ray at a time.
class AvatarTracker
{
public:
  AvatarTracker(float viewAngle, float range);  // in degrees from the observer's direction, and in cm
  static void RegisterConsoleCommands();

  void Update(const VisObject3D_cl& observer);               // call this once a frame
  void ExchangeState();                                      // reads or writes the current save stream
  int FindNextPointInView(const VisObject3D_cl& observer);   // returns a body point inside the cone, or -1
  uint32_t GetVisibleBits() const { return m_VisibleBits; }  // one bit for each body point
  bool IsAvatarSeen() const { return m_VisibleBits != 0; }

  float m_SeenTime = 0.0f;  // how long the avatar has been seen without a break, in seconds; the owner may change it

private:
  Avatar* FindVisibleAvatar();
  bool IsInView(const hkvVec3& point, const VisObject3D_cl& observer) const;
  void TakeRayResult();
  void LaunchRay(const VisObject3D_cl& observer, int point);
  hkvVec3 GetPointPosition(int point) const;
  void DrawDebug(const VisObject3D_cl& observer) const;

  RayCastPtr m_Ray = CreateRayCast();
  uint32_t m_VisibleBits = 0;
  int m_NextPoint = 0;  // body point where the next search starts
  int m_RayPoint = -1;  // body point that the current ray tests
  float m_ViewAngle;
  float m_SquaredRange;
  VWeakPtr<Avatar> m_Avatar;
  std::vector<BoneIndices> m_BodyPoints;  // the bones that this avatar has
};
