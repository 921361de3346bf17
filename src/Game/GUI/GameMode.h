#pragma once

#include "Engine/Scene/TypedEngineObject.h"

// A screen or state of the game, such as the title screen, play, the pause menu or a video. At most one mode is
// current. GameModeManager creates each mode once and keeps it until shutdown, so OnEnter and OnLeave must reset
// temporary state.
class GameMode : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  // Times for GetSecondsToNotice
  static constexpr float kSecondsToNoticeText = 0.4f;
  static constexpr float kSecondsToNoticeResult = 1.0f;  // the player may still be fighting

  // Called in each frame, in this order. If the mode changes, the new mode gets the remaining calls of the frame.
  virtual void ProcessInput() = 0;  // not called while a message box is open
  virtual void PreThink() {}
  virtual void Update() = 0;             // called after the entities and components were updated
  virtual void ParallelRenderThink() {}  // only called in play mode, immediately before the frame is rendered

  // Switching
  virtual void OnEnter() {}                    // the mode is the current one already
  virtual void OnLeave(GameMode* /*next*/) {}  // the mode is still the current one; next may be null

  // Screens that open by themselves ignore all presses for this time, because these are still meant for the game.
  virtual float GetSecondsToNotice() const { return 0.0f; }

  // True if the mode calls VaelGame::Update. In all other modes, entities, physics and particles stand still.
  virtual bool RunsWorld() const { return false; }
};
