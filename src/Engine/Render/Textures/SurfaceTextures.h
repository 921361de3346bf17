#pragma once

#include "Engine/Render/Shaders/ShaderPass.h"

class VisBaseEntity_cl;
class VisSurface_cl;

// What a draw brings for the samplers of its pass that don't have textures of their own.
struct VSurfaceTextures
{
  const VisSurface_cl* surface = nullptr;
  const VisBaseEntity_cl* entity = nullptr;  // which may show other textures than the surface's
  int submesh = 0;                           // of the entity
  VTextureObject* lightmap = nullptr;

  void Bind(VCompiledShaderPass& pass) const;  // after Apply

private:
  VTextureObject* Find(const VShaderSampler& sampler) const;
  VTextureObject* FindOfSurface(int slot) const;
};
