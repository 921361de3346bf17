#pragma once

#include "Engine/Base/Callback.h"

class IVTimer;

// The engine's global callbacks. They carry no data unless a data class is documented for them.
struct VisionCallbacks
{
  // Each frame
  VisCallback_cl OnUpdateSceneBegin;
  VisCallback_cl OnNewFrame;
  VisCallback_cl OnPerFrameUpdate;
  VisCallback_cl OnUpdateSceneFinished;  // after the think step, before any rendering
  VisCallback_cl OnVisibilityPerformed;  // for each render context, before it is drawn
  VisCallback_cl OnRenderHook;

  // Renderer and screen
  VisCallback_cl OnRendererNodeChanged;
  VisCallback_cl OnRendererNodeSwitching;
  VisCallback_cl OnBeforeRendererNodeDeleted;
  VisCallback_cl OnVideoChanged;
  VisCallback_cl OnBeforeDeviceReset;
  VisCallback_cl OnAfterDeviceReset;
  VisCallback_cl OnReInitializeRenderer;

  // Worlds
  VisCallback_cl OnWorldInit;
  VisCallback_cl OnBeforeWorldDeInit;
  VisCallback_cl OnWorldDeInit;
  VisCallback_cl OnModelLoaded;
  VisCallback_cl OnSceneLoaded;
  VisCallback_cl OnEditorModeChanged;  // only an editor raises it
};

namespace Vision
{
extern VisionCallbacks Callbacks;

IVTimer* GetTimer();

// The game is never inside an editor.
struct EditorState
{
  bool IsInEditor() const { return false; }
  bool IsPlaying() const { return false; }
};
inline constexpr EditorState Editor;
}
