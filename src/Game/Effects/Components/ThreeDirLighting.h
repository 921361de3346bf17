#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class VisBaseEntity_cl;

// Lets three lamps of its own follow a character or a weapon: its surfaces become those of a material that has them.
// It puts them back whenever something else takes them away.
class ThreeDirLighting : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  // The mode is handed to the shader passes: 0 the avatar, 1 other characters, 2 weapons.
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
  VString m_BaseName;                             // of the material
  int m_Mode;
};
