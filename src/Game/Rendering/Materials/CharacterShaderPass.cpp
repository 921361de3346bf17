/*
 * Supplies character shaders with the far clip distance of the main renderer node and with three
 * directional lights. The hue of the lights comes from the six ambient colours at the entity,
 * their directions from the camera, and their relative brightness from factors in the game
 * constants. PostCompileFunction connects the registers that OnNewFrame and OnSceneUpdated fill,
 * and SetEntity chooses the character.
 */
#include "Game/Rendering/Materials/CharacterShaderPass.h"

#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"

V_DEFINE_CLASS(CharacterShaderPass, VaelCompiledShaderPass, GameModule);

namespace
{
hkvVec3 GetLightFrom(const hkvVec3& direction, const std::array<hkvVec3, 6>& colors)
{
  hkvVec3 light;
  for (int axis = 0; axis < 3; ++axis)
    light +=
        colors[static_cast<size_t>(axis * 2 + (direction[axis] > 0.0f ? 0 : 1))] * direction[axis] * direction[axis];
  return light;
}

bool IsWithin(const hkvVec3& color, float limit)
{
  return std::abs(color.x) <= limit && std::abs(color.y) <= limit && std::abs(color.z) <= limit;
}

bool IsBlack(const hkvVec3& color)
{
  return IsWithin(color, 0.005f);
}

float GetLuminance(const hkvVec3& color)
{
  return color.Dot({0.299f, 0.587f, 0.114f});
}

hkvVec3 SetLuminance(const hkvVec3& color, float luminance)  // black stays black
{
  // One factor for all channels keeps the hue. The test avoids a division by zero.
  const float own = GetLuminance(color);
  return own > 0.0f ? color * (luminance / own) : hkvVec3();
}
}

ThreeDirLights ComputeThreeDirLights(const hkvVec3& fromCamera, const hkvMat3& cameraRotation,
                                     const std::array<hkvVec3, 6>& placeColors, const std::array<float, 4>& factors)
{
  const auto& [minimum, keyFactor, behindFactor, fillFactor] = factors;
  const auto& [forward, left, up] = cameraRotation.columns;
  const hkvVec3 view = fromCamera.GetNormalized();
  // Directions say where light travels, so they are negated for sampling. The key light comes from
  // the camera's side, above and left; the light behind comes from beyond the character and above.
  const hkvVec3 keyDirection = (view - left - up).GetNormalized();
  const hkvVec3 behindDirection = (-view - up * 2.0f).GetNormalized();
  const hkvVec3 fillDirection = forward.GetNormalized();
  hkvVec3 key = GetLightFrom(-keyDirection, placeColors);
  hkvVec3 behind = GetLightFrom(-behindDirection, placeColors);
  hkvVec3 fill = GetLightFrom(-fillDirection, placeColors);

  // A black light gets the colour of another light or, if all are black, the colour of the light from below.
  hkvVec3 spare = GetLightFrom({0, 0, -1}, placeColors);
  if (IsWithin(spare, minimum))
    spare = {minimum, minimum, minimum};
  // The last colour that isn't black wins, so the key light has priority, then the fill light,
  // then the light behind.
  for (const hkvVec3& color : {behind, fill, key})
    spare = IsBlack(color) ? spare : color;
  for (hkvVec3* color : {&key, &behind, &fill})
    *color = IsBlack(*color) ? spare : *color;

  // Luminances of 0.2, 0.5 and 0.8 give a mean of 0.5, so a key factor of 2 sets the key light to
  // 1.0, whatever its own brightness was.
  const float mean = GetLuminance(key + behind + fill) / 3.0f;
  return {hkvVec4(keyDirection, 0.0f), hkvVec4(SetLuminance(key, mean * keyFactor), 1.0f), hkvVec4(fillDirection, 0.0f),
          hkvVec4(SetLuminance(fill, mean * fillFactor), 1.0f),
          hkvVec4(SetLuminance(behind, mean * behindFactor), 0.0f)};
}

void CharacterShaderPass::PostCompileFunction()
{
  VaelCompiledShaderPass::PostCompileFunction();
  m_FarClip.Init(*this, VShaderStage::Pixel, "FarClip");
  m_ThreeDirLighting.Init(*this, VShaderStage::Pixel, "ThreeDirLighting");
}

void CharacterShaderPass::AddMaterialTags(const SurfaceMaterial& /*material*/, VTechniqueConfig& config)
{
  config.AddInclusionTag("THREEDIRLIGHTING");
}

void CharacterShaderPass::SetEntity(VisBaseEntity_cl* entity, int lightingMode)
{
  m_Entity = entity;
  m_LightingMode = lightingMode;
  SetUpdated(entity != nullptr);
}

void CharacterShaderPass::OnNewFrame()
{
  const IVRendererNode* node = GetVaelApp() ? GetVaelApp()->GetRenderSetup().GetMainRendererNode() : nullptr;
  if (!node)
    return;
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  node->GetClipPlanes(nearPlane, farPlane);
  m_FarClip.Set(farPlane);
}

void CharacterShaderPass::OnSceneUpdated()
{
  const VisBaseEntity_cl* entity = m_Entity.Get();
  // Without an entity or a camera, the lights that were set last remain.
  const VisObject3D_cl* camera = entity ? GetViewCamera() : nullptr;
  if (!camera)
    return;
  const ThreeDirLights lights =
      ComputeThreeDirLights(entity->GetPosition() - camera->GetPosition(), camera->GetRotationMatrix(),
                            entity->GetLightGridColors(), GetGameGlobals()->GetConstants().threedirlighting);
  m_ThreeDirLighting.Set(&lights[0].x, static_cast<int>(lights.size()));
}
