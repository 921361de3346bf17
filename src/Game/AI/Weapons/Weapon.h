#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/VaelBaseEntity.h"

#include <memory>
#include <vector>

class GrannyEntity;
class JobChain;
class VisLightSource_cl;
class VisParticleEffect_cl;
class WeaponDef;
class ZoneResource;

enum class ShotKind : int32_t
{
  Direct = 0,
  RandomDeviation = 1,  // the shot has no target entity
  AimedAtCharacter = 2
};

// One bullet in flight, which is a ray of the physics module.
struct ShotRequest
{
  bool IsFinished() const;

  RayCastPtr ray;
  bool isPending = false;  // the shooter can't fire another shot meanwhile
  hkvVec3 origin;
  hkvVec3 muzzle;
  hkvVec3 direction;  // unit vector
  ShotKind kind = ShotKind::Direct;
  std::vector<std::unique_ptr<ShotRequest>> pellets;  // the other bullets of the same shot
};

// The target of a shot. Without a position, the shot follows the aiming direction.
struct ShotTarget
{
  hkvVec3 position = hkvVec3::Unset();
  VisBaseEntity_cl* entity = nullptr;
};

// The gun of an enemy. It follows a bone of its holder. Main thread only.
class Weapon : public VaelBaseEntity, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  // Returns null if there is no such definition. The given zone is registered as a user of the weapon's textures.
  static Weapon* Create(const char* definitionName, const hkvVec3& position, ZoneResource* zone = nullptr);
  void InitFunction() override;
  void DeInitFunction() override;
  void ThinkFunction() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void Serialize(VArchive& archive) override { VaelBaseEntity::Serialize(archive); }
  void ExchangeState();  // reads or writes the state as a part of the holder's saved state
  void FadeOut();        // fades the weapon out and deletes it
  bool IsFadingOut() const { return m_FadeJob != nullptr; }

  // In its holder's hand
  void AttachToHolder(GrannyEntity* holder);  // null drops the weapon
  GrannyEntity* GetHolder() const;            // null if there is none
  void UpdatePosAndOri();                     // called once a frame
  hkvVec3 GetMuzzlePosition() const;
  hkvVec3 GetMuzzleOffset() const;  // offset from the bone that carries the weapon, in that bone's space

  // Shooting
  void PullTrigger(const ShotTarget& target, const hkvVec3& origin);
  void Reload();
  int GetClip() const { return m_Clip; }
  const WeaponDef& GetDef() const { return *m_Def; }  // only valid for a weapon that was made by Create
  // Fires the bullets of a weapon definition. The weapon is null when the shooter spits.
  static void FireBullets(VisBaseEntity_cl* shooter, const hkvVec3& muzzle, const hkvVec3& origin, hkvVec3 direction,
                          const WeaponDef& definition, const ShotTarget& target, Weapon* weapon, ShotRequest& request);
  // Reads or writes a shot in the current save stream.
  static void ExchangeShot(ShotRequest& shot, const WeaponDef& definition, VisBaseEntity_cl* shooter, Weapon* weapon);

  // Laser
  void SetLaserWanted(bool isWanted);  // the laser is shown whenever the weapon is visible
  void SetLaserEnabled(bool isOn);     // creates or removes the beam
  bool IsLaserOn() const { return m_Laser.isOn; }

protected:
  void OnVisibilityChanged(bool visible) override;
  void OnDispose() override;

private:
  static void CastBullet(ShotRequest& bullet, const WeaponDef& definition, const VisBaseEntity_cl* shooter,
                         const Weapon* weapon);
  // The laser beam. It sways a little around the point that the holder aims at.
  struct Laser
  {
    bool isOn = false;
    hkvVec3 swayTarget;
    hkvVec3 swayOffset;
    hkvVec3 swayVelocity;
    float swayTimer = 0.0f;  // seconds until a new target is chosen
    VSmartPtr<VisParticleEffect_cl> effect;
    float range = 99999.0f;
  };

  void Detach();
  void UpdateHolster(const GrannyEntity& holder);
  int FindCarryingBone(const GrannyEntity& holder) const;
  void ShowMuzzleLight(const hkvVec3& muzzle);
  void EjectShell() const;
  void UpdateMuzzle();
  void UpdateLaser();
  void SwayLaser(float seconds);
  void DrawDebug() const;

  const WeaponDef* m_Def = nullptr;
  VWeakPtr<GrannyEntity> m_Holder;
  bool m_IsInHolster = false;
  int m_Clip = 0;  // rounds left
  int m_MuzzleBone = -1;
  int m_ShellEjectBone = -1;

  VSmartPtr<VisLightSource_cl> m_MuzzleLight;
  float m_MuzzleLightTime = 0.0f;  // seconds until the light goes out
  VSmartPtr<VisParticleEffect_cl> m_MuzzleEffect;
  Laser m_Laser;
  bool m_IsLaserWanted = false;
  VSmartPtr<JobChain> m_FadeJob;
  ShotRequest m_Shot;
};
