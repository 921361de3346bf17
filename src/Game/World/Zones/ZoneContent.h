#pragma once

#include "Engine/Scene/Loading/SceneLoader.h"

class ZoneResource;

// What a level's file has brought into the scene: the objects of a zone or, without a zone, those of the main layer.
// They come and go in a fixed order, with a notice at each end.
class ZoneContent
{
public:
  explicit ZoneContent(ZoneResource* zone) : m_Zone(zone) {}

  // Coming: in steps, between which the game goes on, or at once. A file that can't be read gives no objects.
  void BeginLoading(const VString& fileName);
  void BeginLoading(VLevelObjects objects);
  bool LoadSome(double seconds);  // for about that long; true while more remains
  void LoadRest();

  // Going. Objects of other files stay, and so does the avatar.
  void Unload();  // the next loading finds all as it was left
  void Reset();   // it finds all as in the file

  // Child layers
  void ActivateLayer(const VString& layer);
  void DeactivateOtherLayers(const VString& layer);
  const VString* FindLayer(const VisTypedEngineObject_cl& object) const;  // null when it isn't from this file

  using ObjectList = std::vector<VSmartPtr<VisTypedEngineObject_cl>>;
  ObjectList GetObjects() const;                                // all that lives here now, whatever made it
  ObjectList GetFileObjectsIn(const ZoneResource& zone) const;  // what the file has brought and lives there now
  bool HasTravellers() const;                                   // what the file has brought and lives elsewhere now

  // For saved games
  std::vector<int64_t> GetRemovedIDs() const;           // of objects of the file that are gone for good
  void SetRemovedIDs(const std::vector<int64_t>& ids);  // they go now, or don't come when it is loaded
  std::vector<uint8_t> m_SavedState;                    // while it isn't loaded; empty for none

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
  bool m_IsPresent = false;  // from the first notice of its coming to the last one of its going
  std::unique_ptr<VObjectLoader> m_Loader;
  // While loaded: everything that the file has brought. While not: what it must not bring again, because it is gone for
  // good or lives in another zone.
  std::vector<FileObject> m_FileObjects;
};
