#pragma once

#include "Engine/Base/App.h"
#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/App/Campaign.h"

#include <cstdint>
#include <memory>

class GameModeManager;
class IVGUIContext;
class InferredRenderingSystem;
class LoadingScreen;
class RenderSetup;
class ShaderExamples;
class TextureStreamingManager;
class VaelGame;
class ZoneSceneManager;
class vPhysXModule;
struct ListedDisplayMode;

// The application: it runs the frames, changes scenes and sets up the display. Main thread only.
class VaelApp : public VisionApp_cl
{
public:
  VaelApp();
  ~VaelApp() override;

  // Life
  bool Initialize() override;  // opens window, input and display; returns false if there is nothing to draw on
  bool StartGame();            // creates the game object and the game modes; reports and returns false on failure
  void ShowIntroAndTitle();
  void DeInitialize() override;

  // Frame
  bool Run() override;    // returns false to end the loop
  bool RunNestedFrame();  // for code that waits for a video; this frame streams no zones and doesn't change the scene
  void OnUpdateScene() override;
  void Render() override;
  // Never reset; compare it to do something only once a frame.
  uint32_t GetFrameNumber() const { return m_FrameNumber; }
  float GetAverageFrameTime() const { return m_AverageFrameTime; }  // milliseconds
  bool m_IsCameraCut = false;  // stays true for the rest of the frame in which it was set and for the whole next frame
  bool IsPictureHeld() const { return m_HeldPictures > 0; }  // the screen still shows the view before a cut

  // Set these members to request a scene change. They are used and cleared at the end of the frame.
  VString m_NextScene;      // kNoScene returns to the title screen
  VString m_NextLevel;      // starts a campaign level from the beginning; replaces m_NextScene
  VString m_NextVideo;      // played during the scene change
  int m_NextModeIndex = 0;  // game mode in the new scene
  bool m_ShowCreditsOnMainMenu = false;
  bool m_CarryAvatarProgress = false;
  static constexpr const char* kNoScene = "<noscene>";
  void RequestScene(const VString& name, int modeIndex);  // requests a change without a video
  void RequestLevel(const VString& id, const VString& video, int modeIndex);

  // Scenes
  VString m_StartScene;  // "" to begin with the title screen
  void PerformSceneChange();
  // Leaves the current game mode, loads the scene, and enters the given mode (a GameModeIndex). On failure, prints a
  // warning, unloads everything, shows the main menu and returns false.
  bool LoadScene(const VString& name, int modeIndex = 0);
  void UnloadScene();  // no effect if there is no scene
  void OnLoadSceneStatus(int status, float progress, const char* text) override;
  bool IsSceneLoaded() const { return m_IsSceneLoaded; }
  bool MayStartJobs() const;       // false while there is no scene or the loading screen is open
  VisCallback_cl m_OnSceneUnload;  // triggered at the beginning of an unload, while all objects still exist

  // Loading screen
  bool IsLoadingScreenShowing() const;  // true from its opening until it begins to fade out
  float GetLoadingScreenFade() const;   // 1 while it is open, 0 after it has closed
  void CloseLoadingScreen();            // starts the fade-out; no effect if it isn't open
  // Draws a whole picture; also called outside of frames, and while the first frame of a scene is drawn.
  void RenderLoadingScreen();
  // Keeps the loading screen open after loading, until the avatar or a cutscene clears this flag.
  bool m_HoldsLoadingScreen = false;

  // Campaign
  void LoadCampaign() { m_Campaign.Load(); }
  // True when downloadable levels were added or removed; cleared by the menu that reloads the campaign. Intended for
  // platforms that install levels while the game runs; nothing sets it on this one.
  bool m_IsCampaignChanged = false;
  std::vector<CampaignLevel> GetCampaignLevels() { return m_Campaign.GetLevels(); }
  // Null if there is none.
  const CampaignLevel* FindCampaignLevel(std::string_view id) { return m_Campaign.FindLevel(id); }
  const CampaignLevel* FindCampaignLevelForScene(std::string_view name) { return m_Campaign.FindLevelForScene(name); }
  static bool AccessLevelProgress(std::string_view key, LevelProgress& progress, bool write)
  {
    return Campaign::AccessLevelProgress(key, progress, write);
  }

  // Sets the field of view in degrees from the next picture on. If one angle is 0, it is calculated from the other one
  // and the aspect ratio. Renderer nodes only read this value.
  void RequestFieldOfView(float horizontal, float vertical = 0.0f) { m_FieldOfView = {horizontal, vertical}; }
  const hkvVec2& GetRequestedFieldOfView() const { return m_FieldOfView; }

  // Display
  RenderSetup& GetRenderSetup() { return *m_RenderSetup; }
  std::vector<InferredRenderingSystem*> GetRendererNodes() const;  // one for each eye; empty without a window
  int GetScreenWidth() const;                                      // in pixels
  int GetScreenHeight() const;
  static std::vector<ListedDisplayMode> ListDisplayModes();
  void OnGraphicSettingsChanged(bool reinitializeDevice, bool reinitializeRendering);
  bool AllowsHardwareCursor() const;
  IVGUIContext* GetGUIContext() const { return m_GuiContext; }  // the main context; null before StartGame
  void UpdateGuiGeometry();
  VisCallback_cl m_OnGuiChanged;
  int m_PlayGuiFlag = 0;                   // 1 while the player sees the game's HUD; selects the GUI layout
  void SetPlayGuiFlag(bool isPlayScreen);  // updates the GUI geometry if the flag changes

  void SetBrightness(float brightness);  // 0 to 2; 1 is neutral
  void SetGamma(float gamma);            // 2.2 is neutral
  float GetGamma() const;

protected:
  virtual bool HasWorld() const { return m_IsSceneLoaded; }  // overridden by tests, which run objects without a scene

private:
  struct SceneRequest;

  void StartTextureStreaming();

  // Interface
  void StartGui();
  void UpdateGui();
  void ShutDownGui();
  void OpenLoadingScreen(const VString& sceneName);
  void UpdateLoadingScreen();

  // Frame
  bool IsWorldRunning() const;
  void DoProcessInputStep();
  void RenderFirstPicture();
  void EndGameOfDeadAvatar();
  void RunRenderThink();
  void UpdateWorld();
  void RenderNode();
  void RenderWithoutScene();
  void HoldPictureAtCut();
  void UpdateTimers();
  void MeasureFrame();
  void QuitAtFrameLimit();

  // Display
  void CreateRenderer();
  void FollowScreenSize();

  // Scenes
  SceneRequest TakeSceneRequest();
  // Returns when the video has ended; the video mode is still active then.
  void PlaySkippableVideo(const VString& name);
  void EnterRequestedMode(const SceneRequest& request);
  VString BeginLevel(const VString& id);
  void BeginScene();
  void EndWorld();

  const std::unique_ptr<RenderSetup> m_RenderSetup;
  std::unique_ptr<TextureStreamingManager> m_TextureStreaming;  // null without a window
  std::unique_ptr<GameModeManager> m_GameModes;                 // null until StartGame
  std::unique_ptr<vPhysXModule> m_Physics;
  VSmartPtr<IVGUIContext> m_GuiContext;
  const std::unique_ptr<LoadingScreen> m_LoadingScreen;
  std::unique_ptr<VaelGame> m_Game;
  std::unique_ptr<ZoneSceneManager> m_SceneManager;  // null if there is no scene
  Campaign m_Campaign;
  hkvVec2 m_FieldOfView{90.0f, 0.0f};
  uint32_t m_FrameNumber = 0;
  int m_FrameDepth = 0;    // greater than 1 in a nested frame
  int m_LoadDepth = 0;     // nesting depth of scene loads
  int m_HeldPictures = 0;  // pictures that are drawn, but not shown, from this one on
  int m_LastCut = -1;      // GetLastTeleportedFrame of the main camera in the last frame
  float m_AverageFrameTime = 0.0f;
  double m_LastFrameEnd = 0.0;          // time of VGetClock
  std::pair<int, int> m_GuiScreenSize;  // size in pixels at the last UpdateGuiGeometry
  int m_RunElement;                     // profiling element id
  bool m_IsSceneLoaded = false;
  bool m_NeedsShaderExamples = false;                // the next picture must contain shader examples
  std::unique_ptr<ShaderExamples> m_ShaderExamples;  // only exists during a scene's first frame
};

VaelApp* GetVaelApp();  // null before start-up and after shutdown
