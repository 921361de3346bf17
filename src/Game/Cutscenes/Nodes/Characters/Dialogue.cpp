/*
 * Speaks one dialogue line with voice, subtitle, gesture and lip movement. OnStart picks the text
 * ID, then PrepareLine requests the voice file and the gesture. Once both are loaded, at once or
 * in a later frame, FinishPreCache starts the line. From then on, ExecEachFrame derives the spoken
 * time from the voice or, if there is none, from an estimated reading time, and the lips follow
 * it. Text ID, spoken time and gesture ID are saved, so that OnResume can load the files again and
 * continue in mid-line.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Dialog.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Sounds/AnimationNames.h"
#include "Game/Animations/Sounds/CharacterSounds.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/ReadingTime.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cctype>

// Channel that is emitted this many milliseconds before the end of a line.
static constexpr const char* kAlmostOver = "200";

// True if the text ID contains a variant number, such as "_v3".
static bool IsVariantId(std::string_view id)
{
  // Looks at the last "_v" and accepts one or two digits up to the end: "quip_a_v12" passes, while
  // "quip_a_v123" and "quip_voice" don't. The digits are tested as unsigned char because isdigit
  // is undefined for negative values.
  const size_t mark = id.rfind("_v");
  const std::string_view number = mark == id.npos ? "" : id.substr(mark + 2);
  return !number.empty() && number.size() <= 2 &&
         std::ranges::all_of(number, [](unsigned char c) { return isdigit(c); });
}

// Speaks a line. In a cinematic dialogue, the line has a subtitle and is played as a 2D sound.
class DialogTake : public PreCacheNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = DialogTake;
    list.SetArchiveVersion(8);
    list.Add<&This::m_TextName>("locaTextName", "", "loca text name",
                                "VaelDialogLocaTextNames?title=Select dialog line&filter=^(?:dlg|ambient)_");
    list.Add<&This::m_AnimationName>("animationName", "",
                                     "Specific gesture animation used. If it finishes before the audio is done, normal "
                                     "random gestures will start. If the audio finishes first, the animation is cut "
                                     "short.",
                                     "Animations");
    list.Add<&This::m_ForceNonCinematic>("ForceNonCinematic", "False",
                                         "'FALSE'=automatic, 'TRUE'=never cinematic, 'ALWAYS'=always cinematic.",
                                         "False,True,Always");
  }

  // Life
  void OnStart() override
  {
    // These must be cleared before PrepareLine. StartLine and StartGesture take a spoken time or
    // gesture ID other than 0 as the sign of a loaded game and would begin in mid-line without a
    // new gesture.
    m_HasEmittedMark = false;
    m_SpokenTime = 0.0f;
    m_GestureId = 0;
    // Chosen here and not in PrepareLine, so that a loaded game speaks the saved variant instead
    // of drawing another one.
    m_TextId = ChooseTextId();
    PrepareLine();
  }
  void OnResume() override { PrepareLine(); }
  void ExecEachFrame() override
  {
    if (GetCutscene()->IsSkipping())
      return OnAbort();
    // The skip key is checked first, so a line can be cut even while its files are loading. The
    // second check also starts the line as soon as the files are there.
    if (IsCutShortByPlayer() || IsPreCachePending())
      return;
    UpdateCinematicDialog();
    FollowSpeaker();
    if (m_ReadingTimeLeft > 0.0f && !GetVoice())
      m_ReadingTimeLeft -= Vision::GetTimer()->GetTimeDifference();
    // The voice reports milliseconds. Without a voice, the time is what has passed of the
    // estimate: with 4 seconds estimated and 1.5 left, 2.5 are spoken.
    m_SpokenTime = GetVoice() ? static_cast<float>(GetVoice()->GetPosition()) * 0.001f
                              : EstimateReadingTime(m_Line.text.View()) - m_ReadingTimeLeft;
    EmitMark(GetTimeLeft());
    MoveLips();
  }
  // While the files load, there is no voice and no reading time either. Without the first check,
  // the node would end before its line began.
  bool IsFinished() override { return !IsWaitingForFiles() && !GetVoice() && m_ReadingTimeLeft <= 0.0f; }
  void OnAbort() override
  {
    // Clears everything that IsFinished waits for, so the node can end right away. The subtitle,
    // the talking flag and the lips are left to OnEnd.
    m_VoiceFile = nullptr;
    m_AnimationLoad.Finish();
    if (VSoundInstance* voice = GetVoice())
      voice->Stop();
    m_Sound = nullptr;
    m_ReadingTimeLeft = 0.0f;
    GrannyEntity* speaker = GetSpeaker();
    // The ID is 0 once the gesture has ended by itself, so a later move of the speaker isn't
    // broken off.
    if (speaker && m_GestureId != 0)
      speaker->LeaveSpecialMoveState();
    m_GestureId = 0;
  }
  void OnEnd() override
  {
    m_Sound = nullptr;
    m_GestureId = 0;
    CloseSubtitle();
    g_Callbacks.OnAnimationFinished.DeregisterCallback(this);
    if (GrannyEntity* speaker = GetSpeaker())
    {
      speaker->m_IsTalking = false;
      speaker->SetFaceVocal(LipShape::Neutral, false);
    }
    // Makes up for the channel if the line was cut or never started, so whatever waits for it
    // still gets it. EmitMark sees to it that it isn't emitted twice.
    EmitMark(0.0f);
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.emplace_back(kAlmostOver); }
  void ExchangeState() override
  {
    PreCacheNode::ExchangeState();
    SaveGameExchangeString(m_TextId);
    SaveGameExchangeFloat(m_SpokenTime);
    SaveGameExchangeBool(m_HasEmittedMark);
    SaveGameExchangeInt(m_GestureId);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    PreCacheNode::OnHandleCallback(data);
    // The callback reports finished animations of other requests too, so the ID has to match. The
    // sender is compared before the cast, because the data only has this type for that callback.
    if (data->m_pSender == &g_Callbacks.OnAnimationFinished &&
        static_cast<AnimationFinishedData&>(*data).m_RequestId == m_GestureId)
      m_GestureId = 0;
  }

  // Files
  bool WantsPreCacheOnZoneLoad() override { return false; }
  // Returns true if something is still loading. On false, PrepareLine starts the line at once
  // instead of in a later frame.
  bool StartPreCache() override
  {
    m_VoiceFile = Vision::File.PrecacheFile((m_TextId + ".ogg").AsChar());
    const bool isLoadingGesture =
        !m_AnimationName.IsEmpty() && m_AnimationLoad.Start(*this, {AdaptAnimationName(m_AnimationName, GetSpeaker())});
    return isLoadingGesture || IsLoadingVoice();
  }
  bool IsPreCachePending() override
  {
    if (!IsWaitingForFiles())
      return false;
    if (IsLoadingVoice() || (m_AnimationLoad.IsStarted() && m_AnimationLoad.IsPending()))
      return true;
    // The first call that finds everything loaded starts the line. After it, IsWaitingForFiles is
    // false, so this can't happen twice.
    FinishPreCache();
    return false;
  }
  void GetDependencies(VResourceSnapshot& snapshot) override
  {
    PreCacheNode::GetDependencies(snapshot);
    AddAnimationDependency(*this, AdaptAnimationName(m_AnimationName, GetSpeaker()), snapshot);
  }

private:
  enum class ForceNonCinematic : int32_t
  {
    False,
    True,
    Always  // always shown as a cinematic
  };

  GrannyEntity* GetSpeaker() { return VaelReference<GrannyEntity>::Get(*this, false); }
  // The object may be an enemy or the avatar, and each has its own way to tell that it is dead.
  bool IsSpeakerDead()
  {
    const auto* enemy = VaelReference<Enemy>::Get(*this, false);
    const auto* avatar = VaelReference<Avatar>::Get(*this, false);
    return (enemy && enemy->GetState() == kEnemyState_Dead) || (avatar && !avatar->IsAlive());
  }
  VSoundInstance* GetVoice() const { return GetSoundInstance(m_Sound); }
  // Speakers that are heard without a position. Only their lines can be cut short with the skip
  // key.
  bool IsSpokenWithoutPlace() const
  {
    constexpr std::string_view kSpeakers[] = {"Avatar", "Thoughts", "Yvra", "Angel"};
    return std::ranges::find(kSpeakers, m_EngineObjectID.View()) != std::end(kSpeakers);
  }
  bool IsMeantToBeCinematic() const
  {
    // True means never and Always means always. Only False leaves the choice to the speaker and
    // the input lock.
    if (m_ForceNonCinematic != ForceNonCinematic::False)
      return m_ForceNonCinematic == ForceNonCinematic::Always;
    return IsSpokenWithoutPlace() || GetCutscene()->GetLocks().IsInputLocked();
  }
  VString ChooseTextId()
  {
    // Static, so that all nodes share the record of the variants used before.
    static QuipVariants s_LastVariants;
    const GrannyEntity* speaker = GetSpeaker();
    // "quip_hello" gets a variant for the speaker, but "quip_hello_v2" already names one and is
    // used as it is. Without a speaker, the name stays unchanged too.
    const bool isQuip = m_TextName.View().starts_with("quip_") && !IsVariantId(m_TextName.View());
    return isQuip && speaker ? BuildQuipEventName(speaker, s_LastVariants, m_TextName) : m_TextName;
  }

  void PrepareLine()
  {
    VaelGame& game = *VaelGame::Get();
    // A step request left from before would otherwise cut this line in its first frame.
    if (game.m_SkipRequest == SkipRequest::Step)
      game.m_SkipRequest = SkipRequest::None;
    if (!game.IsBlocked(BlockKind::Input))
      game.IgnoreHeldSkip();  // the player still skips the scene before this line
    // Resets what belongs to one run and isn't saved. The spoken time and the gesture ID are left
    // alone, since OnResume relies on their loaded values.
    m_IsUpgraded = false;
    m_SubtitleId = 0;
    m_Sound = nullptr;
    m_ReadingTimeLeft = 0.0f;
    m_Line = {};
    // Nothing is loaded or played for a dead speaker, so IsFinished is true from the start.
    if (IsSpeakerDead())
      return;
    m_IsCinematic = IsMeantToBeCinematic();
    if (!StartPreCache())
      FinishPreCache();
  }

  // Files
  bool IsLoadingVoice() const { return m_VoiceFile && m_VoiceFile->IsInProgress(); }
  // The voice file counts as awaited until FinishPreCache clears it, even when it is already
  // loaded, because the line hasn't started yet.
  bool IsWaitingForFiles() const { return m_VoiceFile || m_AnimationLoad.IsStarted(); }
  void FinishPreCache()
  {
    // The line needs the loaded voice data and the gesture, so both are let go only afterwards.
    StartLine();
    m_VoiceFile = nullptr;
    m_AnimationLoad.Finish();
  }

  // Speaking
  void StartLine()
  {
    // Fixed before ChoosePlacedEvent, which can still make the line cinematic. Such an upgraded
    // line gets a subtitle, but its sound keeps its place in the world.
    m_IsVoiceWithoutPlace = m_IsCinematic;
    VSoundStart start{.soundName = m_TextId.View(), .voiceFile = m_VoiceFile};
    const char* event = "vael/dialogue/yvra2d";
    if (m_IsVoiceWithoutPlace)
      VaelGame::Get()->UpgradeToCinematicDialog(hkvVec3::Unset(), *GetCutscene());
    else
    {
      const auto* object = GetObject<VisObject3D_cl>();
      // Without an object there is no place to speak from. The line stays empty, so the node ends
      // without a sound or subtitle.
      if (!object)
        return;
      start.position = object->GetPosition();
      event = ChoosePlacedEvent(*start.position);
    }
    m_Line = GetGameGlobals()->GetTexts().GetLipSync(m_TextId.View());
    m_LipKey = 0;
    ShowSubtitle();
    StartGesture();
    // A missing or empty voice file starts no sound, and the line lasts for its reading time
    // instead.
    if (m_VoiceFile && !m_VoiceFile->GetData().empty())
      m_Sound = VSoundManager::GlobalManager().PlayEvent(event, start);
    // Continues a loaded line where it was: 2.5 seconds spoken skip to 2500 ms, or are taken off
    // the reading time. For a new line, the spoken time is 0.
    if (GetVoice())
      GetVoice()->SkipTo(static_cast<int>(m_SpokenTime * 1000.0f));
    else
      m_ReadingTimeLeft = EstimateReadingTime(m_Line.text.View()) - m_SpokenTime;
  }
  const char* ChoosePlacedEvent(const hkvVec3& position)
  {
    if (m_TextId.View().starts_with("ambient_"))
      return "vael/dialogue/advertisement3d";
    VaelGame& game = *VaelGame::Get();
    // Only automatic lines can be upgraded here: True is ruled out, and a line set to Always is
    // cinematic from the start and never gets to this method.
    if (m_ForceNonCinematic != ForceNonCinematic::True && game.CanUpgradeToCinematicDialog(position))
    {
      game.UpgradeToCinematicDialog(position, *GetCutscene());
      m_IsCinematic = m_IsUpgraded = true;
    }
    return "vael/dialogue/yvra3d";
  }
  void StartGesture()
  {
    GrannyEntity* speaker = GetSpeaker();
    if (!speaker)
      return;
    // Set even if there is no gesture of its own, and cleared in OnEnd.
    speaker->m_IsTalking = true;
    if (m_AnimationName.IsEmpty())
      return;
    g_Callbacks.OnAnimationFinished.RegisterCallback(this);
    // After loading, the speaker continues the gesture.
    const bool isResumed = m_GestureId != 0 || m_SpokenTime > 0.0f;
    // A loaded line doesn't create its gesture again, even if it had ended before saving, which
    // the spoken time shows. An ID that no longer plays is dropped, so OnAbort won't interrupt
    // something else.
    if (!isResumed)
      m_GestureId = speaker->CreateCutsceneNode(AnimPlayRequest(m_AnimationName));
    else if (!speaker->IsPlaying(m_GestureId))
      m_GestureId = 0;
  }
  // Ends the line if the player presses the skip key. Outside of skippable cutscenes, this only works for lines without
  // a position.
  bool IsCutShortByPlayer()
  {
    VaelGame& game = *VaelGame::Get();
    if (game.m_SkipRequest == SkipRequest::None || !IsSpokenWithoutPlace())
      return false;
    // The request is used up here, so one key press ends one line and doesn't carry over to the
    // next.
    OnAbort();
    game.m_SkipRequest = SkipRequest::None;
    game.m_IsSkipBlocked = false;
    return true;
  }
  void UpdateCinematicDialog()
  {
    // Only upgraded lines can lose their cinematic state. The voice goes on in 3D, just without a
    // subtitle.
    if (m_IsUpgraded && !VaelGame::Get()->IsCinematicDialog(*GetCutscene()))
    {
      CloseSubtitle();  // another conversation has become the cinematic dialogue
      m_IsCinematic = m_IsUpgraded = false;
    }
    // Claimed anew in each frame, for as long as the line is cinematic.
    if (m_IsCinematic)
      VaelGame::Get()->HoldCinematicDialog(*GetCutscene());
    if (m_IsVoiceWithoutPlace && GetVoice())
      VaelGame::Get()->SyncSoundListener();
  }

  void FollowSpeaker()
  {
    // Only a voice with a place follows its object, which needn't be a character.
    const auto* speaker =
        m_IsVoiceWithoutPlace || !GetVoice() ? nullptr : VaelReference<VisObject3D_cl>::Get(*this, false);
    if (speaker)
      GetVoice()->Set3D(speaker->GetPosition(), speaker->GetDirection());
  }

  // Times in seconds
  float GetTimeLeft() const
  {
    const VSoundInstance* voice = GetVoice();
    return voice ? static_cast<float>(voice->GetLength() - voice->GetPosition()) * 0.001f : m_ReadingTimeLeft;
  }
  void EmitMark(float timeLeft)
  {
    constexpr float kMark = 0.2f;
    // Emits at most once per run. With frames at 0.25 and 0.18 seconds left, the second one emits,
    // which fits the 200 ms in the channel's name.
    if (m_HasEmittedMark || timeLeft > kMark)
      return;
    EmitChannel(kAlmostOver);
    m_HasEmittedMark = true;
  }

  // Subtitle
  void ShowSubtitle()
  {
    GUIIngame* hud = GetGUIIngame();
    // The text must be loaded before this. If the line isn't cinematic or subtitles are off, the
    // ID stays 0.
    if (m_IsCinematic && hud && GetGameGlobals()->GetSettings().GetBool("Gameplay.subtitles"))
      m_SubtitleId = hud->m_Conversation.ShowSubtitle(m_Line.text);
  }
  void CloseSubtitle()
  {
    if (GUIIngame* hud = GetGUIIngame())
      hud->m_Conversation.CloseSubtitle(m_SubtitleId);
    // A line that lost its cinematic state closes its subtitle early, and OnEnd calls this again.
    // The reset keeps the old ID from being closed twice.
    m_SubtitleId = 0;
  }

  // Lips
  void MoveLips()
  {
    if (m_Line.keys.empty())
      return;
    const int time = static_cast<int>(m_SpokenTime * 1000.0f);
    // Thoughts are heard without moving anyone's mouth, but the keys still advance.
    GrannyEntity* speaker = m_EngineObjectID == "Thoughts" ? nullptr : GetSpeaker();
    const size_t previous = m_LipKey;
    m_LipKey = std::max<size_t>(m_LipKey, 1);
    // Moves on from the last key and passes several in a long frame. With end times of 100, 250
    // and 400 ms, a time of 260 leads to key 3, and after 400 the number is 4, which means that
    // the line is over.
    while (m_LipKey <= m_Line.keys.size() && time > m_Line.keys[m_LipKey - 1].endTime)
      ++m_LipKey;
    const bool isOver = m_LipKey > m_Line.keys.size();
    // Set only when the key changes. The number starts at 0 and is raised to at least 1, so the
    // first key counts as a change too.
    if (speaker && m_LipKey != previous)
      speaker->SetFaceVocal(isOver ? LipShape::Neutral : static_cast<LipShape>(m_Line.keys[m_LipKey - 1].viseme), true);
    if (speaker && g_drawPhonemDebug && !isOver)
      ShowLipKey(*speaker, m_Line.keys[m_LipKey - 1], time);
  }
  static void ShowLipKey(const GrannyEntity& speaker, const LipSyncKey& key, int time)
  {
    constexpr const char* kNames[] = {"VOCAL_A", "VOCAL_E", "VOCAL_F", "VOCAL_L", "VOCAL_M",      "VOCAL_O",
                                      "VOCAL_R", "VOCAL_U", "VOCAL_W", "VOCAL_S", "VOCAL_NEUTRAL"};
    constexpr hkvVec3 kAboveHead(0, 0, 150);
    // Visemes beyond the table get its last name: 15 becomes index 10, VOCAL_NEUTRAL.
    const size_t name = std::min<size_t>(key.viseme, std::size(kNames) - 1);
    VaelGame::Get()->GetDebugPrimitives().AddTextEx(FormatString("%s till %i. Now %i", kNames[name], key.endTime, time),
                                                    speaker.GetPosition() + kAboveHead);
  }

  // Properties
  VString m_TextName;
  VString m_AnimationName;
  ForceNonCinematic m_ForceNonCinematic = ForceNonCinematic::False;

  // The line
  VSmartPtr<VLoadingTask> m_VoiceFile;  // null once the line has started
  NodeAnimationLoad m_AnimationLoad;
  VString m_TextId;
  LipSync m_Line;
  size_t m_LipKey = 0;  // number of the current key, beginning with 1
  VSoundObjectPtr m_Sound;
  float m_SpokenTime = 0.0f;       // seconds since the start of the line
  float m_ReadingTimeLeft = 0.0f;  // remaining seconds of a line without a voice
  int m_GestureId = 0;             // ID in the character's playback; 0 if there is none
  bool m_HasEmittedMark = false;
  bool m_IsCinematic = false;
  bool m_IsUpgraded = false;  // became cinematic because a cinematic dialogue was nearby
  bool m_IsVoiceWithoutPlace = false;
  int m_SubtitleId = 0;  // 0 if there is none
};
V_DEFINE_NODE(DialogTake, PreCacheNode, "Node component for all Dialog Lines", "DialogTake");
