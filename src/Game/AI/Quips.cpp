/*
 * Decides whether a guard may speak a quip now, and plays it at the guard's position. PlayQuip
 * compares the zone's clock with the next play time stored under the quip's name, and moves that
 * time forward before it looks for a line. Serialize stores the times as they are, so they have a
 * meaning only together with the same clock.
 */
#include "Game/AI/Quips.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/RenderContext.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Sounds/CharacterSounds.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

static float ai_quipCooldown = 4.0f;
static float ai_quipMaxDistance = 1500.0f;

// Returns a random addition to the cooldown, so that guards don't speak at regular intervals.
static float GetQuipJitter(const VString& name)
{
  constexpr float kMaxSeconds = 2.0f;
  // The product comes first and is a floating-point number, so the division doesn't truncate.
  return name.EqualsI("quip_changed_stage") ? 0.0f : kMaxSeconds * EngineRand() / kEngineRandMax;
}

VSoundObjectPtr AIQuipMgr::PlayQuip(const VString& name, float extraCooldown, const AIContext& speaker)
{
  // Shared by the managers of all zones, and not saved.
  static QuipVariants s_LastVariants;
  const hkvVec3& position = speaker.enemy->GetPosition();
  const hkvVec3& camera = VisRenderContext_cl::GetMainContext()->GetCamera()->GetPosition();
  // The lookup adds a missing quip with the time 0, so its first use doesn't have to wait.
  float& nextPlayTime = GetNextPlayTime(name);
  if (nextPlayTime > m_Clock || position.GetDistanceTo(camera) > ai_quipMaxDistance)
    return nullptr;
  // At clock 10, with 1 second extra and the default cooldown of 4, the quip is due again between
  // 15 and 17. The cooldown starts even if no line is found below.
  nextPlayTime = m_Clock + extraCooldown + ai_quipCooldown + GetQuipJitter(name);

  const VString line = BuildQuipEventName(speaker.enemy, s_LastVariants, name);
  if (line.IsEmpty())
    return nullptr;
  VSoundObjectPtr sound =
      VSoundManager::GlobalManager().PlayEvent("vael/dialogue/ai3d", {.soundName = line, .position = position});
  if (!GetSoundInstance(sound))
    VisError_cl::Warning("[AI #%i] AIQuipMgr::PlayQuip: could not play back sound '%s' (actual dialog: '%s')",
                         speaker.number, name.AsChar(), line.AsChar());
  return sound;
}

void AIQuipMgr::Serialize()
{
  constexpr size_t kSmallestEntry = 5;
  VaelSaveGame& stream = *GetSaveStream();
  const int32_t count = stream.ExchangeCount(m_nextPlayTimes.size(), kSmallestEntry);
  if (stream.IsWriting())
  {
    for (const auto& [name, time] : m_nextPlayTimes)
    {
      stream.WriteString(name);
      stream.Write(&time, sizeof time);
    }
    return;
  }
  m_nextPlayTimes.clear();
  for (int32_t i = 0; i < count; ++i)
  {
    VString name;
    stream.ReadString(name);
    stream.Exchange(m_nextPlayTimes[name]);
  }
}

void AIQuipMgr::DebugDump(std::vector<AIDebugTextLine>& lines) const
{
  constexpr VColorRef kCyan{0, 255, 255};
  // A time that has already passed is shown as 0.
  for (const auto& [name, time] : m_nextPlayTimes)
    lines.emplace_back(kCyan, "  %s (cooldown until next play = %f)", name.AsChar(), std::max(time - m_Clock, 0.0f));
}

void RegisterQuipConsole()
{
  new ConsoleFloatVariable(ai_quipCooldown, "ai_quipCooldown", "seconds to wait after quip has been played");
  new ConsoleFloatVariable(ai_quipMaxDistance, "ai_quipMaxDistance",
                           "skip quip from being played if AI is further away from the camera than this");
}
