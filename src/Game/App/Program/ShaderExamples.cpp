/*
 * Puts one object of each kind into the running scene, all at the same point before the main
 * camera, and starts a fade that changes no colours. The objects live as long as the
 * ShaderExamples instance, whose destructor takes them out of the scene again. They have to be in
 * view to be drawn, yet leave no visible trace, hence the black light, the nearly transparent
 * glass, the decal with alpha 0 and the fog without density.
 */
#include "Game/App/Program/ShaderExamples.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Game/Rendering/Shadows/ShadowMapComponentKinds.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Zones/ZoneSceneManager.h"

namespace
{
// Creates a black light, which is invisible but reaches everything that casts shadows.
VSmartPtr<VisLightSource_cl> CreateLight(const hkvVec3& position)
{
  constexpr float kRadius = 3000.0f;
  VSmartPtr<VisLightSource_cl> light = new VisLightSource_cl(VisLightType::Point, position, kRadius);
  light->SetColor({0, 0, 0});
  auto* shadow = new VShadowMapComponentPoint;
  shadow->m_FadeOutStart = -1.0f;
  // A tiny map is enough, because the shadows of a black light can't be seen.
  shadow->SetVariable("ShadowMapSize", "16");
  light->AddComponent(shadow);
  return light;
}

VSmartPtr<VisBaseEntity_cl> CreateGlass(const hkvVec3& position)
{
  constexpr float kUnseen = 0.001f;
  VSmartPtr<VisBaseEntity_cl> glass =
      VisGame_cl::CreateEntity("VisBaseEntity_cl", position, "Assets/effe/effe_glass.model");
  if (glass)
    glass->SetOpacity(kUnseen);
  return glass;
}

VSmartPtr<VParticleWallmark> CreateDecal(const hkvVec3& position)
{
  constexpr int kAlphaBlended = 2;
  constexpr float kEndless = -1.0f;
  VSmartPtr<VParticleWallmark> decal = VWallmarkManager::GlobalManager().CreateWallmark(
      Vision::GetTextureManager().GetPlainWhiteTexture(), kAlphaBlended, position, hkvMat3(), VColorRef(0, 0, 0, 0),
      kEndless, kEndless);
  if (decal)
    decal->m_LightGridColors.emplace();
  return decal;
}

VSmartPtr<VFogObject> CreateFog(const hkvVec3& position)
{
  VSmartPtr<VFogObject> fog = new VFogObject;
  fog->SetPosition(position);
  fog->m_Density = 0.0f;
  return fog;
}

// Starts a fade from the scene's colour grading to the same grading.
void BeginFade()
{
  constexpr float kSeconds = 0.01f;
  // Needs a scene manager: the pointer is used without a test.
  ZoneSceneManager& scene = *ZoneSceneManager::Get();
  const VString texture = scene.GetGradingTexture();
  ZoneSceneManager::ApplyGradingTexture(&scene, texture.AsChar(), kSeconds);
}
}

ShaderExamples::ShaderExamples()
{
  constexpr float kDistance = 50.0f;
  const VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  // For a camera at (0, 0, 100) that looks along (1, 0, 0), this is (50, 0, 100).
  const hkvVec3 place = camera.GetPosition() + camera.GetDirection() * kDistance;
  m_Light = CreateLight(place);
  m_Glass = CreateGlass(place);
  m_Decal = CreateDecal(place);
  m_Fog = CreateFog(place);
  BeginFade();
  SettleTextures();
}

ShaderExamples::~ShaderExamples()
{
  m_Light->DisposeObject();
  // The glass and the decal may be null if they couldn't be created. The light and the fog come
  // from new, so they need no test.
  if (m_Glass)
    m_Glass->DisposeObject();
  if (m_Decal)
    m_Decal->Remove();
  m_Fog->DisposeObject();
}
