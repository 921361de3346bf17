#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Game/World/Saves/SaveGames.h"

#include <array>
#include <map>
#include <memory>
#include <optional>

class CheatMenu;
class ComponentRegistry;
class ConsoleArgs;
class DebugPrimitiveManager;
class GUIIngame;
class GameEventDispatcher;
class JobList;
class PlayGameMode;
class TutorialActionFilter;
class VaelInputMap;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VisParticleEffectFile_cl;
class XaitAsyncManager;
enum class VisLightType : int32_t;

// Things that may be blocked, several times over. Only the first push and the last pop have an effect.
enum class BlockKind : int32_t
{
  Input = 0,          // the player's control of the avatar
  Ai = 1,             // only counted
  Gui = 2,            // interface and radar
  CameraManager = 3,  // the player's camera
  Borders = 4,        // cinematic bars
  AvatarMood = 5,     // only counted
  Unused = 6
};
inline constexpr int kBlockKindCount = 7;

// What the player wants to skip of a running cutscene.
enum class SkipRequest : int32_t
{
  None = 0,
  Step = 1,  // a short press: what runs at this moment
  Whole = 2  // held for a second: everything until the player has control again
};

struct MissionGoal
{
  VString zoneName;  // "" stands for every zone
  hkvVec3 position;
};

// The running game: what it is made of, its frame, and its saved state. One object from start-up to shutdown. Main
// thread only.
class VaelGame
{
public:
  VaelGame();
  ~VaelGame();
  bool Initialize();            // once, before any scene; false after a report
  void Shutdown();              // with no scene loaded
  static VaelGame* Get();       // null before start and after shutdown
  bool m_IsPreloading = false;  // what all scenes share is being loaded: such textures keep their full size

  // Parts
  ComponentRegistry& GetComponents() const { return *m_Components; }
  JobList& GetJobs() const { return *m_Jobs; }
  GameEventDispatcher& GetEvents() const { return *m_Events; }
  DebugPrimitiveManager& GetDebugPrimitives() const { return *m_DebugPrimitives; }
  XaitAsyncManager& GetAsyncManager() const { return *m_AsyncManager; }
  VaelInputMap* GetInputMap() const { return m_InputMap.get(); }  // may be null
  PlayGameMode* GetPlayGameMode() const;                          // null while another mode is current
  GUIIngame* GetGUIIngame() const { return m_GUIIngame.get(); }   // null before Initialize
  VisBaseEntity_cl* m_Avatar = nullptr;                           // sets and clears itself; null between scenes

  // Frame: after the entities and components, while the world runs
  void Update();
  int32_t GetFrameCounter() const { return m_FrameCounter; }            // counts updates; never reset
  float GetPlayTime() const { return static_cast<float>(m_PlayTime); }  // seconds; saved
  void SetPlayTime(float seconds) { m_PlayTime = seconds; }

  // Input of the player
  void ProcessPlayInput();
  bool OpenMenuOnInput();          // the pause menu or the skill menu, if its control is pressed
  bool m_IsInputHeldBack = false;  // until the controls that closed a message are let go
  SkipRequest m_SkipRequest = SkipRequest::None;
  bool m_IsSkipBlocked = false;                      // keeps the request at none
  TutorialActionFilter* m_TutorialFilter = nullptr;  // what a lesson lets the player do; not owned

  // Cheat menu
  void OpenCheatMenu();             // replaces an open one
  CheatMenu* GetCheatMenu() const;  // null unless one is open

  // Blocks
  void PushBlock(BlockKind kind);
  void PopBlock(BlockKind kind);
  void ChangeBlockCount(BlockKind kind, int change);  // without any effect but the count, which never falls below 0
  int GetBlockCount(BlockKind kind) const { return m_Blocks[static_cast<size_t>(kind)]; }
  bool IsBlocked(BlockKind kind) const { return GetBlockCount(kind) > 0; }

  // The mouse belongs to the game while somebody holds it; holders count their own holds
  void HoldMouseCapture();
  void ReleaseMouseCapture();

  // Kept by the dialogs themselves: message boxes, and those that wait for a key
  bool guiModal = false;
  int modalCount = 0;
  int m_InputCaptureCount = 0;

  // Changes the speed of the world from one scale to another within the given real seconds; 0 does so at once.
  void BlendTimeScale(float start, float target, float seconds);

  // Sound
  void UpdateSound();        // once a frame, in every mode: volumes, listener, sound manager
  void ApplySoundVolumes();  // from the settings
  void SyncSoundListener();  // while this is called again and again, the listener stays where the avatar stood

  // Objects. The variables are a text "name=value;name=value".
  VSmartPtr<VisBaseEntity_cl> SpawnEntity(const char* className, const char* model, const hkvVec3& position,
                                          const char* variables = nullptr);                 // null on failure
  VisLightSource_cl* SpawnLight(const hkvVec3& position, VisLightType type, float radius);  // goes with its last holder
  void SwitchLightOn(VisLightSource_cl* light);
  void SwitchLightOff(VisLightSource_cl* light);
  void SetLightGeometryState(const VisLightSource_cl* light, bool isOn);  // the glow of the lamp that is paired with it
  void PreloadParticleEffect(const char* fileName);                       // it stays loaded as long as the game runs

  // Places that the player is to reach, by name; saved
  void UpdateMissionGoalPosition(const VString& name, const VString& zoneName, const hkvVec3& position);
  void RemoveMissionGoal(const VString& name);
  void RebuildMissionMarkers();  // of the goals of the current zone
  const std::map<VString, MissionGoal>& GetMissionGoals() const { return m_MissionGoals; }

  static void PdaCommand(const ConsoleArgs& args);  // "pda <text ID>" shows that page

  // Scene; the application loads and unloads
  void OnSceneStarting(const VString& name);  // before its files are read; "folder/file"
  void OnSceneUnloaded();                     // back to the start values of a scene
  VString m_SceneName;                        // "folder/file" without extension, as its caller spelled it
  VString m_SceneFolder;
  VString m_SceneBaseName;  // without folder
  VString m_StartStage;
  bool m_ChallengeMode = false;

  // Saved games; SaveGames describes each operation
  SaveGames& GetSaves() { return m_Saves; }
  void ScanSaveSlots() { m_Saves.ScanSaveSlots(); }
  std::map<int, SaveSlotInfo>& GetSaveSlots() { return m_Saves.GetSaveSlots(); }
  int GetSaveSlotCount() const { return m_Saves.GetSaveSlotCount(); }
  int GetLastUsedSaveSlot(bool includeBroken) const { return m_Saves.GetLastUsedSaveSlot(includeBroken); }
  int GetAutoSaveSlot() const { return m_Saves.GetAutoSaveSlot(); }
  static bool IsSaveSlotDlcMissing(const SaveSlotInfo& slot) { return SaveGames::IsSaveSlotDlcMissing(slot); }
  bool DeleteSaveSlot(int slot) { return m_Saves.DeleteSaveSlot(slot); }
  bool CanSave() const { return m_Saves.CanSave(); }
  bool SaveToSlot(int slot, const char* name = nullptr) { return m_Saves.SaveToSlot(slot, name); }
  bool LoadGame(int slot) { return m_Saves.LoadGame(slot); }
  bool PerformPendingLoad() { return m_Saves.PerformPendingLoad(); }
  void QuickSave() { m_Saves.QuickSave(); }
  void QuickLoad() { m_Saves.QuickLoad(); }
  void RequestAutoSave(int slot) { m_Saves.RequestAutoSave(slot); }
  bool IsLoading() const { return m_Saves.IsLoading(); }
  int m_SaveLimit = -1;  // quick saves allowed in a level; negative for no limit

private:
  struct TimeScaleBlend
  {
    float start = 1.0f;
    float target = 1.0f;
    float duration = 0.0f;
    float elapsed = 0.0f;
    bool isActive = false;
  };

  void OnFirstBlockPushed(BlockKind kind);
  void OnLastBlockPopped(BlockKind kind);
  bool HoldsInputBack();
  void UpdateSkipRequest(float seconds);
  void UpdateTimeScale(float seconds);

  std::unique_ptr<XaitAsyncManager> m_AsyncManager;  // outlives the owners of jobs
  std::unique_ptr<ComponentRegistry> m_Components;
  std::unique_ptr<JobList> m_Jobs;
  std::unique_ptr<GameEventDispatcher> m_Events;
  std::unique_ptr<DebugPrimitiveManager> m_DebugPrimitives;
  std::unique_ptr<VaelInputMap> m_InputMap;
  std::unique_ptr<GUIIngame> m_GUIIngame;
  std::unique_ptr<CheatMenu> m_CheatMenu;

  int32_t m_FrameCounter = 0;
  double m_PlayTime = 0.0;
  std::array<int, kBlockKindCount> m_Blocks{};
  int m_MouseCaptureHolds = 0;
  float m_SkipHeldTime = 0.0f;  // seconds
  TimeScaleBlend m_TimeScaleBlend;
  float m_ListenerHoldTime = 0.0f;  // seconds until the listener returns to the camera
  hkvVec3 m_HeldListenerPosition;
  std::map<VString, MissionGoal> m_MissionGoals;
  std::vector<VSmartPtr<VisParticleEffectFile_cl>> m_PreloadedEffects;

  SaveGames m_Saves{*this};
};

extern float MovementInputBlockTime;  // seconds for which the player's axes don't move the avatar
extern bool g_homoSuperior;           // the avatar takes no damage
extern bool g_drawPhonemDebug;        // speech on the screen

VisLightSource_cl* FindLightForEntity(const VisBaseEntity_cl* entity);  // the one that a lamp belongs to, or null
VString SplitPathAtSeparator(const VString& sceneName);                 // without its leading folder

void RegisterGameConsole();  // commands and switches of the game object
