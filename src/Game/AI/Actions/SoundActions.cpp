/*
 * Plays a guard's spoken lines and sound events, stops a line, and hands quips to the avatar and
 * notices to the HUD, as actions registered by name at the end. The two playing actions share a
 * base that runs a countdown: the subclass only supplies startSound(), and the base turns its
 * result into a running time. Spoken lines also share the dialogue fields in the guard's
 * knowledge, by which a new line is weighed against the current one and a quip can be stopped. The
 * instant actions return true even when there was nothing to act on.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Quips.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Actions that make a guard audible, or let the avatar comment on it.

// Base of actions that play a sound. They run for a given time, not until the sound ends.
class AIAction_PlaySoundBase : public AIAction
{
public:
  AIAction_PlaySoundBase(AIContext& context, const AIString& soundFileName, float finishCountdown)
      : AIAction(context),
        m_SoundFileName(soundFileName.c_str()),
        m_FinishCountdown(finishCountdown)
  {}

  // Shortens the countdown by one second if no sound came about. With 3 seconds given, a silent
  // action runs for 2; with 1 or less it succeeds at once.
  AIActionStatus doStartExecution() override
  {
    if (!GetSoundInstance(startSound()))
      m_FinishCountdown -= 1.0f;
    return GetStatus();
  }
  AIActionStatus doExecute() override
  {
    // Takes off the engine's frame time, so the countdown matches real seconds only if this runs
    // once per frame.
    m_FinishCountdown -= Vision::GetTimer()->GetTimeDifference();
    return GetStatus();
  }
  // The countdown is the only value that changes while the action runs. The file name comes from
  // the constructor again, and loading does not call startSound().
  void serialize(bool /*writing*/) override { SaveGameExchangeFloat(m_FinishCountdown); }

protected:
  virtual VSoundObjectPtr startSound() = 0;  // returns null when nothing plays

  VString m_SoundFileName;
  float m_FinishCountdown;  // seconds

private:
  AIActionStatus GetStatus() const
  {
    return m_FinishCountdown > 0.0f ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
  }
};

class AIAction_PlaySoundDialog : public AIAction_PlaySoundBase
{
public:
  AIAction_PlaySoundDialog(AIContext& context, const AIString& soundFileName, float finishCountdown, int priority)
      : AIAction_PlaySoundBase(context, soundFileName, finishCountdown),
        m_Priority(priority)
  {}
  VString getDebugText() override
  {
    return FormatString("%s (finishCountdown = %f, priority = %i)", m_SoundFileName.AsChar(), m_FinishCountdown,
                        m_Priority);
  }

protected:
  // Replaces the current line only by a different one that is at least as important. While a line
  // of priority 5 plays, a new one of 5 or 3 stops it, but one of 10 gets null and stays silent.
  VSoundObjectPtr startSound() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    if (VSoundInstance* line = GetSoundInstance(knowledge.dialogueSound))
    {
      // Refers to the line that is already playing, not to the new one.
      const bool isMoreImportant = knowledge.dialoguePriority < m_Priority;
      // The same line, compared without regard to case, plays on instead of starting over.
      if (isMoreImportant || knowledge.dialogueName.EqualsI(m_SoundFileName))
        return nullptr;
      line->Stop();
    }
    // Priority and name are stored even if no sound results. That does not block later lines,
    // because both are read only while dialogueSound has an instance.
    knowledge.dialogueSound = m_Context.zone->quips->PlayQuip(m_SoundFileName, m_FinishCountdown, m_Context);
    knowledge.dialoguePriority = m_Priority;
    knowledge.dialogueName = m_SoundFileName;
    return knowledge.dialogueSound;
  }

private:
  int m_Priority;  // a smaller value is more important
};

class AIAction_PlaySoundEvent : public AIAction_PlaySoundBase
{
public:
  AIAction_PlaySoundEvent(AIContext& context, const AIString& soundFileName, float finishCountdown,
                          bool fromOwnPosition)
      : AIAction_PlaySoundBase(context, soundFileName, finishCountdown),
        m_FromOwnPosition(fromOwnPosition)
  {}
  VString getDebugText() override
  {
    return FormatString("%s (finishCountdown = %f, fromOwnPosition = %s)", m_SoundFileName.AsChar(), m_FinishCountdown,
                        m_FromOwnPosition ? "true" : "false");
  }

protected:
  VSoundObjectPtr startSound() override
  {
    // A guard outside the current zone stays silent without a warning. The action still runs, one
    // second shorter.
    if (!m_Context.zone->zone.IsCurrentZone())
      return nullptr;
    VSoundStart start;
    // Without this flag the start position keeps the default of VSoundStart.
    if (m_FromOwnPosition)
      start.position = m_Context.enemy->GetPosition();
    VSoundObjectPtr sound = VSoundManager::GlobalManager().PlayEvent(m_SoundFileName, start);
    if (!GetSoundInstance(sound))
      VisError_cl::Warning("[AI #%i] AIAction_PlaySoundEvent::startSound: could not play sound '%s'\n",
                           m_Context.number, m_SoundFileName.AsChar());
    return sound;
  }

private:
  bool m_FromOwnPosition;
};

class AIAction_StopCurrentQuip : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    if (VSoundInstance* line = GetSoundInstance(m_Context.knowledge->dialogueSound))
      line->Stop();
    // Priority and name can stay as they are, since startSound() ignores them once there is no
    // sound instance.
    m_Context.knowledge->dialogueSound = nullptr;
    return true;
  }
};

// Makes the player's character say a line.
class AIAction_SendPlayQuipMsgToGlobalPlayer : public AIInstantAction
{
public:
  AIAction_SendPlayQuipMsgToGlobalPlayer(AIContext& context, const AIString& quipName)
      : AIInstantAction(context),
        m_QuipName(quipName)
  {}
  bool doInstant() override
  {
    // The message carries the address of the member, so the receiver must read it as a
    // std::string, and the address is good only as long as this action exists.
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      VisGame_cl::SendMsg(avatar, VAEL_MSG_QUIP, reinterpret_cast<intptr_t>(&m_QuipName));
    return true;
  }
  VString getDebugText() override { return FormatString("quipName = '%s'", m_QuipName.c_str()); }

private:
  std::string m_QuipName;
};

class AIAction_UINotification : public AIInstantAction
{
public:
  AIAction_UINotification(AIContext& context, const AIString& notification)
      : AIInstantAction(context),
        m_Notification(notification.c_str())
  {}
  bool doInstant() override
  {
    // Without a HUD, or for a guard in another zone, the notice is dropped and not kept for later.
    if (GUIIngame* interface = GetGUIIngame(); interface && m_Context.zone->zone.IsCurrentZone())
      interface->m_Notices.QueueNotice(m_Notification);
    return true;
  }
  VString getDebugText() override { return m_Notification; }

private:
  VString m_Notification;
};

// A line without $priority gets 999, so one with a smaller number wins against it.
static const auto s_PlaySoundDialog = RegisterAIAction<AIAction_PlaySoundDialog>(
    "$playSoundDialog", AIBTStringParamSpec("$soundFileName"), AIBTFloatParamSpec("$finishCountdown"),
    AIBTIntParamSpec("$priority", 999));
static const auto s_PlaySoundEvent = RegisterAIAction<AIAction_PlaySoundEvent>(
    "$playSoundEvent", AIBTStringParamSpec("$soundFileName"), AIBTFloatParamSpec("$finishCountdown"),
    AIBTBoolParamSpec("$fromOwnPosition", false));
static const auto s_StopCurrentQuip = RegisterAIAction<AIAction_StopCurrentQuip>("$stopCurrentQuip");
static const auto s_SendPlayQuipMsgToGlobalPlayer = RegisterAIAction<AIAction_SendPlayQuipMsgToGlobalPlayer>(
    "$sendPlayQuipMsgToGlobalPlayer", AIBTStringParamSpec("$quipName"));
static const auto s_UINotification =
    RegisterAIAction<AIAction_UINotification>("$uiNotification", AIBTStringParamSpec("$notification"));
