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
  int dynamicMax = 0;               // maximum number of dynamic maps; 0 keeps all lights at their lowest level
  float resolutionFactor = 0.0f;    // of the maps near the avatar
  float fadeInMargin = 0.0f;        // distance beyond a light's radius within which the avatar counts as near
  int upperSizeLimit = 0;           // texels, of the maps near the avatar
  float distanceFadeFactor = 0.0f;  // scales the distances at which shadows fade
};

// Manages all shadows: enables and disables them, renders only the maps of visible lights, and gives the lights around
// the avatar higher resolution and dynamic shadows.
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

  // Called by the components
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
  std::vector<const ZoneResource*> m_LoadedZones;   // as of the last frame; never dereferenced
  uint32_t m_LastFrameNumber = 0;
  size_t m_SeenNodeCount = 0;  // nodes whose culling has finished in this frame
};
