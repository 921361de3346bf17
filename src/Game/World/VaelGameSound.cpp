/*
 * Feeds the sound manager once a frame and keeps track of the cinematic dialogue. Two separate
 * hold times drive this: one keeps the listener at the avatar, the other keeps the dialogue open
 * for further voices. The functions here only set these times or test them. A dialogue starts with
 * UpgradeToCinematicDialog and is prolonged by HoldCinematicDialog, which ignores cutscenes with
 * another root.
 */
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/VaelGame.h"

#include <cmath>

void VaelGame::UpdateSound()
{
  // The settings are read again in every frame, so a changed volume is heard without any
  // notification.
  ApplySoundVolumes();
  const VisObject3D_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  VSoundManager& manager = VSoundManager::GlobalManager();
  hkvVec3 position = camera.GetPosition();
  // Only the position moves to the avatar; the direction and the up vector still come from the
  // camera, so left and right match the picture.
  if (m_ListenerHoldTime > 0.0f && m_Avatar)
    position = m_Avatar->GetPosition() + GetGameGlobals()->GetConstants().dialog.listenerOffset;
  manager.SetListener(position, camera.GetDirection(), camera.GetRotationMatrix().GetColumn(2));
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
  // The time is set, not added: a call with 0.5 s left brings it back to 2 s, not to 2.5 s.
  m_ListenerHoldTime = kHoldSeconds;
}

// The cinematic dialogue

static constexpr float kDialogHoldSeconds = 2.0f;

// Without a valid position, the dialogue counts as being at the avatar's position.
bool VaelGame::CanUpgradeToCinematicDialog(const hkvVec3& position) const
{
  const auto& limits = GetGameGlobals()->GetConstants().dialog;
  hkvVec3 place = m_CinematicDialog.position;
  if (!place.IsValid() && m_Avatar)
    place = m_Avatar->GetPosition();
  const hkvVec3 offset = position - place;
  // An invalid position on either side makes the offset invalid and the answer false. Height and
  // horizontal distance have separate limits: with 100 and 500, an offset of (300, 400, 90) just
  // passes, as its flat length is 500, but (0, 0, 120) fails.
  return m_CinematicDialog.holdTime > 0.0f && offset.IsValid() && std::abs(offset.z) <= limits.upgradeHeight &&
         Flatten(offset).GetLength() <= limits.upgradeDistance &&
         GetGameGlobals()->GetSettings().GetBool("Dialog.CanUpgradeCinematicDialog");
}

void VaelGame::UpgradeToCinematicDialog(const hkvVec3& position, Cutscene& cutscene)
{
  // The number of the root is stored, so nested cutscenes under the same root share the dialogue,
  // and no pointer to a cutscene has to stay valid.
  m_CinematicDialog.cutscene = cutscene.GetRootCutscene()->GetInstanceNumber();
  m_CinematicDialog.position = position;
  m_CinematicDialog.holdTime = kDialogHoldSeconds;
}

void VaelGame::HoldCinematicDialog(Cutscene& cutscene)
{
  if (IsCinematicDialog(cutscene))
    m_CinematicDialog.holdTime = kDialogHoldSeconds;
}

bool VaelGame::IsCinematicDialog(Cutscene& cutscene) const
{
  // This compares the numbers only and doesn't look at the hold time.
  return m_CinematicDialog.cutscene == cutscene.GetRootCutscene()->GetInstanceNumber();
}
