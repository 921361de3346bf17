/*
 * Holds the shared behaviour of effects that belong to a renderer node, and a helper that copies a
 * context's colours at a chosen render hook. SetActive, SetOwner and ReInitializePostProcessor
 * switch an effect on and off through its two virtual methods, guided by m_IsInitialized, which
 * the base class only reads. PostProcessRenderLoop_cl connects an effect to its context: rendering
 * the context runs the loop, and the loop calls Execute. VBufferResolver listens to render hooks
 * once Initialize has found a colour target.
 */
#include "Engine/Render/PostProcess.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"

#include <algorithm>

V_DEFINE_CLASS(VPostProcessingBaseComponent, IVObjectComponent, Vision::EngineModule);
V_DEFINE_CLASS(BufferProviderPostProcessor, VPostProcessingBaseComponent, Vision::EngineModule);
V_DEFINE_CLASS(PostProcessRenderLoop_cl, IVisRenderLoop_cl, Vision::EngineModule);

VPostProcessingBaseComponent::VPostProcessingBaseComponent() = default;

VPostProcessingBaseComponent::VPostProcessingBaseComponent(IVRendererNode* node)
{
  SetMadeByCode(node != nullptr);
  if (node)
    node->AddComponent(this);
}

VPostProcessingBaseComponent::~VPostProcessingBaseComponent() = default;

IVRendererNode* VPostProcessingBaseComponent::GetNode() const
{
  return VCast<IVRendererNode>(GetOwner());
}

bool VPostProcessingBaseComponent::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!IVObjectComponent::CanAttachToObject(object, errorText))
    return false;
  if (VCast<IVRendererNode>(object))
    return true;
  errorText += "Component can only be added to renderer nodes.";
  return false;
}

void VPostProcessingBaseComponent::SetOwner(VisTypedEngineObject_cl* owner)
{
  // De-initialising comes first, while GetNode still returns the old node, so that an effect can
  // use the node to undo its setup.
  if (!owner && m_IsInitialized)
    DeInitializePostProcessor();
  IVObjectComponent::SetOwner(owner);
}

void VPostProcessingBaseComponent::SetActive(bool active)
{
  if (active == m_IsActive)
    return;
  m_IsActive = active;
  // An effect activated before its node is initialised only keeps the flag, and is not initialised
  // here.
  if (!active && m_IsInitialized)
    DeInitializePostProcessor();
  else if (active && !m_IsInitialized && GetNode() && GetNode()->IsInitialized())
    InitializePostProcessor();
}

void VPostProcessingBaseComponent::ReInitializePostProcessor()
{
  if (!m_IsInitialized)
    return;
  DeInitializePostProcessor();
  InitializePostProcessor();
}

void VPostProcessingBaseComponent::Serialize(VArchive& archive)
{
  uint8_t version = 0;
  IVRendererNode* node = GetNode();
  // The same calls serve saving and loading, so their order is the stored format. Loading replaces
  // the local node with the stored one, and the effect is then added to it.
  archive.Exchange(version, m_IsActive);
  archive.ExchangeReference(node);
  if (archive.IsLoading() && node)
    node->AddComponent(this);
}

// Blurs a copy with a quarter of the width and height, where each round costs a sixteenth.
void VPostProcessingBaseComponent::BlurResolvableContext(int /*mode*/, int rounds)
{
  constexpr const char* kLibrary = "shaders/PostProcess.ShaderLib";
  constexpr int kReduction = 4;
  static auto& blur = *new VSmartPtr<VCompiledTechnique>(VisShaders_cl::LoadTechnique(kLibrary, "Blur"));
  static auto& resample = *new VSmartPtr<VCompiledTechnique>(VisShaders_cl::LoadTechnique(kLibrary, "Resample"));
  const VSmartPtr<VisRenderContext_cl> context = VisRenderContext_cl::GetCurrentContext();
  VTextureObject* picture = context->GetRenderTarget(0);
  if (!blur || !resample || !picture)
    return;
  // A picture of 1920 x 1080 is blurred at 480 x 270. The lower limit of 1 keeps a side shorter
  // than 4 pixels from becoming 0.
  const int width = std::max(picture->GetWidth() / kReduction, 1),
            height = std::max(picture->GetHeight() / kReduction, 1);
  const VSmartPtr<VTextureObject> reduced =
      ScratchTexturePool_cl::GetScratchTexture(width, height, picture->GetFormat(), -1);
  const VSmartPtr<VisRenderContext_cl> reducedContext = new VisRenderContext_cl;
  reducedContext->SetRenderTarget(0, reduced);
  if (!reducedContext->Activate())
    return;
  const auto draw = [](const VCompiledTechnique& technique, VTextureObject* source) {
    DeferrishlyRendererNode::RenderVertices(VRendererNodeHelper::GetFullScreenQuad(), *technique.GetPass(0), source);
  };
  draw(*resample, picture);
  VConstantBufferRegister steps;
  steps.Init(*blur->GetPass(0), "BlurSteps");
  // Each round blurs across and then down, with a step of half a texel of the reduced picture: 0.5
  // / 480 and 0.5 / 270 in the example above. With 0 rounds the picture is only shrunk and
  // enlarged again.
  for (int i = 0; i < rounds; ++i)
  {
    // Reading the target while drawing into it works: the shader gets a copy from before the draw.
    steps.Set(0.5f / static_cast<float>(width), 0.0f);
    draw(*blur, reduced);
    steps.Set(0.0f, 0.5f / static_cast<float>(height));
    draw(*blur, reduced);
  }
  // The original context must be current again, or the enlarged picture would go into the reduced
  // texture instead of the caller's target.
  context->Activate();
  draw(*resample, reduced);
}

void PostProcessRenderLoop_cl::OnDoRenderLoop(void* /*userData*/)
{
  // The pointer is weak, so the loop doesn't keep its effect alive and draws nothing once the
  // effect is gone.
  if (m_Effect && m_Effect->IsActive() && m_Effect->IsInitialized())
    m_Effect->Execute();
}

// Copies of a context's colours

VBufferResolver::VBufferResolver(VisRenderContext_cl* context, unsigned int renderHook)
    : m_Context(context),
      m_RenderHook(renderHook)
{}

VBufferResolver::~VBufferResolver() = default;

bool VBufferResolver::Initialize()
{
  const VTextureObject* picture = m_Context ? m_Context->GetRenderTarget(0) : nullptr;
  if (!picture)
    return false;
  m_Texture = VTextureObject::Create("ResolvedColors", picture->GetWidth(), picture->GetHeight(), picture->GetFormat());
  Vision::Callbacks.OnRenderHook.RegisterCallback(this);
  return m_Texture;
}

void VBufferResolver::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const auto* hook = static_cast<VRenderHookData*>(data);
  const VTextureObject* picture = m_Context->GetRenderTarget(0);
  const VisionVisibilityCollector_cl* view = m_Context->GetVisibilityCollector();
  // The test for a null view matters: two contexts without a collector would otherwise count as
  // the same view.
  const bool isSameView = view && hook->m_Context && hook->m_Context->GetVisibilityCollector() == view;
  if (hook->m_EntryConst == m_RenderHook && (hook->m_Context == m_Context || isSameView) && picture)
    m_Texture->GetDeviceTexture()->CopyLevel(*picture->GetDeviceTexture(), 0, 0);
}
