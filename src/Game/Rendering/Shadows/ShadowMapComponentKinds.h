#pragma once

#include "Game/Rendering/Shadows/ShadowMapComponent.h"

// The shadow of a point light. All its views have the bias of the first one.
class VShadowMapComponentPoint : public IVShadowMapComponent
{
  V_DECLARE_CLASS

public:
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;
  void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) override;
  void SetBiasArray(std::span<const float> values) override;
  void SetBias(int view, float value) override;
};

// The shadow of a spotlight or directional light, or of a point light that is treated as a spotlight.
class VShadowMapComponentSpotDir : public IVShadowMapComponent
{
  V_DECLARE_CLASS

public:
  enum class CascadeSelection : int32_t
  {
    ByInterval = 0,
    ByBoundingBox = 1
  };

  // Life
  static void VShadowMapComponentSpotDir_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes) override;

  // The component's light
  VisLightType GetShadowLightType() const override;
  float GetShadowProjectionAngle() const override;
  virtual void GetSpotVolumePrimitiveRange(int& first, int& count) const;

  // Cascades
  void SetCascadeCount(unsigned int count);  // 1 to 4; always 1 for a spot
  void ComputeCascadeSpheres();  // places the views of the current map around the parts of the camera's frustum

  float m_SpotAngle = 45.0f;  // degrees; used for point lights
  int32_t m_CascadeCount = 2;
  CascadeSelection m_CascadeSelection = CascadeSelection::ByInterval;
  // Far distance of each cascade, measured from the near plane.
  std::array<float, kMaxViews> m_CascadeRange = {1000, 3000, 9000, 27000};
  bool m_OverestimateCascades = true;
  float m_CameraUpdateInterval = 200.0f;
  float m_CameraUpdateAngle = 5.0f;

protected:
  VisMeshBuffer_cl* ChooseVolumeMesh() const override;
};
