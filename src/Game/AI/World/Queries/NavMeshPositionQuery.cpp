/*
 * Searches the navigation mesh for a better place for one guard. The constructor copies or shares
 * what the search needs from the AI context, and Execute does the work. It first rates the present
 * position, which sets the score to beat, then walks the mesh outwards from the guard's node and
 * collects the candidates above that score. Finally it runs the costly binary tests on them, best
 * first. The results are meaningful only after Execute, and m_IsFound stays false when no better
 * place passes.
 */
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Queries/NavMeshBlacklist.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>
#include <array>
#include <queue>

// Console

static constexpr int kEvaluatorCount = kAICount<AINavMeshPositionEvaluatorType>;
// One weight per evaluator type, indexed by the enum value. The console variables registered below
// refer to these elements, so the array has to live as long as they do.
static std::array<float, kEvaluatorCount> g_EvaluatorWeights = [] {
  std::array<float, kEvaluatorCount> weights;
  weights.fill(1.0f);
  return weights;
}();
static float ai_navMeshPosition_currentPositionStickyness = 1.2f;
static int ai_navMeshPositionScoring_aiDebugUniqueID = -1;
static float ai_navMeshPositionScoring_debugDuration = -1.0f;

void RegisterNavMeshPositionConsoleVariables()
{
  for (int i = 0; i < kEvaluatorCount; ++i)
  {
    const VString name =
        FormatString("ai_navMeshPositionEvaluatorWeight_%s", GetAIName(static_cast<AINavMeshPositionEvaluatorType>(i)));
    new ConsoleFloatVariable(g_EvaluatorWeights[static_cast<size_t>(i)], name.AsChar(), "", 0.0f);
  }
  new ConsoleFloatVariable(ai_navMeshPosition_currentPositionStickyness, "ai_navMeshPosition_currentPositionStickyness",
                           "", 0.0f);
  new ConsoleIntVariable(ai_navMeshPositionScoring_aiDebugUniqueID, "ai_navMeshPositionScoring_aiDebugUniqueID",
                         "show nav-mesh evaluation scores for AI with this debug ID");
  new ConsoleFloatVariable(ai_navMeshPositionScoring_debugDuration, "ai_navMeshPositionScoring_debugDuration",
                           "let debug infos of nav-mesh position scoring stay this long in the world");
}

// The question

static GlobalNodeID FindNodeNear(const hkvVec3& position, float radius)
{
  // Without a mesh, or when the search finds no node within the radius, the ID is expected to be
  // invalid; Execute checks this for the start node before it searches.
  const NavMeshContainer* mesh = GetSceneNavMesh();
  return mesh ? mesh->searchNearestPoint(position, radius).node : GlobalNodeID();
}

AIAsyncJob_NavMeshPositionQuery::AIAsyncJob_NavMeshPositionQuery(
    const AIContext& ai, const std::vector<AINavMeshPositionEvaluatorType>& evaluators, bool binaryTestsOnly)
    : AIAsyncJob(ai),
      m_Position(ai.enemy->GetPosition()),
      m_StartNode(FindNodeNear(m_Position, 200.0f)),
      m_OwnNode(FindNodeNear(m_Position, 1000.0f)),
      m_Blacklist(ai.navMeshBlacklist->GetPositions()),
      m_BinaryTestsOnly(binaryTestsOnly),
      m_Number(ai.number)
{
  // The order given by the caller is kept. Rate stops at the first evaluator that doesn't return a
  // score, so evaluators that reject cheaply save time when they come early.
  for (const AINavMeshPositionEvaluatorType type : evaluators)
    m_Evaluators.push_back({type, CreateNavMeshPositionEvaluator(type, ai)});
  // Shared ownership keeps the spot alive for the job even if its cover drops it in the meantime.
  if (const AICoverSpot* cover = ai.knowledge->location.coverSpot.Get())
    m_CurrentCover = cover->shared_from_this();
  // The index is fetched only if covers are to be rated; otherwise m_Covers stays null and the
  // walk looks at the centres of the nodes alone.
  if (ai.zone && std::ranges::find(evaluators, kAINavMeshPositionEvaluatorType_Cover) != evaluators.end())
    m_Covers = ai.zone->covers->GetIndex();
}

AIAsyncJob_NavMeshPositionQuery::~AIAsyncJob_NavMeshPositionQuery() = default;

VString AIAsyncJob_NavMeshPositionQuery::GetName() const
{
  return FormatString("AIAsyncJob_NavMeshPositionQuery [AI #%i]", m_Number);
}

// Ratings

AINavMeshRating AIAsyncJob_NavMeshPositionQuery::Evaluator::Evaluate(const AINavMeshCandidate& candidate) const
{
  const VProfilingScope profiling(g_AIProfiling.navMeshPositionEvaluators[type]);
  return evaluator->Evaluate(candidate);
}

// Returns the weighted sum of all scores. Stops at the first evaluator that rejects the candidate.
AINavMeshRating AIAsyncJob_NavMeshPositionQuery::Rate(const AINavMeshCandidate& candidate) const
{
  float total = 0.0f;
  for (const Evaluator& entry : m_Evaluators)
  {
    const AINavMeshRating rating = entry.Evaluate(candidate);
    // The partial total is returned as well, but it serves only the debug display, as RateNode
    // ignores the score of a candidate that isn't rated.
    if (rating.status != AINavMeshRating::Rated)
      return {rating.status, total};
    total += g_EvaluatorWeights[entry.type] * rating.score;
  }
  return {AINavMeshRating::Rated, total};
}

bool AIAsyncJob_NavMeshPositionQuery::PassesBinaryTests(const AINavMeshCandidate& candidate) const
{
  return std::ranges::all_of(m_Evaluators,
                             [&](const Evaluator& entry) { return entry.evaluator->BinaryTest(candidate); });
}

bool AIAsyncJob_NavMeshPositionQuery::IsBlacklisted(const hkvVec3& position) const
{
  return std::ranges::any_of(
      m_Blacklist, [&](const hkvVec3& entry) { return entry.GetDistanceTo(position) <= ai_navMeshBlacklistRadius; });
}

// The search

void AIAsyncJob_NavMeshPositionQuery::Execute()
{
  const VProfilingScope profiling(g_AIProfiling.navMeshNodeQuery);
  const NavMeshContainer* mesh = GetSceneNavMesh();
  if (!mesh || !m_StartNode.IsValid())
    return;
  const float minimum = RateCurrentPosition();
  // The present position is good enough, so the walk is saved and m_IsFound stays false.
  if (m_BinaryTestsOnly && !m_IsCurrentPositionRejected)
    return;
  WalkMesh(*mesh, minimum);
  ChooseResult();
}

// Returns the score that another position must exceed. A guard that already stands at a dead end may stay there.
float AIAsyncJob_NavMeshPositionQuery::RateCurrentPosition()
{
  const AINavMeshCandidate current{m_Position, m_CurrentCover.get(), 0.0f, true, m_StartNode.GetSectorIndex()};
  float total = 0.0f;
  for (const Evaluator& entry : m_Evaluators)
  {
    const AINavMeshRating rating = entry.Evaluate(current);
    // A dead end neither rejects the present position nor adds to its total. All evaluators are
    // asked even after a rejection.
    m_IsCurrentPositionRejected |= rating.status == AINavMeshRating::Rejected;
    if (rating.status == AINavMeshRating::Rated)
      total += g_EvaluatorWeights[entry.type] * rating.score;
  }
  // The binary tests are skipped if the position is already rejected.
  m_IsCurrentPositionRejected = m_IsCurrentPositionRejected || !PassesBinaryTests(current);
  // A present total of 2 with the default stickiness of 1.2 means that another place must score
  // more than 2.4, which stops guards from wandering between places of similar value. A rejected
  // position lowers the bar to 0.
  return m_IsCurrentPositionRejected ? 0.0f : ai_navMeshPosition_currentPositionStickyness * total;
}

// Visits the nodes in order of their distance and collects the candidates that score more than the minimum.
void AIAsyncJob_NavMeshPositionQuery::WalkMesh(const NavMeshContainer& mesh, float minimum)
{
  struct Entry
  {
    float distance;
    uint32_t order;  // of nodes at equal distance, the one found first comes first
    const NavMeshNode* node;
    bool operator<(const Entry& other) const  // std::priority_queue returns the greatest element first
    {
      return distance != other.distance ? distance > other.distance : order > other.order;
    }
  };
  std::priority_queue<Entry> frontier;
  std::vector<bool> isKnown(mesh.GetNodes().size(), false);
  uint32_t count = 0;
  const auto add = [&](const NavMeshNode* node, float distance) {
    if (!node || isKnown[mesh.GetIndex(node->id)])
      return;
    // Marking a node when it is queued, not when it is visited, puts it in the queue at most once,
    // so the walk ends even though neighbours refer to each other.
    isKnown[mesh.GetIndex(node->id)] = true;
    frontier.push({distance, count++, node});
  };

  // The distance counts from the middle of the start node, not from the guard's exact position. If
  // the mesh no longer has that node, the add does nothing and the walk ends at once.
  add(mesh.FindNode(m_StartNode), 0.0f);
  while (!frontier.empty())
  {
    const auto [distance, order, node] = frontier.top();
    frontier.pop();
    // The neighbours of a dead end aren't queued from here, but another path may still reach them.
    if (!RateNode(*node, distance, minimum))
      continue;
    for (const GlobalNodeID id : node->neighbours)
    {
      // Path lengths are sums of the steps between node middles: two steps of 300 and 200 give the
      // second neighbour a distance of 500.
      if (const NavMeshNode* neighbour = mesh.FindNode(id))
        add(neighbour, distance + node->middle.GetDistanceTo(neighbour->middle));
    }
  }
}

void AIAsyncJob_NavMeshPositionQuery::CollectCandidates(const NavMeshNode& node,
                                                        std::vector<AINavMeshCandidate>& candidates) const
{
  // Only position and cover are set here; RateNode fills in the remaining fields before it rates
  // the candidate.
  candidates.push_back({NavMeshSector::getNodeMiddlePoint(node)});
  if (!m_Covers)
    return;
  std::vector<const AICoverSpot*> covers;
  m_Covers->GetSpotsOnNode(node.id, covers);
  for (const AICoverSpot* cover : covers)
    candidates.push_back({cover->position, cover});
}

// Rates the positions on a node. Returns false if the search must not continue beyond it.
bool AIAsyncJob_NavMeshPositionQuery::RateNode(const NavMeshNode& node, float travelDistance, float minimum)
{
  constexpr float kLeastMove = 50.0f;  // centimetres; a shorter move isn't worth while
  std::vector<AINavMeshCandidate> candidates;
  CollectCandidates(node, candidates);
  bool isDeadEnd = false;
  for (AINavMeshCandidate& candidate : candidates)
  {
    if (IsBlacklisted(candidate.position))
      continue;
    // A cover gets the distance of its node, without the last stretch from the node's middle to
    // the spot.
    candidate.travelDistance = travelDistance;
    candidate.isOnOwnNode = node.id == m_OwnNode;
    candidate.sector = node.id.GetSectorIndex();
    const AINavMeshRating rating = Rate(candidate);
    isDeadEnd = rating.status == AINavMeshRating::DeadEnd;
    if (rating.status == AINavMeshRating::Rated && rating.score > minimum &&
        candidate.position.GetDistanceTo(m_Position) > kLeastMove)
      m_Candidates.push_back({candidate, rating.score});
    ShowRating(candidate, rating);
  }
  return !isDeadEnd;
}

void AIAsyncJob_NavMeshPositionQuery::ShowRating(const AINavMeshCandidate& candidate,
                                                 const AINavMeshRating& rating) const
{
  constexpr VColorRef kGreen(0, 255, 0), kBlue(0, 0, 255), kBlack(0, 0, 0);
  // A negative duration, the default, turns the display off. The text also appears for candidates
  // without a full rating: blue for rejected ones, black for dead ends.
  if (ai_navMeshPositionScoring_debugDuration < 0.0f || m_Number != ai_navMeshPositionScoring_aiDebugUniqueID)
    return;
  const VColorRef color = rating.status == AINavMeshRating::Rated      ? kGreen
                          : rating.status == AINavMeshRating::Rejected ? kBlue
                                                                       : kBlack;
  GetDebugPrimitives().AddTextEx(FormatString("%f", rating.score), candidate.position, color,
                                 ai_navMeshPositionScoring_debugDuration);
}

// The binary tests cast rays, so only the best candidates are tested, until one passes.
void AIAsyncJob_NavMeshPositionQuery::ChooseResult()
{
  // The candidates were collected in the order of the walk, and the stable sort keeps that order
  // among equal totals, so the one visited earlier is tested first.
  std::ranges::stable_sort(m_Candidates, std::greater(), &RatedCandidate::total);
  const auto best = std::ranges::find_if(
      m_Candidates, [&](const RatedCandidate& candidate) { return PassesBinaryTests(candidate.candidate); });
  if (best == m_Candidates.end())
    return;
  m_IsFound = true;
  m_ResultPosition = best->candidate.position;
  // A plain pointer is enough because the index in m_Covers owns the spot and lives as long as
  // this job.
  m_ResultCover = best->candidate.cover;
}

AICoverSpot* AIAsyncJob_NavMeshPositionQuery::GetResultCover() const
{
  // AICover::DestroySpots clears the spot's cover pointer, which is how a result that became
  // outdated after the search is noticed here.
  return m_ResultCover && m_ResultCover->cover ? const_cast<AICoverSpot*>(m_ResultCover) : nullptr;
}
