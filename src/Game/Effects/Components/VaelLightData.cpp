/*
 * Caches what the renderer asks of a light: how far the light and its shadow have faded with
 * distance, which shadow, flare and volume components it has, and its two textures. GetOrCreate
 * hands out the component and links the others when it first finds or creates it. The fade getters
 * compare the application's frame number with that of the last update, so the first getter in a
 * frame does the work for the later ones.
 */
#include "Game/Effects/Components/VaelLightData.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/Components/VaelerLensFlare.h"
#include "Game/Effects/Components/VolumetricSpotComponent.h"
#include "Game/Rendering/Shadows/ShadowMapComponentKinds.h"

#include <algorithm>

V_DEFINE_CLASS(VaelLightData, VaelComponent, GameModule);
V_REGISTER_VARIABLES(VaelLightData, VaelLightData_BuildVarList, "");

void VaelLightData::VaelLightData_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  VisVariable_cl::s_szActiveCategory = "Vael Light Data";
  list.Add<&VaelLightData::m_RenderDistance>("m_RenderDistance", "-1.0");
}

void VaelLightData::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(m_RenderDistance);
}

bool VaelLightData::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return VCast<VisLightSource_cl>(object);
}

VisLightSource_cl* VaelLightData::GetLight() const
{
  return static_cast<VisLightSource_cl*>(GetOwner());
}

// The component is also stored in the light's user data, where it is found quickly.
VaelLightData& VaelLightData::GetOrCreate(VisLightSource_cl& light)
{
  // This fast path skips UpdateLinkedComponents, so a component that is added to the light later
  // stays unknown until that function is called.
  if (light.m_UserData)
    return *static_cast<VaelLightData*>(light.m_UserData);
  auto* data = light.FindExactComponent<VaelLightData>();
  if (!data)
  {
    data = new VaelLightData;
    data->SetMadeByCode(true);
    light.AddComponent(data);
  }
  data->UpdateLinkedComponents();
  light.m_UserData = data;
  return *data;
}

void VaelLightData::OnDetach()
{
  // The pointer is cleared only if it refers to this component. Left in place, it would let
  // GetOrCreate return a detached one.
  if (GetLight()->m_UserData == this)
    GetLight()->m_UserData = nullptr;
}

// Parts

void VaelLightData::UpdateLinkedComponents()
{
  const VisLightSource_cl* light = GetLight();
  if (!light)
    return;
  // A VShadowMapComponentSpotDir wins over a VShadowMapComponentPoint if the light has both.
  IVShadowMapComponent* spotShadow = light->FindComponent<VShadowMapComponentSpotDir>();
  m_ShadowMap = spotShadow ? spotShadow : light->FindComponent<VShadowMapComponentPoint>();
  m_LensFlare = light->FindComponent<VaelerLensFlare>();
  m_VolumetricSpot = light->FindComponent<VolumetricSpotComponent>();
}

IVShadowMapComponent* VaelLightData::GetShadowMap() const
{
  return m_ShadowMap.Get();
}

VaelerLensFlare* VaelLightData::GetLensFlare() const
{
  return m_LensFlare.Get();
}

VolumetricSpotComponent* VaelLightData::GetVolumetricSpot() const
{
  return m_VolumetricSpot.Get();
}

// Compares the name at each request and passes it to the link only when it differs, so a texture
// that is changed in the light is picked up without a notification.
static VTextureObject* GetTexture(VTextureLink& link, const VString& fileName)
{
  if (link.GetFileName() != fileName)
    link.SetFileName(fileName);
  return link.GetTexture();
}

VTextureObject* VaelLightData::GetAttenuationTexture()
{
  return GetTexture(m_AttenuationTexture, GetLight()->m_AttenuationTexture);
}

VTextureObject* VaelLightData::GetProjectionTexture()
{
  return GetTexture(m_ProjectionTexture, GetLight()->m_ProjectionTexture);
}

// Fades

float VaelLightData::GetLightFade()
{
  UpdateDistanceFadeOnceAFrame();
  return m_LightFade;
}

float VaelLightData::GetShadowFade()
{
  UpdateDistanceFadeOnceAFrame();
  return m_ShadowFade;
}

IVShadowMapComponent* VaelLightData::GetActiveShadowMap()
{
  IVShadowMapComponent* shadow = GetShadowMap();
  return shadow && shadow->IsInitialized() && GetShadowFade() > 0.0f ? shadow : nullptr;
}

// Returns 1 up to the start distance, and 0 from the end distance on.
static float FadeBetween(float start, float end, float distance)
{
  // Testing the end first makes equal distances a hard cut: below them the result is 1, and the
  // division by zero is never reached. With 1250, 1500 and a distance of 1375, the result is 0.5.
  if (distance >= end)
    return 0.0f;
  return distance <= start ? 1.0f : 1.0f - (distance - start) / (end - start);
}

void VaelLightData::UpdateDistanceFadeOnceAFrame()
{
  const VaelApp* app = GetVaelApp();
  if (!app || m_LastFadeUpdate != app->GetFrameNumber())
    UpdateDistanceFade();
}

void VaelLightData::UpdateDistanceFade()
{
  const VaelApp* app = GetVaelApp();
  const VisLightSource_cl* light = GetLight();
  if (!light)
    return;
  m_LastFadeUpdate = app ? app->GetFrameNumber() : -1;
  const VisRenderContext_cl* view = VisRenderContext_cl::GetCurrentContext();
  const hkvVec3& camera = (view ? view : VisRenderContext_cl::GetMainContext())->GetCamera()->GetPosition();
  const float distance = light->GetPosition().GetDistanceTo(camera);

  constexpr float kSmallestRadius = 0.0001f;
  const bool isLit = light->GetRadius() > kSmallestRadius && light->GetMultiplier() > 0.0f;
  // An end of 0 or less turns the light's distance fade off. A light without radius or multiplier
  // gets 0 in either case.
  const bool fades = light->m_FadeOutEnd > 0.0f;
  m_LightFade = !isLit ? 0.0f : fades ? FadeBetween(light->m_FadeOutStart, light->m_FadeOutEnd, distance) : 1.0f;

  const IVShadowMapComponent* shadow = GetShadowMap();
  if (!shadow)
    return;
  // A start of -1 or less ties the shadow's fade to the light's radius: with a radius of 500 and a
  // factor of 1, it starts at 1250 and ends at 1500.
  const bool followsRadius = shadow->m_FadeOutStart <= -1.0f;
  const float start = followsRadius ? light->GetRadius() + 750.0f : shadow->m_FadeOutStart;
  const float end = followsRadius ? light->GetRadius() + 1000.0f : shadow->m_FadeOutEnd;
  const float scale = GetShadowDistanceFadeFactor();
  m_ShadowFade = FadeBetween(start * scale, end * scale, distance);
}
