#pragma once

#include "Game/Rendering/LightPass.h"

class VaelLightData;
class VaelLightShader;
struct VLightShadow;

// Adds lights to the lighting buffer one by one, each over the pixels of its volume. Only here lights have shadows.
class VaelLightsNonTiled : public LightPass
{
  V_DECLARE_CLASS

public:
  explicit VaelLightsNonTiled(InferredRenderingSystem* node = nullptr);
  ~VaelLightsNonTiled() override;
  static void VaelLightsNonTiled_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void Execute() override;

  int32_t ShadowOnly = 1;  // lights without a shadow are those of VaelLights

private:
  enum Kind
  {
    kKind_Point,
    kKind_PointProjected,
    kKind_Spot,
    kKind_SpotProjected,
    kKind_Directional,
    kKindCount
  };
  enum Variant
  {
    kVariant_Plain,
    kVariant_Specular,
    kVariant_Shadow,
    kVariant_ShadowBlend,  // from one shadow map to another
    kVariantCount
  };

  void CompileTechniques();
  void RenderLightPass(VaelLightData& data);
  VaelLightShader* FindShader(VaelLightData& data, const VLightShadow& shadow) const;  // null: can't be drawn
  void SetLightConstants(VaelLightShader& shader, VaelLightData& data) const;
  void SetShadowConstants(VaelLightShader& shader, VaelLightData& data, const VLightShadow& shadow) const;
  void DrawLight(VaelLightShader& shader, const VisLightSource_cl& light) const;

  VSmartPtr<VCompiledTechnique> m_Techniques[kKindCount][kVariantCount];
  VSmartPtr<VTextureObject> m_DefaultAttenuation;
};
