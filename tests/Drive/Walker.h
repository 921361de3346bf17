#pragma once

#include "Engine/Base/Math/Vector.h"

#include <vector>

class VaelDoor;

enum class DoorHabit
{
  Open,   // those on the way, as a player would
  Ignore  // a script opens them itself
};

// Walks along the navigation mesh to a place that may change in every frame.
class Walker
{
public:
  explicit Walker(DoorHabit habit = DoorHabit::Open) : m_DoorHabit(habit) {}

  // Holds the controls for the next frame; he runs unless the push is below 0.8. False when there is no way.
  bool StepTowards(const hkvVec3& goal, float push);
  const hkvVec3& GetEnd() const { return m_Path.back(); }  // the reachable place that is nearest to the goal
  bool IsAtDoor() const { return m_IsAtDoor; }             // he opens it, and looks at it
  void Stop();

private:
  bool FindPath(const hkvVec3& position, const hkvVec3& goal);
  static const VaelDoor* FindDoorAhead(const hkvVec3& position, const hkvVec3& way);
  void OpenDoor(const VaelDoor& door);

  DoorHabit m_DoorHabit;
  std::vector<hkvVec3> m_Path;  // what is left of it
  hkvVec3 m_Goal;
  float m_PathAge = 0.0f;  // seconds
  bool m_IsAtDoor = false;
  int m_DoorTime = 0;  // frames since the last press
  int m_Wait = 0;      // frames that the present door has stayed shut
};
