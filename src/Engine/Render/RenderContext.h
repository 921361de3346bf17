#pragma once

#include "Engine/Scene/Object3D.h"

class VTextureObject;

// Where a render context looks from. It goes with the last who holds it.
class VisContextCamera_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisContextCamera_cl() { SetDisposable(true); }

  hkvMat4 GetWorldMatrix() const;                  // from the world into the view: x right, y up, z backward
  hkvMat4 GetWorldToCameraTransformation() const;  // the same with x right, y down, z forward
};

// One view of the world: a camera, a projection and the textures that it is drawn into.
class VisRenderContext_cl : public VRefTarget
{
public:
  static constexpr int kMaxColorTargets = 4;

  VisRenderContext_cl();
  ~VisRenderContext_cl() override;

  const char* GetName() const { return m_Name.AsChar(); }
  void SetName(const char* name) { m_Name = name; }
  float GetPriority() const { return m_Priority; }  // lower ones are drawn first
  void SetPriority(float priority) { m_Priority = priority; }

  // Targets. All have the size of the first one; a new one resets the viewport to the whole of it.
  void SetRenderTarget(int index, VTextureObject* texture);
  VTextureObject* GetRenderTarget(int index) const { return m_ColorTargets[index]; }
  void SetDepthStencilTarget(VTextureObject* texture);
  VTextureObject* GetDepthStencilTarget() const { return m_DepthStencilTarget; }
  void GetSize(int& width, int& height) const;  // 0, 0 without targets
  void SetViewport(int x, int y, int width, int height);
  void GetViewport(int& x, int& y, int& width, int& height) const;

  // View
  VisContextCamera_cl* GetCamera() const { return m_Camera; }  // never null
  void SetCamera(VisContextCamera_cl* camera);                 // null gives it one of its own
  void SetFOV(float horizontal, float vertical = 0.0f);        // degrees; 0 follows from the other and the viewport
  void GetFOV(float& horizontal, float& vertical) const;       // as they are drawn
  void SetClipPlanes(float nearPlane, float farPlane);
  void GetClipPlanes(float& nearPlane, float& farPlane) const;
  void SetOrthographicSize(float width, float height);  // 0, 0: perspective again

  // A matrix of the caller's in place of the angles and planes. The mode keeps the flag that came with it.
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

  // Pixel of a point in the world, origin top left, and its distance along the view. False behind the camera; points
  // beside the picture succeed.
  bool Project(const hkvVec3& worldPoint, float& x, float& y, float* distance = nullptr) const;

  // Draws go to the targets of the current context.
  bool Activate();                                  // false after a warning when its targets don't fit together
  static VisRenderContext_cl* GetCurrentContext();  // or null
  static void Deactivate();
  static VisRenderContext_cl* GetMainContext();  // the whole picture; null without a window
  static void SetMainContext(VisRenderContext_cl* context);
  static int GetGlobalTickCount();  // frames drawn so far
  static void CountFrame();         // the video device, at the begin of each

private:
  void OnTargetChanged();
  bool HasNewDeviceTextures() const;
  bool UpdateFrameBuffer();

  VString m_Name;
  float m_Priority = 0.0f;
  VSmartPtr<VTextureObject> m_ColorTargets[kMaxColorTargets];
  VSmartPtr<VTextureObject> m_DepthStencilTarget;
  unsigned int m_FrameBuffer = 0;
  unsigned int m_AttachedTextures[kMaxColorTargets + 1] = {};  // the last one: depth and stencil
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
};
