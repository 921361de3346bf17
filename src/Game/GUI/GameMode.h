#pragma once

#include "Engine/Scene/TypedEngineObject.h"

// One screen or flow of the game: the title, play, the pause menu, a video. Exactly one mode is current. Modes are
// created once by the GameModeManager and live until shutdown, so OnEnter and OnLeave reset per-visit state.
class GameMode : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  // Frame hooks, in calling order. A switch takes effect for the next hook of the same frame.
  virtual void ProcessInput() = 0;  // not called while a message box is open
  virtual void PreThink() {}
  virtual void Update() = 0;             // after the entities and components
  virtual void ParallelRenderThink() {}  // play mode only, just before the frame is rendered

  // Switching
  virtual void OnEnter() {}                    // the mode is already current
  virtual void OnLeave(GameMode* /*next*/) {}  // the mode is still current; next may be null

  // True for the modes that call VaelGame::Update. Behind all other modes entities, physics and particles stand still.
  virtual bool RunsWorld() const { return false; }
};
