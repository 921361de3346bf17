/*
 * Provides console commands that list, test and kill guards by their debug IDs. RegisterAICommands
 * ties each command name to a static handler, which receives the words of the command line with
 * the command itself at index 0. The two test commands share one path: find the guard, read the
 * key-value pairs, build the object from its descriptor, then report the parameters that did not
 * fit. A condition is evaluated on the spot, whereas an action is started here and handed to the
 * guard, whose later updates execute it.
 */
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"

static void ListAIDetails(const ConsoleArgs& args, bool onlyCurrentZone)
{
  // An unknown ID adds a null entry. It matches no guard but keeps the list non-empty, so a
  // mistyped ID lists nothing instead of everyone.
  std::vector<const AIInstance*> wanted;
  for (int i = 1; i < args.GetCount(); ++i)
    wanted.push_back(AIInstance::Find(args.GetString(i)));
  for (const AIInstance* ai : AIInstance::GetAll())
  {
    const AIContext& context = ai->GetContext();
    const bool isWanted = wanted.empty() || std::ranges::find(wanted, ai) != wanted.end();
    // With the zone filter on, a guard that is in no zone is left out.
    const bool isInPlace = !onlyCurrentZone || (context.zone && context.zone->zone.IsCurrentZone());
    if (!isWanted || !isInPlace)
      continue;
    ai->PrintDetails();
    DebugPrint("\n");
  }
  if (wanted.empty())
    DebugPrint("hint: use %s <id1> <id2> <id3> <...> for listing only specific AIs with these unique debug IDs\n",
               args.GetString(0));
}

// The parameters of "AI_TestAction" and "AI_TestCondition": "<command> <unique debug ID> <name> [key value]..."

static AIBTParamDict ReadTestParameters(const ConsoleArgs& args)
{
  AIBTParamDict params;
  // Indices 0 to 2 hold the command, the ID and the name. For "AI_TestAction 4 Foo speed 2 loop
  // 1", i takes the values 3 and 5 and yields speed = 2 and loop = 1.
  for (int i = 3; i < args.GetCount(); i += 2)
    params.SetValue(args.GetString(i), args.GetString(i + 1));
  return params;
}

static void ReportTestParameters(const ConsoleArgs& args, const AIBTParamDict& params)
{
  const auto report = [&](const char* fault, const AIVector<AIString>& lines) {
    // The heading appears only if there is something to list below it, so parameters that all fit
    // print nothing.
    if (!lines.empty())
      DebugWarning("%s %s: %s:\n", args.GetString(0), args.GetString(2), fault);
    for (const AIString& line : lines)
      DebugWarning("  %s\n", line.c_str());
  };
  AIVector<AIString> badValues;
  for (const auto& [key, value] : params.GetBadValues())
    badValues.push_back(key + " = " + value);
  report("bad values", badValues);
  report("missing keys", params.GetMissingKeys());
  report("redundant keys", params.GetUnusedKeys());
}

// Returns the AI that the command names. Prints a message and returns null if there is none.
static AIInstance* FindAIToTest(const ConsoleArgs& args, const char* usage)
{
  // The command, the ID and the name make three words; the key-value pairs after them are
  // optional.
  if (args.GetCount() < 3)
  {
    DebugPrint("usage: %s <AI unique debug ID> %s\n", args.GetString(0), usage);
    return nullptr;
  }
  AIInstance* ai = AIInstance::Find(args.GetString(1));
  if (!ai)
    DebugWarning("%s: AIInstance with unique debug ID = %s not found\n", args.GetString(0), args.GetString(1));
  else if (!ai->GetContext().zone)  // most actions and conditions rely on the zone
  {
    DebugWarning("%s: AI #%i is in no zone\n", args.GetString(0), ai->GetContext().number);
    return nullptr;
  }
  return ai;
}

static void TestAction(const ConsoleArgs& args)
{
  AIInstance* ai = FindAIToTest(args, "<action name>");
  if (!ai)
    return;
  // Ends the previous test before the new action starts. If it were left to the assignment at the
  // end, the old action would be destroyed after the new one had already started.
  ai->SetTestAction(nullptr);
  const char* name = args.GetString(2);
  const AIActionDescriptor* descriptor = AIActionDescriptor::Find(name);
  if (!descriptor)
  {
    DebugWarning("%s: action '%s' not found\n", args.GetString(0), name);
    return;
  }
  AIBTParamDict params = ReadTestParameters(args);
  const std::unique_ptr<AIActionCreator> creator = descriptor->makeCreator(params);
  // Missing and unused keys are known only once the creator has asked for its parameters, so the
  // report has to follow makeCreator.
  ReportTestParameters(args, params);
  // The action outlives both the creator and the parameters, which end with this function, so it
  // must not keep references to them.
  std::unique_ptr<AIAction> action = creator->create(ai->GetContext());
  GetAIActionProfilingIDs(name, action->m_StartProfilingId, action->m_ExecuteProfilingId);
  action->Start();
  ai->SetTestAction(std::move(action));
}

static void TestCondition(const ConsoleArgs& args)
{
  AIInstance* ai = FindAIToTest(args, "<condition name>");
  if (!ai)
    return;
  const char* name = args.GetString(2);
  const AIConditionDescriptor* descriptor = AIConditionDescriptor::Find(name);
  if (!descriptor)
  {
    DebugWarning("%s: condition '%s' not found\n", args.GetString(0), name);
    return;
  }
  AIBTParamDict params = ReadTestParameters(args);
  const std::unique_ptr<AIConditionBinding> condition = descriptor->bind(&ai->GetContext(), params);
  // As with actions, binding comes first because it is what consumes the parameters.
  ReportTestParameters(args, params);
  AIConditionEvalContext evaluation{ai->GetContext()};
  switch (condition->evaluate(evaluation))
  {
    case kAIConditionResult_True:
      DebugPrint("%s evaluated to TRUE\n", name);
      break;
    case kAIConditionResult_False:
      DebugPrint("%s evaluated to FALSE\n", name);
      break;
    case kAIConditionResult_Error:
      DebugPrint("%s yielded an EXCEPTION: %s\n", name, evaluation.error.AsChar());
      break;
  }
}

static void KillAI(const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
  {
    DebugPrint("usage: %s <unique debug ID>\n", args.GetString(0));
    return;
  }
  // Unlike the test commands, this one also accepts a guard that is in no zone.
  if (AIInstance* ai = AIInstance::Find(args.GetString(1)))
    ai->GetContext().enemy->Kill(true, hkvVec3::Unset(), "");
  else
    DebugWarning("%s: no AI with such unique debug ID: %s\n", args.GetString(0), args.GetString(1));
}

void RegisterAICommands()
{
  // A handler receives nothing but the arguments, so the lambdas supply the flag that
  // distinguishes the two listing commands.
  new ConsoleCommand("AI_ListAIDetails", "list details about specific AIs or even all AIs",
                     [](const ConsoleArgs& args) { ListAIDetails(args, false); });
  new ConsoleCommand("AI_ListAIDetailsInCurrentZone",
                     "list details about specific AIs or even all AIs only in the current zone",
                     [](const ConsoleArgs& args) { ListAIDetails(args, true); });
  new ConsoleCommand("AI_TestAction", "", TestAction);
  new ConsoleCommand("AI_TestCondition", "", TestCondition);
  new ConsoleCommand("AI_Kill", "", KillAI);
}
