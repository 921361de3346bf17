/*
 * Reads a scene file into records and later transfers the environment, visibility zones and
 * portals to the scene manager. Reading has two stages: each element is first checked on its own
 * and stored, and once the file is done, records that refer to something absent are dropped.
 * Elements may therefore refer to others further down in the file. Zones, zone sets and stages are
 * found by name regardless of case, visibility zones by number. SetUp builds on the second stage,
 * so it must follow Read.
 */
#include "Engine/Scene/Loading/SceneFile.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Loading/LevelElement.h"

#include <algorithm>
#include <unordered_map>

constexpr size_t kMaxZones = 30;  // only the animations of this many zones are kept apart

namespace
{
// The result points into the vector, so it is only valid until the vector changes.
template <typename Record>
const Record* FindRecord(const std::vector<Record>& records, const VString& name)
{
  const auto record = std::ranges::find_if(records, [&](const Record& other) { return other.name.EqualsI(name); });
  return record == records.end() ? nullptr : &*record;
}

// The first record of a name stays. "Hall" and "hall" count as the same name.
template <typename Record>
bool IsNewName(VLevelElement& element, const std::vector<Record>& records, const VString& name)
{
  if (!FindRecord(records, name))
    return true;
  element.Warn("there is a %s '%s' already, this one is left out", element.GetName(), name.AsChar());
  return false;
}

void ReadEnvironment(VLevelElement& element, VSceneFile& scene)
{
  VSceneEnvironment& environment = scene.m_Environment;
  element.Read("cubeMap", environment.cubeMap);
  element.Read("cubeMapStrength", environment.cubeMapStrength);
  element.Read("sky", environment.sky);
  VColorRef ambient;
  // The light grid is only replaced if the file gives an ambient colour.
  if (element.Read("ambient", ambient))
    environment.lightGrid = VLightGrid_cl(ambient);
  element.Read("fog", environment.fog.isActive);
  element.Read("fogColor", environment.fog.color);
  element.Read("fogStart", environment.fog.start);
  element.Read("fogEnd", environment.fog.end);
  element.Read("fogDensity", environment.fog.density);
  element.WarnAboutRest();
}

// Reads "min" and "max". Returns false, after a warning, if they make no valid box.
bool ReadBox(VLevelElement& element, hkvAlignedBBox& box)
{
  if (!element.Require("min", box.m_vMin) || !element.Require("max", box.m_vMax))
    return false;
  if (!box.IsValid())
    element.Warn("min of the %s is above its max, it is left out", element.GetName());
  return box.IsValid();
}

void ReadExposure(VLevelElement& element, VExposure& exposure)
{
  VString text;
  // Without the attribute, or with "auto", the exposure keeps the values it was created with.
  if (!element.Read("exposure", text) || text.EqualsI("auto"))
    return;
  // "0.5,2" has its comma at 3 and gives a minimum of 0.5 and a maximum of 2. ",2" fails for want
  // of a first number, and "2,0.5" because its minimum is the larger one. In that last case both
  // numbers are already stored, so they only count while isAutomatic is false.
  const int comma = text.Find(",");
  const bool isRange = comma > 0 && ReadLevelNumbers(text.Mid(0, comma), &exposure.minimum, 1) &&
                       ReadLevelNumbers(text.Mid(comma + 1), &exposure.maximum, 1) &&
                       exposure.minimum <= exposure.maximum;
  exposure.isAutomatic = !isRange;
  if (!isRange)
    element.Warn("'%s' is no exposure, it is automatic", text.AsChar());
}

void ReadZone(VLevelElement& element, VSceneFile& scene)
{
  VZoneRecord zone;
  zone.line = element.GetLine();
  // Stops at the first failure, so a zone that is left out causes one warning and its other
  // attributes are not examined.
  if (!element.Require("name", zone.name) || !IsNewName(element, scene.m_Zones, zone.name) ||
      !ReadBox(element, zone.boundingBox))
    return;
  VColorRef ambient;
  if (element.Read("ambient", ambient))
    zone.ambient = ambient;
  element.Read("gradingTexture", zone.gradingTexture);
  element.Read("sky", zone.sky);
  ReadExposure(element, zone.exposure);
  element.Read("active", zone.isActive);
  element.WarnAboutRest();
  scene.m_Zones.push_back(std::move(zone));
  // Tests for equality so that the warning comes once, with zone 31, and not again for zone 32.
  // The zones beyond the limit are still stored.
  if (scene.m_Zones.size() == kMaxZones + 1)
    element.Warn("more than %zu zones: the animations of the others are only unloaded together", kMaxZones);
}

void ReadMember(VLevelElement& element, VZoneSetRecord& set)
{
  VZoneSetRecord::Member member;
  member.line = element.GetLine();
  if (!element.Is("Member"))
    return element.WarnAboutName();
  if (!element.Require("zone", member.zone))
    return;
  element.Read("state", member.state);
  element.Read("of", member.of);
  element.WarnAboutRest();
  // Valid states are 0, 1 and 2. Whether the named zones exist is checked after the whole file is
  // read.
  if (member.state < 0 || member.state > 2)
    return element.Warn("a neighbour has no state %i, it is left out", member.state);
  set.members.push_back(std::move(member));
}

void ReadZoneSet(VLevelElement& element, VSceneFile& scene)
{
  VZoneSetRecord set;
  set.line = element.GetLine();
  if (!element.Require("name", set.name) || !IsNewName(element, scene.m_ZoneSets, set.name))
    return;
  element.WarnAboutRest();
  element.ForEachChild([&](VLevelElement& child) { ReadMember(child, set); });
  // A set without members is stored too, so stages can still refer to it.
  scene.m_ZoneSets.push_back(std::move(set));
}

void ReadStage(VLevelElement& element, VSceneFile& scene)
{
  VStageRecord stage;
  stage.line = element.GetLine();
  if (!element.Require("name", stage.name) || !IsNewName(element, scene.m_Stages, stage.name))
    return;
  // A stage without a "zone" uses the zone of its own name: stage "Harbour" then needs a zone
  // "Harbour", or DropLooseStages removes it.
  stage.zone = stage.name;
  element.Read("zone", stage.zone);
  element.Read("childLayer", stage.childLayer);
  element.Read("zoneSet", stage.zoneSet);
  element.Read("text", stage.textID);
  element.WarnAboutRest();
  scene.m_Stages.push_back(std::move(stage));
}

bool HasVisibilityZone(const VSceneFile& scene, int id)
{
  return std::ranges::find(scene.m_VisibilityZones, id, &VVisibilityZoneRecord::id) != scene.m_VisibilityZones.end();
}

void ReadVisibilityZone(VLevelElement& element, VSceneFile& scene)
{
  VVisibilityZoneRecord zone;
  zone.line = element.GetLine();
  element.Read("id", zone.id);
  // 0 can't be an ID, because a portal uses it for a side without a visibility zone.
  if (zone.id <= 0 || HasVisibilityZone(scene, zone.id))
    return element.Warn("VisZone without an ID of its own, it is left out");
  if (!ReadBox(element, zone.boundingBox))
    return;
  element.WarnAboutRest();
  scene.m_VisibilityZones.push_back(zone);
}

void ReadPortal(VLevelElement& element, VSceneFile& scene)
{
  VPortalRecord portal;
  portal.line = element.GetLine();
  element.Read("from", portal.from);
  element.Read("to", portal.to);
  VString points;
  element.Read("points", points);
  element.WarnAboutRest();
  // Splits at spaces, with commas inside each point. In "0,0,0 4,0,0 4,3,0" the first space is at
  // 5, so 6 characters are removed and the rest starts at "4,0,0". The last point has no space
  // after it, so both minimums fall back to the length of the rest. Repeated spaces give an empty
  // piece with end 0, which is skipped.
  for (std::string_view rest = points; !rest.empty();)
  {
    const size_t end = std::min(rest.find(' '), rest.size());
    hkvVec3 point;
    // Writes three numbers starting at x, which needs y and z to follow it directly in hkvVec3. A
    // single bad point rejects the whole portal.
    if (end > 0 && !ReadLevelNumbers(rest.substr(0, end), &point.x, 3))
      return element.Warn("'%s' are no points, the portal is left out", points.AsChar());
    if (end > 0)
      portal.points.push_back(point);
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  if (portal.points.size() < 3)
    return element.Warn("a portal needs three points, it is left out");
  scene.m_Portals.push_back(std::move(portal));
}

// Unresolved references

void DropLooseMembers(VSceneFile& scene, VZoneSetRecord& set)
{
  // A member needs its own zone, and the zone in "of" if that is given. The warning names the
  // member's own zone if that is missing, otherwise the other one.
  std::erase_if(set.members, [&](const VZoneSetRecord::Member& member) {
    const bool isKnown = FindRecord(scene.m_Zones, member.zone);
    if (isKnown && (member.of.IsEmpty() || FindRecord(scene.m_Zones, member.of)))
      return false;
    WarnAboutLevel(scene.m_FileName, member.line, "there is no zone '%s', the member is left out",
                   (isKnown ? member.of : member.zone).AsChar());
    return true;
  });
}

void DropLooseStages(VSceneFile& scene)
{
  std::erase_if(scene.m_Stages, [&](VStageRecord& stage) {
    // The zone is mandatory, the zone set only counts if it is named. If both are missing, the
    // warning mentions the zone.
    const char* missing = !FindRecord(scene.m_Zones, stage.zone)                                     ? "zone"
                          : !stage.zoneSet.IsEmpty() && !FindRecord(scene.m_ZoneSets, stage.zoneSet) ? "zone set"
                                                                                                     : nullptr;
    if (missing)
      WarnAboutLevel(scene.m_FileName, stage.line, "stage '%s' names a %s that isn't there, it is left out",
                     stage.name.AsChar(), missing);
    return missing != nullptr;
  });
}

void DropLoosePortals(VSceneFile& scene)
{
  std::erase_if(scene.m_Portals, [&](const VPortalRecord& portal) {
    const auto isKnown = [&](int id) { return id == 0 || HasVisibilityZone(scene, id); };
    // One side may be 0, so 0 to 3 is accepted if visibility zone 3 exists. 3 to 3 is refused, and
    // so is 0 to 0, because both sides are equal.
    if (portal.from != portal.to && isKnown(portal.from) && isKnown(portal.to))
      return false;
    WarnAboutLevel(scene.m_FileName, portal.line,
                   "a portal from %i to %i joins no two visibility zones, it is left out", portal.from, portal.to);
    return true;
  });
}
}

bool VSceneFile::Read(const char* fileName)
{
  static constexpr struct
  {
    std::string_view name;
    void (*read)(VLevelElement& element, VSceneFile& scene);
  } kContents[] = {
      {"Environment", ReadEnvironment},
      {"Zone", ReadZone},
      {"ZoneSet", ReadZoneSet},
      {"Stage", ReadStage},
      {"VisZone", ReadVisibilityZone},
      {"Portal", ReadPortal},
      {"Objects", [](VLevelElement& element, VSceneFile& scene) { scene.m_Objects.Read(element); }},
  };
  // Set before reading, because the warnings about dropped records need it, and SetUp uses it to
  // find the sky model.
  m_FileName = fileName;
  const bool isRead = VLevelElement::ReadFile(fileName, "Scene", [this](VLevelElement& root) {
    root.WarnAboutRest();
    root.ForEachChild([this](VLevelElement& element) {
      const auto content = std::ranges::find_if(kContents, [&](const auto& entry) { return element.Is(entry.name); });
      if (content != std::end(kContents))
        content->read(element, *this);
      else
        element.WarnAboutName();
    });
  });
  // These checks also run after a failed read, on whatever was stored by then. They have to wait
  // for the end of the file, since a zone may come after the set or stage that names it.
  for (VZoneSetRecord& set : m_ZoneSets)
    DropLooseMembers(*this, set);
  DropLooseStages(*this);
  DropLoosePortals(*this);
  return isRead;
}

void VSceneFile::SetUp(IVisSceneManager_cl& manager) const
{
  manager.m_Environment = m_Environment;
  manager.m_SkyModel = FindSkyModel(m_FileName, m_Environment.sky);
  // Maps the IDs of the file to the new zones. Portals need those pointers, so the zones are
  // created first. The pointers stay valid while the manager's list grows, because each zone is
  // allocated separately.
  std::unordered_map<int, VisVisibilityZone_cl*> zones;
  for (const VVisibilityZoneRecord& record : m_VisibilityZones)
  {
    auto& zone = manager.m_VisibilityZones.emplace_back(std::make_unique<VisVisibilityZone_cl>());
    zone->m_Id = record.id;
    zone->m_BoundingBox = record.boundingBox;
    zones[record.id] = zone.get();
  }
  for (const VPortalRecord& record : m_Portals)
  {
    auto& portal = manager.m_Portals.emplace_back(std::make_unique<VisPortal_cl>());
    portal->m_Vertices = record.points;
    const int sides[2] = {record.from, record.to};
    for (int i = 0; i < 2; ++i)
    {
      // The lookup would add a null entry for an unknown ID, but Read has dropped portals with
      // such IDs. A side of 0 stays null.
      portal->m_Zones[i] = sides[i] != 0 ? zones[sides[i]] : nullptr;
      // Portal and zone refer to each other, so a portal between two visibility zones is listed in
      // both.
      if (portal->m_Zones[i])
        portal->m_Zones[i]->m_Portals.push_back(portal.get());
    }
  }
}

VString FindSkyModel(const VString& sceneFileName, const VString& sky)
{
  char folder[kMaxPathSize];
  // The list of skies is expected in the same folder as the scene file.
  const VString fileName =
      VPathHelper::CombineDirAndFile(VPathHelper::GetFileDir(sceneFileName.AsChar(), folder), "SkyBoxes.xml");
  VString model;
  // An empty result means that there is no model: no sky was named, the list doesn't exist, or no
  // entry matches.
  if (sky.IsEmpty() || !Vision::File.Exists(fileName.AsChar()))
    return model;
  VLevelElement::ReadFile(fileName.AsChar(), "SkyBoxes", [&](const VLevelElement& root) {
    root.ForEachChild([&](VLevelElement& element) {
      VString name;
      // The search doesn't stop at a match, so with several entries of the same name a later model
      // replaces an earlier one.
      if (element.Read("name", name) && name.EqualsI(sky))
        element.Read("model", model);
    });
  });
  return model;
}
