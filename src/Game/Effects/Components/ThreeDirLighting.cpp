/*
 * Installs a custom surface set with its own material on the entity and tells the character shader
 * passes in it which entity they light. Think compares the entity's current set with m_Surfaces
 * and installs a new one if they differ. A set from another component is therefore replaced at the
 * next tick.
 */
#include "Game/Effects/Components/ThreeDirLighting.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Prefab.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Rendering/Materials/CharacterShaderPass.h"
#include "Game/Rendering/Materials/ShaderProvider.h"

V_DEFINE_CLASS(ThreeDirLighting, VaelComponent, GameModule);
V_REGISTER_VARIABLES(ThreeDirLighting, IVObjectComponent_BuildVarList,
                     "Three directional lighting for this object only.");

ThreeDirLighting::ThreeDirLighting(const char* baseName, int mode) : m_BaseName(baseName), m_Mode(mode)
{
  SetMadeByCode(true);
}

bool ThreeDirLighting::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return VCast<VisBaseEntity_cl>(object) && !VCast<VPrefabInstance>(object);
}

VisBaseEntity_cl& ThreeDirLighting::GetEntity() const
{
  return *static_cast<VisBaseEntity_cl*>(GetOwner());
}

void ThreeDirLighting::OnAttach()
{
  VaelRenderComponent::OnAttach();
  // Without a shader provider the component stays idle: it is not ticked, so it does not try again
  // until it is attached anew.
  if (!BaseShaderProvider::GetCurrent())
    return;
  InstallSurfaces();
  RegisterForTick();
}

void ThreeDirLighting::OnDetach()
{
  LeaveTick();
  RemoveSurfaces();
  VaelRenderComponent::OnDetach();
}

void ThreeDirLighting::Think()
{
  // A null m_Surfaces also fails this test, so an entity without a set is tried again at each
  // tick.
  if (m_Surfaces && m_Surfaces == GetEntity().GetCustomTextureSet())
    return;
  RemoveSurfaces();
  InstallSurfaces();
}

void ThreeDirLighting::InstallSurfaces()
{
  BaseShaderProvider* provider = BaseShaderProvider::GetCurrent();
  m_Surfaces = provider ? GetEntity().CreateCustomTextureSet(true) : nullptr;
  if (!m_Surfaces)
    return;
  for (VisSurface_cl* surface : m_Surfaces->GetSurfaces())
  {
    // The default name gives "base=char;noreplace=true". CreateMaterialEffects comes after this,
    // so that it sees the new string.
    surface->m_UserData = FormatString("base=%s;noreplace=true", m_BaseName.AsChar());
    provider->CreateMaterialEffects(*surface, 2);
  }
  SetLitEntity(&GetEntity());
  GetEntity().SetCustomTextureSet(m_Surfaces);
}

void ThreeDirLighting::RemoveSurfaces()
{
  // The passes must forget the entity while m_Surfaces still leads to them.
  if (m_Surfaces)
    SetLitEntity(nullptr);
  m_Surfaces = nullptr;
  GetEntity().SetCustomTextureSet(nullptr);
}

// Needs a non-null m_Surfaces. Techniques whose first pass is not a CharacterShaderPass are
// skipped.
void ThreeDirLighting::SetLitEntity(VisBaseEntity_cl* entity)
{
  for (const VisSurface_cl* surface : m_Surfaces->GetSurfaces())
    for (const int slot : {VisSurface_cl::kTechnique_Initial, VisSurface_cl::kTechnique_Composition})
      if (const VCompiledTechnique* technique = surface->GetTechnique(slot))
        if (auto* pass = VCast<CharacterShaderPass>(technique->GetPass(0)))
          pass->SetEntity(entity, m_Mode);
}
