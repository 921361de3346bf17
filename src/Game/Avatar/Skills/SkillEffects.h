#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/Particles/Particles.h"

class Avatar;
class Skill;

// Visible effects that several skills share.

// Plays the clip, or its variant for sneaking. The avatar turns towards the point, unless that is unset. Returns the
// clip's length in seconds.
float PlayCastClip(Avatar& avatar, const char* clip, const hkvVec3& aim);

// The gesture that casts a skill. The skill is active until the clip's event "start_skill". Then its End function is
// called and produces the effect. If the gesture is interrupted, there is no effect.
class CastGesture : public IVisCallbackHandler_cl
{
public:
  CastGesture(Skill& skill, Avatar& avatar) : m_Skill(skill), m_Avatar(avatar) {}
  void Start(const char* clip, const hkvVec3& aim = hkvVec3::Unset());
  bool Finish();  // call this in Skill::End; returns false if the skill is not being cast
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  Skill& m_Skill;
  Avatar& m_Avatar;
};

// Starts particles that rise from the avatar's body and move with him. Returns null if the file is missing.
VSmartPtr<VisParticleEffect_cl> StartEffectOnAvatar(const VSmartPtr<VisParticleEffectFile_cl>& file, Avatar& avatar,
                                                    const hkvVec3& position, const hkvVec3& orientation);
VSmartPtr<VisParticleEffect_cl> StartEffectAt(const VSmartPtr<VisParticleEffectFile_cl>& file, const hkvVec3& position);
VSmartPtr<VisParticleEffectFile_cl> LoadEffectFile(const char* fileName);
// Stops emitting; the effect is removed when its particles have faded.
void FinishEffect(VSmartPtr<VisParticleEffect_cl>& effect);
