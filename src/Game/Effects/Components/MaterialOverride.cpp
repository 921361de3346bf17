/*
 * Writes one string into the material user data of all surfaces in a new custom surface set and
 * installs that set on the entity. Apply does the work, and it runs on attaching and after each
 * property change. Serialize only exchanges the string, so a loaded value takes effect when the
 * component is attached.
 */
#include "Game/Effects/Components/MaterialOverride.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(MaterialOverride, VaelRenderComponent, GameModule);
V_REGISTER_VARIABLES(MaterialOverride, MaterialOverride_BuildVarList, "Material Override");

void MaterialOverride::MaterialOverride_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&MaterialOverride::MaterialString>("MaterialString", "",
                                              "Material user data string to use to retrieve shaders for this entity.");
}

void MaterialOverride::Serialize(VArchive& archive)
{
  VaelRenderComponent::Serialize(archive);
  archive.ExchangeVersion(0);
  archive.Exchange(MaterialString);
}

void MaterialOverride::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelRenderComponent::OnVariableValueChanged(variable, text);
  Apply();
}

bool MaterialOverride::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return VCast<VisBaseEntity_cl>(object);
}

void MaterialOverride::OnAttach()
{
  VaelRenderComponent::OnAttach();
  Apply();
}

void MaterialOverride::Apply()
{
  constexpr size_t kMaxLength = 1023;
  // While loading a level, the loader creates disposed temporary objects. Their owner is set, but the component is not
  // attached to it.
  auto* entity = IsDisposed() ? nullptr : VCast<VisBaseEntity_cl>(GetOwner());
  // Without an owner there is no set, so a property change before attaching only stores the
  // string.
  const VSmartPtr<VisSurfaceTextureSet_cl> surfaces = entity ? entity->CreateCustomTextureSet(true) : nullptr;
  if (!surfaces)
    return;
  for (VisSurface_cl* surface : surfaces->GetSurfaces())
  {
    // Longer strings are cut to 1023 characters on the surfaces, while MaterialString keeps its
    // full length.
    surface->m_UserData = MaterialString.View().substr(0, kMaxLength);
    // Drops the effect that was assigned before the user data changed.
    surface->SetEffect(nullptr);
  }
  entity->SetCustomTextureSet(surfaces);
}
