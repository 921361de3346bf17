#pragma once

#include "Game/AI/local/AIMemory/AIMemAlloc.h"
#include "Game/App/IntrusiveList.h"

#include <algorithm>
#include <memory>

class AIGate;
class AIGateSync;
class AIRegulator;
struct AIContext;
struct AIDebugTextLine;

// Regulators, gates and gate-syncs let the guards of a zone act together without knowing one another. The library of
// behaviour trees declares them, and each AI zone owns one object for every declared name. Main thread only.
using AIRegulatorMap = AIMap<AIString, std::unique_ptr<AIRegulator>>;
using AIGateMap = AIMap<AIString, std::unique_ptr<AIGate>>;
using AIGateSyncMap = AIMap<AIString, std::unique_ptr<AIGateSync>>;

// A set of guards that are running the same branch.
class AIEntitySet
{
public:
  void Enter(AIContext& ai) { m_Entities.insert(&ai); }  // no effect if the guard is inside already
  void Leave(AIContext& ai) { m_Entities.erase(&ai); }
  bool Contains(const AIContext& ai) const { return std::ranges::find(m_Entities, &ai) != m_Entities.end(); }
  int GetCount() const { return static_cast<int>(m_Entities.size()); }

private:
  AISet<AIContext*> m_Entities;
};

// Limits the number of guards that run the branches it decorates.
class AIRegulator : public AIEntitySet
{
public:
  explicit AIRegulator(int maxEntities) : m_MaxEntities(maxEntities) {}
  static void Create(const AIString& name, AIRegulatorMap& regulators, int maxEntities);
  static void DestroyAll(AIRegulatorMap& regulators) { regulators.clear(); }
  static void DumpAll(const AIRegulatorMap& regulators, std::vector<AIDebugTextLine>& lines);

  int GetMaxEntities() const { return m_MaxEntities; }

private:
  int m_MaxEntities;
};

// Counts the guards that are running a branch, so that conditions of other guards can test the number.
class AIGate : public AIEntitySet
{
public:
  static void Create(const AIString& name, AIGateMap& gates);
  static void DestroyAll(AIGateMap& gates) { gates.clear(); }
  static void DumpAll(const AIGateMap& gates, std::vector<AIDebugTextLine>& lines);

  IntrusiveList m_References{this};  // links of the conditions that test this gate
};

// Tells whether two gates held the same number of guards at the last update of the zone.
class AIGateSync
{
public:
  AIGateSync(const AIGate& gate1, const AIGate& gate2) : m_Gate1(gate1), m_Gate2(gate2) { Refresh(); }
  static void Create(const AIString& name, AIGateSyncMap& gateSyncs, const AIGate& gate1, const AIGate& gate2);
  static void RefreshAll(AIGateSyncMap& gateSyncs);  // called once in every update of the zone
  // Must be called before the gates are destroyed.
  static void DestroyAll(AIGateSyncMap& gateSyncs) { gateSyncs.clear(); }
  static void DumpAll(const AIGateSyncMap& gateSyncs, std::vector<AIDebugTextLine>& lines);

  bool IsInSync() const { return m_IsInSync; }
  IntrusiveList m_References{this};

private:
  void Refresh() { m_IsInSync = m_Gate1.GetCount() == m_Gate2.GetCount(); }

  const AIGate& m_Gate1;
  const AIGate& m_Gate2;
  bool m_IsInSync;
};
