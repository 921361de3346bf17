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

// A named list of which zones neighbour each other.
struct ZoneSet
{
  struct Member
  {
    const ZoneResource* zone;
    NeighbourState state;
    const ZoneResource* of;  // the zone to whose neighbour list this applies; null for all
  };
  VString name;
  std::vector<Member> members;
};

// Manages the running scene: its zones, their streaming, and the zone that the player is in. Exists only while a scene
// is loaded.
//
// The player's zone is always loaded. Its neighbours, according to its stage's zone set, load in the background one at
// a time. Other zones unload after a delay.
class ZoneSceneManager : public IVisSceneManager_cl, public IVisCallbackHandler_cl
{
public:
  ZoneSceneManager();
  static ZoneSceneManager* Get();

  // Life of the scene
  bool LoadScene(const VString& fileName);  // loads the scene and its start zone; warns and returns false on failure
  void UnloadScene();

  // Zones in the order of the scene file, which saved games rely on
  void AddZone(ZoneResource* zone) { m_Zones.emplace_back(zone); }  // while the scene's file is read
  int GetZoneCount() const { return static_cast<int>(m_Zones.size()); }
  ZoneResource* GetZoneAt(int index) const;  // null when out of range
  int GetZoneIndex(const ZoneResource* zone) const;
  ZoneResource* FindZoneByName(const char* name) const;  // in any state, ignoring letter case
  ZoneResource* FindZoneAtPosition(const hkvVec3& position) const;
  NeighbourState GetNeighbourState(const ZoneResource* zone, const ZoneResource* neighbour) const;
  bool AreZonesConnected(const ZoneResource* a, const ZoneResource* b) const;

  ZoneResource* GetCurrentZone() const { return GetZoneAt(m_CurrentZone); }
  void SetCurrentZone(ZoneResource* zone);  // null is ignored
  void EnterZone(ZoneResource* zone) { SetCurrentZone(zone); }
  void SetStreamingReference(VisObject3D_cl* object);  // or null
  VisObject3D_cl* GetStreamingReferenceSafe() const override;

  // Zone sets and child layers
  const std::vector<ZoneSet>& GetZoneSets() const { return m_ZoneSets; }
  void ChangeZoneSet(const char* source, const char* target);
  void ActivateLayer(ZoneResource* zone, const char* layer);
  void DeactivateOtherLayers(ZoneResource* zone, const char* layer);
  VString GetObjectLayerName(const VisTypedEngineObject_cl* object) const;

  // Streaming
  void UpdateStreaming();      // once per frame, after the passes
  void UnloadInactiveZones();  // all but the current one and those where a cutscene runs
  void ReloadZones();          // loads all wanted neighbours before returning
  void StopCutscenes();
  ZoneContent& GetMainLayer() { return m_MainLayer; }  // the objects that belong to no zone
  // Objects from other files that are now in the zone.
  ZoneContent::ObjectList GetGuests(const ZoneResource* zone) const;

  // Picture
  void UpdateTextureClasses();
  void SetGradingTexture(const char* name, float blendSeconds);  // null: the avatar's special sight's, or the zone's
  const VString& GetGradingTexture() const { return m_GradingTexture; }
  static void ApplyGradingTexture(ZoneSceneManager* manager, const char* name, float blendSeconds);
  static void SetExposure(const VExposure& exposure);
  void DrawZoneStates() const;
  void DrawTextureStates() const;

private:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // a stage portal has been crossed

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
  static void LoadAtOnce(ZoneResource& zone);  // with its textures
  void LoadInBackground();
  void UnloadZone(ZoneResource& zone);
  static void ResetZone(ZoneResource& zone);
  static void FreeLeftovers();

  std::vector<VSmartPtr<ZoneResource>> m_Zones;
  std::vector<ZoneSet> m_ZoneSets;
  ZoneContent m_MainLayer{nullptr};
  int m_CurrentZone = -1;
  bool m_HasLeftovers = false;  // an unloaded zone has left resources to free
  VWeakPtr<VisObject3D_cl> m_StreamingReference;
  VString m_GradingTexture;
};

void RegisterZoneConsole();  // "ShowCurrentZone", "ShowZoneStates", "ShowTextureStates"
void DrawZoneInformation();  // draws those displays; call once a frame
