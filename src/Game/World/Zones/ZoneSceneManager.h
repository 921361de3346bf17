#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/World/Zones/ZoneResource.h"

#include <vector>

class VSceneFile;

enum class NeighbourState : int32_t
{
  SameOrShown = 0,
  LoadedOnly = 1,  // loaded, but its characters are not updated
  NotLoaded = 2
};

// A named list that defines which zones are neighbours.
struct ZoneSet
{
  struct Member
  {
    const ZoneResource* zone;
    NeighbourState state;
    const ZoneResource* of;  // zone to whose neighbour list this entry belongs; null for all zones
  };
  VString name;
  std::vector<Member> members;
};

// Manages the zones of the running scene, and which of them are loaded. It only exists while a scene is loaded.
//
// The player's zone is always loaded. Its neighbours, which the zone set of its stage defines, are loaded in the
// background one after the other. Other zones are unloaded after some seconds.
class ZoneSceneManager : public IVisSceneManager_cl, public IVisCallbackHandler_cl
{
public:
  ZoneSceneManager();
  static ZoneSceneManager* Get();

  // Life of the scene
  bool LoadScene(const VString& fileName);  // also loads the start zone; prints a warning and returns false on failure
  void UnloadScene();

  // Zones in the order of the scene file. Saved games depend on this order.
  void AddZone(ZoneResource* zone) { m_Zones.emplace_back(zone); }  // called while the scene's file is read
  int GetZoneCount() const { return static_cast<int>(m_Zones.size()); }
  ZoneResource* GetZoneAt(int index) const;  // null if the index is out of range
  int GetZoneIndex(const ZoneResource* zone) const;
  ZoneResource* FindZoneByName(const char* name) const;  // finds zones in any state; ignores letter case
  ZoneResource* FindZoneAtPosition(const hkvVec3& position) const;
  NeighbourState GetNeighbourState(const ZoneResource* zone, const ZoneResource* neighbour) const;
  bool AreZonesConnected(const ZoneResource* a, const ZoneResource* b) const;

  ZoneResource* GetCurrentZone() const { return GetZoneAt(m_CurrentZone); }
  void SetCurrentZone(ZoneResource* zone);  // ignores null
  void EnterZone(ZoneResource* zone) { SetCurrentZone(zone); }
  void SetStreamingReference(VisObject3D_cl* object);  // null for the main camera
  VisObject3D_cl* GetStreamingReferenceSafe() const override;

  // Zone sets and child layers
  const std::vector<ZoneSet>& GetZoneSets() const { return m_ZoneSets; }
  void ChangeZoneSet(const char* source, const char* target);
  void ActivateLayer(ZoneResource* zone, const char* layer);
  void DeactivateOtherLayers(ZoneResource* zone, const char* layer);
  VString GetObjectLayerName(const VisTypedEngineObject_cl* object) const;

  // Streaming
  void UpdateStreaming();      // call this once a frame, after all entities were updated
  void UnloadInactiveZones();  // keeps the current zone and zones with a running cutscene
  void ReloadZones();          // loads all neighbours completely before it returns
  void StopCutscenes();
  bool m_HasHoles = false;  // a zone, a floor or a wall couldn't be loaded, so the level can't be played
  ZoneContent& GetMainLayer() { return m_MainLayer; }  // objects that don't belong to any zone
  // Returns objects from other files that are in the zone at the moment.
  ZoneContent::ObjectList GetGuests(const ZoneResource* zone) const;

  // Picture
  void UpdateTextureClasses();
  // Null selects the texture of an active vision or, if there is none, of the current zone.
  void SetGradingTexture(const char* name, float blendSeconds);
  const VString& GetGradingTexture() const { return m_GradingTexture; }
  static void ApplyGradingTexture(ZoneSceneManager* manager, const char* name, float blendSeconds);
  static void SetExposure(const VExposure& exposure);
  void DrawZoneStates() const;
  void DrawTextureStates() const;

private:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // called when a stage portal was crossed

  // The scene's file
  void AddZones(const VSceneFile& file);
  void AddZoneSets(const VSceneFile& file);
  void AddStages(const VSceneFile& file);
  ZoneResource* FindStartZone() const;

  template <typename Predicate>
  ZoneResource* FindZone(Predicate isMeant) const;
  const ZoneSet* FindZoneSet(std::string_view name) const;

  // Streaming
  bool IsWanted(const ZoneResource& zone) const;
  void UpdateZone(ZoneResource& zone);
  void UpdatePresence(ZoneResource& zone) const;
  static void LoadAtOnce(ZoneResource& zone);  // also loads the textures
  void LoadInBackground();
  void UnloadZone(ZoneResource& zone);
  static void ResetZone(ZoneResource& zone);
  static void FreeLeftovers();

  std::vector<VSmartPtr<ZoneResource>> m_Zones;
  std::vector<ZoneSet> m_ZoneSets;
  ZoneContent m_MainLayer{nullptr};
  int m_CurrentZone = -1;
  bool m_HasLeftovers = false;  // there may be unused resources of an unloaded zone
  VWeakPtr<VisObject3D_cl> m_StreamingReference;
  VString m_GradingTexture;
};

void RegisterZoneConsole();  // registers "ShowCurrentZone", "ShowZoneStates" and "ShowTextureStates"
void DrawZoneInformation();  // draws what these variables have switched on; call this once a frame
