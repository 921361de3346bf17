#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RendererNode.h"

#include <functional>
#include <set>

class HalfSizeLighting;
class IVisShaderProvider_cl;
class ShaderProviderFactory;
class VBufferResolver;
class VTimeOfDay;
class VisionRenderLoop_cl;

// The game's renderer node, which draws one view with a light pre-pass. The initial pass fills the G-buffer; the light
// effects accumulate into the lighting buffer; the composition pass shades the opaque surfaces; the translucency pass
// follows; and the final-stage effects produce the image.
class InferredRenderingSystem : public DeferrishlyRendererNode, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  InferredRenderingSystem();  // uses the main context; the caller must call InitializeRenderer
  // Without a context the node draws on the main one. The aspect ratio (width / height) derives a missing field-of-view
  // angle; 0 uses the target's own ratio.
  InferredRenderingSystem(VisRenderContext_cl* referenceContext, bool constructionFlag, float aspectRatio);
  ~InferredRenderingSystem() override;
  static void InferredRenderingSystem_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;

  // Life
  void InitializeRenderer() override;
  void DeInitializeRenderer() override;
  void SetReferenceContext(VisRenderContext_cl* context) override;
  void SetResolution(int width, int height);  // if the size differs, resizes to the reference context

  // Passes. Effects that need the view's camera or collector use GetViewContext, which is the translucency context.
  VisRenderContext_cl* GetViewContext() const override { return m_TranslucencyContext; }
  VisRenderContext_cl* GetInitialPassContext() const { return m_InitialPassContext; }
  VisRenderContext_cl* GetPrepareForLightingContext() const { return m_PrepareForLightingContext; }
  VisRenderContext_cl* GetCompositionContext() const { return m_CompositionContext; }
  VaelVisibilityCollector* GetVisibilityCollector() const;  // shared by all passes; null until initialised

  // Such a node only borrows the scene: it leaves the field of view, the ambient light and the shaders of surfaces
  // alone, and gets no interface drawn over its picture.
  bool DrawsCubeFace() const;

  // View. Angles in degrees.
  void SetFieldOfView(float horizontal, float vertical) override;
  void GetFinalFieldOfView(float& horizontal, float& vertical) const override;
  void SetClipPlanes(float nearPlane, float farPlane) override;
  void GetClipPlanes(float& nearPlane, float& farPlane) const override;
  void SetCustomProjection(const hkvMat4& projection) override;

  // Buffers
  VTextureObject* GetGBuffer(int index) const override;
  VTextureObject* GetLinearDepth() const override;
  VTextureObject* GetSceneColorTarget() const override;
  VTextureObject* GetDepthStencilTarget() const override;
  void GetLightingBufferSize(int& width, int& height) const;
  void ClearLightingBufferOnce();  // the first light pass of a frame calls it, with the buffer bound as target
  void ResolveLightingBuffer();    // the last one calls it

  // Lights at half the resolution in each direction cost a quarter.
  void SetHalfSizeLighting(bool isHalfSize);
  VTextureObject* GetLightPassBuffer(int index) const;  // as GetGBuffer, in the size that the light passes work at
  void PrepareLightPassBuffers();                       // after the initial pass

  // A copy of the scene colour, made every frame while at least one key requires it.
  void SetRequiresResolvedColorBuffer(const void* key, bool isRequired) override;
  bool IsResolvedColorBufferRequired(const void* key) const override { return m_ResolveRequesters.contains(key); }
  VTextureObject* GetResolvedColorBuffer() const override;  // warns and returns null if nothing has requested it
  void SetResolveRenderHook(unsigned int hook) override;

  // Effects
  bool AddComponent(IVObjectComponent* component) override;
  bool RemoveComponent(IVObjectComponent* component) override;
  bool IsInternalComponent(const IVObjectComponent* component) const override;
  // The next frame initialises any that are not initialised.
  void MarkPostProcessorsDirty() { m_ArePostProcessorsDirty = true; }
  int GetRequiredBuffers() const;  // the union over all effects that it has ever had

  // Surface shaders
  void SetShaderProviderFactory(std::unique_ptr<ShaderProviderFactory> factory);
  IVisShaderProvider_cl* GetShaderProvider() const { return m_ShaderProvider; }

  // Appearance
  bool GetUseHDR() const { return m_UseHDR; }
  void SetUseHDR(bool useHDR);
  void SetTimeOfDay(VTimeOfDay* timeOfDay);  // null uses the world's, if any
  enum class ExposureMode : int32_t
  {
    Auto,
    Fixed,
    Stage
  };
  enum class ParticleRenderingMode : int32_t
  {
    Auto,
    FullSize,
    QuarterSize
  };
  ParticleRenderingMode m_ParticleRenderingMode = ParticleRenderingMode::Auto;
  hkvVec4 m_AmbientColor{0, 0, 0, 1};              // of the whole scene
  hkvVec4 m_NonLightGridAmbientColor{0, 0, 0, 1};  // of stages without a light grid
  ExposureMode m_ExposureMode = ExposureMode::Auto;
  float m_ExposureLumMin = 0.0f;  // the luminance mapped to black, unless exposure is automatic
  float m_ExposureLumMax = 0.5f;  // the luminance mapped to white

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  // Life
  void ListenToEngine();
  void CopyViewFromContext();
  VSmartPtr<VisRenderContext_cl> CreatePassContext(const char* name, int renderFlags, float priority);
  void CreateTranslucencyPass();
  void CreateInitialPass();
  void CreateCompositionPass();
  void ReleasePasses();
  void ActivateShaderProvider();
  void ReleaseShaderProvider();

  // Changes
  void UpdateFinalFieldOfView();
  void SpreadView(const std::function<void(VisionRenderLoop_cl&)>& tellLoop,
                  const std::function<void(VPostProcessingBaseComponent&)>& tellEffect);
  void UpdateColorResolver();
  void UpdatePostProcessors();
  int CountFinalStages() const;
  void UpdateAmbient();
  void ApplyExposure();

  bool m_UseHDR = true;
  int m_RequiredBuffers = 0;  // accumulated from removed effects
  bool m_ArePostProcessorsDirty = false;
  bool m_HasHalfSizeLighting = false;
  std::unique_ptr<HalfSizeLighting> m_HalfSizeLighting;
  int m_LastClearFrame = -1;  // when the lighting buffer was last cleared
  VSmartPtr<VTimeOfDay> m_TimeOfDay;

  int m_Width = 0;  // pixels
  int m_Height = 0;
  float m_AspectRatio = 0.0f;
  hkvVec2 m_RequestedFov{90.0f, 0.0f};
  hkvVec2 m_FinalFov{90.0f, 0.0f};  // the effective angles
  float m_NearPlane = 0.0f;
  float m_FarPlane = 0.0f;

  VSmartPtr<VisRenderContext_cl> m_InitialPassContext;
  VSmartPtr<VisRenderContext_cl> m_PrepareForLightingContext;  // rendered by the initial pass
  VSmartPtr<VisRenderContext_cl> m_CompositionContext;
  VSmartPtr<VisRenderContext_cl> m_TranslucencyContext;

  std::unique_ptr<VBufferResolver> m_ColorResolver;  // exists while the resolved colour is required
  std::set<const void*> m_ResolveRequesters;
  unsigned int m_ResolveRenderHook = 0x100;

  std::unique_ptr<ShaderProviderFactory> m_ShaderProviderFactory;
  VSmartPtr<IVisShaderProvider_cl> m_ShaderProvider;
  VSmartPtr<IVisShaderProvider_cl> m_PreviousShaderProvider;
};

// Copies the field of view, clip planes and projection of the node's view to an effect's context.
void SyncContextView(const InferredRenderingSystem& node, VisRenderContext_cl& context);
