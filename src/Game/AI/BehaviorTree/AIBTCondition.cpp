/*
 * Turns a named condition of the guard into a leaf of its tree. The constructor looks the name up
 * among the condition descriptors and binds it to the guard's AI. Each tick then evaluates that
 * binding and maps the answer to a node status. One template serves both node types registered at
 * the end, which differ just in the status for a condition that holds.
 */
#include "Engine/Base/Error.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"

using enum AIBTNodeStatus;

static constexpr AIBTStringParamSpec kConditionName("name");
static constexpr AIBTBoolParamSpec kInvert("invert", false);

// Tests a condition of the guard in every tick. While the condition holds, the node returns OnTrue; otherwise it fails.
template <AIBTNodeStatus OnTrue>
class AIBTConditionBase : public AIBTNode
{
public:
  AIBTConditionBase(const AIBTConstructionContext& context, AIBTParamDict& params)
      : AIBTNode(context),
        m_Name(params.ReadString(kConditionName)),
        m_IsInverted(params.ReadBool(kInvert))
  {
    GetOwner().NoteCondition(m_Name);
    // The condition reads from a copy, taken after name and invert have been read. Its own
    // missing, unused and bad keys are then reported under the condition's name.
    AIBTParamDict conditionParams = params;
    if (const AIConditionDescriptor* descriptor = AIConditionDescriptor::Find(m_Name))
      m_Binding = descriptor->bind(&GetAI(), conditionParams);
    WarnOfParams(conditionParams);
  }

  // Reads the same parameters as the constructor, but needs no guard: bind gets null, and the
  // binding it returns is dropped at once. What remains is what the reads leave in params, plus a
  // bad key if the name is unknown.
  static void ReadLeafParams(AIBTParamDict& params)
  {
    params.ReadBool(kInvert);
    if (const AIConditionDescriptor* descriptor = AIConditionDescriptor::Find(params.ReadString(kConditionName)))
      descriptor->bind(nullptr, params);
    else
      params.AddBadKey(kConditionName.key);
  }

  AIBTNodeStatus doExecute() override
  {
    const AIBTNodeStatus status = m_Binding ? Evaluate() : FAILED;
    AIBTDebugRecord& record = GetOwner().GetDebugRecord();
    if (record.showTestedConditions)
      record.testedConditions[this] = status;
    return status;
  }
  void abort() override {}
  void serialize(bool) override {}

  VString debugText() override
  {
    const VString text = FormatString("%s%s", m_IsInverted ? "NOT " : "", m_Name.c_str());
    const bool hasParam = m_Binding && !m_Binding->GetLabel().empty();
    return hasParam ? FormatString("%s (params: %s)", text.AsChar(), m_Binding->GetLabel().c_str()) : text;
  }

private:
  AIBTNodeStatus Evaluate() const
  {
    AIConditionEvalContext context{GetAI()};
    const AIConditionResult result = m_Binding->evaluate(context);
    if (result == kAIConditionResult_Error)
      VisError_cl::Warning("AIBTConditionBase::doExecute: condition '%s' triggered an exception: %s", m_Name.c_str(),
                           context.error.AsChar());
    // An error equals neither wanted value, so the node fails with or without invert. With invert,
    // False gives OnTrue and True gives FAILED.
    const AIConditionResult wanted = m_IsInverted ? kAIConditionResult_False : kAIConditionResult_True;
    return result == wanted ? OnTrue : FAILED;
  }

  void WarnOfParams(const AIBTParamDict& params) const
  {
    const VString place =
        FormatString("--- AI #%i: AIBTConditionBase::AIBTConditionBase: %s: ", GetAI().number, m_Name.c_str());
    WarnOfAIBTKeys(place + "missing keys: ---", params.GetMissingKeys());
    WarnOfAIBTKeys(place + "unrecognized keys: ---", params.GetUnusedKeys());
    WarnOfAIBTValues(place + "the following keys contained bad (non-parsable) values: ---", params.GetBadValues());
  }

  AIString m_Name;
  bool m_IsInverted;
  std::unique_ptr<AIConditionBinding> m_Binding;  // null for an unknown name; the node then always fails
};
// Takes no children, and answers SUCCEEDED where the node below answers RUNNING.
static const auto s_Condition = RegisterAIBTNode<AIBTConditionBase<SUCCEEDED>>("Condition", 0, 0);
// Keeps running while its condition holds. Beside other children of a parallel node, it ends them once the condition
// fails.
static const auto s_Assumption = RegisterAIBTNode<AIBTConditionBase<RUNNING>>("Assumption", 0, 0);
