#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Base/Vector.h"
#include "Game/World/SaveSlots.h"

#include <map>
#include <memory>

class ComponentRegistry;
class DebugPrimitiveManager;
class GameEventDispatcher;
class JobList;
class VaelInputMap;
class VisBaseEntity_cl;
class VisLightSource_cl;

// Things that may be blocked, several times over. Only the first push and the last pop have an effect.
enum class BlockKind : int32_t
{
  Input = 0,
  Ai = 1,
  Gui = 2,
  CameraManager = 3,
  Borders = 4,
  AvatarMood = 5,
  Unused = 6
};
inline constexpr int kBlockKindCount = 7;

// The running game: what it is made of, its frame, and its saved state. One object from start-up to shutdown.
class VaelGame
{
public:
  VaelGame();
  ~VaelGame();
  bool Initialize();
  void Shutdown();         // with no scene loaded
  static VaelGame* Get();  // null before start and after shutdown

  // One frame, after the entities and components
  void Update(float seconds);
  void ProcessPlayInput();
  unsigned int GetFrameCounter() const { return m_FrameCounter; }  // never reset
  float GetPlayTime() const { return m_PlayTime; }

  // Parts
  ComponentRegistry& GetComponents() const { return *m_Components; }
  JobList& GetJobs() const { return *m_Jobs; }
  GameEventDispatcher& GetEvents() const { return *m_Events; }
  DebugPrimitiveManager& GetDebugPrimitives() const;
  VaelInputMap* GetInputMap() const { return m_InputMap.get(); }  // may be null

  // Blocks
  void PushBlock(BlockKind kind);
  void PopBlock(BlockKind kind);
  int GetBlockCount(BlockKind kind) const { return m_Blocks[static_cast<int>(kind)]; }

  // The mouse belongs to the game while somebody holds it
  void HoldMouseCapture();
  void ReleaseMouseCapture();

  // Objects
  VisBaseEntity_cl* SpawnEntity(const char* className, const char* model, const hkvVec3& position,
                                const std::map<VString, VString>* variables = nullptr);  // null on failure
  VisLightSource_cl* SpawnLight(const hkvVec3& position, int type, float radius);
  void SwitchLightOn(VisLightSource_cl* light);
  void SwitchLightOff(VisLightSource_cl* light);

  // Scene; the application loads and unloads
  void OnSceneStarting(const char* sceneName);
  void OnSceneStarted();
  void OnSceneUnloaded();  // back to the start values of a scene
  VString m_SceneName;     // "folder/file" without extension
  VString m_SceneFolder;
  VString m_SceneBaseName;
  VString m_StartStage;
  bool m_ChallengeMode = false;

  // Saved games
  void ScanSaveSlots();  // only while the table is empty
  std::map<int, SaveSlotInfo>& GetSaveSlots() { return m_SaveSlots; }
  int GetSaveSlotCount() const;
  int GetLastUsedSaveSlot(bool includeBroken) const;  // -1 none, -2 the chosen one is not loadable
  int GetAutoSaveSlot() const;
  static bool IsSaveSlotDlcMissing(const SaveSlotInfo& slot);
  bool DeleteSaveSlot(int slot);
  bool CanSave() const;
  bool SaveToSlot(int slot, const char* name = nullptr);  // -1: a new manual slot
  bool LoadGame(int slot);                                // checks the file; the change follows at the end of the frame
  bool PerformPendingLoad();                              // there; true when it took place of a scene change
  void QuickSave();
  void QuickLoad();
  void RequestAutoSave(int slot) { m_PendingSaveSlot = slot; }
  bool IsLoading() const { return m_IsLoading; }

  int m_SkipRequest = 0;  // 0 none, 1 short press, 2 held for a second
  bool m_SkipBlocked = false;

private:
  void UpdateSkipRequest();
  void UpdateTimeScale();
  void ApplySoundVolumes();

  std::unique_ptr<ComponentRegistry> m_Components;
  std::unique_ptr<JobList> m_Jobs;
  std::unique_ptr<GameEventDispatcher> m_Events;
  std::unique_ptr<VaelInputMap> m_InputMap;
  int m_Blocks[kBlockKindCount] = {};
  int m_MouseCaptureHolds = 0;
  unsigned int m_FrameCounter = 0;
  float m_PlayTime = 0.0f;
  std::map<int, SaveSlotInfo> m_SaveSlots;
  int m_PendingSaveSlot = -1;
  int m_PendingLoadSlot = -1;
  bool m_IsLoading = false;
};
