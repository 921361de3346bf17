/*
 * Picks one guard out of several for a shared job by comparing path lengths, and supplies two cost
 * models that steer paths away from a threat or from other guards. A guard enters through
 * FindOrCreateTacticInstance, or through RestoreTacticInstance after loading;
 * UpdateTacticInstances then drives each instance until it has decided. The common base class
 * handles states, participants and asynchronous path jobs, while the two concrete tactics supply
 * the target and say where a guard's role is stored. The outcome is not returned but written as a
 * role into the guards' knowledge.
 */
#include "Game/AI/World/AITactics.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
// Base of tactics that appoint the guard with the shortest way to a target.
class AITacticInstance_SearchPathBase : public AITacticInstance
{
public:
  using AITacticInstance::AITacticInstance;
  ~AITacticInstance_SearchPathBase() override
  {
    for (Participant& participant : m_Participants)
      participant.job.reset();
  }

  bool UpdateForAI(AIContext& ai) override;
  void RemoveAI(AIContext& ai) override;
  void Update() override;
  // The participants are not saved here. Each guard joins again through Rejoin, which rebuilds the
  // list.
  void Serialize() override
  {
    SaveGameExchangeEnum(m_State);
    SaveGameExchangeFloat(m_Countdown);
  }
  bool Rejoin(AIContext& ai) override;
  bool HasAIs() const override { return !m_Participants.empty(); }
  int GetNumAIs() const override { return static_cast<int>(m_Participants.size()); }
  void AddDebugText(std::vector<AIDebugTextLine>& lines) const override;

protected:
  virtual void OnStart(AIContext& ai) = 0;                   // called with the first guard
  virtual bool OnJoin(AIContext& ai, bool asCandidate) = 0;  // returns false to refuse the guard
  virtual hkvVec3 GetTarget(const AIContext& ai) const = 0;  // the place whose distance is compared
  virtual AITacticRole GetRole(const AIContext& ai) const = 0;
  virtual bool IsAbout(const AIContext& ai) const = 0;  // true if the guard has noticed what this instance is about
  virtual void OnPassedOver(AIContext& ai) = 0;
  virtual void OnAppointed(AIContext& ai) = 0;

private:
  class MyComputePathDistanceJob : public AIAsyncJob
  {
  public:
    // Start and target are copied when the guard joins, so the distances compare where the guards
    // were at that moment; later movement does not count.
    MyComputePathDistanceJob(const AIContext& ai, const hkvVec3& target)
        : AIAsyncJob(ai),
          m_Start(ai.enemy->GetPosition()),
          m_Target(target)
    {}
    // Fills m_IsFound and m_Distance, which may be read once IsDone returns true.
    void Execute() override
    {
      constexpr float kSearchRadius = 800.0f;
      m_IsFound = SearchNavMeshPath(m_Start, m_Target, kSearchRadius, 0, nullptr, &m_Distance, SearchConfig());
    }
    VString GetName() const override { return "AITacticInstance_SearchPathBase::MyComputePathDistanceJob"; }

    bool m_IsFound = false;
    float m_Distance = 0.0f;

  private:
    hkvVec3 m_Start;
    hkvVec3 m_Target;
  };
  struct Participant
  {
    // Not owned. The guard must leave through RemoveAI before its context is destroyed, because
    // Decide and AddDebugText follow this pointer.
    AIContext* ai;
    XaitJobPtr<MyComputePathDistanceJob> job;  // null for a guard who is no candidate, and after the decision
  };
  // The states are passed in this order and never backwards: the first guard starts Collecting,
  // Update moves on to Evaluating when the time is up, and Decide ends in Decided.
  enum class State : int32_t
  {
    New,
    Collecting,
    Evaluating,
    Decided
  };

  void AddCandidate(AIContext& ai)
  {
    m_Participants.push_back({&ai, StartJob(std::make_unique<MyComputePathDistanceJob>(ai, GetTarget(ai)))});
  }
  auto FindParticipant(const AIContext& ai) { return std::ranges::find(m_Participants, &ai, &Participant::ai); }
  void Decide();

  State m_State = State::New;
  float m_Countdown = 0.0f;  // seconds for which further candidates are accepted
  AIVector<Participant> m_Participants;
};

bool AITacticInstance_SearchPathBase::UpdateForAI(AIContext& ai)
{
  constexpr float kCollectTime = 3.0f;
  // A guard may call this repeatedly; being in the list already, it gets neither a second entry
  // nor a second job.
  if (FindParticipant(ai) != m_Participants.end())
    return true;
  if (m_State == State::New)
  {
    OnStart(ai);
    m_Countdown = kCollectTime;
    m_State = State::Collecting;
    AddCandidate(ai);
    return true;
  }
  // Whoever comes after the collecting time still takes part, but without a job and thus without a
  // chance: with 3 seconds, a guard who joins after 2 is a candidate, one who joins after 4 is
  // not.
  const bool isCollecting = m_State == State::Collecting;
  if (!OnJoin(ai, isCollecting))
    return false;
  if (isCollecting)
    AddCandidate(ai);
  else
    m_Participants.push_back({&ai, nullptr});
  return true;
}

// After loading, the path of a candidate must be searched again.
bool AITacticInstance_SearchPathBase::Rejoin(AIContext& ai)
{
  if (!IsAbout(ai))
    return false;
  // GetRole reads the guard's knowledge, so that must have been loaded before. Path jobs are not
  // saved; a guard without the candidate role, or one whose tactic has already decided, needs
  // none.
  if (m_State != State::Decided && GetRole(ai) == kAITacticRole_Candidate)
    AddCandidate(ai);
  else
    m_Participants.push_back({&ai, nullptr});
  return true;
}

void AITacticInstance_SearchPathBase::RemoveAI(AIContext& ai)
{
  const auto participant = FindParticipant(ai);
  if (participant == m_Participants.end())
    return;
  // This also drops the guard's job, so that an evaluation no longer waits for it. The role in the
  // guard's knowledge stays as it is.
  m_Participants.erase(participant);
}

void AITacticInstance_SearchPathBase::Update()
{
  if (m_State == State::Collecting)
  {
    m_Countdown -= Vision::GetTimer()->GetTimeDifference();
    if (m_Countdown < 0.0f)
      m_State = State::Evaluating;
  }
  // A participant without a job has nothing to wait for and must count as ready, or a latecomer
  // would block the decision forever.
  const auto isReady = [](const Participant& participant) { return !participant.job || participant.job->IsDone(); };
  // Not an else branch: if all jobs are done when the time runs out, the decision falls in the
  // same update.
  if (m_State == State::Evaluating && std::ranges::all_of(m_Participants, isReady))
    Decide();
}

void AITacticInstance_SearchPathBase::Decide()
{
  AIContext* best = nullptr;
  float bestDistance = 0.0f;
  for (Participant& participant : m_Participants)
  {
    // Every participant first loses the candidate role, including the later winner. The
    // appointment must therefore come after the loop, or this call could overwrite it.
    OnPassedOver(*participant.ai);
    const MyComputePathDistanceJob* job = participant.job.get();
    // Guards without a path are skipped. The strict comparison favours the earlier participant on
    // a tie: distances of 900, 700 and 700 appoint the second guard.
    if (job && job->m_IsFound && (!best || job->m_Distance < bestDistance))
    {
      best = participant.ai;
      bestDistance = job->m_Distance;
    }
    // The job is released after its result has been copied; the local pointer must not be used
    // from here on.
    participant.job.reset();
  }
  if (best)
    OnAppointed(*best);
  // The decision is final even if no guard has a path. In that case nobody is appointed.
  m_State = State::Decided;
}

void AITacticInstance_SearchPathBase::AddDebugText(std::vector<AIDebugTextLine>& lines) const
{
  constexpr VColorRef kGrey(127, 127, 127), kCyan(0, 255, 255), kGreen(0, 255, 0), kBlue(0, 0, 255);
  for (const Participant& participant : m_Participants)
  {
    const int number = participant.ai->number;
    const MyComputePathDistanceJob* job = participant.job.get();
    // The order of the tests matters: the results of a job that is still running must not be read.
    // After the decision all guards show up here without a job.
    if (!job)
      lines.emplace_back(kGrey, "        AI #%2i: (job = NULL)", number);
    else if (!job->IsDone())
      lines.emplace_back(kCyan, "        AI #%2i: job is still running", number);
    else if (job->m_IsFound)
      lines.emplace_back(kGreen, "        AI #%2i: path = %f", number, job->m_Distance);
    else
      lines.emplace_back(kBlue, "        AI #%2i: no path found", number);
  }
}

// Appoints the guard who inspects a noise. There is one instance for each noise.
class InspectSuspiciousNoiseTactic : public AITacticInstance_SearchPathBase
{
public:
  InspectSuspiciousNoiseTactic() : AITacticInstance_SearchPathBase(kAITacticType_InspectSuspiciousNoise) {}
  void Serialize() override
  {
    AITacticInstance_SearchPathBase::Serialize();
    // Follows the shared state of the base class. After loading, Rejoin compares this ID with the
    // noise that the guard remembers.
    SaveGameExchangeInt(m_NoiseID);
  }

protected:
  void OnStart(AIContext& ai) override
  {
    // The noise of the first guard defines what this instance is about.
    m_NoiseID = GetNoise(ai).StimulusDebugID;
    ai.knowledge->inspectSuspiciousNoiseRole = kAITacticRole_Candidate;
  }
  bool OnJoin(AIContext& ai, bool asCandidate) override
  {
    // The refusal makes FindOrCreateTacticInstance try the next instance and finally create one,
    // so that guards who heard different noises are not compared with each other.
    if (!IsAbout(ai))
      return false;
    ai.knowledge->inspectSuspiciousNoiseRole = asCandidate ? kAITacticRole_Candidate : kAITacticRole_None;
    return true;
  }
  hkvVec3 GetTarget(const AIContext& ai) const override { return GetNoise(ai).pos; }
  AITacticRole GetRole(const AIContext& ai) const override { return ai.knowledge->inspectSuspiciousNoiseRole; }
  bool IsAbout(const AIContext& ai) const override { return GetNoise(ai).StimulusDebugID == m_NoiseID; }
  void OnPassedOver(AIContext& ai) override { ai.knowledge->inspectSuspiciousNoiseRole = kAITacticRole_None; }
  void OnAppointed(AIContext& ai) override { ai.knowledge->inspectSuspiciousNoiseRole = kAITacticRole_Appointed; }

private:
  static const AINoticedStimulus& GetNoise(const AIContext& ai) { return ai.knowledge->stimuli.suspiciousNoise; }

  int m_NoiseID = -1;
};

// Appoints the guard who inspects the last known position of the threat.
class LKPInspectorTactic : public AITacticInstance_SearchPathBase
{
public:
  LKPInspectorTactic() : AITacticInstance_SearchPathBase(kAITacticType_LKPInspector) {}

protected:
  void OnStart(AIContext& ai) override { ai.knowledge->lkpInspectorRole = kAITacticRole_Candidate; }
  bool OnJoin(AIContext& ai, bool asCandidate) override
  {
    ai.knowledge->lkpInspectorRole = asCandidate ? kAITacticRole_Candidate : kAITacticRole_None;
    return true;
  }
  // Each guard goes by its own belief, so the compared paths may lead to different places.
  hkvVec3 GetTarget(const AIContext& ai) const override { return ai.knowledge->believedThreat.position; }
  AITacticRole GetRole(const AIContext& ai) const override { return ai.knowledge->lkpInspectorRole; }
  // Accepts everyone, so one instance of this type serves the whole list.
  bool IsAbout(const AIContext&) const override { return true; }
  void OnPassedOver(AIContext& ai) override { ai.knowledge->lkpInspectorRole = kAITacticRole_None; }
  void OnAppointed(AIContext& ai) override { ai.knowledge->lkpInspectorRole = kAITacticRole_Appointed; }
};

std::unique_ptr<AITacticInstance> MakeTactic(AITacticType type)
{
  if (type == kAITacticType_InspectSuspiciousNoise)
    return std::make_unique<InspectSuspiciousNoiseTactic>();
  if (type == kAITacticType_LKPInspector)
    return std::make_unique<LKPInspectorTactic>();
  // Other types have no tactic here; both callers pass the null on.
  return nullptr;
}
}

// The zone's tactics

AITacticInstance* FindOrCreateTacticInstance(AITacticList& tactics, AIContext& ai, AITacticType type)
{
  for (const std::unique_ptr<AITacticInstance>& tactic : tactics)
  {
    // UpdateForAI is more than a test: it lets the guard join. The type must therefore be compared
    // first.
    if (tactic->GetType() == type && tactic->UpdateForAI(ai))
      return tactic.get();
  }
  std::unique_ptr<AITacticInstance> tactic = MakeTactic(type);
  if (!tactic || !tactic->UpdateForAI(ai))
    return nullptr;
  // The instance enters the list after it has accepted the guard, so a refused one is simply
  // destroyed. The list holds pointers, so the returned address survives when the list grows.
  return tactics.emplace_back(std::move(tactic)).get();
}

AITacticInstance* RestoreTacticInstance(AITacticList& tactics, AIContext& ai, AITacticType type)
{
  std::unique_ptr<AITacticInstance> saved = MakeTactic(type);
  if (!saved)
    return nullptr;
  // Every participant has saved its own copy of the shared state. It must be read even if an
  // instance already exists, or the rest of the stream would be read from the wrong place. Of
  // three guards with the same noise, the first one's copy becomes the instance, and the copies of
  // the other two are discarded.
  saved->Serialize();
  for (const std::unique_ptr<AITacticInstance>& tactic : tactics)
  {
    if (tactic->GetType() == type && tactic->Rejoin(ai))
      return tactic.get();
  }
  return saved->Rejoin(ai) ? tactics.emplace_back(std::move(saved)).get() : nullptr;
}

void UpdateTacticInstances(AITacticList& tactics)
{
  // Runs before the updates, so that no instance decides without participants. An instance lives
  // on at least as long as one guard takes part.
  std::erase_if(tactics, [](const std::unique_ptr<AITacticInstance>& tactic) { return !tactic->HasAIs(); });
  for (const std::unique_ptr<AITacticInstance>& tactic : tactics)
    tactic->Update();
}

void AddTacticDebugText(std::vector<AIDebugTextLine>& lines, const AITacticList& tactics)
{
  lines.emplace_back(kDebugWhite, "--- %u tactic instances ---", static_cast<unsigned int>(tactics.size()));
  for (const std::unique_ptr<AITacticInstance>& tactic : tactics)
  {
    lines.emplace_back(kDebugWhite, "    %s (%i entities)", GetAIName(tactic->GetType()), tactic->GetNumAIs());
    tactic->AddDebugText(lines);
  }
}

// Searches with a taste

namespace
{
class ThreatAvoidanceCompiledSearchConfig : public CompiledSearchConfig
{
public:
  ThreatAvoidanceCompiledSearchConfig(const hkvVec3& center, float radius) : m_Center(center), m_Radius(radius) {}
  float computeEdgeCosts(const NavMeshNode& from, const NavMeshNode& to, float costSoFar) const override
  {
    // Scales the normal cost by the mean factor of both ends. An edge from a node with factor 4 to
    // one outside the radius, with factor 1, costs 2.5 times as much.
    return CompiledSearchConfig::computeEdgeCosts(from, to, costSoFar) *
           (GetFactor(from.middle) + GetFactor(to.middle)) * 0.5f;
  }

private:
  float GetFactor(const hkvVec3& point) const
  {
    const float distance = point.GetDistanceTo(m_Center);
    // Also keeps a radius of 0 from reaching the division below, as no distance is less than 0.
    if (distance >= m_Radius)
      return 1.0f;
    // Falls linearly from the full factor at the centre to 1 at the edge. With a factor of 5 and a
    // radius of 1000, a distance of 250 gives (750 * 5 + 250) / 1000 = 4.
    return ((m_Radius - distance) * ai_lkpAreaAvoidanceApproachFactor + distance) / m_Radius;
  }

  hkvVec3 m_Center;
  float m_Radius;
};

class AvoidOthersCompiledSearchConfig : public CompiledSearchConfig
{
public:
  explicit AvoidOthersCompiledSearchConfig(const AIPositionSnapshot& snapshot) : m_Snapshot(snapshot) {}
  float computeEdgeCosts(const NavMeshNode& from, const NavMeshNode& to, float costSoFar) const override
  {
    constexpr float kFactorNearOthers = 50.0f;
    const float cost = CompiledSearchConfig::computeEdgeCosts(from, to, costSoFar);
    // The edge becomes expensive, not forbidden: a guard still squeezes past others where there is
    // no other way, but prefers a detour that costs less than 50 times as much.
    return m_Snapshot.IsSegmentNearOthers(to.middle, from.middle) ? cost * kFactorNearOthers : cost;
  }

private:
  const AIPositionSnapshot& m_Snapshot;
};
}

VSmartPtr<CompiledSearchConfig> ThreatAvoidanceSearchConfig::compile() const
{
  // Centre and radius are copied, so the compiled object does not depend on this one.
  return new ThreatAvoidanceCompiledSearchConfig(m_Center, m_Radius);
}

VSmartPtr<CompiledSearchConfig> AvoidOthersSearchConfig::compile() const
{
  // Passes on the reference, not a copy, so the snapshot must exist for as long as the compiled
  // object is in use.
  return new AvoidOthersCompiledSearchConfig(m_Snapshot);
}
