/*
 * Remembers for a short time along which lines AIs have fired, so that others can avoid them.
 * AddLine stamps each line with its owner and the zone's clock, and Update drops it once it is too
 * old. A query first collects the lines of the other AIs and then tests points against that copy.
 * Owners are only compared by address here.
 */
#include "Game/AI/World/LinesOfFire.h"

#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/World/AIZone.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

static float ai_lof_lifeDuration = 3.0f;  // seconds
static bool ai_lof_show = false;

void RegisterLineOfFireConsoleVariables()
{
  new ConsoleFloatVariable(ai_lof_lifeDuration, "ai_lof_lifeDuration",
                           "how long a line-of-fire persists in the registry for other AIs to avoid");
  new ConsoleBoolVariable(ai_lof_show, "ai_lof_show", "");
}

// Returns a colour from blue for a new line to cyan for a line that is about to expire.
static VColorRef GetLineColor(float age)
{
  // Half the lifetime, 1.5 of 3 seconds, gives 0.5 green on full blue. The check avoids dividing
  // by a duration of 0.
  const float part = ai_lof_lifeDuration > 0.0f ? std::clamp(age / ai_lof_lifeDuration, 0.0f, 1.0f) : 0.0f;
  return VColorFromFloats(0.0f, part, 1.0f);
}

void AILineOfFireRegistry::Update()
{
  const auto getAge = [&](const Entry& entry) { return m_Zone.clock - entry.time; };
  std::erase_if(m_Entries, [&](const Entry& entry) { return getAge(entry) >= ai_lof_lifeDuration; });
  if (!ai_lof_show)
    return;
  for (const Entry& entry : m_Entries)
    GetDebugPrimitives().AddLine(entry.line.from, entry.line.to, GetLineColor(getAge(entry)));
}

void AILineOfFireRegistry::AddLine(const AIContext& ai)
{
  // The line ends where the AI believes the threat to be, which may differ from its true place.
  m_Entries.push_back({{ai.sensor->GetEyePosition(), ai.knowledge->believedThreat.aimPoint}, &ai, m_Zone.clock});
}

void AILineOfFireRegistry::RemoveLinesOfAI(const AIContext& ai)
{
  std::erase_if(m_Entries, [&](const Entry& entry) { return entry.owner == &ai; });
}

void AILineOfFireRegistry::CollectLinesOfOthers(std::vector<AILineOfFire>& lines, const AIContext& ai) const
{
  for (const Entry& entry : m_Entries)
  {
    if (entry.owner != &ai)
      lines.push_back(entry.line);
  }
}

bool AILineOfFireRegistry::IsPointInLinesOfFire(const std::vector<AILineOfFire>& lines, const hkvVec3& point)
{
  constexpr float kMaxDistance = 100.0f;
  return std::ranges::any_of(
      lines, [&](const AILineOfFire& line) { return IsPointNearSegment(point, line.from, line.to, kMaxDistance); });
}

void AILineOfFireRegistry::Serialize(const AIContext& ai)
{
  VaelSaveGame& stream = *GetSaveStream();
  std::vector<Entry> entries;
  // One routine serves saving and loading. When saving, resize changes nothing; when loading, it
  // fits the copy to the stored count, and the exchanged values then replace the AI's lines.
  std::ranges::copy_if(m_Entries, std::back_inserter(entries), [&](const Entry& entry) { return entry.owner == &ai; });
  entries.resize(static_cast<size_t>(stream.ExchangeCount(entries.size(), sizeof(AILineOfFire) + sizeof(float))),
                 {{}, &ai, 0.0f});
  for (Entry& entry : entries)
  {
    stream.Exchange(entry.line.from);
    stream.Exchange(entry.line.to);
    // This is a clock value, not an age, so a loaded line keeps its age only if the zone's clock
    // is restored too.
    stream.Exchange(entry.time);
  }
  RemoveLinesOfAI(ai);
  m_Entries.insert(m_Entries.end(), entries.begin(), entries.end());
}
