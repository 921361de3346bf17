#pragma once

#include "Game/Effects/Visions/BaseVision.h"

// Visions that cutscenes start.

class DrunkVision : public BaseVision
{
  V_DECLARE_CLASS

protected:
  void ModifyBloomParameters(BloomSettings& settings) const override;
  void ModifyViewParameters(CameraViewParameters& parameters) const override;
  VSmartPtr<ScreenMaskHandle> CreateScreenMask() const override;
};

// Shows the world in the colours of vampiric vision, and angels as figures of white light.
class AngelVision : public BaseVision
{
  V_DECLARE_CLASS

protected:
  const char* GetGradingTexture() const override;
  void ModifyBloomParameters(BloomSettings& settings) const override;
  void ModifyViewParameters(CameraViewParameters& parameters) const override;
  VSmartPtr<ScreenMaskHandle> CreateScreenMask() const override;
  void ApplyToObject(VisBaseEntity_cl& entity, float factor) override;
  void ResetObject(VisBaseEntity_cl& entity) override;
};
