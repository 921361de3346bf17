#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"

#include <array>
#include <optional>

class VLightShadowMap;
class VisRenderContext_cl;

// The shaders and formats that a shadow map of one mode is drawn with.
class VShadowFillSet : public VRefTarget
{
public:
  enum Fill  // in the order of drawing
  {
    kFill_Opaque,
    kFill_OpaqueDoubleSided,
    kFill_Terrain,
    kFill_AlphaTest,
    kFill_AlphaTestDoubleSided,
    kFillCount
  };

  static VSmartPtr<VShadowFillSet> Create(int mode);  // null for a number that is no mode
  virtual void Init(VLightShadowMap& shadowMap) = 0;  // once that has its texture

  VTextureFormat GetColorFormat() const { return VTextureFormat::Float1; }
  VTextureFormat GetDepthStencilFormat() const { return VTextureFormat::DepthStencil; }
  hkvVec4 GetClearColor() const { return {1, 1, 1, 1}; }  // as far away as the light reaches

  static std::optional<Fill> GetFill(const VisSurface_cl& surface);                 // none: light goes through it
  VCompiledShaderPass* GetPass(Fill fill) const;                                    // null when the shaders are missing
  void PrepareView(int view) const;                                                 // all passes of the set
  void PreparePass(VCompiledShaderPass& pass, int view, bool isDoubleSided) const;  // also one that a surface brings
  virtual void PostProcess() {}  // when all views are drawn; may leave another context current

protected:
  void CreateTechniques(VLightShadowMap& shadowMap, const char* library, const VTechniqueConfig& config);
  void DisableOpaquePixelShaders() const;

  VLightShadowMap* m_ShadowMap = nullptr;  // owns it

private:
  std::array<VSmartPtr<VCompiledTechnique>, kFillCount> m_Techniques;
};

// The depth of the projection.
class VShadowFillSetDepth : public VShadowFillSet
{
public:
  void Init(VLightShadowMap& shadowMap) override;
};

// Depth that grows evenly with the distance.
class VShadowFillSetLinear : public VShadowFillSet
{
public:
  void Init(VLightShadowMap& shadowMap) override;
};

// The distance from the light over its radius, blurred: exponential shadows.
class VShadowFillSetEsm : public VShadowFillSetLinear
{
public:
  VShadowFillSetEsm();
  ~VShadowFillSetEsm() override;
  void Init(VLightShadowMap& shadowMap) override;
  void PostProcess() override;

private:
  void CreateBlurContexts();
  void CreateBlurTechniques();
  void DrawToOtherContext(const VCompiledTechnique& technique);

  VSmartPtr<VCompiledTechnique> m_BlurHorizontal;
  VSmartPtr<VCompiledTechnique> m_BlurVertical;
  VSmartPtr<VCompiledTechnique> m_Copy;
  VSmartPtr<VCompiledTechnique> m_Mix;
  VSmartPtr<VisRenderContext_cl> m_Contexts[2];  // of a scratch texture and of the shadow map
  int m_NextContext = 0;                         // the other one has the picture
};
