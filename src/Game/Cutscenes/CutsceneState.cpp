/*
 * Writes or reads a cutscene's state in one fixed order that both directions share, and sets a
 * loaded cutscene going again. ExchangeState has to fill the members first, because
 * ResumeAfterLoading relies on m_IsRunning and the parameter map.
 */
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

// The part of a cutscene that saved games store. Its graph and properties come from the level.

namespace
{
void ExchangeParameters(CutsceneParameterMap& map)
{
  // The keys of a map are const and can't be read in place, so the pairs pass through a vector,
  // which is resized to the exchanged count.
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

void Cutscene::ExchangeState()
{
  if (!GetSaveStream()->IsWriting())
    Cancel();

  bool hasActingEnemy = m_Actors.GetActingEnemy() != nullptr;
  SaveGameExchangeBool(hasActingEnemy);
  m_Graph.ExchangeState();
  SaveGameExchangeBool(m_IsRunning);
  SaveGameExchangeBool(m_HasPlayed);
  int32_t instanceNumber = m_InstanceNumber;
  SaveGameExchangeInt(instanceNumber);
  TakeInstanceNumber(instanceNumber);
  SaveGameExchangeBool(m_IsDeactivated);
  m_Locks.ExchangeState();
  SaveGameExchangeFloat(m_RestartTimer);
  m_Actors.ExchangeState();
  SaveGameExchangeString(m_SourceReference);
  SerializeFlagSet(m_Flags);
  ExchangeParameters(m_ParameterMap);
  for (VString& parameter : m_Params)
    SaveGameExchangeString(parameter);
}

void Cutscene::ResumeAfterLoading()
{
  // Also done for a cutscene that isn't running, hence before the return.
  m_Actors.ReattachActors();
  if (!m_IsRunning)
    return;
  m_SelfReference = this;
  m_Graph.Resume();
  // Saved games hold the parameters but not the node properties that depend on them, so these are
  // set again.
  ApplyNodeParams();
  RegisterCallbacks();
  for (Node* node : m_Graph.GetRunningNodes())
    if (!node->m_DebugSkip)
      node->Listen();
}
