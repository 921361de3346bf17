#pragma once

#include "Engine/Base/Math/Vector.h"

#include <memory>
#include <set>

class AIStimulusWrapperSet;
class GrannyEntity;
class VisBaseEntity_cl;
struct AIStimulusWrapperParams;

// Asks who would see the avatar if he stood elsewhere. It lasts for one frame.
struct PendingStimulusRecord
{
  bool pending = false;
  hkvVec3 position;
  bool hasVelocity = false;
  hkvVec3 velocity;  // the normal of the cover's wall: from its other side the avatar is not seen
  bool lowerWhenSneaking = false;
  std::set<VisBaseEntity_cl*>* observers = nullptr;  // gets the guards that would see him; not owned
};

// What guards can see of the avatar: stimuli on some of his bones. Two further sets of them answer requests.
class AvatarStimuli
{
public:
  AvatarStimuli();
  ~AvatarStimuli();
  void Create(GrannyEntity& avatar);
  void Update(bool isVisible, const hkvVec3& coverNormal, bool isSneaking);  // every frame; zero: not behind a wall

  PendingStimulusRecord m_PendingStimulus1;
  PendingStimulusRecord m_PendingStimulus2;

private:
  static void UpdateExtraStimuli(AIStimulusWrapperSet& stimuli, PendingStimulusRecord& record, bool isSneaking);

  std::unique_ptr<AIStimulusWrapperSet> m_VisibleStimuli;  // these are null until they are created
  std::unique_ptr<AIStimulusWrapperSet> m_ExtraStimuli1;
  std::unique_ptr<AIStimulusWrapperSet> m_ExtraStimuli2;
};
