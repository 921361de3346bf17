#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Scene/Component.h"

// Base of post-processing effects, which are components of a renderer node and draw into their target context.
class VPostProcessingBaseComponent : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  VPostProcessingBaseComponent();
  explicit VPostProcessingBaseComponent(IVRendererNode* node);  // becomes a component of the node
  ~VPostProcessingBaseComponent() override;
  // Writes version, active flag and owning node; loading adds the effect to that node.
  void Serialize(VArchive& archive) override;

  IVRendererNode* GetNode() const;                         // the node that owns the effect, or null
  void SetOwner(VisTypedEngineObject_cl* owner) override;  // null de-initialises the effect first
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  virtual void Execute() {}  // draws the effect; the target context is current
  virtual void InitializePostProcessor() {}
  virtual void DeInitializePostProcessor() {}
  void ReInitializePostProcessor();  // de-initialises and initialises the effect; ignored unless it is initialised
  bool IsInitialized() const { return m_IsInitialized; }

  bool IsActive() const { return m_IsActive; }
  virtual void SetActive(bool active);  // initialises or de-initialises the effect if its state changes
  float GetPriority() const { return m_Priority; }
  enum RequiredBuffers  // the node collects them; it has all buffers anyway
  {
    kBuffer_SceneColor = 1,
    kBuffer_Depth = 2,
    kBuffer_Normals = 4,
    kBuffer_Lighting = 8
  };
  int GetRequiredBuffers() const { return m_RequiredBuffers; }

  // Notifications of changes to the node's view. The base class ignores them.
  virtual void SetFOV(float /*fovX*/, float /*fovY*/) {}
  virtual void SetClipPlanes(float /*nearPlane*/, float /*farPlane*/) {}
  virtual void SetCustomProjectionMatrix(const hkvMat4&) {}

  VisRenderContext_cl* GetTargetContext() const { return m_TargetContext; }
  virtual void SetTargetContext(VisRenderContext_cl* context) { m_TargetContext = context; }
  virtual bool IsIdentity() const { return false; }
  virtual void OnComponentsChanged() {}  // a component of the node was added or removed
  // When a node is rebuilt, the new node's effect takes its parameters from the old node's effect of the same class.
  virtual void CopyParametersFrom(VPostProcessingBaseComponent*) {}
  // True if a rebuilt node must get this effect again, like vision effects.
  virtual bool MovesToNextNode() const { return false; }
  bool TestForFinalStagePostprocessor() const { return m_IsFinalStage; }  // true if the effect writes the final image

  void BlurResolvableContext(int mode, int rounds);  // blurs the current context's colours in place

protected:
  bool m_IsActive = true;
  bool m_IsInitialized = false;
  bool m_IsFinalStage = false;
  float m_Priority = 0.0f;    // priority of the effect's context; lower values are initialised and drawn first
  int m_RequiredBuffers = 0;  // bit mask of RequiredBuffers
  VSmartPtr<VisRenderContext_cl> m_TargetContext;
  VSmartPtr<VTextureObject> m_SourceTextures[2];
};

// Runs an effect as the render loop of its context.
class PostProcessRenderLoop_cl : public IVisRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  explicit PostProcessRenderLoop_cl(VPostProcessingBaseComponent* effect = nullptr) : m_Effect(effect) {}
  void OnDoRenderLoop(void* userData) override;

private:
  VWeakPtr<VPostProcessingBaseComponent> m_Effect;
};

// An effect whose output texture is read by other effects.
class BufferProviderPostProcessor : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  using VPostProcessingBaseComponent::VPostProcessingBaseComponent;
  virtual VTextureObject* GetProvidedBuffer() const { return nullptr; }
};

// Copies a context's colour target when a render hook is raised in that context, or in one that shares its collector.
class VBufferResolver : public IVisCallbackHandler_cl
{
public:
  VBufferResolver(VisRenderContext_cl* context, unsigned int renderHook);
  ~VBufferResolver() override;

  bool Initialize();  // false if the context has no colour target
  void SetRenderHook(unsigned int renderHook) { m_RenderHook = renderHook; }
  VTextureObject* GetTexture() const { return m_Texture; }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  VSmartPtr<VisRenderContext_cl> m_Context;
  unsigned int m_RenderHook;
  VSmartPtr<VTextureObject> m_Texture;
};
