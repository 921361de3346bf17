#pragma once

#include "Engine/Base/App.h"
#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <vector>

class Settings;
struct VVideoMode;

// A picture size that the options offer.
struct ListedDisplayMode
{
  int width = 0;
  int height = 0;
  int refreshRate = 0;
  VString name;
};

// The program as the engine sees it: it runs the frames, changes the scenes and sets up the display. Main thread only.
class VaelApp : public VisionApp_cl
{
public:
  VaelApp();

  // Life
  bool Initialize() override;  // window, input and display; false when there is nothing to draw on
  bool StartGame();            // the game behind the first screen; false after a report
  void DeInitialize() override;

  // Frame
  bool Run() override;  // also called inside a frame, by whoever waits for a film; see there
  void OnUpdateScene() override;
  void Render() override;
  uint32_t GetFrameNumber() const { return m_FrameNumber; }  // never reset; steps of once a frame compare with it
  float GetAverageFrameTime() const { return m_AverageFrameTime; }  // milliseconds
  bool m_IsCameraCut = false;  // set in a frame, it holds for the rest of it and the whole next one

  // The next scene. Whoever asks for a change writes these; the end of the frame takes and clears them all.
  VString m_NextScene;      // kNoScene goes back to the title
  VString m_NextLevel;      // a level of the campaign, in place of a scene
  VString m_NextVideo;      // covers the change
  int m_NextModeIndex = 0;  // the game mode in the new scene
  bool m_ShowCreditsOnMainMenu = false;
  bool m_CarryAvatarProgress = false;
  static constexpr const char* kNoScene = "<noscene>";

  // Scenes
  VString m_StartScene;  // the first one; "" shows the title
  void PerformSceneChange();
  void OnLoadSceneStatus(int status, float progress, const char* text) override;
  bool IsSceneLoaded() const { return m_IsSceneLoaded; }
  VisCallback_cl m_OnSceneUnload;  // first thing of an unload, while everything still lives

  // Field of view that is asked for, in degrees; 0 follows from the other and the picture's shape.
  float m_FovX = 90.0f;
  float m_FovY = 0.0f;

  // Display
  int GetScreenWidth() const;  // pixels
  int GetScreenHeight() const;
  static std::vector<ListedDisplayMode> ListDisplayModes();
  static std::vector<ListedDisplayMode> ListDisplayModes(const std::vector<VVideoMode>& adapterModes);
  void OnGraphicSettingsChanged(bool reinitializeDevice, bool reinitializeRendering);
  void UpdateGuiGeometry();
  VisCallback_cl m_OnGuiChanged;
  int m_PlayGuiFlag = 0;  // 1 while a play screen is up: the layout of the interface

  void SetBrightness(float brightness);  // 0 to 2, neutral 1
  void SetGamma(float gamma);            // neutral 2.2
  float GetGamma() const;

private:
  // Frame
  void DoProcessInputStep();
  void UpdateTimers();
  void QuitAtFrameLimit();

  // Scenes
  struct SceneRequest;
  void RequestStartScene();
  SceneRequest TakeSceneRequest();
  bool LoadScene(const VString& name);
  void UnloadScene();

  uint32_t m_FrameNumber = 0;
  int m_FrameDepth = 0;  // above 1 inside another frame
  float m_AverageFrameTime = 0.0f;
  double m_LastFrameClock = 0.0;
  int m_RunElement;  // profiling
  bool m_IsSceneLoaded = false;
};

VaelApp* GetVaelApp();  // null before its start and after its end
Settings& GetSettings();

// 0 gives the mouse to the game, 1 shows a free cursor for the interface. Dialogs put the old mode back.
void ApplyMouseMode(int mode);
int GetMouseMode();

int GetStereoModeSetting();  // 0 none, 1 to 6 the stereo pictures, 7 a head-mounted display

// What the tone mapping takes for the option's value.
float GetToneMappingBrightness(float brightness);
