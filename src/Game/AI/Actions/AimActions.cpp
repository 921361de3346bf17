/*
 * Keeps a guard's aim or gaze on a point picked by the focus type. The base class works out that
 * point, and the two derived classes hand it on in each tick, one to the knowledge and one to the
 * guard's look. Several actions may want the same thing at once, so each holds a counted request
 * while it runs, and only the last one to end lets go of the aim or look. Neither action finishes
 * by itself: doExecute reports that it is running until doAbort is called.
 */
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/App/MathHelpers.h"
#include "Game/World/Saves/SaveStream.h"

#include <cmath>
#include <optional>

// Actions that point a guard's weapon or head at something until the behaviour tree ends them.

static hkvVec3 ChooseRandomFocusPoint(const Enemy& enemy, float maxYaw, float maxPitch)
{
  // The tangent turns an angle in degrees into a sideways offset per unit of forward distance.
  // With the default angle of 0 the slope is 0, and the point lies straight ahead of the head.
  const auto drawSlope = [](float maxAngle) {
    return std::tan(RandomBetween(-2.0f, 2.0f) * maxAngle / kDegreesPerRadian);
  };
  const hkvMat3& axes = enemy.GetRotationMatrix();
  const float yawSlope = drawSlope(maxYaw);
  const float pitchSlope = drawSlope(maxPitch);
  const hkvVec3 direction = axes.GetColumn(0) + axes.GetColumn(1) * yawSlope + axes.GetColumn(2) * pitchSlope;
  // Normalizing keeps the point 1000 units from the head, however steep the slopes are.
  return enemy.GetBonePosition(BONE_HEAD) + direction.GetNormalized() * 1000.0f;
}

class AIAction_FocusBase : public AIAction
{
public:
  AIAction_FocusBase(AIContext& context, AIFocusType type, float maxYaw, float maxPitch)
      : AIAction(context),
        m_FocusType(type)
  {
    // Drawn once here and not in each tick, so that the guard holds one point instead of jittering
    // between many.
    if (type == kAIFocusType_RandomFacingDir)
      m_RandomFocusPoint = ChooseRandomFocusPoint(*context.enemy, maxYaw, maxPitch);
  }

  AIActionStatus doStartExecution() override
  {
    m_Request.emplace(GetRequestCount());
    return kAIActionStatus_Running;
  }
  void serialize(bool writing) override
  {
    SaveGameExchangeVec3(m_RandomFocusPoint);
    // The request itself isn't saved. A running action has to take it anew after loading, or the
    // counter would miss it and another action's end would stop this one's aim. The status must
    // already hold its loaded value here.
    if (!writing && m_Status == kAIActionStatus_Running)
      m_Request.emplace(GetRequestCount());
  }
  VString getDebugText() override { return GetAIName(m_FocusType); }

protected:
  // Names the counter in the knowledge that all running actions of the same kind share.
  virtual int& GetRequestCount() const = 0;
  // Returns true if no other action wants the same.
  bool EndRequest()
  {
    // The action's own request has to go before the counter is read, or the result would never be
    // 0.
    m_Request.reset();
    return GetRequestCount() == 0;
  }
  // Returns the focus point, moved to a distance of at least two metres so that the guard doesn't twist itself.
  hkvVec3 GetFocusPoint() const
  {
    constexpr float kMinDistance = 200.0f;
    const Enemy& enemy = *m_Context.enemy;
    const hkvVec3 point = GetPointOfInterest();
    const hkvVec3 offset = point - enemy.GetPosition();
    // Height is left out, so a point right above or below the guard counts as near. A point 50
    // units straight ahead is pushed on by 150, to 200.
    const float distance = std::hypot(offset.x, offset.y);
    return distance < kMinDistance ? point + enemy.GetDirection() * (kMinDistance - distance) : point;
  }

private:
  // Reads the knowledge afresh on each call, so a moving threat is followed. Mere directions
  // become points 500 units from the head.
  hkvVec3 GetPointOfInterest() const
  {
    constexpr float kFarAhead = 500.0f;
    const Enemy& enemy = *m_Context.enemy;
    const AIKnowledge& knowledge = *m_Context.knowledge;
    switch (m_FocusType)
    {
      case kAIFocusType_Threat:
        return knowledge.believedThreat.aimPoint;
      case kAIFocusType_ThreatAppearancePos:
        return knowledge.believedThreat.appearancePosition;
      case kAIFocusType_MovementDestination:
        return knowledge.moveDestination;
      case kAIFocusType_SuspiciousNoise:
        return knowledge.stimuli.suspiciousNoise.pos;
      case kAIFocusType_DeadlyNoise:
        return knowledge.stimuli.deadlyNoise.pos;
      case kAIFocusType_JunctionDir:
        return enemy.GetBonePosition(BONE_HEAD) + knowledge.junctionDirection * kFarAhead;
      case kAIFocusType_RandomFacingDir:
        return m_RandomFocusPoint;
      case kAIFocusType_Corpse:
        return knowledge.stimuli.corpse.pos;
      case kAIFocusType_OstroSniperPoint:
        return knowledge.ostroLookAtPosition;
      case kAIFocusType_GuardDir:
        return enemy.GetBonePosition(BONE_HEAD) + m_Context.enemyData->guardDirection * kFarAhead;
      case kAIFocusType_AvatarTouchPos:
        return knowledge.touchPosition;
      case kAIFocusType_Lure:
        return knowledge.stimuli.lure.pos;
      default:
        return enemy.GetPosition() + enemy.GetDirection() * kFarAhead;
    }
  }

  AIFocusType m_FocusType;
  hkvVec3 m_RandomFocusPoint;
  std::optional<AIRequest> m_Request;  // exists while the action runs
};

class AIAction_AimForever : public AIAction_FocusBase
{
public:
  using AIAction_FocusBase::AIAction_FocusBase;

  AIActionStatus doExecute() override
  {
    m_Context.knowledge->aimTarget = GetFocusPoint();
    return kAIActionStatus_Running;
  }
  void doAbort() override
  {
    // While another action still aims, the weapon stays up.
    if (EndRequest())
      m_Context.enemy->StopAiming(false);
    m_Context.knowledge->aimTime = 0.0f;
  }

protected:
  int& GetRequestCount() const override { return m_Context.knowledge->aimRequestCount; }
};

class AIAction_LookForever : public AIAction_FocusBase
{
public:
  using AIAction_FocusBase::AIAction_FocusBase;

  AIActionStatus doExecute() override
  {
    m_Context.enemy->LookAt(GetFocusPoint());
    return kAIActionStatus_Running;
  }
  void doAbort() override
  {
    // The last look isn't ended here but gets a release delay of 0.3.
    if (EndRequest())
      m_Context.enemy->m_Look.m_fLookReleaseDelay = 0.3f;
  }

protected:
  int& GetRequestCount() const override { return m_Context.knowledge->lookRequestCount; }
};

template <typename Action>
static auto RegisterFocusAction(const char* key)
{
  // The specs follow the order of the constructor's arguments after the context. The angles matter
  // for the random focus type alone.
  return RegisterAIAction<Action>(key, AIBTEnumParamSpec<AIFocusType>{"$focusType", ParseAIFocusType},
                                  AIBTFloatParamSpec("$randomFacingDirMaxYaw", 0.0f),
                                  AIBTFloatParamSpec("$randomFacingDirMaxPitch", 0.0f));
}

static const auto s_AimForever = RegisterFocusAction<AIAction_AimForever>("$aimForever");
static const auto s_LookForever = RegisterFocusAction<AIAction_LookForever>("$lookForever");
