/*
 * Checks a scene together with its zone files, and can also write a table of their objects. Run
 * first collects the objects of these files by ID and by name, because a link or reference may
 * lead to an object that comes later. Then it checks the objects with their components, and at
 * last the skies, stages and portals of the scene. Property values take two ways: LevelNames
 * judges those that name assets, and IsKnown those that name objects or stages. The collected
 * entries point into the scene and the zones, so both must stay unchanged while the check runs.
 */
#include "Tools/Levels/LevelCheck.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Loading/LevelElement.h"
#include "Engine/Scene/Loading/ObjectCooker.h"
#include "Game/App/TextHelpers.h"
#include "Tools/Levels/CutsceneCheck.h"
#include "Tools/Levels/LevelNames.h"

#include <algorithm>

namespace
{
constexpr float kWallThickness = 50.0f;  // cm; the greatest thickness of a wall that contains a portal

// Calls the function for the scene's own objects first and then for the zones in the order of the
// scene. A zone without a file is passed over, and so is a file whose zone the scene doesn't list.
template <typename Function>
void ForEachFile(const VSceneFile& scene, const ZoneFiles& zones, Function function)
{
  function(scene.m_Objects);
  for (const VZoneRecord& zone : scene.m_Zones)
  {
    const auto file = zones.find(zone.name);
    if (file != zones.end())
      function(file->second);
  }
}

// Accepts digits only: "42" is a number, but "-42", "4a" and the empty text are not.
bool IsNumber(std::string_view text)
{
  return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
}

// Compares the exact name of the class, so objects of derived classes don't count.
bool IsOfClass(const VObjectRecord& object, std::string_view className)
{
  return object.type->GetClassName() == className;
}

template <typename Record>
VString GetProperty(const Record& record, const VString& name)  // "" if the file doesn't set it
{
  const auto property = std::ranges::find(record.properties, name, &VPropertyRecord::name);
  return property == record.properties.end() ? VString() : property->value;
}

// A box without a BoxType allows leaps, just as one with "0" or "Include" does.
bool AllowsLeaps(const VObjectRecord& object)
{
  const VString type = GetProperty(object, "BoxType");
  return IsOfClass(object, "VaelAnnotationBox") && (type.IsEmpty() || type == "0" || type.EqualsI("Include"));
}

bool ForbidsLeaps(const VObjectRecord& object)
{
  const VString type = GetProperty(object, "BoxType");
  return IsOfClass(object, "VaelAnnotationBox") && (type == "1" || type.EqualsI("Exclude"));
}

// Returns whether the cutscene has the parameter. "who=guard_07;where=gate" has the parameter "who".
bool HasParameter(const VObjectRecord& cutscene, std::string_view name)
{
  // The added semicolon and the equals sign make sure that a whole name matches. In
  // ";who=guard_07;where=gate" the search finds ";who=", but neither ";ho=" nor ";guard_07=".
  return (";" + GetProperty(cutscene, "Params")).Contains((";" + VString(name) + "=").View());
}
}

LevelCheck::LevelCheck(const VSceneFile& scene, const ZoneFiles& zones, const LevelNames& assets)
    : m_Scene(scene),
      m_Zones(zones),
      m_Assets(assets)
{}

void LevelCheck::Run()
{
  // This must be complete before the first object is checked, or links to later files would seem
  // broken.
  ForEachFile(m_Scene, m_Zones, [this](const VLevelObjects& file) { Collect(file); });
  for (const Entry& entry : m_Entries)
    CheckObject(entry);
  CheckSky(m_Scene.m_Environment.sky, 1);
  for (const VZoneRecord& zone : m_Scene.m_Zones)
    CheckSky(zone.sky, zone.line);
  CheckStages();
  CheckPortals();
}

void LevelCheck::Collect(const VLevelObjects& file)
{
  for (const VObjectRecord& object : file.m_Objects)
  {
    const Entry entry{&file, &object};
    m_Entries.push_back(entry);
    for (const VString* name : {&object.key, &object.name, &object.vaelID})
      m_Names.insert(*name);
    // An ID of 0 means that the object has none. Its names still count for references, but no link
    // can lead to it.
    if (object.id == 0)
      continue;
    // The first object keeps the ID, and links with this ID are checked against that one.
    const auto [other, isNew] = m_ByID.try_emplace(object.id, entry);
    if (!isNew)
      WarnAboutLevel(file.m_FileName, object.line, "the ID %lli is that of another object, %s:%i",
                     static_cast<long long>(object.id), other->second.file->m_FileName.AsChar(),
                     other->second.object->line);
  }
}

void LevelCheck::CheckObject(const Entry& entry)
{
  const VObjectRecord& object = *entry.object;
  const VString& fileName = entry.file->m_FileName;
  if (IsNumber(object.key))
    WarnAboutLevel(fileName, object.line, "the key '%s' is a number, which would name an ID", object.key.AsChar());
  if (!object.placement.model.IsEmpty() && !Vision::File.Exists(object.placement.model.AsChar()))
    WarnAboutLevel(fileName, object.line, "there is no model '%s'", object.placement.model.AsChar());
  // Compares addresses: an entry from the scene's own file points to m_Objects itself.
  if (IsOfClass(object, "Avatar") && entry.file != &m_Scene.m_Objects)
    WarnAboutLevel(fileName, object.line,
                   "an avatar in a zone would go with it; it belongs to the scene's own objects");
  for (const VLinkRecord& link : object.links)
    CheckTarget(entry, link.target, link.line);
  for (const VTriggerRecord& trigger : object.triggers)
    CheckTarget(entry, trigger.target, trigger.line);
  VObjectCooker(fileName, nullptr).CheckProperties(object);
  CheckLight(entry);
  CheckStagePortal(entry);
  CheckLeapArea(entry);
  CheckCutscene(fileName, object);
  CheckReferences(entry, *object.type, object.properties);
  for (const VComponentRecord& component : object.components)
  {
    CheckReferences(entry, *component.type, component.properties);
    CheckParameters(entry, component);
  }
}

// A link may lead to an object in the same file or in the scene's own objects. A link from one
// zone to another gets a warning, and so does one from the scene into a zone, since the target may
// not be loaded.
void LevelCheck::CheckTarget(const Entry& entry, int64_t target, int line)
{
  const auto found = m_ByID.find(target);
  const char* fault = found == m_ByID.end() ? "isn't there"
                      : found->second.file != entry.file && found->second.file != &m_Scene.m_Objects
                          ? "is in another zone, which may not be loaded"
                          : nullptr;
  if (fault)
    WarnAboutLevel(entry.file->m_FileName, line, "the link leads to object %lli, which %s",
                   static_cast<long long>(target), fault);
}

void LevelCheck::CheckLight(const Entry& entry)
{
  const int64_t id = entry.object->light;
  const auto light = m_ByID.find(id);
  // An ID of 0 stands for no light. An object that is missing and one that isn't a light lead to
  // the same warning.
  if (id == 0 || (light != m_ByID.end() && light->second.object->type->IsDerivedFrom(VisLightSource_cl::s_Type)))
    return;
  WarnAboutLevel(entry.file->m_FileName, entry.object->line, "object %lli is no light", static_cast<long long>(id));
}

void LevelCheck::CheckStagePortal(const Entry& entry)
{
  if (!IsOfClass(*entry.object, "VaelStagePortal"))
    return;
  for (const VString& stage : {GetProperty(*entry.object, "FirstStage"), GetProperty(*entry.object, "SecondStage")})
  {
    // Either side of the portal may be left empty.
    if (!stage.IsEmpty() && !IsStage(stage))
      WarnAboutLevel(entry.file->m_FileName, entry.object->line, "there is no stage '%s'", stage.AsChar());
  }
}

// Warns if a box forbids leaps everywhere. As soon as there is any leap box, leaps are possible only in boxes that
// allow them. So there must be such a box in the same file or in the scene's, which is always loaded.
void LevelCheck::CheckLeapArea(const Entry& entry)
{
  if (ForbidsLeaps(*entry.object) && std::ranges::none_of(entry.file->m_Objects, AllowsLeaps) &&
      std::ranges::none_of(m_Scene.m_Objects.m_Objects, AllowsLeaps))
    WarnAboutLevel(entry.file->m_FileName, entry.object->line,
                   "this box forbids every leap: neither its file nor the scene's has one that allows them");
}

// References

void LevelCheck::CheckReferences(const Entry& entry, const VType& type, const std::vector<VPropertyRecord>& properties)
{
  const VARIABLE_LIST* variables = type.GetVariables();
  for (const VPropertyRecord& property : properties)
  {
    const VisVariable_cl* variable = variables ? variables->Find(property.name) : nullptr;
    // FindFault returns the kind of thing that is missing, which becomes part of the warning, or
    // null if the value is fine.
    if (const char* missing = variable ? m_Assets.FindFault(*variable, property.value) : nullptr)
      WarnAboutLevel(entry.file->m_FileName, property.line, "%s names the %s '%s', which isn't there",
                     property.name.AsChar(), missing, property.value.AsChar());
    const bool isReference = variable && std::string_view(variable->GetHints()).starts_with("VaelReference");
    if (isReference && !IsKnown(property.value, *entry.object))
      WarnAboutLevel(entry.file->m_FileName, property.line, "%s names '%s', which isn't there", property.name.AsChar(),
                     property.value.AsChar());
  }
}

// A node that starts a cutscene with Params="text=dlg_hello" gives that value to the properties for which the nodes of
// that cutscene have NodeParams="locaTextName=text". It must suit them.
void LevelCheck::CheckParameters(const Entry& entry, const VComponentRecord& starter)
{
  const auto params = std::ranges::find(starter.properties, "Params", &VPropertyRecord::name);
  if (params == starter.properties.end())
    return;
  std::map<VString, VString> values;
  // For the example above, this maps "text" to "dlg_hello". The map of the node has "locaTextName"
  // with the value "text", so the value found for it is "dlg_hello", and that is checked as the
  // node's locaTextName.
  TokenizeString(params->value.AsChar(), values);
  const VString cutscene = GetProperty(starter, "engineObjectID");
  for (const Entry& target : m_Entries)
  {
    if (target.object->key != cutscene)
      continue;
    for (const VComponentRecord& node : target.object->components)
    {
      std::map<VString, VString> replacements;
      TokenizeString(GetProperty(node, "NodeParams").AsChar(), replacements);
      // Parameters that the starter doesn't set are skipped. A fault is reported at the line of
      // the starter's Params, where the value stands, and not at the node that uses it.
      for (const auto& [property, parameter] : replacements)
        if (const auto value = values.find(parameter); value != values.end())
          CheckReferences(entry, *node.type, {{property, value->second, params->line}});
    }
  }
}

// Goes from the most general to the most specific: fixed names and beginnings, then the whole
// name, and at last the name without its additions. The owner matters because a reference may name
// one of the parameters in its Params.
bool LevelCheck::IsKnown(std::string_view reference, const VObjectRecord& owner) const
{
  // Names that the game defines itself, and those that are given when a cutscene begins
  constexpr std::string_view kNames[] = {"", "doof", "Avatar", "Camera"};
  constexpr std::string_view kStarts[] = {"Marker:", "Calculate:", "CutsceneChild:", "_ConditionManager_", "Param"};
  const auto isStart = [&](std::string_view start) { return reference.starts_with(start); };
  if (std::ranges::find(kNames, reference) != std::end(kNames) || std::ranges::any_of(kStarts, isStart))
    return true;
  // Removes one of each at most, in this order, so "Child:Stage:gate" becomes "gate".
  for (const std::string_view start : {"Child:", "Stage:"})
    reference.remove_prefix(reference.starts_with(start) ? start.size() : 0);
  // The whole name is tried before it is cut, since a name may itself contain one of the
  // characters that start an addition.
  if (m_Names.contains(reference) || HasParameter(owner, reference))
    return true;
  // "guard_07,Pivot" becomes "guard_07", and "42#gate" becomes "42", which is then looked up as an
  // ID.
  reference = reference.substr(0, reference.find_first_of("#@,"));  // removes remarks, components, bones and nodes
  // The view may end in the middle of a longer text, so strtoll needs a copy with a terminating
  // zero.
  if (IsNumber(reference))
    return m_ByID.contains(std::strtoll(std::string(reference).c_str(), nullptr, 10));
  return m_Names.contains(reference) || IsStage(reference);
}

// Returns whether there is a stage of this name. Every zone has a stage with its own name, even if the file doesn't
// list it.
bool LevelCheck::IsStage(std::string_view name) const
{
  return m_Zones.contains(name) ||
         std::ranges::any_of(m_Scene.m_Stages, [name](const VStageRecord& stage) { return stage.name.EqualsI(name); });
}

// Scene

void LevelCheck::CheckSky(const VString& sky, int line)
{
  if (!sky.IsEmpty() && !Vision::File.Exists(FindSkyModel(m_Scene.m_FileName, sky).AsChar()))
    WarnAboutLevel(m_Scene.m_FileName, line, "SkyBoxes.xml has no sky '%s' with a model that is there", sky.AsChar());
}

void LevelCheck::CheckStages()
{
  for (const VStageRecord& stage : m_Scene.m_Stages)
  {
    const auto file = m_Zones.find(stage.zone);
    // One object with this child layer is enough. A stage that names no child layer gets no
    // warning, even if its zone has no file.
    const bool hasLayer = file != m_Zones.end() &&
                          std::ranges::find(file->second.m_Objects, stage.childLayer, &VObjectRecord::childLayer) !=
                              file->second.m_Objects.end();
    if (!stage.childLayer.IsEmpty() && !hasLayer)
      WarnAboutLevel(m_Scene.m_FileName, stage.line, "zone '%s' has no objects in a child layer '%s'",
                     stage.zone.AsChar(), stage.childLayer.AsChar());
  }
}

void LevelCheck::CheckPortals()
{
  for (const VPortalRecord& portal : m_Scene.m_Portals)
  {
    for (const VVisibilityZoneRecord& zone : m_Scene.m_VisibilityZones)
    {
      // Works on a copy, which grows by the thickness of a wall because a portal may lie inside
      // the wall beside the zone. If the box ends at x = 300, a point at x = 340 is still near,
      // but one at 360 isn't.
      hkvAlignedBBox box = zone.boundingBox;
      box.AddBoundary(kWallThickness);
      const auto isNear = [&](const hkvVec3& point) { return box.Contains(point); };
      // The portal must touch both of its zones, and with all of its points: a single one outside
      // the box leads to the warning.
      if ((zone.id == portal.from || zone.id == portal.to) && !std::ranges::all_of(portal.points, isNear))
        WarnAboutLevel(m_Scene.m_FileName, portal.line, "the portal doesn't touch visibility zone %i", zone.id);
    }
  }
}

// Shape information

static VString AsField(const VString& text)
{
  std::string field(text.View());
  // Without the cast, bytes above 127 could be negative and would be replaced too, which would
  // damage letters outside ASCII.
  std::ranges::replace_if(
      field, [](char character) { return static_cast<unsigned char>(character) < ' '; }, ' ');
  return VString(std::move(field));
}

VString WriteShapeInfo(const VSceneFile& scene, const ZoneFiles& zones)
{
  VString text;
  ForEachFile(scene, zones, [&](const VLevelObjects& file) {
    for (const VObjectRecord& object : file.m_Objects)
    {
      // Objects without an ID get no line. The others have five fields: ID, name, Vael ID, child
      // layer and the ID of their light.
      if (object.id != 0)
        text += FormatString("%lli\t%s\t%s\t%s\t%lli\n", static_cast<long long>(object.id),
                             AsField(object.name).AsChar(), AsField(object.vaelID).AsChar(),
                             AsField(object.childLayer).AsChar(), static_cast<long long>(object.light));
    }
  });
  return text;
}
