/*
 * Copies balancing values from an XML file into the variables of the object that owns the
 * component. Attaching it runs ReadValues, which gets the parsed file from LoadFile, picks either
 * the root or one matching subtype, and hands each usable name and default to the owner as text.
 * Parsed files stay cached while the program runs and are shared by all components, so a file
 * edited meanwhile isn't read again.
 */
#include "Game/World/VaelTechLevel.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

#include <map>
#include <memory>
#include <set>

V_DEFINE_CLASS(VaelTechLevel, VaelComponent, GameModule);
V_REGISTER_VARIABLES(VaelTechLevel, VaelTechLevel_BuildVarList,
                     "Add capability to read entity/component balancing values from an XML file.");

void VaelTechLevel::VaelTechLevel_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&VaelTechLevel::m_File>("File", "", "Filename to read values from");
  list.Add<&VaelTechLevel::m_SubType>("SubType", "", "A subtype to use in the XML via <subtype> tag.");
}

void VaelTechLevel::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(m_File, m_SubType);
}

void VaelTechLevel::OnAttach()
{
  ReadValues();
}

const TiXmlDocument* VaelTechLevel::LoadFile(const VString& fileName)
{
  static std::map<VString, std::unique_ptr<TiXmlDocument>, VLessI> documents;
  // The entry exists before loading starts. A file that can't be read keeps its null entry, so
  // later calls return null without another attempt or warning.
  const auto [entry, isNew] = documents.try_emplace(fileName);
  if (!isNew)
    return entry->second.get();
  auto document = std::make_unique<TiXmlDocument>();
  if (LoadXml(*document, fileName.AsChar()))
    entry->second = std::move(document);
  else
    VisError_cl::Warning("VaelTechLevel::LoadFile: %s(%i): %s; its values stay as they are", fileName.AsChar(),
                         document->ErrorRow(), document->ErrorDesc());
  return entry->second.get();
}

static const TiXmlElement* FindSubType(const TiXmlElement& root, const VString& subType)
{
  for (const TiXmlElement* element = root.FirstChildElement("subtype"); element;
       element = element->NextSiblingElement("subtype"))
  {
    const char* value = element->Attribute("value");
    if (value && subType.EqualsI(value))
      return element;
  }
  return nullptr;
}

// Prints a warning only once for each place in a file, even if many objects read it.
static void WarnOnce(const VString& fileName, const TiXmlElement& element, const VString& problem)
{
  // Addresses can stand for places in a file because LoadFile never frees a document it has
  // cached.
  static std::set<const TiXmlElement*> reported;
  if (reported.insert(&element).second)
    VisError_cl::Warning("VaelTechLevel::ReadValues: %s(%i): %s", fileName.AsChar(), element.Row(), problem.AsChar());
}

void VaelTechLevel::ReadValues()
{
  const TiXmlDocument* document = m_File.IsEmpty() || !GetOwner() ? nullptr : LoadFile(m_File);
  const TiXmlElement* root = document ? document->FirstChildElement("root") : nullptr;
  if (!root)
    return;
  // A found subtype replaces the root's values and doesn't add to them. An unknown one falls back
  // to the root without a warning.
  const TiXmlElement* subType = m_SubType.IsEmpty() ? nullptr : FindSubType(*root, m_SubType);
  for (const TiXmlElement* element = (subType ? subType : root)->FirstChildElement(); element;
       element = element->NextSiblingElement())
  {
    const char* name = element->Attribute("name");
    const char* value = element->Attribute("default");
    // Also passes over the subtype elements below the root, which have a value but no name or
    // default.
    if (!name || !value)
      continue;
    // Only a variable with a member has its text checked first; one without goes straight to
    // SetVariable.
    const VisVariable_cl* variable = GetOwner()->GetVariable(name);
    if (!variable)
      WarnOnce(m_File, *element,
               FormatString("a %s has no variable '%s'", GetOwner()->GetTypeId()->GetClassName(), name));
    else if (variable->HasMember() && !variable->Accepts(value))
      WarnOnce(m_File, *element, FormatString("'%s' is no value for '%s', which stays as it is", value, name));
    else
      GetOwner()->SetVariable(name, value);
  }
}
