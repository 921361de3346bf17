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

// A component. In the file it is
//   <Component class="ConditionNode" cid="id"><P n="Flag" v="open"/></Component>
// or shorter
//   <ConditionNode cid="id" Flag="open"/>
struct VComponentRecord
{
  const VType* type = nullptr;
  VString id;  // component ID
  std::vector<VPropertyRecord> properties;
  int line = 0;
};

struct VLinkRecord  // a link to a related object, such as a door's other wing or a guard's path
{
  VString id;
  int64_t target = 0;
  int line = 0;
};

struct VTriggerRecord  // connects a trigger source of this object with a trigger target of another
{
  VString source;  // component ID of the source
  VString targetComponent;
  int64_t target = 0;
  int line = 0;
};

struct VPathNodeRecord
{
  hkvVec3 position;  // world space
  hkvVec3 incoming{-8, 0, 0};
  hkvVec3 outgoing{-8, 0, 0};
  VPathNodeType type = VPathNodeType::Linear;
  std::vector<VPropertyRecord> properties;  // properties for subclasses of the path
  int line = 0;
};

struct VObjectRecord
{
  const VType* type = nullptr;
  int64_t id = 0;  // 0 if the ID was invalid, so that no reference can find the object
  VString key;
  VString childLayer;
  int parent = -1;  // index of an earlier record, or -1
  VPlacement placement;
  std::vector<VPropertyRecord> properties;
  std::vector<VComponentRecord> components;
  std::vector<VLinkRecord> links;
  std::vector<VTriggerRecord> triggers;
  std::vector<VPathNodeRecord> nodes;
  // Data for the scene's shape information
  VString name;
  VString vaelID;
  int64_t light = 0;  // if this is a lamp, the ID of its light; 0 for none
  int line = 0;
};

// The objects of one file, parents before their children.
class VLevelObjects
{
public:
  bool ReadZoneFile(const char* fileName);  // on failure it warns and leaves the list empty
  void Read(const VLevelElement& parent);   // reads the layers and objects of the element

  VString m_FileName;
  std::vector<VObjectRecord> m_Objects;
};
