#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class VisBaseEntity_cl;

// Gives a character or weapon its own three-point lighting, with a special material on its surfaces. If the surfaces
// are replaced, the material is applied again.
class ThreeDirLighting : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  // The mode is passed to the shaders: 0 for the avatar, 1 for other characters, 2 for weapons.
  explicit ThreeDirLighting(const char* baseName = "char", int mode = 1);
  void Think() override;

protected:
  void OnAttach() override;
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  VisBaseEntity_cl& GetEntity() const;
  void InstallSurfaces();
  void RemoveSurfaces();
  void SetLitEntity(VisBaseEntity_cl* entity);

  VSmartPtr<VisSurfaceTextureSet_cl> m_Surfaces;  // null while the owner has no mesh
  VString m_BaseName;                             // name of the material
  int m_Mode;
};
