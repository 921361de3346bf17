#pragma once

#include "Engine/Media/Video/VideoEngineRenderer.h"
#include "Game/GUI/GameMode.h"
#include "Game/World/GameHolds.h"

#include <deque>

class VDialog;
class VGUIMainContext;
class VisScreenMask_cl;

// Plays a sequence of full-screen videos with subtitles. Callers switch to this mode, set m_IsSkippable, queue the
// videos, call PlayQueue, and then switch to the next mode.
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
  void QueueVideo(std::string_view name);  // takes "intro" or "Video/intro.wmv"; no effect if videos are disabled
  void PlayNextVideo();
  void PlayQueue();  // runs frames until the last video has ended, the mode is left, or the program quits
  const std::deque<VString>& GetQueue() const { return m_Queue; }        // paths of the videos
  VideoEngineRenderer* GetRenderer() const { return m_Renderer.get(); }  // null if no video is open

  // Subtitles, in the language of the voices. All videos share them.
  static void LoadSubtitles();  // no effect if they are loaded already
  static void UnloadSubtitles();
  // Time in milliseconds; returns "" if there is none.
  static VString GetSubtitle(std::string_view videoName, float time);

  bool m_IsSkippable = false;         // reset when the mode is entered
  bool m_PromptsBeforeBack = true;    // if false, the back command skips immediately; set to true when the mode is left
  bool m_WasSkippedByPlayer = false;  // never reset

private:
  void OpenDialog();
  void CreatePicture();
  void PlacePicture();
  void ShowHintForDevice();
  bool ReadSkipRequest();
  void ShowSkipPrompt(bool show);

  std::deque<VString> m_Queue;
  std::unique_ptr<VideoEngineRenderer> m_Renderer;
  VString m_VideoName;  // name of the current video, without folder and extension

  VSmartPtr<VisScreenMask_cl> m_Backdrop;  // covers the scene next to the video
  VSmartPtr<VisScreenMask_cl> m_Picture;
  VSmartPtr<VGUIMainContext> m_Context;
  VSmartPtr<VDialog> m_Dialog;

  // Set in the first frame in which a video can be skipped; skipping is possible from the next frame on.
  bool m_IsSkipArmed = false;
  bool m_IsInputHeld = false;  // an input is held since the previous frame
  bool m_IsPromptShown = false;
  MouseHold m_MouseHold;       // not while the prompt is shown, so that the player can click it
  float m_PromptTime = -1.0f;  // seconds until the prompt disappears
};

// Returns the largest centred rectangle in the target with the aspect ratio of the source.
VVideoRect FitAspectRect(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight);
