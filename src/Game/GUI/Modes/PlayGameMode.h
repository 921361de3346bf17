#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/GUI/GameMode.h"

class VisScreenMask_cl;

// The mode in which the game is played: the world advances, the HUD shows and the player's input drives the avatar. It
// also owns the cinematic letterbox and the blinding flash of a grenade.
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

  // Letterbox. The bars slide for 1.5 seconds and turn round wherever they are.
  void ShowLetterbox();
  void HideLetterbox();
  float GetLetterboxHeight() const { return m_BarHeight * m_BarFraction; }  // of one bar at present, in pixels

  // Overexposes the picture fully for half of the duration, then eases out. The strength runs from 0 to 255.
  void StartFlashEffect(float strength, float seconds);
  bool IsFlashing() const { return m_FlashDuration > 0.0f; }

  // The mode holds the mouse capture while it is current, unless a dialogue choice needs the cursor.
  void SetMouseHoldWanted(bool isWanted);

private:
  enum class LetterboxState
  {
    Hidden,
    SlidingIn,
    SlidingOut,
    Shown
  };
  // The tone mapper's values before a flash.
  struct SavedExposure
  {
    hkvVec4 bloomParameters;
    bool isOnlyEmissive = false;
    bool isAutomatic = false;
    float minimum = 0.0f;
    float maximum = 0.0f;
  };

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the GUI geometry changes, or the scene ends
  void OnSceneUnload();

  void CreateLetterboxBars();
  void UpdateLetterbox(float seconds);
  void WidenView();
  void PlaceLetterboxBars();
  void UpdateFlashEffect(float seconds);
  void SetMouseHoldTaken(bool isTaken);

  VSmartPtr<VisScreenMask_cl> m_TopBar;  // both null while another mode is current
  VSmartPtr<VisScreenMask_cl> m_BottomBar;
  LetterboxState m_LetterboxState = LetterboxState::Hidden;
  float m_BarHeight = 25.0f;           // pixels, when fully shown
  float m_BarFraction = 0.0f;          // 0 hidden .. 1 shown
  float m_FovBeforeLetterbox = 90.0f;  // degrees, horizontal
  float m_FovOfLetterbox = 90.0f;      // as it was last requested here

  SavedExposure m_SavedExposure;
  float m_FlashFactor = 0.0f;
  float m_FlashDuration = 0.0f;  // seconds; 0 while no flash runs
  float m_FlashElapsed = 0.0f;

  bool m_IsMouseHoldWanted = true;
  bool m_IsMouseHoldTaken = false;
};
