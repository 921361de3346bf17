/*
 * Lets a cutscene work the weapon of one character: draw, fire or holster it, keep its laser on
 * between OnStart and OnEnd, or turn an enemy towards a target and throw a grenade. Work that
 * takes several frames begins in OnStart and goes on in ExecEachFrame, which looks the character
 * up again instead of keeping a pointer. Without a character the nodes do nothing.
 */
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"

// Makes a character shoot repeatedly, or draw or holster its weapon.
class ShootNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ShootNode::m_Action>("action", "Shoot", "Action type", "Shoot,Pullweapon,Holsterweapon");
    list.Add<&ShootNode::m_HolsterAfterShoot>("HolsterAfterShoot", "FALSE", "HolsterWeapon when node is finished");
    list.SetArchiveOrder({"HolsterAfterShoot", "action"});
  }
  void OnStart() override
  {
    auto* character = GetObject<GrannyEntity>();
    if (!character)
      return;
    // A weapon that isn't busy is drawn and a busy one is holstered, so a character already in the
    // wanted state is left alone.
    const bool isBusy = character->IsWeaponBusy();
    if (m_Action == Action::Holster && isBusy)
      character->HolsterWeapon();
    else if (m_Action != Action::Holster && !isBusy)
      character->DrawWeapon();
  }
  void ExecEachFrame() override
  {
    auto* character = m_Action == Action::Shoot ? GetObject<GrannyEntity>() : nullptr;
    if (!character)
      return;
    // Takes at most one step per call: draw first, then start a new shot whenever the last one is
    // over. Draw and Holster are done in OnStart and don't get this far.
    if (!character->IsWeaponBusy())
      character->DrawWeapon();
    else if (!character->IsShooting())
      character->Shoot();
  }
  void OnEnd() override
  {
    auto* character = GetObject<GrannyEntity>();
    if (character && m_HolsterAfterShoot && character->IsWeaponBusy())
      character->HolsterWeapon();
  }

private:
  enum class Action : int32_t
  {
    Shoot,
    Draw,
    Holster
  };
  bool m_HolsterAfterShoot = false;
  Action m_Action = Action::Shoot;
};
V_DEFINE_NODE(ShootNode, Node);

class WeaponLaserNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override { SwitchLaser(true); }
  void OnEnd() override { SwitchLaser(false); }

private:
  void SwitchLaser(bool isOn)
  {
    // Looked up on each call, so the switch goes to the weapon the enemy has at that moment.
    const auto* enemy = GetObject<Enemy>();
    Weapon* weapon = enemy ? enemy->GetWeapon() : nullptr;
    if (!weapon)
      return;
    weapon->SetLaserEnabled(isOn);
    weapon->SetLaserWanted(isOn);
  }
};
V_DEFINE_NODE(WeaponLaserNode, Node);

class DebugThrowGrenadeNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = DebugThrowGrenadeNode;
    list.Add<&This::m_Target>("Target", "", "Grenade target", "VaelReference(VisObject3D_cl)");
    list.Add<&This::m_GrenadeType>("GrenadeType", "HP", "Grenade Type", "HP,BLEND,UV");
  }
  void OnStart() override
  {
    m_IsThrowPending = false;
    auto* enemy = GetObject<Enemy>();
    const hkvVec3 target = enemy ? FindPosition("Target", m_Target) : hkvVec3::Unset();
    // Also catches a missing enemy, for which the target stays unset, so enemy isn't null below.
    if (!target.IsValid())
      return;
    enemy->TurnTowards(target - enemy->GetPosition(), true);
    enemy->StartGrenadeCurve(target);
    m_IsThrowPending = true;
  }
  void ExecEachFrame() override
  {
    auto* enemy = m_IsThrowPending ? GetObject<Enemy>() : nullptr;
    const auto* calculator = enemy ? enemy->FindComponent<GrenadeCurveCalculator>() : nullptr;
    const bool hasCurve = calculator && calculator->IsResultReady();
    // Waits while the curve is computed and, once there is one, until the turn is over. Without a
    // calculator or a result the wait ends too, and the node finishes without a throw.
    if (calculator && (calculator->IsBusy() || (hasCurve && enemy->m_Turn.isTurning)))
      return;
    m_IsThrowPending = false;
    if (const GrenadeDef* definition = hasCurve ? g_GrenadeDefs.GetDef(m_GrenadeType) : nullptr)
      enemy->ThrowGrenade(*definition);
  }
  bool IsFinished() override { return !m_IsThrowPending; }

private:
  VString m_Target;
  GRENADE_TYPE m_GrenadeType = GRENADE_HP;
  bool m_IsThrowPending = false;
};
V_DEFINE_NODE(DebugThrowGrenadeNode, Node);
