#include "Engine/Base/Error.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/BehaviorTree/AIBTDecoratorBase.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/World/Saves/SaveStream.h"

// Decorators by which the guards of a zone coordinate. They may refer to objects of the zone, because a guard that
// changes its zone gets a new tree.

using enum AIBTNodeStatus;

// Keeps the guard in a set of the zone while the child runs. Without a set, only runs the child.
template <typename Set>
class AIBTEntitySetDecorator : public AIBTDecoratorBase
{
public:
  AIBTEntitySetDecorator(const AIBTConstructionContext& context, const AIString& name, Set* set)
      : AIBTDecoratorBase(context),
        m_Name(name),
        m_Set(set)
  {}
  ~AIBTEntitySetDecorator() override { Leave(); }

  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    const AIBTNodeStatus status = tickChild(child);
    if (status != RUNNING)
      Leave();
    else if (m_Set)
      m_Set->Enter(GetAI());
    return status;
  }
  void abort() override
  {
    AIBTDecoratorBase::abort();
    Leave();
  }
  // Restores the membership at once, because other guards may count it before this tree ticks again.
  void serialize(bool /*saving*/) override
  {
    bool isInside = m_Set && m_Set->Contains(GetAI());
    SaveGameExchangeBool(isInside);
    Leave();
    if (m_Set && isInside)
      m_Set->Enter(GetAI());
  }

protected:
  void Leave()
  {
    if (m_Set)
      m_Set->Leave(GetAI());
  }

  AIString m_Name;
  Set* m_Set;
};

// Counts the guards in a branch for "aiZone_showDebugTags".
class AIBTDebugTagDecorator : public AIBTEntitySetDecorator<AIEntitySet>
{
public:
  AIBTDebugTagDecorator(const AIBTConstructionContext& context, const AIString& tag)
      : AIBTEntitySetDecorator(context, tag, &context.owner.GetAI().zone->debugTags[tag])
  {}
  VString debugText() override { return VString(m_Name); }
};
static const auto s_DebugTagDecorator =
    RegisterAIBTDecorator<AIBTDebugTagDecorator>("DebugTagDecorator", AIBTStringParamSpec("tag"));

// Counts the guards in a branch for conditions. It never keeps a guard out.
class AIBTGateDecorator : public AIBTEntitySetDecorator<AIGate>
{
public:
  AIBTGateDecorator(const AIBTConstructionContext& context, const AIString& gateName)
      : AIBTEntitySetDecorator(context, gateName, AIFindByName(gateName, context.owner.GetAI().zone->gates))
  {
    if (!m_Set)
      VisError_cl::Warning("AIBTGateDecorator::AIBTGateDecorator: file %s, line #%i: unknown gate: %s", context.file,
                           context.line, gateName.c_str());
  }
  VString debugText() override
  {
    return m_Set ? FormatString("%s - %i", m_Name.c_str(), m_Set->GetCount()) : VString();
  }
};
static const auto s_GateDecorator =
    RegisterAIBTDecorator<AIBTGateDecorator>("GateDecorator", AIBTStringParamSpec("gateName"));

// Fails while the regulator has its full number of guards.
class AIBTRegulatorDecorator : public AIBTEntitySetDecorator<AIRegulator>
{
public:
  AIBTRegulatorDecorator(const AIBTConstructionContext& context, const AIString& regulatorName)
      : AIBTEntitySetDecorator(context, regulatorName,
                               AIFindByName(regulatorName, context.owner.GetAI().zone->regulators))
  {
    if (!m_Set)
      VisError_cl::Warning("AIBTRegulatorDecorator::AIBTRegulatorDecorator: file %s, line #%i: no such regulator: %s",
                           context.file, context.line, regulatorName.c_str());
  }
  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    Leave();
    if (m_Set && m_Set->GetCount() >= m_Set->GetMaxEntities())
      return FAILED;
    return AIBTEntitySetDecorator::decorate(child);
  }
  VString debugText() override
  {
    return m_Set ? FormatString("%s - %i / %i", m_Name.c_str(), m_Set->GetCount(), m_Set->GetMaxEntities()) : VString();
  }
};
static const auto s_RegulatorDecorator =
    RegisterAIBTDecorator<AIBTRegulatorDecorator>("RegulatorDecorator", AIBTStringParamSpec("regulatorName"));

// Enrols the guard in a tactic of the zone while the child runs.
class AIBTTacticDecorator : public AIBTDecoratorBase
{
public:
  AIBTTacticDecorator(const AIBTConstructionContext& context, AITacticType tacticType)
      : AIBTDecoratorBase(context),
        m_TacticType(tacticType)
  {
    if (m_TacticType == kAITacticType_Invalid)
      VisError_cl::Warning("AIBTTacticDecorator::AIBTTacticDecorator: file %s, line #%i: bad tacticType name given",
                           context.file, context.line);
  }
  ~AIBTTacticDecorator() override { Leave(); }

  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    if (!m_Tactic && m_TacticType != kAITacticType_Invalid)
      m_Tactic = FindOrCreateTacticInstance(GetAI().zone->tactics, GetAI(), m_TacticType);
    if (!m_Tactic)
      return FAILED;
    const AIBTNodeStatus status = tickChild(child);
    if (status != RUNNING)
      Leave();
    return status;
  }
  void abort() override
  {
    AIBTDecoratorBase::abort();
    Leave();
  }
  void serialize(bool saving) override
  {
    if (!saving)
      Leave();
    bool takesPart = m_Tactic != nullptr;
    SaveGameExchangeBool(takesPart);
    if (takesPart && saving)
      m_Tactic->Serialize();
    else if (takesPart)
      m_Tactic = RestoreTacticInstance(GetAI().zone->tactics, GetAI(), m_TacticType);
  }

private:
  void Leave()
  {
    if (m_Tactic)
      m_Tactic->RemoveAI(GetAI());
    m_Tactic = nullptr;
  }

  AITacticType m_TacticType;
  AITacticInstance* m_Tactic = nullptr;  // owned by the zone, which keeps it while any guard takes part
};
static const auto s_TacticDecorator =
    RegisterAIBTDecorator<AIBTTacticDecorator>("TacticDecorator", AIBTEnumParamSpec{"tacticType", ParseAITacticType});
