#pragma once

#include "Game/Rendering/Lights/LightPass.h"

#include <map>

class VaelLightData;
class VaelLightShader;
struct VLightShadow;

// The non-tiled light pass. Draws the volume of each light into the lighting buffer. Only this pass supports shadows.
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

  int32_t ShadowOnly = 1;  // if set, VaelLights draws the lights without shadows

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
    kVariant_ShadowBlend,  // fades from one shadow map to another
    kVariantCount
  };

  void CompileLightTechniqueVariants(Kind kind);
  VSmartPtr<VCompiledTechnique> CreateLightTechniqueVariant(Kind kind, Variant variant,
                                                            const char* moreTags = "") const;

  void RenderLightPass(VaelLightData& data);
  // Null if the light can't be drawn.
  VCompiledTechnique* PrepareLightTechnique(VaelLightData& data, bool isFullScreen);
  VCompiledTechnique* FindTechnique(VaelLightData& data, const VLightShadow& shadow);
  VCompiledTechnique* GetTechnique(Kind kind, Variant variant, bool hasOwnAttenuation);
  void SetLightConstants(VaelLightShader& shader, VaelLightData& data) const;
  void SetShadowConstants(VaelLightShader& shader, VaelLightData& data, const VLightShadow& shadow) const;

  VSmartPtr<VCompiledTechnique> m_Techniques[kKindCount][kVariantCount];  // null if the shader could not be compiled
  // Created when they are needed.
  std::map<std::pair<Kind, Variant>, VSmartPtr<VCompiledTechnique>> m_OwnAttenuationTechniques;
  VSmartPtr<VTextureObject> m_DefaultAttenuation;
};
