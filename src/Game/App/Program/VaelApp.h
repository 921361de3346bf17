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
  bool Run() override;    // false ends the loop
  bool RunNestedFrame();  // for code that waits for a video: the frame streams no zones and changes no scene
  void OnUpdateScene() override;
  void Render() override;
  uint32_t GetFrameNumber() const { return m_FrameNumber; }  // never reset; compare it to do something once a frame
  float GetAverageFrameTime() const { return m_AverageFrameTime; }  // milliseconds
  bool m_IsCameraCut = false;  // once set, it stays true for the rest of this frame and all of the next

  // Set these to request a scene change. They are consumed and cleared at the end of the frame.
  VString m_NextScene;      // kNoScene goes back to the title
  VString m_NextLevel;      // starts a campaign level afresh, instead of m_NextScene
  VString m_NextVideo;      // played during the change
  int m_NextModeIndex = 0;  // game mode in the new scene
  bool m_ShowCreditsOnMainMenu = false;
  bool m_CarryAvatarProgress = false;
  static constexpr const char* kNoScene = "<noscene>";
  void RequestScene(const VString& name, int modeIndex);  // without a video
  void RequestLevel(const VString& id, const VString& video, int modeIndex);

  // Scenes
  VString m_StartScene;  // "" starts at the title screen
  void PerformSceneChange();
  // Leaves the current game mode, loads, and enters the given mode (a GameModeIndex). False after a warning: nothing
  // of the scene is left then, and the main menu is shown.
  bool LoadScene(const VString& name, int modeIndex = 0);
  void UnloadScene();  // no effect without one
  void OnLoadSceneStatus(int status, float progress, const char* text) override;
  bool IsSceneLoaded() const { return m_IsSceneLoaded; }
  bool MayStartJobs() const;       // asynchronous jobs wait for the scene and for the end of the loading screen
  VisCallback_cl m_OnSceneUnload;  // raised first during an unload, while all objects still exist

  // Loading screen
  bool IsLoadingScreenShowing() const;  // open and not yet fading out
  float GetLoadingScreenFade() const;   // 1 while it is open, 0 once it is gone
  void CloseLoadingScreen();            // fades it out; no effect without one
  void RenderLoadingScreen();           // a whole picture, outside the frames and during a scene's first one
  bool m_HoldsLoadingScreen = false;    // keeps it open in the loaded scene, until the avatar or a cutscene clears it

  // Campaign
  void LoadCampaign() { m_Campaign.Load(); }
  bool m_IsCampaignChanged = false;  // downloadable levels came or went; the menu that reloads the campaign clears it
  std::vector<CampaignLevel> GetCampaignLevels() { return m_Campaign.GetLevels(); }
  const CampaignLevel* FindCampaignLevel(std::string_view id) { return m_Campaign.FindLevel(id); }  // or null
  const CampaignLevel* FindCampaignLevelForScene(std::string_view name) { return m_Campaign.FindLevelForScene(name); }
  static bool AccessLevelProgress(std::string_view key, LevelProgress& progress, bool write)
  {
    return Campaign::AccessLevelProgress(key, progress, write);
  }

  // Field of view of the next pictures, in degrees; 0 derives an angle from the other one and the aspect ratio.
  // Renderer nodes receive it and never write it.
  void RequestFieldOfView(float horizontal, float vertical = 0.0f) { m_FieldOfView = {horizontal, vertical}; }
  const hkvVec2& GetRequestedFieldOfView() const { return m_FieldOfView; }

  // Display
  RenderSetup& GetRenderSetup() { return *m_RenderSetup; }
  std::vector<InferredRenderingSystem*> GetRendererNodes() const;  // one for each eye; empty without a window
  int GetScreenWidth() const;                                      // pixels
  int GetScreenHeight() const;
  static std::vector<ListedDisplayMode> ListDisplayModes();
  void OnGraphicSettingsChanged(bool reinitializeDevice, bool reinitializeRendering);
  bool AllowsHardwareCursor() const;
  IVGUIContext* GetGUIContext() const { return m_GuiContext; }  // the main one; null before StartGame
  void UpdateGuiGeometry();
  VisCallback_cl m_OnGuiChanged;
  int m_PlayGuiFlag = 0;                   // 1 while a play screen is shown; selects the GUI layout
  void SetPlayGuiFlag(bool isPlayScreen);  // updates the GUI geometry if the flag changes

  void SetBrightness(float brightness);  // 0 to 2, neutral 1
  void SetGamma(float gamma);            // neutral 2.2
  float GetGamma() const;

protected:
  virtual bool HasWorld() const { return m_IsSceneLoaded; }  // tests run objects without a scene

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
  void UpdateTimers();
  void MeasureFrame();
  void QuitAtFrameLimit();

  // Display
  void CreateRenderer();
  void FollowScreenSize();

  // Scenes
  SceneRequest TakeSceneRequest();
  void PlaySkippableVideo(const VString& name);  // returns when it has ended, still in the video mode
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
  std::unique_ptr<ZoneSceneManager> m_SceneManager;  // null between scenes
  Campaign m_Campaign;
  hkvVec2 m_FieldOfView{90.0f, 0.0f};
  uint32_t m_FrameNumber = 0;
  int m_FrameDepth = 0;  // greater than 1 in a nested frame
  int m_LoadDepth = 0;   // nesting depth of scene loads
  float m_AverageFrameTime = 0.0f;
  double m_LastFrameEnd = 0.0;          // on VGetClock
  std::pair<int, int> m_GuiScreenSize;  // pixels, at the last UpdateGuiGeometry
  int m_RunElement;                     // profiling element id
  bool m_IsSceneLoaded = false;
  bool m_NeedsShaderExamples = false;                // in the next picture
  std::unique_ptr<ShaderExamples> m_ShaderExamples;  // only during a scene's first frame
};

VaelApp* GetVaelApp();  // null before start-up and after shutdown
