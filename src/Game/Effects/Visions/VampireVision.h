#pragma once

#include "Game/Effects/Visions/BaseVision.h"

class GrannyEntity;

// Vampiric vision: blood and whatever else the player's skills reveal glows through the walls. The highlights on the
// entities are its only state.
class VampireVision : public BaseVision
{
  V_DECLARE_CLASS

public:
  void ApplyHighlight(VisBaseEntity_cl& entity, float factor);
  static void RemoveHighlight(VisBaseEntity_cl& entity);  // one that was placed in the level is only switched off

protected:
  const char* GetGradingTexture() const override;
  void ModifyBloomParameters(BloomSettings& settings) const override;
  void ModifyViewParameters(CameraViewParameters& parameters) const override;
  VSmartPtr<ScreenMaskHandle> CreateScreenMask() const override;
  void ApplyToObject(VisBaseEntity_cl& entity, float factor) override { ApplyHighlight(entity, factor); }
  void ResetObject(VisBaseEntity_cl& entity) override { RemoveHighlight(entity); }
};
