#include "Engine/Physics/Bullet/JointFriction.h"

#include <algorithm>

void JointFriction::getInfo1(btConstraintInfo1* info)
{
  info->m_numConstraintRows = 3;
  info->nub = 0;
}

// Adds one row for each axis of the world. The torque is proportional to the mass of the lighter limb, so it suits
// ragdolls of any mass.
void JointFriction::getInfo2(btConstraintInfo2* info)
{
  constexpr float kTorquePerKilogram = 0.15f;  // newton metres: the limb's own weight on a lever of 1.5 cm
  const float impulse = kTorquePerKilogram / (std::max(m_rbA.getInvMass(), m_rbB.getInvMass()) * info->fps);
  for (int axis = 0; axis < 3; ++axis)
  {
    const int row = axis * info->rowskip;
    info->m_J1angularAxis[row + axis] = 1.0f;
    info->m_J2angularAxis[row + axis] = -1.0f;
    info->m_constraintError[row] = 0.0f;
    info->m_lowerLimit[row] = -impulse;
    info->m_upperLimit[row] = impulse;
  }
}
