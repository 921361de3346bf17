#pragma once

#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"

#include <array>
#include <optional>

class VLightShadowMap;
class VisRenderContext_cl;

// The shaders and texture formats for rendering a shadow map in one mode.
class VShadowFillSet : public VRefTarget
{
public:
  enum Fill  // kinds of surfaces, in the order in which they are drawn
  {
    kFill_Opaque,
    kFill_OpaqueDoubleSided,
    kFill_Terrain,
    kFill_AlphaTest,
    kFill_AlphaTestDoubleSided,
    kFillCount
  };

  static VSmartPtr<VShadowFillSet> Create(int mode);  // null for an unknown mode
  virtual void Init(VLightShadowMap& shadowMap) = 0;  // call it when the map has its texture

  VTextureFormat GetColorFormat() const { return VTextureFormat::Float1; }
  VTextureFormat GetDepthStencilFormat() const { return VTextureFormat::DepthStencil; }
  hkvVec4 GetClearColor() const { return {1, 1, 1, 1}; }  // the maximum distance

  static std::optional<Fill> GetFill(const VisSurface_cl& surface);  // no value if the surface casts no shadow
  VCompiledShaderPass* GetPass(Fill fill) const;                     // null if the shaders are missing
  void PrepareView(int view) const;                                  // sets the constants of this view in all passes
  // Can also be used for the own shadow pass of a surface.
  void PreparePass(VCompiledShaderPass& pass, int view, bool isDoubleSided) const;
  virtual void PostProcess() {}  // called after all views are drawn; may change the current context

protected:
  void CreateTechniques(VLightShadowMap& shadowMap, const char* library, const VTechniqueConfig& config);
  void DisableOpaquePixelShaders() const;

  VLightShadowMap* m_ShadowMap = nullptr;  // owner of the fill set

private:
  std::array<VSmartPtr<VCompiledTechnique>, kFillCount> m_Techniques;
};

// Stores projected depth.
class VShadowFillSetDepth : public VShadowFillSet
{
public:
  void Init(VLightShadowMap& shadowMap) override;
};

// Stores linear depth.
class VShadowFillSetLinear : public VShadowFillSet
{
public:
  void Init(VLightShadowMap& shadowMap) override;
};

// Exponential shadow maps (ESM): stores the distance to the light divided by its radius, and blurs it.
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
  VSmartPtr<VisRenderContext_cl> m_Contexts[2];  // blurring alternates between a scratch texture and the shadow map
  int m_NextContext = 0;                         // the other context contains the current image
};
