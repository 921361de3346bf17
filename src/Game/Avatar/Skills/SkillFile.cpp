/*
 * Turns the skill file into records, one for each child element of <skills>, in the order of the
 * file. The element's name becomes the record's name, and ReadAttribute sorts its attributes into
 * fields or balance values. Problems produce warnings and reading goes on; without a usable root
 * the list is empty.
 */
#include "Game/Avatar/Skills/SkillFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/App/TextHelpers.h"

static constexpr const char* kSkillFile = "skills.xml";

static void WarnAboutValue(const TiXmlElement& element, const TiXmlAttribute& attribute)
{
  VisError_cl::Warning("SkillManager::LoadSkills: %s(%i): %s=\"%s\" of %s is no number; its default counts", kSkillFile,
                       element.Row(), attribute.Name(), attribute.Value(), element.Value());
}

static void ReadAttribute(const TiXmlElement& element, const TiXmlAttribute& attribute,
                          SkillManager::LearnableSkill& record, std::vector<VString>& learned)
{
  const std::string_view name = attribute.Name();
  const VString text = attribute.Value();
  bool isSound = true;
  // An attribute that has no field of its own becomes a balance value: range_far_range="900" is
  // stored as 900 under "range_far_range". A new value therefore needs no change here. A "learned"
  // other than "true" doesn't add the name to the list and gives no warning.
  if (name == "depends")
    record.m_Depends = text;
  else if (name == "info")
    record.m_Info = text;
  else if (name == "icon")
    record.m_Icon = text;
  else if (name == "slot")
    isSound = ParseInt(text, record.m_Slot);
  else if (name == "points")
    isSound = ParseInt(text, record.m_Points, 1);
  else if (name == "learned" && text == "true")
    learned.push_back(record.m_Name);
  else
    isSound = ParseFloat(text, record.m_RecordValues[VString(name)]) || name == "learned";
  if (!isSound)
    WarnAboutValue(element, attribute);
}

std::vector<SkillManager::LearnableSkill> ReadSkillFile(std::vector<VString>& learned)
{
  std::vector<SkillManager::LearnableSkill> records;
  TiXmlDocument document;
  const bool isLoaded = LoadXml(document, kSkillFile);
  const TiXmlElement* root = isLoaded ? document.FirstChildElement("skills") : nullptr;
  if (!root)
    VisError_cl::Warning("SkillManager::LoadSkills: %s(%i): %s; no skill can be learned", kSkillFile,
                         document.ErrorRow(), isLoaded ? "there is no <skills>" : document.ErrorDesc());
  for (auto* element = root ? root->FirstChildElement() : nullptr; element; element = element->NextSiblingElement())
  {
    // The reference holds until the next emplace_back, which may move the records, so don't keep
    // it beyond this pass.
    SkillManager::LearnableSkill& record = records.emplace_back();
    // Must be set before the attributes are read, because "learned" copies the record's name.
    record.m_Name = element->Value();
    for (const TiXmlAttribute* attribute = element->FirstAttribute(); attribute; attribute = attribute->Next())
      ReadAttribute(*element, *attribute, record, learned);
  }
  return records;
}
