// Saving and loading the state of a steerer.

#include "Engine/Navigation/PathSearch.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/Steering/SteeringShared.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
// The fold over the comma runs from left to right, so the order of the arguments is the order in
// the save. The same call writes or reads, depending on the stream.
template <typename... Values>
void ExchangeAll(Values&... values)
{
  (GetSaveStream()->Exchange(values), ...);
}

// Saves a path of the level as a reference, and a path that was made at run time as its points.
void ExchangePath(VSmartPtr<VisPath_cl>& path)
{
  // On loading, the flags and values computed here are mere placeholders that the exchange calls
  // overwrite, so the branches below follow the record.
  const bool isSaving = GetSaveStream()->IsWriting();
  bool hasPath = path != nullptr;
  SaveGameExchangeBool(hasPath);
  if (!hasPath)
  {
    path = nullptr;
    return;
  }

  // A disposed path gets no reference and is saved as points instead.
  VString reference = isSaving && !path->IsDisposed() ? FormatObjectReference(path) : "";
  bool hasReference = !reference.IsEmpty();
  SaveGameExchangeBool(hasReference);
  if (hasReference)
  {
    SaveGameExchangeString(reference);
    if (!isSaving)
      path = VCast<VisPath_cl>(ResolveQualifiedObjectReference(reference.AsChar()));
    return;
  }

  // The loop fills the list only on saving; on loading, it starts empty and the exchange fills it.
  std::vector<hkvVec3> points;
  for (int i = 0; isSaving && i < path->GetPathNodeCount(); ++i)
    points.push_back(path->GetPathNode(i)->GetPosition());
  SaveGameExchangeVec3List(points);
  if (!isSaving)
    path = MakeRuntimePath(points);
}

// Leaves out the start and end node, which ExchangeQueue stores as indices beside the path they
// belong to.
void ExchangeRequest(SteerRequest& request)
{
  ExchangeAll(request.handOver, request.arrivalRadius, request.brakeFactor, request.forwardFacing,
              request.backwardFacing);
  SaveGameExchangeEnum(request.direction);
  SaveGameExchangeFloat(request.speedFactor);
  ExchangePath(request.path);
}
}

void VaelSteerer::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  if (IsMadeByCode() || (id != VAEL_MSG_SAVE_STATE && id != VAEL_MSG_LOAD_STATE))
    return;

  // The old move is dropped before reading, because clearing the path afterwards would discard
  // what was just loaded. The calls below must keep their order, which is the layout of the
  // record.
  const bool isLoading = id == VAEL_MSG_LOAD_STATE;
  if (isLoading)
    ForgetMove();
  ExchangeMove();
  ExchangePath(m_Path);
  ExchangeQueue();
  ExchangeSearches();
  if (!isLoading)
    return;

  // The check comes last because it needs the loaded path for its length. If it fails, the steerer
  // is put at its owner's position and the move is dropped.
  if (!IsMoveSound())
  {
    m_Position = m_PreviousPosition = m_Object ? m_Object->GetPosition() : hkvVec3();
    m_TimeAccumulator = 0.0f;
    ForgetMove();
  }
}

// Saves the running path searches. A path that has been found is taken in the next frame; only an unfinished search
// starts again.
void VaelSteerer::ExchangeSearches()
{
  bool isSearching = m_SearchJob != nullptr;
  bool isFound = m_SearchJob && m_SearchJob->IsDone();
  bool isRepathing = m_RepathJob != nullptr;
  // A search that finished without a path saves an empty list, while isFound is still true: it
  // means that the job is done.
  std::vector<hkvVec3> points = isFound && m_SearchJob->IsFound() ? m_SearchJob->GetPoints() : std::vector<hkvVec3>();
  for (bool* flag : {&isSearching, &isFound, &isRepathing})
    SaveGameExchangeBool(*flag);
  SaveGameExchangeVec3List(points);
  if (isSearching)
    ExchangeRequest(m_PendingRequest);
  // Returns only after everything has been read, so that a steerer without an owner still leaves
  // the stream at the end of its record.
  if (GetSaveStream()->IsWriting() || !m_Object)
    return;
  if (isSearching && !isFound)
    StartSearch(std::make_unique<SearchConfig>());
  else if (isSearching)
    m_SearchJob = StartJob(std::make_unique<SearchXaitPathJob>(std::move(points)));
  // No result of a repath is saved, so even a finished one is searched again.
  if (isRepathing)
    StartRepath();
}

// Drops the move like Stop, but doesn't change the owner, whose own state has just been restored.
void VaelSteerer::ForgetMove()
{
  // While this flag is set, ApplyEndFacing does nothing, so the next move needs it cleared.
  m_IsEndFacingApplied = false;
  m_Queue.clear();
  m_PendingRequest = {};
  ClearPath();
}

void VaelSteerer::ExchangeMove()
{
  ExchangeAll(m_Position, m_Velocity, m_Destination, m_LastDestination);
  ExchangeAll(m_DesiredSpeed, m_MaxSpeed, m_ArcPosition, m_TargetArcPosition, m_Direction, m_LastMoveDirection);
  ExchangeAll(m_EndFacing, m_SlowDownRadiusSquared, m_BrakeFactor);
  ExchangeAll(m_IsEndFacingApplied, m_IsFirstStep, m_WasLocked, m_HasLockStarted);
  ExchangeAll(m_SpeedFactor, m_AppliedVelocity, m_IsOnPath, m_OffPathTime, m_StuckTime, m_WasStuck, m_Displacement,
              m_PreviousPosition, m_ArrivalRadiusSquared);
  ExchangeAll(m_AvoidsOthers, m_HandsOver, m_HasHandedOver, m_PendingDestination, m_HasMovedThisFrame,
              m_SquaredDistanceToDestination, m_IntegrationStep, m_TimeAccumulator, m_PathPoint, m_PredictedPosition);
}

// Saves a node as its index in its path.
static void ExchangeNode(VisPathNode_cl*& node, const VisPath_cl* path)
{
  int32_t index = node ? node->GetIndex() : -1;
  SaveGameExchangeInt(index);
  if (!GetSaveStream()->IsWriting())
    node = path ? path->GetPathNode(index) : nullptr;
}

void VaelSteerer::ExchangeQueue()
{
  constexpr size_t kLeastRequestBytes = 42;
  VaelSaveGame& stream = *GetSaveStream();
  m_Queue.resize(static_cast<size_t>(stream.ExchangeCount(m_Queue.size(), kLeastRequestBytes)));
  for (QueuedRequest& queued : m_Queue)
  {
    ExchangeRequest(queued.request);
    // The path goes first, because on loading ExchangeNode looks up the indices in it.
    ExchangePath(queued.nodeOwner);
    ExchangeNode(queued.request.startNode, queued.nodeOwner);
    ExchangeNode(queued.request.endNode, queued.nodeOwner);
  }
}

// False for a damaged record, which could make the loops of a frame endless or move the owner to an invalid position.
bool VaelSteerer::IsMoveSound() const
{
  // Without a path the length is 0, so arc positions from 0 to 1 pass; on a path of 500, those up
  // to 501 do. NaN fails both comparisons.
  const float length = m_Path ? m_Path->CalcLen() : 0.0f;
  const auto isOnPath = [&](float arcPosition) { return arcPosition >= 0.0f && arcPosition <= length + 1.0f; };
  const bool areVectorsValid =
      std::ranges::all_of(std::array{m_Position, m_PreviousPosition, m_Velocity, m_Destination}, &hkvVec3::IsValid);
  // Both speeds serve as divisors in the movement code, so zero is refused; the sum is finite only
  // if both are.
  const bool areSpeedsValid = m_DesiredSpeed > 0.0f && m_MaxSpeed > 0.0f && std::isfinite(m_DesiredSpeed + m_MaxSpeed);
  // RunFixedSteps works off the accumulator in fixed steps, so a huge negative value would keep it
  // looping. A hand-over needs a character because TryHandOver and HasArrived use it without a
  // null check.
  return areVectorsValid && areSpeedsValid && (m_Direction == 1 || m_Direction == -1) &&
         std::abs(m_TimeAccumulator) <= kFixedSteeringStep && isOnPath(m_ArcPosition) &&
         isOnPath(m_TargetArcPosition) && (!m_HandsOver || m_Character);
}
