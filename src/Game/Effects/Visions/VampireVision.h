#pragma once

#include "Game/Effects/Visions/BaseVision.h"

class GrannyEntity;

// Vampiric vision: blood and other things that the player's skills reveal glow through walls. The vision has no state
// except for the highlights on the entities.
class VampireVision : public BaseVision
{
  V_DECLARE_CLASS

public:
  void ApplyHighlight(VisBaseEntity_cl& entity, float factor);
  static void RemoveHighlight(VisBaseEntity_cl& entity);  // a highlight that belongs to the level is only switched off

protected:
  const char* GetGradingTexture() const override;
  void ModifyBloomParameters(BloomSettings& settings) const override;
  void ModifyViewParameters(CameraViewParameters& parameters) const override;
  VSmartPtr<ScreenMaskHandle> CreateScreenMask() const override;
  void ApplyToObject(VisBaseEntity_cl& entity, float factor) override { ApplyHighlight(entity, factor); }
  void ResetObject(VisBaseEntity_cl& entity) override { RemoveHighlight(entity); }
};
