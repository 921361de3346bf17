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
  enum Fill  // in the order of drawing
  {
    kFill_Opaque,
    kFill_OpaqueDoubleSided,
    kFill_Terrain,
    kFill_AlphaTest,
    kFill_AlphaTestDoubleSided,
    kFillCount
  };

  static VSmartPtr<VShadowFillSet> Create(int mode);  // null for an unknown mode
  virtual void Init(VLightShadowMap& shadowMap) = 0;  // call it once the map has its texture

  VTextureFormat GetColorFormat() const { return VTextureFormat::Float1; }
  VTextureFormat GetDepthStencilFormat() const { return VTextureFormat::DepthStencil; }
  hkvVec4 GetClearColor() const { return {1, 1, 1, 1}; }  // the maximum distance

  static std::optional<Fill> GetFill(const VisSurface_cl& surface);  // nullopt if the surface casts no shadow
  VCompiledShaderPass* GetPass(Fill fill) const;                     // null when the shaders are missing
  void PrepareView(int view) const;                                  // sets the view's constants on all passes
  // Also works for a surface's own pass.
  void PreparePass(VCompiledShaderPass& pass, int view, bool isDoubleSided) const;
  virtual void PostProcess() {}  // after all views are drawn; may change the current context

protected:
  void CreateTechniques(VLightShadowMap& shadowMap, const char* library, const VTechniqueConfig& config);
  void DisableOpaquePixelShaders() const;

  VLightShadowMap* m_ShadowMap = nullptr;  // the owner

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
  VSmartPtr<VisRenderContext_cl> m_Contexts[2];  // ping-pong between a scratch texture and the shadow map
  int m_NextContext = 0;                         // the other one holds the current image
};
