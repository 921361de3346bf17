#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Media/Sound/SoundObject.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/VaelBaseEntity.h"

#include <array>
#include <memory>

class AvatarTracker;
class GrannyEntity;
class VisLightSource_cl;
class VisParticleEffect_cl;
class VisPathNode_cl;
class VisPath_cl;

// A surveillance camera. It turns along a path, follows the avatar when it sees him, and raises the alarm when it has
// seen him long enough. Its light and laser beams show its state. The constants "securitycamera" define its speeds and
// times.
class SecurityCamera : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  enum class State : int32_t
  {
    Inactive = 0,
    Watching = 1,
    Noticing = 2,  // the camera sees the avatar
    Alarm = 3
  };

  // Life
  SecurityCamera();
  ~SecurityCamera() override;
  static void SecurityCamera_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void DeInitFunction() override;
  void ThinkFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  State GetState() const { return m_State; }

  // References
  VString Path;
  VString YawPart;  // parts that turn; without them, the camera itself turns
  VString PitchPart;
  VString Light;
  VString Lense;  // without a lens, the camera is switched off
  bool Enabled = true;
  hkvVec3 LenseOffset;  // offset of the lens from the axes of both parts

protected:
  void OnVisibilityChanged(bool visible) override;

private:
  // The range of yaw angles that the path covers. Angles are measured from its middle, so that the camera never turns
  // the other way round.
  struct Sweep
  {
    float middle = 0.0f;  // degrees
    float reach = 0.0f;   // largest angle to each side; 180 for a full circle
  };
  struct Laser
  {
    VSmartPtr<VisParticleEffect_cl> beam;
    hkvVec3 direction;
    float length = 0.0f;
  };

  bool FindParts();
  void SwitchOff();
  void ExchangeState();

  // Motion
  void StepMotion();
  bool FindPath();
  void SweepAlongPath();
  void ChooseNextNode();
  float GetYawTo(const hkvVec3& point) const;
  bool TurnTowards(const hkvVec3& point);  // returns true on arrival
  bool StepYaw(float target, float maxStep);
  void StopTurnSound();
  void UpdateTurnSound(const hkvVec3& oldDirection);

  // Watch
  void Watch();
  void SeeAvatar(const GrannyEntity& avatar);
  void LoseAvatar();
  void RaiseAlarm();

  // Looks
  void UpdateVisuals();
  VColorRef GetStateColor() const;
  void AimLasers();
  void MeasureLasers();

  VWeakPtr<VisPath_cl> m_Path;
  VWeakPtr<VisObject3D_cl> m_YawPart;
  VWeakPtr<VisObject3D_cl> m_PitchPart;
  VWeakPtr<VisObject3D_cl> m_Lens;
  VWeakPtr<VisLightSource_cl> m_Light;
  bool m_IsLightMissing = false;  // then neither the light nor the lasers are shown

  State m_State = State::Inactive;
  float m_Yaw = 0.0f;    // degrees
  float m_Pitch = 0.0f;  // degrees downwards
  Sweep m_Sweep;
  bool m_IsPathUnusable = false;  // the camera doesn't turn
  int32_t m_NodeIndex = 0;
  int32_t m_PathDirection = 1;   // 1 or -1
  float m_NodeWaitTimer = 0.0f;  // seconds
  VSoundObjectPtr m_TurnSound;

  std::unique_ptr<AvatarTracker> m_Tracker;
  float m_Awareness = 0.0f;
  float m_TrajectoryTimer = 0.0f;  // seconds for which the camera continues the avatar's last motion
  hkvVec3 m_LastSeenPoint;
  hkvVec3 m_TrackedVelocity;

  std::array<Laser, 2> m_Lasers;
  VSmartPtr<VisParticleEffect_cl> m_LaserPlane;
  RayCastPtr m_LaserRay = CreateRayCast();
  size_t m_MeasuredLaser = 0;
};
