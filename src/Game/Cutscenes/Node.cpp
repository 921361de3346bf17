#include "Game/Cutscenes/Node.h"

#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>

V_DEFINE_CLASS(Node, IVObjectComponent, GameModule);
V_REGISTER_VARIABLES(Node, Node_BuildVarList, "Base node component", kNodeListFlags, "Node");

void Node::Node_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  VisVariable_cl::s_szActiveCategory = "Do not change!";
  list.Add<&Node::m_NativeEngineType>("nativeEngineType", "Node", "The native engine type of the node. Stringly Typed");
  list.Add<&Node::m_Ands>("ands", "", "AND Ins for the node. Do not edit manually.", "none");
  list.Add<&Node::m_Ors>("ors", "", "Ors Ins for the node. Do not edit manually.", "none");
  list.Add<&Node::m_Outs>("outs", "", "Outs for the node. Do not edit manually.", "none");
  list.Add<&Node::m_Start>("start", "", "Synched starting nodes. Do not edit manually.", "none");
  list.Add<&Node::m_End>("end", "", "Synched ending nodes. Do not edit manually.", "none");
  list.AddWithoutMember("Channels", "", "All possible outcome channels");
  list.Add<&Node::m_NodeParams>("NodeParams", "", "Param replacement map.", "none");
  VisVariable_cl::s_szActiveCategory = "Node";
  list.Add<&Node::m_NodeId>("nodeId", "0", "NodeID. Do not edit manually.");
  list.Add<&Node::m_EngineObjectID>("engineObjectID", "", "The unique ID of the engine object the node is linked too",
                                    "VaelReference");
  list.Add<&Node::m_NodeName>("NodeName", "", "name displayed for the node in the editor");
  list.Add<&Node::m_Length>("Length", "0", "Block runtime.");
  list.Add<&Node::m_DebugSkip>(
      "DebugSkip", "FALSE",
      "Skip this node (usefull during debugging). Ignored in MASTERBUILD (but not ignored in release)");
}

// Functions that node classes override

bool Node::IsFinished()
{
  return m_Length != -1.0f && m_RemainingTime <= 0.0f;
}

// Saves the state, starts the node again and restores the state. OnStart resets timers, chooses new random numbers, and
// may emit channels, which are dropped because successors have received them before.
void Node::OnResume()
{
  VaelSaveGame saved;
  {
    const SaveStreamScope scope(saved);
    ExchangeState();
  }
  OnStart();
  m_EmittedChannels.clear();
  VaelSaveGame restored(saved.TakeData());
  const SaveStreamScope scope(restored);
  ExchangeState();
}

void Node::CollectReferences(EntitySet& entities, const CutsceneParameterMap& parameters)
{
  entities.Add(ResolveEnemyReference(*this, parameters));
}

VString Node::GetDisplayName() const
{
  return FormatString("%s (%i)", m_NodeName.IsEmpty() ? GetTypeId()->GetClassName() : m_NodeName.AsChar(), m_NodeId);
}

// Helpers for node classes

Cutscene* Node::GetCutscene() const
{
  return VCast<Cutscene>(GetOwner());
}

std::unique_ptr<PositionTracker> Node::CreatePositionTracker(const VString& reference) const
{
  return ::CreatePositionTracker(reference.AsChar(), GetCutscene());
}

std::unique_ptr<PositionTracker> Node::FindTracker(const char* property, const VString& reference)
{
  std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(reference);
  if (tracker && tracker->GetPosition().IsValid())
    return tracker;
  AppendErrorText(property, FormatString(tracker ? "Invalid tracker position %s '%s'" : "Missing tracker %s '%s'",
                                         property, reference.AsChar()));
  return nullptr;
}

hkvVec3 Node::FindPosition(const char* property, const VString& reference)
{
  const std::unique_ptr<PositionTracker> tracker = FindTracker(property, reference);
  return tracker ? tracker->GetPosition() : hkvVec3::Unset();
}

ConditionFlags& Node::GetConditionManager(FlagScope scope) const
{
  Cutscene& cutscene = *GetCutscene();
  auto* zone = VCast<ZoneResource>(cutscene.GetParentZone());
  switch (scope)
  {
    case FlagScope::Cutscene:
      return cutscene;
    case FlagScope::RootCutscene:
      return *cutscene.GetRootCutscene();
    case FlagScope::Global:
      return *GetGameGlobals();
    case FlagScope::Stage:
      if (zone)
        return *zone->GetConditionManager();
      break;
    case FlagScope::Scene:
      break;
  }
  return *ConditionManager::GetSceneConditionManager();
}

void Node::EmitChannel(const VString& channel)
{
  Cutscene* cutscene = GetCutscene();
  if (!cutscene)
    return;
  m_EmittedChannels.push_back(channel);
  cutscene->GetGraph().OnChannelEmitted();
}

VString Node::GetLinkChannel(const Node* predecessor) const
{
  for (const std::vector<NodeLink>* links : {&m_AndLinks, &m_OrLinks})
  {
    const auto link = std::ranges::find(*links, predecessor, &NodeLink::node);
    if (link != links->end())
      return link->channel;
  }
  return "";
}

float Node::GetProgress(float withoutLimit) const
{
  if (m_Length <= 0.0f)
    return m_Length == 0.0f ? 1.0f : withoutLimit;
  return std::clamp((m_Length - m_RemainingTime) / m_Length, 0.0f, 1.0f);
}

void Node::AddFileDependency(const char* fileName, VResourceSnapshot& snapshot) const
{
  snapshot.AddFile(GetDisplayName(), fileName);
}

void Node::AppendErrorText(const char* property, const VString& message)
{
  const VString error = VString(property) + "|" + message;
  if (error == m_LastError)
    return;
  m_LastError = error;
  const Cutscene* cutscene = GetCutscene();
  DebugWarning("%s, %s: %s", cutscene ? cutscene->GetDisplayName().AsChar() : "no cutscene", GetDisplayName().AsChar(),
               error.AsChar());
}

void Node::ReportMissing(const char* property, const VString& reference)
{
  AppendErrorText(property, FormatString("Missing %s '%s'", property, reference.AsChar()));
}

// Engine

void Node::Serialize(VArchive& archive)
{
  IVObjectComponent::Serialize(archive);
  archive.ExchangeVersion(9);
  archive.Exchange(m_NodeName);
  if (archive.IsLoading())
    m_NativeEngineType = GetTypeId()->GetClassName();
  archive.Exchange(m_Ands, m_Ors, m_Outs, m_Start, m_End, m_NodeId, m_Length, m_EngineObjectID);
  bool isSkipped = m_DebugSkip;  // changed on a copy only, because levels don't store it
  archive.ExchangeBoolAsInt(isSkipped);
  archive.Exchange(m_NodeParams);
  ExchangeNodeProperties(archive, *this);
}

void Node::SetOwner(VisTypedEngineObject_cl* owner)
{
  if (Cutscene* cutscene = owner ? nullptr : GetCutscene())
    cutscene->GetGraph().ForgetNode(*this);
  if (owner)
    m_NativeEngineType = GetTypeId()->GetClassName();
  IVObjectComponent::SetOwner(owner);
}

bool Node::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!IVObjectComponent::CanAttachToObject(object, errorText))
    return false;
  if (VCast<Cutscene>(object))
    return true;
  errorText += "Parent entity must be of type Cutscene.\r\n";
  return false;
}

void Node::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  IVObjectComponent::OnVariableValueChanged(variable, text);
  SetNodeCurve(*this, variable->GetName(), text);
  const std::string_view name = variable->GetName();
  const bool isLink = name == "outs" || name == "ands" || name == "ors" || name == "start" || name == "end";
  if (Cutscene* cutscene = isLink ? GetCutscene() : nullptr)
    cutscene->GetGraph().RebuildNodeLinks();
}

void Node::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  IVObjectComponent::MessageFunction(id, paramA, paramB);
  if ((id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE) && !IsMadeByCode())
    ExchangeState();
}

void Node::ExchangeState()
{
  SaveGameExchangeFloat(m_Length);
  SaveGameExchangeFloat(m_RemainingTime);
  SaveGameExchangeString(m_OutcomeChannel);
}
