#pragma once

#include "Engine/Scene/Loading/SceneLoader.h"

class ZoneResource;

// The objects that were loaded from one level file. It belongs to a zone or, if the zone is null, to the main layer.
// Loading and unloading have a fixed order, and trigger a callback at their start and end.
class ZoneContent
{
public:
  explicit ZoneContent(ZoneResource* zone) : m_Zone(zone) {}

  // Loading, either in small steps over several frames or at once. If the file can't be read, there are no objects.
  void BeginLoading(const VString& fileName);
  void BeginLoading(VLevelObjects objects);
  bool LoadSome(double seconds);  // works for about this time; returns true if there is more to do
  void LoadRest();

  // Unloading. Objects from other files and the avatar are not deleted.
  void Unload();  // keeps the state of the objects for the next load
  void Reset();   // discards the state of the objects, so that the next load uses the values in the file

  // Child layers
  void ActivateLayer(const VString& layer);
  void DeactivateOtherLayers(const VString& layer);
  // Null if the object doesn't come from this file.
  const VString* FindLayer(const VisTypedEngineObject_cl& object) const;

  using ObjectList = std::vector<VSmartPtr<VisTypedEngineObject_cl>>;
  ObjectList GetObjects() const;  // all objects that are in this zone at the moment, including those from other files
  // Objects of this file that are in the given zone at the moment.
  ObjectList GetFileObjectsIn(const ZoneResource& zone) const;
  bool HasTravellers() const;  // true if any object of this file is in another zone

  // For saved games
  std::vector<int64_t> GetRemovedIDs() const;           // objects of this file that were removed permanently
  void SetRemovedIDs(const std::vector<int64_t>& ids);  // removes the objects now, or skips them at the next load
  std::vector<uint8_t> m_SavedState;  // state of the objects while the zone is unloaded; empty if there is none

private:
  struct FileObject
  {
    int64_t id;
    VString layer;  // "" if there is none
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
  bool m_IsPresent = false;  // true from the beginning of the loading to the end of the unloading
  std::unique_ptr<VObjectLoader> m_Loader;
  // If the zone is loaded, these are all objects created from the file. If it is not loaded, these are the objects that
  // must not be created again, because they were removed or are in another zone.
  std::vector<FileObject> m_FileObjects;
};
