/*
 * Changes how characters act while a cutscene runs: an instant kill, a movement type with a camera
 * mode, and showing or hiding, with or without AI. Two of the nodes take an enemy out of the
 * cutscene's actors before they change it, because the cutscene would otherwise be cancelled or
 * wait for an answer that never comes. Changes that are to be undone are reverted in OnEnd, and
 * the movement type to return to is kept in the saved game.
 */
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Nodes that change a character's state and behaviour

static constexpr const char* kSceneObjectNode = "Node component for all scene object nodes";

// Starts an instant kill on the enemy and lasts as long as the kill does, not for a set length.
class InstantKillNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.SetArchiveVersion(1);
    list.Add<&InstantKillNode::m_Teleport>("Teleport", "TRUE", "Allow Teleport");
  }
  void OnStart() override
  {
    Enemy* enemy = GetObject<Enemy>();
    if (!enemy)
      return;
    // The kill captures the enemy. If this cutscene still held the enemy then, it would be cancelled.
    if (GetCutscene()->m_BrainHookType != BrainHookType::InstantKill)
      GetCutscene()->GetActors().ReleaseEntity(enemy);
    GetInstantKillManager().StartInstantKill(enemy, m_Teleport, KillType_Kill, KillCounter::ByChance);
  }
  void OnResume() override {}  // the game can't be saved during a kill
  bool IsFinished() override
  {
    // While the enemy can be found, the kill manager alone decides about the end. Without an enemy
    // there may be no kill to wait for, so the usual rule of the base class applies.
    return VaelReference<Enemy>::Get(*this, false) ? !GetInstantKillManager().IsRunning() : Node::IsFinished();
  }

private:
  bool m_Teleport = true;
};
V_DEFINE_NODE(InstantKillNode, Node, kSceneObjectNode, "InstantKill");

// Gives a character another movement type and, if wanted, switches the camera mode. At the end,
// the type is kept, restored or replaced by a third one.
class SetMovementTypeNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SetMovementTypeNode;
    list.AddTransient<&This::m_MovementType>("MovementType", "Normal",
                                             "Type of the movement of the referenced granny entity.",
                                             "Normal/Sneak/Climb/Cover/Human");
    list.AddTransient<&This::m_MovementTypeEnd>(
        "MovementTypeEnd", "Keep",
        "Movement type set at the end of the node. 'Keep' will persist the 'MovementType', 'Restore' will restore the "
        "type that was set when this node was started.",
        "Normal/Sneak/Climb/Cover/Human/Restore/Keep");
    list.AddTransient<&This::m_CameraMode>(
        "CameraMode", "CameraMode_Unknown", "Camera Mode to set (use Unknown for \"don't change camera mode\")",
        "CameraMode_Unknown/CameraMode_Move/CameraMode_Run/CameraMode_Covered_Left/CameraMode_Covered_Right/"
        "CameraMode_Sneak/CameraMode_NoMovementNormal/CameraMode_TeleportToPoint/CameraMode_Ledge_Left/"
        "CameraMode_Ledge_Right/CameraMode_DragNormal/CameraMode_GimmickExporter/CameraMode_NoMovementSneak/"
        "CameraMode_DragSneak");
  }
  void Serialize(VArchive& archive) override
  {
    Node::Serialize(archive);
    // The properties are listed as transient and archived by hand here. Archives older than
    // version 2 have no camera mode, so reading it from them would take in the data that follows.
    // It keeps its default of no change instead.
    const int version = archive.ExchangeVersion(2);
    archive.Exchange(m_MovementType, m_MovementTypeEnd);
    if (version >= 2)
      archive.Exchange(m_CameraMode);
  }
  void OnStart() override
  {
    GetCutscene()->GetLocks().PrepareAvatar(false);
    m_PreviousType = SetType(m_MovementType);
    if (m_CameraMode != kCameraMode_None)
      VaelGame::Get()->GetCameraManager().SwitchModeKeepTarget(m_CameraMode);
  }
  void OnResume() override {}  // the loaded character moves as it did when it was saved, which may have changed since
  // Restore is replaced by the remembered type before the call, since SetType ignores it. If no
  // character was found at the start, that type is Keep and nothing changes.
  void OnEnd() override { SetType(m_MovementTypeEnd == Type::Restore ? m_PreviousType : m_MovementTypeEnd); }
  void ExchangeState() override
  {
    // Exchanged before the base class's state. Reading has to follow the same order as writing, so
    // moving this line would break existing saves.
    SaveGameExchangeEnum(m_PreviousType);
    Node::ExchangeState();
  }

private:
  // The values match the places in the property's list: Normal to Human come first as 0 to 4, then
  // Restore as 5 and Keep as 6. A new movement type would shift both.
  enum class Type : int32_t  // a MOVETYPE or one of these values
  {
    Restore = 5,
    Keep = 6
  };
  Type SetType(Type type)  // returns the previous type
  {
    // These two are no real movement types and must not reach the cast below.
    if (type == Type::Keep || type == Type::Restore)
      return Type::Keep;
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return Type::Keep;
    const Type previous = static_cast<Type>(character->GetMoveType());
    const auto moveType = static_cast<MOVETYPE>(type);
    character->SetMoveType(moveType);
    // The avatar has a sneaking state of its own, which has to agree with the movement type. Each
    // type other than MOVE_SNEAK clears it.
    if (Avatar* avatar = m_EngineObjectID == "Avatar" ? VCast<Avatar>(character) : nullptr)
      avatar->SetSneaking(moveType == MOVE_SNEAK);
    return previous;
  }

  Type m_MovementType{MOVE_NORMAL};
  Type m_MovementTypeEnd = Type::Keep;
  CameraModeId m_CameraMode = kCameraMode_None;
  Type m_PreviousType = Type::Keep;  // type before the node started
};
V_DEFINE_NODE(SetMovementTypeNode, Node, kSceneObjectNode);

// Shows or hides an object. An enemy can also be shown with its AI switched off.
class ShowHideNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.SetArchiveVersion(0);
    list.Add<&ShowHideNode::m_Mode>("Mode", "SHOW", "Whether to show or hide the entity.",
                                    "SHOW/HIDE/SHOW_NOBRAIN/DURING_NODE");
  }
  void OnStart() override
  {
    // All modes but Hide show the object at the start. DuringNode hides it again in OnEnd, even if
    // it was visible before.
    SetActive(m_Mode != Mode::Hide);
    if (m_Mode == Mode::ShowWithoutBrain)
      SwitchBrainOff();
  }
  void OnResume() override
  {
    // Only the AI is switched off again after loading. The visibility isn't set a second time
    // here.
    if (m_Mode == Mode::ShowWithoutBrain)
      SwitchBrainOff();
  }
  void OnEnd() override
  {
    if (m_Mode == Mode::DuringNode)
      SetActive(false);
  }

private:
  // The order must match the property's list, where SHOW is 0 and DURING_NODE is 3.
  enum class Mode : int32_t
  {
    Show,
    Hide,
    ShowWithoutBrain,
    DuringNode
  };
  void SetActive(bool isActive) const
  {
    SetObjectActive(ResolveObjectReference(m_EngineObjectID.AsChar(), GetCutscene()), isActive);
  }
  // Deactivates the enemy. The cutscene must not wait for it, because its AI will never accept the request.
  void SwitchBrainOff()
  {
    auto* enemy = VaelReference<Enemy>::Get(*this, false);
    if (!enemy)
      return;
    // An enemy that is already deactivated isn't released again, so the repeated call from
    // OnResume goes straight to SetActive. The same happens if ReleaseEntity returns false.
    // Otherwise the enemy is attached directly, without a request to its AI, and then taken off
    // the actors' list.
    if (enemy->GetState() != kEnemyState_Deactivated && GetCutscene()->GetActors().ReleaseEntity(enemy))
    {
      enemy->AttachCutscene(GetCutscene());
      GetCutscene()->GetActors().DetachEnemy(enemy);
    }
    enemy->SetActive(false, false);
  }

  Mode m_Mode = Mode::Show;
};
V_DEFINE_NODE(ShowHideNode, Node, kSceneObjectNode);

// Only waits. To lock the player's input, levels use the CinematicLockNode.
class LockUnlockUserInputNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = LockUnlockUserInputNode;
    list.Add<&This::m_LockUserInput>(
        "LockUserInput", "FALSE",
        "If true, the user input is locked and the main camera can be modified. If false, the camera can no longer be "
        "modified by the cutscene and the user can control the avatar again.");
    list.Add<&This::m_OnlyUserInput>("OnlyUserInput", "FALSE", "Only lock the user input");
    list.Add<&This::m_DurationMode>("DurationMode", "DURING_NODE", kDurationModeHelp, kDurationModes);
  }

private:
  bool m_LockUserInput = false;
  bool m_OnlyUserInput = false;
  DurationMode m_DurationMode = DurationMode::DuringNode;
};
V_DEFINE_NODE(LockUnlockUserInputNode, Node, "Changes the user input blocking setting of the cutscene.",
              "LockUnlockUserInput");
