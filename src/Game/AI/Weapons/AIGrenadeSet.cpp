/*
 * Loads named sets of grenades from XML into a map and picks a grenade that suits a guard's
 * distance to the believed threat. Loading empties the map first and adds a set only if it had no
 * error. The choice is written to the guard's knowledge. Find hands out pointers into the map, so
 * a reload or Clear ends the life of the sets found before.
 */
#include "Game/AI/Weapons/AIGrenadeSet.h"

#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/DefinitionReader.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/MathHelpers.h"

#include <algorithm>

static AIMap<AIString, AIGrenadeSet> s_GrenadeSets;

// Choosing

void AIGrenadeSet::ChooseGrenade(const AIContext& context) const
{
  AIKnowledge& knowledge = *context.knowledge;
  const hkvVec3& threat = knowledge.believedThreat.position;
  const float distance = threat.GetDistanceTo(context.enemy->GetPosition());
  float distanceToGuards = 0.0f;
  const bool hasGuards = context.zone->zone.GetDistanceToNearestAI(threat, &distanceToGuards);
  // Both distance limits are inclusive. The blast radius may at most equal the distance from the
  // threat to the nearest guard; if no guard is found, that test is skipped.
  const auto fits = [&](const Entry& entry) {
    return entry.MinDistanceToTarget <= distance && distance <= entry.MaxDistanceToTarget &&
           (!hasGuards || entry.grenade->explosionRadius <= distanceToGuards);
  };

  float sum = 0.0f;
  for (const Entry& entry : m_Entries)
    sum += fits(entry) ? entry.Weight : 0.0f;
  // With fitting weights 1 and 3 the sum is 4. A threshold of 2.5 passes over the first entry,
  // where the running sum is 1, and stops at the second, where it is 4.
  const float threshold = RandomBetween(0.0f, sum);
  knowledge.chosenGrenade = nullptr;
  sum = 0.0f;
  for (const Entry& entry : m_Entries)
  {
    if (!fits(entry))
      continue;
    sum += entry.Weight;
    // Stored before the comparison, so the last fitting entry stands even if the threshold is not
    // reached. If nothing fits, the null from above remains.
    knowledge.chosenGrenade = entry.grenade;
    if (sum >= threshold)
      return;
  }
}

void AIGrenadeSet::AddDebugLines(const AIContext& context) const
{
  for (const Entry& entry : m_Entries)
    context.debugMessages->AddLine(GetAIName(entry.grenade->type), VColorRef(255, 255, 255));
}

// Loading

static AIGrenadeSet::Entry ParseGrenadeSetEntry(AIDefinitionReader& reader, const TiXmlElement& element,
                                                const AIGrenadeSet& set)
{
  AIGrenadeSet::Entry entry;
  const VString name = reader.ReadText(element, "GrenadeDef");
  entry.grenade = g_GrenadeDefs.Find(name);
  // Entries are compared by type, not by name, so two definitions of one type clash too.
  if (!entry.grenade)
    reader.Fail(element, "unknown <GrenadeDef>: '%s'", name.AsChar());
  else if (std::ranges::any_of(set.m_Entries,
                               [&](const auto& other) { return other.grenade->type == entry.grenade->type; }))
    reader.Fail(element, "duplicate <GrenadeDef>: '%s'", name.AsChar());
  entry.MinDistanceToTarget = reader.ReadFloat(element, "MinDistanceToTarget");
  entry.MaxDistanceToTarget = reader.ReadFloat(element, "MaxDistanceToTarget");
  entry.Weight = reader.ReadFloat(element, "Weight");
  return entry;
}

bool AIGrenadeSets::LoadFromFile(VString& errorText)
{
  Clear();
  AIDefinitionReader reader(errorText);
  const TiXmlElement* element = reader.Load("AIDB/AIGrenadeSets.xml", "AIGrenadeSets");
  for (; element && reader.HasSucceeded(); element = element->NextSiblingElement())
  {
    if (std::string_view(element->Value()) != "AIGrenadeSet")
      continue;
    const VString name = reader.ReadAttribute(*element, "name");
    if (s_GrenadeSets.contains(name.View()))
      reader.Fail(*element, "duplicate <AIGrenadeSet>: '%s'", name.AsChar());
    AIGrenadeSet set;
    set.ChanceToUseGrenade = reader.ReadFloat(*element, "ChanceToUseGrenade");
    for (const TiXmlElement* child = element->FirstChildElement("Entry"); child && reader.HasSucceeded();
         child = child->NextSiblingElement("Entry"))
      set.m_Entries.push_back(ParseGrenadeSetEntry(reader, *child, set));
    // Sets read before a failure stay in the map although the function returns false.
    if (reader.HasSucceeded())
      s_GrenadeSets.emplace(name.View(), std::move(set));
  }
  return reader.HasSucceeded();
}

const AIGrenadeSet* AIGrenadeSets::Find(const char* name)
{
  const auto found = s_GrenadeSets.find(std::string_view(name));
  return found == s_GrenadeSets.end() ? nullptr : &found->second;
}

void AIGrenadeSets::Clear()
{
  s_GrenadeSets.clear();
}
