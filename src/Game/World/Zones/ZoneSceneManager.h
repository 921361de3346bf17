#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/World/Zones/ZoneResource.h"

#include <vector>

class VSceneFile;

enum class NeighbourState : int32_t
{
  SameOrShown = 0,
  LoadedOnly = 1,  // characters stand still
  NotLoaded = 2
};

// A named list of which zones stand beside which.
struct ZoneSet
{
  struct Member
  {
    const ZoneResource* zone;
    NeighbourState state;
    const ZoneResource* of;  // counts only for this zone's list; null for all
  };
  VString name;
  std::vector<Member> members;
};

// The running scene: its zones, which of them are loaded, and where the player is. Null between scenes.
//
// The zone that the player has entered is always loaded. Its neighbours by the zone set of its stage follow in the
// background, one at a time; the others go when they haven't been wanted for a while.
class ZoneSceneManager : public IVisSceneManager_cl, public IVisCallbackHandler_cl
{
public:
  ZoneSceneManager();
  static ZoneSceneManager* Get();

  // Life of the scene
  bool LoadScene(const VString& fileName);  // up to the zone in which play starts; false after a warning
  void UnloadScene();
  static VisObject3D_cl*
  GetStartPoint();  // the avatar; before it lives, the place that the level keeps for it; or null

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
  ZoneContent& GetMainLayer() { return m_MainLayer; }                 // what no zone takes along
  ZoneContent::ObjectList GetGuests(const ZoneResource* zone) const;  // what other files have brought and is there now

  // Picture
  void UpdateTextureClasses();
  void SetGradingTexture(const char* name, float blendSeconds);  // null: the current zone's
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
  bool m_HasLeftovers = false;  // of a zone that has gone
  VWeakPtr<VisObject3D_cl> m_StreamingReference;
  VString m_GradingTexture;
};

void RegisterZoneConsole();  // "ShowCurrentZone", "ShowZoneStates", "ShowTextureStates"
void DrawZoneInformation();  // what they ask for; once per frame
