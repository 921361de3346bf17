#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class VisBaseEntity_cl;

// Gives a character or weapon its own three-point lighting by switching its surfaces to a material that has it. It
// reapplies the surfaces whenever something replaces them.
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
  VString m_BaseName;                             // the material's name
  int m_Mode;
};
