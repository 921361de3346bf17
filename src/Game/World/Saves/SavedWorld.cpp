#include "Game/World/Saves/SavedWorld.h"

#include "Engine/Base/Error.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "Game/World/Zones/ZoneState.h"

namespace
{
// The game

void ExchangeLevel(VaelSaveGame& stream)
{
  GameGlobals& globals = *GetGameGlobals();
  stream.Exchange(globals.m_LevelTime);
  stream.Exchange(globals.m_LevelResult);
  stream.Exchange(globals.m_SavesThisLevel);
  stream.Exchange(VaelGame::Get()->m_ChallengeMode);
  VString music = VSoundManager::GlobalManager().GetMusic();
  stream.Exchange(music);
  VSoundManager::GlobalManager().SetMusic(music);  // no effect on the one that plays
  const SaveStreamScope scope(stream);
  GetInstantKillManager().ExchangeState();
  GetAwarenessRadar()->ExchangeState();
}

void ExchangeGlobalFlags(VaelSaveGame& stream)
{
  const SaveStreamScope scope(stream);
  SerializeFlagSet(GetGameGlobals()->GetFlags());
}

void ExchangeMissionGoals(VaelSaveGame& stream)
{
  VaelGame& game = *VaelGame::Get();
  std::vector<std::pair<VString, MissionGoal>> goals(game.GetMissionGoals().begin(), game.GetMissionGoals().end());
  goals.resize(static_cast<size_t>(stream.ExchangeCount(goals.size(), 2 + sizeof(hkvVec3))));
  for (auto& [name, goal] : goals)
  {
    stream.Exchange(name);
    stream.Exchange(goal.zoneName);
    stream.Exchange(goal.position);
    if (!stream.IsWriting())
      game.UpdateMissionGoalPosition(name, goal.zoneName, goal.position);
  }
}

// Restored after the avatar, at which it looks.
void ExchangeCamera(VaelSaveGame& stream)
{
  const CameraManager& manager = VaelGame::Get()->GetCameraManager();
  hkvVec3 position = manager.GetActiveModePosition();
  stream.Exchange(position);
  CameraMode* mode = manager.GetCurrentMode();
  if (!mode)
    return;
  if (stream.IsWriting())
    return mode->ExchangeView(stream);
  if (position.IsZero())
    return mode->ResetBehindTarget(0.0f, true);
  mode->OnActivate(position, true);
  mode->ExchangeView(stream);
}

// The scene

void ExchangeStartStage(VaelSaveGame& stream)
{
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  const ZoneResource* zone = manager ? manager->GetCurrentZone() : nullptr;
  VString stage = zone ? zone->GetZoneName() : VString();
  stream.Exchange(stage);
  if (!stream.IsWriting())
    VaelGame::Get()->m_StartStage = stage;
}

void ExchangeStage(VaelSaveGame& stream, VaelStageState& stage)
{
  stream.Exchange(stage.m_ZoneName);
  stream.Exchange(stage.m_ChildLayer);
  stream.Exchange(stage.m_ZoneSet);
  stream.Exchange(stage.m_IsApplyPending);
}

void ExchangeStages(VaelSaveGame& stream)
{
  std::vector<VString> names;
  for (const std::unique_ptr<VaelStageState>& stage : GetStageTable().GetStages())
    names.push_back(stage->GetName());
  names.resize(static_cast<size_t>(stream.ExchangeCount(names.size(), 5)));
  for (VString& name : names)
  {
    stream.Exchange(name);
    if (VaelStageState* stage = GetStageTable().GetStage(name))
      ExchangeStage(stream, *stage);
  }
}

// Zones, and the main layer before them as one without a name

ZoneContent& GetContent(ZoneResource* zone)
{
  return zone ? zone->GetContent() : ZoneSceneManager::Get()->GetMainLayer();
}

void ExchangeRemovedIDs(VaelSaveGame& stream, ZoneContent& content)
{
  std::vector<int64_t> ids = content.GetRemovedIDs();
  ids.resize(static_cast<size_t>(stream.ExchangeCount(ids.size(), sizeof(int64_t))));
  for (int64_t& id : ids)
    stream.Exchange(id);
  if (!stream.IsWriting())
    content.SetRemovedIDs(ids);
}

// The state that a zone has whether it is loaded or not.
void ExchangeZone(VaelSaveGame& stream, ZoneResource* zone)
{
  if (zone)
  {
    stream.Exchange(zone->m_IsActive);
    stream.Exchange(zone->m_GradingOverride);
  }
  ExchangeOwnState(stream, zone ? *zone->GetConditionManager() : *ConditionManager::GetSceneConditionManager());
  ExchangeRemovedIDs(stream, GetContent(zone));
}

void SaveZone(VaelSaveGame& stream, ZoneResource* zone)
{
  const bool hasObjects = !zone || zone->IsFullyLoaded();
  // Objects that have moved to another zone are created from this zone's file, so it is needed for them, too. One that
  // is half loaded may be in sight already.
  bool isNeeded = hasObjects || IsZoneActive(zone) || zone->GetContent().HasTravellers();
  VaelSaveGame record;
  record.Exchange(isNeeded);
  ExchangeZone(record, zone);
  float unusedTime = zone ? VManagedResource::g_fGlobalTime - zone->m_LastUseTime : 0.0f;  // it goes after some seconds
  record.Exchange(unusedTime);
  record.WriteBytes(hasObjects ? SaveZoneState(zone) : zone->GetContent().m_SavedState);
  stream.WriteString(zone ? zone->GetZoneName() : VString());
  stream.WriteBlock(record);
}

ZoneState RestoreZone(VaelSaveGame& record, ZoneResource* zone)
{
  bool isNeeded = false;
  record.Exchange(isNeeded);
  ExchangeZone(record, zone);
  float unusedTime = 0.0f;
  record.Exchange(unusedTime);
  if (VaelStageState* stage = isNeeded || (zone && zone->IsFullyLoaded()) ? GetStageOfZone(zone) : nullptr)
  {
    // The start zone has come with the layer of the scene's file. A switch that was still to come follows the records.
    const bool isPending = stage->m_IsApplyPending;
    zone->Reload();
    stage->ApplyLayer();
    stage->m_IsApplyPending = isPending;
    zone->m_LastUseTime -= unusedTime;
  }
  return {zone, record.ReadBytes()};
}

std::vector<ZoneState> ReadZones(VaelSaveGame& stream)
{
  std::vector<ZoneState> states;
  while (stream.GetRemaining() > 0)
  {
    VString name;
    stream.ReadString(name);
    VaelSaveGame record = stream.ReadBlock();
    ZoneResource* zone = ZoneSceneManager::Get()->FindZoneByName(name.AsChar());
    if (zone || name.IsEmpty())
      states.push_back(RestoreZone(record, zone));
    else
      VisError_cl::Warning("SavedWorld: the scene has no zone '%s' any more; what happened there is lost",
                           name.AsChar());
  }
  return states;
}

void RestoreZones(VaelSaveGame& stream)
{
  std::vector<ZoneState> loaded;
  for (ZoneState& state : ReadZones(stream))
  {
    if (!state.zone || state.zone->IsFullyLoaded())
      loaded.push_back(std::move(state));
    else
      state.zone->GetContent().m_SavedState = std::move(state.data);
  }
  // Searches go on where they were: their results are there in the next frame.
  XaitAsyncManager& jobs = VaelGame::Get()->GetAsyncManager();
  jobs.SetRunsAtOnce(true);
  RestoreZoneStates(loaded);
  AIZoneMgr::Get()->ResumeRequests();
  jobs.SetRunsAtOnce(false);
  DisposeUnusedCutsceneCopies();
  for (const std::unique_ptr<VaelStageState>& stage : GetStageTable().GetStages())
    stage->ApplyPendingLayer();
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  manager.SetCurrentZone(manager.GetCurrentZone());  // its picture may have been overridden
}

void ExchangeZones(VaelSaveGame& stream)
{
  const ZoneSceneManager& manager = *ZoneSceneManager::Get();
  if (!stream.IsWriting())
    return RestoreZones(stream);
  SaveZone(stream, nullptr);
  for (int i = 0; i < manager.GetZoneCount(); ++i)
    SaveZone(stream, manager.GetZoneAt(i));
}

// In the order in which they are written and restored
constexpr struct
{
  const char* name;
  bool isBeforeScene;
  void (*exchange)(VaelSaveGame& stream);
} kBlocks[] = {
    {"LEVL", false, ExchangeLevel},        {"FLAG", true, ExchangeGlobalFlags},  // the avatar's skills among them
    {"GOAL", false, ExchangeMissionGoals}, {"STRT", true, ExchangeStartStage},  {"STAG", false, ExchangeStages},
    {"ZONE", false, ExchangeZones},        {"CAMR", false, ExchangeCamera},
};
constexpr size_t kNameLength = 4;
}

std::vector<uint8_t> SaveWorld()
{
  VisElementManager_cl::RemoveMarked();  // a box that has set off this very save must not be in it
  VaelSaveGame stream;
  for (const auto& row : kBlocks)
  {
    VaelSaveGame block;
    row.exchange(block);
    stream.Write(row.name, kNameLength);
    stream.WriteBlock(block);
  }
  return stream.TakeData();
}

SavedWorld::SavedWorld(std::vector<uint8_t> data)
{
  VaelSaveGame stream(std::move(data));
  while (stream.GetRemaining() > 0)
  {
    char name[kNameLength];
    stream.Read(name, kNameLength);
    m_Blocks.insert_or_assign(std::string_view(name, kNameLength), stream.ReadBlock());
  }
}

void SavedWorld::PrepareScene()
{
  RestoreBlocks(true);
}

void SavedWorld::Restore()
{
  RestoreBlocks(false);
}

void SavedWorld::RestoreBlocks(bool beforeScene)
{
  for (const auto& row : kBlocks)
  {
    const auto block = m_Blocks.find(VString(row.name));
    if (row.isBeforeScene == beforeScene && block != m_Blocks.end())
      row.exchange(block->second);
  }
}
