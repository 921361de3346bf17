/*
 * Lets lights be calculated in buffers of half the width and height. ShrinkBuffers reduces the
 * node's normals and depth, the light passes then draw into the small light buffer, and
 * SpreadLight brings the result back into the node's lighting buffer. The order matters, because
 * each step reads what the previous one has written. Textures and sizes are taken once, in the
 * constructor, so the object fits only the buffers that the node had then.
 */
#include "Game/Rendering/Lights/HalfSizeLighting.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>

static VSmartPtr<VTextureObject> CreateHalfSize(const VTextureObject& whole)
{
  // Rounds down, but never to zero: 1281 x 1 pixels become 640 x 1.
  return VTextureObject::Create("HalfSizeLighting", std::max(whole.GetWidth() / 2, 1),
                                std::max(whole.GetHeight() / 2, 1), whole.GetFormat());
}

// The position in the list is the sampler index, so the order must match the shader. If the
// technique can't be loaded, nothing is bound and null is returned.
static VSmartPtr<VCompiledTechnique> LoadLightingTechnique(const char* name,
                                                           std::initializer_list<VTextureObject*> textures)
{
  VSmartPtr<VCompiledTechnique> technique =
      VisShaders_cl::LoadTechnique("ShaderLibsInferred/InferredMaterials.ShaderLib", name);
  for (int sampler = 0; technique && sampler < std::ssize(textures); ++sampler)
    technique->GetPass(0)->SetTexture(VShaderStage::Pixel, sampler, textures.begin()[sampler]);
  return technique;
}

// The node must already have its buffers, since they are dereferenced here for their size and
// format.
HalfSizeLighting::HalfSizeLighting(const InferredRenderingSystem& node)
    : m_Buffers{.normals = CreateHalfSize(*node.GetGBuffer(IVRendererNode::kGBuffer_Normals)),
                .linearDepth = CreateHalfSize(*node.GetLinearDepth()),
                .depthStencil = CreateHalfSize(*node.GetDepthStencilTarget()),
                .light = CreateHalfSize(*node.GetGBuffer(IVRendererNode::kGBuffer_Lighting))},
      m_ShrinkContext(new VisRenderContext_cl),
      m_SpreadContext(new VisRenderContext_cl)
{
  m_ShrinkContext->SetRenderTarget(0, m_Buffers.normals);
  m_ShrinkContext->SetRenderTarget(1, m_Buffers.linearDepth);
  m_ShrinkContext->SetDepthStencilTarget(m_Buffers.depthStencil);
  m_Shrink = LoadLightingTechnique("ShrinkForLights",
                                   {node.GetGBuffer(IVRendererNode::kGBuffer_Normals), node.GetLinearDepth(),
                                    node.GetGBuffer(IVRendererNode::kGBuffer_DepthAndObject)});
  // Spreading reads the normals in both sizes, but writes only the full-size light, so this
  // context gets no depth-stencil target.
  m_SpreadContext->SetRenderTarget(0, node.GetGBuffer(IVRendererNode::kGBuffer_Lighting));
  m_Spread = LoadLightingTechnique("SpreadLight", {m_Buffers.light, m_Buffers.normals, node.GetLinearDepth(),
                                                   node.GetGBuffer(IVRendererNode::kGBuffer_Normals)});
}

HalfSizeLighting::~HalfSizeLighting() = default;

// Returns null for buffers that have no small counterpart here.
VTextureObject* HalfSizeLighting::GetBuffer(int index) const
{
  switch (index)
  {
    case IVRendererNode::kGBuffer_Normals:
      return m_Buffers.normals;
    case IVRendererNode::kGBuffer_LinearDepth:
      return m_Buffers.linearDepth;
    case IVRendererNode::kGBuffer_DepthStencil:
      return m_Buffers.depthStencil;
    case IVRendererNode::kGBuffer_Lighting:
      return m_Buffers.light;
    default:
      return nullptr;
  }
}

static void DrawOverTarget(VisRenderContext_cl& context, const VCompiledTechnique* technique)
{
  // Holds a reference, so that the previous context still exists when it is activated again.
  const VSmartPtr<VisRenderContext_cl> previous = VisRenderContext_cl::GetCurrentContext();
  if (technique && context.Activate())
    DeferrishlyRendererNode::RenderVertices(DeferrishlyRendererNode::GetOverlayBufferFinal(), *technique->GetPass(0),
                                            nullptr);
  // Also done when the technique is missing or the activation has failed. The pass is then
  // skipped, and the caller continues in its own context.
  previous->Activate();
}

void HalfSizeLighting::ShrinkBuffers()
{
  const VPerformanceMarker marker("HalfSizeLighting::ShrinkBuffers");
  DrawOverTarget(*m_ShrinkContext, m_Shrink);
}

void HalfSizeLighting::SpreadLight()
{
  const VPerformanceMarker marker("HalfSizeLighting::SpreadLight");
  DrawOverTarget(*m_SpreadContext, m_Spread);
}
