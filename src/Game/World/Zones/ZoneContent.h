#pragma once

#include "Engine/Scene/Loading/SceneLoader.h"

class ZoneResource;

// The objects loaded from one level file: a zone's or, without a zone, the main layer's. Loading and unloading follow a
// fixed order and raise a callback at their start and end.
class ZoneContent
{
public:
  explicit ZoneContent(ZoneResource* zone) : m_Zone(zone) {}

  // Loading, either incrementally over several frames or at once. An unreadable file gives no objects.
  void BeginLoading(const VString& fileName);
  void BeginLoading(VLevelObjects objects);
  bool LoadSome(double seconds);  // works for about that long; returns true while work remains
  void LoadRest();

  // Unloading. Objects from other files are kept, and so is the avatar.
  void Unload();  // keeps the objects' state for the next load
  void Reset();   // discards their state, so the next load starts from the file

  // Child layers
  void ActivateLayer(const VString& layer);
  void DeactivateOtherLayers(const VString& layer);
  const VString* FindLayer(const VisTypedEngineObject_cl& object) const;  // null when it isn't from this file

  using ObjectList = std::vector<VSmartPtr<VisTypedEngineObject_cl>>;
  ObjectList GetObjects() const;                                // all objects now in this zone, wherever they came from
  ObjectList GetFileObjectsIn(const ZoneResource& zone) const;  // this file's objects that are now in the given zone
  bool HasTravellers() const;  // true if any of this file's objects is now in another zone

  // For saved games
  std::vector<int64_t> GetRemovedIDs() const;           // this file's objects that were removed permanently
  void SetRemovedIDs(const std::vector<int64_t>& ids);  // removes them now, or skips them at the next load
  std::vector<uint8_t> m_SavedState;                    // kept while it is unloaded; empty for none

private:
  struct FileObject
  {
    int64_t id;
    VString layer;  // "" for none
    VWeakPtr<VisTypedEngineObject_cl> object;
  };

  std::set<int64_t> GetLeftOutIDs() const;
  bool CreateSomeObjects(double seconds);
  void FinishLoading();
  void GiveUpLoading();
  void Leave(bool keepsState);
  void RemoveObjects();
  bool BelongsHere(const VisTypedEngineObject_cl& object) const;
  void HideLayers();
  template <typename Predicate>
  void SetLayersActive(bool active, Predicate isMeant);
  void SetProgress(VZoneProgress progress);

  ZoneResource* m_Zone;      // null for the main layer
  bool m_IsPresent = false;  // true from the start of loading to the end of unloading
  std::unique_ptr<VObjectLoader> m_Loader;
  // While loaded: all objects created from the file. While unloaded: those that must not be created again, because they
  // were removed or have moved to another zone.
  std::vector<FileObject> m_FileObjects;
};
