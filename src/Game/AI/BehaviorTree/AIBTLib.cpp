#include "Game/AI/BehaviorTree/AIBTLib.h"

static AIBTLib* g_Lib = nullptr;

AIBTLib::AIBTLib()
{
  g_Lib = this;
}

AIBTLib::~AIBTLib()
{
  g_Lib = nullptr;
}

AIBTLib* AIBTLib::Get()
{
  return g_Lib;
}

// TODO(ai): read the files.
bool AIBTLib::LoadFromFile(VString&)
{
  return true;
}

void AIBTLib::CreateRegulators(AIRegulatorMap& regulators) const
{
  for (const auto& [name, maxEntities] : m_Regulators)
    AIRegulator::Create(name, regulators, maxEntities);
}

void AIBTLib::CreateGates(AIGateMap& gates) const
{
  for (const AIString& name : m_Gates)
    AIGate::Create(name, gates);
}

void AIBTLib::CreateGateSyncs(AIGateMap& gates, AIGateSyncMap& gateSyncs) const
{
  for (const auto& [name, gateNames] : m_GateSyncs)
  {
    const AIGate* gate1 = AIFindByName(gateNames.first, gates);
    const AIGate* gate2 = AIFindByName(gateNames.second, gates);
    if (gate1 && gate2)
      AIGateSync::Create(name, gateSyncs, *gate1, *gate2);
  }
}

// TODO(ai): register the commands.
void RegisterAIBTLibConsole() {}
