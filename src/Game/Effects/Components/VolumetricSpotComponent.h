#pragma once

#include "Game/World/VaelComponent.h"

class VisVisibilityObjectAABox_cl;

// Draws the volumetric light cone of a spotlight. It has a visibility box with these type bits and the component as
// user data, by which the renderer finds it.
class VolumetricSpotComponent : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static constexpr unsigned int kVisibilityTypeBits = 0x80000;

  VolumetricSpotComponent();
  ~VolumetricSpotComponent() override;
  static void VolumetricSpotComponent_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  bool m_HasDensityFromIntensity = true;  // if set, the density is proportional to the light's brightness
  float m_MaxDensity = 2.0f;
  float m_IntensityDensityFactor = 1.5f;

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  VSmartPtr<VisVisibilityObjectAABox_cl> m_Box;
  float m_StoredFloats[2] = {0.0f, 0.0f};  // stored in levels, but not used
  int32_t m_StoredInt = 0;
};
