/*
 * Turns the player's pick among dialogue answers into the outcome channel of a cutscene node.
 * OnStart works out which answers are still available and either opens the HUD's choice or, if
 * just one is left, takes it at once. ExecEachFrame then lets the stick or the mouse move
 * m_Selected until a trigger confirms it. Setting the outcome channel is what finishes the node,
 * and OnEnd gives input, mouse and skipping back. The index in kAnswers ties the parts together:
 * it is the bit in m_Available, the sector of the ring and the place of the HUD's text and box.
 */
#include "Engine/Gui/Context.h"
#include "Game/App/ConditionFlags.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cfloat>
#include <cmath>
#include <numbers>
#include <optional>

// Lets the player choose from up to six answers, which are arranged in a ring. Each answer emits its own channel.
class DialogChoice : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = DialogChoice;
    AddAnswer<&This::m_PositiveText, &This::m_IsPositiveSingleUse>(list, "locaTextNameChoicePositive",
                                                                   "PositiveIsSingleUse");
    AddAnswer<&This::m_NeutralText, &This::m_IsNeutralSingleUse>(list, "locaTextNameChoiceNeutral",
                                                                 "NeutralIsSingleUse");
    AddAnswer<&This::m_NegativeText, &This::m_IsNegativeSingleUse>(list, "locaTextNameChoiceNegative",
                                                                   "NegativeIsSingleUse");
    AddAnswer<&This::m_Detail1Text, &This::m_IsDetail1SingleUse>(list, "locaTextNameChoiceDetail1",
                                                                 "Detail1IsSingleUse");
    AddAnswer<&This::m_Detail2Text, &This::m_IsDetail2SingleUse>(list, "locaTextNameChoiceDetail2",
                                                                 "Detail2IsSingleUse");
    AddAnswer<&This::m_Detail3Text, &This::m_IsDetail3SingleUse>(list, "locaTextNameChoiceDetail3",
                                                                 "Detail3IsSingleUse");
    list.AddTransient<&This::m_ConditionPrefix>(
        "DisableChoiceConditionPrefix", "",
        "If set then you can use conditions to disable choices of this node. Conditions are of the form "
        "<prefix>_(positive|neutral|negative|detail1|detail2|detail3).");
  }
  void Serialize(VArchive& archive) override
  {
    Node::Serialize(archive);
    const int version = archive.ExchangeVersion(1);
    // The answers are exchanged in the order of kAnswers, so reordering that table would change
    // the layout of the archive.
    for (const Answer& answer : kAnswers)
      archive.Exchange(this->*answer.text);
    // Version 0 ends after the texts, so the single-use switches and the prefix keep the values
    // they already have.
    if (version < 1)
      return;
    for (const Answer& answer : kAnswers)
      archive.ExchangeBoolAsInt(this->*answer.isSingleUse);
    archive.Exchange(m_ConditionPrefix);
  }

  // Life
  void OnStart() override
  {
    // Only a pending Step is dropped here; another request stays until OnEnd clears it.
    if (VaelGame::Get()->m_SkipRequest == SkipRequest::Step)
      VaelGame::Get()->m_SkipRequest = SkipRequest::None;
    VaelGame::Get()->m_IsSkipBlocked = true;
    HoldMouse(false);
    m_Selected = kNone;
    FindAvailableAnswers();
    // A sole answer goes to Choose and not to Confirm, so nothing is shown and its single-use flag
    // isn't set. If only bit 2 is set, countr_zero gives 2, the negative answer. If no answer is
    // available, no outcome is set here and the node runs on until a direction is picked and
    // confirmed.
    if (std::popcount(m_Available) >= 2)
      OpenDialog();
    else if (m_Available != 0)
      Choose(std::countr_zero(m_Available));
  }
  void ExecEachFrame() override
  {
    VaelInputMap* input = VaelGame::Get()->GetInputMap();
    // Once an outcome is set, further input must not change it before the node ends.
    if (!GetOutcomeChannel().IsEmpty() || !input)
      return;
    // The stick goes first, so the mouse isn't read while the stick is deflected. m_StickAngle is
    // fresh only if SelectWithStick returned true. If neither gives an angle, m_Selected keeps its
    // last value and a trigger can still confirm it.
    const std::optional<float> angle = SelectWithStick(*input) ? m_StickAngle : SelectWithMouse();
    if (GUIIngame* hud = GetGUIIngame(); hud && angle)
      hud->m_Conversation.SetPlayerChoiceSelection(*angle, m_Selected);
    const bool isClickBeside = IsMouseClicked() && !angle;  // the player may still be hurrying the lines before
    const bool isConfirmed = IsTriggered(kTrigger_ActivateSkill) || IsTriggered(kTrigger_Kill);
    if (m_Selected != kNone && isConfirmed && !isClickBeside)
      Confirm();
  }
  // Doesn't ask the base class, so only a chosen answer finishes the node, not its length.
  bool IsFinished() override { return !GetOutcomeChannel().IsEmpty(); }
  void OnEnd() override
  {
    // After a sole answer OpenDialog didn't run, so this call and the next have to cope with a
    // choice that was never opened.
    if (GUIIngame* hud = GetGUIIngame())
      hud->m_Conversation.ClosePlayerChoice();
    if (VaelInputMap* input = GetInputMap())
      input->ReturnToPlay();
    // Cleared before the block is lifted, so a skip requested during the choice doesn't carry over
    // to what follows.
    VaelGame::Get()->m_SkipRequest = SkipRequest::None;
    VaelGame::Get()->m_IsSkipBlocked = false;
    HoldMouse(true);
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    // The list depends on the texts alone, not on the flags, so an answer that is used up keeps
    // its channel.
    for (const Answer& answer : kAnswers)
      if (!(this->*answer.text).IsEmpty())
        channels.emplace_back(answer.channel);
  }

private:
  struct Answer
  {
    const char* channel;
    VString DialogChoice::*text;
    bool DialogChoice::*isSingleUse;
  };
  static const std::array<Answer, HudConversation::kChoiceCount> kAnswers;  // clockwise from the top
  // With six answers a sector is 60 degrees wide. Answer i covers i * 60 to (i + 1) * 60 degrees,
  // with its middle at (i + 0.5) * 60.
  static constexpr float kSector = 2.0f * std::numbers::pi_v<float> / HudConversation::kChoiceCount;
  static constexpr int kNone = -1;

  template <VString DialogChoice::*Text, bool DialogChoice::*IsSingleUse>
  static void AddAnswer(NodeProperties& list, const char* textName, const char* singleUseName)
  {
    list.AddTransient<Text>(textName, "", "Localization text name for the corresponding channel",
                            "VaelLocaTextNames?title=Select choice text&filter=^choice_");
    list.AddTransient<IsSingleUse>(singleUseName, "FALSE",
                                   "Corresponding choice is disabled automatically after first use, by setting the "
                                   "corresponding condition.");
  }
  static void HoldMouse(bool isHeld)
  {
    auto* mode = GetGameModeManager() ? GetGameModeManager()->FindMode<PlayGameMode>() : nullptr;
    if (mode)
      mode->SetMouseHoldWanted(isHeld);
  }

  // Flags that mark answers which can't be used again
  ConditionFlags& GetFlags() const
  {
    return GetConditionManager(m_ConditionPrefix.IsEmpty() ? FlagScope::Scene : FlagScope::Global);
  }
  VString GetFlagName(const Answer& answer) const
  {
    // FindAvailableAnswers and Confirm both use this name together with GetFlags, so the flag that
    // one sets is the flag that the other tests. For the positive answer of node 12 it is
    // __choicenode_12_positive without a prefix, and gate_positive with the prefix gate.
    return m_ConditionPrefix.IsEmpty() ? FormatString("__choicenode_%i_%s", m_NodeId, answer.channel)
                                       : FormatString("%s_%s", m_ConditionPrefix.AsChar(), answer.channel);
  }
  void FindAvailableAnswers()
  {
    m_Available = 0;
    for (size_t i = 0; i < kAnswers.size(); ++i)
      if (!(this->*kAnswers[i].text).IsEmpty() && !GetFlags().IsFlagSet(GetFlagName(kAnswers[i]).View()))
        m_Available |= static_cast<uint8_t>(1u << i);
  }

  // Choosing
  void OpenDialog()
  {
    // Texts of unavailable answers are passed as well, so that a text's index stays its index in
    // kAnswers; the mask tells them apart.
    std::array<VString, HudConversation::kChoiceCount> texts;
    for (size_t i = 0; i < texts.size(); ++i)
      texts[i] = this->*kAnswers[i].text;
    if (VaelInputMap* input = GetInputMap())
      input->BeginScreen();
    // The HUD decides which answer is selected at first. Without a HUD m_Selected stays kNone, and
    // nothing can be confirmed until the stick selects an answer.
    if (GUIIngame* hud = GetGUIIngame())
      m_Selected = hud->m_Conversation.ShowPlayerChoice(texts, m_Available);
  }
  void Choose(int index)
  {
    m_Selected = index;
    SetOutcomeChannel(kAnswers[static_cast<size_t>(index)].channel);
  }
  void Confirm()
  {
    // m_Selected is used as an index, so it must not be kNone; ExecEachFrame checks this before
    // the call.
    const Answer& answer = kAnswers[static_cast<size_t>(m_Selected)];
    Choose(m_Selected);
    if (this->*answer.isSingleUse)
      GetFlags().SetFlag(GetFlagName(answer).View());
  }
  // Selects the answer in the direction of the stick or the movement keys.
  bool SelectWithStick(VaelInputMap& input)
  {
    constexpr float kDeadZone = 0.5f, kCircle = 2.0f * std::numbers::pi_v<float>;
    const hkvVec2 stick = input.GetMovementAxes(false);
    // Each axis is tested on its own, so the dead zone is a square: (0.4, 0.4) is ignored, while
    // (0.6, 0) counts.
    if (std::abs(stick.x) <= kDeadZone && std::abs(stick.y) <= kDeadZone)
      return false;
    // With x as the first argument, 0 points along positive y and angles grow towards positive x.
    // A stick at (-1, 0) gives -90 degrees, which becomes 270 and falls into sector 4.
    const float angle = std::atan2(stick.x, stick.y);
    m_StickAngle = angle < 0.0f ? angle + kCircle : angle;
    m_Selected = GetNearestAnswer(m_StickAngle);
    return true;
  }
  // Returns the available answer that is nearest to the direction. If none is available, returns the one in this
  // direction anyway, because the player must be able to continue.
  int GetNearestAnswer(float angle) const
  {
    // A tiny negative angle plus a full circle can round to exactly a full circle, which would
    // give sector 6; min keeps it at 5.
    const int sector = std::min(static_cast<int>(angle / kSector), HudConversation::kChoiceCount - 1);
    int nearest = sector;
    // If the answer of this sector is available, the distance 0 makes the loop pass over all
    // candidates, and the sector itself is returned.
    float smallest = m_Available & 1u << sector ? 0.0f : FLT_MAX;
    for (int i = 0; i < HudConversation::kChoiceCount; ++i)
    {
      // remainder measures the shorter way round the ring. At 350 degrees with answer 5
      // unavailable, answer 0 at 30 is 40 degrees away, not 320, and beats answer 4 at 270, which
      // is 80 away.
      const float distance =
          std::abs(std::remainder((static_cast<float>(i) + 0.5f) * kSector - angle, 2.0f * std::numbers::pi_v<float>));
      if (!(m_Available & 1u << i) || distance >= smallest)
        continue;
      smallest = distance;
      nearest = i;
    }
    return nearest;
  }
  // Selects the answer under the mouse cursor. Returns the angle of its middle, or nothing if there is none. A cursor
  // that only lies there leaves the choice to the keys.
  std::optional<float> SelectWithMouse()
  {
    if (!VInput::HasCursorMoved() && !IsMouseClicked())
      return {};
    // Without a HUD the context is null, so the check below also guards the use of the HUD after
    // it.
    const VSmartPtr<IVGUIContext> context = GetGUIIngame() ? GetMainGUIContext() : nullptr;
    if (!context || !context->IsMouseActive())
      return {};
    // A box's place in the list is taken as the answer's index, so the list needs one box per slot
    // in the order of kAnswers.
    const std::vector<VRectanglef> boxes = GetGUIIngame()->m_Conversation.GetPlayerChoiceTextBoxes();
    const auto box = std::ranges::find_if(
        boxes, [&](const VRectanglef& each) { return each.Contains(context->GetMousePosition()); });
    if (box == boxes.end())
      return {};
    m_Selected = static_cast<int>(box - boxes.begin());
    // Box 2 gives 150 degrees, the middle of the sector from 120 to 180.
    return (static_cast<float>(m_Selected) + 0.5f) * kSector;
  }

  // Properties
  VString m_PositiveText;
  VString m_NeutralText;
  VString m_NegativeText;
  VString m_Detail1Text;
  VString m_Detail2Text;
  VString m_Detail3Text;
  bool m_IsPositiveSingleUse = false;
  bool m_IsNeutralSingleUse = false;
  bool m_IsNegativeSingleUse = false;
  bool m_IsDetail1SingleUse = false;
  bool m_IsDetail2SingleUse = false;
  bool m_IsDetail3SingleUse = false;
  VString m_ConditionPrefix;  // prefix of global flags; if it is empty, flags of the scene are used

  uint8_t m_Available = 0;  // bit i is set if answer i is available
  int m_Selected = kNone;
  float m_StickAngle = 0.0f;  // radians, clockwise from the top
};

// Defined after the class, because the member pointers need the members to be declared first.
constexpr std::array<DialogChoice::Answer, HudConversation::kChoiceCount> DialogChoice::kAnswers{
    {{"positive", &DialogChoice::m_PositiveText, &DialogChoice::m_IsPositiveSingleUse},
     {"neutral", &DialogChoice::m_NeutralText, &DialogChoice::m_IsNeutralSingleUse},
     {"negative", &DialogChoice::m_NegativeText, &DialogChoice::m_IsNegativeSingleUse},
     {"detail1", &DialogChoice::m_Detail1Text, &DialogChoice::m_IsDetail1SingleUse},
     {"detail2", &DialogChoice::m_Detail2Text, &DialogChoice::m_IsDetail2SingleUse},
     {"detail3", &DialogChoice::m_Detail3Text, &DialogChoice::m_IsDetail3SingleUse}}};
V_DEFINE_NODE(DialogChoice, Node, "Player dialog choices.", "Node");
