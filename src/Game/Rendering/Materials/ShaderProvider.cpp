/*
 * Holds the environment cube map that reflections use, and picks it from the scene or by scene
 * name. A new provider takes the map of the current scene at once, if that scene defines one. Each
 * later change goes through SetCubeMap, which also hands the texture to the passes registered at
 * the MaterialManager.
 */
#include "Game/Rendering/Materials/ShaderProvider.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/App/GameModule.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

V_DEFINE_ABSTRACT_CLASS(BaseShaderProvider, IVisShaderProvider_cl, GameModule);
V_DEFINE_ABSTRACT_CLASS(VaelDeferredShaderProvider, BaseShaderProvider, GameModule);

BaseShaderProvider::BaseShaderProvider(bool usesBakedLight) : m_UsesBakedLight(usesBakedLight)
{
  TakeCubeMapOfScene();
}

BaseShaderProvider::~BaseShaderProvider() = default;

BaseShaderProvider* BaseShaderProvider::GetCurrent()
{
  return VCast<BaseShaderProvider>(IVisShaderProvider_cl::GetCurrent());
}

// Surroundings

void BaseShaderProvider::SetCubeMap(const char* path, float strength)
{
  m_CubeMapStrength = strength;
  m_CubeMap = Vision::GetTextureManager().LoadCubemapTexture(path);
  // Passes that exist already get the new texture here; the strength is only stored.
  if (const MaterialManager* materials = MaterialManager::Get())
    for (VaelCompiledShaderPass* pass : materials->GetShaderPasses())
      pass->SetCubeMap(m_CubeMap);
}

void BaseShaderProvider::TakeCubeMapOfScene()
{
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  if (scene && !scene->m_Environment.cubeMap.IsEmpty())
    SetCubeMap(scene->m_Environment.cubeMap.AsChar(), scene->m_Environment.cubeMapStrength);
}

// The name must match exactly, including case: "Cinema" gives "Textures/cubemaps/tuto/cm_tuto.dds"
// at strength 1.
void SelectSceneCubeMap(std::string_view sceneName, BaseShaderProvider& provider)
{
  constexpr struct
  {
    const char* scene;
    const char* shortName;
  } kScenes[] = {{"EventTower", "even"},  {"Bunker", "bunk"},    {"Tutorial", "tuto"}, {"Cinema", "tuto"},
                 {"MorviksClub", "brot"}, {"Sanctuary", "sanc"}, {"Museum", "muse"},   {"CryoLab", "cryo"}};
  const char* name = "muse";
  for (const auto& [scene, shortName] : kScenes)
    if (sceneName == scene)
      name = shortName;
  provider.SetCubeMap(FormatString("Textures/cubemaps/%s/cm_%s.dds", name, name).AsChar(), 1.0f);
}

void SetCubemapCommand(const ConsoleArgs& args)
{
  BaseShaderProvider* provider = BaseShaderProvider::GetCurrent();
  // Without a scene name, or with a provider of another class, the command does nothing.
  if (provider && args.GetCount() >= 2)
    SelectSceneCubeMap(args.GetString(1), *provider);
}

// Returns the tag for skinned entities. These are the characters.
VTechniqueConfig GetSkinnedTechniqueConfig(const VisBaseEntity_cl* entity)
{
  // A null entity, or one without bones in the world, gets an empty tag.
  return VTechniqueConfig(entity && entity->HasBonesInWorld() ? "VERTEX_SKINNED_TEXTURE" : "");
}
