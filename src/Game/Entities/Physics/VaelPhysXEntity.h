#pragma once

#include "Game/Entities/Physics/vPhysXEntity.h"

// A physics entity that is inactive at first and makes a sound when it collides.
class VaelPhysXEntity : public vPhysXEntity
{
  V_DECLARE_CLASS

public:
  static void VaelPhysXEntity_BuildVarList(VARIABLE_LIST& list);

  // Life
  void InitFunction() override;
  void ThinkFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // A kinematic entity follows its parent or its own position. A dynamic entity is moved by the simulation.
  void MakeKinematic();
  void MakeDynamic();

  VString CollisionSoundEventName = "vael/sfx/physics/physics_cardboardbox";  // "" for none
  float CollisionMinVelocity = 20.0f;                                         // cm/s after the collision
  float CollisionMaxVelocity = 100.0f;                                        // stored in levels, but not used

private:
  void ListenForBlows();
  void PlayCollisionSound(float speed);

  float m_LastSoundTime = 0.0f;
  float m_LastSpeed = 0.0f;  // speed in the previous frame
};
