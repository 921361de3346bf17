#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/Particles/Particles.h"

#include <vector>

class ProjectileDef;
class VisBaseEntity_cl;
class WeaponDef;
struct ShotRequest;

// What a bullet does to its target.
namespace Projectile
{
void ProcessFinishedShot(const WeaponDef& weapon, ShotRequest& shot, VisBaseEntity_cl* shooter);
// Returns the flown distance as a fraction of the bullet's range.
float ApplyHit(const ProjectileDef& projectile, VisBaseEntity_cl* shooter, const ShotRequest& shot);
void ImpactEffects(const hkvVec3& point, const hkvVec3& normal, const ProjectileDef& projectile);
}

// Moves particle effects along the paths of bullets, which themselves reach their target at once.
class InstantBulletParticleTrailSystem : public IVisCallbackHandler_cl
{
public:
  static InstantBulletParticleTrailSystem& Get();
  void AddBullet(const char* effectFileName, const hkvVec3& start, const hkvVec3& end, float speed);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  struct Trail
  {
    hkvVec3 start;
    hkvVec3 end;
    float speed;           // cm/s
    float elapsed = 0.0f;  // seconds
    VSmartPtr<VisParticleEffect_cl> effect{};
  };

  InstantBulletParticleTrailSystem();
  void Clear();
  static bool StepTrail(Trail& trail, float seconds);  // returns false when the trail has ended

  std::vector<Trail> m_Trails;
};

extern bool wpn_showWeaponBBoxes;
extern bool wpn_showWeaponBoneAxes;
void RegisterWeaponConsoleVariables();
