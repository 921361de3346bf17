/*
 * Chooses a texture for each sampler that depends on the current draw and binds it to the shader
 * pass. Bind goes through the samplers of both stages, and Find decides by the sampler's kind:
 * from the entity or surface, the lightmap, the auxiliary textures, or the buffers of the current
 * renderer node. Where nothing is found, null is handed to the pass.
 */
#include "Engine/Render/Textures/SurfaceTextures.h"

#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"

namespace
{
VTextureObject* FindOfNode(VSamplerTextureKind kind)
{
  IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
  if (!node)
    return nullptr;
  switch (kind)
  {
    case VSamplerTextureKind::ResolvedColor:
      // The node learns that this context needs the resolved buffer before it is asked for it.
      node->SetRequiresResolvedColorBuffer(VisRenderContext_cl::GetCurrentContext(), true);
      return node->GetResolvedColorBuffer();
    case VSamplerTextureKind::GBuffer1:
      return node->GetGBuffer(1);
    case VSamplerTextureKind::GBuffer2:
      return node->GetGBuffer(IVRendererNode::kGBuffer_Normals);
    case VSamplerTextureKind::LinearDepth:
      return node->GetLinearDepth();
    // Auxiliary samplers without a texture of their own end up here too, and so read the scene
    // color.
    default:
      return node->GetSceneColorTarget();
  }
}

bool IsOfDraw(VSamplerTextureKind kind)
{
  switch (kind)
  {
    // Bind passes over these kinds, so it doesn't replace what is bound to their samplers.
    case VSamplerTextureKind::None:
    case VSamplerTextureKind::Bound:
    case VSamplerTextureKind::Fixed6:
    case VSamplerTextureKind::Fixed7:
    case VSamplerTextureKind::Fixed14:
      return false;
    default:
      return true;
  }
}
}

VTextureObject* VSurfaceTextures::FindOfSurface(int slot) const
{
  const auto textureSlot = static_cast<VSurfaceTexture>(slot);
  // With an entity its answer is final: the surface isn't asked, even if the answer is null.
  if (entity)
    return entity->GetSurfaceTexture(submesh, textureSlot);
  return surface ? surface->GetTexture(textureSlot).GetTexture() : nullptr;
}

VTextureObject* VSurfaceTextures::Find(const VShaderSampler& sampler) const
{
  const auto findAuxiliary = [&]() -> VTextureObject* {
    // The surface may have fewer auxiliary textures than the shader has samplers for them.
    const bool isThere = surface && sampler.index < surface->m_AuxiliaryTextures.size();
    return isThere ? surface->m_AuxiliaryTextures[sampler.index].GetTexture() : nullptr;
  };
  VTextureObject* texture = nullptr;
  switch (sampler.kind)
  {
    case VSamplerTextureKind::Diffuse:
      return FindOfSurface(static_cast<int>(VSurfaceTexture::Diffuse));
    case VSamplerTextureKind::Gloss:
      return FindOfSurface(static_cast<int>(VSurfaceTexture::Gloss));
    case VSamplerTextureKind::Normal:
      texture = FindOfSurface(static_cast<int>(VSurfaceTexture::Normal));
      // Surfaces without a normal map get the neutral one, so the shader has a texture to read in
      // either case.
      return texture ? texture : Vision::GetTextureManager().GetNeutralNormalMap();
    case VSamplerTextureKind::Lightmap:
      return lightmap;
    case VSamplerTextureKind::Array:
      // Unlike the Auxiliary kind this has no substitute, so the result may be null.
      return findAuxiliary();
    case VSamplerTextureKind::Auxiliary:
      texture = findAuxiliary();
      return texture ? texture : FindOfNode(sampler.kind);
    default:
      return FindOfNode(sampler.kind);
  }
}

void VSurfaceTextures::Bind(VCompiledShaderPass& pass) const
{
  for (const VShaderStage stage : {VShaderStage::Vertex, VShaderStage::Pixel})
  {
    const std::vector<VShaderSampler>& samplers = pass.GetSamplers(stage);
    // The position in the list is the sampler's number for BindTexture, so skipped samplers count
    // as well.
    for (size_t i = 0; i < samplers.size(); ++i)
      if (IsOfDraw(samplers[i].kind))
        pass.BindTexture(stage, static_cast<int>(i), Find(samplers[i]));
  }
}
