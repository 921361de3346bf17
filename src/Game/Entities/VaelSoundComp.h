#pragma once

#include "Engine/Media/Sound/SoundObject.h"
#include "Engine/Scene/Object3D.h"
#include "Game/World/VaelComponent.h"

#include <optional>

// Plays a sound event at its owner while the camera is near. If the sound belongs to a plane, it is played at the
// nearest point of a rectangle.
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
  void SetActive(bool active);  // an inactive component doesn't restart its sound

  // Controlling the sound. Start returns false if the event is already playing and restart is not set, or if it can't
  // be played. soundName selects the sound of a programmer event. Both names may be null.
  bool Start(bool restart, const char* soundName, const char* parameterName, float parameterValue);
  void Stop();
  void StopOrKeyOff();  // plays the ending of events whose name ends with "_keyoff", and stops others
  VSoundInstance* GetInstance() const { return GetSoundInstance(m_Sound); }  // null if no sound is playing
  bool IsPlaying() const { return GetInstance() != nullptr; }
  hkvVec3 GetSoundPosition() const;

  VString m_SoundEventName = "vael/sfx/sinus_500hz";
  bool m_AutoRestart = true;
  float m_MaxCameraStartDistance = 513.0f;
  hkvVec3 m_PositionOffset;  // in the owner's local space; for a plane, the position of a corner
  VString m_ParameterName;   // parameter that is set when the sound starts automatically
  float m_ParameterValue = 0.0f;
  bool m_IsPlane = false;
  float m_PlaneWidth = 500.0f;   // size along the owner's y axis
  float m_PlaneHeight = 200.0f;  // size along the owner's z axis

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
  StartArguments m_Start;  // arguments of the last start
  // Position in milliseconds where a loaded sound continues once the camera has been restored.
  std::optional<int> m_ResumePosition;
};
