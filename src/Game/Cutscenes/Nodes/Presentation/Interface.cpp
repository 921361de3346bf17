/*
 * Cutscene nodes that show hints, mails, gauges and mission goals. Text hints and gauges are sent
 * to the HUD again every frame and taken away when the node ends, while a mail is opened once at
 * the start. The HUD may be absent, so each use of it is checked first. A mission goal is also set
 * once, but it stays after the node has ended, until another node with the same goal name moves or
 * removes it.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Object3D.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/VaelGame.h"

// Nodes that show something to the player

// Shows a hint at its object until the player confirms it, or opens a mail.
class ShowHintNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ShowHintNode::m_Text>("Text", "", "Content text of the hint. Will be wrapped automatically.",
                                    "VaelLocaTextNames?title=Select mail&filter=^hint_[^_]+_mail_");
    list.Add<&ShowHintNode::m_Mode>("Mode", "TEXT", "The form of the hint.", "TEXT/PDA");
  }
  void OnStart() override
  {
    // A text hint needs nothing here, as ExecEachFrame shows it.
    if (m_Mode != Mode::Pda || m_Text.IsEmpty() || !GetGUIIngame())
      return;
    OpenPdaMode(m_Text);
    GetAchievementTracker().RecordReadMail(m_Text);
  }
  void OnResume() override {}  // the game can't be saved while the player reads a mail
  void ExecEachFrame() override
  {
    if (m_Mode != Mode::Text || m_Text.IsEmpty() || !GetGUIIngame())
      return;
    if (const auto* object = GetObject<VisObject3D_cl>())
      GetGUIIngame()->m_Lessons.ShowDebugHint(object, m_Text);
  }
  bool IsFinished() override
  {
    // A mail needs no confirmation here. For a text hint the Back trigger is read only once the
    // node's own condition holds, so an earlier press that has been released does not count.
    return Node::IsFinished() &&
           (m_Mode == Mode::Pda || VaelGame::Get()->GetInputMap()->GetTriggerState(kTrigger_Back) != 0.0f);
  }
  void OnEnd() override
  {
    if (!GetGUIIngame())
      return;
    // Passing no object takes the hint away.
    if (m_Mode == Mode::Text)
      GetGUIIngame()->m_Lessons.ShowDebugHint(nullptr, "");
    else
      AwardMail();
  }

private:
  // Gives experience when the mail is read for the first time.
  void AwardMail() const
  {
    ConditionManager* flags = ConditionManager::GetSceneConditionManager();
    // Each mail has a flag of its own: the text hint_a_mail_b sets XPSystem_HasRead_hint_a_mail_b.
    // The flag is what prevents a second award.
    const VString flag = "XPSystem_HasRead_" + m_Text;
    if (flags->IsFlagSet(flag))
      return;
    flags->SetFlag(flag);
    VaelGame::Get()->GetXPSystem().ShowProgressNotice("pda", "ui_notice_xp_pda", false);
  }

  // Same order as the choices TEXT/PDA in AddProperties. Change both together.
  enum class Mode : int32_t
  {
    Text,
    Pda
  };
  VString m_Text;
  Mode m_Mode = Mode::Text;
};
V_DEFINE_NODE(ShowHintNode, Node);

// Shows a progress bar that fills while the node is running.
class ProgressBarNode : public Node
{
  V_DECLARE_CLASS

public:
  void ExecEachFrame() override
  {
    // Without a length there is no progress to show, so the property gets an error text instead.
    if (m_Length <= 0.0f)
      AppendErrorText("Length", "Length must be >0");
    else if (GetGUIIngame())
      GetGUIIngame()->m_Gauges.SetProgressBar(GetProgress());
  }
  void OnEnd() override
  {
    if (GetGUIIngame())
      GetGUIIngame()->m_Gauges.FadeOutProgressBar();
  }
};
V_DEFINE_NODE(ProgressBarNode, Node);

// Keeps the blood points on the screen while the node is running. The display is forced anew every
// frame, and the end of the node has to release it.
class ShowBloodPointsNode : public Node
{
  V_DECLARE_CLASS

public:
  void ExecEachFrame() override
  {
    if (GetGUIIngame())
      GetGUIIngame()->m_Gauges.UpdateBloodPoints(true);
  }
  void OnEnd() override
  {
    if (GetGUIIngame())
      GetGUIIngame()->m_Gauges.EndForcedBloodPoints();
  }
};
V_DEFINE_NODE(ShowBloodPointsNode, Node);

// Marks the place that the player must reach. Without an object, removes the mark.
class MissionGoalNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&MissionGoalNode::m_Goal>("Goal", "", "Name of the goal (if there are more than one goals).");
  }
  void OnStart() override
  {
    if (m_EngineObjectID.IsEmpty())
      return VaelGame::Get()->RemoveMissionGoal(m_Goal);
    const hkvVec3 position = FindPosition("engineObjectID", m_EngineObjectID);
    // An object that can't be found leaves the goal as it was. The check also comes before the
    // tracker is created, because the tracker is used without a test for null.
    if (position.IsValid())
      VaelGame::Get()->UpdateMissionGoalPosition(m_Goal, CreatePositionTracker(m_EngineObjectID)->GetZoneName(),
                                                 position);
  }

private:
  // Identifies the goal, so the node that removes a mark must use the same name as the one that
  // set it.
  VString m_Goal;
};
V_DEFINE_NODE(MissionGoalNode, Node);
