/*
 * Gets the skills' sounds and visuals loaded early and creates the skill objects themselves.
 * PreloadSkillLooks goes through sounds, particle effects, a 3D texture and shader techniques in
 * turn and returns references to all but the sounds. AddSkillObjects builds the skills with their
 * manager and passes them to it.
 */
#include "Game/Avatar/Skills/SkillObjects.h"

#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Avatar/Skills/SkillManager.h"

std::vector<VSmartPtr<VRefTarget>> PreloadSkillLooks()
{
  for (const char* sound : {"shadowvision_keyoff", "shadow_keyoff", "speed", "heal_instant", "heal_5sec", "shadowbolt",
                            "shadowbolt_hit", "shadowplay", "confusion"})
    VSoundManager::GlobalManager().PreloadEvent(VString("vael/sfx/character/") + sound);
  // Get() passes a raw pointer to a new smart pointer of the base class, while the loader's own
  // pointer still holds the object.
  std::vector<VSmartPtr<VRefTarget>> resources;
  for (const char* particles :
       {"particles/part_barrelfire.xml", "particles/part_skillshadow.xml", "particles/part_skillshockwave.xml"})
    resources.emplace_back(LoadEffectFile(particles).Get());
  // Without a window the result holds only the particle effects; the texture and the techniques
  // are skipped.
  if (!VVideoDevice::HasWindow())
    return resources;
  resources.emplace_back(Vision::GetTextureManager().Load3DTexture("Textures/cg_vampirevision.dds").Get());
  static constexpr struct
  {
    const char* library;
    const char* technique;
    const char* tags;
  } kTechniques[] = {
      {"ShaderLibs/Effects2.ShaderLib", "Contortion_VampireVision", ""},
      {"ShaderLibs/Effects2.ShaderLib", "Contortion_SkillVision", ""},
      {"ShaderLibsInferred/Materials.ShaderLib", "VampiricHighlight", ""},
      {"ShaderLibsInferred/Materials.ShaderLib", "VampiricHighlight", "VERTEX_SKINNED_TEXTURE"},
      {"ShaderLibsInferred/Materials.ShaderLib", "VampiricHighlight", "VERTEX_SKINNED_TEXTURE;MANUAL_DEPTH_CHECK"},
      {"ShaderLibs/ToneMapping.ShaderLib", "ToneMapping_Target_GradingSingle", "FXAA;BLOOM"},
      {"ShaderLibs/ToneMapping.ShaderLib", "ToneMapping_Target_GradingDouble", "FXAA;BLOOM"}};
  // VampiricHighlight is in the table three times, because each set of tags is loaded separately.
  for (const auto& [library, technique, tags] : kTechniques)
  {
    const VTechniqueConfig config(tags);
    resources.emplace_back(VisShaders_cl::LoadTechnique(library, technique, &config).Get());
  }
  return resources;
}

template <typename... Skills>
static void AddSkills(SkillManager& manager)
{
  (manager.AddSkill(std::make_unique<Skills>(manager)), ...);
}

void AddSkillObjects(SkillManager& manager)
{
  // The fold in AddSkills runs from left to right, so this list is the order of adding. A skill
  // inserted after ConfuseSkill would shift ShadowSkill and all that follow.
  AddSkills<ShadowBoltSkill, ConfuseSkill, ShadowSkill, ShadowLureSkill, InstantKillSkill, ShadowKillSkill, DrainSkill,
            ShadowLeapSkill, VampiricVisionSkill, VampiricRegenerationSkill, ShadowPathSkill, SpeedBuffSkill,
            MassConfuseSkill, ShadowGripSkill>(manager);
}
