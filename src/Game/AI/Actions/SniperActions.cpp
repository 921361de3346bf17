/*
 * Moves snipers between points and controls how the sniper boss aims. Ordinary snipers choose a
 * point by its distance from the believed threat and only note it in their knowledge. The boss has
 * a separate set of points: a beam action selects one in his knowledge, hides him, counts down and
 * then teleports him to it. The base class handles the timing, the effect, aborts and saved games,
 * while its subclasses only choose the point. The aiming actions share the spine's turn rate,
 * which one sets for good and another changes for a while and then restores.
 */
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/TextHelpers.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/Entities/Components/ProxyMeshComponent.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// Actions by which snipers choose among their points. The sniper boss also teleports between them.

static float GetDistanceToThreat(const AIKnowledge& knowledge, const AISniperPoint& point)
{
  // Measures from where the sniper believes the threat to be, so callers check isKnown first.
  return point.GetPosition().GetDistanceTo(knowledge.believedThreat.position);
}

// Returns the point that is farthest from the threat, or null if none is farther away than the minimum.
static AISniperPoint* FindFarthestSniperPoint(const AIKnowledge& knowledge, float minDistance)
{
  AISniperPoint* best = nullptr;
  // The minimum rises to the best distance so far. With a minimum of 10 and distances of 8, 15 and
  // 12, the first point is skipped, the second is taken and raises the minimum to 15, and the
  // third is then too near. Of two equally distant points the earlier one wins.
  for (AISniperPoint* point : knowledge.sniperPoints)
  {
    const float distance = GetDistanceToThreat(knowledge, *point);
    if (distance <= minDistance)
      continue;
    best = point;
    minDistance = distance;
  }
  return best;
}

// With no point selected, the attack selection can succeed again even if it finds the same point
// as before.
class AIAction_SniperResetSelectedSniperPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    m_Context.knowledge->sniperPoint = nullptr;
    return true;
  }
};

// Succeeds only if the selection changes. It fails if the threat is unknown, if there are no
// points, or if the sniper already has the farthest one.
class AIAction_SniperSelectAttackSniperPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    // The minimum is negative because the comparison is strict; with 0 a point right at the threat
    // would be left out.
    AISniperPoint* best = knowledge.believedThreat.isKnown ? FindFarthestSniperPoint(knowledge, -1.0f) : nullptr;
    if (!best || best == knowledge.sniperPoint)
      return false;
    knowledge.sniperPoint = best;
    return true;
  }
};

// Selects a new point only when the threat has come too close to the current one. With a radius of
// 20, a current point 25 away makes the action fail, while one exactly 20 away counts as too
// close. The new point always differs from the current one, because it must lie outside the
// radius. If there is none, the old selection stays.
class AIAction_SniperSelectSelfPreservationSniperPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    // The sign of the radius doesn't matter: -15 works like 15.
    const float radius = std::abs(knowledge.selfPreservationRadius);
    const AISniperPoint* current = knowledge.sniperPoint;
    if (!knowledge.believedThreat.isKnown || (current && GetDistanceToThreat(knowledge, *current) > radius))
      return false;
    AISniperPoint* best = FindFarthestSniperPoint(knowledge, radius);
    if (best)
      knowledge.sniperPoint = best;
    return best != nullptr;
  }
};

// The sniper boss

// Vanishes, and appears a second later at a point that the subclass chooses.
class AIAction_OstroBeamBase : public AIAction
{
public:
  // The start position is taken when the action is created, before the boss can move. When a game
  // is loaded, serialize replaces it with the saved one.
  AIAction_OstroBeamBase(AIContext& context, bool withTeleportEffect)
      : AIAction(context),
        m_StartPosition(context.enemy->GetPosition())
  {
    Enemy& enemy = *context.enemy;
    // The component is added even if no effect is wanted. It stays on the boss, so later beam
    // actions find it and don't add another.
    if (!enemy.FindComponent<ProxyMeshComponent>())
      enemy.AddComponent(new ProxyMeshComponent);
    const auto* proxy = enemy.FindComponent<ProxyMeshComponent>();
    if (withTeleportEffect && proxy)
      m_TeleportEffect = std::make_unique<TeleportEffect>(&enemy, proxy->GetProxy(), false);
  }

  AIActionStatus doStartExecution() override
  {
    // The target is chosen before anything is hidden. Without one the action ends at once as a
    // success, and the boss stays visible where he is.
    if (!selectTargetPoint())
      return kAIActionStatus_Succeeded;
    if (m_TeleportEffect)
    {
      m_TeleportEffect->Reset();
      m_TeleportEffect->StartVanish();
    }
    ShowWeapon(false);
    m_Context.enemy->m_IsBeaming = true;
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    if (m_TeleportEffect)
      m_TeleportEffect->Update();
    // Counts in seconds of frame time. With frames of 0.4 seconds the countdown goes from 1.0 to
    // 0.6, 0.2 and -0.2, so the boss appears in the third frame.
    m_Countdown -= Vision::GetTimer()->GetTimeDifference();
    m_Context.enemy->m_IsBeaming = m_Countdown > 0.0f;  // set in every frame, because it is not saved
    if (m_Context.enemy->m_IsBeaming)
      return kAIActionStatus_Running;
    // The target is read from the knowledge only now and is not kept in the action. The selection
    // must therefore stay unchanged during the countdown, and a loaded game must restore it there.
    AppearAt(m_Context.knowledge->ostroSniperPoint->GetPosition());
    return kAIActionStatus_Succeeded;
  }
  // Distinguishes three cases. If the boss is disposed of or his zone is unloading, nothing is
  // touched; if he is active, he reappears where he started; otherwise he is dead or deactivated,
  // and only the effect is ended.
  void doAbort() override
  {
    if (m_Context.enemy->IsDisposed() || m_Context.zone->zone.m_Status == kZoneStatus_Unloading)
      return;  // the sound of his appearance would be heard in the next game that is loaded
    m_Context.enemy->m_IsBeaming = false;
    if (m_Context.enemy->IsActive())
      AppearAt(m_StartPosition);
    else
      LeaveBodyAlone();
  }
  // The effect itself is not saved. The constructor creates it again, and this method brings it to
  // the right phase.
  void serialize(bool writing) override
  {
    SaveGameExchangeFloat(m_Countdown);
    SaveGameExchangeVec3(m_StartPosition);  // the invisible boss returns there when the action is aborted
    if (writing)
      return;
    // Set here already, so that the flag is right before the first doExecute after loading.
    m_Context.enemy->m_IsBeaming = true;
    if (!m_TeleportEffect)
      return;
    // A boss who is still visible was saved while vanishing, so the effect resumes at the time
    // already elapsed: a countdown of 0.7 continues 0.3 seconds in. Otherwise he had already
    // vanished.
    if (m_Context.enemy->IsVisible())
      m_TeleportEffect->StartVanish(kBeamTime - m_Countdown);
    else
      m_TeleportEffect->ResumeFlight();
  }

protected:
  // Selects a sniper point in the boss's knowledge. Returns false if there is none.
  virtual bool selectTargetPoint() = 0;

  // A null point leaves the old selection as it is and returns false.
  bool Select(OstroSniperPointBase* point) const
  {
    if (point)
      m_Context.knowledge->ostroSniperPoint = point;
    return point;
  }
  // Returns all points but the selected one, or none if there is only one.
  std::vector<OstroSniperPointBase*> GetOtherPoints() const
  {
    const AIKnowledge& knowledge = *m_Context.knowledge;
    std::vector<OstroSniperPointBase*> points(knowledge.ostroSniperPoints.begin(), knowledge.ostroSniperPoints.end());
    // A single point is not returned even if it isn't selected yet. If the selection is empty or
    // not in the list, the erase below removes nothing and all points are returned.
    if (points.size() < 2)
      return {};
    std::erase(points, knowledge.ostroSniperPoint);
    return points;
  }

private:
  // Makes the boss visible here, because the teleport effect doesn't show a boss who was hidden before the game was
  // saved. He may have vanished from the ground, after a blow.
  void AppearAt(const hkvVec3& position)
  {
    m_Context.enemy->GetUp();
    m_Context.enemy->TeleportTo(position, true, false);
    m_Context.enemy->SetVisible(true);
    if (m_TeleportEffect)
      m_TeleportEffect->StartAppear();
    ShowWeapon(true);
  }
  // Ends the effect without moving the boss: a corpse stays where it lies, and a boss whom a script has hidden stays
  // hidden.
  void LeaveBodyAlone()
  {
    Enemy& enemy = *m_Context.enemy;
    const bool isHidden = enemy.IsDeactivatedAndHidden();
    if (m_TeleportEffect)
      m_TeleportEffect->Stop();
    enemy.SetVisible(!isHidden);
    // Only a corpse gets the ragdoll; for a living boss who was deactivated it is switched off.
    enemy.SetRagdollEnabled(enemy.GetState() == kEnemyState_Dead);
  }
  void ShowWeapon(bool isVisible) const
  {
    if (Weapon* weapon = m_Context.enemy->GetWeapon())
      weapon->SetVisible(isVisible);
  }

  std::unique_ptr<TeleportEffect> m_TeleportEffect;
  static constexpr float kBeamTime = 1.0f;  // seconds
  // Seconds until the boss appears. It is saved, so a loaded game waits only for the rest.
  float m_Countdown = kBeamTime;
  hkvVec3 m_StartPosition;
};

class AIAction_OstroBeamToRandomOstroSniperPoint : public AIAction_OstroBeamBase
{
public:
  using AIAction_OstroBeamBase::AIAction_OstroBeamBase;

protected:
  bool selectTargetPoint() override
  {
    const std::vector<OstroSniperPointBase*> points = GetOtherPoints();
    // The test for emptiness comes first, because the number of points is the divisor.
    return !points.empty() && Select(points[static_cast<size_t>(EngineRand()) % points.size()]);
  }
};

class AIAction_OstroBeamToSafestOstroSniperPoint : public AIAction_OstroBeamBase
{
public:
  using AIAction_OstroBeamBase::AIAction_OstroBeamBase;

protected:
  bool selectTargetPoint() override
  {
    const std::vector<OstroSniperPointBase*> points = GetOtherPoints();
    // Safety is measured from the boss's own position, not from the threat's. With no other
    // points, max_element returns the end and no beam takes place.
    const hkvVec3& position = m_Context.enemy->GetPosition();
    const auto farthest = std::ranges::max_element(
        points, {}, [&](const auto* point) { return point->GetPosition().GetDistanceTo(position); });
    return farthest != points.end() && Select(*farthest);
  }
};

class AIAction_OstroBeamToFinalOstroSniperPoint : public AIAction_OstroBeamBase
{
public:
  using AIAction_OstroBeamBase::AIAction_OstroBeamBase;

protected:
  // Unlike the random and the safest choice, this doesn't leave out the current point, so the boss
  // may vanish and reappear in the same place.
  bool selectTargetPoint() override { return Select(m_Context.knowledge->ostroFinalPoint); }
};

class AIAction_OstroBeamToInitialOstroSniperPoint : public AIAction_OstroBeamBase
{
public:
  using AIAction_OstroBeamBase::AIAction_OstroBeamBase;

protected:
  bool selectTargetPoint() override { return Select(m_Context.knowledge->ostroInitialPoint); }
};

class AIAction_OstroPickRandomOstroSniperLookAtPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  // Without any point the look-at values stay as they were, and the action still succeeds.
  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    // Until the boss selects a point, he stands at the initial one.
    const OstroSniperPointBase* point =
        knowledge.ostroSniperPoint ? knowledge.ostroSniperPoint : knowledge.ostroInitialPoint;
    if (point)
      point->GetRandomLookAt(knowledge.ostroLookAtPosition, knowledge.ostroLookAtValue);
    return true;
  }
};

// Never finishes by itself; only an abort ends it and switches the laser off.
class AIAction_OstroDrawAimForever : public AIAction
{
public:
  using AIAction::AIAction;
  AIActionStatus doStartExecution() override { return doExecute(); }
  // The laser is requested in every frame, so a weapon that the boss receives later shows it too.
  AIActionStatus doExecute() override
  {
    SetLaser(true);
    return kAIActionStatus_Running;
  }
  void doAbort() override { SetLaser(false); }

private:
  void SetLaser(bool isOn) const
  {
    if (Weapon* weapon = m_Context.enemy->GetWeapon())
      weapon->SetLaserWanted(isOn);
  }
};

// The rate stays in force after the action ends. An aiming action created earlier overwrites it
// with its own saved rate when it finishes or is aborted.
class AIAction_OstroSetAimingSpeed : public AIInstantAction
{
public:
  AIAction_OstroSetAimingSpeed(AIContext& context, float speed) : AIInstantAction(context), m_AimingSpeed(speed) {}
  bool doInstant() override
  {
    m_Context.enemy->m_Aim.spineTurnRate = m_AimingSpeed;
    return true;
  }
  VString getDebugText() override { return FormatString("aiming speed = %f", m_AimingSpeed); }

private:
  float m_AimingSpeed;  // degrees per second
};

// Turns the boss's aim slowly towards the threat, so that the player has time to leave the line of fire.
class AIAction_OstroAimTowardsThreatOverTime : public AIAction
{
public:
  // The normal rate is saved here, because doStartExecution replaces it.
  AIAction_OstroAimTowardsThreatOverTime(AIContext& context, float speed)
      : AIAction(context),
        m_RotationSpeed(speed),
        m_SavedAimingSpeed(context.enemy->m_Aim.spineTurnRate)
  {}

  AIActionStatus doStartExecution() override
  {
    m_Context.enemy->m_Aim.spineTurnRate = m_RotationSpeed;
    return kAIActionStatus_Running;
  }
  // Follows the threat's current aim point in every frame, so a moving threat prolongs the action.
  // At 30 degrees per second, a still target 90 degrees away takes about 3 seconds.
  AIActionStatus doExecute() override
  {
    Enemy& enemy = *m_Context.enemy;
    enemy.AimAt(m_Context.knowledge->believedThreat.aimPoint, 0.0f);
    if (!enemy.m_Aim.isOnTarget)
      return kAIActionStatus_Running;
    enemy.m_Aim.spineTurnRate = m_SavedAimingSpeed;
    return kAIActionStatus_Succeeded;
  }
  // Unlike the normal end, which leaves the boss on target, an abort also stops the aiming.
  void doAbort() override
  {
    m_Context.enemy->m_Aim.spineTurnRate = m_SavedAimingSpeed;
    m_Context.enemy->StopAiming(true);
  }
  // The constructor of a loaded action may read the slowed rate from the boss. Without the saved
  // value, that rate would stay for good.
  void serialize(bool /*writing*/) override { SaveGameExchangeFloat(m_SavedAimingSpeed); }

private:
  float m_RotationSpeed;  // degrees per second
  float m_SavedAimingSpeed;
};

static const auto s_SniperResetSelectedSniperPoint =
    RegisterAIAction<AIAction_SniperResetSelectedSniperPoint>("$sniperResetSelectedSniperPoint");
static const auto s_SniperSelectAttackSniperPoint =
    RegisterAIAction<AIAction_SniperSelectAttackSniperPoint>("$sniperSelectAttackSniperPoint");
static const auto s_SniperSelectSelfPreservationSniperPoint =
    RegisterAIAction<AIAction_SniperSelectSelfPreservationSniperPoint>("$sniperSelectSelfPreservationSniperPoint");

// The beam actions inherit the same constructor, so they share one parameter spec here. It names
// no default, unlike those that pass false.
template <typename Action>
static auto RegisterBeamAction(const char* key)
{
  return RegisterAIAction<Action>(key, AIBTBoolParamSpec("$withTeleportEffect"));
}

static const auto s_OstroBeamToRandomOstroSniperPoint =
    RegisterBeamAction<AIAction_OstroBeamToRandomOstroSniperPoint>("$ostroBeamToRandomOstroSniperPoint");
static const auto s_OstroBeamToSafestOstroSniperPoint =
    RegisterBeamAction<AIAction_OstroBeamToSafestOstroSniperPoint>("$ostroBeamToSafestOstroSniperPoint");
static const auto s_OstroBeamToFinalOstroSniperPoint =
    RegisterBeamAction<AIAction_OstroBeamToFinalOstroSniperPoint>("$ostroBeamToFinalOstroSniperPoint");
static const auto s_OstroBeamToInitialOstroSniperPoint =
    RegisterBeamAction<AIAction_OstroBeamToInitialOstroSniperPoint>("$ostroBeamToInitialOstroSniperPoint");
static const auto s_OstroPickRandomOstroSniperLookAtPoint =
    RegisterAIAction<AIAction_OstroPickRandomOstroSniperLookAtPoint>("$ostroPickRandomOstroSniperLookAtPoint");
static const auto s_OstroDrawAimForever = RegisterAIAction<AIAction_OstroDrawAimForever>("$ostroDrawAimForever");
static const auto s_OstroSetAimingSpeed =
    RegisterAIAction<AIAction_OstroSetAimingSpeed>("$ostroSetAimingSpeed", AIBTFloatParamSpec("$aimingSpeed"));
static const auto s_OstroAimTowardsThreatOverTime = RegisterAIAction<AIAction_OstroAimTowardsThreatOverTime>(
    "$ostroAimTowardsThreatOverTime", AIBTFloatParamSpec("$rotationSpeedInAnglesPerSecond"));
