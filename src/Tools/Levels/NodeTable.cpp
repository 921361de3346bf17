#include "Tools/Levels/NodeTable.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Cutscenes/PreCacheNode.h"

#include <algorithm>

namespace
{
constexpr const char* kIntroduction =
    "# Nodes of cutscenes\n"
    "\n"
    "Written by `VaelLevels nodes docs/nodes.md`; do not edit. [levels.md](levels.md) tells how to use them, and "
    "lists\n"
    "the properties that every node has.\n";

VString EscapeCell(const VString& text)
{
  std::string cell;
  for (const char character : text.View())
  {
    if (character == '|' || character == '<' || character == '*')
      cell += '\\';
    cell += character == '\n' ? ' ' : character;
  }
  return VString(std::move(cell));
}

VString JoinTexts(const std::vector<VString>& texts)
{
  VString joined;
  for (const VString& text : texts)
    joined += (joined.IsEmpty() ? "" : ", ") + text;
  return joined;
}

// Describes the allowed values of a property, if its type doesn't define them.
VString DescribeValues(const VisVariable_cl& variable)
{
  const VString hints = variable.GetHints();
  if (variable.GetType() == VULPTYPE_ENUM)
    return " One of: " + JoinTexts(SplitString(hints, hints.Contains(",") ? ',' : '/')) + ".";
  if (hints.BeginsWith("VaelReference"))
    return " (reference)";
  return "";
}

void AddProperties(VString& text, const VARIABLE_LIST& list, int first)
{
  text += "\n| Property | Default | |\n|---|---|---|\n";
  for (int i = first; i < list.GetCount(); ++i)
  {
    const VisVariable_cl& variable = *list.Get(i);
    text += FormatString("| `%s` | %s | %s |\n", variable.GetName(), EscapeCell(variable.GetDefaultText()).AsChar(),
                         EscapeCell(variable.GetHelpText() + DescribeValues(variable)).AsChar());
  }
}

// Returns the description of a class, or "" if it only repeats the name.
VString Describe(const VType& type)
{
  const VString description = type.GetVariables()->GetDescription();
  const bool tellsMore = description.Contains(" ") && description != "Node component for all scene object nodes";
  return tellsMore ? description + (description.EndsWith(".") ? " " : ". ") : "";
}

void AddNodeClass(VString& text, const VType& type, int baseCount)
{
  std::vector<VString> channels;
  const VSmartPtr<Node> node(static_cast<Node*>(type.CreateInstance()));
  node->GetOutcomeChannels(channels);
  VString introduction = Describe(type);
  if (!channels.empty())
    introduction += "Channels: " + JoinTexts(channels) + ".";

  text += FormatString("\n## %s\n", type.GetClassName());
  if (!introduction.IsEmpty())
    text += "\n" + introduction + "\n";
  if (type.GetVariables()->GetCount() > baseCount)
    AddProperties(text, *type.GetVariables(), baseCount);
}
}

VString WriteNodeTable()
{
  std::vector<const VType*> classes;
  GameModule.ForEachType([&](const VType& type) {
    const bool isBase = &type == &Node::s_Type || &type == &PreCacheNode::s_Type;
    if (type.IsDerivedFrom(Node::s_Type) && !type.IsAbstract() && !isBase)
      classes.push_back(&type);
  });
  std::ranges::sort(classes, {}, [](const VType* type) { return std::string_view(type->GetClassName()); });

  VString text = kIntroduction;
  for (const VType* type : classes)
    AddNodeClass(text, *type, Node::s_Type.GetVariables()->GetCount());
  return text;
}
