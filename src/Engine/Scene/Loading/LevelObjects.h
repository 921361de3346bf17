#pragma once

#include "Engine/Scene/Path.h"
#include "Engine/Scene/Placement.h"

#include <cstdint>
#include <vector>

class VLevelElement;

// The parsed object descriptions of a level file. Parsing creates no objects, so it may run on any thread. Each record
// keeps its line number for warnings.

struct VPropertyRecord
{
  VString name;
  VString value;
  int line = 0;
};

// <Component class="ConditionNode" cid="id"><P n="Flag" v="open"/></Component>, or shorter
// <ConditionNode cid="id" Flag="open"/>
struct VComponentRecord
{
  const VType* type = nullptr;
  VString id;  // its component ID
  std::vector<VPropertyRecord> properties;
  int line = 0;
};

struct VLinkRecord  // a link to a related object, such as a door's other wing or a guard's path
{
  VString id;
  int64_t target = 0;
  int line = 0;
};

struct VTriggerRecord  // from a trigger source of the object to a trigger target of another
{
  VString source;  // component IDs
  VString targetComponent;
  int64_t target = 0;
  int line = 0;
};

struct VPathNodeRecord
{
  hkvVec3 position;  // in the world
  hkvVec3 incoming{-8, 0, 0};
  hkvVec3 outgoing{-8, 0, 0};
  VPathNodeType type = VPathNodeType::Linear;
  std::vector<VPropertyRecord> properties;  // for subclasses of the path
  int line = 0;
};

struct VObjectRecord
{
  const VType* type = nullptr;
  int64_t id = 0;  // 0 if the ID was invalid; the object can't be referenced then
  VString key;
  VString childLayer;
  int parent = -1;  // index of an earlier record, or -1
  VPlacement placement;
  std::vector<VPropertyRecord> properties;
  std::vector<VComponentRecord> components;
  std::vector<VLinkRecord> links;
  std::vector<VTriggerRecord> triggers;
  std::vector<VPathNodeRecord> nodes;
  // For the scene's shape information
  VString name;
  VString vaelID;
  int64_t light = 0;  // ID of the light that belongs to this lamp; 0 for none
  int line = 0;
};

// The objects of one file, parents before their children.
class VLevelObjects
{
public:
  bool ReadZoneFile(const char* fileName);  // on failure it warns and leaves the list empty
  void Read(const VLevelElement& parent);   // its layers and objects

  VString m_FileName;
  std::vector<VObjectRecord> m_Objects;
};
