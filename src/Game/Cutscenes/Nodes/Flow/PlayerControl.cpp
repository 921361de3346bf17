/*
 * Takes control away from the player during a cutscene, and gives it back or asks for a button
 * press. Locks are taken in OnStart and released in OnEnd through the cutscene's own lock object,
 * so both must work on the same set. Waiting for a button runs frame by frame: a name is looked up
 * in a table of triggers, the trigger's state is counted or timed, and success is stored as the
 * outcome channel, which then also tells that the node is done. Skipping is controlled through
 * fields of VaelGame that the nodes share.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Messages.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <array>
#include <utility>

// Nodes that lock the player's control, or wait for input

class CinematicLockNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = CinematicLockNode;
    constexpr const char* kLocks = "Lock/Do not change";
    list.Add<&This::m_Input>(
        "Input", "Lock", "User input controls. You need to lock this if you want to use an Quicktime node.", kLocks);
    list.Add<&This::m_Ai>("Ai", "Lock",
                          "Global AI disable. Individual AI's will be captured even if this is not locked. Cutscene "
                          "will be cancelled if this is unlocked and captured AI's are not accepting the cutscene.",
                          kLocks);
    list.Add<&This::m_Gui>("Gui", "Lock",
                           "User interface and HUD display. Includes mission goal marker, damage rings etc..", kLocks);
    list.Add<&This::m_CameraManager>("CameraManager", "Lock",
                                     "Camera manager. If locked, the camera won't follow the avatar. Do NOT try to "
                                     "move the camera if this is not locked!",
                                     kLocks);
    list.Add<&This::m_Borders>("Borders", "Lock", "Cinematic black borders on top and bottom.", kLocks);
    list.Add<&This::m_ResetAvatarMovementType>("ResetAvatarMovementType", "TRUE", "Reset the movement type of Avatar");
    list.Add<&This::m_CamlockEndPosition>(
        "CamlockEndPosition", "",
        "If set, this position is used as a hint to place the camera when the CameraManager lock is lifted",
        "VaelReference");
  }
  void OnStart() override
  {
    for (const auto& [kind, lock] : GetLocks())
    {
      // Parts set to DoNotChange are neither locked here nor unlocked in OnEnd, so a lock held by
      // another node isn't touched by this one.
      if (lock == Lock::Lock)
        GetCutscene()->GetLocks().LockInput(kind, m_ResetAvatarMovementType);
    }
  }
  void OnEnd() override
  {
    for (const auto& [kind, lock] : GetLocks())
    {
      if (lock == Lock::Lock)
        GetCutscene()->GetLocks().UnlockInput(kind);
    }
    // Comes after the unlocking, so that the camera is placed when this node no longer holds the
    // camera manager. If it never locked it, the camera stays as it is.
    CameraMode* mode = VaelGame::Get()->GetCameraManager().GetCurrentMode();
    if (m_CameraManager == Lock::Lock && mode)
      PlaceCamera(*mode);
  }

private:
  enum class Lock : int32_t
  {
    Lock,
    DoNotChange
  };
  // Pairs each kind with its setting, so that OnStart and OnEnd go through the same list. A new
  // kind of lock has to be added here to be both taken and released.
  std::array<std::pair<BlockKind, Lock>, 5> GetLocks() const
  {
    return {{{BlockKind::Input, m_Input},
             {BlockKind::Ai, m_Ai},
             {BlockKind::Gui, m_Gui},
             {BlockKind::CameraManager, m_CameraManager},
             {BlockKind::Borders, m_Borders}}};
  }
  void PlaceCamera(CameraMode& mode)
  {
    // An empty reference puts the camera behind its target. One that is set but can't be resolved
    // leaves the camera where it is.
    if (m_CamlockEndPosition.IsEmpty())
      return mode.ResetBehindTarget(0.0f, true);
    const hkvVec3 position = FindPosition("CamlockEndPosition", m_CamlockEndPosition);
    if (position.IsValid())
      mode.OnActivate(position, true);
  }

  Lock m_Input = Lock::Lock;
  Lock m_Ai = Lock::Lock;
  Lock m_Gui = Lock::Lock;
  Lock m_CameraManager = Lock::Lock;
  Lock m_Borders = Lock::Lock;
  bool m_ResetAvatarMovementType = true;
  VString m_CamlockEndPosition;
};
V_DEFINE_NODE(CinematicLockNode, Node);

namespace
{
// Maps the name stored in a node to the trigger that is read. Several names may share a trigger,
// so a trigger can't be mapped back to one name.
struct QuicktimeButton
{
  InputTrigger trigger;
  const char* name;
  const char* description;
};
// Shared by the table and IsPressedLongEnough, which compares the name, not the trigger, to decide
// whether the button must be held.
constexpr const char* kHeldButton = "drain";
constexpr QuicktimeButton kQuicktimeButtons[] = {
    {kTrigger_Kill, "use", "Use Object"},
    {kTrigger_Kill, "kill", "Kill Enemy"},
    {kTrigger_KillHeld, kHeldButton, "Drain Enemy"},
    {kTrigger_CancelLeap, "confuse", "Confuse Enemy"},
    {kTrigger_ActivateSkill, "teleport", "Teleport (Cover/Ledge)"},
    {kTrigger_Kill, "drag", "Drag Enemy"},
    {kTrigger_Cover, "cover", "Cover"},
    {kTrigger_Cover, "fall", "Fall down (when in Ledge)"},
    {kTrigger_VampireVision, "vision", "Vampire Vision"},
    {kTrigger_Kill, "switch_cover", "Switch Cover (when in Cover)"},
    {kTrigger_Kill, "jump_ledge", "Jump over Railing into Ledge (when not in Ledge)"},
    {kTrigger_Kill, "climb_ledge", "Climb over Railing (when in Ledge)"},
    {kTrigger_SneakToggle, "walk", "Walk/Sneak"},
};
}

// Waits for the player to press a button.
class QuicktimeNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = QuicktimeNode;
    list.Add<&This::m_Button>("Button", "", "The button to listen for", "VaelInputMapping");
    list.Add<&This::m_FinishedOnPress>("FinishedOnPress", "TRUE",
                                       "If true, the node is finished as soon as the player presses any of the "
                                       "activated keys. If false, it will run until end of Length.");
    list.Add<&This::m_PressCount>(
        "PressCount", "1", "Number of times the user has to press the button repeadately until it counts as success.");
    list.Add<&This::m_ShowButton>("ShowButton", "Do not show", "Whether and where to show the GUI for the button.",
                                  "Do not show/Fixed on Screen");
  }
  void OnStart() override
  {
    // Clears both the skip request and the block, here and again in OnEnd, so that no request made
    // earlier carries over into the wait for the button.
    StopSkipping();
    m_HoldTime = 0.0f;
    m_PressesLeft = m_PressCount;
  }
  void ExecEachFrame() override
  {
    const auto button = std::ranges::find(kQuicktimeButtons, m_Button.View(), &QuicktimeButton::name);
    // Once there is an outcome, input is no longer read. An unknown or empty button name can't
    // succeed, so the node then runs until the base class ends it and reports "None".
    if (!GetOutcomeChannel().IsEmpty() || button == std::end(kQuicktimeButtons))
      return;
    // Letting go starts the hold time over, but presses already counted stay counted.
    if (VaelGame::Get()->GetInputMap()->GetTriggerState(button->trigger) == 0.0f)
      m_HoldTime = 0.0f;
    else if (IsPressedLongEnough())
      SetOutcomeChannel("Pressed");
  }
  // Tests for an outcome of whatever name, not for "Pressed". Without FinishedOnPress a success is
  // only remembered, and the node runs to the end of its Length.
  bool IsFinished() override { return (m_FinishedOnPress && !GetOutcomeChannel().IsEmpty()) || Node::IsFinished(); }
  void OnEnd() override
  {
    // Filled in last, because an outcome set earlier would stop ExecEachFrame from reading the
    // button.
    if (GetOutcomeChannel().IsEmpty())
      SetOutcomeChannel("None");
    StopSkipping();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"None", "Pressed"});
  }
  // Lets a caller decide the result. With FinishedOnPress the node then ends just as it does after
  // a real press, even if the channel is "None".
  void SetResultChannel(const char* channel) override { SetOutcomeChannel(channel); }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // The same calls read and write, so their order is the layout of the saved data.
    SaveGameExchangeFloat(m_HoldTime);
    SaveGameExchangeInt(m_PressesLeft);
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    // paramA may be read as text only once the id has matched, so the order of the two tests
    // matters. The string_view makes this a comparison of characters, not of pointers.
    if (id != VAEL_MSG_DROPDOWN_VALUES || reinterpret_cast<const char*>(paramA) != std::string_view("VaelInputMapping"))
      return;
    for (const QuicktimeButton& button : kQuicktimeButtons)
      reinterpret_cast<std::vector<VString>*>(paramB)->emplace_back(button.name);
  }

private:
  static void StopSkipping()
  {
    VaelGame::Get()->m_SkipRequest = SkipRequest::None;
    VaelGame::Get()->m_IsSkipBlocked = false;
  }
  // Counts each frame in which the button is down as a press. The input map decides whether a held button counts more
  // than once.
  bool IsPressedLongEnough()
  {
    constexpr float kHoldTime = 0.5f;
    // With a PressCount of 3, the first two calls lower the counter to 2 and 1 and return false,
    // and the third reaches 0 and goes on. At 0 the counter is left alone, so a PressCount of 0
    // acts like 1.
    if (m_PressesLeft > 0 && --m_PressesLeft > 0)
      return false;
    if (m_Button != kHeldButton)
      return true;
    // The frame of the last press counts too: at 0.25 seconds per frame, a PressCount of 1
    // succeeds in the second frame, when the sum reaches 0.5.
    m_HoldTime += Vision::GetTimer()->GetTimeDifference();
    return m_HoldTime >= kHoldTime;
  }

  enum class ShowButton : int32_t
  {
    Never,
    FixedOnScreen
  };
  VString m_Button;
  bool m_FinishedOnPress = true;
  int32_t m_PressCount = 1;
  ShowButton m_ShowButton = ShowButton::Never;
  float m_HoldTime = 0.0f;  // seconds
  int32_t m_PressesLeft = 0;
};
V_DEFINE_NODE(QuicktimeNode, Node);

// Ends the skipping of single steps, but not that of the whole scene.
class StopSkippingNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    if (VaelGame::Get()->m_SkipRequest == SkipRequest::Step)
      VaelGame::Get()->m_SkipRequest = SkipRequest::None;
  }
};
V_DEFINE_NODE(StopSkippingNode, Node);

class GameOverNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    // The cast gives null if there is no avatar or it is of another class, and the node then has
    // no effect.
    if (auto* avatar = VCast<Avatar>(VaelGame::Get()->m_Avatar))
      avatar->Die(hkvVec3::Unset());
  }
};
V_DEFINE_NODE(GameOverNode, Node);
