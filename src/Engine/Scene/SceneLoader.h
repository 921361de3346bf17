#pragma once

#include "Engine/Scene/SceneManager.h"

#include <functional>
#include <set>

class TiXmlElement;
class VisZoneResource_cl;

// Reads the objects of a scene or zone file: readable XML, brought into one archive by the classes' own Serialize and
// made from that. Whatever is wrong in a file costs one warning with its line and the item, never the rest.
class VObjectLoader
{
public:
  // Objects get the zone as parent, or none for the scene's own. IDs in the set are left out: they were removed, or
  // live already in another zone.
  VObjectLoader(const char* fileName, VisZoneResource_cl* zone, const std::set<int64_t>& leftOut);
  ~VObjectLoader();

  bool ReadFile();                          // false when it can't be read; there is then nothing to create
  bool ReadElement(TiXmlElement* objects);  // the "Objects" of a scene file

  // In steps, so that the loading screen goes on: true while more remains.
  bool CreateSomeObjects(double seconds);

  const std::vector<VSmartPtr<VisTypedEngineObject_cl>>& GetObjects() const;
  const VString& GetLayer(const VisTypedEngineObject_cl* object) const;  // child layer, "" without one

private:
  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};

class VSceneLoader
{
public:
  static VString s_sLastLoadedScene;  // kept after unloading
};
