/*
 * Asks the AI who would hear or see the avatar if he acted, by updating preview stimuli and
 * writing sight requests into the avatar's pending records. Each carries the address of an
 * observer set, and the preview methods turn these sets into notice bits. A sight request is only
 * written down here, so the bits tell what the set holds at that moment, not the answer to the
 * request just made. Observers stay until they are cleared, so ClearObservers has to run between
 * frames.
 */
#include "Game/Avatar/Selection/NoticePreview.h"

#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/InScenePrompt.h"
#include "Game/Avatar/Selection/TargetMarkers.h"
#include "Game/Avatar/Skills/SkillManager.h"

#include <algorithm>

static bool HasGift(Avatar& avatar)
{
  return avatar.GetSkillManager().GetValue("eldar", 0.0f) != 0.0f;
}

// Life

NoticePreview::NoticePreview() = default;
NoticePreview::~NoticePreview() = default;

void NoticePreview::Init()
{
  // Indexed by Noise, so the order must match that enum: kNoise_Lure is 4 and takes the fifth
  // entry. Kill and drain share a type but need stimuli of their own, because their radii and
  // hearers differ.
  constexpr AIStimulusType kTypes[kNoiseCount] = {kAIStimulus_SuspiciousNoise, kAIStimulus_DrainKillNoise,
                                                  kAIStimulus_SilentKillNoise, kAIStimulus_DrainKillNoise,
                                                  kAIStimulus_Lure};
  for (size_t i = 0; i < m_Stimuli.size(); ++i)
    m_Stimuli[i] = std::make_unique<AIStimulusWrapper>(kTypes[i], true);
}

void NoticePreview::DeInit()
{
  for (std::unique_ptr<AIStimulusWrapper>& stimulus : m_Stimuli)
    stimulus = nullptr;
}

// Frame

void NoticePreview::WithdrawStimuli()
{
  // The pointers are null before Init and after DeInit.
  for (const std::unique_ptr<AIStimulusWrapper>& stimulus : m_Stimuli)
    if (stimulus)
      stimulus->Withdraw();
}

void NoticePreview::ClearObservers()
{
  for (Observers& hearers : m_Hearers)
    hearers.clear();
  m_TeleportSeers.clear();
  m_ActionSeers.clear();
}

// The sets hold plain pointers, which WouldEnemyReactToLure follows, so a deleted enemy must not
// stay in them. Erasing one that isn't there does nothing.
void NoticePreview::ForgetObserver(const VisBaseEntity_cl* enemy)
{
  auto* key = const_cast<VisBaseEntity_cl*>(enemy);
  for (Observers& hearers : m_Hearers)
    hearers.erase(key);
  m_TeleportSeers.erase(key);
  m_ActionSeers.erase(key);
}

void NoticePreview::Place(Noise noise, VisBaseEntity_cl* source, const hkvVec3& position, float radius)
{
  if (!m_Stimuli[noise])
    return;
  m_Stimuli[noise]->Update(source, position, &m_Hearers[noise]);
  // The radius is stored in the instance; if there is none after Update, it is dropped.
  if (AIStimulusInstance* instance = m_Stimuli[noise]->GetInstance())
    instance->radiusOverride = radius;
}

// Actions on an enemy

void NoticePreview::ShowAvatarAt(Avatar& avatar, const hkvVec3& position)
{
  // There is one record for actions, so a second preview in the same frame replaces the first. The
  // reset keeps fields of an earlier request from surviving.
  PendingStimulusRecord& request = avatar.m_Stimuli.m_PendingStimulus2;
  request = {};
  request.pending = true;
  request.position = position;
  request.observers = &m_ActionSeers;
}

int NoticePreview::GetNotice(bool isHeard) const
{
  return (isHeard ? kPromptNotice_Heard : 0) | (m_ActionSeers.empty() ? 0 : kPromptNotice_Seen);
}

void NoticePreview::PreviewTakedownNoise(Avatar& avatar, const hkvVec3& position, VisBaseEntity_cl* enemy,
                                         int& killNotice, int& drainNotice)
{
  killNotice = drainNotice = 0;
  if (!HasGift(avatar))
    return;
  const float killNoise = avatar.GetSkillManager().GetValue("kill_noise", 0.0f);
  float drainNoise = 0.0f;
  avatar.GetStimulusRadius(kAIStimulus_DrainKillNoise, drainNoise);
  Place(kNoise_Kill, enemy, position, killNoise);
  Place(kNoise_SilentKill, enemy, position, killNoise);
  Place(kNoise_Drain, enemy, position, drainNoise);
  ShowAvatarAt(avatar, position);

  ForgetObserver(enemy);
  // A kill counts as heard if either of its two stimulus types has reached somebody.
  killNotice = GetNotice(!m_Hearers[kNoise_Kill].empty() || !m_Hearers[kNoise_SilentKill].empty());
  drainNotice = GetNotice(!m_Hearers[kNoise_Drain].empty());
}

int NoticePreview::PreviewSkillNoise(Avatar& avatar, const hkvVec3& position, VisBaseEntity_cl* enemy,
                                     const char* skill)
{
  if (!HasGift(avatar) || avatar.IsAimingLeap())
    return 0;
  const float noise = avatar.GetSkillManager().GetValue(FormatString("%s_noise", skill).View(), 0.0f);
  // PreviewTeleportTarget fills the same set. A silent skill places nothing, so the set is emptied
  // here, or those hearers would count for the skill.
  if (noise != 0.0f)
    Place(kNoise_Suspicious, enemy, position, noise);
  else
    m_Hearers[kNoise_Suspicious].clear();
  ShowAvatarAt(avatar, position);
  ForgetObserver(enemy);
  return GetNotice(!m_Hearers[kNoise_Suspicious].empty());
}

// Places

int NoticePreview::PreviewTeleportTarget(Avatar& avatar, const hkvVec3& position, const hkvVec3* coverNormal,
                                         bool isHeard)
{
  if (!HasGift(avatar))
    return 0;
  // This is not the record of ShowAvatarAt, so both requests can be pending together. The normal
  // of the cover travels in the velocity field.
  avatar.m_Stimuli.m_PendingStimulus1 = {.pending = true,
                                         .position = position,
                                         .hasVelocity = coverNormal != nullptr,
                                         .velocity = coverNormal ? *coverNormal : hkvVec3(),
                                         .lowerWhenSneaking = true,
                                         .observers = &m_TeleportSeers};
  if (isHeard)
    Place(kNoise_Suspicious, nullptr, position, avatar.GetSkillManager().GetValue("shadow_leap_noise", 0.0f));
  // GetNotice would read m_ActionSeers instead. If isHeard is false, hearers left by another
  // preview are ignored.
  return (isHeard && !m_Hearers[kNoise_Suspicious].empty() ? kPromptNotice_Heard : 0) |
         (m_TeleportSeers.empty() ? 0 : kPromptNotice_Seen);
}

void NoticePreview::PlaceLure(Avatar& avatar, const hkvVec3& position)
{
  // Unlike the previews above, this doesn't depend on HasGift.
  Place(kNoise_Lure, &avatar, position, avatar.GetSkillManager().GetValue("shadow_lure_noise", 0.0f));
}

bool NoticePreview::WouldEnemyReactToLure() const
{
  return std::ranges::any_of(m_Hearers[kNoise_Lure], [](VisBaseEntity_cl* observer) {
    const auto* enemy = VCast<Enemy>(observer);
    return enemy && enemy->GetAI() && enemy->GetAI()->WasLureEventChecked();
  });
}
