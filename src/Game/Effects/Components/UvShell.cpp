/*
 * Prepares the "UvVolume" technique for the owner and leaves the display of the shell to
 * AlternativeRendering.
 */
#include "Game/Effects/Components/UvShell.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/Rendering/Materials/ContortionShaderPasses.h"
#include "Game/Rendering/Materials/ShaderProvider.h"

V_DEFINE_CLASS(UvShell, AlternativeRendering, GameModule);
V_REGISTER_VARIABLES(UvShell, AlternativeRendering_BuildVarList, "Uv Volume Shell.");

UvShell::UvShell()
{
  SetMadeByCode(false);
}

void UvShell::OnAttach()
{
  // The base class relies on the derived class for m_Technique, so it is created before the base
  // attaches.
  CreateTechnique();
  AlternativeRendering::OnAttach();
}

void UvShell::CreateTechnique()
{
  if (!BaseShaderProvider::GetCurrent())
    return;
  VTechniqueConfig config = GetSkinnedTechniqueConfig(GetEntity());
  config.AddInclusionTag("HACK_BLOW_UP");
  m_Technique = LoadTechnique("UvVolume", config);
  // If there is no technique, or its first pass has another type, only this tuning is skipped.
  if (auto* pass = VCast<UvVolumeShaderPass>(GetPass()))
  {
    pass->ScaleSpeed = 0.005f;
    pass->ScaleHeight = 0.5f;
    LoadRippleTexture(*pass);
  }
  // These values replace whatever was loaded or set for the three flags.
  m_RenderOriginal = true;
  m_DepthPrePass = false;
  m_PreDepthClear = false;
}
