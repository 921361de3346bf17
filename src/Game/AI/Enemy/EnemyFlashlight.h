#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"

class VisLightSource_cl;
class VisParticleEffect_cl;

// The flashlight on a guard's weapon: a spot light in a visible cone.
class EnemyFlashlight
{
public:
  EnemyFlashlight();
  ~EnemyFlashlight();
  void Create(const hkvVec3& position);  // the light is off at first
  bool Exists() const { return m_Light; }
  void Shine(const hkvVec3& position, const hkvMat3& rotation);  // call this in every frame in which the light is on
  void SwitchOff();
  void Release();

private:
  VSmartPtr<VisLightSource_cl> m_Light;
  VSmartPtr<VisParticleEffect_cl> m_Cone;
};
