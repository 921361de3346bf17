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
  // The file is read on a worker thread. Objects whose IDs are in leftOut are skipped along with their children; they
  // have been removed or have moved to another zone.
  VObjectLoader(const char* zoneFileName, VisZoneResource_cl* zone, std::set<int64_t> leftOut = {});
  explicit VObjectLoader(VLevelObjects objects, std::set<int64_t> leftOut = {});  // without a zone
  ~VObjectLoader();  // objects created so far stay in the scene

  // Works for about that long. Returns true while work remains.
  bool CreateSomeObjects(double seconds);
  void CreateAllObjects();  // blocks until loading is complete

  // The loading state to report for the zone.
  VZoneProgress GetProgress() const;

  struct LoadedObject
  {
    VSmartPtr<VisTypedEngineObject_cl> object;
    VString childLayer;  // "" without one
  };
  std::vector<LoadedObject> GetObjects() const;  // except those disposed in the meantime

private:
  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};

class VSceneLoader
{
public:
  static VString s_sLastLoadedScene;  // kept after unloading
};
