#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/World/VaelComponent.h"

class IVShadowMapComponent;
class VaelerLensFlare;
class VisLightSource_cl;
class VolumetricSpotComponent;

// Data about a light that the renderer needs: distance fades of the light and its shadow, and pointers to its other
// components.
class VaelLightData : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void VaelLightData_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void ThinkFromCallback() override {}

  static VaelLightData& GetOrCreate(VisLightSource_cl& light);
  VisLightSource_cl* GetLight() const;  // the owner, or null

  // Other components of the light, or null. Call UpdateLinkedComponents after adding or removing one.
  void UpdateLinkedComponents();
  IVShadowMapComponent* GetShadowMap() const;
  VaelerLensFlare* GetLensFlare() const;
  VolumetricSpotComponent* GetVolumetricSpot() const;

  // Textures whose names are set in the light, or null
  VTextureObject* GetAttenuationTexture();
  VTextureObject* GetProjectionTexture();

  // Distance fades in the current view, from 1 (near) to 0 (invisible). They are cached for the frame; the Update
  // functions recalculate them.
  void UpdateDistanceFade();
  float GetLightFade();
  float GetShadowFade();
  IVShadowMapComponent* GetActiveShadowMap();  // null if the light has no shadow, or if the shadow has faded out

  float m_RenderDistance = -1.0f;  // tiles at a greater distance don't draw the light; -1 uses its radius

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
  int64_t m_LastFadeUpdate = -1;  // frame number of the application
  float m_ShadowFade = 0.0f;
  float m_LightFade = 0.0f;
};
