#pragma once

#include "Engine/Scene/Loading/SceneFile.h"

#include <map>
#include <set>
#include <unordered_map>

class LevelNames;

// Zone files, indexed by the name of the zone.
using ZoneFiles = std::map<VString, VLevelObjects, VLessI>;

// Checks a scene across its files: every link and reference must resolve, and every property must survive loading. Each
// fault is a warning with file and line.
class LevelCheck
{
public:
  LevelCheck(const VSceneFile& scene, const ZoneFiles& zones, const LevelNames& assets);
  void Run();

private:
  struct Entry
  {
    const VLevelObjects* file;
    const VObjectRecord* object;
  };
  void Collect(const VLevelObjects& file);
  void CheckObject(const Entry& entry);
  void CheckTarget(const Entry& entry, int64_t target, int line);
  void CheckLight(const Entry& entry);
  void CheckStagePortal(const Entry& entry);
  void CheckLeapArea(const Entry& entry);
  void CheckReferences(const Entry& entry, const VType& type, const std::vector<VPropertyRecord>& properties);
  void CheckParameters(const Entry& entry, const VComponentRecord& starter);
  bool IsKnown(std::string_view reference, const VObjectRecord& owner) const;
  bool IsStage(std::string_view name) const;
  void CheckSky(const VString& sky, int line);
  void CheckStages();
  void CheckPortals();

  const VSceneFile& m_Scene;
  const ZoneFiles& m_Zones;
  const LevelNames& m_Assets;
  std::vector<Entry> m_Entries;
  std::unordered_map<int64_t, Entry> m_ByID;
  std::set<VString, VLessI> m_Names;  // object keys, shape names and Vael IDs
};

// Returns the text of the shape-info file, with one line for each object of the scene and its zones.
VString WriteShapeInfo(const VSceneFile& scene, const ZoneFiles& zones);
