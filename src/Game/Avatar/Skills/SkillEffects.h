#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/Particles/Particles.h"

class Avatar;
class Skill;

// What the skills have in common that the player sees.

// Plays the clip, or its variant for sneaking, while the avatar turns towards the point, unless that is unset. Returns
// the length in seconds.
float PlayCastClip(Avatar& avatar, const char* clip, const hkvVec3& aim);

// The gesture that casts a skill. The skill stays active until the clip's event "start_skill", when End brings its
// effect. A gesture that is cut short has none.
class CastGesture : public IVisCallbackHandler_cl
{
public:
  CastGesture(Skill& skill, Avatar& avatar) : m_Skill(skill), m_Avatar(avatar) {}
  void Start(const char* clip, const hkvVec3& aim = hkvVec3::Unset());
  bool Finish();  // call it in Skill::End; false when the skill is not being cast
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  Skill& m_Skill;
  Avatar& m_Avatar;
};

// Particles that rise from the avatar's body and move with him. Null when the file is missing.
VSmartPtr<VisParticleEffect_cl> StartEffectOnAvatar(const VSmartPtr<VisParticleEffectFile_cl>& file, Avatar& avatar,
                                                    const hkvVec3& position, const hkvVec3& orientation);
VSmartPtr<VisParticleEffect_cl> StartEffectAt(const VSmartPtr<VisParticleEffectFile_cl>& file, const hkvVec3& position);
VSmartPtr<VisParticleEffectFile_cl> LoadEffectFile(const char* fileName);
void FinishEffect(VSmartPtr<VisParticleEffect_cl>& effect);  // its particles fade away, then it is removed
