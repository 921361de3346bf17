/*
 * Binds a named condition to the parameter of one node. The descriptor holds what all uses share,
 * namely the predicate and the kind and key of its parameter, and bind copies the predicate into a
 * new binding next to the value that was read. Mistakes are not returned but recorded in the
 * parameter dictionary, so the caller has to look there.
 */
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"

#include "Game/AI/AIContext.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/BehaviorTree/AIBTParamDict.h"
#include "Game/AI/BehaviorTree/AIGates.h"
#include "Game/AI/World/AIZone.h"

// The key is kept as a pointer, so its text must outlive the descriptor.
AIConditionDescriptor::AIConditionDescriptor(const char* name, AIParamKind kind, const char* key, Predicate predicate)
    : AINamedKind(name),
      m_Kind(kind),
      m_Key(key),
      m_Predicate(predicate)
{}

AIConditionResult AIConditionEvalContext::Fail(const char* reason)
{
  // The reason follows the number directly and has to bring its own space: " has no path" gives
  // "AI #7 has no path".
  error = FormatString("AI #%i%s", ai.number, reason);
  return kAIConditionResult_Error;
}

std::unique_ptr<AIConditionBinding> AIConditionDescriptor::bind(AIContext* ai, AIBTParamDict& params) const
{
  auto binding = std::make_unique<AIConditionBinding>();
  binding->m_Predicate = m_Predicate;
  if (m_Kind != AIParamKind_None)
  {
    ReadParam(binding->m_Param, ai, params);
    // Reading the key a second time does no harm, because missing keys are kept in a set. The
    // label shows the raw text even if it was malformed.
    const AIString* text = params.GetValue(m_Key);
    binding->m_Label = AIString(m_Key) + " = " + (text ? *text : AIString());
  }
  return binding;
}

void AIConditionDescriptor::ReadParam(AIConditionParam& param, AIContext* ai, AIBTParamDict& params) const
{
  // An unknown name leaves the link empty and marks the key as bad. AddBadKey ignores a key
  // without a value, so an absent one is only reported as missing.
  const auto linkTo = [&](auto* object) {
    if (object)
      param.link.LinkTo(&object->m_References);
    else
      params.AddBadKey(m_Key);
  };
  switch (m_Kind)
  {
    case AIParamKind_None:
      break;
    case AIParamKind_Float:
      param.number = params.ReadFloat(AIBTFloatParamSpec(m_Key));
      break;
    case AIParamKind_Int:
      param.integer = params.ReadInt(AIBTIntParamSpec(m_Key));
      break;
    case AIParamKind_String:
      param.text = params.ReadString(AIBTStringParamSpec(m_Key));
      break;
    case AIParamKind_Gate:
      param.text = params.ReadString(AIBTStringParamSpec(m_Key));
      // A guard that is passed in must have a zone, as the lookup uses it unchecked. Without a
      // guard, only the text is read.
      if (ai)
        linkTo(AIFindByName(param.text, ai->zone->gates));
      break;
    case AIParamKind_GateSync:
      param.text = params.ReadString(AIBTStringParamSpec(m_Key));
      if (ai)
        linkTo(AIFindByName(param.text, ai->zone->gateSyncs));
      break;
    case AIParamKind_BehaviorEventType:
      // Here 0 is an acceptable result and -1 stands for an unknown name. The two kinds below use
      // the default invalid value, 0.
      param.integer = params.ReadEnum(AIBTEnumParamSpec{m_Key, ParseBehaviorEventType, -1});
      break;
    case AIParamKind_BehaviorOverrideType:
      param.integer = params.ReadEnum(AIBTEnumParamSpec{m_Key, ParseBehaviorOverrideType});
      break;
    case AIParamKind_EventType:
      param.integer = params.ReadEnum(AIBTEnumParamSpec{m_Key, ParseAIEventType});
      break;
  }
}
