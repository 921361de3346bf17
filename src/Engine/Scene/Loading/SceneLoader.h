#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"
#include "Engine/Scene/ZoneResource.h"

#include <memory>
#include <set>

// Creates the objects of a zone file or of the scene itself. It works incrementally, so the game can keep running:
//
//   VObjectLoader loader("Museum/yard.zone", zone, removedIDs);
//   while (loader.CreateSomeObjects(0.002))  // once per frame
//     ...
//
// Each object's description is written to an archive through its class's Serialize, and the object then reads it back.
// An invalid item in a file is skipped with one warning that names its line.
class VObjectLoader
{
public:
  // Reads the file on a worker thread. Skips the objects whose IDs are in leftOut, with their children, because they
  // have been removed or have moved to another zone.
  VObjectLoader(const char* zoneFileName, VisZoneResource_cl* zone, std::set<int64_t> leftOut = {});
  explicit VObjectLoader(VLevelObjects objects, std::set<int64_t> leftOut = {});  // without a zone
  ~VObjectLoader();  // objects created so far stay in the scene

  // Works for about that many seconds. Returns true while work remains.
  bool CreateSomeObjects(double seconds);
  void CreateAllObjects();  // blocks until loading is complete

  // The loading state to report for the zone.
  VZoneProgress GetProgress() const;
  // True if the zone's file or the mesh of a floor or wall is missing or damaged: characters would fall out of the
  // level.
  bool HasHoles() const;

  struct LoadedObject
  {
    VSmartPtr<VisTypedEngineObject_cl> object;
    VString childLayer;  // "" if the object is in no child layer
  };
  std::vector<LoadedObject> GetObjects() const;  // all except those that have been disposed since

private:
  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};

class VSceneLoader
{
public:
  static VString s_sLastLoadedScene;  // kept after unloading
};
