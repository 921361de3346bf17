/*
 * Creates, refreshes and prints the regulators, gates and gate-syncs that a zone keeps in maps by
 * name. Guards enter and leave the gates elsewhere; RefreshAll() then compares the counts of each
 * pair and stores the result for the conditions to read. Gates must exist before the gate-syncs
 * that refer to them.
 */
#include "Game/AI/BehaviorTree/AIGates.h"

#include "Game/AI/AIDebug.h"

static constexpr VColorRef kDumpColor{255, 255, 255};

// Regulators

void AIRegulator::Create(const AIString& name, AIRegulatorMap& regulators, int maxEntities)
{
  regulators[name] = std::make_unique<AIRegulator>(maxEntities);
}

void AIRegulator::DumpAll(const AIRegulatorMap& regulators, std::vector<AIDebugTextLine>& lines)
{
  lines.emplace_back(kDumpColor, "--- %u regulators ---", static_cast<unsigned int>(regulators.size()));
  for (const auto& [name, regulator] : regulators)
    lines.emplace_back(kDumpColor, "Regulator %s: %i entities", name.c_str(), regulator->GetCount());
}

// Gates

void AIGate::Create(const AIString& name, AIGateMap& gates)
{
  // Reusing a name destroys the earlier gate. A gate-sync holds plain references to its gates, so
  // one built on the old gate would be left dangling.
  gates[name] = std::make_unique<AIGate>();
}

void AIGate::DumpAll(const AIGateMap& gates, std::vector<AIDebugTextLine>& lines)
{
  lines.emplace_back(kDumpColor, "--- %u gates ---", static_cast<unsigned int>(gates.size()));
  for (const auto& [name, gate] : gates)
    lines.emplace_back(kDumpColor, "Gate %s: %i entities", name.c_str(), gate->GetCount());
}

// Gate-syncs

void AIGateSync::Create(const AIString& name, AIGateSyncMap& gateSyncs, const AIGate& gate1, const AIGate& gate2)
{
  gateSyncs[name] = std::make_unique<AIGateSync>(gate1, gate2);
}

void AIGateSync::RefreshAll(AIGateSyncMap& gateSyncs)
{
  for (auto& [name, gateSync] : gateSyncs)
    gateSync->Refresh();
}

void AIGateSync::DumpAll(const AIGateSyncMap& gateSyncs, std::vector<AIDebugTextLine>& lines)
{
  lines.emplace_back(kDumpColor, "--- %u gate-syncs ---", static_cast<unsigned int>(gateSyncs.size()));
  // The flag dates from the last refresh but the counts are current, so a line such as "IN SYNC [2
  // - 3]" is possible.
  for (const auto& [name, gateSync] : gateSyncs)
    lines.emplace_back(kDumpColor, "GateSync %s: %s [%i - %i]", name.c_str(),
                       gateSync->IsInSync() ? "IN SYNC" : "NOT IN SYNC", gateSync->m_Gate1.GetCount(),
                       gateSync->m_Gate2.GetCount());
}
