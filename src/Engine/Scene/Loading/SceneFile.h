#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/ZoneResource.h"

#include <optional>
#include <vector>

struct VZoneRecord
{
  VString name;  // the file is "<name>.zone" in the folder of the scene file
  hkvAlignedBBox boundingBox;
  std::optional<VColorRef> ambient;
  VString gradingTexture;
  VString sky;  // "" uses the scene's sky
  VExposure exposure;
  bool isActive = true;  // the zone stays loaded while it is a neighbour
  int line = 0;
};

// Defines which zones are loaded together.
struct VZoneSetRecord
{
  struct Member
  {
    VString zone;
    int state = 1;  // 0 shown and updated, 1 loaded only, 2 not loaded
    VString of;     // zone that this entry is a neighbour of; "" for all zones
    int line = 0;
  };
  VString name;
  std::vector<Member> members;
  int line = 0;
};

struct VStageRecord  // a zone with one of its child layers
{
  VString name;
  VString zone;
  VString childLayer;
  VString zoneSet;
  VString textID;  // text id shown in the list of saved games
  int line = 0;
};

struct VVisibilityZoneRecord
{
  int id = 0;
  hkvAlignedBBox boundingBox;
  int line = 0;
};

struct VPortalRecord  // works in both directions
{
  int from = 0;  // IDs of visibility zones; 0 for none
  int to = 0;
  std::vector<hkvVec3> points;
  int line = 0;
};

// A parsed scene file such as "Museum/Nocturne.xml". Items with broken references are skipped with a warning.
class VSceneFile
{
public:
  bool Read(const char* fileName);  // false after a warning

  void SetUp(IVisSceneManager_cl& manager) const;  // environment, visibility zones and portals

  VString m_FileName;
  VSceneEnvironment m_Environment;
  std::vector<VZoneRecord> m_Zones;  // must keep their order, because saved games store indices
  std::vector<VZoneSetRecord> m_ZoneSets;
  std::vector<VStageRecord> m_Stages;
  std::vector<VVisibilityZoneRecord> m_VisibilityZones;
  std::vector<VPortalRecord> m_Portals;
  VLevelObjects m_Objects;  // objects outside any zone, which are always loaded
};

// Looks up a sky's model in the "SkyBoxes.xml" beside the scene file. Returns "" if the name is unknown.
VString FindSkyModel(const VString& sceneFileName, const VString& sky);
