/*
 * Probes the geometry to both sides ahead of a guard and reports a junction when a free line has
 * become clearly longer than at the probe before. Update drives a cycle over several frames: it
 * starts a trace job, waits until the job is done, compares the results with the stored lengths
 * and starts the next job. After a report, the cycle pauses until the guard has moved far enough
 * away.
 */
#include "Game/AI/Senses/JunctionDetector.h"

#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/App/MathHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static constexpr VColorRef kPink{255, 105, 180};
static constexpr float kProbeLength = 500.0f;
// 300 degrees to the left is 60 to the right. The order must match m_FreeLengths.
static constexpr std::array<float, 2> kProbeAngles{{60.0f, 300.0f}};  // degrees to the left of the guard's facing

void AIJunctionDetector::Update()
{
  constexpr float kDistanceBetweenJunctions = 300.0f;
  const hkvVec3& position = m_Context.enemy->GetPosition();
  if (!m_SamplePosition.IsValid())
    m_SamplePosition = position;
  if (g_AIDebug.ai_showJunctionDetectorStuff)
    GetDebugPrimitives().AddObjectAABB(m_SamplePosition, {5.0f, 5.0f, 5.0f}, kPink);
  if (position.GetDistanceTo(m_SamplePosition) < kDistanceBetweenJunctions || (m_TraceJob && !m_TraceJob->IsDone()))
    return;
  if (m_TraceJob)
    ReadProbes();
  CancelJob();
  StartProbes();
}

void AIJunctionDetector::ReadProbes()
{
  constexpr float kOpeningDepth = 200.0f;  // a free line must grow by this much to count as an opening
  for (size_t side = 0; side < m_TraceJob->m_Results.size(); ++side)
  {
    const AIAsyncJob_TraceLinesAgainstGeometry::Result& probe = m_TraceJob->m_Results[side];
    const float freeLength = probe.start.GetDistanceTo(probe.reached);
    // Growth from 150 to 420 is 270 and counts as an opening; the next step from 420 to 430 does
    // not report it again. The initial lengths equal kProbeLength, so the first probe only sets
    // the values to compare with.
    if (freeLength - m_FreeLengths[side] > kOpeningDepth)
      ReportJunction((probe.end - probe.start).GetNormalized());
    m_FreeLengths[side] = freeLength;
  }
}

void AIJunctionDetector::ReportJunction(const hkvVec3& direction)
{
  m_Context.knowledge->junctionDirection = direction;
  m_Context.knowledge->events[kAIEventType_JunctionEncountered] = true;
  m_SamplePosition = m_Context.enemy->GetPosition();
  if (!g_AIDebug.ai_showJunctionDetectorStuff)
    return;
  const hkvVec3 head = m_Context.enemy->GetBonePosition(BONE_HEAD);
  GetDebugPrimitives().AddArrow(head, head + direction * 200.0f);
}

void AIJunctionDetector::StartProbes()
{
  const Enemy& enemy = *m_Context.enemy;
  const hkvVec3& forward = enemy.GetRotationMatrix().GetColumn(0);
  const hkvVec3 origin = enemy.GetPosition() + forward * 50.0f + hkvVec3(0.0f, 0.0f, 50.0f);
  auto job = std::make_unique<AIAsyncJob_TraceLinesAgainstGeometry>(
      m_Context, g_AIDebug.ai_showJunctionDetectorStuff ? 0.0f : -1.0f);
  for (const float angle : kProbeAngles)
    job->m_Lines.push_back({origin, origin + RotateAroundUpAxis(forward, angle) * kProbeLength});
  m_TraceJob = StartJob(std::move(job));
}

void AIJunctionDetector::Serialize()
{
  SaveGameExchangeVec3(m_SamplePosition);
  std::ranges::for_each(m_FreeLengths, SaveGameExchangeFloat);
  bool isProbing = m_TraceJob != nullptr;
  SaveGameExchangeBool(isProbing);
  // The running job itself is not saved. After a load, the probes start again from the guard's
  // position and rotation, which must be restored by then.
  if (!isProbing || GetSaveStream()->IsWriting())
    return;
  CancelJob();
  StartProbes();
}
