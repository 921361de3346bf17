#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"

#include "Game/AI/BehaviorTree/AIBTParamDict.h"

using ConditionMap = AIMap<AIString, const AIConditionDescriptor*>;
static ConditionMap& GetConditions()
{
  static ConditionMap s_Conditions;  // used before main
  return s_Conditions;
}

AIConditionDescriptor::AIConditionDescriptor(const char* name, AIParamKind kind, const char* key,
                                             AIConditionPredicate predicate)
    : m_Kind(kind),
      m_Key(key),
      m_Predicate(predicate)
{
  GetConditions()[name] = this;
}

const AIConditionDescriptor* AIConditionDescriptor::Find(std::string_view name)
{
  const auto found = GetConditions().find(name);
  return found == GetConditions().end() ? nullptr : found->second;
}

std::unique_ptr<AIConditionBinding> AIConditionDescriptor::bind(AIContext*, AIBTParamDict&) const
{
  return std::make_unique<AIConditionBinding>(m_Predicate);  // TODO(ai): read the parameter.
}
