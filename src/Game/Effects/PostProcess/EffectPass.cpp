/*
 * Loads techniques for screen effects and draws their first pass over a whole target, and provides
 * the set-up that these effects share. An effect creates its contexts here, hands one to
 * ScheduleEffect so that the node runs it, and gives it back through UnscheduleEffect. Missing
 * techniques are tolerated, because each access to the pass tests it for null first.
 */
#include "Game/Effects/PostProcess/EffectPass.h"

#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>

EffectPass::EffectPass(const char* library, const char* technique, const VTechniqueConfig& config,
                       const char* parameters)
    : m_Technique(VisShaders_cl::LoadTechnique(library, technique, &config, parameters))
{}

// One register holds four floats, so values must point to 4 * registerCount of them.
void EffectPass::Set(std::string_view name, const float* values, int registerCount) const
{
  if (VCompiledShaderPass* pass = Get())
    for (const VShaderStage stage : {VShaderStage::Pixel, VShaderStage::Vertex})
      pass->GetConstantBuffer(stage).SetSingleParameterF(name, values, registerCount);
}

// Unlike the constants, textures are bound to the pixel stage only.
void EffectPass::SetTexture(int sampler, VTextureObject* texture) const
{
  if (VCompiledShaderPass* pass = Get())
    pass->SetTexture(VShaderStage::Pixel, sampler, texture);
}

void EffectPass::Draw(VTextureObject* texture) const
{
  if (VCompiledShaderPass* pass = Get())
    DeferrishlyRendererNode::RenderVertices(DeferrishlyRendererNode::GetOverlayBufferFinal(), *pass, texture);
}

// The context stays current afterwards, so a caller that still needs the previous one must restore
// it. If activation fails, nothing is drawn, and the picture doesn't end up in another target.
void EffectPass::DrawInto(VisRenderContext_cl& context, VTextureObject* texture) const
{
  if (context.Activate())
    Draw(texture);
}

hkvVec2 GetTextureSize(const VTextureObject& texture)
{
  return {static_cast<float>(texture.GetWidth()), static_cast<float>(texture.GetHeight())};
}

// A texture of 1280 x 720 gives 1280, 720, 1/1280, 1/720. Neither side may be zero.
hkvVec4 GetSizeAndInverse(const VTextureObject& texture)
{
  const hkvVec2 size = GetTextureSize(texture);
  return {size.x, size.y, 1.0f / size.x, 1.0f / size.y};
}

hkvVec4 GetInverseAndSize(const VTextureObject& texture)
{
  const hkvVec2 size = GetTextureSize(texture);
  return {1.0f / size.x, 1.0f / size.y, size.x, size.y};
}

VSmartPtr<VisRenderContext_cl> CreateEffectContext(const InferredRenderingSystem& node, const char* name,
                                                   VTextureObject* color, VTextureObject* depthStencil)
{
  const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
  context->SetName(name);
  context->SetCamera(node.GetViewContext()->GetCamera());
  context->SetRenderTarget(0, color);
  context->SetDepthStencilTarget(depthStencil);
  SyncContextView(node, *context);
  return context;
}

VSmartPtr<VisRenderContext_cl> CreateScratchContext(const InferredRenderingSystem& node, const char* name, int width,
                                                    int height, VTextureFormat format, int index)
{
  // A size of 0 x 0 becomes 1 x 1, so the pool isn't asked for an empty texture.
  return CreateEffectContext(
      node, name, ScratchTexturePool_cl::GetScratchTexture(std::max(width, 1), std::max(height, 1), format, index));
}

void ScheduleEffect(VPostProcessingBaseComponent& effect, VisRenderContext_cl* context)
{
  context->SetPriority(effect.GetPriority());
  context->SetUserData(&effect);
  // This loop links the context to the effect, so that rendering the context leads to its Execute
  // function.
  context->SetRenderLoop(new PostProcessRenderLoop_cl(&effect));
  effect.GetNode()->GetContextContainer().AddContext(context);
  effect.SetTargetContext(context);
}

void UnscheduleEffect(VPostProcessingBaseComponent& effect)
{
  // The effect may have lost its node already. The context is removed first, because the effect's
  // pointer to it is cleared below.
  if (IVRendererNode* node = effect.GetNode())
    node->GetContextContainer().RemoveContext(effect.GetTargetContext());
  effect.SetTargetContext(nullptr);
}

InferredRenderingSystem* GetNodeToInitializeOn(const VPostProcessingBaseComponent& effect)
{
  auto* node = VCast<InferredRenderingSystem>(effect.GetNode());
  // The cast gives null for other kinds of nodes, and a node without a view context has no camera
  // for CreateEffectContext.
  return node && node->GetViewContext() && effect.IsActive() && !effect.IsInitialized() ? node : nullptr;
}
