#pragma once

#include "Engine/Base/Callback.h"

#include <cstddef>
#include <cstdint>
#include <vector>

class IVShadowMapComponent;
class VisRenderContext_cl;
class ZoneResource;

// The player's choices under "Graphics.Shadow".
struct ShadowSettings
{
  bool isEnabled = false;
  int dynamicMax = 0;               // maps that are drawn in every frame; 0 leaves all lights at their coarsest
  float resolutionFactor = 0.0f;    // of the maps near the avatar
  float fadeInMargin = 0.0f;        // how far beyond a light's reach the avatar is near it
  int upperSizeLimit = 0;           // texels, of the maps near the avatar
  float distanceFadeFactor = 0.0f;  // scales the distances at which shadows fade
};

// Governs the shadows of all lights: switches them on and off, lets only the maps of visible lights be drawn, and gives
// those around the avatar finer maps and moving shadows.
class ShadowMapManager : public IVisCallbackHandler_cl
{
public:
  static ShadowMapManager& Get();

  // Life
  void Initialize();  // before any scene is loaded
  void DeInitialize();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Settings
  void ApplySettings();
  const ShadowSettings& GetSettings() const { return m_Settings; }

  // Components call these themselves
  void AddComponent(IVShadowMapComponent& component);
  void RemoveComponent(IVShadowMapComponent& component);

private:
  void ReadSettings();
  void ApplyEnabled(IVShadowMapComponent& component) const;

  // Which lights are seen
  void BeginFrame();
  void NoteVisibleLights(const VisRenderContext_cl& context);
  void ActivateVisibleLights();
  static void Activate(IVShadowMapComponent& component);

  // Which static maps are drawn
  void NoteNewZones();
  void RationDrawing() const;

  // Levels
  void AssignLevels();

  ShadowSettings m_Settings;
  std::vector<IVShadowMapComponent*> m_Components;  // null for places that are free
  std::vector<const ZoneResource*> m_LoadedZones;   // in the last frame; only compared
  uint32_t m_LastFrameNumber = 0;
  size_t m_SeenNodeCount = 0;  // whose visibility is known in this frame
};
