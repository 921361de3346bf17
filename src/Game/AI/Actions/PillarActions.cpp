#include "Engine/Base/Error.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Effects/Components/VampiricHighlight.h"
#include "Game/Effects/Visions/VampireVision.h"
#include "Game/World/References/ObjectReference.h"

#include <algorithm>

// Actions of the boss who jumps from pillar to pillar and smashes the terminals that the player has hacked.

// Finds the shorter way round the arena, from the pillar next to the boss to the one next to the threat.
class AIAction_MorvikCreateJumpPathToThreat : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;

  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    knowledge.jumpPath.clear();
    knowledge.jumpPathIndex = 0;
    const VisPath_cl* pillars = m_Context.zone->pillarArena.path;
    const VisPathNode_cl* start = FindNearestPathNode(m_Context.enemy->GetPosition(), pillars);
    const VisPathNode_cl* end = FindNearestPathNode(knowledge.believedThreat.position, pillars);
    if (!start || start == end)
      return true;
    std::vector<hkvVec3> forwards = Walk(*pillars, start->GetIndex(), end->GetIndex());
    std::vector<hkvVec3> backwards = Walk(*pillars, end->GetIndex(), start->GetIndex());
    std::ranges::reverse(backwards);
    knowledge.jumpPath = GetCost(forwards) < GetCost(backwards) ? std::move(forwards) : std::move(backwards);
    return true;
  }

private:
  static std::vector<hkvVec3> Walk(const VisPath_cl& path, int from, int to)
  {
    const int count = path.GetPathNodeCount() - (path.IsClosed() ? 1 : 0);
    from %= count;  // the last node of a closed path repeats the first
    to %= count;
    std::vector<hkvVec3> points{path.GetPathNode(from)->GetPosition()};
    while (from != to)
    {
      from = (from + 1) % count;
      points.push_back(path.GetPathNode(from)->GetPosition());
    }
    return points;
  }

  // The lengths are squared, so that one long jump costs more than several short ones.
  static float GetCost(const std::vector<hkvVec3>& points)
  {
    float cost = 0.0f;
    for (size_t i = 1; i < points.size(); ++i)
      cost += (points[i] - points[i - 1]).GetLengthSquared();
    return cost;
  }
};

class AIAction_MorvikPickNextHackedTerminalToDestroy : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;

  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    const auto isIntact = [&](const VWeakPtr<VisBaseEntity_cl>& terminal) {
      return terminal && std::ranges::none_of(knowledge.destroyedTerminals,
                                              [&](const auto& destroyed) { return destroyed.Get() == terminal.Get(); });
    };
    const auto& terminals = m_Context.zone->pillarArena.hackedTerminals;
    const auto found = std::ranges::find_if(terminals, isIntact);
    knowledge.pickedTerminal = found == terminals.end() ? nullptr : found->Get();
    return found != terminals.end();
  }
};

class AIAction_MorvikDestroyPickedTerminal : public AIInstantAction
{
public:
  AIAction_MorvikDestroyPickedTerminal(AIContext& context, const AIString& cutsceneObjectKey)
      : AIInstantAction(context),
        m_CutsceneObjectKey(cutsceneObjectKey.c_str())
  {}

  bool doInstant() override
  {
    RemoveThreatEffect(m_Context);
    AIKnowledge& knowledge = *m_Context.knowledge;
    VisBaseEntity_cl* terminal = knowledge.pickedTerminal.Get();
    Cutscene* cutscene = terminal ? FindCutscene() : nullptr;
    if (!cutscene)
      return true;
    const VSmartPtr<Cutscene> copy =
        cutscene->SpawnWithParams({{"Param1", UniqueIDToString(terminal)}}, m_Context.enemy);
    if (copy)
      // Captures the boss at once; otherwise the cutscene would wait until he stops fighting.
      copy->GetActors().AttachEnemy(m_Context.enemy);
    knowledge.destroyedTerminals.emplace_back(terminal);
    return true;
  }
  VString getDebugText() override { return FormatString("cutsceneObjectKey = '%s'", m_CutsceneObjectKey.AsChar()); }

private:
  Cutscene* FindCutscene() const
  {
    VisBaseEntity_cl* entity = FindObjectsByKey(m_CutsceneObjectKey.AsChar());
    auto* cutscene = VCast<Cutscene>(entity);
    if (!entity)
      VisError_cl::Warning("AIAction_MorvikDestroyPickedTerminal: cutscene with objectKey '%s' not found.",
                           m_CutsceneObjectKey.AsChar());
    else if (!cutscene)
      VisError_cl::Warning(
          "AIAction_MorvikDestroyPickedTerminal: cutscene with objectKey '%s' is not a Cutscene, but "
          "some other kind of VisBaseEntity_cl",
          m_CutsceneObjectKey.AsChar());
    return cutscene;
  }

  VString m_CutsceneObjectKey;
};

// Shows the player where the boss is going to land. The effect grows with the number of hacked terminals.
class AIAction_MorvikThreatParticleEffect : public AIInstantAction
{
public:
  AIAction_MorvikThreatParticleEffect(AIContext& context, const AIString& effectFileName, bool atBullrushPathEnd,
                                      bool atGuardPosition)
      : AIInstantAction(context),
        m_EffectFileName(effectFileName.c_str()),
        m_RatherPlaceAtBullrushPathEnd(atBullrushPathEnd),
        m_RatherPlaceAtGuardPosition(atGuardPosition)
  {}

  bool doInstant() override
  {
    RemoveThreatEffect(m_Context);
    if (m_EffectFileName.IsEmpty())
      return true;
    const VSmartPtr<VisParticleEffectFile_cl> file =
        VisParticleGroupManager_cl::GlobalManager().LoadFromFile(m_EffectFileName.AsChar());
    if (!file)
      return true;
    AIKnowledge& knowledge = *m_Context.knowledge;
    const bool isAtPathEnd = m_RatherPlaceAtBullrushPathEnd && !knowledge.bullrushPath.empty();
    const hkvVec3 landing = m_RatherPlaceAtGuardPosition ? m_Context.enemyData->guardPosition : FindLandingPlace();
    knowledge.leapTarget = isAtPathEnd ? hkvVec3::Unset() : landing;
    VisParticleEffect_cl* effect =
        file->CreateParticleEffectInstance(isAtPathEnd ? knowledge.bullrushPath.back() : knowledge.leapTarget);
    effect->SetRemoveWhenFinished(true);
    effect->SetScaling(m_Context.zone->pillarArena.GetStompStrength());
    knowledge.threatParticleEffect = effect;
    m_Context.zone->particleEffects.emplace_back(effect);
    return true;
  }
  VString getDebugText() override { return FormatString("effect = '%s'", m_EffectFileName.AsChar()); }

private:
  // Returns a place beside where the threat runs to, if possible on the side to which the player looks: between the
  // player's character and the camera, the boss would hide him.
  hkvVec3 FindLandingPlace() const
  {
    constexpr float kBesideThreat = 110.0f;
    const hkvVec3 threat = Anticipate();
    const hkvVec3 view = Flatten(GetMainCamera()->GetDirection()).GetNormalized();
    for (const float angle : {-45.0f, 45.0f, 0.0f, -90.0f, 90.0f})
    {
      const hkvVec3 place = threat + RotateAroundUpAxis(view, angle) * kBesideThreat;
      if (!view.IsZero() && CanLandAt(place) &&
          AITraceLine(threat + kChest, place + kChest, nullptr, kCollisionMask_Geometry))
        return place;
    }
    return FindOpenPlace(threat);
  }

  // Returns the open place on the floor that is nearest to the threat. Prefers places on the boss's side of the threat,
  // so that no pillar comes between the two.
  hkvVec3 FindOpenPlace(const hkvVec3& threat) const
  {
    constexpr float kStepLength = 50.0f;
    constexpr int kMostSteps = 10;
    const hkvVec3 way = Flatten(m_Context.enemy->GetPosition() - threat);
    const hkvVec3 towardsBoss = way.IsZero() ? -m_Context.enemy->GetDirection() : way.GetNormalized();
    for (int i = 0; i <= kMostSteps; ++i)
      for (const float angle : {0.0f, 45.0f, -45.0f, 90.0f, -90.0f, 135.0f, -135.0f, 180.0f})
      {
        const hkvVec3 offset = RotateAroundUpAxis(towardsBoss, angle) * (kStepLength * static_cast<float>(i));
        if (CanLandAt(threat + offset))
          return threat + offset;
      }
    return threat;
  }

  // Returns the place that the threat will have reached soon, or its present one if something stands in its way.
  hkvVec3 Anticipate() const
  {
    constexpr float kSeconds = 0.5f;
    const auto& threat = m_Context.knowledge->believedThreat;
    const hkvVec3 place = threat.position + Flatten(threat.motion) * kSeconds;
    const bool isWayFree = AITraceLine(threat.position + kChest, place + kChest, nullptr, kCollisionMask_Geometry);
    return isWayFree && IsOnFloor(place) ? place : threat.position;
  }

  // True if the boss fits there, and can leap there from the top of his own pillar.
  bool CanLandAt(const hkvVec3& place) const
  {
    constexpr float kShortestLeap = 260.0f;
    constexpr float kBodyRadius = 50.0f;
    if (Flatten(m_Context.enemy->GetPosition() - place).GetLength() < kShortestLeap || !IsOnFloor(place))
      return false;
    const hkvVec3 sides[] = {{kBodyRadius, 0, 0}, {-kBodyRadius, 0, 0}, {0, kBodyRadius, 0}, {0, -kBodyRadius, 0}};
    return std::ranges::all_of(sides, [&](const hkvVec3& side) { return HasHeadroom(place + side); });
  }

  static bool IsOnFloor(const hkvVec3& place)
  {
    constexpr hkvVec3 kReach(0, 0, 100);
    const NavMeshContainer* mesh = GetSceneNavMesh();
    return !mesh || mesh->intersect({place + kReach, place - kReach});
  }

  static bool HasHeadroom(const hkvVec3& place)
  {
    constexpr hkvVec3 kLeapingHeight(0, 0, 380);
    return AITraceLine(place + kChest, place + kLeapingHeight, nullptr, kCollisionMask_Geometry);
  }

  static constexpr hkvVec3 kChest{0, 0, 130};

  VString m_EffectFileName;
  bool m_RatherPlaceAtBullrushPathEnd;
  bool m_RatherPlaceAtGuardPosition;
};

// Makes the boss glow, even through the pillar behind which the player has to hide from him. Runs until it is aborted.
class AIAction_MorvikGlowForever : public AIAction
{
public:
  AIAction_MorvikGlowForever(AIContext& context, bool onlyThroughWalls)
      : AIAction(context),
        m_OnlyThroughWalls(onlyThroughWalls)
  {}

  AIActionStatus doStartExecution() override { return doExecute(); }
  AIActionStatus doExecute() override
  {
    // The glow is gone if the player's night vision has ended in the meantime.
    auto* glow = m_Context.enemy->FindExactComponent<VampiricHighlight>();
    const bool isHidden = IsBehindWall();
    if (m_OnlyThroughWalls && !isHidden)
      VampireVision::RemoveHighlight(*m_Context.enemy);
    else if (!glow || m_ShinesThroughWalls != isHidden)
      ShowGlow(glow, isHidden);
    return kAIActionStatus_Running;
  }
  void doAbort() override { VampireVision::RemoveHighlight(*m_Context.enemy); }

private:
  // True behind a pillar. Behind a crate, his head is seen; legs that shone through it would seem to run through it.
  bool IsBehindWall() const
  {
    constexpr hkvVec3 kHead(0, 0, 185);
    const hkvVec3 head = m_Context.enemy->GetPosition() + kHead;
    return !AITraceLine(GetMainCamera()->GetPosition(), head, nullptr, kCollisionMask_Geometry);
  }
  // Without a wall between them, the player's character hides the glow like everything else behind him. Through a wall,
  // it is so faint that the wall still shows: in its full strength, the boss seems to run right through a pillar.
  void ShowGlow(VampiricHighlight* glow, bool shinesThroughWalls)
  {
    constexpr VampiricHighlight::Colors kRedHot{
        .rim = {1.6f, 0.25f, 0.05f, 0.3f}, .inverseRim = {}, .inner = {0.12f, 0.015f, 0, 0.1f}};
    constexpr float kStrengthThroughWalls = 0.25f;
    if (!glow && !m_Context.enemy->AddComponent(glow = new VampiricHighlight))
      return;
    glow->Configure(kRedHot, true, !shinesThroughWalls, false, shinesThroughWalls ? kStrengthThroughWalls : 1.0f);
    m_ShinesThroughWalls = shinesThroughWalls;
  }

  bool m_OnlyThroughWalls;
  bool m_ShinesThroughWalls = false;
};

static const auto s_MorvikCreateJumpPathToThreat =
    RegisterAIAction<AIAction_MorvikCreateJumpPathToThreat>("$morvikCreateJumpPathToThreat");
static const auto s_MorvikPickNextHackedTerminalToDestroy =
    RegisterAIAction<AIAction_MorvikPickNextHackedTerminalToDestroy>("$morvikPickNextHackedTerminalToDestroy");
static const auto s_MorvikDestroyPickedTerminal = RegisterAIAction<AIAction_MorvikDestroyPickedTerminal>(
    "$morvikDestroyPickedTerminal", AIBTStringParamSpec("$cutsceneObjectKey"));
static const auto s_MorvikGlowForever =
    RegisterAIAction<AIAction_MorvikGlowForever>("$morvikGlowForever", AIBTBoolParamSpec("$onlyThroughWalls", false));
static const auto s_MorvikThreatParticleEffect = RegisterAIAction<AIAction_MorvikThreatParticleEffect>(
    "$morvikThreatParticleEffect", AIBTStringParamSpec("$effectFileName"),
    AIBTBoolParamSpec("$ratherPlaceAtBullrushPathEnd", false), AIBTBoolParamSpec("$ratherPlaceAtGuardPos", false));
