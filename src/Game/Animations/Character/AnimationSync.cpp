/*
 * Keeps the clips of two characters in step by changing the playback speed of both. One of them
 * stores the request, and its UpdateAnimationSync waits until each is in its named state, then
 * corrects the speeds at every call until StopAnimationSync restores them.
 */
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/GrannyEntity.h"

#include <algorithm>

void GrannyEntity::StartAnimationSync(GrannyEntity* partner, float offset, const VString& ownState,
                                      const VString& partnerState, float strength)
{
  if (!partner)
    return;
  m_Sync.m_SyncLink.LinkTo(&partner->m_WeakRefs);
  m_Sync.m_fSyncOffset = offset;
  m_Sync.m_SyncState = ownState;
  m_Sync.m_SyncPartnerState = partnerState;
  m_Sync.m_fSyncStrength = strength;
  m_Sync.m_SyncRequested = true;
  m_Sync.m_SyncEstablished = false;
}

void GrannyEntity::StopAnimationSync()
{
  if (auto* partner = m_Sync.m_SyncLink.GetOwner<GrannyEntity>())
    partner->m_fSpeedFactor = 1.0f;
  m_fSpeedFactor = 1.0f;
  m_Sync = {};
  m_Sync.m_SyncEstablished = true;
  m_RequestStamp = {};
}

// Synchronises the clips of both characters: the one that is ahead slows down by the factor by which the other speeds
// up.
void GrannyEntity::UpdateAnimationSync()
{
  constexpr float kLargestFactor = 2.0f;
  auto* partner = m_Sync.m_SyncLink.GetOwner<GrannyEntity>();
  if (!partner || !partner->IsInStateByPath(m_Sync.m_SyncPartnerState) || !IsInStateByPath(m_Sync.m_SyncState))
  {
    // Before both states are reached, the request just waits. Afterwards, leaving either state
    // ends it, and a lost partner ends it at any time.
    if (!partner || m_Sync.m_SyncEstablished)
      StopAnimationSync();
    return;
  }
  m_Sync.m_SyncEstablished = true;
  const float lead = GetTimeSinceRequest() - partner->GetTimeSinceRequest() - m_Sync.m_fSyncOffset;
  // With a lead of 0.1 seconds and a strength of 2, the factor is 1.2: this character plays at
  // 0.83 and the partner at 1.2.
  const float factor =
      std::clamp(1.0f + m_Sync.m_fSyncStrength * std::abs(lead), 1.0f / kLargestFactor, kLargestFactor);
  m_fSpeedFactor = lead > 0.0f ? 1.0f / factor : factor;
  partner->m_fSpeedFactor = 1.0f / m_fSpeedFactor;
  if (g_CharacterSwitches.showAnimSyncBars)
    DrawSyncBars(*partner);
}
