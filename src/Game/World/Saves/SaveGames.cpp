/*
 * Keeps the table of saved games, decides when the game may be saved, and takes a load from the
 * file to the running scene. Saves that have to wait are noted in m_IsQuickSaveWanted or
 * m_PendingSaveSlot, and UpdatePendingSaves carries them out once the game and its cutscenes allow
 * it. LoadGame reads and checks a file while the old scene still runs; PerformPendingLoad later
 * replaces the scene and restores the saved state.
 */
#include "Game/World/Saves/SaveGames.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/CloudFiles.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/BenchmarkMode.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Saves/SavedWorld.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <utility>

#include <sys/stat.h>

static constexpr const char* kLastUsedSlotKey = "Misc.LastUsedGameSlot";

// Slots

static int64_t GetFileTime(const char* path)
{
  struct stat state
  {};
  stat(path, &state);
  return state.st_mtime;
}

// Reads the header alone. If it can't be decoded, as in a file of another version, the file's own
// time is used, so that broken files still sort by age.
static SaveSlotInfo ReadSlot(const char* path)
{
  SaveFileHeader header;
  header.info.state = ReadSaveFile(path, header, nullptr);
  if (header.info.fileTime == 0)
    header.info.fileTime = GetFileTime(path);
  return header.info;
}

void SaveGames::ScanSaveSlots()
{
  if (!m_SaveSlots.empty())
    return;
  VFileHelper::MkDirRecursive(GetSaveFolder().AsChar());
  VRemoveAbandonedFiles(GetSaveFolder().AsChar());
  std::error_code error;
  std::filesystem::directory_iterator file(GetSaveFolder().AsChar(), error);
  for (; !error && file != std::filesystem::directory_iterator(); file.increment(error))
  {
    const int slot = GetSlotOfFile(file->path().filename().native());
    if (slot >= 0)
      m_SaveSlots[slot] = ReadSlot(file->path().c_str());
  }
}

// Returns the number of slots in the menus. They list the slots of the quick save and the automatic saves even if these
// are empty.
int SaveGames::GetSaveSlotCount() const
{
  // With only slots 0 and 5 in use, 2 entries and the missing slots 1 and 2 make 4, but the menu
  // must reach slot 5, so the result is 6. An empty table gives 3.
  int count = static_cast<int>(m_SaveSlots.size());
  for (int slot = 0; slot < kSaveSlot_FirstManual; ++slot)
    count += !m_SaveSlots.contains(slot);
  return m_SaveSlots.empty() ? count : std::max(count, m_SaveSlots.rbegin()->first + 1);
}

static bool IsLoadable(const std::pair<const int, SaveSlotInfo>& entry)
{
  return entry.second.state == SaveSlotState::Loadable;
}

// The comparison is strict and the map is ordered by slot, so the lowest slot wins among equal
// times. The result points into m_SaveSlots and is invalid once that entry is erased.
const std::pair<const int, SaveSlotInfo>* SaveGames::FindNewest(bool includeBroken) const
{
  const std::pair<const int, SaveSlotInfo>* newest = nullptr;
  for (const auto& entry : m_SaveSlots)
  {
    const bool isCandidate = includeBroken || IsLoadable(entry);
    if (isCandidate && (!newest || entry.second.fileTime > newest->second.fileTime))
      newest = &entry;
  }
  return newest;
}

// Prefers the slot in the settings, as long as it still exists and is loadable. The result can be
// -2 only with includeBroken, since FindNewest otherwise passes over broken entries.
int SaveGames::GetLastUsedSaveSlot(bool includeBroken) const
{
  const auto lastUsed = m_SaveSlots.find(GetGameGlobals()->GetSettings().GetInt(kLastUsedSlotKey));
  if (lastUsed != m_SaveSlots.end() && IsLoadable(*lastUsed))
    return lastUsed->first;
  const auto* newest = FindNewest(includeBroken);
  return !newest ? -1 : IsLoadable(*newest) ? newest->first : -2;
}

int SaveGames::GetAutoSaveSlot() const
{
  int oldest = kSaveSlot_FirstAuto;
  for (int slot = kSaveSlot_FirstAuto; slot < kSaveSlot_FirstManual; ++slot)
  {
    if (!m_SaveSlots.contains(slot))
      return slot;
    // The first pass has made sure that slot 1 exists, so at(oldest) finds an entry. With time 200
    // in slot 1 and 100 in slot 2, slot 2 is returned.
    if (m_SaveSlots.at(slot).fileTime < m_SaveSlots.at(oldest).fileTime)
      oldest = slot;
  }
  return oldest;
}

bool SaveGames::IsSaveSlotDlcMissing(const SaveSlotInfo& slot)
{
  return ToLowerCopy(slot.sceneName).BeginsWith("dlc") && !GetVaelApp()->FindCampaignLevel(slot.sceneName);
}

bool SaveGames::DeleteSaveSlot(int slot)
{
  const VString path = GetSaveFileName(slot);
  std::error_code error;
  // A file that is already gone is no error here, so its entry is still removed from the table.
  std::filesystem::remove(path.AsChar(), error);
  if (error)
  {
    VisError_cl::Warning("\"%s\" can't be deleted: %s", path.AsChar(), error.message().c_str());
    return false;
  }
  CloudFiles::Delete(VPathHelper::GetFilename(path.AsChar()));
  m_SaveSlots.erase(slot);
  return true;
}

// Saving

bool SaveGames::CanSave() const
{
  const Avatar* avatar = m_Game.m_Avatar;
  const bool isAvatarSafe = !avatar || (avatar->IsAlive() && !avatar->IsUsingLedge());
  // GetSaveStream is set while a save or load is running; m_IsLoading also covers the steps that
  // follow the restoring of the world.
  return GetVaelApp()->IsSceneLoaded() && isAvatarSafe && !m_Game.IsBlocked(BlockKind::Input) && !m_IsLoading &&
         !GetSaveStream() && !GetInstantKillManager().Abort();
}

static int FindFreeManualSlot(const std::map<int, SaveSlotInfo>& slots)
{
  int slot = kSaveSlot_FirstManual;
  std::error_code error;
  // The disc is asked as well, so that a file the table doesn't know is not overwritten.
  while (slots.contains(slot) || std::filesystem::exists(GetSaveFileName(slot).AsChar(), error))
    ++slot;
  return slot;
}

// Returns a time later than that of any other saved game, even one from the same second. The slots are sorted by it.
int64_t SaveGames::GetTimeOfNewSave() const
{
  constexpr int64_t kLongestLead = 3600;  // in seconds; a saved game further in the future was made with a wrong clock
  const int64_t now = std::time(nullptr);
  int64_t time = now;
  // If now is 1000 and the slots have the times 1000 and 9000, the result is 1001: 9000 is not
  // below 4600 and is left out.
  for (const auto& [slot, info] : m_SaveSlots)
    if (info.fileTime < now + kLongestLead)
      time = std::max(time, info.fileTime + 1);
  return time;
}

SaveFileHeader SaveGames::DescribeGame(const char* name) const
{
  const CampaignLevel* level = GetVaelApp()->FindCampaignLevelForScene(m_Game.m_SceneName);
  const VaelStageState* stage = GetStageOfZone(ZoneSceneManager::Get()->GetCurrentZone());
  SaveFileHeader header;
  header.userId = g_SaveUserId;
  header.scene = m_Game.m_SceneName;
  // IsLevelKnown compares this name with header.scene to recognize campaign levels, so both must
  // be filled this way.
  header.info.sceneName = level ? level->id : m_Game.m_SceneName;
  header.info.fileTime = GetTimeOfNewSave();
  header.info.playTime = m_Game.GetPlayTime();
  header.info.skill = m_Game.m_Avatar ? m_Game.m_Avatar->GetSkillManager().GetEarnedSkillPoints() : 0;
  header.info.stageTextId = stage ? stage->m_TextId : VString();
  header.info.name = name;
  return header;
}

bool SaveGames::SaveToSlot(int slot, const char* name)
{
  if (!CanSave())
    return false;
  // Must come before the choice of a free slot and before DescribeGame, because both use the
  // table, the latter for the time.
  ScanSaveSlots();
  if (slot < 0)
    slot = FindFreeManualSlot(m_SaveSlots);
  const SaveFileHeader header = DescribeGame(name);
  if (!WriteSaveFile(GetSaveFileName(slot).AsChar(), header, SaveWorld()))
  {
    GetGUIIngame()->ShowMessageBox("ui_loadsave_write_failed");
    return false;
  }
  // The table and the setting change only after the file is written; a failed save leaves the old
  // entry in place.
  m_SaveSlots[slot] = header.info;
  GetGameGlobals()->GetSettings().SetInt(kLastUsedSlotKey, slot);
  return true;
}

static void ReportEvent(const char* textId)
{
  GetGUIIngame()->m_Notices.ShowEventText(GetGameGlobals()->GetTexts().GetText(textId));
}

void SaveGames::QuickSave()
{
  if (m_Game.m_ChallengeMode)
    return;
  // If saving is impossible now, the wish stays for UpdatePendingSaves, which calls this method
  // again. A call that can save clears it.
  m_IsQuickSaveWanted = !CanSave();
  if (m_IsQuickSaveWanted)
    return;
  int& count = GetGameGlobals()->m_SavesThisLevel;
  // With a limit of 2, the counts 0 and 1 still allow a save and 2 is refused; a limit of 0
  // refuses every quick save.
  if (m_SaveLimit >= 0 && count >= m_SaveLimit)
    return ReportEvent("ui_menu_save_noleft");
  ++count;  // counted first, because the saved game contains the number
  if (SaveToSlot(kSaveSlot_Quick))
    ReportEvent("ui_loadsave_quicksave");
  else
    --count;
}

// Returns whether no cutscene has just started a node, because that node might repeat its first action after loading.
// A loop that follows something starts nodes in every frame; they may repeat, because the player already moves while
// the save waits. The wait is limited for cutscenes that start each other all the time.
bool SaveGames::AreCutscenesSettled()
{
  constexpr int kLongestWait = 60;  // frames
  const std::vector<Cutscene*> cutscenes = GetAllCutscenes();
  // Each call counts, whatever the result, so this should only be asked while a save is wanted.
  // The 61st call since the last reset returns true even if there are new nodes.
  return ++m_AutoSaveWait > kLongestWait || std::ranges::none_of(cutscenes, &Cutscene::HasNewNodes);
}

void SaveGames::UpdatePendingSaves()
{
  const bool isWanted = (m_IsQuickSaveWanted || m_PendingSaveSlot >= 0) && CanSave() &&
                        !m_Game.IsBlocked(BlockKind::Borders) && !GetCurrentGameMode<BenchmarkMode>();
  if (!isWanted || !AreCutscenesSettled())
    return;
  m_AutoSaveWait = 0;
  if (m_IsQuickSaveWanted)
    QuickSave();
  // The slot is cleared before saving, so a failed save is not tried again in the next frame with
  // another message box.
  if (m_PendingSaveSlot >= 0)
    SaveToSlot(std::exchange(m_PendingSaveSlot, -1));
}

void SaveGames::CancelPendingSaves()
{
  m_PendingSaveSlot = -1;
  m_IsQuickSaveWanted = false;
}

// Loading

// Returns whether the level exists. The scene's name becomes part of a console command; a quote in it could add other
// commands.
static bool IsLevelKnown(const SaveFileHeader& header)
{
  const bool isOfCampaign = header.info.sceneName != header.scene;
  return !header.scene.Contains("\"") && (!isOfCampaign || GetVaelApp()->FindCampaignLevel(header.info.sceneName)) &&
         Vision::File.Exists((header.scene + ".xml").AsChar());
}

bool SaveGames::LoadGame(int slot)
{
  PendingLoad load{slot, {}, {}};
  const SaveSlotState state = ReadSaveFile(GetSaveFileName(slot).AsChar(), load.header, &load.payload);
  if (m_SaveSlots.contains(slot))
    m_SaveSlots[slot].state = state;  // the table was created from the headers alone
  if (state != SaveSlotState::Loadable)
  {
    GetGUIIngame()->ShowMessageBox(GetReasonTextId(state) + "_text");
    return false;
  }
  if (!IsLevelKnown(load.header))
  {
    GetGUIIngame()->ShowMessageBox("ui_xbox_game_load_dlc_removed_text");
    return false;
  }
  m_PendingLoad = std::move(load);
  return true;
}

void SaveGames::QuickLoad()
{
  std::error_code error;
  // Asks the disc instead of the table, which may not have been scanned yet. Without this test,
  // LoadGame would show an error message for a missing file.
  const bool exists = std::filesystem::exists(GetSaveFileName(kSaveSlot_Quick).AsChar(), error);
  if (exists && !m_Game.m_ChallengeMode)
    LoadGame(kSaveSlot_Quick);
}

bool SaveGames::PerformPendingLoad()
{
  // Cleared at once, so a load that fails is not repeated by the next call.
  std::optional<PendingLoad> load = std::exchange(m_PendingLoad, std::nullopt);
  if (!load)
    return false;
  SavedWorld world(std::move(load->payload));
  FreezeTextures();
  GetVaelApp()->UnloadScene();
  world.PrepareScene();
  if (!GetVaelApp()->LoadScene(load->header.scene, kGameMode_None))
  {
    const bool isDamaged = Vision::File.Exists((load->header.scene + ".xml").AsChar());
    GetGUIIngame()->ShowMessageBox(isDamaged ? "ui_level_missing" : "ui_loadsave_unknown_error");
    return true;
  }
  // Makes CanSave return false until the restored state is complete.
  m_IsLoading = true;
  FreezeTextures();  // loading the scene has released the textures
  world.Restore();
  m_Game.SetPlayTime(load->header.info.playTime);
  if (m_Game.m_Avatar)
    m_Game.m_Avatar->GetSkillManager().UpdateValues();
  m_Game.GetSelectionManager().Reset();
  m_Game.RebuildMissionMarkers();
  m_IsLoading = false;
  SettleTextures();
  Vision::GetTimer()->Restart();  // otherwise the next frame would include the loading time
  GetGameGlobals()->GetGameTimer().Restart();
  GetGameGlobals()->GetSettings().SetInt(kLastUsedSlotKey, load->slot);
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  // Runs last, when the state is restored and the switch to play mode has been made. The smart
  // pointer keeps the current cutscene alive while its nodes resume.
  for (const VSmartPtr<Cutscene> cutscene : GetAllCutscenes())
    cutscene->ResumeNodes();
  return true;
}
