#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RendererNode.h"

#include <functional>
#include <set>

class IVisShaderProvider_cl;
class ShaderProviderFactory;
class VBufferResolver;
class VTimeOfDay;
class VisionRenderLoop_cl;

// Draws one view of the game's world. First pass: what the lights must know of each pixel. Then the lights, which are
// effects, fill the lighting buffer. Second pass: the opaque surfaces in that light. Third pass: everything that lets
// light through. The last effects turn the result into the picture.
class InferredRenderingSystem : public DeferrishlyRendererNode, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  InferredRenderingSystem();  // on the main context; InitializeRenderer is the caller's
  // Without a context the node draws on the main one. The aspect ratio (width / height) completes a field of view of
  // which only one angle is given; 0: the shape of the picture does.
  InferredRenderingSystem(VisRenderContext_cl* referenceContext, bool constructionFlag, float aspectRatio);
  ~InferredRenderingSystem() override;
  static void InferredRenderingSystem_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;

  // Life
  void InitializeRenderer() override;
  void DeInitializeRenderer() override;
  void SetReferenceContext(VisRenderContext_cl* context) override;
  void SetResolution(int width, int height);  // takes its size anew from the reference context when it is another one

  // Passes. Effects that need the view's camera or collector take the translucency context, GetViewContext.
  VisRenderContext_cl* GetViewContext() const override { return m_TranslucencyContext; }
  VisRenderContext_cl* GetInitialPassContext() const { return m_InitialPassContext; }
  VisRenderContext_cl* GetPrepareForLightingContext() const { return m_PrepareForLightingContext; }
  VisRenderContext_cl* GetCompositionContext() const { return m_CompositionContext; }
  VaelVisibilityCollector* GetVisibilityCollector() const;  // that all of them share; null while it is not initialised

  // Such a node only borrows the scene: it leaves the field of view, the ambient light and the shaders of surfaces
  // alone, and gets no interface drawn over its picture.
  bool DrawsCubeFace() const;

  // View. Angles in degrees.
  void RequestFieldOfView(float horizontal, float vertical);  // comes back through RenderSetup in the next frame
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
  void ClearLightingBufferOnce();  // the first light of a frame does it, with the buffer as a current target
  void ResolveLightingBuffer() {}  // what is read while it is drawn to is a copy anyway

  // A copy of the scene's colours, made in each frame while somebody needs it.
  void SetRequiresResolvedColorBuffer(const void* key, bool isRequired) override;
  bool IsResolvedColorBufferRequired(const void* key) const override { return m_ResolveRequesters.contains(key); }
  VTextureObject* GetResolvedColorBuffer() const override;  // null, with a warning, when nobody has asked for it
  void SetResolveRenderHook(unsigned int hook) override;

  // Effects
  bool AddComponent(IVObjectComponent* component) override;
  bool RemoveComponent(IVObjectComponent* component) override;
  bool IsInternalComponent(const IVObjectComponent* component) const override;
  void MarkPostProcessorsDirty() { m_ArePostProcessorsDirty = true; }  // the next frame initialises those that aren't
  int GetRequiredBuffers() const;                                      // of all effects that it ever had

  // Shaders of surfaces
  void SetShaderProviderFactory(std::unique_ptr<ShaderProviderFactory> factory);
  IVisShaderProvider_cl* GetShaderProvider() const { return m_ShaderProvider; }

  // Looks
  bool GetUseHDR() const { return m_UseHDR; }
  void SetUseHDR(bool useHDR);
  void SetTimeOfDay(VTimeOfDay* timeOfDay);  // null: the world's, if that has one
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
  float m_ExposureLumMin = 0.0f;  // luminance of black, unless the exposure is automatic
  float m_ExposureLumMax = 0.5f;  // of white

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
  int m_RequiredBuffers = 0;  // of effects that have left
  bool m_ArePostProcessorsDirty = false;
  int m_LastClearFrame = -1;  // of the lighting buffer
  VSmartPtr<VTimeOfDay> m_TimeOfDay;

  int m_Width = 0;  // pixels
  int m_Height = 0;
  float m_AspectRatio = 0.0f;
  hkvVec2 m_RequestedFov{90.0f, 0.0f};
  hkvVec2 m_FinalFov{90.0f, 0.0f};  // as it is drawn
  float m_NearPlane = 0.0f;
  float m_FarPlane = 0.0f;

  VSmartPtr<VisRenderContext_cl> m_InitialPassContext;
  VSmartPtr<VisRenderContext_cl> m_PrepareForLightingContext;  // the initial pass draws it
  VSmartPtr<VisRenderContext_cl> m_CompositionContext;
  VSmartPtr<VisRenderContext_cl> m_TranslucencyContext;

  std::unique_ptr<VBufferResolver> m_ColorResolver;  // while there are requesters
  std::set<const void*> m_ResolveRequesters;
  unsigned int m_ResolveRenderHook = 0x100;

  std::unique_ptr<ShaderProviderFactory> m_ShaderProviderFactory;
  VSmartPtr<IVisShaderProvider_cl> m_ShaderProvider;
  VSmartPtr<IVisShaderProvider_cl> m_PreviousShaderProvider;
};

// Gives the context of an effect the angles, planes and projection of the node's view.
void SyncContextView(const InferredRenderingSystem& node, VisRenderContext_cl& context);
