/*
 * Lets cutscenes take control of a guard and keeps the tree waiting meanwhile. Two actions start a
 * cutscene themselves, one found by its object key and one by the guard's brain hook. Both spawn a
 * copy through the common base, which holds it, watches it and cancels it on abort. The third
 * action starts nothing: it accepts cutscenes that have asked for the guard and runs until none of
 * them is left. A cutscene that can't be found counts as success for the first action but as
 * failure for the second, so the tree can react to the latter.
 */
#include "Engine/Base/Error.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/Enemy/EnemyQueries.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Components/BrainHooks.h"
#include "Game/World/References/ObjectReference.h"

// Actions that hand a guard over to a cutscene until the cutscene ends.

class AIAction_SpawnCutsceneBase : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doExecute() override
  {
    // No cutscene at all counts as one that has ended. This covers a failed spawn and a reference
    // that was read as null from a saved game.
    if (m_Cutscene && m_Cutscene->IsRunning())
      return kAIActionStatus_Running;
    m_Cutscene = nullptr;
    return kAIActionStatus_Succeeded;
  }
  void doAbort() override
  {
    // A copy that has already ended is just released and not cancelled.
    if (m_Cutscene && m_Cutscene->IsRunning())
      m_Cutscene->Cancel();
    m_Cutscene = nullptr;
  }
  void serialize(bool /*writing*/) override { AISerializeCutsceneRef(m_Cutscene); }

protected:
  // Starts a copy of the cutscene. "Param1" names the guard unless the parameters set it. Returns whether the copy
  // runs.
  bool Spawn(Cutscene& cutscene, CutsceneParameterMap parameters)
  {
    // An existing entry is left alone by emplace, where an assignment would overwrite the value
    // from the tree. The map is a copy, so the caller's parameters don't change.
    parameters.emplace("Param1", UniqueIDToString(m_Context.enemy));
    m_Cutscene = cutscene.SpawnWithParams(parameters, m_Context.enemy);
    if (m_Cutscene)
      // Needs no acceptance, because the guard itself has started the cutscene.
      m_Cutscene->GetActors().AttachEnemy(m_Context.enemy);
    return m_Cutscene != nullptr;
  }

private:
  VSmartPtr<Cutscene> m_Cutscene;
};

class AIAction_PlayCutscene : public AIAction_SpawnCutsceneBase
{
public:
  AIAction_PlayCutscene(AIContext& context, const AIString& objectKey, const AIString& parameters)
      : AIAction_SpawnCutsceneBase(context),
        m_CutsceneObjectKey(objectKey.c_str()),
        m_CutsceneParams(parameters.c_str())
  {
    // With "Param2=x;y", the first term is stored as Param2 = x. The second has no value, so it is
    // reported and spoils the whole set.
    for (const VString& term : SplitString(parameters, ';', true))
    {
      const std::vector<VString> parts = SplitString(term.AsChar(), '=');
      if (parts.size() == 2)
      {
        // If a key occurs twice, the last value wins.
        m_Parameters[parts[0]] = parts[1];
        continue;
      }
      // The loop goes on after a bad term, so that each one gets its own warning. The cutscene is
      // refused later, at the start.
      m_AreParamsOk = false;
      VisError_cl::Warning(
          "[AI #%i] AIAction_PlayCutscene: could not properly split the term '%s' into a key/value "
          "pair by the '=' delimiter",
          context.number, term.AsChar());
    }
  }

  AIActionStatus doStartExecution() override
  {
    Cutscene* cutscene = FindCutscene();
    if (cutscene)
      Spawn(*cutscene, m_Parameters);
    // Running is returned even if the spawn has failed. The next doExecute then finds no cutscene
    // and succeeds.
    return cutscene ? kAIActionStatus_Running : kAIActionStatus_Succeeded;
  }
  VString getDebugText() override
  {
    return FormatString("'%s', params = (%s)", m_CutsceneObjectKey.AsChar(), m_CutsceneParams.AsChar());
  }

private:
  Cutscene* FindCutscene() const
  {
    const char* key = m_CutsceneObjectKey.AsChar();
    if (!m_AreParamsOk)
    {
      VisError_cl::Warning(
          "[AI #%i] AIAction_PlayCutscene::doStartExecution: cutscene '%s': not all cutscene params "
          "could be parsed correctly in the ctor (will not play back this cutscene!)",
          m_Context.number, key);
      return nullptr;
    }
    // Looked up at each start and not in the constructor, so the cutscene doesn't have to exist
    // before then.
    VisBaseEntity_cl* entity = FindObjectsByKey(key);
    if (!entity)
    {
      VisError_cl::Warning("AIAction_PlayCutscene: cutscene with objectKey '%s' not found.", key);
      return nullptr;
    }
    // The cast gives null for an entity of another class, which is then returned after the
    // warning.
    auto* cutscene = VCast<Cutscene>(entity);
    if (!cutscene)
      VisError_cl::Warning(
          "AIAction_PlayCutscene: cutscene with objectKey '%s' is not a Cutscene, but some other kind "
          "of VisBaseEntity_cl",
          key);
    return cutscene;
  }

  VString m_CutsceneObjectKey;
  // The unparsed text is kept for the debug view alone; the cutscene gets m_Parameters.
  VString m_CutsceneParams;
  CutsceneParameterMap m_Parameters;
  bool m_AreParamsOk = true;
};

// Describes a behaviour or event for the debug views, with the name from the tree files.
static VString DescribeChoice(const char* name, const char* const* texts, int index, int count)
{
  return FormatString("%s = %s", name, index >= 0 && index < count ? texts[index] : "???");
}

class AIAction_OverrideBehaviorViaCutscene : public AIAction_SpawnCutsceneBase
{
public:
  AIAction_OverrideBehaviorViaCutscene(AIContext& context, int type)
      : AIAction_SpawnCutsceneBase(context),
        m_BehaviorOverrideType(type)
  {}

  AIActionStatus doStartExecution() override
  {
    Cutscene* cutscene = FindBrainHookCutscene(*m_Context.enemy, static_cast<Hook>(m_BehaviorOverrideType));
    // Polls at once, so a copy that has already ended gives success in the same tick. Without a
    // cutscene or a copy the action fails.
    return cutscene && Spawn(*cutscene, {}) ? doExecute() : kAIActionStatus_Failed;
  }
  VString getDebugText() override
  {
    static const char* const kTexts[] = {"$idle", "$alerted", "$died", "$suspiciousNoise"};
    return DescribeChoice("behaviorOverrideType", kTexts, m_BehaviorOverrideType - 1, std::size(kTexts));
  }

private:
  int m_BehaviorOverrideType;
};

class AIAction_ParticipateInCutscene : public AIAction
{
public:
  AIAction_ParticipateInCutscene(AIContext& context, int type) : AIAction(context), m_BehaviorEventType(type) {}

  AIActionStatus doStartExecution() override
  {
    // A negative type stands for none and must not reach AcceptCutscene. The action also fails
    // when no cutscene is accepted.
    const bool isAccepted =
        m_BehaviorEventType >= 0 && m_Context.enemyData->cutsceneLinks.AcceptCutscene(m_BehaviorEventType);
    return isAccepted ? kAIActionStatus_Running : kAIActionStatus_Failed;
  }
  AIActionStatus doExecute() override
  {
    EnemyCutsceneLinks& links = m_Context.enemyData->cutsceneLinks;
    links.AcceptCutscene(m_BehaviorEventType);  // accepts cutscenes that have asked since the last frame
    // Checked after accepting, so a cutscene that has just asked keeps the action running when the
    // earlier ones are over.
    if (links.IsAcceptedEmpty())
      return kAIActionStatus_Succeeded;
    // Reached only while an accepted cutscene is left, so the mark isn't set in the tick that ends
    // the action. It is set again in each tick before that.
    if (m_BehaviorEventType == static_cast<int>(BrainHookType::InstantKill))
      m_Context.knowledge->isAwaitingInstantKill = true;
    return kAIActionStatus_Running;
  }
  // Cancels all accepted cutscenes, including those that were accepted while the action ran.
  void doAbort() override { m_Context.enemyData->cutsceneLinks.CancelAcceptedCutscenes(); }
  VString getDebugText() override
  {
    static const char* const kTexts[] = {"$idle", "$fight", "$dead", "$instantKill", "$superCapture"};
    return DescribeChoice("BehaviorEventType", kTexts, m_BehaviorEventType, std::size(kTexts));
  }

private:
  int m_BehaviorEventType;
};

static const auto s_PlayCutscene = RegisterAIAction<AIAction_PlayCutscene>(
    "$playCutscene", AIBTStringParamSpec("$cutsceneObjectKey"), AIBTStringParamSpec("$cutsceneParams"));
static const auto s_OverrideBehaviorViaCutscene = RegisterAIAction<AIAction_OverrideBehaviorViaCutscene>(
    "$overrideBehaviorViaCutscene", AIBTEnumParamSpec<int>{"$behaviorOverrideType", ParseBehaviorOverrideType});
// Without an event type in the tree, the value is -1, and the action fails as soon as it starts.
static const auto s_ParticipateInCutscene = RegisterAIAction<AIAction_ParticipateInCutscene>(
    "$participateInCutscene", AIBTEnumParamSpec<int>{"$behaviorEventType", ParseBehaviorEventType, -1});
