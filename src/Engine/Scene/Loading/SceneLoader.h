#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"
#include "Engine/Scene/ZoneResource.h"

#include <memory>
#include <set>

// Makes the objects of a zone's file, or the scene's own. Works in steps, between which the game goes on:
//
//   VObjectLoader loader("Museum/yard.zone", zone, removedIDs);
//   while (loader.CreateSomeObjects(0.002))  // once per frame
//     ...
//
// What the file says is brought into one archive by the classes' own Serialize, and read from there by the objects:
// they get exactly what their classes keep, and may do what they do after reading. Whatever is wrong in a file costs
// one warning with its line and the item, never the rest.
class VObjectLoader
{
public:
  // The file is read on a worker thread. Objects whose ID is in the set are left out with their children: they have
  // been removed, or live in another zone.
  VObjectLoader(const char* zoneFileName, VisZoneResource_cl* zone, std::set<int64_t> leftOut = {});
  explicit VObjectLoader(VLevelObjects objects, std::set<int64_t> leftOut = {});  // without a zone
  ~VObjectLoader();  // what is made so far stays in the scene

  // Goes on for about that long; true while more remains.
  bool CreateSomeObjects(double seconds);
  void CreateAllObjects();  // returns when everything is there

  // For the zone: reading the file, creating objects, loaded.
  VZoneProgress GetProgress() const;

  struct LoadedObject
  {
    VSmartPtr<VisTypedEngineObject_cl> object;
    VString childLayer;  // "" without one
  };
  std::vector<LoadedObject> GetObjects() const;  // without those that have been disposed since

private:
  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};

class VSceneLoader
{
public:
  static VString s_sLastLoadedScene;  // kept after unloading
};
