/*
 * Plays one spoken line at a time and moves its sound along with the avatar. CryOut goes through
 * Say, but adds a pause that only Update counts down, so cries depend on Update being called
 * regularly.
 */
#include "Game/Avatar/AvatarVoice.h"

#include "Engine/Media/Sound/SoundManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

AvatarVoice::AvatarVoice() = default;
AvatarVoice::~AvatarVoice() = default;

void AvatarVoice::Say(const VString& textId, const hkvVec3& position)
{
  Stop();
  const VString variant = GetGameGlobals()->GetTexts().GetRandomVariantId(textId);
  m_pQuipSound =
      VSoundManager::GlobalManager().PlayEvent("vael/dialogue/joren3d", {.soundName = variant, .position = position});
}

void AvatarVoice::CryOut(const hkvVec3& position)
{
  constexpr float kPause = 2.0f;  // in seconds
  if (GetSoundInstance(m_pQuipSound) || m_fQuipCooldown > 0.0f)
    return;
  Say("quip_got_hit_jorenhask", position);
  m_fQuipCooldown = kPause;
}

void AvatarVoice::Update(float seconds, const hkvVec3& position)
{
  // The pause starts to run out after the sound: a cry of 1 second keeps the next one back for 3.
  if (VSoundInstance* sound = GetSoundInstance(m_pQuipSound))
    sound->Set3D(position, {});
  else
    m_fQuipCooldown = std::max(m_fQuipCooldown - seconds, 0.0f);
}

void AvatarVoice::Stop()
{
  if (VSoundInstance* sound = GetSoundInstance(std::exchange(m_pQuipSound, nullptr)))
    sound->Stop();
}

void AvatarVoice::ExchangeState()
{
  // A line that is playing isn't saved, just the pause.
  SaveGameExchangeFloat(m_fQuipCooldown);
}
