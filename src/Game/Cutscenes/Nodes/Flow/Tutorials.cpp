/*
 * Runs tutorial steps inside cutscenes, from plain messages to lessons that restrict the player. A
 * lesson enters itself in VaelGame as the tutorial filter when it starts and leaves when it ends;
 * in between, its Allow methods and IsSkillAllowed decide what is permitted. Game callbacks or the
 * permission itself set m_IsDone, which lets most lessons finish. There is a single filter slot,
 * so two lessons that overlap would displace each other. The message and help nodes forbid
 * nothing: they hand a text name to the HUD or to a game mode and watch there whether it is still
 * shown.
 */
#include "Engine/Scene/Trigger.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/GUI/Modes/SkillRingMode.h"
#include "Game/GUI/Modes/TutorialMessageMode.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Nodes that teach the player. Some only show a text. The others wait until the player has done what they teach, and
// forbid other actions meanwhile.

static void DropStepSkip()
{
  // Withdraws only a request to skip one step, so that it doesn't carry over from one node to the
  // next. Requests of other kinds stay in force.
  if (VaelGame::Get()->m_SkipRequest == SkipRequest::Step)
    VaelGame::Get()->m_SkipRequest = SkipRequest::None;
}

// Emits a channel whenever the player becomes noticed or unnoticed.
class TutorialAwarenessNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    DropStepSkip();
    // Starts from the hidden state: if the player is already noticed, "shown" follows in the first
    // frame, while an unnoticed player causes no channel at first.
    m_IsShown = false;
  }
  void ExecEachFrame() override
  {
    const AwarenessRadar* radar = GetAwarenessRadar();
    const bool isShown = radar && radar->GetLastMaximum() > 0.0f;
    // Without a radar the last state is kept, so the loss of the radar isn't reported as "hidden".
    if (!radar || isShown == m_IsShown)
      return;
    m_IsShown = isShown;
    EmitChannel(isShown ? "shown" : "hidden");
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"shown", "hidden"});
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // Without this, a game saved after "shown" would emit it a second time when loaded.
    SaveGameExchangeBool(m_IsShown);
  }

private:
  bool m_IsShown = false;  // the state that was emitted last
};
V_DEFINE_NODE(TutorialAwarenessNode, Node);

namespace
{
// Base of the nodes that wait for one action of the player. The derived classes decide which actions are allowed.
class LessonNode : public Node, public TutorialActionFilter, public IVisCallbackHandler_cl
{
public:
  // A derived class that overrides OnStart or OnEnd must call the one here too, or its filter is
  // never entered or never removed.
  void OnStart() override
  {
    DropStepSkip();
    m_IsDone = false;
    VaelGame::Get()->m_TutorialFilter = this;
  }
  // Both conditions are needed: the player's action alone doesn't end the node before the base
  // class agrees, and the base class can't end it before the action.
  bool IsFinished() override { return m_IsDone && Node::IsFinished(); }
  // Once this is done, the game no longer asks a lesson that has ended.
  void OnEnd() override { VaelGame::Get()->m_TutorialFilter = nullptr; }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeBool(m_IsDone);
  }
  // Empty rather than pure, since the lessons that register for no callback have nothing to
  // handle.
  void OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) override {}

protected:
  // True if the target is in the trigger box that the property refers to.
  bool IsInBox(const VString& box, const CoverCandidate& target)
  {
    // If the property leads to no trigger box, every target counts as outside, and the lesson
    // accepts none.
    const auto* trigger = VaelReference<TriggerBoxEntity_cl>::Resolve(box, *this);
    return trigger && trigger->ContainsPoint(target.target);
  }

  bool m_IsDone = false;
};

constexpr const char* kLessonStarted = "node_started";
}

// Waits for a drain that is carried through to its end. An aborted drain is reported, and the
// lesson goes on, so the player can try again.
class TutorialDrainNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    LessonNode::OnStart();
    g_Callbacks.OnInstantKillFinished.RegisterCallback(this);
    ShowRadar(false);
    // Emitted last, when the filter and the callback are in place, so that whatever reacts to the
    // channel finds the lesson ready.
    EmitChannel(kLessonStarted);
  }
  void OnEnd() override
  {
    // Undoes OnStart in reverse order. The callback has to be deregistered, or a node that has
    // ended would still be called.
    ShowRadar(true);
    g_Callbacks.OnInstantKillFinished.DeregisterCallback(this);
    LessonNode::OnEnd();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {kLessonStarted, "drain_canceled", "drain_started", "instantkill_attempted"});
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // The sender tells what kind of data has arrived, so this check must come before the cast
    // below.
    if (data->m_pSender != &g_Callbacks.OnInstantKillFinished)
      return;
    if (static_cast<InstantKillFinishedData&>(*data).m_IsAborted)
      EmitChannel("drain_canceled");
    else
      m_IsDone = true;
  }

  // Instant kills are allowed as a skill, although this lesson doesn't want them: the attempt then
  // reaches AllowKill, which refuses it and reports it through a channel.
  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "drain" || skillId == "instant_kill"; }
  bool AllowKill(int killType) override
  {
    // Every type other than KillType_Drain is treated as an instant kill. A channel is emitted on
    // each call, whether the kill is allowed or not.
    const bool isDrain = killType == KillType_Drain;
    EmitChannel(isDrain ? "drain_started" : "instantkill_attempted");
    return isDrain;
  }

private:
  static void ShowRadar(bool isShown)
  {
    if (AwarenessRadar* radar = GetAwarenessRadar())
      radar->m_IsEnabled = isShown;
  }
};
V_DEFINE_NODE(TutorialDrainNode, Node);

// The counterpart of the drain lesson: the same two skills are allowed, but AllowKill lets
// everything through except a drain.
class TutorialInstantKillNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    LessonNode::OnStart();
    g_Callbacks.OnInstantKillFinished.RegisterCallback(this);
    EmitChannel(kLessonStarted);
  }
  void OnEnd() override
  {
    g_Callbacks.OnInstantKillFinished.DeregisterCallback(this);
    LessonNode::OnEnd();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {kLessonStarted, "drain_attempted", "instantkill_started"});
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // With |= a later callback from another sender can't take back a success. The data isn't
    // examined for an abort, as it is in the drain lesson.
    m_IsDone |= data->m_pSender == &g_Callbacks.OnInstantKillFinished;
  }

  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "drain" || skillId == "instant_kill"; }
  bool AllowKill(int killType) override
  {
    const bool isDrain = killType == KillType_Drain;
    EmitChannel(isDrain ? "drain_attempted" : "instantkill_started");
    return !isDrain;
  }
};
V_DEFINE_NODE(TutorialInstantKillNode, Node);

// Finishes in two steps: activating the skill sets m_HasLeapt, and the next finished teleport then
// sets m_IsDone. This way the node lasts until the player has arrived.
class TutorialShadowLeapNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&TutorialShadowLeapNode::m_TargetTriggerBox>(
        "TargetTriggerBox", "", "Target trigger box for the shadow leap: Only leaps into that box will be accepted.",
        "VaelReference");
  }
  void OnStart() override
  {
    LessonNode::OnStart();
    // A leap from an earlier run of this node must not let the first teleport complete the new
    // one.
    m_HasLeapt = false;
    g_Callbacks.OnSkillActivated.RegisterCallback(this);
    g_Callbacks.OnTeleportFinished.RegisterCallback(this);
    EmitChannel(kLessonStarted);
  }
  void OnEnd() override
  {
    g_Callbacks.OnSkillActivated.DeregisterCallback(this);
    g_Callbacks.OnTeleportFinished.DeregisterCallback(this);
    LessonNode::OnEnd();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {kLessonStarted, "invalid_target", "shadowleap_started"});
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    if (data->m_pSender == &g_Callbacks.OnTeleportFinished)
      m_IsDone |= m_HasLeapt;  // other teleports, such as the one of a loaded game, don't count
    else if (data->m_pSender == &g_Callbacks.OnSkillActivated &&
             static_cast<SkillActivatedData&>(*data).m_SkillId.EqualsI("shadow_leap"))
    {
      // Only noted here; m_IsDone has to wait for OnTeleportFinished.
      m_HasLeapt = true;
      EmitChannel("shadowleap_started");
    }
  }

  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "shadow_leap"; }
  bool AllowTeleport(Teleport kind, const CoverCandidate& target) override
  {
    // Taking cover is refused even inside the box. Any other kind of teleport is allowed if its
    // target lies in the box.
    const bool isAllowed = kind != Teleport::Cover && IsInBox(m_TargetTriggerBox, target);
    if (!isAllowed)
      EmitChannel("invalid_target");
    return isAllowed;
  }

private:
  VString m_TargetTriggerBox;
  bool m_HasLeapt = false;
};
V_DEFINE_NODE(TutorialShadowLeapNode, Node);

// Works without callbacks: the lesson is complete as soon as AllowTeleport has permitted a switch,
// not when the movement is over.
class TutorialSwitchCoverNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&TutorialSwitchCoverNode::m_TargetTriggerBox>(
        "TargetTriggerBox", "", "Target trigger box for the cover switch: Only leaps into that box will be accepted.",
        "VaelReference");
  }
  void OnStart() override
  {
    LessonNode::OnStart();
    EmitChannel(kLessonStarted);
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {kLessonStarted, "invalid_target"});
  }

  bool AllowTeleport(Teleport kind, const CoverCandidate& target) override
  {
    // Moving into cover inside the box is allowed as well, so the player can get into position
    // first, but only a switch completes the lesson. A leap is refused wherever it leads.
    const bool isAllowed = kind != Teleport::Leap && IsInBox(m_TargetTriggerBox, target);
    if (!isAllowed)
      EmitChannel("invalid_target");
    m_IsDone |= isAllowed && kind == Teleport::Switch;
    return isAllowed;
  }

private:
  VString m_TargetTriggerBox;
};
V_DEFINE_NODE(TutorialSwitchCoverNode, Node);

class TutorialVampiricRegenerationNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  bool IsFinished() override
  {
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    // Calls Node instead of LessonNode because nothing in this class sets m_IsDone, so the
    // inherited check would never succeed. The lesson ends when the regeneration time has run out.
    // That also holds before any regeneration, and then the base class alone decides.
    return (!avatar || avatar->m_Health.m_fRegenerationTimeLeft <= 0.0f) && Node::IsFinished();
  }
  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "vampiric_regeneration"; }
};
V_DEFINE_NODE(TutorialVampiricRegenerationNode, Node);

class TutorialVampiricVisionNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    LessonNode::OnStart();
    g_Callbacks.OnSkillActivated.RegisterCallback(this);
  }
  void OnEnd() override
  {
    g_Callbacks.OnSkillActivated.DeregisterCallback(this);
    LessonNode::OnEnd();
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // The sender is tested first, since the cast is valid only for data of OnSkillActivated.
    // Activating the skill is enough; the lesson doesn't wait for its effect to end.
    m_IsDone |= data->m_pSender == &g_Callbacks.OnSkillActivated &&
                static_cast<SkillActivatedData&>(*data).m_SkillId.EqualsI(kSkill);
  }
  bool IsSkillAllowed(const VString& skillId) const override { return skillId == kSkill; }

private:
  static constexpr const char* kSkill = "vampiric_vision";
};
V_DEFINE_NODE(TutorialVampiricVisionNode, Node);

// Messages

static constexpr const char* kInfoTexts = "VaelLocaTextNames?title=Select Infotext&filter=^infotext_";

// Shows a text beside the game, or one that the player must confirm.
class TutorialMessageNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = TutorialMessageNode;
    list.Add<&This::m_TextName>("LocaTextName", "", "Loca text name", kInfoTexts);
    list.Add<&This::m_IsModal>("Modal", "FALSE", "If true, the Game is paused to show this message");
    list.Add<&This::m_ShowAwarenessRing>("ShowAwarenessRing", "FALSE",
                                         "If true, the awareness ring is not hidden while in Tutorial mode. Does not "
                                         "have any effect if Modal is false");
  }
  void OnStart() override
  {
    DropStepSkip();
    m_MessageId = kNoMessage;
    if (m_IsModal)
      ShowModal();
    else if (GUIIngame* hud = GetGUIIngame())
      Show(*hud);
  }
  void ExecEachFrame() override
  {
    const GUIIngame* hud = GetGUIIngame();
    // Another message in the HUD, or no HUD at all, means that this text is no longer visible, so
    // the rest of its time is dropped.
    if (!hud || hud->m_Lessons.GetTutorialMessageId() != m_MessageId)
      SetRemainingTime(0.0f);
  }
  void OnEnd() override
  {
    // A skip requested while the message was shown is used up by this node and doesn't reach the
    // next one.
    DropStepSkip();
    GUIIngame* hud = GetGUIIngame();
    // Hides only its own message. If another node has replaced it meanwhile, the IDs differ and
    // the newer text stays.
    if (!m_IsModal && hud && hud->m_Lessons.GetTutorialMessageId() == m_MessageId)
      hud->m_Lessons.HideTutorialMessage();
  }

private:
  static constexpr int kNoMessage = -1;

  void ShowModal() const
  {
    GameModeManager* modes = GetGameModeManager();
    auto* mode = modes ? modes->FindMode<TutorialMessageMode>() : nullptr;
    // Without the mode the message is left out, and the game isn't paused.
    if (!mode)
      return;
    modes->SwitchMode(mode);
    mode->SetMessage(m_TextName.AsChar());
    if (AwarenessRadar* radar = GetAwarenessRadar())
      radar->m_IsEnabled = m_ShowAwarenessRing;
  }
  void Show(GUIIngame& hud)
  {
    // A node without a text name serves to clear the HUD: it hides the current message, whichever
    // node has shown it, and m_MessageId stays at kNoMessage.
    if (m_TextName.IsEmpty())
      return hud.m_Lessons.HideTutorialMessage();
    const TextTable& texts = GetGameGlobals()->GetTexts();
    m_MessageId = hud.m_Lessons.ShowTutorialMessage(m_TextName, texts.GetText(m_TextName.View()));
    // A length of 0 means that the text sets the duration through its reading time. Any other
    // length stays as it is.
    if (m_Length == 0.0f)
      SetRemainingTime(texts.GetReadingTime(m_TextName.View()));
  }

  VString m_TextName;
  bool m_IsModal = false;
  bool m_ShowAwarenessRing = false;
  int m_MessageId = kNoMessage;  // ID of the message in the HUD
};
V_DEFINE_NODE(TutorialMessageNode, Node);

namespace
{
// Adds a help text to a screen that the player opens, until the player has closed it.
template <typename Mode>
class HelpNode : public Node
{
public:
  void OnStart() override
  {
    DropStepSkip();
    SetInfoText(m_TextName);
  }
  bool IsFinished() override
  {
    const Mode* mode = FindMode();
    // The name stored in the mode is the signal: the node waits while it is there, and can finish
    // once it is empty or the mode doesn't exist. The node needs no state of its own for this.
    return (!mode || mode->GetInfoTextName().IsEmpty()) && Node::IsFinished();
  }
  // Also removes the text if the node ends before the player has closed the screen.
  void OnEnd() override { SetInfoText(""); }

protected:
  // The member is private to the template, so the derived classes register it through this method
  // from their own AddProperties.
  static void AddText(NodeProperties& list)
  {
    list.Add<&HelpNode::m_TextName>("LocaTextName", "", "Loca text name of help that is shown within the skill ring.",
                                    kInfoTexts);
  }

private:
  // Searched anew on each call rather than kept, so a missing manager or mode is noticed every
  // time and leads to null.
  static Mode* FindMode() { return GetGameModeManager() ? GetGameModeManager()->FindMode<Mode>() : nullptr; }
  static void SetInfoText(const VString& textName)
  {
    if (Mode* mode = FindMode())
      mode->SetInfoText(textName);
  }

  VString m_TextName;
};
}

// Gives the template a concrete class that V_DEFINE_NODE can register. The mode in the template
// argument alone decides which screen gets the help.
class TutorialShowHelpInSkillRingNode : public HelpNode<SkillRingMode>
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list) { AddText(list); }
};
V_DEFINE_NODE(TutorialShowHelpInSkillRingNode, Node);

class TutorialShowHelpInSkillMenuNode : public HelpNode<SkillMenuMode>
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list) { AddText(list); }
};
V_DEFINE_NODE(TutorialShowHelpInSkillMenuNode, Node);
