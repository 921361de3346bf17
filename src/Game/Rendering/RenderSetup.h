#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RenderContext.h"

#include <functional>
#include <memory>
#include <vector>

class DisplayMode;
class IVRendererNode;
class InferredRenderingSystem;

// The application's rendering set-up: the display mode, and a view and renderer node for each eye. It rebuilds them
// whenever the screen changes. Main thread only.
class RenderSetup : public IVisCallbackHandler_cl
{
public:
  RenderSetup();
  ~RenderSetup() override;

  // Life
  void Activate(VisContextCamera_cl* mainCamera);  // starts listening for screen changes
  void Deactivate();                               // removes its nodes from the renderer
  bool IsActive() const { return m_IsActive; }

  // After changing the mode number, call CreateDisplayMode and then CreateRendererNodesInferred.
  int m_DisplayModeNumber = 0;                             // a value of GetStereoModeSetting
  bool CreateDisplayMode();                                // false if the screen does not support it
  bool SetDisplayMode(std::unique_ptr<DisplayMode> mode);  // the same with a given mode
  void CreateRendererNodesInferred();  // new nodes inherit the effects' parameters; needs a display mode

  const DisplayMode* GetDisplayMode() const { return m_DisplayMode.get(); }  // null before the first one
  std::vector<InferredRenderingSystem*> GetRendererNodes() const;            // one for each eye
  InferredRenderingSystem* GetMainRendererNode() const;                      // the last of them, or null

  // Each frame
  void UpdateProjection();
  void SetFieldOfView(float horizontal, float vertical);  // degrees; 0 derives an angle from the other
  void RefreshHeadOrientation();                          // as late as possible before drawing
  void RecomputeVisibility();                             // after cameras have moved
  void DrawWithoutScene(
      const std::function<void()>& draw);  // calls it once for each eye, with its picture as the target
  void RenderStereoOutput();               // composites both eyes onto the screen outside the normal frame

  bool UseStereoWindow() const;  // true if the eyes use off-axis projections that meet in the screen plane

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  struct EyeView
  {
    hkvVec3 offset;                         // relative to the head camera
    VSmartPtr<VisContextCamera_cl> camera;  // the main camera unless there are two eyes
    VSmartPtr<InferredRenderingSystem> node;
  };

  // Building the nodes. The previous node may be null.
  VSmartPtr<IVRendererNode> RemoveNodes();  // returns the first rendered node
  void CreateViews(VisRenderContext_cl& screen, IVRendererNode* previous);
  void CreateMonoView(VisRenderContext_cl& screen, IVRendererNode* previous);
  void CreateStereoViews(VisRenderContext_cl& screen, IVRendererNode* previous);
  VSmartPtr<InferredRenderingSystem> CreateInferredNode(VisRenderContext_cl& output, IVRendererNode* previous) const;
  VSmartPtr<InferredRenderingSystem> CreateEyeRendererNode(const EyeView& eye, IVRendererNode* previous) const;
  void CreateStereoOutputNode(VisRenderContext_cl& screen);
  void AddPostProcessors(InferredRenderingSystem& node) const;

  // Projections
  void UpdateEyeProjection(const EyeView& eye) const;
  hkvMat4 ComputeWindowProjection(const EyeView& eye, float nearPlane, float farPlane) const;

  bool m_IsActive = false;
  bool m_IsCreatingNodes = false;  // ignore the renderer callbacks that it causes itself
  bool m_IsProjectionStale = false;
  VSmartPtr<VisContextCamera_cl> m_MainCamera;
  VSmartPtr<VisContextCamera_cl> m_HeadCamera;  // a child of the main camera; stereo only
  std::unique_ptr<DisplayMode> m_DisplayMode;
  std::vector<EyeView> m_Eyes;
  VSmartPtr<IVRendererNode> m_StereoOutputNode;  // stereo only
};
