#pragma once

#include "Engine/Base/Math/Vector.h"

#include <vector>

class VaelDoor;

enum class DoorHabit
{
  Open,   // opens the doors on the way, like a player
  Ignore  // for scripts that open the doors themselves
};

// Walks along the navigation mesh to a place that may change in every frame.
class Walker
{
public:
  explicit Walker(DoorHabit habit = DoorHabit::Open) : m_DoorHabit(habit) {}

  // Sets the controls for the next frame. The player runs unless the push is below 0.8. Returns false if there is no
  // way.
  bool StepTowards(const hkvVec3& goal, float push);
  const hkvVec3& GetEnd() const { return m_Path.back(); }  // reachable place that is nearest to the goal
  bool IsAtDoor() const { return m_IsAtDoor; }             // true while the player looks at a door to open it
  void Stop();

private:
  bool IsSteppingAside(const hkvVec3& position);
  bool FindPath(const hkvVec3& position, const hkvVec3& goal);
  static const VaelDoor* FindDoorAhead(const hkvVec3& position, const hkvVec3& way);
  void OpenDoor(const VaelDoor& door);

  DoorHabit m_DoorHabit;
  std::vector<hkvVec3> m_Path;  // remaining points of the path
  hkvVec3 m_Goal;
  float m_PathAge = 0.0f;  // seconds
  bool m_IsAtDoor = false;
  float m_DoorTime = 0.0f;  // seconds since the last press
  float m_Wait = 0.0f;      // seconds for which the current door has stayed closed
  hkvVec3 m_LastPlace;      // where he last made progress
  float m_HeldTime = 0.0f;  // seconds since then
  float m_Side = 1.0f;      // of the next step aside: +1 left, -1 right
};
