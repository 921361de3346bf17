#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RenderContext.h"

#include <functional>
#include <memory>
#include <vector>

class DisplayMode;
class IVRendererNode;
class InferredRenderingSystem;

// Contains the display mode, and a view and renderer node for each eye. They are created again whenever the screen
// changes. Main thread only.
class RenderSetup : public IVisCallbackHandler_cl
{
public:
  RenderSetup();
  ~RenderSetup() override;

  // Life
  void Activate(VisContextCamera_cl* mainCamera);  // begins to listen for changes of the screen
  void Deactivate();                               // removes the nodes from the renderer
  bool IsActive() const { return m_IsActive; }

  // After changing the mode number, call CreateDisplayMode and then CreateRendererNodesInferred.
  int m_DisplayModeNumber = 0;                             // a value of GetStereoModeSetting
  bool CreateDisplayMode();                                // false if the screen does not support it
  bool SetDisplayMode(std::unique_ptr<DisplayMode> mode);  // uses the given mode instead
  void CreateRendererNodesInferred();  // requires a display mode; new nodes get the parameters of the old effects

  const DisplayMode* GetDisplayMode() const { return m_DisplayMode.get(); }  // null before the first mode is set
  std::vector<InferredRenderingSystem*> GetRendererNodes() const;            // one for each eye
  InferredRenderingSystem* GetMainRendererNode() const;  // node of the last eye; null if there is none

  // Each frame
  void UpdateProjection();
  // In degrees; if one angle is 0, it is calculated from the other one.
  void SetFieldOfView(float horizontal, float vertical);
  void RefreshHeadOrientation();                             // call this as late as possible before drawing
  void RecomputeVisibility();                                // call this after moving cameras
  void DrawWithoutScene(const std::function<void()>& draw);  // called once for each eye, with its picture as target
  void RenderStereoOutput();  // combines both eyes' pictures on the screen outside of a normal frame

  bool UseStereoWindow() const;  // true if the eyes have off-axis projections that meet at the screen

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  struct EyeView
  {
    hkvVec3 offset;                         // relative to the head camera
    VSmartPtr<VisContextCamera_cl> camera;  // the main camera unless there are two eyes
    VSmartPtr<InferredRenderingSystem> node;
  };

  // Creating the nodes. The previous node may be null.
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
  // Set while callbacks of the renderer must be ignored, because they are caused by this class.
  bool m_IsCreatingNodes = false;
  bool m_IsProjectionStale = false;
  VSmartPtr<VisContextCamera_cl> m_MainCamera;
  VSmartPtr<VisContextCamera_cl> m_HeadCamera;  // a child of the main camera; only used in stereo
  std::unique_ptr<DisplayMode> m_DisplayMode;
  std::vector<EyeView> m_Eyes;
  VSmartPtr<IVRendererNode> m_StereoOutputNode;  // only used in stereo
};
