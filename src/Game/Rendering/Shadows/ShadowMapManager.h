#pragma once

#include "Engine/Base/Callback.h"

#include <cstddef>
#include <cstdint>
#include <vector>

class IVShadowMapComponent;
class VisRenderContext_cl;
class ZoneResource;

// The player's settings under "Graphics.Shadow".
struct ShadowSettings
{
  bool isEnabled = false;
  int dynamicMax = 0;               // largest number of dynamic maps; 0 keeps all lights at their lowest level
  float resolutionFactor = 0.0f;    // factor on the size of maps near the avatar
  float fadeInMargin = 0.0f;        // the avatar counts as near a light up to this distance beyond the light's radius
  int upperSizeLimit = 0;           // largest size in texels of maps near the avatar
  float distanceFadeFactor = 0.0f;  // factor for the distances at which shadows fade
};

// Manages all shadows. Enables and disables them, renders only the maps of visible lights, and selects the lights
// around the avatar that get a higher resolution or a dynamic shadow.
class ShadowMapManager : public IVisCallbackHandler_cl
{
public:
  static ShadowMapManager& Get();

  // Life
  void Initialize();  // call this before any scene is loaded
  void DeInitialize();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Settings
  void ApplySettings();
  const ShadowSettings& GetSettings() const { return m_Settings; }

  // Functions for the components
  void AddComponent(IVShadowMapComponent& component);
  void RemoveComponent(IVShadowMapComponent& component);

private:
  void ReadSettings();
  void ApplyEnabled(IVShadowMapComponent& component) const;

  // Visible lights
  void BeginFrame();
  void NoteVisibleLights(const VisRenderContext_cl& context);
  void ActivateVisibleLights();
  static void Activate(IVShadowMapComponent& component);

  // Scheduling of static maps
  void NoteNewZones();
  void RationDrawing() const;

  // Levels
  void AssignLevels();

  ShadowSettings m_Settings;
  std::vector<IVShadowMapComponent*> m_Components;  // null for free slots
  std::vector<const ZoneResource*> m_LoadedZones;   // zones in the last frame; the pointers are only compared
  uint32_t m_LastFrameNumber = 0;
  size_t m_SeenNodeCount = 0;  // number of nodes in this frame for which culling is complete
};
