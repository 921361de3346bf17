#pragma once

#include "Engine/Media/Sound/SoundObject.h"
#include "Engine/Scene/Object3D.h"
#include "Game/World/VaelComponent.h"

#include <optional>

// Plays a sound event at its owner entity while the camera is near. A plane sound is spread over a rectangle, by
// playing at the point of it that is nearest to the camera.
class VaelSoundComp : public VaelComponent, public VisModuleSystemChild_cl
{
  V_DECLARE_CLASS

public:
  // Life
  static void VaelSoundComp_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void Think() override;
  void ThinkFromCallback() override { Think(); }
  void OnParentAltered() override;
  void SetActive(bool active);  // an inactive component does not restart its sound

  // Sound. Start returns false when the event plays already and restart is not set, or when it could not be started.
  // The sound name is that of a programmer event; both names may be null.
  bool Start(bool restart, const char* soundName, const char* parameterName, float parameterValue);
  void Stop();
  void StopOrKeyOff();  // an event whose name ends with "_keyoff" plays its ending
  VSoundInstance* GetInstance() const { return GetSoundInstance(m_Sound); }  // null unless it plays
  bool IsPlaying() const { return GetInstance() != nullptr; }
  hkvVec3 GetSoundPosition() const;

  VString m_SoundEventName = "vael/sfx/sinus_500hz";
  bool m_AutoRestart = true;
  float m_MaxCameraStartDistance = 513.0f;
  hkvVec3 m_PositionOffset;  // in the owner's space; the corner of a plane
  VString m_ParameterName;   // set at automatic starts
  float m_ParameterValue = 0.0f;
  bool m_IsPlane = false;
  float m_PlaneWidth = 500.0f;   // along the owner's y axis
  float m_PlaneHeight = 200.0f;  // along its z axis

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  struct StartArguments
  {
    VString soundName;
    VString parameterName;
    float parameterValue = 0.0f;
  };

  void ExchangeState();
  void StartWithDefaults();
  void Play();
  void MoveSound();
  bool IsCameraWithin(float distance) const;

  VSoundObjectPtr m_Sound;
  StartArguments m_Start;               // of the last start
  std::optional<int> m_ResumePosition;  // milliseconds; where a loaded sound goes on, once the camera is in its place
};
