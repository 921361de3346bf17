/*
 * Looks up the names in the game's definition files and warns about those that lead nowhere, such
 * as a missing text, level, shader library or neighboring entry. CheckDefinitions loads the texts
 * once and then runs one check for each file. The checks of XML files work through DefinitionFile,
 * which parses the file, hands out the children of its root and adds file and row to a warning.
 * The table of kills is read as plain lines instead, and its names are compared with the object
 * keys that the caller has gathered from the levels.
 */
#include "Tools/Levels/DefinitionCheck.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/Texts/TextTable.h"

#include <algorithm>
#include <map>

namespace
{
// An XML file with its faults.
class DefinitionFile
{
public:
  explicit DefinitionFile(const char* name) : m_Name(name)
  {
    if (!LoadXml(m_Document, name))
      VisError_cl::Warning("DefinitionCheck: %s:%i: %s", name, m_Document.ErrorRow(), m_Document.ErrorDesc());
  }
  // Returns the direct children of the root, or nothing if there is no such root. The pointers
  // belong to the document, so they are valid only as long as this object.
  std::vector<const TiXmlElement*> GetElements(const char* root) const
  {
    std::vector<const TiXmlElement*> elements;
    const TiXmlElement* parent = m_Document.FirstChildElement(root);
    for (auto* element = parent ? parent->FirstChildElement() : nullptr; element;
         element = element->NextSiblingElement())
      elements.push_back(element);
    return elements;
  }
  void Warn(const TiXmlElement& element, const VString& fault) const
  {
    VisError_cl::Warning("DefinitionCheck: %s:%i: %s", m_Name, element.Row(), fault.AsChar());
  }

private:
  // The text isn't copied and must outlive this object; the checks below pass literals.
  const char* m_Name;
  TiXmlDocument m_Document;
};

VString GetAttribute(const TiXmlElement& element, const char* name)
{
  return element.Attribute(name);
}

// The first column of a row holds the name: "axe,..." needs an object with the key
// "InstantKill_axe". Rows with an empty name are skipped. The index starts at 0, so the warning
// adds 1 to get the line.
void CheckKills(const std::set<VString, VLessI>& objectKeys)
{
  constexpr const char* kFile = "instant_kills.csv";
  constexpr const char* kKeyPrefix = "InstantKill_";  // beginning of the key of the cutscene that plays the takedown
  std::vector<VString> lines;
  ReadFileLines(kFile, lines);
  for (size_t i = 1; i < lines.size(); ++i)  // skips the header line
    if (const VString name = lines[i].Mid(0, lines[i].Find(","));
        !name.IsEmpty() && !objectKeys.contains(kKeyPrefix + name))
      VisError_cl::Warning("DefinitionCheck: %s:%zu: no level has the cutscene '%s'", kFile, i + 1, name.AsChar());
}

bool IsSkill(const std::vector<const TiXmlElement*>& skills, const VString& name)
{
  return std::ranges::any_of(skills, [&](const TiXmlElement* skill) { return name == skill->Value(); });
}

void CheckSkills(const TextTable& texts)
{
  const DefinitionFile file("skills.xml");
  const std::vector<const TiXmlElement*> skills = file.GetElements("skills");
  // Remembers who took a slot first. A second skill with the same slot can't be inserted, which is
  // how the conflict shows.
  std::map<VString, const TiXmlElement*> slots;
  for (const TiXmlElement* skill : skills)
  {
    if (const VString depends = GetAttribute(*skill, "depends"); !depends.IsEmpty() && !IsSkill(skills, depends))
      file.Warn(*skill, "depends names the gift '" + depends + "', which isn't there");
    // The name of a skill is the name of its element. Only skills with an icon need a text for it.
    if (const VString icon = GetAttribute(*skill, "icon");
        !icon.IsEmpty() && !texts.HasText("ui_skills_" + VString(skill->Value())))
      file.Warn(*skill, FormatString("there is no text 'ui_skills_%s'", skill->Value()));
    // The info can list several texts: "a;b" needs both ui_skillmenu_info_a and
    // ui_skillmenu_info_b.
    for (const VString& info : SplitString(GetAttribute(*skill, "info"), ';', true))
      if (!texts.HasText("ui_skillmenu_info_" + info))
        file.Warn(*skill, "info names the text 'ui_skillmenu_info_" + info + "', which isn't there");
    const VString slot = GetAttribute(*skill, "slot");
    if (!slot.IsEmpty() && !slots.emplace(slot, skill).second)
      file.Warn(*skill, "slot " + slot + " is that of another gift");
  }
}

void CheckCameraModes()
{
  constexpr std::string_view kTypes[] = {"Orbit", "HeadMounted", "Fixed"};
  const DefinitionFile file("CameraManager/CameraModes.xml");
  std::set<int> found;
  const std::vector<const TiXmlElement*> modes = file.GetElements("CameraModes");
  for (const TiXmlElement* mode : modes)
  {
    // A mode can have several types, separated by commas, and each must be in the list.
    for (const VString& type : SplitString(GetAttribute(*mode, "type"), ',', true))
      if (std::ranges::find(kTypes, type.View()) == std::end(kTypes))
        file.Warn(*mode, "there is no type of camera '" + type + "'");
    found.insert(ParseInt(GetAttribute(*mode, "enum")));
  }
  // These modes may be missing without a warning.
  constexpr int kUnused[] = {8, 11};
  // Without any mode there is no element to report, and front() would be invalid. A missing mode
  // has no row of its own, so the warning takes that of the first mode.
  for (int id = kCameraMode_Walk; id <= kCameraMode_Circle && !modes.empty(); ++id)
    if (!found.contains(id) && std::ranges::find(kUnused, id) == std::end(kUnused))
      file.Warn(*modes.front(), FormatString("mode %i is missing, which the program asks for", id));
}

void CheckCampaign(const TextTable& texts)
{
  const DefinitionFile file("campaign.xml");
  const std::vector<const TiXmlElement*> levels = file.GetElements("campaign");
  for (const TiXmlElement* level : levels)
  {
    const VString map = GetAttribute(*level, "map");
    if (!Vision::File.Exists((map + ".xml").AsChar()))
      file.Warn(*level, "there is no level '" + map + "'");
    // A level with the ID "docks" needs the text "ui_scene_docks_name".
    if (const VString text = "ui_scene_" + GetAttribute(*level, "id") + "_name"; !texts.HasText(text))
      file.Warn(*level, "there is no text '" + text + "'");
    const VString other = GetAttribute(*level, "unlockedBy");
    // Searches the whole list, so a level may be unlocked by one that comes later in the file.
    const bool isLevel =
        std::ranges::any_of(levels, [&](const TiXmlElement* each) { return GetAttribute(*each, "id") == other; });
    if (!other.IsEmpty() && !isLevel)
      file.Warn(*level, "unlockedBy names the level '" + other + "', which isn't there");
  }
}

void CheckMaterials()
{
  constexpr std::string_view kParts[] = {"specular", "reflection", "refraction",   "emissive",
                                         "ambient",  "shaders",    "renderstates", "customparams"};
  const DefinitionFile file("materialsvael.xml");
  for (const TiXmlElement* material : file.GetElements("materials"))
  {
    if (GetAttribute(*material, "prefix").IsEmpty())
      file.Warn(*material, "a material needs a prefix");
    // Only the names of the direct children are compared. What they contain isn't checked, except
    // for the shaders below.
    for (auto* part = material->FirstChildElement(); part; part = part->NextSiblingElement())
      if (std::ranges::find(kParts, std::string_view(part->Value())) == std::end(kParts))
        file.Warn(*part, FormatString("materials know nothing of '%s'", part->Value()));
    const TiXmlElement* shaders = material->FirstChildElement("shaders");
    // A pass without a "lib" element is skipped.
    for (auto* pass = shaders ? shaders->FirstChildElement() : nullptr; pass; pass = pass->NextSiblingElement())
      if (const TiXmlElement* library = pass->FirstChildElement("lib");
          library && !Vision::File.Exists(library->GetText()))
        file.Warn(*library, FormatString("there is no shader library '%s'", library->GetText()));
  }
}
}

void CheckDefinitions(const std::set<VString, VLessI>& objectKeys)
{
  // The table must be loaded before the checks of skills and campaign, which look up their texts
  // in it.
  TextTable texts;
  texts.Load();
  CheckKills(objectKeys);
  CheckSkills(texts);
  CheckCameraModes();
  CheckCampaign(texts);
  CheckMaterials();
}
