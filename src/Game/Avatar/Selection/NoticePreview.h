#pragma once

#include "Engine/Base/Math/Vector.h"

#include <array>
#include <memory>
#include <set>

class AIStimulusWrapper;
class Avatar;
class VisBaseEntity_cl;
class VisTypedEngineObject_cl;

// Predicts which guards would notice an action of the player. It creates silent stimuli, which guards perceive without
// a reaction, and collects the guards until the next frame. Only works when the avatar has learned "eldar". The results
// are bits of PromptNotice.
class NoticePreview
{
public:
  NoticePreview();
  ~NoticePreview();
  void Init();  // call this after the AI is initialised
  void DeInit();

  // Each frame
  void WithdrawStimuli();
  void ClearObservers();
  void ForgetObserver(const VisBaseEntity_cl* enemy);

  // Actions on an enemy. The enemy itself is never counted.
  void PreviewTakedownNoise(Avatar& avatar, const hkvVec3& position, VisBaseEntity_cl* enemy, int& killNotice,
                            int& drainNotice);
  int PreviewSkillNoise(Avatar& avatar, const hkvVec3& position, VisBaseEntity_cl* enemy, const char* skill);

  // Predicts who would notice the avatar at another place. The normal of the wall that would cover him may be null.
  int PreviewTeleportTarget(Avatar& avatar, const hkvVec3& position, const hkvVec3* coverNormal, bool isHeard);

  void PlaceLure(Avatar& avatar, const hkvVec3& position);
  bool WouldEnemyReactToLure() const;

private:
  using Observers = std::set<VisBaseEntity_cl*>;
  enum Noise
  {
    kNoise_Suspicious,
    kNoise_Kill,
    kNoise_SilentKill,
    kNoise_Drain,
    kNoise_Lure,
    kNoiseCount
  };

  void Place(Noise noise, VisBaseEntity_cl* source, const hkvVec3& position, float radius);
  void ShowAvatarAt(Avatar& avatar, const hkvVec3& position);
  int GetNotice(bool isHeard) const;

  std::array<std::unique_ptr<AIStimulusWrapper>, kNoiseCount> m_Stimuli;
  std::array<Observers, kNoiseCount> m_Hearers;
  Observers m_TeleportSeers;
  Observers m_ActionSeers;
};
