#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Scene/Component.h"

// An effect of a renderer node: it draws into its target context while it is active.
class VPostProcessingBaseComponent : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  VPostProcessingBaseComponent();
  explicit VPostProcessingBaseComponent(IVRendererNode* node);  // becomes a component of the node
  ~VPostProcessingBaseComponent() override;
  void Serialize(VArchive& archive) override;  // version, active flag, owning node, to which it adds itself

  IVRendererNode* GetNode() const;                         // its owner, or null
  void SetOwner(VisTypedEngineObject_cl* owner) override;  // null de-initialises it first
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  virtual void Execute() {}  // draws, with the target context current
  virtual void InitializePostProcessor() {}
  virtual void DeInitializePostProcessor() {}
  void ReInitializePostProcessor();  // both, only when it is initialised
  bool IsInitialized() const { return m_IsInitialized; }

  bool IsActive() const { return m_IsActive; }
  virtual void SetActive(bool active);  // initialises or de-initialises it when that changes
  float GetPriority() const { return m_Priority; }
  int GetRequiredBuffers() const { return m_RequiredBuffers; }

  // Changes of the node's view. The base keeps nothing of them.
  virtual void SetFOV(float /*fovX*/, float /*fovY*/) {}
  virtual void SetClipPlanes(float /*nearPlane*/, float /*farPlane*/) {}
  virtual void SetCustomProjectionMatrix(const hkvMat4&) {}

  VisRenderContext_cl* GetTargetContext() const { return m_TargetContext; }
  virtual void SetTargetContext(VisRenderContext_cl* context) { m_TargetContext = context; }
  virtual bool IsIdentity() const { return false; }
  virtual void OnComponentsChanged() {}                              // others came to the node, or left it
  virtual void CopyParametersFrom(VPostProcessingBaseComponent*) {}  // of the same class, when the node is made anew
  virtual bool MovesToNextNode() const { return false; }  // a new node that lacks it gets one: visions of the player
  bool TestForFinalStagePostprocessor() const { return m_IsFinalStage; }  // finishes the picture

  void BlurResolvableContext(int mode, int rounds);  // blurs the current context's colours in place

protected:
  bool m_IsActive = true;
  bool m_IsInitialized = false;
  bool m_IsFinalStage = false;
  float m_Priority = 0.0f;    // of its context; lower ones are drawn and initialised first
  int m_RequiredBuffers = 0;  // bits for the node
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

// An effect whose result others read.
class BufferProviderPostProcessor : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  using VPostProcessingBaseComponent::VPostProcessingBaseComponent;
  virtual VTextureObject* GetProvidedBuffer() const { return nullptr; }
};

// Keeps a copy of a context's colours, as they are when a hook is raised in it or in one that shares its collector.
class VBufferResolver : public IVisCallbackHandler_cl
{
public:
  VBufferResolver(VisRenderContext_cl* context, unsigned int renderHook);
  ~VBufferResolver() override;

  bool Initialize();  // false when the context has no colours to copy
  void SetRenderHook(unsigned int renderHook) { m_RenderHook = renderHook; }
  VTextureObject* GetTexture() const { return m_Texture; }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  VSmartPtr<VisRenderContext_cl> m_Context;
  unsigned int m_RenderHook;
  VSmartPtr<VTextureObject> m_Texture;
};
