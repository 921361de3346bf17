/*
 * Three behaviour-tree actions that pass a grenade along through the guard's knowledge and its
 * enemy entity. The first leaves a chosen definition in the knowledge, the second has the enemy
 * calculate a curve and polls its calculator component, and the third throws what was chosen. The
 * actions hold no state of their own and don't call each other, so the tree has to run them in
 * that order.
 */
#include "Engine/Base/Error.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/AIGrenadeSet.h"
#include "Game/AI/Weapons/Grenade.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"

// Actions for throwing a grenade, in three steps: choose a grenade, find a free trajectory, throw.

class AIAction_SelectGrenadeToThrow : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    const AIKnowledge& knowledge = *m_Context.knowledge;
    if (knowledge.grenadeSet)
      knowledge.grenadeSet->ChooseGrenade(m_Context);
    // Both parts are needed: without a grenade set, a choice left from earlier doesn't count.
    return knowledge.grenadeSet && knowledge.chosenGrenade;
  }
};

class AIAction_CalculateGrenadeCurveForThreat : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    // The target is read once, so the curve doesn't follow a threat that moves during the
    // calculation.
    m_Context.enemy->StartGrenadeCurve(m_Context.knowledge->believedThreat.position);
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    const auto* calculator = m_Context.enemy->FindComponent<GrenadeCurveCalculator>();
    // Busy is tested before the result, so an unfinished curve isn't taken for a failure. A
    // missing calculator fails.
    if (calculator && calculator->IsBusy())
      return kAIActionStatus_Running;
    return calculator && calculator->IsResultReady() ? kAIActionStatus_Succeeded : kAIActionStatus_Failed;
  }
};

class AIAction_ThrowGrenade : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    const GrenadeDef* definition = m_Context.knowledge->chosenGrenade;
    if (!definition)
    {
      VisError_cl::Warning(
          "AIAction_ThrowGrenade::doStartExecution: a grenade def should have been selected before in "
          "the BT");
      // Success lets the tree go on although nothing was thrown; the knowledge keeps its previous
      // grenade.
      return kAIActionStatus_Succeeded;
    }
    m_Context.knowledge->grenade = m_Context.enemy->ThrowGrenade(*definition);
    // Polls at once, so the action can already end in the call that started it.
    return doExecute();
  }
  AIActionStatus doExecute() override
  {
    return m_Context.enemy->IsThrowingGrenade() ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
  }
  void doAbort() override { m_Context.enemy->DropHeldGrenade(); }
};

static const auto s_SelectGrenadeToThrow = RegisterAIAction<AIAction_SelectGrenadeToThrow>("$selectGrenadeToThrow");
static const auto s_CalculateGrenadeCurveForThreat =
    RegisterAIAction<AIAction_CalculateGrenadeCurveForThreat>("$calculateGrenadeCurveForThreat");
static const auto s_ThrowGrenade = RegisterAIAction<AIAction_ThrowGrenade>("$throwGrenade");
