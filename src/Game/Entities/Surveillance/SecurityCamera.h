#pragma once

#include "Game/Entities/VaelBaseEntity.h"

#include <array>
#include <memory>

class AvatarTracker;
class RaycastRequest;
class VisLightSource_cl;
class VisParticleEffect_cl;
class VisPath_cl;

// A camera that sweeps along a path, follows the avatar when it sees it, and raises the alarm when it has seen it for
// long enough. Its light and laser beams tell its state.
class SecurityCamera : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  enum class State : int32_t
  {
    Inactive = 0,
    Watching = 1,
    Noticing = 2,  // it sees the avatar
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
  float GetAwareness() const { return m_Awareness; }  // 0 to 1

  // References. The parts default to the camera itself.
  VString Path;
  VString YawPart;
  VString PitchPart;
  VString Light;
  VString Lense;
  bool Enabled = true;
  hkvVec3 LenseOffset;

protected:
  void OnVisibilityChanged(bool visible) override;

private:
  State m_State = State::Inactive;
  float m_Awareness = 0.0f;
};
