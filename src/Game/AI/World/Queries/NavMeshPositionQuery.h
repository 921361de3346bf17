#pragma once

#include "Engine/Navigation/NavMesh.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"

#include <memory>

class AICoverIndex;
struct AICoverSpot;

// A position that is being rated.
struct AINavMeshCandidate
{
  hkvVec3 position;
  const AICoverSpot* cover = nullptr;  // null for open ground
  float travelDistance = 0.0f;         // length of the path on the navigation mesh
  bool isOnOwnNode = false;            // the guard stands on the same node
  uint32_t sector = 0;                 // sector of the navigation mesh
};

struct AINavMeshRating
{
  enum Status
  {
    Rated = 1,
    Rejected = 2,
    DeadEnd = 3  // the candidate is rejected, and all positions that can only be reached past it
  };
  Status status = Rated;
  float score = 0.0f;  // higher is better
};

// One criterion for comparing positions. The constructor runs on the main thread and copies the necessary data; the
// other functions run on a worker.
class AINavMeshPositionEvaluator
{
public:
  virtual ~AINavMeshPositionEvaluator() = default;
  virtual AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const = 0;
  // Expensive, so it is called only for the best candidates.
  virtual bool BinaryTest(const AINavMeshCandidate&) const { return true; }
};
std::unique_ptr<AINavMeshPositionEvaluator> CreateNavMeshPositionEvaluator(AINavMeshPositionEvaluatorType type,
                                                                           const AIContext& ai);

// Finds the best position for a guard. It visits the nodes of the navigation mesh in order of their distance, rates the
// centre of every node and the covers on it, and takes the best candidate that passes all binary tests.
class AIAsyncJob_NavMeshPositionQuery : public AIAsyncJob
{
public:
  // With binaryTestsOnly, the query finds nothing if the guard's present position passes every test.
  AIAsyncJob_NavMeshPositionQuery(const AIContext& ai, const std::vector<AINavMeshPositionEvaluatorType>& evaluators,
                                  bool binaryTestsOnly);
  ~AIAsyncJob_NavMeshPositionQuery() override;
  void Execute() override;
  bool IsHighPriority() const override { return false; }
  VString GetName() const override;

  // Results
  bool m_IsFound = false;
  hkvVec3 m_ResultPosition;
  AICoverSpot* GetResultCover() const;  // null for open ground, or if the cover no longer exists
  bool m_IsCurrentPositionRejected = false;

private:
  struct Evaluator
  {
    AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const;  // also measures the evaluator's time

    AINavMeshPositionEvaluatorType type;
    std::unique_ptr<AINavMeshPositionEvaluator> evaluator;
  };
  struct RatedCandidate
  {
    AINavMeshCandidate candidate;
    float total;
  };

  float RateCurrentPosition();
  void WalkMesh(const NavMeshContainer& mesh, float minimum);
  bool RateNode(const NavMeshNode& node, float travelDistance, float minimum);
  void CollectCandidates(const NavMeshNode& node, std::vector<AINavMeshCandidate>& candidates) const;
  AINavMeshRating Rate(const AINavMeshCandidate& candidate) const;
  bool PassesBinaryTests(const AINavMeshCandidate& candidate) const;
  bool IsBlacklisted(const hkvVec3& position) const;
  void ShowRating(const AINavMeshCandidate& candidate, const AINavMeshRating& rating) const;
  void ChooseResult();

  hkvVec3 m_Position;
  GlobalNodeID m_StartNode;  // invalid when the guard is not near the mesh
  GlobalNodeID m_OwnNode;
  std::vector<hkvVec3> m_Blacklist;
  bool m_BinaryTestsOnly;
  std::vector<Evaluator> m_Evaluators;
  std::shared_ptr<const AICoverIndex> m_Covers;  // null if no covers are wanted
  std::shared_ptr<const AICoverSpot> m_CurrentCover;
  int m_Number;

  std::vector<RatedCandidate> m_Candidates;  // candidates that are better than the present position
  const AICoverSpot* m_ResultCover = nullptr;
};

void RegisterNavMeshPositionConsoleVariables();
