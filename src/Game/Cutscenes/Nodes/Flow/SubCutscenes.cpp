/*
 * Links a cutscene to others and to the guards around it. Starting another one builds a parameter
 * map from the node's properties, resolves it against the owner and spawns a copy, whose pointer
 * is the node's whole state: it is set in OnStart, polled in IsFinished and dropped in OnEnd.
 * Guards are reached by events sent to a smart object, and their answer comes back as a cutscene
 * flag that becomes the outcome channel.
 */
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/EntitySet.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Entities/Components/SmartObject.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// Nodes that start and end other cutscenes, or wait for an answer of guards

// Starts a copy of the cutscene that engineObjectID refers to, and waits for its end.
class StartCutsceneNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    constexpr const char* kHelp = "Set in the target cutscene before it is started.";
    list.Add<&StartCutsceneNode::m_Param1>("Param1", "", kHelp, "VaelReference");
    list.Add<&StartCutsceneNode::m_Param2>("Param2", "", kHelp, "VaelReference");
    list.Add<&StartCutsceneNode::m_Param3>("Param3", "", kHelp, "VaelReference");
    list.Add<&StartCutsceneNode::m_Param4>("Param4", "", kHelp, "VaelReference");
    list.Add<&StartCutsceneNode::m_Param5>("Param5", "", kHelp, "VaelReference");
    list.Add<&StartCutsceneNode::m_Params>("Params", "", "key1=value1;key2=value2;... - separated list of params",
                                           "MapParamString");
    list.SetArchiveVersion(2);
  }
  void OnStart() override
  {
    // With a copy still held, a second start would lose track of it, so nothing is spawned then.
    Cutscene* target = m_EngineObjectID.IsEmpty() || m_Copy ? nullptr : GetObject<Cutscene>();
    if (!target)
      return;
    Cutscene& owner = *GetCutscene();
    CutsceneParameterMap parameters = BuildParameters();
    // Only the presence of this key counts. Its own value is replaced by that of the owner, before
    // references are expanded.
    if (const auto drainLength = parameters.find("DrainLength"); drainLength != parameters.end())
      drainLength->second = owner.GetParameterMap()["DrainLength"];
    // Resolved against the owner, since the values may refer to parameters that only the owner
    // knows.
    for (auto& [key, value] : parameters)
      value = ExpandParamReference(value, &owner);
    // Added after the loop so that this reference isn't expanded as well.
    parameters["_parent_cutscene"] = FormatObjectReference(&owner);
    m_Copy = target->SpawnWithParams(parameters, owner.GetActors().GetActingEnemy());
    if (m_Copy && owner.HasBegunAtOnce())
      m_Copy->BeginAtOnce();
  }
  void OnResume() override {}  // a copy that has ended must not be played again
  // Also true if nothing was spawned, so a missing target doesn't hold up the path.
  bool IsFinished() override { return !m_Copy || !m_Copy->IsRunning(); }
  void OnAbort() override
  {
    // Must happen before OnEnd drops the pointer, or the copy would play on by itself.
    if (m_Copy)
      m_Copy->Cancel();
  }
  void OnEnd() override { m_Copy = nullptr; }

  void CollectReferences(EntitySet& entities, const CutsceneParameterMap& parameters) override
  {
    Cutscene* target = VaelReference<Cutscene>::Get(*this, false);
    if (!target)
      return;
    CutsceneParameterMap ofTarget = BuildParameters();
    for (auto& [key, value] : ofTarget)
    {
      // Looks up the value, not the key. If Param1 is "guard" and parameters maps "guard" to
      // "Enemy_7", the target gets "Enemy_7". A value that isn't found is passed on unchanged. The
      // target's nodes then do the same with the new map.
      const auto replacement = parameters.find(value);
      value = replacement == parameters.end() ? value : replacement->second;
    }
    target->CollectNodeReferences(entities, ofTarget);
  }
  void ExchangeState() override
  {
    // Writing turns the pointer into text, while reading has to turn it back into a cutscene, so
    // the two directions take separate ways.
    if (!GetSaveStream()->IsWriting())
      return ReadCutsceneReference(m_Copy);
    VString reference = FormatObjectReference(m_Copy);
    SaveGameExchangeString(reference);
  }

private:
  CutsceneParameterMap BuildParameters() const
  {
    return BuildCutsceneParamMap({{m_Param1, m_Param2, m_Param3, m_Param4, m_Param5}}, m_Params);
  }

  VString m_Param1, m_Param2, m_Param3, m_Param4, m_Param5;
  VString m_Params;
  VSmartPtr<Cutscene> m_Copy;  // null unless the copy is running
};
V_DEFINE_NODE(StartCutsceneNode, Node, "Node component for all scene object nodes");

class CancelCutsceneNode : public Node
{
  V_DECLARE_CLASS

public:
  // Concerns the cutscene this node belongs to, not one started by it.
  void OnStart() override { GetCutscene()->RequestCancel(); }
};
V_DEFINE_NODE(CancelCutsceneNode, Node);

// Sends events to the guards at a smart object, one for each channel that has successors. The guards answer by setting
// a flag of the cutscene with the channel's name.
class AiTriggerNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list) { list.SetArchiveVersion(1); }
  void OnStart() override
  {
    CollectChannels();
    SmartObject* smartObject = GetObject<SmartObject>();
    if (!smartObject)
      return;
    // Only the events carry the prefix. In combat, the channel "flee" is sent as "combat_flee",
    // but the flag awaited in IsFinished is plain "flee".
    const VString prefix = smartObject->ContextKind == SmartObject::Context::Combat ? "combat_" : "idle_";
    std::vector<VString> events;
    for (const VString& channel : m_Channels)
      events.push_back(prefix + channel);
    smartObject->SetEventSequence(std::move(events));
  }
  // The channels aren't saved, so they are gathered again from the graph. The events aren't sent a
  // second time.
  void OnResume() override { CollectChannels(); }
  bool IsFinished() override
  {
    Cutscene& cutscene = *GetCutscene();
    const auto answer =
        std::ranges::find_if(m_Channels, [&](const VString& channel) { return cutscene.IsFlagSet(channel); });
    // If several flags are set, the first channel in the order of the successors wins. Its flag is
    // cleared so that a later run doesn't take it for a new answer, and the stored outcome keeps
    // the result true from then on.
    if (answer != m_Channels.end())
    {
      cutscene.ClearFlag(*answer);
      SetOutcomeChannel(*answer);
    }
    // The base class isn't asked, so a Length doesn't end the wait for an answer.
    return !GetOutcomeChannel().IsEmpty();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    if (const SmartObject* smartObject = VaelReference<SmartObject>::Get(*this, false))
      smartObject->GetStateEvents(channels);
  }

private:
  void CollectChannels()
  {
    m_Channels.clear();
    for (const Node* successor : GetSuccessors())
    {
      // Links without a channel name are left out, as no guard could answer them.
      const VString channel = successor->GetLinkChannel(this);
      if (!channel.IsEmpty())
        m_Channels.push_back(channel);
    }
  }

  std::vector<VString> m_Channels;
};
V_DEFINE_NODE(AiTriggerNode, Node,
              "Triggers the AI module through a smart object to set some behaviour condition for this cutscene.");
