#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/World/VaelGame.h"

void VaelGame::UpdateSound()
{
  ApplySoundVolumes();
  const VisObject3D_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  VSoundManager& manager = VSoundManager::GlobalManager();
  manager.SetListener(m_ListenerHoldTime > 0.0f ? m_HeldListenerPosition : camera.GetPosition(), camera.GetDirection(),
                      camera.GetRotationMatrix().GetColumn(2));
  manager.Update(GetGameGlobals()->GetGameTimer().GetTimeDifference());
}

void VaelGame::ApplySoundVolumes()
{
  constexpr std::pair<VSoundGroup, const char*> kVolumeSettings[] = {{kSoundGroup_Master, "Sound.MasterVolume"},
                                                                     {kSoundGroup_Music, "Sound.MusicVolume"},
                                                                     {kSoundGroup_Sfx, "Sound.SfxVolume"},
                                                                     {kSoundGroup_Dialogue, "Sound.DialogueVolume"}};
  for (const auto& [group, setting] : kVolumeSettings)
    VSoundManager::GlobalManager().SetVolume(group, GetGameGlobals()->GetSettings().GetFloat(setting));
}

void VaelGame::SyncSoundListener()
{
  constexpr float kHoldSeconds = 2.0f;  // bridges the pauses between the lines of a dialogue
  if (!m_Avatar)
    return;
  if (m_ListenerHoldTime <= 0.0f)
    m_HeldListenerPosition = m_Avatar->GetPosition() + GetGameGlobals()->GetConstants().dialog.listenerOffset;
  m_ListenerHoldTime = kHoldSeconds;
}
