/*
 * Turns the nodes of a cutscene into a graph and warns about links and settings that can't work.
 * The constructor creates an instance of each node and indexes it by ID, so that links can be
 * resolved whatever their order in the level. Run then checks the nodes one by one and keeps the
 * links that resolve. The last step follows these links from the nodes that wait for nothing, so
 * it must come after the links of the whole graph have been read.
 */
#include "Tools/Levels/CutsceneCheck.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Loading/LevelElement.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"

#include <algorithm>
#include <map>
#include <set>

namespace
{
struct CheckedLink
{
  int32_t nodeId;
  VString channel;  // "" stands for any channel
};

struct CheckedNode
{
  const VComponentRecord* record;
  // Copies of this entry share the instance, which lives as long as the map holds one of them.
  VSmartPtr<Node> node;
  // These two lists hold only links that resolve. CheckLinks fills them, and CheckThatAllCanStart
  // relies on them.
  std::vector<CheckedLink> ands;
  std::vector<CheckedLink> ors;
};

class CutsceneGraphCheck
{
public:
  CutsceneGraphCheck(const VString& fileName, const VObjectRecord& cutscene) : m_FileName(fileName)
  {
    for (const VComponentRecord& component : cutscene.components)
    {
      if (component.type->IsDerivedFrom(Node::s_Type))
        AddNode(component);
    }
  }

  void Run()
  {
    for (auto& [id, node] : m_Nodes)
      CheckLinks(node);
    CheckThatAllCanStart();
  }

private:
  void AddNode(const VComponentRecord& record)
  {
    CheckedNode entry{&record, static_cast<Node*>(record.type->CreateInstance()), {}, {}};
    // The properties must be set before the next step, which takes the ID from the instance.
    for (const VPropertyRecord& property : record.properties)
      entry.node->SetVariable(property.name.AsChar(), property.value.AsChar());
    // The first node with an ID keeps it. A later one isn't stored, so apart from this warning it
    // isn't checked.
    const auto [other, isNew] = m_Nodes.emplace(entry.node->m_NodeId, entry);
    if (!isNew)
      WarnAboutLevel(m_FileName, record.line, "the nodeId %i is that of another node, in line %i", entry.node->m_NodeId,
                     other->second.record->line);
  }

  void CheckLinks(CheckedNode& node)
  {
    node.ands = ReadLinks(node, "ands", node.node->m_Ands);
    node.ors = ReadLinks(node, "ors", node.node->m_Ors);
    // The results for start, end and the targets below are dropped: these links are checked, but
    // they don't decide whether a node can start.
    ReadLinks(node, "start", node.node->m_Start);
    ReadLinks(node, "end", node.node->m_End);
    for (const char* property : {"LoopTarget", "TargetNodeId"})
    {
      if (const VisVariable_cl* variable = node.node->GetVariable(property))
        ReadLinks(node, property, variable->GetValue(*node.node));
    }
    for (const CheckedLink& link : ReadLinks(node, "outs", node.node->m_Outs))
      CheckThatSuccessorWaits(node, link.nodeId);
    CheckReplacements(node);
    CheckSound(node);
    CheckDistance(node);
  }

  // Returns the links that resolve and warns about the others. A node whose only link is broken
  // ends up with empty lists and counts as able to start, so one fault doesn't cause a second
  // warning.
  std::vector<CheckedLink> ReadLinks(const CheckedNode& node, const char* property, const VString& text)
  {
    std::vector<CheckedLink> links;
    for (const VString& entry : SplitString(text, ',', true))
    {
      // "12:done" gives node 12 and the channel "done"; "12" has no colon and gives an empty
      // channel.
      const int colon = entry.Find(":");
      const CheckedLink link{ParseInt(entry.Mid(0, colon)), colon < 0 ? VString() : entry.Mid(colon + 1)};
      const auto target = m_Nodes.find(link.nodeId);
      if (target == m_Nodes.end())
        Warn(node, "%s names node '%s', which isn't there", property, entry.AsChar());
      else if (!MayFinishWith(*target->second.node, link.channel))
        Warn(node, "%s waits for '%s', but node %i never ends with that", property, link.channel.AsChar(), link.nodeId);
      else
        links.push_back(link);
    }
    return links;
  }

  // Returns whether the node can finish with the channel. A node that doesn't list its channels may use any, such as
  // the names of an animation's events.
  static bool MayFinishWith(Node& node, const VString& channel)
  {
    std::vector<VString> channels;
    node.GetOutcomeChannels(channels);
    return channel.IsEmpty() || channels.empty() || std::ranges::find(channels, channel) != channels.end();
  }

  // The successor must be in m_Nodes, which ReadLinks has ensured. This reads the text of its ands
  // and ors because its checked lists may not be filled yet. Only the ID counts here, not the
  // channel.
  void CheckThatSuccessorWaits(const CheckedNode& node, int32_t successorId)
  {
    const Node& successor = *m_Nodes.at(successorId).node;
    for (const VString& text : {successor.m_Ands, successor.m_Ors})
    {
      for (const VString& entry : SplitString(text, ',', true))
        if (ParseInt(entry.Mid(0, entry.Find(":"))) == node.node->m_NodeId)
          return;
    }
    Warn(node, "outs names node %i, which doesn't wait for this one", successorId);
  }

  void CheckReplacements(const CheckedNode& node)
  {
    CutsceneParameterMap replacements;
    TokenizeString(node.node->m_NodeParams.AsChar(), replacements);
    // In "locaTextName=text" the property is locaTextName, and that is the part which the class of
    // the node must have.
    for (const auto& [property, parameter] : replacements)
    {
      if (!node.node->GetVariable(property.AsChar()))
        Warn(node, "NodeParams names the property '%s', which a %s doesn't have", property.AsChar(),
             node.record->type->GetClassName());
    }
  }

  // Warns about sounds that end too early. A sound that belongs to its node ends with the node.
  void CheckSound(const CheckedNode& node)
  {
    const auto has = [&](const char* property, const char* value) {
      const VisVariable_cl* variable = node.node->GetVariable(property);
      return variable && VString(variable->GetValue(*node.node)).EqualsI(value);
    };
    const VString className = node.record->type->GetClassName();
    const bool ownsSound =
        className == "SoundSimpleNode" || (className == "SoundNode" && has("Mode", "Together with Node"));
    CutsceneParameterMap replacements;
    TokenizeString(node.node->m_NodeParams.AsChar(), replacements);
    // A Length that comes from NodeParams is known only when the cutscene is started, so such a
    // node passes.
    if (ownsSound && has("Block", "FALSE") && node.node->m_Length == 0.0f && !replacements.contains("Length"))
      Warn(node, "%s", "Block=\"FALSE\" without a Length would stop the sound in the frame in which it starts");
  }

  // Warns about distances to a head, which nobody's feet reach. A character without the name of a bone is measured
  // there.
  void CheckDistance(const CheckedNode& node)
  {
    constexpr float kHeadHeight = 200.0f;
    // This must come first, since the code below expects the properties of this class to be there.
    // With a Distance of 150, the target "guard" gets a warning and "guard,Pivot" doesn't, because
    // of its comma.
    if (VString(node.record->type->GetClassName()) != "WaitUntilTargetIsCloseNode")
      return;
    const auto get = [&](const char* property) {
      return VString(node.node->GetVariable(property)->GetValue(*node.node));
    };
    float distance = 0.0f;
    ParseFloat(get("Distance").View(), distance);
    for (const char* property : {"engineObjectID", "Target"})
    {
      const VString place = get(property);
      if (distance < kHeadHeight && !place.IsEmpty() && !place.Contains(","))
        Warn(node, "the Distance is measured to the head of %s '%s'; '%s,Pivot' stands for the feet", property,
             place.AsChar(), place.AsChar());
    }
  }

  // Follows the links from the nodes that wait for nothing, and warns about all nodes that are not reached.
  void CheckThatAllCanStart()
  {
    std::set<int32_t> reached;
    const auto isReached = [&](const CheckedLink& link) { return reached.contains(link.nodeId); };
    const auto mayStart = [&](const CheckedNode& node) {
      // One reached link with a channel is enough by itself. With the ands "1,2:hit" the node may
      // start once 2 is reached; with "1,2" it needs both, and one of its ors if it has any.
      const auto isEmitted = [&](const CheckedLink& link) { return !link.channel.IsEmpty() && isReached(link); };
      return std::ranges::any_of(node.ands, isEmitted) ||
             (std::ranges::all_of(node.ands, isReached) &&
              (node.ors.empty() || std::ranges::any_of(node.ors, isReached)));
    };
    // Repeats until a pass adds nothing; the initial value only forces the first pass. If node 1
    // waits for 2 and 2 for 3, the passes reach 3, then 2, then 1, and a fourth ends the loop.
    for (size_t before = m_Nodes.size() + 1; before != reached.size();)
    {
      before = reached.size();
      for (const auto& [id, node] : m_Nodes)
      {
        if (mayStart(node))
          reached.insert(id);
      }
    }
    for (const auto& [id, node] : m_Nodes)
    {
      if (!reached.contains(id))
        Warn(node, "nothing ever leads to node %i: it waits for nodes that wait for it", id);
    }
  }

  template <typename... Arguments>
  void Warn(const CheckedNode& node, const char* format, Arguments... arguments) const
  {
    // The text is formatted first and passed on as an argument, so that a percent sign in a name
    // from the level isn't taken for a format.
    WarnAboutLevel(m_FileName, node.record->line, "%s", FormatString(format, arguments...).AsChar());
  }

  const VString& m_FileName;
  std::map<int32_t, CheckedNode> m_Nodes;
};
}

void CheckCutscene(const VString& fileName, const VObjectRecord& cutscene)
{
  if (cutscene.type->IsDerivedFrom(Cutscene::s_Type))
    CutsceneGraphCheck(fileName, cutscene).Run();
}
