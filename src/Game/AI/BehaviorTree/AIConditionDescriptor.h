#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"
#include "Game/App/IntrusiveList.h"

#include <memory>

class AIBTParamDict;
class AIGate;
class AIGateSync;
struct AIContext;

// The answer to a condition. Mind the order: 0 is true.
enum AIConditionResult : int32_t
{
  kAIConditionResult_True,
  kAIConditionResult_False,
  kAIConditionResult_Error  // the question can't be answered
};

// What the parameter of a condition is, and which member of AIConditionParam holds it.
enum AIParamKind : int32_t
{
  AIParamKind_None,
  AIParamKind_Float,
  AIParamKind_Int,
  AIParamKind_String,
  AIParamKind_Gate,                  // link
  AIParamKind_GateSync,              // link
  AIParamKind_BehaviorEventType,     // integer; -1 is invalid
  AIParamKind_BehaviorOverrideType,  // integer; 0 is invalid
  AIParamKind_EventType              // integer, an AIEventType
};

struct AIConditionParam
{
  float number = 0.0f;
  int integer = 0;
  AIString text;
  IntrusiveListNode link;  // empty once the gate or gate-sync is gone
};

struct AIConditionEvalContext
{
  AIContext& ai;
  VString error{};  // describes kAIConditionResult_Error
};

using AIConditionPredicate = AIConditionResult (*)(AIConditionEvalContext& context, const AIConditionParam& param);

// A condition with the parameter of one node.
class AIConditionBinding : public AIObject
{
public:
  explicit AIConditionBinding(AIConditionPredicate predicate) : m_Predicate(predicate) {}
  AIConditionResult evaluate(AIConditionEvalContext& context) const { return m_Predicate(context, m_Param); }
  const AIString& GetLabel() const { return m_Label; }  // "key = value"; "" without a parameter

private:
  friend class AIConditionDescriptor;
  AIConditionPredicate m_Predicate;
  AIConditionParam m_Param;
  AIString m_Label;
};

// A named question that behaviour trees may ask about a guard and its surroundings. Conditions register themselves
// before main; a later one replaces an earlier one of the same name.
class AIConditionDescriptor
{
public:
  AIConditionDescriptor(const char* name, AIConditionPredicate predicate)
      : AIConditionDescriptor(name, AIParamKind_None, "", predicate)
  {}
  AIConditionDescriptor(const char* name, AIParamKind kind, const char* key, AIConditionPredicate predicate);
  AIConditionDescriptor(const AIConditionDescriptor&) = delete;
  AIConditionDescriptor& operator=(const AIConditionDescriptor&) = delete;
  static const AIConditionDescriptor* Find(std::string_view name);  // null if there is none

  // Reads the parameter. Without an AI, names of gates are not looked up.
  std::unique_ptr<AIConditionBinding> bind(AIContext* ai, AIBTParamDict& params) const;

private:
  AIParamKind m_Kind;
  const char* m_Key;
  AIConditionPredicate m_Predicate;
};
