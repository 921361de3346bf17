#include "Game/Cutscenes/NodeRoutines.h"

#include "Game/Animations/GrannyEntity.h"
#include "Game/Entities/VaelSoundComp.h"
#include "Game/World/ProgramCallbacks.h"

// Animations

void PlayNodeAnimation(NodeAnimationPlayback& playback, GrannyEntity& character, const AnimPlayRequest& request,
                       NodeAnimationSlot slot)
{
  playback.m_Name = request.m_Name;
  playback.m_IsFinished = false;  // a clip may report its end while it is started
  switch (slot)
  {
    case NodeAnimationSlot::Main:
      playback.m_AnimationId = character.PlayAnimation(request, false);
      break;
    case NodeAnimationSlot::Overlay:
      playback.m_AnimationId = character.PlayOverlayAnimation(request);
      break;
    case NodeAnimationSlot::UpperBody:
      playback.m_AnimationId = character.CreateCutsceneNode(request);
      break;
  }
  playback.m_IsFinished = playback.m_AnimationId == 0;
}

void NodeAnimationPlayback::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &g_Callbacks.OnAnimationFinished)
    m_IsFinished |= static_cast<AnimationFinishedData&>(*data).m_RequestId == m_AnimationId;
}

void AnimationEventRecorder::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &g_Callbacks.OnAnimationEvent)
    m_Names.push_back(static_cast<NamedEventData&>(*data).m_Name);
}

// Sounds

void SetSoundEventParameter(const VString& name, VaelSoundComp& sound, float value)
{
  if (VSoundInstance* instance = name.IsEmpty() ? nullptr : sound.GetInstance())
    instance->SetParameter(name, value);
}
