/*
 * Keeps three sets of stimuli on the avatar's bones: one shows the avatar to guards, two answer
 * requests about other positions. Create must come first; each Update then refreshes all three and
 * uses up the requests.
 */
#include "Game/Avatar/AvatarStimuli.h"

#include "Game/AI/Senses/AIStimulus.h"

static constexpr float kSneakingHeight = 75.0f;  // guards see a sneaking avatar only up to this height

AvatarStimuli::AvatarStimuli() = default;
AvatarStimuli::~AvatarStimuli() = default;

void AvatarStimuli::Create(GrannyEntity& avatar)
{
  for (std::unique_ptr<AIStimulusWrapperSet>* set : {&m_VisibleStimuli, &m_ExtraStimuli1, &m_ExtraStimuli2})
  {
    *set = std::make_unique<AIStimulusWrapperSet>(&avatar);
    // The flag is true for the two request sets alone.
    for (const BoneIndices bone : kAvatarStimulusBones)
      (*set)->AddWrapper(kAIStimulus_AvatarVisible, bone, set != &m_VisibleStimuli);
  }
}

void AvatarStimuli::Update(bool isVisible, const hkvVec3& coverNormal, bool isSneaking)
{
  // Create fills all three sets together, so this check also covers the two dereferenced below.
  if (!m_VisibleStimuli)
    return;
  AIStimulusWrapperParams params;
  params.enabled = isVisible;
  if (coverNormal != hkvVec3())
    params.direction = coverNormal;
  if (isSneaking)
    params.heightLimit = kSneakingHeight;
  m_VisibleStimuli->Update(params);
  UpdateExtraStimuli(*m_ExtraStimuli1, m_PendingStimulus1, isSneaking);
  UpdateExtraStimuli(*m_ExtraStimuli2, m_PendingStimulus2, isSneaking);
}

void AvatarStimuli::UpdateExtraStimuli(AIStimulusWrapperSet& stimuli, PendingStimulusRecord& record, bool isSneaking)
{
  AIStimulusWrapperParams params;
  if (record.pending)
  {
    params.enabled = true;
    params.position = record.position;
    if (record.hasVelocity)
      params.direction = record.velocity;
    if (record.lowerWhenSneaking && isSneaking)
      params.heightLimit = kSneakingHeight;
    params.observerSet = record.observers;
  }
  // Runs without a request too, so that the previous one doesn't stay in force.
  stimuli.Update(params);
  // A caller has to file its request anew before each Update.
  record = {};
}
