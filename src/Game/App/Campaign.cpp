/*
 * Loads the level list from XML files and keeps the player's progress as one text in the settings.
 * The lookups fill the list on first use and return pointers into it, which the next Load makes
 * invalid. Progress is independent of the list: AccessLevelProgress parses the whole text into a
 * map, reads or replaces one entry and, when writing, formats the whole map again.
 */
#include "Game/App/Campaign.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/XmlNumbers.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"

#include <algorithm>
#include <map>

namespace
{
constexpr int kMaxDlcCount = 20;
constexpr const char* kProgressKey = "Campaign.Progress";

CampaignLevel ReadLevel(TiXmlElement& element)
{
  CampaignLevel level;
  XMLHelper::Exchange_String(&element, "id", level.id, false);
  XMLHelper::Exchange_String(&element, "map", level.map, false);
  // Set before the attribute is read, so a level without "unlockedBy" is unlocked by progress
  // under its own id.
  level.unlockedBy = level.id;
  XMLHelper::Exchange_String(&element, "unlockedBy", level.unlockedBy, false);
  XMLHelper::Exchange_String(&element, "previewId", level.previewId, false);
  XMLHelper::Exchange_String(&element, "intro", level.intro, false);
  ReadXmlAttribute(element, "chapter", level.chapter);
  ReadXmlAttribute(element, "gold", level.goldTime);
  ReadXmlAttribute(element, "silver", level.silverTime);
  ReadXmlAttribute(element, "bronze", level.bronzeTime);
  VString challenge;
  XMLHelper::Exchange_String(&element, "challenge", challenge, false);
  level.isChallenge = challenge == "true";
  return level;
}

bool IsSameScene(std::string_view left, std::string_view right)
{
  // Makes "Maps\Harbor" and "maps/harbor" equal.
  const auto normalise = [](char letter) { return letter == '\\' ? '/' : VLowerAscii(letter); };
  return std::ranges::equal(left, right, {}, normalise, normalise);
}

// Entries have the form "level,skill points,seconds;". Entries of any other form are skipped. If a level has several
// entries, the best points and the best time count.
using ProgressMap = std::map<VString, LevelProgress>;

ProgressMap ParseProgress(std::string_view text)
{
  ProgressMap entries;
  for (const VString& entry : SplitString(text, ';', true))
  {
    const std::vector<VString> fields = SplitString(entry, ',');
    LevelProgress progress;
    // "sanc,2,81.5" gives 2 points and 81.5 seconds, while "sanc,2" has two fields and is skipped.
    if (fields.size() != 3 || !ParseInt(fields[1], progress.skillPoints) || !ParseFloat(fields[2], progress.bestTime))
      continue;
    LevelProgress& best = entries[fields[0]];
    best.skillPoints = std::max(best.skillPoints, progress.skillPoints);
    // A time of 0 means none and must not win as the smallest: 81.5 and 0 give 81.5, 0 and 90 give
    // 90, 81.5 and 75 give 75.
    if (best.bestTime == 0.0f || (progress.bestTime != 0.0f && progress.bestTime < best.bestTime))
      best.bestTime = progress.bestTime;
  }
  return entries;
}

VString FormatProgress(const ProgressMap& entries)
{
  VString text;
  // The map is sorted by key, so the order of the entries doesn't depend on when they were added.
  // Times keep three decimals, as in "sanc,2,81.500;".
  for (const auto& [key, progress] : entries)
    text += FormatString("%s,%i,%.3f;", key.AsChar(), progress.skillPoints, static_cast<double>(progress.bestTime));
  return text;
}
}

// Levels

void Campaign::Load()
{
  m_Levels.clear();
  LoadFile("campaign.xml", false);
  // The numbers may have gaps, because LoadFile passes over a missing file.
  for (int i = 1; i <= kMaxDlcCount; ++i)
    LoadFile(FormatString("dlc%i.xml", i).AsChar(), true);
}

void Campaign::LoadFile(const char* fileName, bool isDlc)
{
  if (!Vision::File.Exists(fileName))
    return;
  TiXmlDocument document;
  if (!LoadXml(document, fileName))
  {
    // Loading goes on after the warning, so the levels that were parsed before the error are kept.
    VisError_cl::Warning("Campaign::Load: %s, line %i: %s; the levels behind it are missing", fileName,
                         document.ErrorRow(), document.ErrorDesc());
  }
  TiXmlElement* root = document.RootElement();
  for (TiXmlElement* element = root ? root->FirstChildElement() : nullptr; element;
       element = element->NextSiblingElement())
  {
    CampaignLevel level = ReadLevel(*element);
    level.isDlc = isDlc;
    if (level.id.IsEmpty() || level.map.IsEmpty())
      VisError_cl::Warning("Campaign::Load: %s, line %i: a level without id or map is skipped", fileName,
                           element->Row());
    else
      m_Levels.push_back(std::move(level));
  }
}

void Campaign::LoadWhenEmpty()
{
  // If no file yields a level, the list stays empty and the next lookup tries to load again.
  if (m_Levels.empty())
    Load();
}

std::vector<CampaignLevel> Campaign::GetLevels()
{
  LoadWhenEmpty();
  // Returns a copy, which stays valid after another Load, unlike the pointers from the lookups.
  return m_Levels;
}

const CampaignLevel* Campaign::FindLevel(std::string_view id)
{
  LoadWhenEmpty();
  const auto found = std::ranges::find(m_Levels, id, [](const CampaignLevel& level) { return level.id.View(); });
  // If two levels share an id, the first one counts, so "campaign.xml" goes before the
  // downloadable content.
  return found == m_Levels.end() ? nullptr : &*found;
}

const CampaignLevel* Campaign::FindLevelForScene(std::string_view sceneName)
{
  LoadWhenEmpty();
  const auto found =
      std::ranges::find_if(m_Levels, [=](const CampaignLevel& level) { return IsSameScene(level.map, sceneName); });
  return found == m_Levels.end() ? nullptr : &*found;
}

// Progress

bool Campaign::AccessLevelProgress(std::string_view key, LevelProgress& progress, bool write)
{
  Settings& settings = GetGameGlobals()->GetSettings();
  VString text = settings.GetString(kProgressKey);
  if (write)
    text += ";" + settings.ReadSavedString(kProgressKey);  // another running game may have unlocked levels
  ProgressMap entries = ParseProgress(text);
  if (!write)
  {
    const auto found = entries.find(key);
    progress = found == entries.end() ? LevelProgress() : found->second;
    return found != entries.end();
  }
  // These characters separate fields and entries, so a key that contains them couldn't be read
  // back: "a,b" would make four fields, and the entry would be skipped.
  if (key.empty() || key.find_first_of(",;") != std::string_view::npos)
    return false;
  // Replaces the merged entry even if the new record is worse. The caller has to pass the best
  // values; for the other levels the merge has already picked them.
  entries[key] = progress;
  settings.Set(kProgressKey, FormatProgress(entries));
  return true;
}
