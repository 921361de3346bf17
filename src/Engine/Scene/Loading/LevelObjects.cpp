/*
 * Turns the object elements of a level or zone file into one flat list of records, with no engine
 * object created on the way. Each top-level object goes to an ObjectReader, which reads its
 * attributes, then its properties, components, links, triggers and path nodes, appends the record
 * and only then descends into nested objects. A nested object knows its parent by index in that
 * list, so the order of the list matters. Invalid input costs a warning and the part concerned,
 * and a rejected object takes its nested objects with it. References to other objects stay plain
 * IDs here and are not looked up.
 */
#include "Engine/Scene/Loading/LevelObjects.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Loading/LevelElement.h"

#include <algorithm>
#include <unordered_set>

// An object directly in a layer has depth 0, so depths 0 to 63 are read and an object at depth 64
// is dropped. This bounds the recursion of ReadObject.
constexpr int kMaxDepth = 64;  // limit for objects inside of each other
constexpr std::string_view kChildLayerMark = "_child_";

namespace
{
// Warns and returns false if the property is invalid. Names with a dot are properties of an object's part, which only
// the object itself can check.
bool IsGoodProperty(const VLevelElement& element, const VType& type, const VPropertyRecord& property)
{
  // A class without a variable list is treated like one that lacks the property. A dotted name
  // passes if the class doesn't know it, but if the class does list it, its value must still be
  // accepted.
  const VARIABLE_LIST* variables = type.GetVariables();
  const VisVariable_cl* variable = variables ? variables->Find(property.name) : nullptr;
  const char* className = type.GetClassName();
  if (!variable && !property.name.Contains("."))
    element.Warn("a %s has no property %s, '%s' is left out", className, property.name.AsChar(),
                 property.value.AsChar());
  else if (variable && !variable->Accepts(property.value.AsChar()))
    element.Warn("'%s' is no value for %s of a %s, it is left out", property.value.AsChar(), property.name.AsChar(),
                 className);
  else
    return true;
  return false;
}

// Both notations for properties, P elements and plain attributes, come through here, so they get
// the same check. A rejected property never reaches the record.
void AddProperty(const VLevelElement& element, const VType& type, const char* name, const char* value,
                 std::vector<VPropertyRecord>& properties)
{
  VPropertyRecord property{name, value, element.GetLine()};
  if (IsGoodProperty(element, type, property))
    properties.push_back(std::move(property));
}

void ReadProperty(VLevelElement& element, const VType& type, std::vector<VPropertyRecord>& properties)
{
  VString name;
  VString value;
  if (!element.Require("n", name))
    return;
  if (!element.Read("v", value))
    return element.Warn("property %s without a value, it is left out", name.AsChar());
  element.WarnAboutRest();
  AddProperty(element, type, name.AsChar(), value.AsChar(), properties);
}

const VType* ReadType(VLevelElement& element, bool isComponent)
{
  VString className;
  if (!element.Require("class", className))
    return nullptr;
  const VType* type = Vision::FindType(className);
  // The last comparison works in both directions: a component class is refused where an object is
  // expected, and an object class where a component is expected. Later code casts instances of the
  // type without a check and relies on this test.
  const bool fits = type && !type->IsAbstract() && type->IsDerivedFrom(VisTypedEngineObject_cl::s_Type) &&
                    type->IsDerivedFrom(IVObjectComponent::s_Type) == isComponent;
  if (fits)
    return type;
  element.Warn("there is no %s of a class '%s'; it is left out with all that it holds",
               isComponent ? "component" : "object", className.AsChar());
  return nullptr;
}

void ReadComponent(VLevelElement& element, const VType* type, VObjectRecord& object)
{
  // ReadType has already warned when it returns null.
  if (!type)
    return;
  // Attributes are stored before P children. If both set the same property, the P comes later in
  // the list and is therefore also applied later. The cid is read first because ReadRest turns the
  // remaining attributes into properties.
  VComponentRecord component{type, "", {}, element.GetLine()};
  element.Read("cid", component.id);
  element.ReadRest(
      [&](const char* name, const char* value) { AddProperty(element, *type, name, value, component.properties); });
  element.ForEachChild([&](VLevelElement& child) {
    if (child.Is("P"))
      ReadProperty(child, *type, component.properties);
    else
      child.WarnAboutName();
  });
  object.components.push_back(std::move(component));
}

// Returns the class of a component whose element is named after it, or null.
const VType* FindComponentType(const VLevelElement& element)
{
  // Gives no warning of its own, because the caller reports the unknown element name.
  const VType* type = Vision::FindType(element.GetName());
  return type && !type->IsAbstract() && type->IsDerivedFrom(IVObjectComponent::s_Type) ? type : nullptr;
}

void ReadLink(VLevelElement& element, VObjectRecord& object)
{
  // The target is kept as a number, so a link may name an object that comes later in the file.
  VLinkRecord link{"", 0, element.GetLine()};
  if (!element.Require("id", link.id) || !element.Require("to", link.target))
    return;
  element.WarnAboutRest();
  object.links.push_back(std::move(link));
}

void ReadTrigger(VLevelElement& element, VObjectRecord& object)
{
  VTriggerRecord trigger{"", "", 0, element.GetLine()};
  if (!element.Require("source", trigger.source) || !element.Require("to", trigger.target) ||
      !element.Require("target", trigger.targetComponent))
    return;
  element.WarnAboutRest();
  object.triggers.push_back(std::move(trigger));
}

void ReadNode(VLevelElement& element, VObjectRecord& object)
{
  // Nodes are only stored for classes derived from VisPath_cl. VObjectCooker::WriteObject depends
  // on this when it casts its draft to a path.
  if (!object.type->IsDerivedFrom(VisPath_cl::s_Type))
    return element.WarnAboutName();
  VPathNodeRecord node;
  node.line = element.GetLine();
  int type = 0;
  element.Read("pos", node.position);
  element.Read("in", node.incoming);
  element.Read("out", node.outgoing);
  element.Read("type", type);
  // Any number other than 0 means Curved, so 1 and 2 give the same result.
  node.type = type == 0 ? VPathNodeType::Linear : VPathNodeType::Curved;
  // These are stored unchecked, unlike the properties of objects. VObjectCooker::AddNode finds out
  // whether the path accepts them.
  element.ReadRest([&](const char* name, const char* value) { node.properties.push_back({name, value, node.line}); });
  object.nodes.push_back(std::move(node));
}

void ReadPlacement(VLevelElement& element, const VType& type, VPlacement& placement)
{
  // True for 3D objects that are not entities: they get a position and a rotation but no model,
  // and a scale only if they are fog. For a class outside VisObject3D_cl it is false, so all
  // attributes are read.
  const bool isPlaceOnly = type.IsDerivedFrom(VisObject3D_cl::s_Type) && !type.IsDerivedFrom(VisBaseEntity_cl::s_Type);
  hkvVec3 yawPitchRoll;
  element.Read("pos", placement.position);
  if (element.Read("ori", yawPitchRoll))
    placement.rotation = hkvEulerUtil::ConvertEulerToMat3_Deg(yawPitchRoll.x, yawPitchRoll.y, yawPitchRoll.z);
  // Read after "ori", so the matrix wins if an element has both. The angles in "ori" are degrees
  // in the order yaw, pitch, roll.
  element.Read("rot", placement.rotation);
  if (!isPlaceOnly || type.IsDerivedFrom(VFogObject::s_Type))
    element.Read("scale", placement.scaling);
  if (!isPlaceOnly)
    element.Read("model", placement.model);
}

class ObjectReader
{
public:
  explicit ObjectReader(std::vector<VObjectRecord>& objects) : m_Objects(objects) {}

  void ReadObject(VLevelElement& element, int parent, const VString& childLayer, int depth)
  {
    if (!element.Is("Object"))
      return element.WarnAboutName();
    if (depth == kMaxDepth)
      return element.Warn("an object in %i others, it is left out with all that it holds", depth);
    VObjectRecord object;
    object.type = ReadType(element, false);
    // Returning here also skips the nested objects. The ID of the rejected object is not
    // registered, so another object can still use it.
    if (!object.type)
      return;
    object.childLayer = childLayer;
    object.parent = parent;
    object.line = element.GetLine();
    ReadAttributes(element, object);
    ReadContent(element, object);
    // The record must be in the list before its children are read, so that a parent's index is
    // always lower than its child's. With 5 records present this object becomes 5, its first child
    // 6 with parent 5, a child of that one 7 with parent 6. An index is passed on because the list
    // may reallocate as it grows, which would invalidate a pointer.
    const int index = static_cast<int>(m_Objects.size());
    m_Objects.push_back(std::move(object));
    element.ForEachChild([&](VLevelElement& child) {
      if (child.Is("Object"))
        ReadObject(child, index, childLayer, depth + 1);
    });
  }

private:
  void ReadAttributes(VLevelElement& element, VObjectRecord& object)
  {
    object.id = ReadID(element);
    element.Read("key", object.key);
    element.Read("name", object.name);
    element.Read("vaelId", object.vaelID);
    element.Read("light", object.light);
    ReadPlacement(element, *object.type, object.placement);
    bool isClosed = false;
    // Stored as ordinary property text, ahead of the P elements, because ReadContent runs after
    // this method. For other classes "closed" is not read at all.
    if (object.type->IsDerivedFrom(VisPath_cl::s_Type) && element.Read("closed", isClosed))
      object.properties.push_back({"closed", isClosed ? "TRUE" : "FALSE", object.line});
    element.WarnAboutRest();
  }

  // The first object with an ID keeps it. If two objects have ID 7, the second stays in the list
  // with ID 0, as does one whose ID is missing or negative.
  int64_t ReadID(VLevelElement& element)
  {
    int64_t id = 0;
    element.Read("id", id);
    if (id > 0 && m_IDs.insert(id).second)
      return id;
    if (id > 0)
      element.Warn("another object has the ID %lli; this one gets none", static_cast<long long>(id));
    else
      element.Warn("an object without an ID: nothing can name it, and no save game keeps it");
    return 0;
  }

  static void ReadContent(VLevelElement& element, VObjectRecord& object)
  {
    // These names are tried before component classes, so a class that shares one of them can only
    // be written in the long form. The empty entry for Object keeps nested objects from being
    // reported as unknown.
    static constexpr struct
    {
      std::string_view name;
      void (*read)(VLevelElement& element, VObjectRecord& object);
    } kContents[] = {
        {"P", [](VLevelElement& child, VObjectRecord& owner) { ReadProperty(child, *owner.type, owner.properties); }},
        {"Component",
         [](VLevelElement& child, VObjectRecord& owner) { ReadComponent(child, ReadType(child, true), owner); }},
        {"Link", ReadLink},
        {"Trigger", ReadTrigger},
        {"Node", ReadNode},
        {"Object", [](VLevelElement&, VObjectRecord&) {}},  // read after their parent is complete
    };
    element.ForEachChild([&](VLevelElement& child) {
      const auto content = std::ranges::find_if(kContents, [&](const auto& entry) { return child.Is(entry.name); });
      if (content != std::end(kContents))
        content->read(child, object);
      else if (const VType* type = FindComponentType(child))
        ReadComponent(child, type, object);
      else
        child.WarnAboutName();
    });
  }

  std::vector<VObjectRecord>& m_Objects;
  // Lives as long as the reader, so IDs are compared within one call of VLevelObjects::Read and
  // not between files.
  std::unordered_set<int64_t> m_IDs;
};
}

void VLevelObjects::Read(const VLevelElement& parent)
{
  m_FileName = parent.GetFileName();
  ObjectReader reader(m_Objects);
  parent.ForEachChild([&](VLevelElement& element) {
    // Objects may also stand outside a layer. They are top-level objects too, with no child layer.
    if (!element.Is("Layer"))
      return reader.ReadObject(element, -1, "", 0);
    VString name;
    element.Read("name", name);
    element.WarnAboutRest();
    // The part after the mark names the child layer: in "Town_child_Night" the mark is at 4 and
    // has 7 characters, so Mid(11) gives "Night". A name without the mark gives an empty child
    // layer.
    const int mark = name.Find(kChildLayerMark);
    const VString childLayer = mark < 0 ? VString() : name.Mid(mark + static_cast<int>(kChildLayerMark.size()));
    element.ForEachChild([&](VLevelElement& object) { reader.ReadObject(object, -1, childLayer, 0); });
  });
}

bool VLevelObjects::ReadZoneFile(const char* fileName)
{
  return VLevelElement::ReadFile(fileName, "ZoneObjects", [this](VLevelElement& root) {
    VString zone;
    root.Read("zone", zone);
    root.WarnAboutRest();
    Read(root);
  });
}
