#pragma once

#include "Game/Effects/Visions/BaseVision.h"

// Shows waves in the air while the avatar dashes, teleports or uses a skill, and a violet glow in ultraviolet light.
class SkillVision : public BaseVision
{
  V_DECLARE_CLASS

public:
  enum Mode : int32_t  // all modes look the same, except for kMode_UvLight
  {
    kMode_Skill = 0,
    kMode_UvLight = 1,
    kMode_Teleport = 2,
    kMode_Dash = 3,
    kMode_SpeedBuff = 4,
    kMode_Shadow = 5
  };

  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;

  void SetMode(Mode mode);
  Mode GetMode() const { return m_Mode; }

protected:
  void ModifyViewParameters(CameraViewParameters& parameters) const override;
  VSmartPtr<ScreenMaskHandle> CreateScreenMask() const override;

private:
  Mode m_Mode = kMode_Skill;
};
