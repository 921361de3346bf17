/*
 * Gives a character an idle pose, another walking speed or a talking mood. SetIdlePoseNode
 * pre-caches its clip, applies the pose once in Begin() and leaves it in place, while the other
 * nodes change something in OnStart() and take it back in OnEnd(). A loaded character continues
 * its animation itself, so the nodes save at most a flag or a speed, and where OnResume() is
 * overridden it avoids starting a clip a second time.
 */
#include "Engine/Animation/StateMachine/Sources.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/Cutscenes/PreCacheNode.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Nodes that give a character a pose or a mood

namespace
{
// Describes one way to enter a pose. Each entry of kIdlePoses sets exactly one of the two members.
struct IdlePose
{
  void (GrannyEntity::*request)();  // if null, the character goes to the state directly
  const char* state;
};
// The names must match kIdlePoses in order and number, because the choice is used as an index into
// that table. Yvra_Idle01, for example, is the sixth name and belongs to the sixth entry,
// IdleToIdle01.
constexpr const char* kIdlePoseNames =
    "Tabrin_Default,Tabrin_Stand,Tabrin_Leanwall,Tabrin_LeanwallFoldArms,Yvra_IdleDefault,Yvra_Idle01,Yvra_Idle02,"
    "Yvra_IdleWindow,Female_Dance,Female_Dance_Drink,Yvra_Sit_Armrest,Yvra_Sit_Chair,Yvra_Sit_Employed,"
    "Yvra_Sit_Typewriter";
constexpr IdlePose kIdlePoses[] = {
    {&GrannyEntity::IdleDefault, nullptr},
    {&GrannyEntity::IdleStand, nullptr},
    {&GrannyEntity::IdleLean, nullptr},
    {&GrannyEntity::IdleLeanFoldArms, nullptr},
    {&GrannyEntity::IdleToDefault, nullptr},
    {&GrannyEntity::IdleToIdle01, nullptr},
    {&GrannyEntity::IdleToIdle02, nullptr},
    {&GrannyEntity::IdleToWindow, nullptr},
    {nullptr, "Normal|Idle|Dialog|Dance01"},
    {nullptr, "Normal|Idle|Dialog|DanceDrink01"},
    {nullptr, "Normal|Idle|Dialog|yvr_idle_sit_armrest"},
    {nullptr, "Normal|Idle|Dialog|yvr_idle_sit_chair"},
    {nullptr, "Normal|Idle|Dialog|yvr_idle_sit_employed"},
    {nullptr, "Normal|Idle|Dialog|yvr_idle_sit_typewriter"},
};
}

class SetIdlePoseNode : public AnimationPreCacheNode
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SetIdlePoseNode::m_Pose>("pose", "Tabrin_Default", "Idle Pose", kIdlePoseNames);
    list.Add<&SetIdlePoseNode::m_LoopAnimation>("loopAnimation", "", "Name of Animation", "Animations");
  }
  void OnStart() override
  {
    // Cleared before pre-caching starts, so that a game saved while the clip is still pending
    // starts the node again on loading.
    m_IsApplied = false;
    AnimationPreCacheNode::OnStart();
  }
  void OnResume() override
  {
    if (m_IsApplied)
      SkipPreCache();  // the saved character keeps the pose and continues the clip itself
    else
      OnStart();
  }
  // Called for its effect alone, as nothing here depends on the answer. The pose itself is applied
  // in Begin().
  void ExecEachFrame() override { IsPreCachePending(); }
  void ExchangeState() override
  {
    AnimationPreCacheNode::ExchangeState();
    SaveGameExchangeBool(m_IsApplied);
  }

protected:
  std::vector<VString> GetAnimationNames() override { return {m_LoopAnimation}; }
  void Begin() override
  {
    // Set even if the character is missing, so that a resumed node does not try again.
    m_IsApplied = true;
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    // A damaged saved game may contain any number.
    const IdlePose& pose = kIdlePoses[static_cast<size_t>(m_Pose) % std::size(kIdlePoses)];
    if (!m_LoopAnimation.IsEmpty())
    {
      AnimPlayRequest request(m_LoopAnimation);
      request.m_Loop = true;
      character->PlayAnimation(request);
    }
    else if (pose.request)
      (character->*pose.request)();
    else
      character->GoToStateByPath(pose.state);
  }

private:
  // Needs no enumerators, because the value is used only as a number.
  enum class Pose : int32_t;  // an index into kIdlePoses
  // Begin() wraps the value to the 14 entries of the table, so a stored 15 would select index 1,
  // IdleStand.
  Pose m_Pose{};
  VString m_LoopAnimation;  // replaces the pose if it is not empty
  bool m_IsApplied = false;
};
V_DEFINE_NODE(SetIdlePoseNode, PreCacheNode);

// Changes the playback speed of the walk animation so that the character covers m_Speed, and
// restores it when the node ends.
class OverrideWalkingSpeedNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&OverrideWalkingSpeedNode::m_Speed>("Speed", "180", "Speed override, only active during node");
  }
  void OnStart() override
  {
    // Zero tells OnEnd() that there is nothing to restore. It stays zero if the early return below
    // is taken.
    m_PreviousPlaybackSpeed = 0.0f;
    const auto* character = GetObject<GrannyEntity>();
    const auto* walk =
        character ? gstate::NodeCast<gstate::anim_source>(character->FindState(kWalkStates[0])) : nullptr;
    const float ownSpeed = character ? character->GetNodeBaseMotionSpeed(walk) : 0.0f;
    // Also protects the division below from a base speed of zero.
    if (ownSpeed <= 0.0f)
      return;
    m_PreviousPlaybackSpeed = walk->GetSpeed();
    // If the clip covers 120 cm/s at normal playback, the default speed gives 180 / 120 = 1.5.
    SetPlaybackSpeed(*character, m_Speed / ownSpeed);
  }
  void OnEnd() override
  {
    const auto* character = GetObject<GrannyEntity>();
    if (character && m_PreviousPlaybackSpeed != 0.0f)
      SetPlaybackSpeed(*character, m_PreviousPlaybackSpeed);
  }

  // A loaded character already walks at the changed speed.
  void ExchangeState() override
  {
    Node::ExchangeState();
    SaveGameExchangeFloat(m_PreviousPlaybackSpeed);
  }

private:
  // Paths under which the walk state may be found; a path that yields no animation source is
  // skipped. The base speed and the previous playback speed are read through the first path only,
  // and the resulting speed is written to every path found.
  static constexpr const char* kWalkStates[] = {"Normal|Move|LowerBody|Move|WalkRun|Normal|Walk",
                                                "Normal|Move|LowerBody|Move|WalkRun|Walk"};
  static void SetPlaybackSpeed(const GrannyEntity& character, float speed)
  {
    for (const char* state : kWalkStates)
    {
      if (auto* walk = gstate::NodeCast<gstate::anim_source>(character.FindState(state)))
        walk->SetSpeed(speed);
    }
  }

  float m_Speed = 180.0f;                // cm/s
  float m_PreviousPlaybackSpeed = 0.0f;  // 0 if the speed was not changed
};
V_DEFINE_NODE(OverrideWalkingSpeedNode, Node);

// Plays an animation on the upper body. The callers remove one arm from the upper-body layer, so that it swings with
// the walk.
static void PlayMoodAnimation(GrannyEntity& character, const char* name, float blendTime)
{
  AnimPlayRequest request{VString(name)};
  // The clip has no end of its own, so the nodes below stop it with ReturnToPrevious().
  request.m_Loop = true;
  request.m_fBlendInTime = request.m_fBlendOutTime = blendTime;
  character.CreateCutsceneNode(request);
}

static void LowerArm(ArmMask& arm)
{
  // An arm that is off must stay off; from any other state it starts to fall.
  if (arm.state != ArmMask::State::Off)
    arm.state = ArmMask::State::Falling;
}

// Makes the enemy talk into its headset while it walks.
class EnemyFunkNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&EnemyFunkNode::m_Type>("type", "Transmission", "Type", "Transmission");
  }
  void OnStart() override
  {
    constexpr float kBlendTime = 0.5f;
    auto* enemy = GetObject<Enemy>();
    if (!enemy || m_Type != Type::Transmission)
      return;
    LowerArm(enemy->m_UpperBody.leftArm);
    PlayMoodAnimation(*enemy, "foe_walk_headset", kBlendTime);
  }
  void OnResume() override {}  // the loaded enemy continues the clip itself
  void OnEnd() override
  {
    if (auto* enemy = GetObject<Enemy>())
      enemy->ReturnToPrevious();
  }

private:
  enum class Type : int32_t
  {
    Transmission
  };
  Type m_Type = Type::Transmission;
};
V_DEFINE_NODE(EnemyFunkNode, Node);

// Makes the avatar only walk and use no skills, unless guards are hostile.
class AvatarFunkNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&AvatarFunkNode::m_Type>("type", "Transmission", "Type", "Transmission,Thinking,Freeze,No running");
  }
  void OnStart() override
  {
    m_IsActive = false;
    // Hostile guards keep the mood from starting, and it is not started later if they calm down.
    // The input lock is taken in both cases and held until OnEnd().
    if (!GetAwarenessRadar()->AreGuardsHostile())
      StartMood();
    GetCutscene()->GetLocks().LockInput(BlockKind::AvatarMood, true);
  }
  void OnResume() override
  {
    // Control is taken away again after loading, but StartMood() is not called, because it would
    // start the clip anew.
    if (Avatar* avatar = m_IsActive ? VaelGame::Get()->m_Avatar : nullptr)
      avatar->SetControlEnabled(false);  // the loaded avatar continues the clip itself
    GetCutscene()->GetLocks().LockInput(BlockKind::AvatarMood, true);
  }
  void ExecEachFrame() override
  {
    // EndMood() clears m_IsActive, so this happens once per mood. The input lock stays in place.
    if (m_IsActive && GetAwarenessRadar()->AreGuardsHostile())
      EndMood();
  }
  void OnEnd() override
  {
    GetCutscene()->GetLocks().UnlockInput(BlockKind::AvatarMood);
    EndMood();
  }
  void ExchangeState() override
  {
    SaveGameExchangeBool(m_IsActive);
    Node::ExchangeState();
  }

private:
  // The order is that of the choices in AddProperties(). Thinking and NoRunning play no clip and
  // only take control away.
  enum class Type : int32_t
  {
    Transmission,
    Thinking,
    Freeze,
    NoRunning
  };
  void StartMood()
  {
    constexpr float kTalkBlendTime = 0.7f, kFreezeBlendTime = 0.25f;
    m_IsActive = true;
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar)
      return;
    avatar->SetControlEnabled(false);
    if (m_Type == Type::Transmission)
    {
      LowerArm(avatar->m_UpperBody.rightArm);
      PlayMoodAnimation(*avatar, "pla_walk_headset", kTalkBlendTime);
    }
    else if (m_Type == Type::Freeze)
      PlayMoodAnimation(*avatar, "pla_freeze", kFreezeBlendTime);
  }
  void EndMood()
  {
    // Cleared before the avatar is checked, so that ExecEachFrame() does not come back here each
    // frame while there is none.
    m_IsActive = false;
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (!avatar)
      return;
    avatar->SetControlEnabled(true);
    avatar->ReturnToPrevious();
  }

  Type m_Type = Type::Transmission;
  bool m_IsActive = false;
};
V_DEFINE_NODE(AvatarFunkNode, Node);
