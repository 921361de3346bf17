/*
 * Provides the casting gesture and the particle effects for skills. CastGesture marks its skill as
 * active while a clip plays and listens for the clip's event, which calls Skill::End; End in turn
 * calls Finish to learn whether the cast succeeded. The particle functions accept a null file or
 * effect, so a missing effect file doesn't stop a skill from working.
 */
#include "Game/Avatar/Skills/SkillEffects.h"

#include "Engine/Scene/Entity.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Entities/Components/ProxyMeshComponent.h"
#include "Game/World/ProgramCallbacks.h"

// Gesture

float PlayCastClip(Avatar& avatar, const char* clip, const hkvVec3& aim)
{
  AnimPlayRequest request(avatar.IsSneaking() ? VString(clip) + "_sneak" : VString(clip));
  // The target position is the avatar's own, so the aim supplies just a flattened direction.
  if (aim.IsValid())
  {
    request.m_vTargetPosition = avatar.GetPosition();
    request.m_vTargetDirection = Flatten(aim - avatar.GetPosition());
  }
  avatar.PlayAnimation(request);
  return GetAnimationDuration(request.m_Name.AsChar());
}

void CastGesture::Start(const char* clip, const hkvVec3& aim)
{
  g_Callbacks.OnAnimationEvent.RegisterCallback(this);
  // The clip's length serves as a time limit: if the event never comes, Skill::Update clears
  // m_bActive and calls End when the time has run out.
  m_Skill.m_fTimeLeft = PlayCastClip(m_Avatar, clip, aim);
  m_Skill.m_bActive = true;
}

bool CastGesture::Finish()
{
  g_Callbacks.OnAnimationEvent.DeregisterCallback(this);
  // Returns the old state and clears it, so a second call returns false. This is how End tells a
  // completed cast from a call on an inactive skill.
  return std::exchange(m_Skill.m_bActive, false);
}

void CastGesture::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const auto& event = static_cast<const NamedEventData&>(*data);
  // Other state machines can send the same event name; comparing the sender limits this to the
  // avatar's own animation. m_bActive is still set here, so Finish returns true.
  if (event.m_Value == reinterpret_cast<intptr_t>(m_Avatar.GetRootStateMachine()) && event.m_Name == "start_skill")
    m_Skill.End();
}

// Particles

VSmartPtr<VisParticleEffectFile_cl> LoadEffectFile(const char* fileName)
{
  return VisParticleGroupManager_cl::GlobalManager().LoadFromFile(fileName);
}

VSmartPtr<VisParticleEffect_cl> StartEffectAt(const VSmartPtr<VisParticleEffectFile_cl>& file, const hkvVec3& position)
{
  VSmartPtr<VisParticleEffect_cl> effect = file ? file->CreateParticleEffectInstance(position) : nullptr;
  if (effect)
    effect->SetRemoveWhenFinished(true);
  return effect;
}

VSmartPtr<VisParticleEffect_cl> StartEffectOnAvatar(const VSmartPtr<VisParticleEffectFile_cl>& file, Avatar& avatar,
                                                    const hkvVec3& position, const hkvVec3& orientation)
{
  VSmartPtr<VisParticleEffect_cl> effect = StartEffectAt(file, position);
  if (!effect)
    return nullptr;
  const auto* proxyMesh = avatar.FindComponent<ProxyMeshComponent>();
  effect->SetOrientation(orientation);
  effect->SetMeshEmitter(proxyMesh ? proxyMesh->GetProxy() : nullptr);
  effect->AttachToParent(&avatar);
  return effect;
}

// Clears the caller's pointer as well, so calling it again has no effect.
void FinishEffect(VSmartPtr<VisParticleEffect_cl>& effect)
{
  if (effect)
    effect->SetFinished();
  effect = nullptr;
}
