#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/World/VaelComponent.h"

class IVShadowMapComponent;
class VaelerLensFlare;
class VisLightSource_cl;
class VolumetricSpotComponent;

// The renderer's per-light data: distance fades of the light and its shadow, and cached pointers to its other
// components.
class VaelLightData : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void VaelLightData_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void ThinkFromCallback() override {}

  static VaelLightData& GetOrCreate(VisLightSource_cl& light);
  VisLightSource_cl* GetLight() const;  // its owner, or null

  // The light's other components, or null. Call UpdateLinkedComponents after adding or removing one.
  void UpdateLinkedComponents();
  IVShadowMapComponent* GetShadowMap() const;
  VaelerLensFlare* GetLensFlare() const;
  VolumetricSpotComponent* GetVolumetricSpot() const;

  // The textures that the light names, or null
  VTextureObject* GetAttenuationTexture();
  VTextureObject* GetProjectionTexture();

  // Distance fades for the current view, from 1 (near) to 0 (faded out). They are cached for the frame; the Update
  // functions recompute them.
  void UpdateDistanceFade();
  float GetLightFade();
  float GetShadowFade();
  IVShadowMapComponent* GetActiveShadowMap();  // null if the light has no shadow or it has faded out

  float m_RenderDistance = -1.0f;  // tiles farther away than this skip the light; -1 uses its radius

protected:
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  void UpdateDistanceFadeOnceAFrame();

  VWeakPtr<IVShadowMapComponent> m_ShadowMap;
  VWeakPtr<VaelerLensFlare> m_LensFlare;
  VWeakPtr<VolumetricSpotComponent> m_VolumetricSpot;
  VTextureLink m_AttenuationTexture;
  VTextureLink m_ProjectionTexture;
  int64_t m_LastFadeUpdate = -1;  // application frame number
  float m_ShadowFade = 0.0f;
  float m_LightFade = 0.0f;
};
