/*
 * Gives a boss four one-shot actions, which hand their results to each other through his
 * AIKnowledge. One fills jumpPath with the pillar positions from him to the believed threat.
 * Another puts a hacked terminal into pickedTerminal; a third reads it, spawns a cutscene for it
 * and adds it to destroyedTerminals, so that the next pick passes over it. The pick must therefore
 * run before the destruction. The last action only shows an effect, at the end of the bullrush
 * path or at the threat.
 */
#include "Engine/Base/Error.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"

#include <algorithm>

// Actions of the boss who jumps from pillar to pillar and smashes the terminals that the player has hacked.

// Finds the shorter way round the arena, from the pillar next to the boss to the one next to the threat.
class AIAction_MorvikCreateJumpPathToThreat : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;

  // The old path is cleared first, so it is empty when no pillar is found near the boss or when he
  // and the threat share one. The action succeeds in these cases too.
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
    // Walk only counts upwards, so the other way round is walked from the end and then reversed.
    // With 6 pillars, start 1 and end 4, forwards is 1, 2, 3, 4, and backwards is 4, 5, 0, 1,
    // which becomes 1, 0, 5, 4. Both begin with the pillar next to the boss.
    std::vector<hkvVec3> forwards = Walk(*pillars, start->GetIndex(), end->GetIndex());
    std::vector<hkvVec3> backwards = Walk(*pillars, end->GetIndex(), start->GetIndex());
    std::ranges::reverse(backwards);
    knowledge.jumpPath = GetCost(forwards) < GetCost(backwards) ? std::move(forwards) : std::move(backwards);
    return true;
  }

private:
  // Returns the positions from one node to the other, both included, wrapping from the last index
  // to 0 even if the path is open. The path must have at least one distinct node, as count divides
  // below.
  static std::vector<hkvVec3> Walk(const VisPath_cl& path, int from, int to)
  {
    const int count = path.GetPathNodeCount() - (path.IsClosed() ? 1 : 0);
    // In a closed path of 7 nodes count is 6, so index 6 becomes 0. Without this the loop would
    // never end for a target of 6, because the steps only reach 0 to 5.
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
    // One jump of 10 units costs 100, but two of 5 cost only 50. A single point costs nothing.
    float cost = 0.0f;
    for (size_t i = 1; i < points.size(); ++i)
      cost += (points[i] - points[i - 1]).GetLengthSquared();
    return cost;
  }
};

// Picks the first terminal, in the order of the zone's list, that still exists and has not been
// destroyed. Fails when none is left.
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
    // Null replaces an earlier pick, so that the destroying action doesn't work on a stale
    // terminal.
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

  // Succeeds in every case. If the cutscene is not found, the terminal is not recorded as
  // destroyed and can be picked again.
  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    VisBaseEntity_cl* terminal = knowledge.pickedTerminal.Get();
    Cutscene* cutscene = terminal ? FindCutscene() : nullptr;
    if (!cutscene)
      return true;
    // The terminal's ID goes in as a parameter, so one cutscene object serves for whichever
    // terminal was picked.
    const VSmartPtr<Cutscene> copy =
        cutscene->SpawnWithParams({{"Param1", UniqueIDToString(terminal)}}, m_Context.enemy);
    if (copy)
      // Captures the boss at once; otherwise the cutscene would wait until he stops fighting.
      copy->GetActors().AttachEnemy(m_Context.enemy);
    // Recorded even if no copy was spawned, so that the next pick moves on to another terminal.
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
  AIAction_MorvikThreatParticleEffect(AIContext& context, const AIString& effectFileName, bool atBullrushPathEnd)
      : AIInstantAction(context),
        m_EffectFileName(effectFileName.c_str()),
        m_RatherPlaceAtBullrushPathEnd(atBullrushPathEnd)
  {}

  bool doInstant() override
  {
    const AIKnowledge& knowledge = *m_Context.knowledge;
    // An empty path has no last point to read, so the effect then falls back to the threat's
    // position.
    const bool isAtPathEnd = m_RatherPlaceAtBullrushPathEnd && !knowledge.bullrushPath.empty();
    ShowThreatEffect(m_Context, m_EffectFileName,
                     isAtPathEnd ? knowledge.bullrushPath.back() : knowledge.believedThreat.position,
                     m_Context.zone->pillarArena.GetStompStrength());
    return true;
  }
  VString getDebugText() override { return FormatString("effect = '%s'", m_EffectFileName.AsChar()); }

private:
  VString m_EffectFileName;
  bool m_RatherPlaceAtBullrushPathEnd;
};

static const auto s_MorvikCreateJumpPathToThreat =
    RegisterAIAction<AIAction_MorvikCreateJumpPathToThreat>("$morvikCreateJumpPathToThreat");
static const auto s_MorvikPickNextHackedTerminalToDestroy =
    RegisterAIAction<AIAction_MorvikPickNextHackedTerminalToDestroy>("$morvikPickNextHackedTerminalToDestroy");
static const auto s_MorvikDestroyPickedTerminal = RegisterAIAction<AIAction_MorvikDestroyPickedTerminal>(
    "$morvikDestroyPickedTerminal", AIBTStringParamSpec("$cutsceneObjectKey"));
// The parameter specs stand in the order of the constructor's parameters after the context.
static const auto s_MorvikThreatParticleEffect = RegisterAIAction<AIAction_MorvikThreatParticleEffect>(
    "$morvikThreatParticleEffect", AIBTStringParamSpec("$effectFileName"),
    AIBTBoolParamSpec("$ratherPlaceAtBullrushPathEnd", false));
