#pragma once

class VTextureObject;
class VisBaseEntity_cl;

// Textures that hold bone matrices for vertex shaders: three texels a bone, 32 bones a row.
class VSkinningTextures
{
public:
  // World-space pose of the entity; null in the rest pose.
  static VTextureObject* GetForEntity(VisBaseEntity_cl& entity);
  static VTextureObject* GetForRest();  // identity matrices
};
