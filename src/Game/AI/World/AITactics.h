#pragma once

#include "Engine/Navigation/PathSearch.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <memory>
#include <vector>

class AIPositionSnapshot;
struct AIContext;
struct AIDebugTextLine;

// The role of a guard in a tactic.
enum AITacticRole : int
{
  kAITacticRole_None = 0,       // not involved, or not chosen
  kAITacticRole_Candidate = 1,  // may still be chosen
  kAITacticRole_Appointed = 2
};

// Lets several guards of a zone decide which of them does a job. It collects candidates for some seconds, searches the
// path of each to the target, and appoints the guard with the shortest one.
class AITacticInstance
{
public:
  explicit AITacticInstance(AITacticType type) : m_Type(type) {}
  virtual ~AITacticInstance() = default;
  AITacticType GetType() const { return m_Type; }

  // True if the guard takes part, whether it has just joined or was in before.
  virtual bool UpdateForAI(AIContext& ai) = 0;
  virtual void RemoveAI(AIContext& ai) = 0;
  virtual void Update() = 0;
  virtual void Serialize() = 0;  // reads or writes the state that the participants share, in the current save stream
  // Joins again after loading, in the old role; false if the instance is about something else.
  virtual bool Rejoin(AIContext& ai) = 0;
  virtual bool HasAIs() const = 0;
  virtual int GetNumAIs() const = 0;
  virtual void AddDebugText(std::vector<AIDebugTextLine>& lines) const = 0;

private:
  AITacticType m_Type;
};

using AITacticList = AIVector<std::unique_ptr<AITacticInstance>>;

// Returns the zone's instance of that type that accepts the guard. Creates one if necessary; null if that refuses the
// guard, too.
AITacticInstance* FindOrCreateTacticInstance(AITacticList& tactics, AIContext& ai, AITacticType type);
// Reads the tactic that a participant has saved, and lets the guard join. The first participant creates the instance.
AITacticInstance* RestoreTacticInstance(AITacticList& tactics, AIContext& ai, AITacticType type);
void UpdateTacticInstances(AITacticList& tactics);  // updates the instances and deletes those without participants
void AddTacticDebugText(std::vector<AIDebugTextLine>& lines, const AITacticList& tactics);

// Makes paths avoid a threat: at its position they are up to "ai_lkpAreaAvoidanceApproachFactor" times as expensive.
class ThreatAvoidanceSearchConfig : public SearchConfig
{
public:
  ThreatAvoidanceSearchConfig(const hkvVec3& center, float radius) : m_Center(center), m_Radius(radius) {}
  VSmartPtr<CompiledSearchConfig> compile() const override;

private:
  hkvVec3 m_Center;
  float m_Radius;
};

// Makes paths avoid other guards.
class AvoidOthersSearchConfig : public SearchConfig
{
public:
  explicit AvoidOthersSearchConfig(const AIPositionSnapshot& snapshot) : m_Snapshot(snapshot) {}
  VSmartPtr<CompiledSearchConfig> compile() const override;

private:
  const AIPositionSnapshot& m_Snapshot;  // must outlive the search
};
