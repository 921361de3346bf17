#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RenderContext.h"

#include <functional>
#include <memory>
#include <vector>

class DisplayMode;
class IVRendererNode;
class InferredRenderingSystem;

// What the application draws the world with: a display mode, a view for each eye and the renderer node behind it. It
// makes all that anew whenever the screen changes. Main thread only.
class RenderSetup : public IVisCallbackHandler_cl
{
public:
  RenderSetup();
  ~RenderSetup() override;

  // Life
  void Activate(VisContextCamera_cl* mainCamera);  // listens to changes of the screen from now on
  void Deactivate();                               // its nodes leave the renderer
  bool IsActive() const { return m_IsActive; }

  // What the settings decide. After a change of the number: the mode, then the nodes.
  int m_DisplayModeNumber = 0;                             // as GetStereoModeSetting
  bool CreateDisplayMode();                                // false when the screen can't show it
  bool SetDisplayMode(std::unique_ptr<DisplayMode> mode);  // the same with a mode of the caller's
  void CreateRendererNodesInferred();  // new nodes take over the effects' parameters; no effect without a display mode

  const DisplayMode* GetDisplayMode() const { return m_DisplayMode.get(); }  // null before the first one
  std::vector<InferredRenderingSystem*> GetRendererNodes() const;            // one an eye
  InferredRenderingSystem* GetMainRendererNode() const;                      // the last of them, or null

  // Each frame
  void UpdateProjection();
  void SetFieldOfView(float horizontal, float vertical);  // degrees; one that is 0 follows from the other
  void RefreshHeadOrientation();                          // as late as possible before drawing
  void RecomputeVisibility();                             // after cameras have moved
  void DrawWithoutScene(
      const std::function<void()>& draw);  // calls it once for each eye, with its picture as the target
  void RenderStereoOutput();               // puts the eyes' pictures on the screen, outside of frames

  bool UseStereoWindow() const;  // the screen is a window into a world behind it

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

private:
  struct EyeView
  {
    hkvVec3 offset;                         // from the head camera
    VSmartPtr<VisContextCamera_cl> camera;  // the main camera unless there are two eyes
    VSmartPtr<InferredRenderingSystem> node;
  };

  // Building. The previous node may be null.
  VSmartPtr<IVRendererNode> RemoveNodes();  // gives the first one that was drawn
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
  bool m_IsCreatingNodes = false;  // its own changes of the renderer are no news
  bool m_IsProjectionStale = false;
  VSmartPtr<VisContextCamera_cl> m_MainCamera;
  VSmartPtr<VisContextCamera_cl> m_HeadCamera;  // below the main camera; with two eyes only
  std::unique_ptr<DisplayMode> m_DisplayMode;
  std::vector<EyeView> m_Eyes;
  VSmartPtr<IVRendererNode> m_StereoOutputNode;  // with two eyes only
};
