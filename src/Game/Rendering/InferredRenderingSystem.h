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

// The renderer node of the game, which draws one view with a light pre-pass. The initial pass fills the G-buffer. The
// light effects write into the lighting buffer. The composition pass draws the opaque surfaces with that light, and is
// followed by the translucency pass. Finally, the final-stage effects create the picture.
class InferredRenderingSystem : public DeferrishlyRendererNode, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  InferredRenderingSystem();  // uses the main context; the caller must call InitializeRenderer
  // Without a context, the node uses the main one. The aspect ratio (width / height) is used to calculate a missing
  // field-of-view angle; 0 stands for the ratio of the target.
  InferredRenderingSystem(VisRenderContext_cl* referenceContext, bool constructionFlag, float aspectRatio);
  ~InferredRenderingSystem() override;
  static void InferredRenderingSystem_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;

  // Life
  void InitializeRenderer() override;
  void DeInitializeRenderer() override;
  void SetReferenceContext(VisRenderContext_cl* context) override;
  // Adapts the node to the size of the reference context. Only useful for owners that keep the node, because
  // RenderSetup creates a new one for each size.
  void SetResolution(int width, int height);

  // Passes. GetViewContext returns the translucency context. Effects that need the camera or the visibility collector
  // of the view must use it.
  VisRenderContext_cl* GetViewContext() const override { return m_TranslucencyContext; }
  VisRenderContext_cl* GetInitialPassContext() const { return m_InitialPassContext; }
  VisRenderContext_cl* GetPrepareForLightingContext() const { return m_PrepareForLightingContext; }
  VisRenderContext_cl* GetCompositionContext() const { return m_CompositionContext; }
  VaelVisibilityCollector* GetVisibilityCollector() const;  // shared by all passes; null before the initialisation

  // True if the node renders a side of a cube map. Such a node doesn't change the field of view, the ambient light or
  // the shaders of surfaces, and has no GUI.
  bool DrawsCubeFace() const;

  // View. Angles are in degrees.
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
  // The first light pass in a frame calls this function while the buffer is bound as target.
  void ClearLightingBufferOnce();
  void ResolveLightingBuffer();  // the last light pass in a frame calls this function

  // Calculates lights at half the resolution in each direction, which takes a quarter of the time.
  void SetHalfSizeLighting(bool isHalfSize);
  VTextureObject* GetLightPassBuffer(int index) const;  // returns the buffer in the size that the light passes use
  void PrepareLightPassBuffers();                       // called after the initial pass

  // A copy of the scene colour, made every frame while at least one key requires it.
  void SetRequiresResolvedColorBuffer(const void* key, bool isRequired) override;
  bool IsResolvedColorBufferRequired(const void* key) const override { return m_ResolveRequesters.contains(key); }
  // Prints a warning and returns null if nobody has requested it.
  VTextureObject* GetResolvedColorBuffer() const override;
  void SetResolveRenderHook(unsigned int hook) override;

  // Effects
  bool AddComponent(IVObjectComponent* component) override;
  bool RemoveComponent(IVObjectComponent* component) override;
  bool IsInternalComponent(const IVObjectComponent* component) const override;
  // Effects that are not initialised are initialised in the next frame.
  void MarkPostProcessorsDirty() { m_ArePostProcessorsDirty = true; }
  int GetRequiredBuffers() const;  // buffers that any current or earlier effect of this node has required

  // Surface shaders
  void SetShaderProviderFactory(std::unique_ptr<ShaderProviderFactory> factory);
  IVisShaderProvider_cl* GetShaderProvider() const { return m_ShaderProvider; }

  // Appearance
  bool GetUseHDR() const { return m_UseHDR; }
  void SetUseHDR(bool useHDR);
  void SetTimeOfDay(VTimeOfDay* timeOfDay);  // null stands for the time of day of the world, if there is one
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
  hkvVec4 m_AmbientColor{0, 0, 0, 1};              // ambient colour of the scene
  hkvVec4 m_NonLightGridAmbientColor{0, 0, 0, 1};  // ambient colour of stages without a light grid
  ExposureMode m_ExposureMode = ExposureMode::Auto;
  float m_ExposureLumMin = 0.0f;  // luminance that is displayed as black, unless the exposure is automatic
  float m_ExposureLumMax = 0.5f;  // luminance that is displayed as white

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  // Life
  void ListenToEngine();
  void CopyViewFromContext();
  VSmartPtr<VisRenderContext_cl> CreatePassContext(const char* name, float priority);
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
  int m_RequiredBuffers = 0;  // requirements of removed effects
  bool m_ArePostProcessorsDirty = false;
  bool m_HasHalfSizeLighting = false;
  std::unique_ptr<HalfSizeLighting> m_HalfSizeLighting;
  int m_LastClearFrame = -1;  // frame in which the lighting buffer was last cleared
  VSmartPtr<VTimeOfDay> m_TimeOfDay;

  int m_Width = 0;  // pixels
  int m_Height = 0;
  float m_AspectRatio = 0.0f;
  hkvVec2 m_RequestedFov{90.0f, 0.0f};
  hkvVec2 m_FinalFov{90.0f, 0.0f};  // angles that are actually used
  float m_NearPlane = 0.0f;
  float m_FarPlane = 0.0f;

  VSmartPtr<VisRenderContext_cl> m_InitialPassContext;
  VSmartPtr<VisRenderContext_cl> m_PrepareForLightingContext;  // the initial pass renders it
  VSmartPtr<VisRenderContext_cl> m_CompositionContext;
  VSmartPtr<VisRenderContext_cl> m_TranslucencyContext;

  std::unique_ptr<VBufferResolver> m_ColorResolver;  // null unless the resolved colour is required
  std::set<const void*> m_ResolveRequesters;
  unsigned int m_ResolveRenderHook = 0x100;

  std::unique_ptr<ShaderProviderFactory> m_ShaderProviderFactory;
  VSmartPtr<IVisShaderProvider_cl> m_ShaderProvider;
  VSmartPtr<IVisShaderProvider_cl> m_PreviousShaderProvider;
};

// Copies the field of view, clip planes and projection of the node's view to an effect's context.
void SyncContextView(const InferredRenderingSystem& node, VisRenderContext_cl& context);
