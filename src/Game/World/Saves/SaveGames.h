#pragma once

#include "Game/World/Saves/SaveSlots.h"

#include <map>
#include <optional>

class VaelGame;

// The player's saved games: the table of slots, saving into them, and the load or automatic save that is waiting for
// its moment. VaelGame owns it: VaelGame::Get()->GetSaves().
class SaveGames
{
public:
  explicit SaveGames(VaelGame& game) : m_Game(game) {}

  // Slots
  void ScanSaveSlots();  // reads the files' headers; does nothing if the table has entries
  std::map<int, SaveSlotInfo>& GetSaveSlots() { return m_SaveSlots; }
  int GetSaveSlotCount() const;
  int GetLastUsedSaveSlot(bool includeBroken) const;  // -1 if there is none, -2 if the newest is not loadable
  int GetAutoSaveSlot() const;                        // returns a free automatic slot, or else the oldest one
  static bool IsSaveSlotDlcMissing(const SaveSlotInfo& slot);
  bool DeleteSaveSlot(int slot);

  // Saving
  bool CanSave() const;
  bool SaveToSlot(int slot, const char* name = nullptr);  // -1 creates a new manual slot
  void QuickSave();                                       // during a takedown or a scene, saves after it
  int m_SaveLimit = -1;                                   // quick saves allowed per level; negative for no limit
  void RequestAutoSave(int slot) { m_PendingSaveSlot = slot; }
  void UpdatePendingSaves();  // saves as soon as the player is in control
  void CancelPendingSaves();

  // Loading
  bool LoadGame(int slot);    // checks the file at once; the scene changes at the end of the frame
  void QuickLoad();           // no effect without a quick save, and in a challenge
  bool PerformPendingLoad();  // returns true if a load was pending; it then replaces any other change of scene
  bool IsLoading() const { return m_IsLoading; }  // true while objects read their saved state

private:
  struct PendingLoad
  {
    int slot = -1;
    SaveFileHeader header;
    std::vector<uint8_t> payload;
  };

  const std::pair<const int, SaveSlotInfo>* FindNewest(bool includeBroken) const;  // null if there is none
  int64_t GetTimeOfNewSave() const;
  bool AreCutscenesSettled();
  SaveFileHeader DescribeGame(const char* name) const;

  VaelGame& m_Game;
  std::map<int, SaveSlotInfo> m_SaveSlots;
  int m_PendingSaveSlot = -1;
  bool m_IsQuickSaveWanted = false;
  int m_AutoSaveWait = 0;  // in frames
  std::optional<PendingLoad> m_PendingLoad;
  bool m_IsLoading = false;
};
