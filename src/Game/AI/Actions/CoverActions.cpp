/*
 * Moves a guard between his poses at a cover, or away from it. Starting an action asks the
 * character for the new pose, and doExecute then polls until it is reached. All but the leaving
 * action poll at once, so a guard who is already in the pose succeeds in the same tick. There is
 * no time limit: if the pose is never reached, the action runs until the tree aborts it. Leaning
 * in and sneaking also raise a flag in the knowledge's location for the time of the transition.
 */
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"

// Actions of a guard at a cover. Each one requests a state from the character and waits until it is reached.

class AIAction_CoverLeanIn : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    // Raised before doExecute runs, because that may already find the pose reached and clear the
    // flag. Raised afterwards, it would stay set.
    m_Context.knowledge->location.transitioningToLeanedIn = true;
    m_Context.enemy->StartCoverLeanIn();
    return doExecute();
  }
  AIActionStatus doExecute() override
  {
    if (!m_Context.enemy->IsCoverLeanInActive())
      return kAIActionStatus_Running;
    // Arriving and being aborted need the same cleanup, which is to clear the flag.
    doAbort();
    return kAIActionStatus_Succeeded;
  }
  void doAbort() override { m_Context.knowledge->location.transitioningToLeanedIn = false; }
};

class AIAction_CoverLeanOut : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    m_Context.enemy->StartCoverLeanOut();
    return doExecute();
  }
  AIActionStatus doExecute() override
  {
    return m_Context.enemy->IsCoverLeanOutActive() ? kAIActionStatus_Succeeded : kAIActionStatus_Running;
  }
};

class AIAction_CoverStandUp : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    Enemy& enemy = *m_Context.enemy;
    // The guard goes to the standing idle state first, and the change to shooting over the top is
    // requested from there.
    enemy.GoToState(enemy.GetState(BodyState::CoverSmallIdleStand));
    enemy.RequestChangeTo(enemy.GetState(BodyState::CoverSmallShootTop));
    return doExecute();
  }
  AIActionStatus doExecute() override
  {
    return m_Context.enemy->IsStanding() ? kAIActionStatus_Succeeded : kAIActionStatus_Running;
  }
};

class AIAction_CoverSneak : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    Enemy& enemy = *m_Context.enemy;
    m_Context.knowledge->location.transitioningToSneak = true;
    enemy.GoToState(enemy.GetState(BodyState::CoverSmallIdleNormal));
    // Any side other than Left is treated as the right one.
    const bool isLeft = enemy.GetCover().side == CoverSide::Left;
    enemy.RequestChangeTo(enemy.GetState(isLeft ? CoverState::ShootLeft : CoverState::ShootRight));
    return doExecute();
  }
  AIActionStatus doExecute() override
  {
    if (!m_Context.enemy->IsSneaking())
      return kAIActionStatus_Running;
    doAbort();
    return kAIActionStatus_Succeeded;
  }
  void doAbort() override { m_Context.knowledge->location.transitioningToSneak = false; }
};

class AIAction_LeaveCover : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    m_Context.enemy->LeaveCover(false);
    // Unlike the other actions, this one doesn't check at once, so it takes at least until the
    // next doExecute.
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    return m_Context.enemy->IsInEnemyCover() ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
  }
};

static const auto s_CoverLeanIn = RegisterAIAction<AIAction_CoverLeanIn>("$coverLeanIn");
static const auto s_CoverLeanOut = RegisterAIAction<AIAction_CoverLeanOut>("$coverLeanOut");
static const auto s_CoverStandUp = RegisterAIAction<AIAction_CoverStandUp>("$coverStandUp");
static const auto s_CoverSneak = RegisterAIAction<AIAction_CoverSneak>("$coverSneak");
static const auto s_LeaveCover = RegisterAIAction<AIAction_LeaveCover>("$leaveCover");
