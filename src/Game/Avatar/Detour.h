#pragma once

#include "Engine/Base/Math/Vector.h"

class vPhysXCharacterController;

// Adapts the player's movement input to what stands in the way. The avatar runs along walls, and round obstacles for
// which a step aside is enough. Before anything else he stops, instead of running on the spot.
class Detour
{
public:
  // Returns the movement that is possible when the player wants this one. Call this every frame.
  hkvVec3 Adapt(const vPhysXCharacterController& controller, const hkvVec3& position, const hkvVec3& move);

private:
  static constexpr int kNoWay = 100;
  struct Way
  {
    float side = 0.0f;   // +1 left, -1 right
    int steps = kNoWay;  // aside, until the avatar gets past the obstacle
    hkvVec3 firstStep{};
    float room = 0.0f;  // cm that he can go to that side without going back
  };

  bool IsOn() const { return m_Side != 0.0f; }
  void Reset();
  Way ChooseWay(const vPhysXCharacterController& controller);
  Way FindWay(const vPhysXCharacterController& controller, float side, float farthest) const;
  bool LeadsOn(const vPhysXCharacterController& controller, const hkvVec3& offset) const;

  hkvVec3 m_Direction;     // of the input, unit length
  float m_Side = 0.0f;     // +1 while the avatar passes the obstacle on its left side, -1 on its right; 0 for no detour
  hkvVec3 m_Start;         // where the obstacle has stopped him
  hkvVec3 m_WayFromStart;  // from there to where he is now
  float m_SecondsHeld = 0.0f;  // since the obstacle has stopped him
};
