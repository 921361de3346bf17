/*
 * Provides console commands that list cutscenes, start or cancel one of them, and run a single
 * node in a cutscene made just for it. The handlers read their arguments by index, with the
 * command's own name at index 0. Starting and cancelling share one handler, which looks up its
 * target as a reference first and then by number or shape name. The node command sets all
 * properties before it spawns anything, so a mistake in them leaves no cutscene behind.
 */
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Game.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
// Listing

VString GetListedName(const Cutscene& cutscene)
{
  // The object key wins over the shape name; the unique ID is the last resort, so that a nameless
  // cutscene still gets a text.
  if (!cutscene.GetObjectKey().IsEmpty())
    return cutscene.GetObjectKey();
  const VString shapeName = GetShapeInfo().GetObjectName(cutscene.GetUniqueID());
  return shapeName.IsEmpty() ? UniqueIDToString(&cutscene) : shapeName;
}

// Aborted nodes are in none of the graph's three lists, so they don't appear here even with 'all'.
void ListNodes(const Cutscene& cutscene, bool all)
{
  for (Node* node : cutscene.GetGraph().GetRunningNodes())
    ConsolePrint("  %i %s running%s", node->m_NodeId, node->GetTypeId()->GetClassName(),
                 node->IsFinished() ? " finished" : "");
  if (!all)
    return;
  for (const Node* node : cutscene.GetGraph().GetFinishedNodes())
    ConsolePrint("  %i %s finished", node->m_NodeId, node->GetTypeId()->GetClassName());
  for (const Node* node : cutscene.GetGraph().GetPendingNodes())
    ConsolePrint("  %i %s", node->m_NodeId, node->GetTypeId()->GetClassName());
}

void ListCutscenes(const ConsoleArgs& args)
{
  VString filter = ToLowerCopy(args.GetString(1));
  const bool onlyRunning = filter == "running";
  const bool listsNodes = filter == "nodes";
  // The search text after 'nodes' is argument 2, so the count including the command's name must be
  // at least 3.
  if (listsNodes && args.GetCount() < 3)
    return ConsolePrint("usage: cutscene_list nodes <cutscene> [all]");
  // The keyword must not remain in the filter, or it would be searched for in the names. For
  // 'running', the index is one past the last argument.
  if (onlyRunning || listsNodes)
    filter = args.GetString(listsNodes ? 2 : args.GetCount());

  for (const Cutscene* cutscene : GetAllCutscenes())
  {
    const VString name = GetListedName(*cutscene);
    // A name matches if it contains the filter, but a number must match completely: "12" finds the
    // cutscene with ID 12, not the one with ID 123.
    const bool isMeant =
        filter.IsEmpty() || name.Find(filter) >= 0 || filter == FormatString("%i", cutscene->GetInstanceNumber());
    if (!isMeant || (onlyRunning && !cutscene->IsRunning()))
      continue;
    ConsolePrint("%s (%s%sID %i)", name.AsChar(), cutscene->IsRunning() ? "running, " : "",
                 cutscene->IsCopy() ? "spawn, " : "", cutscene->GetInstanceNumber());
    if (listsNodes)
      ListNodes(*cutscene, args.GetBool(3));
  }
}

// Starting and cancelling

Cutscene* FindCutscene(const VString& text)
{
  // References take precedence, so the search below runs just for texts that don't resolve.
  if (Cutscene* cutscene = ResolveCutsceneReference(text.AsChar(), nullptr))
    return cutscene;
  int number = 0;
  const bool isNumber = ParseInt(text, number);
  const std::vector<Cutscene*> all = GetAllCutscenes();
  const auto found = std::ranges::find_if(all, [&](const Cutscene* cutscene) {
    // A text that is a number is compared with instance numbers and not with shape names. If
    // several cutscenes match, the first in the list is taken.
    return isNumber ? cutscene->GetInstanceNumber() == number
                    : GetShapeInfo().GetObjectName(cutscene->GetUniqueID()) == text;
  });
  return found == all.end() ? nullptr : *found;
}

void PrintStartUsage(const VString& command, bool isStart)
{
  ConsolePrint("usage: %s <cutscene>%s", command.AsChar(), isStart ? " [spawn][force]" : "");
  ConsolePrint("%s", isStart ? "Pass 'spawn' as second parameter to start a copy instead of the original."
                             : "Pass 'permanent' as second parameter to make the cutscene never start again");
  ConsolePrint("%s", isStart ? "Pass 'force' to start the cutscene even if it is PlayOnlyOnce and ran."
                             : "(Sets PlayOnlyOnce to true and does only work for non-spawned cutscenes.)");
}

void StartOrCancel(const ConsoleArgs& args)
{
  const bool isStart = CompareNoCase(args.GetString(0), "cutscene_start") == 0;
  if (args.GetCount() < 2)
    return PrintStartUsage(args.GetString(0), isStart);
  // Holds a reference, so that the cutscene exists until the end of this function even if starting
  // or cancelling drops the others.
  const VSmartPtr<Cutscene> cutscene = FindCutscene(args.GetString(1));
  if (!cutscene)
    return ConsolePrint("Cutscene '%s' not found. Use cutscene_list to list all cutscenes.", args.GetString(1));

  // A start accepts its two options in either order, as argument 2 or 3; a cancellation looks at
  // argument 2 alone.
  const auto hasOption = [&](const VString& option) {
    return option == args.GetString(2) || (isStart && option == args.GetString(3));
  };
  // Must come before the start, because Clone refuses to copy a PlayOnlyOnce cutscene that has
  // played.
  if (isStart && hasOption("force"))
    cutscene->SetPlayed(false);
  if (!isStart)
  {
    // Cancelling without 'permanent' leaves the flag as it is and never clears it.
    cutscene->m_PlayOnlyOnce |= hasOption("permanent");
    cutscene->Cancel();
  }
  else if (hasOption("spawn"))
    cutscene->SpawnWithParams({});
  else
    cutscene->Start();
  ConsolePrint("Cutscene '%s' %s.", args.GetString(1), isStart ? "started" : "canceled");
}

// A single node

constexpr const char* kNodeUsage[] = {
    "Create a temporary cutscene that has only the specific node and execute the cutscene on the fly.",
    "usage: cutscene_node <node> <param1>=<value1> <param2>=<value2>...",
    "",
    "<paramX>: Either a named parameter or 'ID' for the engine object id (main reference)",
    "<valueX>: The value as string. for references, use object key, uniqueID or shape name",
    "",
    "Example: cutscene_node Door ID=mydoor Action=OPEN",
    "Opens the door whose object key or shape name is 'mydoor'",
};
// SetProperty passes data() on as a C string. That works because the view covers a whole literal,
// which ends with a null character.
constexpr std::string_view kMainReference = "engineObjectID";

// For "Door", tries the class "DoorNode" first and then "Door". Returns null if neither is a node
// class.
VSmartPtr<Node> MakeNode(const VString& name)
{
  for (const VString& className : {name + "Node", name})
  {
    const VType* type = Vision::FindType(className);
    // The name may belong to a type of another kind, so this check is what permits the cast below.
    if (type && type->IsDerivedFrom(Node::s_Type))
      return static_cast<Node*>(type->CreateInstance());
  }
  return nullptr;
}

void ListProperties(const Node& node, const char* nodeName)
{
  ConsolePrint("Possible properties for '%s':", nodeName);
  const VARIABLE_LIST& list = *node.GetTypeId()->GetVariables();
  for (int i = 0; i < list.GetCount(); ++i)
  {
    const VisVariable_cl& variable = *list.Get(i);
    const std::string_view name = variable.GetName();
    // The category may be null, and a string_view must not be constructed from null.
    const bool isInternal = variable.GetCategory() && std::string_view(variable.GetCategory()) == "Do not change!";
    // This hides properties from the listing only; SetProperty doesn't apply the filter.
    if (isInternal || name == "nodeId" || name == "DebugSkip" || name == "NodeName" || name == "ComponentID")
      continue;
    ConsolePrint("%s - %s", name == kMainReference ? "ID" : variable.GetName(), variable.GetHelpText());
    ConsolePrint("type:%s   default:%s", GetVariableTypeName(variable.GetType()), variable.GetDefaultText());
    ConsolePrint("%s", "");
  }
}

// Replaces a shape name by the ID of its object. Prints a message and returns false if the object or position doesn't
// exist.
bool CompleteReference(VString& value)
{
  // A value that already resolves to an object stays as typed and isn't looked up as a shape name.
  if (ResolveObjectReference(value.AsChar()))
    return true;
  // One match replaces the name, several are ambiguous and fail. Without a match, the text may
  // still denote a position.
  const std::vector<VString> ids = GetShapeInfo().Load(value.AsChar());
  if (ids.size() > 1)
    ConsolePrint("Multiple objects found for ShapeName '%s'", value.AsChar());
  else if (ids.empty() && !ResolvePositionReference(value.AsChar()).IsValid())
    ConsolePrint("Could not find referenced object '%s'", value.AsChar());
  else
  {
    // If there are no IDs here, the text is a valid position and is kept.
    value = ids.empty() ? value : ids.front();
    return true;
  }
  return false;
}

// Sets a property from "name=value". Prints a message and returns false if that is impossible.
bool SetProperty(Node& node, const VString& text, const char* nodeName)
{
  // "Action=OPEN" gives the name "Action" and the value "OPEN". Without an equals sign, the whole
  // text is the name and the value is empty.
  const int equals = text.Find("=");
  const VString name = equals < 0 ? text : text.Mid(0, equals);
  VString value = equals < 0 ? VString() : text.Mid(equals + 1);
  const VisVariable_cl* variable = node.GetVariable(name == "ID" ? kMainReference.data() : name.AsChar());
  if (!variable)
  {
    // "?" is a request for the list of properties, so it gets no error message. It still returns
    // false, which keeps the caller from starting the node.
    if (name != "?")
      ConsolePrint("Node '%s' does not have a property named '%s'", nodeName, name.AsChar());
    ListProperties(node, nodeName);
    return false;
  }
  const bool isReference = std::string_view(variable->GetHints()).starts_with("VaelReference");
  // The order matters: CompleteReference may replace the value that SetVariable then receives, and
  // a failed lookup leaves the property untouched.
  return (!isReference || CompleteReference(value)) && node.SetVariable(variable->GetName(), value.AsChar());
}

void CutsceneNodeCommand(const ConsoleArgs& args)
{
  const char* nodeName = args.GetString(1);
  if (args.GetCount() < 2)
  {
    for (const char* line : kNodeUsage)
      ConsolePrint("%s", line);
    return;
  }
  const VSmartPtr<Node> node = MakeNode(nodeName);
  if (!node)
    return ConsolePrint("Unknown node named '%s'", nodeName);
  for (int i = 2; i < args.GetCount(); ++i)
  {
    // The first bad argument ends the command; the smart pointer then gives up the node.
    if (!SetProperty(*node, args.GetString(i), nodeName))
      return;
  }
  const VSmartPtr<VisBaseEntity_cl> entity = VaelGame::Get()->SpawnEntity("Cutscene", nullptr, {});
  Cutscene& cutscene = static_cast<Cutscene&>(*entity);
  cutscene.SetObjectKey("autocreated");
  cutscene.m_CapturesEnemies = false;
  // The graph finds its nodes among the cutscene's components, so the node has to be added before
  // the start.
  cutscene.AddComponent(node);
  cutscene.Start();
  cutscene.SetDisposable(true);  // deletes the cutscene when it has ended
  ConsolePrint("cutscene started.");
}
}

void RegisterCutsceneConsoleCommands()
{
  // StartOrCancel recognises a start by the name "cutscene_start" and treats any other name as a
  // cancellation, so the names here and there must agree.
  new ConsoleCommand("cutscene_list", "List cutscenes. Pass a search string or 'running' to filter.", ListCutscenes);
  new ConsoleCommand("cutscene_start", "Force-Start a specific cutscene.", StartOrCancel);
  new ConsoleCommand("cutscene_cancel", "Cancel a specific cutscene.", StartOrCancel);
  new ConsoleCommand("cutscene_node",
                     "Execute a specific node on the fly (without a cutscene. Just the node functionality).",
                     CutsceneNodeCommand);
}
