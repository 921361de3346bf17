/*
 * Decides whether the value of a property names something that exists. The constructor loads the
 * texts, the sound project and the awards, which the lookups need. FindFault picks the lookup by
 * the hints of the variable, and what no hint claims goes on to the sounds, where AreSoundsThere
 * searches the value for paths of events.
 */
#include "Tools/Levels/LevelNames.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Game/Animations/Files/AsyncPreCacheJob.h"

#include <algorithm>
#include <regex>

LevelNames::LevelNames()
{
  m_Texts.Load();
  VSoundManager::GlobalManager().LoadProject("fmod\\vael.fev");
  TiXmlDocument experience;
  LoadXml(experience, "Xp.xml");
  const TiXmlElement* root = experience.RootElement();
  const TiXmlElement* award = root ? root->FirstChildElement("xpbonus") : nullptr;
  for (; award; award = award->NextSiblingElement("xpbonus"))
    m_Awards.insert(award->Attribute("id"));
}

const char* LevelNames::FindFault(const VisVariable_cl& variable, const VString& value) const
{
  const VString hints = variable.GetHints();
  if (value.IsEmpty())
    return nullptr;
  if (hints.Contains("LocaTextNames"))
    return m_Texts.HasText(value) || m_Texts.CountVariants(value) > 0 ? nullptr : "text";
  if (hints.BeginsWith("Animations"))
    return Vision::File.Exists(GetAnimationFilePath(value).AsChar()) ? nullptr : "animation";
  if (hints == "Scenes")
    return Vision::File.Exists((value + ".xml").AsChar()) ? nullptr : "level";
  if (hints == "Awards")
    return m_Awards.contains(value) ? nullptr : "award";
  if (hints == "Textures")
    return Vision::File.Exists(value.AsChar()) ? nullptr : "texture";
  const VString name = variable.GetName();
  // A property whose name ends in "EventName" must hold exactly one event. Others may contain
  // paths anywhere in their text.
  const bool isEvent = !name.EndsWith("EventName") || VSoundManager::GlobalManager().HasEvent(value);
  return isEvent && AreSoundsThere(name, value) ? nullptr : "sound event";
}

bool AreSoundsThere(std::string_view property, std::string_view value)
{
  static const std::regex kPath("vael/(sfx|music|dialogue)/[\\w/]*", std::regex::icase);
  const VSoundManager& sounds = VSoundManager::GlobalManager();
  std::string text(value);
  // The pattern knows only forward slashes, so this has to come before the search.
  std::ranges::replace(text, '\\', '/');
  if (!VString(text).ContainsI("vael/"))
    return true;  // saves the slow search
  // A text in which the pattern finds no path passes. For a property that ends in "Prefix", the
  // beginning of an event is enough: "vael/sfx/st" fits "vael/sfx/stone".
  return std::all_of(std::sregex_iterator(text.begin(), text.end(), kPath), {}, [&](const std::smatch& path) {
    const VString start = path.str();
    const auto isMeant = [&](const VString& event) { return event.Mid(0, start.GetLength()).EqualsI(start); };
    return property.ends_with("Prefix") ? std::ranges::any_of(sounds.GetEventPaths(), isMeant) : sounds.HasEvent(start);
  });
}
