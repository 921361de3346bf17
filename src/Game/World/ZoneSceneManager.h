#pragma once

#include "Engine/Scene/SceneManager.h"
#include "Game/World/ZoneResource.h"

#include <map>
#include <vector>

class VaelStageState;

enum class NeighbourState : int32_t
{
  SameOrShown = 0,
  LoadedOnly = 1,
  NotLoaded = 2
};

// A named list of which zones stand beside which.
struct ZoneSet
{
  struct Member
  {
    VString zone;
    NeighbourState state;
    VString of;  // counts only for this zone's list; "" for all
  };
  VString name;
  std::vector<Member> members;
};

// The running scene: its zones, which of them are loaded, and where the player is. Null between scenes.
class ZoneSceneManager : public IVisSceneManager_cl
{
public:
  static ZoneSceneManager* Get();

  // Zones in the order of the scene's file, the same for the scene's whole life and in every save game
  void AddZone(ZoneResource* zone) { m_Zones.emplace_back(zone); }  // while the scene's file is read
  int GetZoneCount() const { return static_cast<int>(m_Zones.size()); }
  ZoneResource* GetZoneAt(int index) const;  // null when out of range
  int GetZoneIndex(const ZoneResource* zone) const;
  ZoneResource* FindZoneByName(const char* name) const;  // in any state, ignoring letter case
  ZoneResource* FindZoneAtPosition(const hkvVec3& position) const;
  NeighbourState GetNeighbourState(const ZoneResource* zone, const ZoneResource* neighbour) const;
  bool AreZonesConnected(const ZoneResource* a, const ZoneResource* b) const;

  ZoneResource* GetCurrentZone() const { return GetZoneAt(m_CurrentZone); }
  void SetCurrentZone(ZoneResource* zone);  // null changes nothing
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
  void UnloadInactiveZones();  // all but the current one
  void ReloadZones();          // what the neighbour list wants, before it returns
  void StopCutscenes();

  // Picture
  void SetGradingTexture(const char* name, float blendSeconds);  // null: the current zone's
  static void ApplyGradingTexture(ZoneSceneManager* manager, const char* name, float blendSeconds);
  void SetExposure(bool automatic, float minimum, float maximum);
  void DrawZoneStates();
  void DrawTextureStates();

private:
  friend class SceneStarter;
  void LoadZone(ZoneResource& zone);
  void UnloadZone(ZoneResource& zone, bool keepState);

  std::vector<VSmartPtr<ZoneResource>> m_Zones;
  std::vector<ZoneSet> m_ZoneSets;
  int m_CurrentZone = -1;
  VWeakPtr<VisObject3D_cl> m_StreamingReference;
  std::map<VString, std::vector<uint8_t>> m_SavedZoneStates;  // of zones that aren't loaded
};
