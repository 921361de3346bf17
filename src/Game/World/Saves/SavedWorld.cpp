#include "Game/World/Saves/SavedWorld.h"

#include "Engine/Base/Error.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/Senses/AIStimulus.h"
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
  VSoundManager::GlobalManager().SetMusic(music);  // doesn't restart music that is already playing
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

// Restored after the avatar, because the camera looks at him.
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

// Zones. The main layer comes first, as a zone without a name.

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

// Reads or writes the state that a zone has even if it is not loaded.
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
  // A zone must also be loaded again if one of its objects is in another zone, because that object is created from this
  // zone's file. The same applies if it was being loaded, because it may have been visible soon.
  bool isNeeded = hasObjects || IsZoneActive(zone) || zone->GetContent().HasTravellers();
  VaelSaveGame record;
  record.Exchange(isNeeded);
  ExchangeZone(record, zone);
  // Inactive zones are unloaded some seconds after their last use.
  float unusedTime = zone ? VManagedResource::g_fGlobalTime - zone->m_LastUseTime : 0.0f;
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
    // The zone may have been loaded with the layer of the scene's file, so apply the saved layer. A change that was
    // still pending is applied after all records are read.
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
  // Run path searches immediately, so that their results are available in the next frame, as before saving.
  XaitAsyncManager& jobs = VaelGame::Get()->GetAsyncManager();
  jobs.SetRunsAtOnce(true);
  RestoreZoneStates(loaded);
  AIZoneMgr::Get()->ResumeRequests();
  jobs.SetRunsAtOnce(false);
  DisposeUnusedCutsceneCopies();
  for (const std::unique_ptr<VaelStageState>& stage : GetStageTable().GetStages())
    stage->ApplyPendingLayer();
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  manager.SetCurrentZone(manager.GetCurrentZone());  // restores a grading texture that replaces the zone's own one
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

// These blocks are written and restored in this order.
constexpr struct
{
  const char* name;
  bool isBeforeScene;
  void (*exchange)(VaelSaveGame& stream);
} kBlocks[] = {
    {"LEVL", false, ExchangeLevel},
    {"FLAG", true, ExchangeGlobalFlags},  // includes the avatar's skills
    {"GOAL", false, ExchangeMissionGoals},
    {"STRT", true, ExchangeStartStage},
    {"STAG", false, ExchangeStages},
    {"ZONE", false, ExchangeZones},
    {"STIM", false, AIStimulusMgr::ExchangeState},
    {"CAMR", false, ExchangeCamera},
};
constexpr size_t kNameLength = 4;
}

std::vector<uint8_t> SaveWorld()
{
  // Removes objects that are only marked for removal, such as a trigger box that has caused this save.
  VisElementManager_cl::RemoveMarked();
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
