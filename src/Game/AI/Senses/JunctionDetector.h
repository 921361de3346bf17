#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"

#include <array>

struct AIContext;

// Notices side openings that a guard walks past, and raises kAIEventType_JunctionEncountered.
class AIJunctionDetector
{
public:
  explicit AIJunctionDetector(AIContext& context) : m_Context(context) {}
  AIJunctionDetector(const AIJunctionDetector&) = delete;
  AIJunctionDetector& operator=(const AIJunctionDetector&) = delete;

  void Update();                            // called once a frame
  void CancelJob() { m_TraceJob.reset(); }  // must be called before the guard leaves its zone
  void Serialize();                         // reads or writes the current save stream

private:
  void StartProbes();
  void ReadProbes();
  void ReportJunction(const hkvVec3& direction);

  AIContext& m_Context;
  hkvVec3 m_SamplePosition = hkvVec3::Unset();  // the guard's position at the last junction
  // Free distances to the left and to the right, measured by the last probe.
  std::array<float, 2> m_FreeLengths{{500.0f, 500.0f}};
  XaitJobPtr<AIAsyncJob_TraceLinesAgainstGeometry> m_TraceJob;
};
