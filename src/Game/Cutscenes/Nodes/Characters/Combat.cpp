/*
 * Harms enemies and the avatar from a cutscene: blows, kills, confusion, damage, stun and
 * slowdown. Enemies come from the node's object reference or from a walk over EnemyRange, while
 * the avatar is taken from the game and left alone if there is none. The moment of the effect
 * differs: damage and stun come in OnEnd, so the length of those nodes works as a delay, while the
 * other nodes act in OnStart. Confusion may also be lifted again in OnEnd.
 */
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/World/VaelGame.h"

// Nodes that hurt enemies and the avatar

// Takes one hit point from the enemy. The enemy dies when it has none left.
class KillNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&KillNode::m_CorpseAlarmsAI>("CorpseAlarmsAI", "TRUE", "If false, the corpse is ignored by the AI.");
    list.Add<&KillNode::m_AppliesImpulse>("ApplyImpulse", "FALSE", "Apply an impulse to the ragdoll");
    list.Add<&KillNode::m_ImpulseAngle>("ImpulseRelativeAngle", "",
                                        "Angle of Impulse Relative to EntityDirection ( 0 = EntityDirection )");
    list.Add<&KillNode::m_ImpulseEnergy>("ImpulseEnergy", "500000",
                                         "Impulse Energy, Target Object needs a mass to be affected");
  }
  void OnStart() override
  {
    const CharacterBone bone = FindCharacterBone(*this);
    auto* enemy = VCast<Enemy>(bone.character);
    // Only a character of the wrong kind is reported here. If no character is found at all, the
    // node does nothing and adds no error text itself.
    if (bone.character && !enemy)
      AppendErrorText("engineObjectID", FormatString("Missing tracker engineObjectID '%s'", m_EngineObjectID.AsChar()));
    // A true result means that the enemy survives the blow, so the kill below is left out.
    if (!enemy || enemy->TakeBlow())
      return;
    // The bone only counts if it was given explicitly. In all other cases the push goes to the
    // hips.
    const char* pushedBone = bone.isExplicit && !bone.name.IsEmpty() ? bone.name.AsChar() : "Hips";
    enemy->Kill(m_CorpseAlarmsAI, m_AppliesImpulse ? GetImpulse(*enemy) : hkvVec3::Unset(), pushedBone);
  }

private:
  hkvVec3 GetImpulse(const Enemy& enemy) const
  {
    constexpr float kLift = 0.1f;
    // The angle is negated because positive values turn to the right. The lift is added after
    // normalizing, so it is always a tenth of the horizontal push: facing (1, 0, 0) with angle 0
    // and energy 500000 gives (500000, 0, 50000).
    const hkvVec3 direction = RotateAroundUpAxis(Flatten(enemy.GetDirection()), -m_ImpulseAngle).GetNormalized();
    return (direction + hkvVec3(0, 0, kLift)) * m_ImpulseEnergy;
  }

  bool m_CorpseAlarmsAI = true;
  bool m_AppliesImpulse = false;
  float m_ImpulseAngle = 0.0f;  // degrees to the right
  float m_ImpulseEnergy = 500000.0f;
};
V_DEFINE_NODE(KillNode, Node);

// Kills all visible characters, whatever their hit points.
class KillAllNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&KillAllNode::m_Except>("Except1", "", "The enemy we want to spare.", "VaelReference(Enemy)");
  }
  void OnStart() override
  {
    // If nobody is named, this is null and matches no enemy, so every visible one dies.
    const auto* spared = VaelReference<Enemy>::Resolve(m_Except, *this, false);
    for (Enemy& enemy : EnemyRange())
    {
      // Hidden enemies are left alive too. TakeBlow isn't asked, so remaining hit points don't
      // matter, and the first argument, which KillNode fills from CorpseAlarmsAI, keeps the
      // corpses from alarming others.
      if (&enemy != spared && enemy.IsVisible())
        enemy.Kill(false, hkvVec3::Unset(), nullptr);
    }
  }

private:
  VString m_Except;
};
V_DEFINE_NODE(KillAllNode, Node);

// Confuses an enemy for some seconds. The time is handed to the enemy, so without Block the
// confusion can outlast the node.
class ConfuseNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = ConfuseNode;
    list.Add<&This::m_ConfuseTime>("ConfuseTime", "5", "Time in seconds the enemy will be confused.");
    list.Add<&This::m_IsDrainAborted>("IsAbortedDrainConfuse", "FALSE",
                                      "Set to TRUE if this is a drain abort confuse (enemy will react differently "
                                      "after an aborted drain)");
    list.Add<&This::m_Block>("Block", "TRUE",
                             "If True, wait until the enemy is not confused anymore. If the node is cancelled during "
                             "block, the enemy confusion will be stopped.");
  }
  void OnStart() override { Confuse(m_ConfuseTime); }
  // Calling Confuse here would start the full time over after loading.
  void OnResume() override {}
  void OnEnd() override
  {
    if (m_Block)
      Confuse(0.0f);
  }

private:
  void Confuse(float seconds)
  {
    auto* enemy = GetObject<Enemy>();
    // Only an aborted drain depends on CanBeConfused. Plain confusion is applied without asking.
    if (enemy && (!m_IsDrainAborted || enemy->CanBeConfused()))
      enemy->SetConfused(seconds, m_IsDrainAborted);
  }

  float m_ConfuseTime = 5.0f;
  bool m_IsDrainAborted = false;
  bool m_Block = true;  // if set, the confusion ends together with the node
};
V_DEFINE_NODE(ConfuseNode, Node);

// Hurts the avatar when the node ends.
class DamageNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&DamageNode::m_Amount>("Amount", "1",
                                    "How many damage points deal to the Avatar. If Amount is 0 and an Enemy is set as "
                                    "engineObjectID, get the damage from the enemies weapon");
  }
  void OnEnd() override
  {
    auto* enemy = VaelReference<Enemy>::Get(*this);
    // The message carries the address of this local record, so it has to be handled before OnEnd
    // returns. It must be sent, not posted for later.
    HitRecord hit{.hittingObject = enemy, .sender = enemy, .damagePoints = m_Amount, .damageHits = 1};
    // An amount of 0 takes points and hits from the enemy's weapon. If the enemy has no weapon,
    // both become 0, but the message is still sent.
    if (enemy && m_Amount == 0)
    {
      const Weapon* weapon = enemy->GetWeapon();
      hit.damagePoints = weapon ? weapon->GetDef().projectile->damageAmount : 0;
      hit.damageHits = weapon ? weapon->GetDef().projectile->damageHits : 0;
    }
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      VisGame_cl::SendMsg(avatar, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit));
  }

private:
  int32_t m_Amount = 1;
};
V_DEFINE_NODE(DamageNode, Node);

// Stuns the avatar when the node ends.
class StunNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&StunNode::m_StunTime>("StunTime", "2.0f", "Time the avatar is stunned.");
    list.Add<&StunNode::m_StunImmunity>("StunImmunity", "2.0f",
                                        "Time the avatar is immune to stunning after this node ends.");
    // The archive holds the immunity first, although the list above starts with the stun time.
    // Both are floats, so a wrong order would silently swap the two values.
    list.SetArchiveOrder({"StunImmunity", "StunTime"});
  }
  void OnEnd() override
  {
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->Stun(m_StunTime, m_StunImmunity);
  }

private:
  float m_StunTime = 2.0f;  // seconds
  float m_StunImmunity = 2.0f;
};
V_DEFINE_NODE(StunNode, Node);

// Slows the avatar down. The end of the node doesn't lift the slowdown, it runs out after the time
// given to the avatar.
class SlowdownNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SlowdownNode::m_Percentage>("Percentage", "25",
                                          "The slowdown percentage from 0 (no slowdown) to 100 (can't move anymore).");
    list.Add<&SlowdownNode::m_Seconds>("SlowdownTime", "2",
                                       "The time in seconds after which the slowdown is reset to 0.");
  }
  void OnStart() override
  {
    // Turns the percentage into a speed factor: 25 gives 0.75, 0 gives full speed and 100 gives 0,
    // a standstill.
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->SetSpeedMultiplier(1.0f - m_Percentage * 0.01f, m_Seconds);
  }

private:
  float m_Percentage = 25.0f;
  float m_Seconds = 2.0f;
};
V_DEFINE_NODE(SlowdownNode, Node);
