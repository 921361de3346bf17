/*
 * Cutscene nodes that control sound in three ways: through the sound component of an object,
 * through a sound instance of their own, and through the global music. The first leaves playback
 * and its saved state to the component. The second keeps the sound at its object in each frame and
 * records position and key-offs, from which OnResume rebuilds it after loading. The music node
 * only passes its values to the sound manager and undoes nothing at its end.
 */
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/Entities/VaelSoundComp.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Nodes that play sounds

// Starts or stops the sound of an object's sound component.
class SoundNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SoundNode::m_Mode>("Mode", "Start",
                                 "Mode of the node. 'Together with Node' will start and stop the sound if this node "
                                 "stops. OnlySetParam will only set the param but not start/stop the sound.",
                                 "Start,Together with Node,Stop,OnlySetParam");
    list.Add<&SoundNode::m_Restart>("Restart", "TRUE", "");
    list.Add<&SoundNode::m_DialogueFilename>(
        "DialogueFilename", "",
        "Sound Filename to play if this is SoundEventName of target (component) is a programmer sound",
        "VaelLocaTextNames?title=Select dialogue");
    list.Add<&SoundNode::m_ParameterName>("ParameterName", "",
                                          "Name of parameter to set -- leave empty for no param to set");
    list.Add<&SoundNode::m_ParameterValue>("ParameterValue", "0", "Value of ParameterName to set");
    list.Add<&SoundNode::m_Block>("Block", "TRUE", "Should the node block until the sound is finished?");
  }
  // The parameter is either set alone or handed to Start together with the dialogue file. Only a
  // failed Start is reported here; a missing component is reported by FindSound.
  void OnStart() override
  {
    VaelSoundComp* sound = FindSound();
    if (!sound)
      return;
    if (m_Mode == Mode::Stop)
      sound->Stop();
    else if (m_Mode == Mode::OnlySetParameter)
      SetSoundEventParameter(m_ParameterName, *sound, m_ParameterValue);
    else if (!sound->Start(m_Restart, m_DialogueFilename.AsChar(), m_ParameterName.AsChar(), m_ParameterValue))
      AppendErrorText("", "Couldn't start sound/dialogue.");
  }
  void OnResume() override {}  // the component restores its own sound
  bool IsFinished() override
  {
    if (!Node::IsFinished())
      return false;
    // A skipped cutscene does not wait for the sound, and neither does a node whose object or
    // component cannot be found. Blocking applies to all modes, so a Stop node also waits until
    // the component is no longer playing.
    const VaelSoundComp* sound = m_Block && !GetCutscene()->IsSkipping() ? FindSound() : nullptr;
    return !sound || !sound->IsPlaying();
  }
  // In Start mode the sound normally plays on after the node. Skipping ends it in every mode, so
  // that it does not run on into the scene after the cutscene.
  void OnEnd() override
  {
    VaelSoundComp* sound = FindSound();
    if (sound && (m_Mode == Mode::TogetherWithNode || GetCutscene()->IsSkipping()))
      sound->StopOrKeyOff();
  }

private:
  // Has the same order as the choices of the Mode property in AddProperties; change both together.
  enum class Mode : int32_t
  {
    Start,
    TogetherWithNode,
    Stop,
    OnlySetParameter
  };

  // Returns null without a message if there is no object, and with one if the object lacks the
  // component. Callers must handle both.
  VaelSoundComp* FindSound()
  {
    const auto* entity = GetObject<VisBaseEntity_cl>();
    auto* sound = entity ? entity->FindComponent<VaelSoundComp>() : nullptr;
    if (entity && !sound)
      AppendErrorText(
          "", FormatString("Parameter '%s' does not have a VaelSoundComp component", m_EngineObjectID.AsChar()));
    return sound;
  }

  Mode m_Mode = Mode::Start;
  bool m_Restart = true;
  VString m_DialogueFilename;
  VString m_ParameterName;
  float m_ParameterValue = 0.0f;
  bool m_Block = true;
};
V_DEFINE_NODE(SoundNode, Node);

// Plays a sound event that follows its object.
class SoundSimpleNode : public PreCacheNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SoundSimpleNode;
    list.Add<&This::m_AutoRestart>("AutoRestart", "FALSE",
                                   "Set to true to automatically restart the sound event if it is ever not playing.");
    list.Add<&This::m_SoundEventName>("SoundEventName", "vael/sfx/sinus_500hz",
                                      "Name of the sound event to play (FMOD Designer)");
    list.Add<&This::m_Block>("Block", "TRUE", "Should the node block until the sound is finished?");
    list.Add<&This::m_KeyoffFlag>(
        "KeyoffFlag", "", "For multi-keyoff sounds, set this cutscene condition to trigger the first keyoff signals");
  }
  void OnStart() override
  {
    m_KeyOffCount = m_SoundPosition = 0;
    if (const auto* object = GetObject<VisObject3D_cl>())
      StartSound(*object);
  }
  // Rebuilds the sound after loading: starts the event afresh, repeats the key-offs it had already
  // received and then jumps to the saved position. A sound that had ended before saving stays
  // silent.
  void OnResume() override
  {
    const auto* object = m_SoundPosition == kSilent ? nullptr : GetObject<VisObject3D_cl>();
    if (!object)
      return;
    StartSound(*object);
    KeyOff(m_KeyOffCount);
    if (GetInstance())
      GetInstance()->SkipTo(m_SoundPosition);
  }
  void ExecEachFrame() override
  {
    // Comes before the position is read, so a sound that m_AutoRestart has just started again is
    // recorded as playing and not as kSilent.
    if (const auto* object = GetObject<VisObject3D_cl>())
      FollowObject(*object);
    m_SoundPosition = GetInstance() ? GetInstance()->GetPosition() : kSilent;
    if (!GetInstance() || m_KeyoffFlag.IsEmpty() || !GetCutscene()->IsFlagSet(m_KeyoffFlag.View()))
      return;
    // Clearing the flag makes each setting of it count for one key-off; without this, the sound
    // would get one in every frame. A flag that is set while nothing plays is left alone.
    GetCutscene()->ClearFlag(m_KeyoffFlag.View());
    KeyOff(1);
    // Counted for OnResume, which has to send the same number again.
    ++m_KeyOffCount;
  }
  bool IsFinished() override
  {
    // Without m_Block only the length of the node counts, and OnEnd then ends a sound that is
    // still playing.
    return PreCacheNode::IsFinished() && (!m_Block || !GetInstance() || GetCutscene()->IsSkipping());
  }
  void OnEnd() override
  {
    constexpr int kKeyOffsToEnd = 10;
    // Both endings must be tested, because "_multikeyoff" does not end in "_keyoff". Such sounds
    // are led to their own ending by key-offs, while others are cut off at once.
    if (m_SoundEventName.EndsWith("_keyoff") || m_SoundEventName.EndsWith("_multikeyoff"))
      KeyOff(kKeyOffsToEnd);
    else if (GetInstance())
      GetInstance()->Stop();
  }
  // The order of these calls is the order of the values in the save, so changing it would misread
  // existing saves.
  void ExchangeState() override
  {
    SaveGameExchangeInt(m_KeyOffCount);
    SaveGameExchangeInt(m_SoundPosition);
    PreCacheNode::ExchangeState();
  }

private:
  static constexpr int32_t kSilent = -1;
  // Null means to the whole class that no sound is playing. It is asked for anew before each use,
  // since the sound can end in between.
  VSoundInstance* GetInstance() const { return GetSoundInstance(m_Sound); }
  void StartSound(const VisObject3D_cl& object)
  {
    // Remembered so that FollowObject can tell whether the object has moved since.
    m_Position = object.GetPosition();
    m_Direction = object.GetDirection();
    VSoundManager& manager = VSoundManager::GlobalManager();
    manager.PreloadEvent(m_SoundEventName);
    m_Sound = manager.PlayEvent(m_SoundEventName, {.position = m_Position, .orientation = m_Direction});
  }
  void FollowObject(const VisObject3D_cl& object)
  {
    if (!GetInstance())
    {
      if (m_AutoRestart)
        StartSound(object);
      return;
    }
    // Compares exactly, so an object at rest causes no calls to the sound system, while the
    // smallest movement is passed on.
    if (object.GetPosition() == m_Position && object.GetDirection() == m_Direction)
      return;
    m_Position = object.GetPosition();
    m_Direction = object.GetDirection();
    GetInstance()->Set3D(m_Position, m_Direction);
  }
  void KeyOff(int count)
  {
    // Stops early once the instance is gone, so the ten key-offs of OnEnd are an upper limit, not
    // a number the sound must have.
    for (int i = 0; i < count && GetInstance(); ++i)
      GetInstance()->KeyOff();
  }

  bool m_AutoRestart = false;
  VString m_SoundEventName = "vael/sfx/sinus_500hz";
  bool m_Block = true;
  VString m_KeyoffFlag;
  VSoundObjectPtr m_Sound;
  hkvVec3 m_Position;  // last position that was passed to the sound
  hkvVec3 m_Direction;
  int32_t m_KeyOffCount = 0;
  int32_t m_SoundPosition = 0;  // milliseconds; kSilent once the sound has ended
};
V_DEFINE_NODE(SoundSimpleNode, PreCacheNode);

// Changes the music for the time after the node as well: there is no OnEnd, and the music stays
// until something else sets it.
class SetMusicNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SetMusicNode;
    list.Add<&This::m_MusicEventName>("MusicEventName", "vael/music/default",
                                      "Fmod event name of the music to play until another SetMusic node is called");
    list.Add<&This::m_StingerEventName>(
        "StingerEventName", "",
        "Fmod event name of the stinger to play when this SetMusic node gets called. After the Stinger sound finishes "
        "or the game gets hostile, the MusicEventName is started.");
    list.Add<&This::m_PositionParameterValue>(
        "PositionParameterValue", "0",
        R"(Value to set of the parameter named "position" on MusicEvent; value must be in range [0.0, 1.0])");
    list.Add<&This::m_EffectParameterValue>(
        "EffectParameterValue", "0",
        R"(Value to set of the parameter named "effect" on MusicEvent; value must be in range [0.0, 1.0])");
  }
  void OnStart() override
  {
    if (!VaelGame::Get())
      return;
    VSoundManager::GlobalManager().SetMusic(m_MusicEventName, m_StingerEventName);
    // Follows SetMusic, so that the values are meant for the new music and not for the one before.
    VSoundManager::GlobalManager().SetMusicParameters(m_PositionParameterValue, m_EffectParameterValue);
  }

private:
  VString m_MusicEventName = "vael/music/default";
  VString m_StingerEventName;
  float m_PositionParameterValue = 0.0f;
  float m_EffectParameterValue = 0.0f;
};
V_DEFINE_NODE(SetMusicNode, Node);
