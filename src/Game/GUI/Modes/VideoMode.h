#pragma once

#include "Engine/Media/Video/VideoEngineRenderer.h"
#include "Game/GUI/GameMode.h"

#include <deque>

class VDialog;
class VGUIMainContext;
class VisScreenMask_cl;

// Plays a queue of full-screen videos with subtitles. Callers switch to the mode, set m_IsSkippable, queue videos, call
// PlayQueue, and switch to the next mode.
class VideoMode : public GameMode
{
  V_DECLARE_CLASS

public:
  VideoMode();
  ~VideoMode() override;

  // Mode
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  // Playback
  void QueueVideo(std::string_view name);  // "intro" or "Video/intro.wmv"; no effect while videos are switched off
  void PlayNextVideo();
  void PlayQueue();  // runs frames until the last video has ended, the mode is left or the program quits
  const std::deque<VString>& GetQueue() const { return m_Queue; }        // paths
  VideoEngineRenderer* GetRenderer() const { return m_Renderer.get(); }  // null without an open video

  // Subtitles, in the language of the voices. They are shared by the whole process.
  static void LoadSubtitles();  // no effect once some are loaded
  static void UnloadSubtitles();
  static VString GetSubtitle(std::string_view videoName, float time);  // at milliseconds; empty for none

  bool m_IsSkippable = false;         // cleared on entering
  bool m_PromptsBeforeBack = true;    // else "back" skips at once; set on leaving
  bool m_WasSkippedByPlayer = false;  // never cleared

private:
  void OpenDialog();
  void CreatePicture();
  void PlacePicture();
  void ShowHintForDevice();
  bool ReadSkipRequest();
  void ShowSkipPrompt(bool show);

  std::deque<VString> m_Queue;
  std::unique_ptr<VideoEngineRenderer> m_Renderer;
  VString m_VideoName;  // of the playing video, without folder and extension

  VSmartPtr<VisScreenMask_cl> m_Backdrop;  // hides the scene beside the picture
  VSmartPtr<VisScreenMask_cl> m_Picture;
  VSmartPtr<VGUIMainContext> m_Context;
  VSmartPtr<VDialog> m_Dialog;

  bool m_IsSkipArmed = false;  // the very first skippable frame only sets this
  bool m_IsInputHeld = false;  // since the previous frame
  bool m_IsPromptShown = false;
  float m_PromptTime = -1.0f;  // seconds until the prompt hides itself
};

// The largest rectangle with the source's aspect ratio that is centred in the target.
VVideoRect FitAspectRect(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight);
