#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/ZoneResource.h"

#include <optional>
#include <vector>

struct VZoneRecord
{
  VString name;  // also of its file, "<name>.zone" beside the scene's
  hkvAlignedBBox boundingBox;
  std::optional<VColorRef> ambient;
  VString gradingTexture;
  VString sky;  // "" for the scene's
  VExposure exposure;
  bool isActive = true;  // kept loaded as a neighbour
  int line = 0;
};

// Which zones are there at the same time.
struct VZoneSetRecord
{
  struct Member
  {
    VString zone;
    int state = 1;  // 0 shown and updated, 1 loaded only, 2 not loaded
    VString of;     // the one zone whose list it belongs to; "" for all
    int line = 0;
  };
  VString name;
  std::vector<Member> members;
  int line = 0;
};

struct VStageRecord  // a zone in one of its looks
{
  VString name;
  VString zone;
  VString childLayer;
  VString zoneSet;
  VString textID;  // shown for saves
  int line = 0;
};

struct VVisibilityZoneRecord
{
  int id = 0;
  hkvAlignedBBox boundingBox;
  int line = 0;
};

struct VPortalRecord  // one serves both sides
{
  int from = 0;  // IDs of visibility zones; 0 for none
  int to = 0;
  std::vector<hkvVec3> points;
  int line = 0;
};

// The description of a scene, "Museum/Nocturne.xml". Items that name something which isn't there cost a warning and are
// left out.
class VSceneFile
{
public:
  bool Read(const char* fileName);  // false after a warning

  void SetUp(IVisSceneManager_cl& manager) const;  // environment, visibility zones and portals

  VString m_FileName;
  VSceneEnvironment m_Environment;
  std::vector<VZoneRecord> m_Zones;  // their order never changes: save games keep their numbers
  std::vector<VZoneSetRecord> m_ZoneSets;
  std::vector<VStageRecord> m_Stages;
  std::vector<VVisibilityZoneRecord> m_VisibilityZones;
  std::vector<VPortalRecord> m_Portals;
  VLevelObjects m_Objects;  // the scene's own, which stay when zones go
};

// The model of a sky, by "SkyBoxes.xml" beside the scene's file; "" when there is none of that name.
VString FindSkyModel(const VString& sceneFileName, const VString& sky);
