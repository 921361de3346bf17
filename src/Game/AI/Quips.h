#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Media/Sound/SoundObject.h"

#include <map>
#include <vector>

struct AIContext;
struct AIDebugTextLine;

// Decides which guards of a zone may speak. Each quip, such as "quip_changed_stage", has a cooldown that all guards of
// the zone share.
class AIQuipMgr
{
public:
  explicit AIQuipMgr(const float& zoneClock) : m_Clock(zoneClock) {}

  // Plays the line as a 3D sound at the guard. Returns null while the quip cools down, when the guard is far from the
  // camera, or when there is no such sound.
  VSoundObjectPtr PlayQuip(const VString& name, float extraCooldown, const AIContext& speaker);
  float& GetNextPlayTime(const VString& name) { return m_nextPlayTimes[name]; }

  void Serialize();  // reads or writes the current save stream
  void DebugDump(std::vector<AIDebugTextLine>& lines) const;

private:
  const float& m_Clock;                      // the zone's clock in seconds
  std::map<VString, float> m_nextPlayTimes;  // times on that clock, by quip
};

void RegisterQuipConsole();
