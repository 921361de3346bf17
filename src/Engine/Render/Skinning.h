#pragma once

class VTextureObject;
class VisBaseEntity_cl;

// Textures that hold bone matrices for vertex shaders: three texels a bone, 32 bones a row.
class VSkinningTextures
{
public:
  static VTextureObject* GetForEntity(VisBaseEntity_cl& entity);  // its world-space pose; null in the rest pose
  static VTextureObject* GetForRest();                            // identity matrices
};
