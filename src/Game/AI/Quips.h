#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Media/Sound/SoundObject.h"

#include <map>
#include <vector>

struct AIContext;
struct AIDebugTextLine;

// Decides which of a zone's guards may speak. Each quip, such as "quip_changed_stage", has a cooldown that all guards
// of the zone share.
class AIQuipMgr
{
public:
  explicit AIQuipMgr(const float& zoneClock) : m_Clock(zoneClock) {}

  // Says the line as a 3D sound at the guard. Null while the quip cools down, far from the camera, and without a sound.
  VSoundObjectPtr PlayQuip(const VString& name, float extraCooldown, const AIContext& speaker);
  float& GetNextPlayTime(const VString& name) { return m_nextPlayTimes[name]; }

  void Serialize();  // through the current save stream
  void DebugDump(std::vector<AIDebugTextLine>& lines) const;

private:
  const float& m_Clock;                      // seconds
  std::map<VString, float> m_nextPlayTimes;  // by quip; on that clock
};

void RegisterQuipConsole();
