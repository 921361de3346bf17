#pragma once

#include "Engine/Base/Matrix.h"
#include "Game/World/VaelComponent.h"

#include <span>

class VTextureObject;

// The shadow of a light as its shaders read it.
struct VLightShadow
{
  struct Map
  {
    VTextureObject* texture = nullptr;
    // One a view, 1 to 4 of them: from the world to texture coordinates and depth, before the division by w.
    std::span<const hkvMat4> matrices;
  };
  Map current;
  Map target;          // of another resolution, while the shadow changes to it; else without texture
  float blend = 0.0f;  // 0 to 1 towards the target
};

// Gives a light a shadow. This is what the lights need of it.
class IVShadowMapComponent : public VaelComponent
{
  V_DECLARE_CLASS

public:
  virtual bool IsInitialized() const = 0;  // there is a shadow map
  virtual void RenderShadowMapNow() {}     // before the light is drawn with it
  virtual VLightShadow GetShadow() const = 0;

  static constexpr int32_t kMode_Esm = 8;  // the one that lights are drawn with
  int32_t m_ShadowMappingMode = kMode_Esm;
  float m_FadeOutStart = 500.0f;  // distances from the camera; -1: a little more than the light reaches
  float m_FadeOutEnd = 750.0f;
  float m_EsmStrength = 2.5f;
  float m_EsmDepthScale = 30.0f;
  float m_EsmDepthBias = 3.0f;  // in the world
};

float GetShadowDistanceFadeFactor();  // scales the distances at which shadows fade; a setting of the player
