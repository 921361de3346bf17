#pragma once

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/World/VaelComponent.h"

class IVShadowMapComponent;
class VaelerLensFlare;
class VisLightSource_cl;
class VolumetricSpotComponent;

// What the renderer knows of a light: how far it and its shadow have faded, and the other components that matter to it.
class VaelLightData : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void VaelLightData_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void ThinkFromCallback() override {}

  static VaelLightData& GetOrCreate(VisLightSource_cl& light);
  VisLightSource_cl* GetLight() const;  // its owner, or null

  // Parts of the light, or null. Whoever adds or removes one updates them.
  void UpdateLinkedComponents();
  IVShadowMapComponent* GetShadowMap() const;
  VaelerLensFlare* GetLensFlare() const;
  VolumetricSpotComponent* GetVolumetricSpot() const;

  // The textures that the light names, or null
  VTextureObject* GetAttenuationTexture();
  VTextureObject* GetProjectionTexture();

  // For the current view: 1 near, 0 gone. They are worked out once a frame, and at each update.
  void UpdateDistanceFade();
  float GetLightFade();
  float GetShadowFade();
  IVShadowMapComponent* GetActiveShadowMap();  // null while the light has no shadow, or that has faded

  float m_RenderDistance = -1.0f;  // tiles farther from the light leave it out; -1: its radius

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
  int64_t m_LastFadeUpdate = -1;  // frame of the application
  float m_ShadowFade = 0.0f;
  float m_LightFade = 0.0f;
};
