#pragma once

#include "Engine/Render/Visibility/Visibility.h"

class IVisRenderLoop_cl;
class VTextureObject;

// The camera of a render context. It is deleted with its last reference.
class VisContextCamera_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisContextCamera_cl() { SetDisposable(true); }

  hkvMat4 GetWorldMatrix() const;                  // the view matrix: x right, y up, z backward
  hkvMat4 GetWorldToCameraTransformation() const;  // similar matrix, but with x right, y down and z forward
  void Set(const hkvMat3& rotation, const hkvVec3& position);

  void ReComputeVisibility() override { ++m_VisibilityVersion; }  // takes effect at the next culling with this camera
  int GetVisibilityVersion() const { return m_VisibilityVersion; }

  // Marks a camera jump, which invalidates earlier occlusion results.
  void MarkTeleported();
  int GetLastTeleportedFrame() const { return m_LastTeleportedFrame; }  // frame of GetGlobalTickCount, or -1

private:
  int m_VisibilityVersion = 0;
  int m_LastTeleportedFrame = -1;
};

// One view of the world: a camera, a projection and render targets.
class VisRenderContext_cl : public VRefTarget
{
public:
  static constexpr int kMaxColorTargets = 4;

  VisRenderContext_cl();
  ~VisRenderContext_cl() override;

  const char* GetName() const { return m_Name.AsChar(); }
  void SetName(const char* name) { m_Name = name; }
  float GetPriority() const { return m_Priority; }  // contexts with lower values are drawn first
  void SetPriority(float priority) { m_Priority = priority; }
  void* GetUserData() const { return m_UserData; }  // passed to the render loop
  void SetUserData(void* data) { m_UserData = data; }
  enum RenderFlags
  {
    kRender_NoStaticGeometry = 0x1,
    kRender_ScreenMasks = 0x2,
    kRender_Profiling = 0x800,
    kRender_NoEntities = 0x4000
  };
  int GetRenderFlags() const { return m_RenderFlags; }
  void SetRenderFlags(int flags) { m_RenderFlags = flags; }

  // Render targets, which must all have the same size. Setting one resets the viewport. The face applies to cube maps.
  void SetRenderTarget(int index, VTextureObject* texture, int face = 0);
  VTextureObject* GetRenderTarget(int index) const { return m_ColorTargets[index]; }
  void SetDepthStencilTarget(VTextureObject* texture, int face = 0);
  VTextureObject* GetDepthStencilTarget() const { return m_DepthStencilTarget; }
  void GetSize(int& width, int& height) const;  // 0, 0 without targets
  void SetViewport(int x, int y, int width, int height);
  void GetViewport(int& x, int& y, int& width, int& height) const;

  // View
  VisContextCamera_cl* GetCamera() const { return m_Camera; }  // never null
  void SetCamera(VisContextCamera_cl* camera);                 // null creates a default camera
  // Angles in degrees. 0 computes an angle from the other one and the aspect ratio.
  void SetFOV(float horizontal, float vertical = 0.0f);
  void GetFOV(float& horizontal, float& vertical) const;  // the effective angles
  void SetClipPlanes(float nearPlane, float farPlane);
  void GetClipPlanes(float& nearPlane, float& farPlane) const;
  void SetOrthographicSize(float width, float height);  // 0, 0 returns to perspective
  bool IsOrthographic() const { return m_OrthographicSize.x > 0.0f && m_OrthographicSize.y > 0.0f; }

  // A custom projection matrix overrides the field of view and clip planes. The mode records the flag passed with it.
  enum class ProjectionMode
  {
    Standard = 0,
    Custom = 2,
    CustomWithFlag = 3
  };
  void SetCustomProjection(const hkvMat4& projection, bool flag = false);
  void RemoveCustomProjection() { m_ProjectionMode = ProjectionMode::Standard; }
  ProjectionMode GetProjectionMode() const { return m_ProjectionMode; }
  hkvMat4 GetProjectionMatrix() const;

  const VisFrustum_cl& GetViewFrustum() const;  // computed from the current camera

  // Visibility
  // Objects are drawn only if their mask shares a bit with this one.
  unsigned int GetRenderFilterMask() const { return m_RenderFilterMask; }
  void SetRenderFilterMask(unsigned int mask) { m_RenderFilterMask = mask; }
  VisionVisibilityCollector_cl* GetVisibilityCollector() const { return m_VisibilityCollector; }
  // Contexts may share a collector; with null, nothing is visible.
  void SetVisibilityCollector(VisionVisibilityCollector_cl* collector);
  // The context whose camera is used for level-of-detail distances, or null to use this context's own.
  VisRenderContext_cl* GetReferenceContext() const { return m_ReferenceContext; }
  void SetReferenceContext(VisRenderContext_cl* context);
  VisContextCamera_cl* GetLevelOfDetailCamera() const;
  // Returns the squared distance that selects levels of detail. In a small picture everything counts as farther away.
  float GetSquaredDetailDistance(const hkvVec3& point) const;

  // Projects a world point to pixels (origin top left) and view depth. Returns false only if it is behind the camera.
  bool Project(const hkvVec3& worldPoint, float& x, float& y, float* distance = nullptr) const;

  // Drawing. Containers render their contexts once a frame.
  bool IsRenderingEnabled() const { return m_IsRenderingEnabled; }
  void SetRenderingEnabled(bool enabled) { m_IsRenderingEnabled = enabled; }
  IVisRenderLoop_cl* GetRenderLoop() const { return m_RenderLoop; }
  void SetRenderLoop(IVisRenderLoop_cl* loop);                      // a context without a loop is skipped
  void Render();                                                    // activates the context and runs its loop
  int GetLastRenderedFrame() const { return m_LastRenderedFrame; }  // frame of GetGlobalTickCount, or -1
  bool WasRecentlyRendered() const;                                 // true for this frame or one of the two before

  // Draw calls go to the targets of the current context.
  bool Activate();  // warns and returns false if the frame buffer is incomplete
  // Copies the first target into a texture of the same size; only while the context is current.
  void CopyColorsTo(VTextureObject& texture) const;
  static VisRenderContext_cl* GetCurrentContext();  // null if there is none
  static void Deactivate();
  static VisRenderContext_cl* GetMainContext();  // the context of the whole screen; null without a window
  static void SetMainContext(VisRenderContext_cl* context);
  static int GetGlobalTickCount();  // frames drawn so far
  static void CountFrame();         // called by the video device at the start of each frame

private:
  void OnTargetChanged();
  bool HasNewDeviceTextures() const;
  bool UpdateFrameBuffer();

  VString m_Name;
  float m_Priority = 0.0f;
  void* m_UserData = nullptr;
  int m_RenderFlags = 0;
  VSmartPtr<VTextureObject> m_ColorTargets[kMaxColorTargets];
  VSmartPtr<VTextureObject> m_DepthStencilTarget;
  int m_ColorFaces[kMaxColorTargets] = {};
  int m_DepthStencilFace = 0;
  unsigned int m_FrameBuffer = 0;
  unsigned int m_AttachedTextures[kMaxColorTargets + 1] = {};  // the last entry is the depth-stencil target
  bool m_IsFrameBufferValid = false;
  int m_Viewport[4] = {0, 0, 0, 0};  // x, y, width, height

  VSmartPtr<VisContextCamera_cl> m_Camera;
  float m_HorizontalFov = 90.0f;
  float m_VerticalFov = 0.0f;
  float m_NearPlane = 1.0f;
  float m_FarPlane = 32000.0f;
  hkvVec2 m_OrthographicSize;
  ProjectionMode m_ProjectionMode = ProjectionMode::Standard;
  hkvMat4 m_CustomProjection;
  mutable VisFrustum_cl m_ViewFrustum;

  unsigned int m_RenderFilterMask = 0xffffffffu;
  VSmartPtr<VisionVisibilityCollector_cl> m_VisibilityCollector;
  VSmartPtr<VisRenderContext_cl> m_ReferenceContext;
  bool m_IsRenderingEnabled = true;
  VSmartPtr<IVisRenderLoop_cl> m_RenderLoop;
  int m_LastRenderedFrame = -1;
};
