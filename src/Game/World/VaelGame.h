#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Game/World/GameHolds.h"

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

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

// The game object. It owns the game's managers, updates them in every frame and stores the state of the session. It
// exists from the start of the program to its end. Main thread only.
class VaelGame
{
public:
  VaelGame();
  ~VaelGame();
  bool Initialize();            // call this once, before any scene; reports errors and returns false on failure
  void Shutdown();              // call this when no scene is loaded
  static VaelGame* Get();       // null before the start and after Shutdown
  bool m_IsPreloading = false;  // true while shared resources load; their textures stay at full resolution

  // Managers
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
  PlayGameMode* GetPlayGameMode() const;                                        // null while another mode is active
  GUIIngame* GetGUIIngame() const { return m_GUIIngame.get(); }                 // null before Initialize
  AwarenessRadar* GetAwarenessRadar() const { return m_AwarenessRadar.get(); }  // null before Initialize
  Avatar* m_Avatar = nullptr;                                                   // null unless an avatar is initialised

  // Call this in every frame while the world is running, after the entities and components have been updated.
  void Update();
  int32_t GetFrameCounter() const { return m_FrameCounter; }            // number of updates, never reset
  float GetPlayTime() const { return static_cast<float>(m_PlayTime); }  // in seconds; stored in saved games
  void SetPlayTime(float seconds) { m_PlayTime = seconds; }

  // Player input
  void ProcessPlayInput();
  bool OpenMenuOnInput();  // opens the pause menu or the skill menu if the player presses its control
  SkipRequest m_SkipRequest = SkipRequest::None;
  bool m_IsSkipBlocked = false;                      // disables skipping
  void IgnoreHeldSkip();                             // a control that is held now skips nothing any more
  TutorialActionFilter* m_TutorialFilter = nullptr;  // limits the actions during a tutorial; not owned

  // Cheat menu
  void OpenCheatMenu();             // replaces an open menu
  CheatMenu* GetCheatMenu() const;  // null unless the menu is open

  // Blocks. GameBlock calls the first two functions, so that each block is removed once.
  void PushBlock(BlockKind kind);
  void PopBlock(BlockKind kind);
  int GetBlockCount(BlockKind kind) const { return m_Blocks[static_cast<size_t>(kind)]; }
  bool IsBlocked(BlockKind kind) const { return GetBlockCount(kind) > 0; }

  // While the player's camera is attached, it follows the avatar. These functions do nothing if there is no avatar.
  void AttachPlayerCamera();
  void DetachPlayerCamera();

  int m_InputCaptureCount = 0;  // how many MouseHolds capture the mouse

  // Set by open message boxes
  bool guiModal = false;
  int modalCount = 0;

  // Changes the time scale from start to target over the given time, in real seconds; 0 applies the target at once.
  void BlendTimeScale(float start, float target, float seconds);

  // Sound
  void UpdateSound();        // call this once a frame in every mode; updates volumes, listener and sound manager
  void ApplySoundVolumes();  // takes the volumes from the settings
  // Keeps the listener at the avatar for two seconds; repeated calls extend the time.
  void SyncSoundListener();

  // The cinematic dialogue is the conversation whose lines get subtitles. It belongs to a root cutscene and ends two
  // seconds after the last call of HoldCinematicDialog. The position is unset for voices without a position.
  bool CanUpgradeToCinematicDialog(const hkvVec3& position) const;  // true near the present cinematic dialogue
  void UpgradeToCinematicDialog(const hkvVec3& position, Cutscene& cutscene);
  void HoldCinematicDialog(Cutscene& cutscene);
  bool IsCinematicDialog(Cutscene& cutscene) const;

  // Objects. Variables are given as "name=value;name=value".
  VSmartPtr<VisBaseEntity_cl> SpawnEntity(const char* className, const char* model, const hkvVec3& position,
                                          const char* variables = nullptr);  // null on failure
  // The light is deleted with its last reference.
  VisLightSource_cl* SpawnLight(const hkvVec3& position, VisLightType type, float radius);
  void SwitchLightOn(VisLightSource_cl* light);
  void SwitchLightOff(VisLightSource_cl* light);
  // Switches the glow of the lamp that belongs to the light.
  void SetLightGeometryState(const VisLightSource_cl* light, bool isOn);
  void PreloadParticleEffect(const char* fileName);  // keeps the effect loaded until the program ends

  // Positions that the player must reach. They have names and are stored in saved games.
  void UpdateMissionGoalPosition(const VString& name, const VString& zoneName, const hkvVec3& position);
  void RemoveMissionGoal(const VString& name);
  void RebuildMissionMarkers();  // shows the goals of the current zone
  const std::map<VString, MissionGoal>& GetMissionGoals() const { return m_MissionGoals; }

  static void PdaCommand(const ConsoleArgs& args);  // "pda <text ID>" shows the text

  // Called by the application when the scene changes
  void OnSceneStarting(const VString& name);            // called before the scene's files are read, with "folder/file"
  void OnSceneUnloaded();                               // resets everything that belongs to the scene
  int GetSceneNumber() const { return m_SceneNumber; }  // changes when a scene is unloaded
  VString m_SceneName;                                  // "folder/file" without extension, in the caller's spelling
  VString m_SceneFolder;
  VString m_SceneBaseName;  // without the folder
  VString m_StartStage;
  bool& m_ChallengeMode;  // refers to the globals' variable, which also affects the difficulty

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
    int32_t cutscene = -1;  // instance number of the root cutscene
    hkvVec3 position;
    float holdTime = 0.0f;  // in seconds
  };

  void OnFirstBlockPushed(BlockKind kind);
  void OnLastBlockPopped(BlockKind kind);
  bool OpenSkillRingOnInput();
  void ControlAvatar(Avatar& avatar, bool takesMovement);
  void SelectSkillOnInput(Avatar& avatar);
  void UpdateSkipRequest(float seconds);
  void UpdateTimeScale(float seconds);

  std::unique_ptr<XaitAsyncManager> m_AsyncManager;  // must outlive the owners of jobs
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
  int m_SceneNumber = 0;
  std::array<int, kBlockKindCount> m_Blocks{};
  float m_SkipHeldTime = 0.0f;  // in seconds
  TimeScaleBlend m_TimeScaleBlend;
  float m_ListenerHoldTime = 0.0f;  // seconds until the listener returns to the camera
  CinematicDialog m_CinematicDialog;
  std::map<VString, MissionGoal> m_MissionGoals;
  std::vector<VSmartPtr<VisParticleEffectFile_cl>> m_PreloadedEffects;
};

extern float MovementInputBlockTime;  // remaining seconds during which movement input is ignored
extern bool g_homoSuperior;           // the avatar takes no damage
extern bool g_drawPhonemDebug;        // shows lip-sync data on the screen

// Returns the light that belongs to a lamp, or null.
VisLightSource_cl* FindLightForEntity(const VisBaseEntity_cl* entity);
VString SplitPathAtSeparator(const VString& sceneName);  // removes the leading folder

void RegisterGameConsole();  // registers the commands and variables of the game object
