#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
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
#include "Game/World/ConditionManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Nodes that teach the player. Some only show a text. The others wait until the player has done what they teach, and
// forbid other actions meanwhile.

static void DropStepSkip()
{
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
    m_IsShown = false;
  }
  void ExecEachFrame() override
  {
    const AwarenessRadar* radar = GetAwarenessRadar();
    const bool isShown = radar && radar->WasRingVisible();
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
  void OnStart() override
  {
    DropStepSkip();
    m_IsDone = false;
    VaelGame::Get()->m_TutorialFilter = this;
  }
  bool IsFinished() override { return m_IsDone && Node::IsFinished(); }
  void OnEnd() override { VaelGame::Get()->m_TutorialFilter = nullptr; }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeBool(m_IsDone);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) override {}

protected:
  // True if the target is in the trigger box that the property refers to.
  bool IsInBox(const VString& box, const CoverCandidate& target)
  {
    const auto* trigger = VaelReference<TriggerBoxEntity_cl>::Resolve(box, *this);
    return trigger && trigger->ContainsPoint(target.target);
  }

  bool m_IsDone = false;
};

constexpr const char* kLessonStarted = "node_started";
}

class TutorialDrainNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    LessonNode::OnStart();
    g_Callbacks.OnInstantKillFinished.RegisterCallback(this);
    ShowRadar(false);
    EmitChannel(kLessonStarted);
  }
  void OnEnd() override
  {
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
    if (data->m_pSender != &g_Callbacks.OnInstantKillFinished)
      return;
    if (static_cast<InstantKillFinishedData&>(*data).m_IsAborted)
      EmitChannel("drain_canceled");
    else
      m_IsDone = true;
  }

  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "drain" || skillId == "instant_kill"; }
  bool AllowKill(int killType) override
  {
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
      m_HasLeapt = true;
      EmitChannel("shadowleap_started");
    }
  }

  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "shadow_leap"; }
  bool AllowTeleport(Teleport kind, const CoverCandidate& target) override
  {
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
    const bool isAllowed = kind != Teleport::Leap && target.isValid && IsInBox(m_TargetTriggerBox, target);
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
    return (!avatar || avatar->m_Health.m_fRegenerationTimeLeft <= 0.0f) && Node::IsFinished();
  }
  bool IsSkillAllowed(const VString& skillId) const override { return skillId == "vampiric_regeneration"; }
};
V_DEFINE_NODE(TutorialVampiricRegenerationNode, Node);

// Teaches vampiric vision. Doesn't forbid other actions, because guards may come and the player must be able to react.
class TutorialVampiricVisionNode : public LessonNode
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    LessonNode::OnStart();
    VaelGame::Get()->m_TutorialFilter = nullptr;
    g_Callbacks.OnSkillActivated.RegisterCallback(this);
  }
  void OnEnd() override
  {
    g_Callbacks.OnSkillActivated.DeregisterCallback(this);
    LessonNode::OnEnd();
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    m_IsDone |= data->m_pSender == &g_Callbacks.OnSkillActivated &&
                static_cast<SkillActivatedData&>(*data).m_SkillId.EqualsI(kSkill);
  }

private:
  static constexpr const char* kSkill = "vampiric_vision";
};
V_DEFINE_NODE(TutorialVampiricVisionNode, Node);

// Messages

static constexpr const char* kInfoTexts = "VaelLocaTextNames?title=Select Infotext&filter=^infotext_";

// Shows a text beside the game, or one that the player must confirm. Texts take turns: a hint waits until the one on
// the screen has been there long enough to be read. A text without an end (Length -1) belongs to what the player is
// doing right now, and news to what has just happened: both are shown at once, and a hint that they have replaced comes
// again, unless it had almost been read.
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
    list.Add<&This::m_Invitation>("Invitation", "None",
                                  "Whether the text invites to the menu of gifts. It ends when the player has spent a "
                                  "point there. 'Unnoticed': it is shown only while nobody notices the player.",
                                  "None/Unnoticed/Always");
    list.Add<&This::m_IsNews>(
        "News", "FALSE", "Tells what has just happened. It doesn't wait for other texts, and is never shown late.");
    list.Add<&This::m_EndFlag>("EndFlag", "",
                               "Scene flag that ends the text, also while it waits for others: the player needs it no "
                               "more.");
  }
  void OnStart() override
  {
    DropStepSkip();
    m_MessageId = kNoMessage;
    m_IsWaiting = false;
    m_UnreadShare = 0.0f;
    m_PointsToSpend = CountGiftPoints();
    GUIIngame* hud = GetGUIIngame();
    m_Drops = hud ? hud->m_TutorialDrops : 0;
    if (m_IsModal)
      ShowModal();
    else if (hud && !IsOutdated())
      Show(*hud);
  }
  void ExecEachFrame() override
  {
    GUIIngame* hud = GetGUIIngame();
    if (!hud || IsOver(*hud))
      return SetRemainingTime(0.0f);
    if (hud->m_TutorialMessageId != m_MessageId || IsUnwelcome())
      return Show(*hud);
    m_UnreadShare = hud->GetUnreadShare();
    if (!hud->IsVisible())  // nobody can read it now
      SetRemainingTime(GetRemainingTime() + Vision::GetTimer()->GetTimeDifference());
  }
  void OnEnd() override
  {
    DropStepSkip();
    GUIIngame* hud = GetGUIIngame();
    if (!m_IsModal && hud && hud->m_TutorialMessageId == m_MessageId)
      hud->HideTutorialMessage();
  }

private:
  static constexpr int kNoMessage = -1;
  enum class Invitation : int32_t
  {
    None,
    Unnoticed,
    Always
  };

  void ShowModal() const
  {
    GameModeManager* modes = GetGameModeManager();
    auto* mode = modes ? modes->FindMode<TutorialMessageMode>() : nullptr;
    if (!mode)
      return;
    modes->SwitchMode(mode);
    mode->SetMessage(m_TextName.AsChar());
    if (AwarenessRadar* radar = GetAwarenessRadar())
      radar->m_IsEnabled = m_ShowAwarenessRing;
  }
  static int CountGiftPoints()
  {
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    return avatar ? avatar->m_Experience.UnusedSkillPoints : 0;
  }
  bool IsUrgent() const { return m_Length == -1.0f; }
  bool IsUnwelcome() const
  {
    return m_Invitation == Invitation::Unnoticed && AIZoneMgr::Get() && AIZoneMgr::Get()->IsAvatarNoticed();
  }
  bool IsOutdated() const { return !m_EndFlag.IsEmpty() && GetConditionManager(FlagScope::Scene).IsFlagSet(m_EndFlag); }
  bool IsOver(const GUIIngame& hud) const
  {
    constexpr float kNegligibleShare = 0.25f;  // of a text whose end the player can guess
    const bool isAccepted = m_Invitation != Invitation::None && CountGiftPoints() < m_PointsToSpend;
    const bool isReplaced = !m_IsWaiting && hud.m_TutorialMessageId != m_MessageId;
    return isAccepted || IsOutdated() || hud.m_TutorialDrops != m_Drops ||
           (isReplaced && (m_IsNews || m_UnreadShare < kNegligibleShare));
  }
  // Shows the text for its whole time, or waits with it.
  void Show(GUIIngame& hud)
  {
    if (m_TextName.IsEmpty())
      return hud.DropTutorialMessages();
    const TextTable& texts = GetGameGlobals()->GetTexts();
    SetRemainingTime(IsUrgent() ? m_Length : std::max(m_Length, texts.GetReadingTime(m_TextName.View())));
    const bool cutsIn = m_MessageId == kNoMessage && !m_IsWaiting && (IsUrgent() || m_IsNews);
    m_IsWaiting = IsUnwelcome() || !(cutsIn || hud.HasRoomForHint());
    if (m_IsWaiting && hud.m_TutorialMessageId == m_MessageId)
      hud.HideTutorialMessage();
    if (m_IsWaiting)
      return;
    m_MessageId = hud.ShowTutorialMessage(m_TextName, texts.GetText(m_TextName.View()));
    hud.m_IsTutorialMessageUrgent = IsUrgent();
    m_UnreadShare = 1.0f;
  }

  VString m_TextName;
  bool m_IsModal = false;
  bool m_ShowAwarenessRing = false;
  Invitation m_Invitation = Invitation::None;
  int m_PointsToSpend = 0;       // an invitation ends when the player has spent one of them
  int m_MessageId = kNoMessage;  // ID of the message in the HUD
  bool m_IsWaiting = false;      // until there is room for it
  bool m_IsNews = false;
  VString m_EndFlag;
  float m_UnreadShare = 0.0f;  // 1 when the message has just appeared
  int m_Drops = 0;             // GUIIngame::m_TutorialDrops when the node started
};
V_DEFINE_NODE(TutorialMessageNode, Node);

// Says how to use a skill when that would help the player, and goes when he has used it or when it wouldn't help any
// more. The text comes again another time, until he has either used the skill or had time to read.
class SkillLessonNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SkillLessonNode;
    list.Add<&This::m_TextName>("LocaTextName", "", "Loca text name", kInfoTexts);
    list.Add<&This::m_SkillName>("SkillName", "", "Name of the skill. Whoever has used it before needs no lesson.");
    list.Add<&This::m_Flag>("Flag", "", "Scene flag that must be set, and is cleared while the text is shown.");
  }
  void OnStart() override
  {
    DropStepSkip();
    m_IsShown = m_IsRead = false;
  }
  void ExecEachFrame() override
  {
    GUIIngame* hud = GetGUIIngame();
    const Skill* skill = FindSkill();
    if (!hud || !skill)
      return;
    if (!m_IsShown && CanShow(*hud) && skill->WouldHelpNow())
      Show(*hud);
    else if (m_IsShown && (!skill->IsUsableNow() || hud->m_TutorialMessageId != m_MessageId))
      Hide();
    else if (m_IsShown && hud->IsVisible())
      m_IsRead = (m_SecondsToRead -= Vision::GetTimer()->GetTimeDifference()) <= 0.0f;
  }
  bool IsFinished() override
  {
    const Skill* skill = FindSkill();
    return m_IsRead || !skill || skill->WasEverUsed();
  }
  void OnEnd() override { Hide(); }
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeBool(m_IsShown);  // the saved game lacks the flag then, which the next frame sets again
  }

private:
  static ConditionFlags& GetFlags() { return *ConditionManager::GetSceneConditionManager(); }
  const Skill* FindSkill() const
  {
    const Avatar* avatar = VaelGame::Get()->m_Avatar;
    return avatar ? avatar->GetSkillManager().GetSkill(m_SkillName.AsChar()) : nullptr;
  }
  bool CanShow(const GUIIngame& hud) const
  {
    return hud.IsVisible() && hud.HasRoomForHint() && GetFlags().IsFlagSet(m_Flag);
  }
  void Show(GUIIngame& hud)
  {
    const TextTable& texts = GetGameGlobals()->GetTexts();
    m_MessageId = hud.ShowTutorialMessage(m_TextName, texts.GetText(m_TextName.View()));
    hud.m_IsTutorialMessageUrgent = false;
    m_SecondsToRead = m_Length > 0.0f ? m_Length : texts.GetReadingTime(m_TextName.View());
    GetFlags().ClearFlag(m_Flag);
    m_IsShown = true;
  }
  void Hide()
  {
    if (!std::exchange(m_IsShown, false))
      return;
    GetFlags().SetFlag(m_Flag);
    if (GUIIngame* hud = GetGUIIngame(); hud && hud->m_TutorialMessageId == m_MessageId)
      hud->HideTutorialMessage();
  }

  VString m_TextName;
  VString m_SkillName;
  VString m_Flag;
  int m_MessageId = -1;  // ID of the message in the HUD
  float m_SecondsToRead = 0.0f;
  bool m_IsShown = false;
  bool m_IsRead = false;
};
V_DEFINE_NODE(SkillLessonNode, Node);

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
    return (!mode || mode->GetInfoTextName().IsEmpty()) && Node::IsFinished();
  }
  void OnEnd() override { SetInfoText(""); }

protected:
  static void AddText(NodeProperties& list)
  {
    list.Add<&HelpNode::m_TextName>("LocaTextName", "", "Loca text name of help that is shown within the skill ring.",
                                    kInfoTexts);
  }

private:
  static Mode* FindMode() { return GetGameModeManager() ? GetGameModeManager()->FindMode<Mode>() : nullptr; }
  static void SetInfoText(const VString& textName)
  {
    if (Mode* mode = FindMode())
      mode->SetInfoText(textName.AsChar());
  }

  VString m_TextName;
};
}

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
