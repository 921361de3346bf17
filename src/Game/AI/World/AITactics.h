#pragma once

#include "Engine/Navigation/PathSearch.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <memory>
#include <vector>

class AIPositionSnapshot;
struct AIContext;
struct AIDebugTextLine;

// A guard's part in a tactic.
enum AITacticRole : int
{
  kAITacticRole_None = 0,       // not involved, or passed over
  kAITacticRole_Candidate = 1,  // the competition is still running
  kAITacticRole_Appointed = 2
};

// Lets several guards of a zone settle who of them does a job. It collects them for some seconds, searches the path of
// each to the spot, and appoints the one with the shortest.
class AITacticInstance
{
public:
  explicit AITacticInstance(AITacticType type) : m_Type(type) {}
  virtual ~AITacticInstance() = default;
  AITacticType GetType() const { return m_Type; }

  virtual bool UpdateForAI(AIContext& ai) = 0;  // true when the guard takes part, already or from now on
  virtual void RemoveAI(AIContext& ai) = 0;
  virtual void Update() = 0;
  virtual void Serialize() = 0;            // what its participants share, through the current save stream
  virtual bool Rejoin(AIContext& ai) = 0;  // after a load, in the part it had; false when it is about something else
  virtual bool HasAIs() const = 0;
  virtual int GetNumAIs() const = 0;
  virtual void AddDebugText(std::vector<AIDebugTextLine>& lines) const = 0;

private:
  AITacticType m_Type;
};

using AITacticList = AIVector<std::unique_ptr<AITacticInstance>>;

// The zone's instance of that type that accepts the guard, else a new one; null when none does.
AITacticInstance* FindOrCreateTacticInstance(AITacticList& tactics, AIContext& ai, AITacticType type);
// Reads what a participant has saved of its instance. The first one of an instance brings it back.
AITacticInstance* RestoreTacticInstance(AITacticList& tactics, AIContext& ai, AITacticType type);
void UpdateTacticInstances(AITacticList& tactics);  // deletes those that everybody has left
void AddTacticDebugText(std::vector<AIDebugTextLine>& lines, const AITacticList& tactics);

// Makes paths keep clear of a threat: up to "ai_lkpAreaAvoidanceApproachFactor" times as expensive at the centre.
class ThreatAvoidanceSearchConfig : public SearchConfig
{
public:
  ThreatAvoidanceSearchConfig(const hkvVec3& center, float radius) : m_Center(center), m_Radius(radius) {}
  VSmartPtr<CompiledSearchConfig> compile() const override;

private:
  hkvVec3 m_Center;
  float m_Radius;
};

// Makes paths keep clear of other guards.
class AvoidOthersSearchConfig : public SearchConfig
{
public:
  explicit AvoidOthersSearchConfig(const AIPositionSnapshot& snapshot) : m_Snapshot(snapshot) {}
  VSmartPtr<CompiledSearchConfig> compile() const override;

private:
  const AIPositionSnapshot& m_Snapshot;  // must outlive the search
};
