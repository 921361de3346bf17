#pragma once

#include "Engine/Base/Math/Vector.h"

#include <memory>
#include <set>

class AIStimulusWrapperSet;
class GrannyEntity;
class VisBaseEntity_cl;
struct AIStimulusWrapperParams;

// A request that finds out who would see the avatar at another position. It lasts for one frame.
struct PendingStimulusRecord
{
  bool pending = false;
  hkvVec3 position;
  bool hasVelocity = false;
  hkvVec3 velocity;  // normal of the wall; the avatar is invisible from the wall's other side
  bool lowerWhenSneaking = false;
  std::set<VisBaseEntity_cl*>* observers = nullptr;  // receives the guards that would see the avatar; not owned
};

// The stimuli by which guards see the avatar, attached to some of its bones. Two more sets of stimuli answer requests.
class AvatarStimuli
{
public:
  AvatarStimuli();
  ~AvatarStimuli();
  void Create(GrannyEntity& avatar);
  // Call this every frame; the normal is zero outside cover.
  void Update(bool isVisible, const hkvVec3& coverNormal, bool isSneaking);

  PendingStimulusRecord m_PendingStimulus1;
  PendingStimulusRecord m_PendingStimulus2;

private:
  static void UpdateExtraStimuli(AIStimulusWrapperSet& stimuli, PendingStimulusRecord& record, bool isSneaking);

  std::unique_ptr<AIStimulusWrapperSet> m_VisibleStimuli;  // all three sets are null before Create
  std::unique_ptr<AIStimulusWrapperSet> m_ExtraStimuli1;
  std::unique_ptr<AIStimulusWrapperSet> m_ExtraStimuli2;
};
