#include "Engine/Base/Error.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIBTDecoratorBase.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/World/Saves/SaveStream.h"

// Decorators that react to the guard's senses or change them.

using enum AIBTNodeStatus;

// Restarts its child when a given event happens to the guard.
class AIBTResetOnEventDecorator : public AIBTDecoratorBase
{
public:
  AIBTResetOnEventDecorator(const AIBTConstructionContext& context, AIEventType eventType)
      : AIBTDecoratorBase(context),
        m_EventType(eventType)
  {}
  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    if (HasOccurred())
      child.abort();
    return tickChild(child);
  }
  VString debugText() override
  {
    return FormatString("%s [occurred this frame: %s]", GetAIName(m_EventType), HasOccurred() ? "YES" : "NO");
  }

private:
  bool HasOccurred() const { return GetAI().knowledge->events[m_EventType]; }

  AIEventType m_EventType;
};
static const auto s_ResetOnEventDecorator = RegisterAIBTDecorator<AIBTResetOnEventDecorator>(
    "ResetOnEventDecorator", AIBTEnumParamSpec{"eventType", ParseAIEventType});

// Selects another sensor configuration for the guard while the child runs. When there are several such decorators in a
// branch, the innermost one wins, because it is ticked first.
class AIBTSensorConfigDecorator : public AIBTDecoratorBase
{
public:
  AIBTSensorConfigDecorator(const AIBTConstructionContext& context, const AIString& sensorConfig)
      : AIBTDecoratorBase(context),
        m_Name(sensorConfig)
  {
    const char* set = GetAI().characterDef->SensorConfigSet.AsChar();
    m_Config = AISensorConfigSets::Find(set, m_Name.c_str());
    if (!m_Config)
      VisError_cl::Warning(
          "AIBTSensorConfigDecorator::AIBTSensorConfigDecorator: file %s, line #%i: no such "
          "sensor-config: '%s' / '%s'",
          context.file, context.line, set, m_Name.c_str());
  }
  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    const AIBTNodeStatus status = tickChild(child);
    if (status == RUNNING && m_Config)
      GetAI().sensor->SelectSensorConfig(*m_Config);
    return status;
  }
  // Restores the selection, so that the guard can see in the first frame after loading.
  void serialize(bool saving) override
  {
    bool isSelected = m_Config && GetAI().sensor->IsSensorConfigSelected(*m_Config);
    SaveGameExchangeBool(isSelected);
    if (!saving && isSelected && m_Config)
      GetAI().sensor->SelectSensorConfig(*m_Config);
  }
  VString debugText() override { return m_Config ? VString(m_Name) : FormatString("%s (NOT FOUND!)", m_Name.c_str()); }

private:
  AIString m_Name;
  const AISensorConfig* m_Config;
};
static const auto s_SensorConfigDecorator =
    RegisterAIBTDecorator<AIBTSensorConfigDecorator>("SensorConfigDecorator", AIBTStringParamSpec("sensorConfig"));
