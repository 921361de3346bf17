#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/GUI/GameMode.h"
#include "Game/World/GameHolds.h"

class VDialog;
class VisScreenMask_cl;

// The mode in which the game is played: the world runs, the HUD is visible and the player controls the avatar. It also
// owns the letterbox of cutscenes and the flash effect of grenades.
class PlayGameMode : public GameMode, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  PlayGameMode();
  ~PlayGameMode() override;

  // Game mode
  void ProcessInput() override;
  void Update() override;
  void ParallelRenderThink() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  bool RunsWorld() const override { return true; }

  // Letterbox. The bars need 1.5 seconds to appear or disappear, and can reverse at any time.
  void ShowLetterbox();
  void HideLetterbox();
  float GetLetterboxHeight() const { return m_BarHeight * m_BarFraction; }  // current height of one bar in pixels

  // Overexposes the picture. The effect is at its maximum for the first half of the duration, and then fades out. The
  // strength is 0 to 255.
  void StartFlashEffect(float strength, float seconds);

  // While this mode is current, it captures the mouse, except for dialogue choices, which need the cursor.
  void SetMouseHoldWanted(bool isWanted);

private:
  enum class LetterboxState
  {
    Hidden,
    SlidingIn,
    SlidingOut,
    Shown
  };
  // Values of the tone mapper before a flash.
  struct SavedExposure
  {
    hkvVec4 bloomParameters;
    bool isOnlyEmissive = false;
    bool isAutomatic = false;
    float minimum = 0.0f;
    float maximum = 0.0f;
  };

  // Called when the GUI geometry changes or the scene is unloaded.
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void OnSceneUnload();

  void CreateLetterboxBars();
  void UpdateLetterbox(float seconds);
  void WidenView();
  void PlaceLetterboxBars();
  void UpdateFlashEffect(float seconds);

  VSmartPtr<VisScreenMask_cl> m_TopBar;  // both bars are null while another mode is current
  VSmartPtr<VisScreenMask_cl> m_BottomBar;
  LetterboxState m_LetterboxState = LetterboxState::Hidden;
  float m_BarHeight = 25.0f;           // full height in pixels
  float m_BarFraction = 0.0f;          // 0 hidden .. 1 shown
  float m_FovBeforeLetterbox = 90.0f;  // horizontal field of view in degrees
  float m_FovOfLetterbox = 90.0f;      // last value that the letterbox has requested

  SavedExposure m_SavedExposure;
  float m_FlashFactor = 0.0f;
  float m_FlashDuration = 0.0f;  // 0 if there is no flash
  float m_FlashElapsed = 0.0f;

  bool m_IsMouseHoldWanted = true;
  MouseHold m_MouseHold;
};
