#pragma once

#include "Engine/Base/Math/Vector.h"

#include <memory>
#include <vector>

class SneakMap;

// A player who wants to be seen by nobody. From where the guards stand and look he judges where they would notice him.
// He sneaks from one hidden place to the next, and waits there until the way on is free. He acts only through the
// controls.
class Ghost
{
public:
  explicit Ghost(const hkvVec3& goal);
  ~Ghost();

  void Step();  // holds the controls for the next frame
  bool HasArrived() const;
  float GetWaitingTime() const { return m_WaitingTime; }  // seconds since he last came nearer to his goal

private:
  void Plan();
  void Walk();

  hkvVec3 m_Goal;
  std::unique_ptr<SneakMap> m_Map;
  std::vector<hkvVec3> m_Path;  // still before him, the next point last
  hkvVec3 m_LastPosition{};
  int m_StuckFrames = 0;  // for which he has pushed against something
  float m_NearestDistance = 1e9f;
  float m_WaitingTime = 0.0f;
  int m_Frame = 0;
};
