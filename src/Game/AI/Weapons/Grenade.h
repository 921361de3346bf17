#pragma once

#include "Game/AI/AITypes.h"
#include "Game/Entities/Physics/VaelPhysXEntity.h"

class GrannyEntity;
class GrenadeCurveCalculator;
class GrenadeDef;
class VFogObject;
class VisLightSource_cl;
class VisParticleEffect_cl;

// The trajectory of a grenade: a parabola from the start to the target.
struct GrenadeThrow
{
  GrenadeThrow() = default;
  explicit GrenadeThrow(GrenadeCurveCalculator* calculator);  // takes the calculator's result; null gives no throw

  float slope = 0.0f;  // initial slope: height gained for each unit of horizontal distance; 0 for no throw
  float curvature = 0.0f;
  hkvVec3 target{};
  hkvVec3 start{};
};

// A grenade in the hand of an enemy, in flight, on the ground or exploding. Its definition decides what the explosion
// does. Main thread only.
class Grenade : public VaelPhysXEntity
{
  V_DECLARE_CLASS

public:
  // Life
  void InitFunction() override;
  void DeInitFunction() override;
  void ThinkFunction() override;

  // From the hand to the target
  static Grenade* Spawn(const hkvVec3& position, const GrenadeThrow& flight, const GrenadeDef& definition,
                        GrannyEntity* thrower = nullptr);
  void AttachToHand(GrannyEntity* thrower);  // released when the throwing animation has ended
  void Release(const GrenadeThrow& flight);
  void Drop();  // called when the throw was aborted

  GRENADE_TYPE GetType() const;
  float GetFuse() const { return m_Fuse; }  // seconds until the grenade explodes

private:
  enum class State
  {
    Held,
    Flying,
    Exploded,
    Lying
  };

  void FollowHand();
  void Fly(float seconds);
  void BurnFuse(float seconds);
  void SetCollisionGroup(int group);
  void SetFree();
  void SplashOnTheWayTo(const hkvVec3& position);

  // Going off
  void Explode();
  void PushAway(NxActor& actor, float radius) const;
  void Blast();
  void Blind() const;
  void ReleaseCloud();
  void UpdateCloud();

  const GrenadeDef* m_Def = nullptr;
  State m_State = State::Held;
  GrenadeThrow m_Throw;
  hkvVec3 m_Start;
  float m_Progress = 0.0f;  // horizontal distance covered, in centimetres
  float m_Fuse = 3.0f;
  float m_RemainingLife = 0.0f;  // seconds until the exploded grenade is deleted
  VWeakPtr<GrannyEntity> m_Thrower;
  VSmartPtr<VisParticleEffect_cl> m_SpawnTrail;
  VSmartPtr<VisParticleEffect_cl> m_FlightTrail;

  // The cloud of ultraviolet light
  VSmartPtr<VisLightSource_cl> m_CloudLight;
  VSmartPtr<VFogObject> m_InnerCloud;
  VSmartPtr<VFogObject> m_OuterCloud;
};
