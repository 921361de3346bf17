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
  float travelDistance = 0.0f;         // over the navigation mesh
  bool isOnOwnNode = false;            // the guard stands on the same node
  uint32_t sector = 0;                 // of the navigation mesh
};

struct AINavMeshRating
{
  enum Status
  {
    Rated = 1,
    Rejected = 2,
    DeadEnd = 3  // rejected, and so is everything that can only be reached past it
  };
  Status status = Rated;
  float score = 0.0f;  // higher is better
};

// One of the aspects under which positions are compared. It copies what it needs when it is created, on the main
// thread; the rest runs on a worker.
class AINavMeshPositionEvaluator
{
public:
  virtual ~AINavMeshPositionEvaluator() = default;
  virtual AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const = 0;
  virtual bool BinaryTest(const AINavMeshCandidate&) const { return true; }  // expensive; only for the best candidates
};
std::unique_ptr<AINavMeshPositionEvaluator> CreateNavMeshPositionEvaluator(AINavMeshPositionEvaluatorType type,
                                                                           const AIContext& ai);

// Finds the best place to stand around a guard. It walks over the navigation mesh in order of the distance, rates the
// middle of every node and the covers on it, and takes the best that passes all binary tests.
class AIAsyncJob_NavMeshPositionQuery : public AIAsyncJob
{
public:
  // With binary tests only, a guard whose present position passes every test gets no other.
  AIAsyncJob_NavMeshPositionQuery(const AIContext& ai, const std::vector<AINavMeshPositionEvaluatorType>& evaluators,
                                  bool binaryTestsOnly);
  ~AIAsyncJob_NavMeshPositionQuery() override;
  void Execute() override;
  bool IsHighPriority() const override { return false; }
  VString GetName() const override;

  // Results
  bool m_IsFound = false;
  hkvVec3 m_ResultPosition;
  AICoverSpot* GetResultCover() const;  // null for open ground, and when the cover is gone by now
  bool m_IsCurrentPositionRejected = false;

private:
  struct Evaluator
  {
    AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const;  // with its time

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
  std::shared_ptr<const AICoverIndex> m_Covers;  // null when no covers are wanted
  std::shared_ptr<const AICoverSpot> m_CurrentCover;
  int m_Number;

  std::vector<RatedCandidate> m_Candidates;  // better than the present position
  const AICoverSpot* m_ResultCover = nullptr;
};

void RegisterNavMeshPositionConsoleVariables();
