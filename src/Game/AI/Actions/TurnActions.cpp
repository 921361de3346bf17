/*
 * Turns a guard by an angle, towards a remembered position or into his guard direction. The base
 * class asks the subclass for a direction once, when the action starts, hands it to the enemy and
 * then only watches the enemy's turning flag. The subclasses therefore differ just in how they
 * compute that direction. The turn itself belongs to the enemy, not to the action, which is why it
 * outlives an abort.
 */
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/Saves/SaveStream.h"

// Actions that turn a guard on the spot. When such an action is aborted, the guard still completes the turn.

class AIAction_TurnBase : public AIAction
{
public:
  using AIAction::AIAction;

  // Reports running even if the enemy has nothing to turn; the flag is first looked at in
  // doExecute(), which then succeeds.
  AIActionStatus doStartExecution() override
  {
    m_Context.enemy->TurnTowards(computeTurnDirection(), true);
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    return m_Context.enemy->m_Turn.isTurning ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
  }

protected:
  // Called once per action, from doStartExecution(), so a later change of its inputs does not
  // alter a turn under way.
  virtual hkvVec3 computeTurnDirection() const = 0;  // only the horizontal part is used
};

class AIAction_TurnAround : public AIAction_TurnBase
{
public:
  // Wrapping keeps the direction but removes the sign: -90 degrees to the left, a right turn, is
  // stored as 270.
  AIAction_TurnAround(AIContext& context, float angle) : AIAction_TurnBase(context), m_Angle(WrapAngle360(angle)) {}
  VString getDebugText() override { return FormatString("angle = %f", m_Angle); }

protected:
  // The angle counts from where the guard looks when the action starts, not when it is created.
  hkvVec3 computeTurnDirection() const override { return RotateAroundUpAxis(m_Context.enemy->GetDirection(), m_Angle); }

  float m_Angle;  // degrees to the left, below 360
};

class AIAction_TurnTowardsRandomDirection : public AIAction_TurnAround
{
public:
  // Draws the angle once per action. With a maxAngle of 30, a draw of -10 ends up as 350 in
  // m_Angle.
  AIAction_TurnTowardsRandomDirection(AIContext& context, float maxAngle)
      : AIAction_TurnAround(context, RandomBetween(-maxAngle, maxAngle))
  {}
  // Rebuilding the action on loading draws a new angle in the constructor. The saved one has to
  // overwrite it, or the debug text would show a different turn from the one begun.
  void serialize(bool /*writing*/) override { SaveGameExchangeFloat(m_Angle); }
  VString getDebugText() override { return FormatString("randomized angle = %f", m_Angle); }
};

class AIAction_TurnTowardsPosition : public AIAction_TurnBase
{
public:
  AIAction_TurnTowardsPosition(AIContext& context, const hkvVec3& target) : AIAction_TurnBase(context), m_Target(target)
  {}

protected:
  // The difference points from the guard to the target. Both positions are read at the start of
  // the action.
  hkvVec3 computeTurnDirection() const override { return (m_Target - m_Context.enemy->GetPosition()).GetNormalized(); }

private:
  // Being a reference, it shows changes made between creation and start, but whatever is passed in
  // must outlive the action. A temporary must never be given to the constructor.
  const hkvVec3& m_Target;  // refers to a position in the guard's knowledge
};

// This class and the next three only choose which position in the knowledge is bound to m_Target.
class AIAction_TurnTowardsCorpse : public AIAction_TurnTowardsPosition
{
public:
  explicit AIAction_TurnTowardsCorpse(AIContext& context)
      : AIAction_TurnTowardsPosition(context, context.knowledge->stimuli.corpse.pos)
  {}
};

class AIAction_TurnTowardsDestination : public AIAction_TurnTowardsPosition
{
public:
  explicit AIAction_TurnTowardsDestination(AIContext& context)
      : AIAction_TurnTowardsPosition(context, context.knowledge->moveDestination)
  {}
};

class AIAction_TurnTowardsLure : public AIAction_TurnTowardsPosition
{
public:
  explicit AIAction_TurnTowardsLure(AIContext& context)
      : AIAction_TurnTowardsPosition(context, context.knowledge->stimuli.lure.pos)
  {}
};

class AIAction_TurnTowardsThreat : public AIAction_TurnTowardsPosition
{
public:
  explicit AIAction_TurnTowardsThreat(AIContext& context)
      : AIAction_TurnTowardsPosition(context, context.knowledge->believedThreat.position)
  {}
};

// Needs no target position: the stored direction is used as it is, wherever the guard stands.
class AIAction_TurnTowardsGuardDir : public AIAction_TurnBase
{
public:
  using AIAction_TurnBase::AIAction_TurnBase;

protected:
  hkvVec3 computeTurnDirection() const override { return m_Context.enemyData->guardDirection; }
};

static const auto s_TurnAround = RegisterAIAction<AIAction_TurnAround>("$turnAround", AIBTFloatParamSpec("$angle"));
static const auto s_TurnTowardsRandomDirection = RegisterAIAction<AIAction_TurnTowardsRandomDirection>(
    "$turnTowardsRandomDirection", AIBTFloatParamSpec("$maxAngle"));
static const auto s_TurnTowardsCorpse = RegisterAIAction<AIAction_TurnTowardsCorpse>("$turnTowardsCorpse");
static const auto s_TurnTowardsDestination =
    RegisterAIAction<AIAction_TurnTowardsDestination>("$turnTowardsDestination");
static const auto s_TurnTowardsLure = RegisterAIAction<AIAction_TurnTowardsLure>("$turnTowardsLure");
static const auto s_TurnTowardsThreat = RegisterAIAction<AIAction_TurnTowardsThreat>("$turnTowardsThreat");
static const auto s_TurnTowardsGuardDir = RegisterAIAction<AIAction_TurnTowardsGuardDir>("$turnTowardsGuardDir");
