/*
 * Holds named sets of flags: one for the scene, created on demand, and those of the zones, which
 * Find gets through the zone manager. Changes to a flag are passed to OnFlagChanged, and messages
 * for saving and loading serialize the set.
 */
#include "Game/World/ConditionManager.h"

#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

static constexpr const char* kSceneName = "_scene";
// Weak, so it becomes null once the object is disposed of, and the next request can create a new
// one.
static VWeakPtr<ConditionManager> g_SceneConditions;

V_DEFINE_CLASS(ConditionManager, VisBaseEntity_cl, GameModule);

ConditionManager::ConditionManager(const VString& name) : m_Name(name)
{
  SetPreThinkFunctionStatus(false);
  SetThinkFunctionStatus(false);
}

ConditionManager* ConditionManager::GetSceneConditionManager()
{
  if (!g_SceneConditions && VaelGame::Get())
    g_SceneConditions = new ConditionManager(kSceneName);
  return g_SceneConditions.Get();
}

void ConditionManager::DisposeSceneConditionManager()
{
  if (g_SceneConditions)
    g_SceneConditions->DisposeObject();
}

ConditionManager* ConditionManager::Find(std::string_view name)
{
  // This name must match exactly, while zone names are compared without regard to case.
  if (name == kSceneName)
    return GetSceneConditionManager();
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  for (int i = 0; manager && i < manager->GetZoneCount(); ++i)
  {
    if (manager->GetZoneAt(i)->GetZoneName().EqualsI(name))
      return manager->GetZoneAt(i)->GetConditionManager();
  }
  return nullptr;
}

bool ConditionManager::IsFlagSet(std::string_view name, bool /*normalise*/) const
{
  return m_Flags.Contains(name);
}

void ConditionManager::SetFlag(std::string_view name)
{
  if (name.empty())
    return;
  m_Flags.Add(name);
  // Called even if the flag was already set, whereas ClearFlag reports only a flag that was really
  // removed.
  OnFlagChanged("Start", ToLowerCopy(name));
}

void ConditionManager::ClearFlag(std::string_view name)
{
  if (m_Flags.Remove(name))
    OnFlagChanged("Delete", ToLowerCopy(name));
}

void ConditionManager::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    SerializeFlagSet(m_Flags);
  VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
}
