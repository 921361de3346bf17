#pragma once

#include "Engine/Scene/Loading/SceneFile.h"

#include <map>
#include <set>
#include <unordered_map>

// Zone files by the name of the zone.
using ZoneFiles = std::map<VString, VLevelObjects, VLessI>;

// Looks for what the reading of single files can't see: whether everything that is named is there. Each fault is a
// warning with file and line.
class LevelCheck
{
public:
  LevelCheck(const VSceneFile& scene, const ZoneFiles& zones);
  void Run();

private:
  struct Place
  {
    const VLevelObjects* file;
    const VObjectRecord* object;
  };
  void Collect(const VLevelObjects& file);
  void CheckObject(const Place& place);
  void CheckTarget(const Place& place, int64_t target, int line);
  void CheckLight(const Place& place);
  void CheckStagePortal(const Place& place);
  void CheckLeapArea(const Place& place);
  void CheckReferences(const Place& place, const VType& type, const std::vector<VPropertyRecord>& properties);
  bool IsKnown(std::string_view reference, const VObjectRecord& owner) const;
  bool IsStage(std::string_view name) const;
  void CheckSky(const VString& sky, int line);
  void CheckStages();
  void CheckPortals();

  const VSceneFile& m_Scene;
  const ZoneFiles& m_Zones;
  std::vector<Place> m_Places;
  std::unordered_map<int64_t, Place> m_ByID;
  std::set<VString, VLessI> m_Names;  // object keys, shape names and second texts
};

// One line for each object of the scene and its zones, as the game reads them.
VString WriteShapeInfo(const VSceneFile& scene, const ZoneFiles& zones);
