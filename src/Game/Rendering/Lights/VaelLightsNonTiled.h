#pragma once

#include "Game/Rendering/Lights/LightPass.h"

#include <map>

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

  void CompileLightTechniqueVariants(Kind kind);
  VSmartPtr<VCompiledTechnique> CreateLightTechniqueVariant(Kind kind, Variant variant,
                                                            const char* moreTags = "") const;

  void RenderLightPass(VaelLightData& data);
  VCompiledTechnique* PrepareLightTechnique(VaelLightData& data, bool isFullScreen);  // null: it can't be drawn
  VCompiledTechnique* FindTechnique(VaelLightData& data, const VLightShadow& shadow);
  VCompiledTechnique* GetTechnique(Kind kind, Variant variant, bool hasOwnAttenuation);
  void SetLightConstants(VaelLightShader& shader, VaelLightData& data) const;
  void SetShadowConstants(VaelLightShader& shader, VaelLightData& data, const VLightShadow& shadow) const;

  VSmartPtr<VCompiledTechnique> m_Techniques[kKindCount][kVariantCount];  // null for what doesn't compile
  std::map<std::pair<Kind, Variant>, VSmartPtr<VCompiledTechnique>> m_OwnAttenuationTechniques;  // made when needed
  VSmartPtr<VTextureObject> m_DefaultAttenuation;
};
