/*
 * Draws, holsters, reloads and fires a guard's gun. The actions start an animation on the enemy
 * and then poll its body states until it is over, while weaponState->isPulled records whether the
 * gun is out. Firing works differently: it counts shots, spaces them on the zone's clock and waits
 * for an animation event before it goes on. A guard may have no weapon, so the pointer from
 * GetWeapon() is checked before it is used.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/SoundEvents.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

// Actions that handle a guard's gun.

class AIAction_DrawWeapon : public AIAction
{
public:
  // The delay is drawn once per action, so guards who start together with a maxRandomDelay above 0
  // do not all draw at the same moment.
  AIAction_DrawWeapon(AIContext& context, float maxRandomDelay, bool enableLaser)
      : AIAction(context),
        m_Delay(RandomBetween(0.0f, maxRandomDelay)),
        m_EnableWeaponLaser(enableLaser)
  {}

  AIActionStatus doStartExecution() override
  {
    if (Weapon* weapon = m_Context.enemy->GetWeapon())
      weapon->Reload();
    if (m_Context.knowledge->location.coverSpot)  // in cover, the guard's animations always hold the weapon
    {
      SwitchLaserOn();
      return kAIActionStatus_Succeeded;
    }
    // With the weapon animation already busy there is nothing to draw, so the random delay is
    // skipped as well.
    return m_Context.enemy->IsWeaponAnimationBusy() ? Finish() : kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    Enemy& enemy = *m_Context.enemy;
    // The frame that uses up the delay still returns running. With 0.05 seconds left and frames of
    // 0.03, the third call is the first to draw.
    if (m_Delay > 0.0f)
    {
      m_Delay -= Vision::GetTimer()->GetTimeDifference();
      return kAIActionStatus_Running;
    }
    if (!enemy.IsWeaponBusy())
      enemy.DrawWeapon();
    // Checked after DrawWeapon() in the same call, so the action finishes at once if that state
    // did not become active.
    return enemy.IsAnyActive(BodyState::DrawWeapon) ? kAIActionStatus_Running : Finish();
  }
  void serialize(bool /*writing*/) override
  {
    // Replaces the newly drawn delay of the rebuilt action by what was left when saving.
    SaveGameExchangeFloat(m_Delay);
    SaveGameExchangeBool(m_EnableWeaponLaser);
  }

private:
  AIActionStatus Finish()
  {
    m_Context.weaponState->isPulled = true;
    SwitchLaserOn();
    return kAIActionStatus_Succeeded;
  }
  void SwitchLaserOn() const
  {
    if (Weapon* weapon = m_Context.enemy->GetWeapon(); weapon && m_EnableWeaponLaser)
      weapon->SetLaserWanted(true);
  }

  float m_Delay;  // seconds
  bool m_EnableWeaponLaser;
};

class AIAction_HolsterWeapon : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    Enemy& enemy = *m_Context.enemy;
    // The laser goes off before the animation begins, and also when there is nothing to holster.
    if (Weapon* weapon = enemy.GetWeapon())
      weapon->SetLaserWanted(false);
    if (!enemy.IsWeaponBusy())
      return Finish();
    enemy.HolsterWeapon();
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    // isPulled stays unchanged until the animation is over, so an abort before that leaves it as
    // it was.
    return m_Context.enemy->IsAnyActive(BodyState::HolsterWeapon) ? kAIActionStatus_Running : Finish();
  }

private:
  AIActionStatus Finish()
  {
    m_Context.weaponState->isPulled = false;
    return kAIActionStatus_Succeeded;
  }
};

class AIAction_ReloadWeapon : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    m_Context.enemy->Reload();
    // Without a weapon the reload animation still runs, only without sound.
    if (const Weapon* weapon = m_Context.enemy->GetWeapon())
      m_Sound = PlaySoundEvent(weapon->GetPosition(), weapon->GetDef().reloadSoundEventName);
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    // The sound starts at the weapon and is then moved along with the guard. It may end before the
    // animation, and it is not saved, so a missing instance is normal here.
    if (VSoundInstance* sound = GetSoundInstance(m_Sound))
      sound->Set3D(m_Context.enemy->GetPosition(), m_Context.enemy->GetDirection());
    return m_Context.enemy->IsAnyActive(BodyState::Reload, CoverState::Reload) ? kAIActionStatus_Running
                                                                               : kAIActionStatus_Succeeded;
  }
  // Stops only the sound. When the action ends normally, the sound is left to finish by itself.
  void doAbort() override
  {
    if (VSoundInstance* sound = GetSoundInstance(m_Sound))
      sound->Stop();
  }

private:
  VSoundObjectPtr m_Sound;
};

class AIAction_FireWeapon : public AIAction, public IVisCallbackHandler_cl
{
public:
  // Sets the first shot time to the present clock, so shooting can begin without delay. Without a
  // weapon m_ShotsLeft stays 0.
  AIAction_FireWeapon(AIContext& context, int numBursts) : AIAction(context), m_NextShotTime(context.zone->clock)
  {
    if (const Weapon* weapon = context.enemy->GetWeapon())
      m_ShotsLeft = numBursts * weapon->GetDef().numShotsPerBurst;
    g_Callbacks.OnAnimationEvent.RegisterCallback(this);
  }
  // The callback list holds a pointer to this object, so the registration must end with it.
  ~AIAction_FireWeapon() override { g_Callbacks.OnAnimationEvent.DeregisterCallback(this); }

  AIActionStatus doStartExecution() override
  {
    return m_Context.enemy->GetWeapon() ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
  }

  AIActionStatus doExecute() override
  {
    const Weapon* weapon = m_Context.enemy->GetWeapon();
    if (!weapon)
      return kAIActionStatus_Succeeded;
    // After the last shot the action waits for the shooting animation to end, not for the trigger
    // event.
    if (m_ShotsLeft <= 0)
      return m_Context.enemy->IsShooting() ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
    if (m_Context.zone->clock < m_NextShotTime || IsWaitingForTrigger())
      return kAIActionStatus_Running;
    // With 2 bursts of 3 shots, m_ShotsLeft is 6 and later 3 when a burst begins. Such a shot
    // waits until the guard has stopped shooting; those at 5, 4, 2 and 1 follow within the running
    // animation.
    const bool isNewBurst = m_ShotsLeft % weapon->GetDef().numShotsPerBurst == 0;
    if (!isNewBurst || !m_Context.enemy->IsShooting())
      StartShot(weapon->GetDef());
    return kAIActionStatus_Running;
  }

  void doAbort() override { m_Context.enemy->ReturnToWeaponPulled(); }
  void serialize(bool /*writing*/) override
  {
    // The constructor has already set a full count and a new time, which these values replace on
    // loading.
    SaveGameExchangeInt(m_ShotsLeft);
    SaveGameExchangeFloat(m_NextShotTime);
    SaveGameExchangeBool(m_WaitsForTrigger);
    SaveGameExchangeBool(m_Context.weaponState->isPulled);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    const auto& event = static_cast<const NamedEventData&>(*data);
    // The event is raised for other characters too. Its value is compared with this guard's state
    // machine, so another guard's trigger does not release the next shot.
    if (event.m_Name == "PullTrigger" &&
        event.m_Value == reinterpret_cast<intptr_t>(m_Context.enemy->GetRootStateMachine()))
      m_WaitsForTrigger = false;
  }

private:
  // True until the animation of the last shot has pulled the trigger. Gives up after a while, because the animation may
  // have been interrupted.
  bool IsWaitingForTrigger()
  {
    constexpr float kPatience = 2.0f;
    if (!m_WaitsForTrigger)
      return false;
    // For a shot at clock 10 with a delay of 0.2, the next may come at 10.2, and a missing trigger
    // is waited for until 12.2. Giving up ends only the wait; the remaining shots are still fired.
    if (m_Context.zone->clock <= m_NextShotTime + kPatience)
      return true;
    VisError_cl::Warning(
        "[AI #%i] [frame #%i] AIAction_FireWeapon::doExecute: we've been waiting for 2 seconds for the "
        "PullTrigger event and are aborting now",
        m_Context.number, VaelGame::Get()->GetFrameCounter());
    m_WaitsForTrigger = false;
    return false;
  }

  void StartShot(const WeaponDef& definition)
  {
    // Set before Shoot(), so that an event raised during that call would not be overwritten.
    m_WaitsForTrigger = true;
    m_Context.enemy->Shoot();
    m_Context.zone->linesOfFire->AddLine(m_Context);
    --m_ShotsLeft;
    m_NextShotTime = m_Context.zone->clock + definition.delayBetweenShots;
  }

  int32_t m_ShotsLeft = 0;
  float m_NextShotTime;  // time on the zone's clock
  bool m_WaitsForTrigger = false;
};

static const auto s_DrawWeapon = RegisterAIAction<AIAction_DrawWeapon>(
    "$drawWeapon", AIBTFloatParamSpec("$maxRandomSecondsDelay", 0.0f), AIBTBoolParamSpec("$enableWeaponLaser", false));
static const auto s_HolsterWeapon = RegisterAIAction<AIAction_HolsterWeapon>("$holsterWeapon");
static const auto s_ReloadWeapon = RegisterAIAction<AIAction_ReloadWeapon>("$reloadWeapon");
static const auto s_FireWeapon = RegisterAIAction<AIAction_FireWeapon>("$fireWeapon", AIBTIntParamSpec("$numBursts"));
