#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <array>
#include <map>
#include <memory>
#include <optional>

class Avatar;
class CameraManager;
class AwarenessRadar;
class CheatMenu;
class ComponentRegistry;
class ConsoleArgs;
class CoverFinder;
class Cutscene;
class DebugPrimitiveManager;
class GUIIngame;
class GameEventDispatcher;
class JobList;
class PlayGameMode;
class SaveGames;
class SelectionManager;
class XPSystem;
class TutorialActionFilter;
class VaelInputMap;
class VisBaseEntity_cl;
class VisLightSource_cl;
class VisParticleEffectFile_cl;
class XaitAsyncManager;
enum class VisLightType : int32_t;

// Things that can be blocked. Blocks nest: only the first push and the last pop have an effect.
enum class BlockKind : int32_t
{
  Input = 0,          // the player's control of the avatar
  Ai = 1,             // only counted here
  Gui = 2,            // interface and radar
  CameraManager = 3,  // the player's camera
  Borders = 4,        // cinematic bars
  AvatarMood = 5,     // only counted here
  Unused = 6
};
inline constexpr int kBlockKindCount = 7;

// How much of a running cutscene the player wants to skip.
enum class SkipRequest : int32_t
{
  None = 0,
  Step = 1,  // a short press skips the current step
  Whole = 2  // holding for a second skips until the player has control again
};

struct MissionGoal
{
  VString zoneName;  // "" means any zone
  hkvVec3 position;
};

// The game object: it owns the game's managers, updates them every frame and holds the state of the session. It exists
// from start-up to shutdown. Main thread only.
class VaelGame
{
public:
  VaelGame();
  ~VaelGame();
  bool Initialize();            // once, before any scene; reports and returns false on failure
  void Shutdown();              // with no scene loaded
  static VaelGame* Get();       // null before start and after shutdown
  bool m_IsPreloading = false;  // true while shared resources load; their textures stay at full resolution

  // Parts
  ComponentRegistry& GetComponents() const { return *m_Components; }
  JobList& GetJobs() const { return *m_Jobs; }
  GameEventDispatcher& GetEvents() const { return *m_Events; }
  DebugPrimitiveManager& GetDebugPrimitives() const { return *m_DebugPrimitives; }
  XaitAsyncManager& GetAsyncManager() const { return *m_AsyncManager; }
  CameraManager& GetCameraManager() const { return *m_CameraManager; }
  CoverFinder& GetCoverFinder() const { return *m_CoverFinder; }
  SelectionManager& GetSelectionManager() const { return *m_SelectionManager; }
  XPSystem& GetXPSystem() const { return *m_XPSystem; }
  SaveGames& GetSaves() const { return *m_Saves; }
  VaelInputMap* GetInputMap() const { return m_InputMap.get(); }                // may be null
  PlayGameMode* GetPlayGameMode() const;                                        // null while another mode is current
  GUIIngame* GetGUIIngame() const { return m_GUIIngame.get(); }                 // null before Initialize
  AwarenessRadar* GetAwarenessRadar() const { return m_AwarenessRadar.get(); }  // likewise
  Avatar* m_Avatar = nullptr;                                                   // set while one is initialised

  // Called after the entities and components have thought, while the world is running
  void Update();
  int32_t GetFrameCounter() const { return m_FrameCounter; }            // counts updates; never reset
  float GetPlayTime() const { return static_cast<float>(m_PlayTime); }  // seconds; saved
  void SetPlayTime(float seconds) { m_PlayTime = seconds; }

  // Player input
  void ProcessPlayInput();
  bool OpenMenuOnInput();          // the pause menu or the skill menu, if its control is pressed
  bool m_IsInputHeldBack = false;  // ignores input until the controls that closed a message are released
  SkipRequest m_SkipRequest = SkipRequest::None;
  bool m_IsSkipBlocked = false;                      // forces the request to None
  TutorialActionFilter* m_TutorialFilter = nullptr;  // the actions that a tutorial allows; not owned

  // Cheat menu
  void OpenCheatMenu();             // replaces an open one
  CheatMenu* GetCheatMenu() const;  // null unless one is open

  // Blocks
  void PushBlock(BlockKind kind);
  void PopBlock(BlockKind kind);
  void ChangeBlockCount(BlockKind kind, int change);  // changes only the count, which never falls below 0
  int GetBlockCount(BlockKind kind) const { return m_Blocks[static_cast<size_t>(kind)]; }
  bool IsBlocked(BlockKind kind) const { return GetBlockCount(kind) > 0; }

  // The player's camera follows the avatar while it is attached; no effect without an avatar
  void AttachPlayerCamera();
  void DetachPlayerCamera();

  // The mouse is captured while the count is above 0; every hold needs a release
  void HoldMouseCapture();
  void ReleaseMouseCapture();
  int m_InputCaptureCount = 0;

  // Maintained by the message boxes that are open
  bool guiModal = false;
  int modalCount = 0;

  // Blends the time scale from start to target over the given real seconds; 0 applies it immediately.
  void BlendTimeScale(float start, float target, float seconds);

  // Sound
  void UpdateSound();        // once a frame, in every mode: volumes, listener, sound manager
  void ApplySoundVolumes();  // from the settings
  void SyncSoundListener();  // while this is called again and again, the listener stays where the avatar stood

  // The cinematic dialogue: the conversation whose lines get subtitles. It belongs to the cutscene's root, and ends two
  // seconds after it was last held. The position is unset for voices without a place.
  bool CanUpgradeToCinematicDialog(const hkvVec3& position, Cutscene& cutscene);  // if so, it is upgraded already
  void UpgradeToCinematicDialog(const hkvVec3& position, Cutscene& cutscene);
  void HoldCinematicDialog(Cutscene& cutscene);
  bool IsCinematicDialog(Cutscene& cutscene) const;

  // Objects. The variables are a text "name=value;name=value".
  VSmartPtr<VisBaseEntity_cl> SpawnEntity(const char* className, const char* model, const hkvVec3& position,
                                          const char* variables = nullptr);  // null on failure
  // Disposed with its last reference.
  VisLightSource_cl* SpawnLight(const hkvVec3& position, VisLightType type, float radius);
  void SwitchLightOn(VisLightSource_cl* light);
  void SwitchLightOff(VisLightSource_cl* light);
  void SetLightGeometryState(const VisLightSource_cl* light, bool isOn);  // the glow of the lamp that is paired with it
  void PreloadParticleEffect(const char* fileName);                       // it stays loaded as long as the game runs

  // Named positions that the player is to reach; saved
  void UpdateMissionGoalPosition(const VString& name, const VString& zoneName, const hkvVec3& position);
  void RemoveMissionGoal(const VString& name);
  void RebuildMissionMarkers();  // of the goals of the current zone
  const std::map<VString, MissionGoal>& GetMissionGoals() const { return m_MissionGoals; }

  static void PdaCommand(const ConsoleArgs& args);  // "pda <text ID>" shows that page

  // Scene notifications from the application
  void OnSceneStarting(const VString& name);  // before its files are read; "folder/file"
  void OnSceneUnloaded();                     // resets all per-scene state
  VString m_SceneName;                        // "folder/file" without extension, as its caller spelled it
  VString m_SceneFolder;
  VString m_SceneBaseName;  // without folder
  VString m_StartStage;
  bool& m_ChallengeMode;  // that of the globals, so that the difficulty follows it

private:
  struct TimeScaleBlend
  {
    float start = 1.0f;
    float target = 1.0f;
    float duration = 0.0f;
    float elapsed = 0.0f;
    bool isActive = false;
  };

  struct CinematicDialog
  {
    int32_t cutscene = -1;  // instance number
    hkvVec3 position;
    float holdTime = 0.0f;  // seconds
  };

  void OnFirstBlockPushed(BlockKind kind);
  void OnLastBlockPopped(BlockKind kind);
  bool HoldsInputBack();
  bool OpenSkillRingOnInput();
  void ControlAvatar(Avatar& avatar, bool takesMovement);
  void SelectSkillOnInput(Avatar& avatar);
  void UpdateSkipRequest(float seconds);
  void UpdateTimeScale(float seconds);

  std::unique_ptr<XaitAsyncManager> m_AsyncManager;  // outlives the owners of jobs
  std::unique_ptr<ComponentRegistry> m_Components;
  std::unique_ptr<JobList> m_Jobs;
  std::unique_ptr<GameEventDispatcher> m_Events;
  std::unique_ptr<DebugPrimitiveManager> m_DebugPrimitives;
  std::unique_ptr<VaelInputMap> m_InputMap;
  std::unique_ptr<CameraManager> m_CameraManager;
  VSmartPtr<CoverFinder> m_CoverFinder;
  std::unique_ptr<SelectionManager> m_SelectionManager;
  std::unique_ptr<XPSystem> m_XPSystem;
  std::unique_ptr<SaveGames> m_Saves;
  std::unique_ptr<GUIIngame> m_GUIIngame;
  std::unique_ptr<AwarenessRadar> m_AwarenessRadar;
  std::unique_ptr<CheatMenu> m_CheatMenu;

  int32_t m_FrameCounter = 0;
  double m_PlayTime = 0.0;
  std::array<int, kBlockKindCount> m_Blocks{};
  float m_SkipHeldTime = 0.0f;  // seconds
  TimeScaleBlend m_TimeScaleBlend;
  float m_ListenerHoldTime = 0.0f;  // seconds until the listener returns to the camera
  hkvVec3 m_HeldListenerPosition;
  CinematicDialog m_CinematicDialog;
  std::map<VString, MissionGoal> m_MissionGoals;
  std::vector<VSmartPtr<VisParticleEffectFile_cl>> m_PreloadedEffects;
};

extern float MovementInputBlockTime;  // seconds for which movement input is ignored
extern bool g_homoSuperior;           // the avatar takes no damage
extern bool g_drawPhonemDebug;        // shows lip-sync data on the screen

VisLightSource_cl* FindLightForEntity(const VisBaseEntity_cl* entity);  // the light paired with a lamp entity, or null
VString SplitPathAtSeparator(const VString& sceneName);                 // removes the leading folder

void RegisterGameConsole();  // commands and switches of the game object
