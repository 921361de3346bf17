#pragma once

#include <BulletDynamics/ConstraintSolver/btTypedConstraint.h>

// Dry friction against the relative rotation of two joined limbs. Without it the legs and the head of a corpse roll to
// and fro for many seconds.
class JointFriction : public btTypedConstraint
{
public:
  JointFriction(btRigidBody& first, btRigidBody& second) : btTypedConstraint(GEAR_CONSTRAINT_TYPE, first, second) {}

  void getInfo1(btConstraintInfo1* info) override;
  void getInfo2(btConstraintInfo2* info) override;
  void setParam(int, btScalar, int) override {}
  btScalar getParam(int, int) const override { return 0.0f; }
};
