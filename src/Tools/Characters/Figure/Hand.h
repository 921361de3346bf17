#pragma once

#include "Tools/Characters/Figure/Person.h"
#include "Tools/Characters/Figure/Volumes.h"

// A left hand in the rest pose: a palm, four fingers that touch, and a thumb. It has no finger bones.
class Hand
{
public:
  Hand(const Person& person, float grip);  // 0 open, 1 a fist

  float GetDistance(const hkvVec3& restPoint) const;
  float GetClawDistance(const hkvVec3& restPoint) const;

private:
  struct Finger
  {
    hkvVec3 knuckle, middle, last, tip, clawTip;
    float radius = 1;
  };
  hkvVec3 FromWrist(const hkvVec3& restPoint) const { return (restPoint - hkvVec3(0, 71, 146)) / m_Size; }
  float GetThumbDistance(const hkvVec3& p) const;

  float m_Grip;
  float m_Size;
  std::array<Finger, 4> m_Fingers;
};
