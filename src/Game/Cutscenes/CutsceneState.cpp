#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

// What a saved game keeps of a cutscene. Its graph and properties come from the level.

namespace
{
void ExchangeEntities(EntitySet& set)
{
  std::vector<VisBaseEntity_cl*> entities = set.GetEntities();
  entities.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(entities.size(), 1)));
  if (!GetSaveStream()->IsWriting())
    set.Clear();
  for (VisBaseEntity_cl* entity : entities)
  {
    VString reference = FormatObjectReference(entity);
    SaveGameExchangeString(reference);
    if (!GetSaveStream()->IsWriting())
      set.Add(VCast<VisBaseEntity_cl>(ResolveQualifiedObjectReference(reference.AsChar())));
  }
}

void ExchangeParameters(CutsceneParameterMap& map)
{
  std::vector<std::pair<VString, VString>> pairs(map.begin(), map.end());
  pairs.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(pairs.size(), 2)));
  for (auto& [key, value] : pairs)
  {
    SaveGameExchangeString(key);
    SaveGameExchangeString(value);
  }
  map = {pairs.begin(), pairs.end()};
}
}

void Cutscene::ExchangeNodeList(const std::vector<Node*>& list, NodeState state)
{
  std::vector<int32_t> ids;
  for (const Node* node : list)
    ids.push_back(node->m_NodeId);
  ids.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(ids.size(), sizeof(int32_t))));
  for (int32_t& id : ids)
  {
    SaveGameExchangeInt(id);
    Node* node = GetSaveStream()->IsWriting() ? nullptr : FindNode(id);
    if (node)
      MoveNode(*node, state);
  }
}

void Cutscene::ExchangeState()
{
  for (Node* node : GetNodes())
    node->SetComponentIDText(FormatString("%i", node->m_NodeId));  // the same before and after loading
  if (!GetSaveStream()->IsWriting())
  {
    Cancel();
    ClearNodeLists();
  }

  bool hasActingEnemy = static_cast<bool>(m_ActingEnemy);
  SaveGameExchangeBool(hasActingEnemy);
  ExchangeNodeList(m_Pending, NodeState::Pending);
  ExchangeNodeList(m_Running, NodeState::Running);
  ExchangeNodeList(m_Finished, NodeState::Finished);
  SaveGameExchangeBool(m_IsRunning);
  SaveGameExchangeBool(m_HasPlayed);
  int32_t instanceNumber = m_InstanceNumber;
  SaveGameExchangeInt(instanceNumber);
  TakeInstanceNumber(instanceNumber);
  SaveGameExchangeBool(m_IsDeactivated);
  SaveGameExchangeInt(m_InputLockCount);  // 0: nobody can save while input is locked
  SaveGameExchangeBool(m_IsAvatarPrepared);
  SaveGameExchangeFloat(m_RestartTimer);
  for (EntitySet* set : {&m_Captured, &m_Released, &m_Unavailable, &m_Awaited})
    ExchangeEntities(*set);

  VString actingEnemy = FormatObjectReference(m_ActingEnemy.Get());
  SaveGameExchangeString(actingEnemy);
  if (!GetSaveStream()->IsWriting())
    m_ActingEnemy = VCast<VisBaseEntity_cl>(ResolveQualifiedObjectReference(actingEnemy.AsChar()));
  SaveGameExchangeString(m_SourceReference);
  SerializeFlagSet(m_Flags);
  ExchangeParameters(m_ParameterMap);
  for (VString& parameter : m_Params)
    SaveGameExchangeString(parameter);
}

void Cutscene::ResumeAfterLoading()
{
  ReattachActors();
  if (!m_IsRunning)
    return;
  m_SelfReference = this;
  m_IsFirstStepDone = false;
  if (!m_AreLinksBuilt)
    RebuildNodeLinks();
  ApplyNodeParams();
  RegisterCallbacks();
  for (Node* node : m_Running)
    if (!node->m_DebugSkip)
      node->Listen();
}
