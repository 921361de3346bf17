/*
 * Gives the light passes their shared setup: joining a node, a render context that draws into the
 * node's lighting buffer, and the textures that their shaders read. CreateLightContext sets the
 * target context and the source textures, so BindGBuffer, GetTexelSize and GetView belong between
 * it and ReleaseLightContext. The priority is passed to the context and also decides which pass
 * resolves the buffer at the end.
 */
#include "Game/Rendering/Lights/LightPass.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Light.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/LightShaders.h"

LightPass::LightPass(float priority, int requiredBuffers)
{
  m_Priority = priority;
  m_RequiredBuffers = requiredBuffers;
}

// Adds the pass to the node. Call it when the object is fully constructed, because the node asks it for its class and
// its buffers.
void LightPass::JoinNode(InferredRenderingSystem* node)
{
  if (node)
    node->AddComponent(this);
}

InferredRenderingSystem* LightPass::GetSystem() const
{
  return VCast<InferredRenderingSystem>(GetOwner());
}

// CreateLightContext uses the node and its view context without null checks, so this must be true
// before it is called.
bool LightPass::CanInitialize() const
{
  return !m_IsInitialized && m_IsActive && GetSystem() && GetSystem()->GetViewContext();
}

void LightPass::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VPostProcessingBaseComponent::OnVariableValueChanged(variable, text);
  ReInitializePostProcessor();
}

// The version comes before the node in the archive, and both directions depend on that order.
// Saving returns null, so that the caller doesn't add the pass to its node again.
InferredRenderingSystem* LightPass::ExchangeNode(VArchive& archive)
{
  uint8_t version = 0;
  InferredRenderingSystem* node = GetSystem();
  archive.Exchange(version);
  archive.ExchangeReference(node);
  return archive.IsLoading() ? node : nullptr;
}

void LightPass::CreateLightContext(const char* name)
{
  InferredRenderingSystem& node = *GetSystem();
  const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
  context->SetName(name);
  context->SetCamera(node.GetViewContext()->GetCamera());
  context->SetVisibilityCollector(node.GetViewContext()->GetVisibilityCollector());
  context->SetRenderTarget(0, node.GetLightPassBuffer(IVRendererNode::kGBuffer_Lighting));
  context->SetDepthStencilTarget(node.GetLightPassBuffer(IVRendererNode::kGBuffer_DepthStencil));
  SyncContextView(node, *context);
  context->SetUserData(this);
  context->SetPriority(m_Priority);
  context->SetRenderLoop(new PostProcessRenderLoop_cl(this));
  SetTargetContext(context);
  node.GetContextContainer().AddContext(context);
  m_SourceTextures[0] = node.GetLightPassBuffer(IVRendererNode::kGBuffer_Normals);
  m_SourceTextures[1] = node.GetLightPassBuffer(IVRendererNode::kGBuffer_LinearDepth);
}

void LightPass::ReleaseLightContext()
{
  // This must happen while the member still holds the context, because it tells the container
  // which one to remove.
  if (IVRendererNode* node = GetNode())
    node->GetContextContainer().RemoveContext(m_TargetContext);
  SetTargetContext(nullptr);
  std::ranges::fill(m_SourceTextures, nullptr);
}

void LightPass::BindGBuffer(VCompiledShaderPass& pass, const LightViewConstants& view) const
{
  pass.SetTexture(VShaderStage::Pixel, view.normalTexture, m_SourceTextures[0]);
  pass.SetTexture(VShaderStage::Pixel, view.depthTexture, m_SourceTextures[1]);
}

hkvVec2 LightPass::GetTexelSize() const
{
  int width = 0;
  int height = 0;
  m_TargetContext->GetSize(width, height);
  return {1.0f / static_cast<float>(width), 1.0f / static_cast<float>(height)};
}

LitView LightPass::GetView() const
{
  const std::array<hkvVec3, 4>& corners = GetNode()->GetRendererNodeHelper().GetFarCorners();
  // Dividing by the depth turns a corner into a slope. The sign of y flips because the view counts
  // y downwards: a corner at (-10, 5, 10) gives (-1, -0.5).
  const auto getSlopes = [](const hkvVec3& corner) { return hkvVec2(corner.x / corner.z, -corner.y / corner.z); };
  LitView view = {m_TargetContext->GetCamera()->GetWorldToCameraTransformation(), getSlopes(corners[0]),
                  getSlopes(corners[2])};
  m_TargetContext->GetSize(view.width, view.height);
  return view;
}

// The pass with the higher priority value resolves the buffer. Two passes need different values,
// because with equal ones neither would do it.
void LightPass::FinishLightingBuffer(const LightPass* otherPass)
{
  if (!otherPass || m_Priority > otherPass->GetPriority())
    GetSystem()->ResolveLightingBuffer();
}

bool NeedsOwnVolume(VaelLightData& data)
{
  return data.GetActiveShadowMap() || data.GetLight()->HasClippingBox();
}
