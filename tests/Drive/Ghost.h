#pragma once

#include "Engine/Base/Math/Vector.h"

#include <memory>
#include <vector>

class SneakMap;

// A scripted player who avoids being seen. From the guards' positions and viewing directions, he estimates where they
// would notice him. He sneaks from one hidden place to the next, and waits there until the way is free. He acts only
// through the controls.
class Ghost
{
public:
  explicit Ghost(const hkvVec3& goal);
  ~Ghost();

  void Step();  // sets the controls for the next frame
  bool HasArrived() const;
  float GetWaitingTime() const { return m_WaitingTime; }  // seconds since he last came closer to the goal

private:
  void Plan();
  void Walk();

  hkvVec3 m_Goal;
  std::unique_ptr<SneakMap> m_Map;
  std::vector<hkvVec3> m_Path;  // remaining points; the next one is last
  hkvVec3 m_LastPosition{};
  int m_StuckFrames = 0;  // frames in which he has pushed against an obstacle
  float m_NearestDistance = 1e9f;
  float m_WaitingTime = 0.0f;
  int m_Frame = 0;
};
