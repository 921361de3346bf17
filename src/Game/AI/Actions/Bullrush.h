#pragma once

#include "Engine/Base/Math/Vector.h"

struct AIContext;

// The charge of a boss along a straight path. He can't stop or turn: he runs the avatar down, and is hurt when a wall
// stops him.
class Bullrush
{
public:
  explicit Bullrush(AIContext& context) : m_Context(context) {}

  void Start();
  bool Update();         // returns false once something has stopped the boss
  void HitWall() const;  // call this after the boss has been stopped
  void ChangeBody(bool isCharging) const;
  void Serialize();

private:
  void RamAvatar();
  bool HasRunIntoWall();
  bool TouchesWall() const;
  bool HasRunUp() const;
  bool HasCovered(float distance) const;

  AIContext& m_Context;
  hkvVec3 m_StartPosition;  // measures the run-up
  hkvVec3 m_LastPosition;
  float m_BlockedTime = 0.0f;  // seconds for which the boss has been at a standstill
  bool m_HasRammedAvatar = false;
};
