#pragma once

class VTextureObject;
class VisBaseEntity_cl;

// The matrices of bones as vertex shaders read them: three texels a bone, 32 bones a row.
class VSkinningTextures
{
public:
  static VTextureObject* GetForEntity(VisBaseEntity_cl& entity);  // where its configuration puts its bones
  static VTextureObject* GetForRest();                            // leaves vertices where they are
};
