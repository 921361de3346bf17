/*
 * Plays animations on a guard and tells the behaviour tree when they are over. Two of the actions
 * send a playback request, keep its ID and wait until the global callback reports that ID as
 * finished. The callback only changes the stored status, which the tree picks up with the next
 * doExecute. The third action sends the guard into a body state instead and asks in each tick
 * whether that state is still active. Aborting any of them stops the guard's movement.
 */
#include "Engine/Base/Error.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/Animations/Character/Playback.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"

// Actions that play an animation on a guard and wait for its end.

class AIAction_PlaybackBase : public AIAction, public IVisCallbackHandler_cl
{
public:
  explicit AIAction_PlaybackBase(AIContext& context) : AIAction(context)
  {
    // Registered for the whole life of the action, not just while it plays. The destructor has to
    // deregister it, or the callback would reach a destroyed object.
    g_Callbacks.OnAnimationFinished.RegisterCallback(this);
  }
  ~AIAction_PlaybackBase() override { g_Callbacks.OnAnimationFinished.DeregisterCallback(this); }

  AIActionStatus doExecute() override { return m_Status; }
  void doAbort() override { m_Context.enemy->StopMoving(); }
  void serialize(bool /*writing*/) override
  {
    // The ID is saved with the status, so that the end of the animation can still be matched with
    // this action after loading.
    SaveGameExchangeInt(m_PlayID);
    SaveGameExchangeEnum(m_Status);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // The cast is unchecked and relies on this handler being registered with OnAnimationFinished
    // alone.
    const auto& finished = static_cast<const AnimationFinishedData&>(*data);
    // The callback reports the animations of other characters too, so both the ID and the state
    // machine have to match. An ID of 0 means that nothing is awaited.
    if (m_PlayID == 0 || finished.m_RequestId != m_PlayID ||
        finished.m_StateMachine != m_Context.enemy->GetRootStateMachine())
      return;
    onFinished();
  }

protected:
  virtual void onFinished()
  {
    // Clearing the ID makes the handler ignore further reports.
    m_PlayID = 0;
    m_Status = kAIActionStatus_Succeeded;
  }
  // Returns false if the playback gave no ID. The status is Running even then, so the caller has
  // to decide how a failed start ends.
  bool Play(const AnimPlayRequest& request)
  {
    m_Status = kAIActionStatus_Running;
    m_PlayID = m_Context.enemy->PlayAnimation(request);
    return m_PlayID != 0;
  }

  int32_t m_PlayID = 0;  // identifies the animation in the character's playback
  AIActionStatus m_Status = kAIActionStatus_NotStarted;
};

class AIAction_PlayAnim : public AIAction_PlaybackBase
{
public:
  AIAction_PlayAnim(AIContext& context, const AIString& animFileName, bool loop)
      : AIAction_PlaybackBase(context),
        m_AnimFileName(animFileName.c_str()),
        m_Loop(loop)
  {}

  AIActionStatus doStartExecution() override
  {
    AnimPlayRequest request(m_AnimFileName);
    request.m_Loop = m_Loop;
    if (Play(request))
      return m_Status;
    VisError_cl::Warning("AI #%i: AIAction_PlayAnim: animation '%s' could not be played (prolly not found)",
                         m_Context.number, m_AnimFileName.AsChar());
    // A missing animation counts as played, so that the tree goes on. A looped one stays Running,
    // just as it would if it played, and lasts until it is aborted.
    if (!m_Loop)
      m_Status = kAIActionStatus_Succeeded;
    return m_Status;
  }
  VString getDebugText() override
  {
    return FormatString("%s (%s) (animFinishedEventID = %i)", m_AnimFileName.AsChar(), m_Loop ? "looped" : "non-looped",
                        m_PlayID);
  }

protected:
  void onFinished() override
  {
    // The end of a looped animation changes nothing. Such an action keeps its ID and ends only
    // when it is aborted.
    if (!m_Loop)
      AIAction_PlaybackBase::onFinished();
  }

private:
  VString m_AnimFileName;
  bool m_Loop;
};

// Animations whose place and direction come from the guard's knowledge
class AIAction_PlayParameterizedAnim : public AIAction_PlaybackBase
{
public:
  AIAction_PlayParameterizedAnim(AIContext& context, AIParameterizedAnimType type)
      : AIAction_PlaybackBase(context),
        m_AnimType(type)
  {}

  AIActionStatus doStartExecution() override
  {
    // The empty name is a placeholder that BuildRequest replaces whenever it returns true.
    AnimPlayRequest request("");
    if (!BuildRequest(request))
      return kAIActionStatus_Succeeded;
    if (Play(request))
      return m_Status;
    VisError_cl::Warning(
        "AI #%i: AIAction_PlayParameterizedAnim::doStartExecution animation '%s' could not be played "
        "(prolly not found)",
        m_Context.number, request.m_Name.AsChar());
    // As with nothing to play, the failure is reported as success, which lets the tree carry on.
    return kAIActionStatus_Succeeded;
  }
  VString getDebugText() override { return GetAIName(m_AnimType); }

private:
  // Returns false when there is nothing to play.
  bool BuildRequest(AnimPlayRequest& request) const
  {
    const hkvVec3& position = m_Context.enemy->GetPosition();
    AIKnowledge& knowledge = *m_Context.knowledge;
    const auto align = [&](const char* name, const hkvVec3& target, const hkvVec3& direction) {
      request.m_Name = name;
      request.m_vTargetPosition = target;
      request.m_vTargetDirection = direction;
    };
    switch (m_AnimType)
    {
      case kAIParameterizedAnimType_MorvikClimbUpPillar:
      {
        const auto& pillars = m_Context.zone->pillarArena.pillars;
        // The cast turns a negative index into a huge one, so the single comparison below rejects
        // both "no spot" and an index past the end.
        const auto index = static_cast<size_t>(knowledge.location.pillarClimbSpot);
        if (index >= pillars.size())
          return false;
        // The direction is negated, so the guard ends up facing against the pillar's jump
        // direction.
        align("mut_jump_on_bloodchamber", pillars[index].landingPoint, -pillars[index].jumpDirection);
        return true;
      }
      case kAIParameterizedAnimType_MorvikJumpToNextPillar:
      {
        const auto index = static_cast<size_t>(knowledge.jumpPathIndex);
        // Each jump needs a following point to face, so the last point starts none. A path of
        // three points gives two jumps, with index 0 and 1; at index 2, 2 + 1 >= 3 ends it.
        if (index + 1 >= knowledge.jumpPath.size())
          return false;
        // Advances before the animation is known to play, so a failed start uses up its point too.
        ++knowledge.jumpPathIndex;
        align("mut_jump", knowledge.jumpPath[index], (knowledge.jumpPath[index + 1] - position).GetNormalized());
        return true;
      }
      case kAIParameterizedAnimType_MorvikJumpDownFromPillar:
        // The leap down takes at least 0.83 seconds, while the bullrush jump below sets no minimum
        // with its 0.
        BuildJumpAnimRequest(m_Context, GetLandingPlace(), "mut_stunn", 0.83f, request);
        return true;
      case kAIParameterizedAnimType_MorvikBullrushJump:
        BuildJumpAnimRequest(m_Context, knowledge.moveDestination, "mut_stunn_02", 0.0f, request);
        return true;
      case kAIParameterizedAnimType_GhoulRangeCombat:
        // The target is the guard's own position, so he stays where he is and just turns to the
        // threat.
        align("gho_rangecombat", position, (knowledge.believedThreat.position - position).GetNormalized());
        return true;
      default:
        return false;
    }
  }

  // Returns where the boss lands when he leaps down at the threat. Right beside his pillar, he would hang on its edge.
  hkvVec3 GetLandingPlace() const
  {
    constexpr float kShortestLeap = 135.0f;  // past a pillar's corner
    const hkvVec3& position = m_Context.enemy->GetPosition();
    const hkvVec3& threat = m_Context.knowledge->believedThreat.position;
    const hkvVec3 way = Flatten(threat - position);
    // Only the horizontal distance counts. With the threat 50 units away, he lands 135 units away
    // in the same direction, past the threat but at its height.
    if (way.GetLength() >= kShortestLeap)
      return threat;
    // With the threat exactly below or above him there is no direction to normalize, so he leaps
    // the way he faces.
    const hkvVec3 ahead = way.IsZero() ? m_Context.enemy->GetDirection() : way.GetNormalized();
    const hkvVec3 place = position + ahead * kShortestLeap;
    return {place.x, place.y, threat.z};
  }

  AIParameterizedAnimType m_AnimType;
};

// Sends the guard into a state that only guards have, and runs until the guard leaves that state.
class AIAction_PlayAnimSetSpecificAnim : public AIAction
{
public:
  AIAction_PlayAnimSetSpecificAnim(AIContext& context, AIAnimSetSpecificAnimType type)
      : AIAction(context),
        m_AnimType(type)
  {}

  AIActionStatus doStartExecution() override
  {
    // Has to be caught before GetNode is used, which returns null for this type.
    if (m_AnimType == kAIAnimSetSpecificAnimType_Invalid)
      return kAIActionStatus_Succeeded;
    Enemy& enemy = *m_Context.enemy;
    m_Context.knowledge->stopAimRequest = true;
    enemy.StopAiming(false);
    enemy.StopTurning();
    // Only a confused guard can recover from confusion.
    if (m_AnimType != kAIAnimSetSpecificAnimType_RegenerateFromConfuse || enemy.IsAnyActive(BodyState::EnemyConfused))
      enemy.GoToState(GetNode());
    // A guard who wasn't confused has been sent nowhere. Unless the recovery state is active
    // anyway, the next doExecute finds it inactive and ends the action.
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    // It doesn't matter why the state was left: an interruption counts as success too.
    if (!m_Context.enemy->IsStateActive(GetNode()))
      return kAIActionStatus_Succeeded;
    // The request is repeated in each tick for as long as the state lasts.
    m_Context.knowledge->stopAimRequest = true;
    return kAIActionStatus_Running;
  }
  void doAbort() override { m_Context.enemy->StopMoving(); }
  VString getDebugText() override { return GetAIName(m_AnimType); }

private:
  gstate::Node* GetNode() const
  {
    // The order must follow the enum without its invalid value: type 1 picks EnemyConfused, type 2
    // EnemyLookHastilyAround. The assertion below notices a missing entry but not a swapped one.
    static constexpr BodyState kStates[] = {
        BodyState::EnemyConfused,   BodyState::EnemyLookHastilyAround, BodyState::EnemyLookAround,
        BodyState::EnemyInspectLkp, BodyState::EnemySearchWaypoint,    BodyState::EnemyConfusedOut,
        BodyState::EnemyScared,     BodyState::EnemySuspicious,        BodyState::EnemyPanicFromAbortedDrain};
    static_assert(std::size(kStates) + 1 == kAICount<AIAnimSetSpecificAnimType>);
    return m_AnimType == kAIAnimSetSpecificAnimType_Invalid ? nullptr
                                                            : m_Context.enemy->GetState(kStates[m_AnimType - 1]);
  }

  AIAnimSetSpecificAnimType m_AnimType;
};

// These static objects register the actions when the program starts. The specs stand in the order
// of the constructor's arguments after the context.
static const auto s_PlayAnim =
    RegisterAIAction<AIAction_PlayAnim>("$playAnim", AIBTStringParamSpec("$animFileName"), AIBTBoolParamSpec("$loop"));
static const auto s_PlayParameterizedAnim = RegisterAIAction<AIAction_PlayParameterizedAnim>(
    "$playParameterizedAnim",
    AIBTEnumParamSpec<AIParameterizedAnimType>{"$parameterizedAnimType", ParseAIParameterizedAnimType});
static const auto s_PlayAnimSetSpecificAnim = RegisterAIAction<AIAction_PlayAnimSetSpecificAnim>(
    "$playAnimSetSpecificAnim",
    AIBTEnumParamSpec<AIAnimSetSpecificAnimType>{"$animType", ParseAIAnimSetSpecificAnimType});
