#include "Game/AI/BehaviorTree/AIGates.h"

void AIRegulator::Create(const AIString& name, AIRegulatorMap& regulators, int maxEntities)
{
  regulators[name] = std::make_unique<AIRegulator>(maxEntities);
}

void AIGate::Create(const AIString& name, AIGateMap& gates)
{
  gates[name] = std::make_unique<AIGate>();
}

void AIGateSync::Create(const AIString& name, AIGateSyncMap& gateSyncs, const AIGate& gate1, const AIGate& gate2)
{
  gateSyncs[name] = std::make_unique<AIGateSync>(gate1, gate2);
}

void AIGateSync::RefreshAll(AIGateSyncMap& gateSyncs)
{
  for (auto& [name, gateSync] : gateSyncs)
    gateSync->Refresh();
}

// TODO(ai): append a header and a line for each object, in white.
void AIRegulator::DumpAll(const AIRegulatorMap&, std::vector<AIDebugTextLine>&) {}
void AIGate::DumpAll(const AIGateMap&, std::vector<AIDebugTextLine>&) {}
void AIGateSync::DumpAll(const AIGateSyncMap&, std::vector<AIDebugTextLine>&) {}
