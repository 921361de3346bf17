#include "Engine/Render/RendererNode.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/PostProcess.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <algorithm>

V_DEFINE_CLASS(IVRendererNode, VisTypedEngineObject_cl, Vision::EngineModule);
V_DEFINE_CLASS(DeferrishlyRendererNode, IVRendererNode, Vision::EngineModule);

IVRendererNode::IVRendererNode(VisRenderContext_cl* referenceContext)
    : m_ReferenceContext(referenceContext),
      m_Helper(*this)
{}

IVRendererNode::~IVRendererNode() = default;

// Raises OnBeforeRendererNodeDeleted while the node is still complete.
void IVRendererNode::DeleteThis() const
{
  AddRef();
  auto* self = const_cast<IVRendererNode*>(this);
  VRendererNodeData data(&Vision::Callbacks.OnBeforeRendererNodeDeleted, self);
  Vision::Callbacks.OnBeforeRendererNodeDeleted.TriggerCallbacks(&data);
  self->DisposeObject();
  VisTypedEngineObject_cl::DeleteThis();
}

void IVRendererNode::OnDispose()
{
  DeInitializeRenderer();
  VisTypedEngineObject_cl::OnDispose();
}

void IVRendererNode::ReInitializeRenderer()
{
  if (!m_IsInitialized)
    return;
  DeInitializeRenderer();
  InitializeRenderer();
}

VisRenderContext_cl* IVRendererNode::GetReferenceContext() const
{
  return m_ReferenceContext ? m_ReferenceContext.Get() : VisRenderContext_cl::GetMainContext();
}

// View

void IVRendererNode::SetFieldOfView(float fovX, float fovY)
{
  if (VisRenderContext_cl* context = GetViewContext())
    context->SetFOV(fovX, fovY);
  m_Helper.InvalidateFrustum();
}

void IVRendererNode::GetFinalFieldOfView(float& fovX, float& fovY) const
{
  if (const VisRenderContext_cl* context = GetViewContext())
    context->GetFOV(fovX, fovY);
}

void IVRendererNode::SetClipPlanes(float nearPlane, float farPlane)
{
  if (VisRenderContext_cl* context = GetViewContext())
    context->SetClipPlanes(nearPlane, farPlane);
  m_Helper.InvalidateFrustum();
}

void IVRendererNode::GetClipPlanes(float& nearPlane, float& farPlane) const
{
  if (const VisRenderContext_cl* context = GetViewContext())
    context->GetClipPlanes(nearPlane, farPlane);
}

void IVRendererNode::SetCustomProjection(const hkvMat4& projection)
{
  if (VisRenderContext_cl* context = GetViewContext())
    context->SetCustomProjection(projection);
  m_Helper.InvalidateFrustum();
}

VTextureObject* IVRendererNode::GetSceneColorTarget() const
{
  const VisRenderContext_cl* context = GetReferenceContext();
  return context ? context->GetRenderTarget(0) : nullptr;
}

VTextureObject* IVRendererNode::GetDepthStencilTarget() const
{
  const VisRenderContext_cl* context = GetReferenceContext();
  return context ? context->GetDepthStencilTarget() : nullptr;
}

// Effects

std::vector<VPostProcessingBaseComponent*> IVRendererNode::GetPostProcessors() const
{
  std::vector<VPostProcessingBaseComponent*> effects;
  for (IVObjectComponent* component : GetComponents())
    if (auto* effect = VCast<VPostProcessingBaseComponent>(component))
      effects.push_back(effect);
  return effects;
}

void IVRendererNode::InitializePostProcessors()
{
  std::vector<VPostProcessingBaseComponent*> effects = GetPostProcessors();
  std::ranges::stable_sort(effects, {}, &VPostProcessingBaseComponent::GetPriority);
  for (VPostProcessingBaseComponent* effect : effects)
    if (effect->IsActive() && !effect->IsInitialized())
      effect->InitializePostProcessor();
}

void IVRendererNode::RemovePostprocessors()
{
  for (VPostProcessingBaseComponent* effect : GetPostProcessors())
    if (!IsInternalComponent(effect) && !VCast<BufferProviderPostProcessor>(effect))
      RemoveComponent(effect);
}

// Targets

void RenderTargetPool::CreateRenderTargets(int width, int height)
{
  m_Width = width;
  m_Height = height;
  m_Targets = {};
}

VTextureObject* RenderTargetPool::GetRenderTarget(Target target)
{
  struct Description
  {
    const char* name;
    VTextureFormat format;
  };
  constexpr Description kTargets[kTargetCount] = {
      {"SceneDepthStencil", VTextureFormat::DepthStencil},
      {"SceneDepthAndObject", VTextureFormat::Float2},
      {"SceneNormals", VTextureFormat::Normalized16x4},
      {"SceneLinearDepth", VTextureFormat::Float1},
      {"SceneLight", VTextureFormat::Half4},
      {"SceneColor", VTextureFormat::Half4},
      {"DistortionMask", VTextureFormat::Linear32},
      {"AddedLight", VTextureFormat::Half4},
      {"Transmittance", VTextureFormat::Half4},
      {"BloomSource", VTextureFormat::Half4},
      {"ToneMappedPicture", VTextureFormat::Color32},
  };
  if (m_Width <= 0)
    return nullptr;
  VSmartPtr<VTextureObject>& texture = m_Targets[target];
  if (!texture)
    texture = VTextureObject::Create(kTargets[target].name, m_Width, m_Height, kTargets[target].format);
  return texture;
}

// The node with several steps

DeferrishlyRendererNode::DeferrishlyRendererNode(VisRenderContext_cl* referenceContext, bool constructionFlag)
    : IVRendererNode(referenceContext),
      m_ConstructionFlag(constructionFlag)
{}

DeferrishlyRendererNode::~DeferrishlyRendererNode() = default;

VisMeshBuffer_cl* DeferrishlyRendererNode::GetOverlayBuffer(int /*width*/, int /*height*/)
{
  return VRendererNodeHelper::GetFullScreenQuad();
}

VSmartPtr<VisMeshBuffer_cl> DeferrishlyRendererNode::GetOverlayBuffer(int /*width*/, int /*height*/, hkvVec2 upperLeft,
                                                                      hkvVec2 lowerRight)
{
  const auto makeCorner = [](float x, float y, hkvVec2 texCoord) {
    return VSimpleVertex{{x * 2.0f - 1.0f, 1.0f - y * 2.0f, 0.0f}, texCoord};
  };
  const VSimpleVertex vertices[] = {
      makeCorner(upperLeft.x, upperLeft.y, {0, 0}), makeCorner(lowerRight.x, upperLeft.y, {1, 0}),
      makeCorner(lowerRight.x, lowerRight.y, {1, 1}), makeCorner(upperLeft.x, lowerRight.y, {0, 1})};
  constexpr uint32_t kIndices[] = {0, 1, 2, 0, 2, 3};
  return VisMeshBuffer_cl::Create(vertices, kIndices);
}

VisMeshBuffer_cl* DeferrishlyRendererNode::GetOverlayBufferFinal()
{
  return VRendererNodeHelper::GetFullScreenQuad();
}

VisMeshBuffer_cl* DeferrishlyRendererNode::GetOverlayBufferGBuffer()
{
  return VRendererNodeHelper::GetFullScreenQuad();
}

VisMeshBuffer_cl* DeferrishlyRendererNode::GetHalfOverlayBuffer()
{
  return VRendererNodeHelper::GetFullScreenQuad();
}

void DeferrishlyRendererNode::RenderVertices(const VisMeshBuffer_cl* mesh, VCompiledShaderPass& pass,
                                             VTextureObject* texture)
{
  VisRenderLoopHelper_cl::BeginMeshRendering();
  VisRenderLoopHelper_cl::AddMeshStreams(mesh, mesh->GetStreamMask());
  if (texture)
    VisRenderLoopHelper_cl::BindMeshTexture(0, texture);
  VisRenderLoopHelper_cl::RenderMesh(pass);
  VisRenderLoopHelper_cl::EndMeshRendering();
}

void DeferrishlyRendererNode::RenderVertices(std::span<const VSimpleVertex> triangles, VCompiledShaderPass& pass,
                                             VTextureObject* texture)
{
  VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
  if (!pass.Apply())
    return;
  if (texture)
    pass.BindTexture(VShaderStage::Pixel, 0, texture);
  VMeshDrawer::DrawTriangles(triangles);
}

void DeferrishlyRendererNode::RenderStaticGeometryUserFlags(unsigned int surfaceFlags, bool /*unused*/)
{
  const VisionVisibilityCollector_cl* collector = VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector();
  if (!collector)
    return;
  VStaticGeometryList geometry;
  for (VisStaticSubmeshInstance_cl* submesh : collector->GetVisibleStaticGeometry(2))
    if (submesh->GetSurface()->m_Flags & surfaceFlags)
      geometry.Append(submesh);
  for (const int passType : {1, 2})
    VisionRenderLoop_cl::DrawStaticGeometryShaders(geometry, passType);
}
