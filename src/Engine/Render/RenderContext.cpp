/*
 * Combines target textures, a camera and a projection into a view that can be drawn. Changing a
 * target only marks the frame buffer as outdated and resets the viewport to the full size, so a
 * smaller viewport must be set after the targets. Activate rebuilds the frame buffer if needed,
 * binds it and makes the context current; Render does this and then runs the render loop. Matrices
 * are computed from the camera and the projection settings at each request, so the setters need no
 * update call. The current context, the main context and the frame counter are shared by all
 * contexts.
 */
#include "Engine/Render/RenderContext.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Error.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

V_DEFINE_CLASS(VisContextCamera_cl, VisObject3D_cl, Vision::EngineModule);

namespace
{
// Both pointers hold references, so a context can't be destroyed while it is the current or the
// main one.
VSmartPtr<VisRenderContext_cl> g_CurrentContext;
VSmartPtr<VisRenderContext_cl> g_MainContext;
int g_TickCount = 0;

// Returns the view matrix whose rows are the given axes of the world.
hkvMat4 MakeViewMatrix(const hkvVec3& x, const hkvVec3& y, const hkvVec3& z, const hkvVec3& position)
{
  const hkvMat3 rotation = hkvMat3(x, y, z).GetTransposed();
  // The translation moves the camera to the origin: for the point at position, rotation * position
  // cancels out to 0.
  return hkvMat4(rotation, -(rotation * position));
}

float GetHalfTangent(float degrees)
{
  // The limits keep the tangent finite and above 0, since GetFOV and the projection build on it.
  // An angle of 90 degrees gives 1.
  return std::tan(std::clamp(degrees, 0.01f, 179.0f) * 0.5f / kDegreesPerRadian);
}

float GetAngle(float halfTangent)
{
  return 2.0f * std::atan(halfTangent) * kDegreesPerRadian;
}
}

hkvMat4 VisContextCamera_cl::GetWorldMatrix() const
{
  const hkvMat3& rotation = GetRotationMatrix();
  // Column 0 of the rotation is the viewing direction. It is negated for z, so a point 10 units
  // ahead has z = -10, and Project relies on this sign.
  return MakeViewMatrix(-rotation.GetColumn(1), rotation.GetColumn(2), -rotation.GetColumn(0), GetPosition());
}

hkvMat4 VisContextCamera_cl::GetWorldToCameraTransformation() const
{
  const hkvMat3& rotation = GetRotationMatrix();
  // Here y points down and z points ahead, so a point 10 units ahead has z = 10.
  return MakeViewMatrix(-rotation.GetColumn(1), -rotation.GetColumn(2), rotation.GetColumn(0), GetPosition());
}

void VisContextCamera_cl::Set(const hkvMat3& rotation, const hkvVec3& position)
{
  SetRotationMatrix(rotation);
  SetPosition(position);
}

void VisContextCamera_cl::MarkTeleported()
{
  m_LastTeleportedFrame = VisRenderContext_cl::GetGlobalTickCount();
}

VisRenderContext_cl::VisRenderContext_cl() : m_Camera(new VisContextCamera_cl) {}

VisRenderContext_cl::~VisRenderContext_cl()
{
  if (m_FrameBuffer && VGraphics::IsReady())
    glDeleteFramebuffers(1, &m_FrameBuffer);
}

void VisRenderContext_cl::SetRenderTarget(int index, VTextureObject* texture, int face)
{
  m_ColorTargets[index] = texture;
  m_ColorFaces[index] = face;
  OnTargetChanged();
}

void VisRenderContext_cl::SetDepthStencilTarget(VTextureObject* texture, int face)
{
  m_DepthStencilTarget = texture;
  m_DepthStencilFace = face;
  OnTargetChanged();
}

void VisRenderContext_cl::OnTargetChanged()
{
  m_IsFrameBufferValid = false;
  int width = 0;
  int height = 0;
  GetSize(width, height);
  SetViewport(0, 0, width, height);
}

void VisRenderContext_cl::GetSize(int& width, int& height) const
{
  // A context that has only a depth target takes its size from that one.
  const VTextureObject* target = m_ColorTargets[0] ? m_ColorTargets[0] : m_DepthStencilTarget;
  width = target ? target->GetWidth() : 0;
  height = target ? target->GetHeight() : 0;
}

void VisRenderContext_cl::SetViewport(int x, int y, int width, int height)
{
  m_Viewport[0] = x;
  m_Viewport[1] = y;
  m_Viewport[2] = width;
  m_Viewport[3] = height;
}

void VisRenderContext_cl::GetViewport(int& x, int& y, int& width, int& height) const
{
  x = m_Viewport[0];
  y = m_Viewport[1];
  width = m_Viewport[2];
  height = m_Viewport[3];
}

void VisRenderContext_cl::SetCamera(VisContextCamera_cl* camera)
{
  // Null gives a fresh camera, because the matrices use m_Camera without a check.
  m_Camera = camera ? camera : new VisContextCamera_cl;
}

void VisRenderContext_cl::SetFOV(float horizontal, float vertical)
{
  m_HorizontalFov = horizontal;
  m_VerticalFov = vertical;
}

void VisRenderContext_cl::GetFOV(float& horizontal, float& vertical) const
{
  const float aspect = m_Viewport[3] > 0 ? static_cast<float>(m_Viewport[2]) / static_cast<float>(m_Viewport[3]) : 1.0f;
  // An angle of 0 or less is derived from the other one and the viewport's aspect. With 90 degrees
  // across and 1920 x 1080 pixels, the half tangent of 1 is divided by 1.78, and the vertical
  // angle becomes about 58.7 degrees.
  horizontal = m_HorizontalFov > 0.0f ? m_HorizontalFov : GetAngle(GetHalfTangent(m_VerticalFov) * aspect);
  vertical = m_VerticalFov > 0.0f ? m_VerticalFov : GetAngle(GetHalfTangent(m_HorizontalFov) / aspect);
}

void VisRenderContext_cl::SetClipPlanes(float nearPlane, float farPlane)
{
  m_NearPlane = nearPlane;
  m_FarPlane = farPlane;
}

void VisRenderContext_cl::GetClipPlanes(float& nearPlane, float& farPlane) const
{
  nearPlane = m_NearPlane;
  farPlane = m_FarPlane;
}

void VisRenderContext_cl::SetOrthographicSize(float width, float height)
{
  m_OrthographicSize = {width, height};
}

void VisRenderContext_cl::SetCustomProjection(const hkvMat4& projection, bool flag)
{
  m_CustomProjection = projection;
  m_ProjectionMode = flag ? ProjectionMode::CustomWithFlag : ProjectionMode::Custom;
}

hkvMat4 VisRenderContext_cl::GetProjectionMatrix() const
{
  // A custom matrix overrides the angles, the clip planes and the orthographic size, whichever
  // flag it was set with.
  if (m_ProjectionMode != ProjectionMode::Standard)
    return m_CustomProjection;
  hkvMat4 projection;
  if (IsOrthographic())
  {
    projection.setOrthographicProjectionMatrix(m_OrthographicSize.x, m_OrthographicSize.y, m_NearPlane, m_FarPlane);
    return projection;
  }
  float horizontal = 0.0f;
  float vertical = 0.0f;
  GetFOV(horizontal, vertical);
  const float right = m_NearPlane * GetHalfTangent(horizontal);
  const float top = m_NearPlane * GetHalfTangent(vertical);
  projection.setPerspectiveProjectionMatrix(-right, right, -top, top, m_NearPlane, m_FarPlane);
  return projection;
}

const VisFrustum_cl& VisRenderContext_cl::GetViewFrustum() const
{
  // Each call rebuilds the same member, so a reference from an earlier call shows the new values
  // too.
  m_ViewFrustum.Set(GetProjectionMatrix() * m_Camera->GetWorldMatrix());
  return m_ViewFrustum;
}

void VisRenderContext_cl::SetVisibilityCollector(VisionVisibilityCollector_cl* collector)
{
  m_VisibilityCollector = collector;
}

void VisRenderContext_cl::SetReferenceContext(VisRenderContext_cl* context)
{
  m_ReferenceContext = context;
}

VisContextCamera_cl* VisRenderContext_cl::GetLevelOfDetailCamera() const
{
  return m_ReferenceContext ? m_ReferenceContext->GetCamera() : GetCamera();
}

// All contexts use the height of the window and the angle of the main view, so that a shadow has the same level of
// detail as the object that throws it. Zooming in counts as coming nearer.
float VisRenderContext_cl::GetSquaredDetailDistance(const hkvVec3& point) const
{
  constexpr float kFullDetailHeight = 720.0f, kLargestFactor = 1.5f;
  const float height = static_cast<float>(std::max(VVideoDevice::GetHeight(), 1));
  const float angle = (m_ReferenceContext ? *m_ReferenceContext : *this).m_HorizontalFov;
  const float zoom = angle > 0.0f ? std::min(GetHalfTangent(angle), 1.0f) : 1.0f;  // 1 at 90 degrees and above
  // A factor above 1 makes objects count as farther away. A height of 1080 gives 0.67, which is
  // raised to 1; a height of 360 gives 2, which is lowered to 1.5. At an angle of 60 degrees, zoom
  // is about 0.577, so in a high window a distance of 100 counts as 57.7.
  const float factor = std::clamp(kFullDetailHeight / height, 1.0f, kLargestFactor) * zoom;
  return (point - GetLevelOfDetailCamera()->GetPosition()).GetLengthSquared() * factor * factor;
}

void VisRenderContext_cl::SetRenderLoop(IVisRenderLoop_cl* loop)
{
  m_RenderLoop = loop;
}

void VisRenderContext_cl::Render()
{
  const VSmartPtr<IVisRenderLoop_cl> loop = m_RenderLoop;  // keeps the loop alive, because it may replace itself
  if (!loop || !Activate())
    return;
  // The frame is noted even if the loop is only told to skip it, so WasRecentlyRendered is true
  // for such contexts as well.
  m_LastRenderedFrame = g_TickCount;
  if (VVideoDevice::IsDrawing())
    loop->OnDoRenderLoop(m_UserData);
  else
    loop->OnSkipRenderLoop();
}

bool VisRenderContext_cl::WasRecentlyRendered() const
{
  // A context last rendered at tick 10 counts as recent up to tick 12. A negative value never
  // counts.
  return m_LastRenderedFrame >= 0 && g_TickCount - m_LastRenderedFrame <= 2;
}

bool VisRenderContext_cl::Project(const hkvVec3& worldPoint, float& x, float& y, float* distance) const
{
  const hkvVec3 viewPoint = m_Camera->GetWorldMatrix().TransformPoint(worldPoint);
  const hkvVec4 clipPoint = GetProjectionMatrix() * hkvVec4(viewPoint, 1.0f);
  // Points beside or behind the camera are refused, and x and y are left as they were. The test of
  // w also prevents a division by zero below. A point ahead of the camera but outside the viewport
  // still returns true.
  if (viewPoint.z >= 0.0f || clipPoint.w <= 0.0f)
    return false;
  x = static_cast<float>(m_Viewport[0]) + (0.5f + 0.5f * clipPoint.x / clipPoint.w) * static_cast<float>(m_Viewport[2]);
  // The sign differs from x because clip space grows upwards and pixels grow downwards. In a
  // viewport 1080 high that starts at 0, a ratio of 0.5 gives 0.25 * 1080 = 270.
  y = static_cast<float>(m_Viewport[1]) + (0.5f - 0.5f * clipPoint.y / clipPoint.w) * static_cast<float>(m_Viewport[3]);
  if (distance)
    *distance = -viewPoint.z;
  return true;
}

// Returns whether a render target has got a new device texture since it was attached.
bool VisRenderContext_cl::HasNewDeviceTextures() const
{
  for (int i = 0; i < kMaxColorTargets; ++i)
    if (m_ColorTargets[i] && m_ColorTargets[i]->GetHandle() != m_AttachedTextures[i])
      return true;
  // The entry after those of the colour targets belongs to the depth target.
  return m_DepthStencilTarget && m_DepthStencilTarget->GetHandle() != m_AttachedTextures[kMaxColorTargets];
}

// Attaches the texture to the bound frame buffer, and returns its OpenGL name.
static GLuint AttachTexture(GLenum attachment, const VTextureObject* texture, int face)
{
  // The name 0 detaches what was there before, so a slot that has lost its texture doesn't keep
  // the old one. The face matters only for cube textures.
  const GLuint handle = texture ? texture->GetHandle() : 0;
  const bool isCube = texture && texture->GetType() == VTextureType::Cube;
  const GLenum target = isCube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(face) : GL_TEXTURE_2D;
  glFramebufferTexture2D(GL_FRAMEBUFFER, attachment, target, handle, 0);
  return handle;
}

// Leaves the frame buffer bound. Returns false if it is incomplete.
bool VisRenderContext_cl::UpdateFrameBuffer()
{
  if (!m_FrameBuffer)
    glGenFramebuffers(1, &m_FrameBuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, m_FrameBuffer);
  GLenum drawBuffers[kMaxColorTargets];
  for (int i = 0; i < kMaxColorTargets; ++i)
  {
    const GLenum attachment = GL_COLOR_ATTACHMENT0 + static_cast<GLenum>(i);
    const VTextureObject* texture = m_ColorTargets[i];
    m_AttachedTextures[i] = AttachTexture(attachment, texture, m_ColorFaces[i]);
    drawBuffers[i] = texture ? attachment : GL_NONE;
  }
  glDrawBuffers(kMaxColorTargets, drawBuffers);
  m_AttachedTextures[kMaxColorTargets] =
      AttachTexture(GL_DEPTH_STENCIL_ATTACHMENT, m_DepthStencilTarget, m_DepthStencilFace);
  return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

bool VisRenderContext_cl::Activate()
{
  if ((!m_IsFrameBufferValid || HasNewDeviceTextures()) && !UpdateFrameBuffer())
  {
    VisError_cl::Warning("VisRenderContext_cl::Activate: the targets of \"%s\" don't fit together", GetName());
    // A context whose targets don't fit can't stay current. If another context was current, it
    // remains so and its frame buffer is bound again, because UpdateFrameBuffer has left this one
    // bound.
    if (g_CurrentContext == this)
      g_CurrentContext = nullptr;
    glBindFramebuffer(GL_FRAMEBUFFER, g_CurrentContext ? g_CurrentContext->m_FrameBuffer : 0);
    return false;
  }
  m_IsFrameBufferValid = true;
  glBindFramebuffer(GL_FRAMEBUFFER, m_FrameBuffer);
  // SetViewport only stores its values, and they reach OpenGL here. A new viewport for the current
  // context therefore needs another Activate.
  glViewport(m_Viewport[0], m_Viewport[1], m_Viewport[2], m_Viewport[3]);
  g_CurrentContext = this;
  return true;
}

VisRenderContext_cl* VisRenderContext_cl::GetCurrentContext()
{
  return g_CurrentContext;
}

void VisRenderContext_cl::Deactivate()
{
  // Only the pointer is cleared; the frame buffer stays bound in OpenGL.
  g_CurrentContext = nullptr;
}

VisRenderContext_cl* VisRenderContext_cl::GetMainContext()
{
  return g_MainContext;
}

void VisRenderContext_cl::SetMainContext(VisRenderContext_cl* context)
{
  g_MainContext = context;
}

int VisRenderContext_cl::GetGlobalTickCount()
{
  return g_TickCount;
}

void VisRenderContext_cl::CountFrame()
{
  ++g_TickCount;
}

void VisRenderContext_cl::CopyColorsTo(VTextureObject& texture) const
{
  V_ASSERT(GetCurrentContext() == this);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, m_FrameBuffer);
  texture.GetDeviceTexture()->CopyFromFrameBuffer();
}
