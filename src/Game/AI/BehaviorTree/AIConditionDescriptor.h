#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/AINamedKind.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"
#include "Game/App/IntrusiveList.h"

#include <memory>

class AIBTParamDict;
struct AIContext;

// The answer to a condition. Note that true is 0.
enum AIConditionResult : int32_t
{
  kAIConditionResult_True,
  kAIConditionResult_False,
  kAIConditionResult_Error  // the condition can't be tested
};
inline AIConditionResult ToAIConditionResult(bool holds)
{
  return holds ? kAIConditionResult_True : kAIConditionResult_False;
}
inline AIConditionResult ToAIConditionResult(AIConditionResult result)
{
  return result;
}

// The parameter of a condition, and which member of AIConditionParam holds it.
enum AIParamKind : int32_t
{
  AIParamKind_None,
  AIParamKind_Float,                 // number
  AIParamKind_Int,                   // integer
  AIParamKind_String,                // text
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
  IntrusiveListNode link;  // link to the gate or gate-sync; empty when there is none
};

// The guard whose condition is tested, and the reason when that fails.
struct AIConditionEvalContext
{
  operator AIContext&() const { return ai; }
  AIConditionResult Fail(const char* reason);  // puts "AI #7" in front of the reason

  AIContext& ai;
  VString error{};
};

// A condition with the parameter of one node.
class AIConditionBinding : public AIObject
{
public:
  AIConditionResult evaluate(AIConditionEvalContext& context) const { return m_Predicate(context, m_Param); }
  const AIString& GetLabel() const { return m_Label; }  // "key = value"; "" without a parameter

private:
  friend class AIConditionDescriptor;
  AIConditionResult (*m_Predicate)(AIConditionEvalContext& context, const AIConditionParam& param) = nullptr;
  AIConditionParam m_Param;
  AIString m_Label;
};

// A named condition that behaviour trees can test on a guard and its surroundings. The test is a lambda without
// captures. It takes an AIContext& and, if the condition has one, the parameter. A test that can fail takes an
// AIConditionEvalContext& and returns an AIConditionResult instead of a bool:
//
//   {"$ai_isSneaking", [](const AIContext& ai) { return ai.enemy->IsSneaking(); }}
class AIConditionDescriptor : public AINamedKind<AIConditionDescriptor>
{
public:
  template <typename Test>
  requires std::is_empty_v<Test> AIConditionDescriptor(const char* name, Test)
      : AIConditionDescriptor(name, AIParamKind_None, "",
                              Predicate([](AIConditionEvalContext& context, const AIConditionParam&) {
                                return ToAIConditionResult(Test()(context));
                              }))
  {}
  template <typename Test>
  requires std::is_empty_v<Test> AIConditionDescriptor(const char* name, AIParamKind kind, const char* key, Test)
      : AIConditionDescriptor(name, kind, key,
                              Predicate([](AIConditionEvalContext& context, const AIConditionParam& param) {
                                return ToAIConditionResult(Test()(context, param));
                              }))
  {}

  // Reads the parameter. Without a guard, it does not look up the names of gates.
  std::unique_ptr<AIConditionBinding> bind(AIContext* ai, AIBTParamDict& params) const;

private:
  using Predicate = decltype(AIConditionBinding::m_Predicate);
  AIConditionDescriptor(const char* name, AIParamKind kind, const char* key, Predicate predicate);
  void ReadParam(AIConditionParam& param, AIContext* ai, AIBTParamDict& params) const;

  AIParamKind m_Kind;
  const char* m_Key;
  Predicate m_Predicate;
};
