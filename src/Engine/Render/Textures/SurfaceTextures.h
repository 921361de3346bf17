#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

class VisBaseEntity_cl;
class VisSurface_cl;

// Supplies the textures for a pass's samplers that come from the surface being drawn.
struct VSurfaceTextures
{
  const VisSurface_cl* surface = nullptr;
  const VisBaseEntity_cl* entity = nullptr;  // may override the surface's textures
  int submesh = 0;                           // submesh of the entity
  VTextureObject* lightmap = nullptr;

  void Bind(VCompiledShaderPass& pass) const;  // call this after Apply

private:
  VTextureObject* Find(const VShaderSampler& sampler) const;
  VTextureObject* FindOfSurface(int slot) const;
};
