#pragma once

class VTextureObject;
class VisBaseEntity_cl;

// The matrices of bones as vertex shaders read them: three texels a bone, 32 bones a row.
class VSkinningTextures
{
public:
  static VTextureObject* GetForEntity(VisBaseEntity_cl& entity);  // its pose in world space; null while it is at rest
  static VTextureObject* GetForRest();                            // leaves vertices where they are
};
