#include "Engine/Base/Assert.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/SurfaceTextures.h"

VString VisRenderLoopHelper_cl::s_ProfilingGroup;

namespace
{
struct BoundTexture
{
  int sampler;
  VTextureObject* texture;
};

// The state between BeginMeshRendering and the next draw.
struct
{
  bool isOpen = false;
  hkvMat4 transform;
  std::vector<VMeshDrawer::Source> sources;
  std::vector<BoundTexture> textures;
} g_Mesh;

void OpenBracket()
{
  V_ASSERT(!g_Mesh.isOpen);
  g_Mesh.isOpen = true;
  VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
}
}

void VisRenderLoopHelper_cl::Clear(int flags, int targetMask, const hkvVec4& color, float depth, int stencil)
{
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  VGraphicsState state;
  state.depthStencil.depthWrite = true;
  int x = 0;
  int y = 0;
  int width = 0;
  int height = 0;
  context->GetViewport(x, y, width, height);
  state.clip = VGraphicsState::Rectangle{x, y, width, height};
  VGraphics::SetState(state);
  for (int i = 0; flags & kClear_Color && i < VisRenderContext_cl::kMaxColorTargets; ++i)
    if (targetMask >> i & 1 && context->GetRenderTarget(i))
      glClearBufferfv(GL_COLOR, i, &color.x);
  if (!context->GetDepthStencilTarget())
    return;
  if ((flags & kClear_Depth) && (flags & kClear_Stencil))
    glClearBufferfi(GL_DEPTH_STENCIL, 0, depth, stencil);
  else if (flags & kClear_Depth)
    glClearBufferfv(GL_DEPTH, 0, &depth);
  else if (flags & kClear_Stencil)
    glClearBufferiv(GL_STENCIL, 0, &stencil);
}

// Meshes

void VisRenderLoopHelper_cl::BeginEntityRendering()
{
  OpenBracket();
}

void VisRenderLoopHelper_cl::EndEntityRendering()
{
  V_ASSERT(g_Mesh.isOpen);
  g_Mesh.isOpen = false;
}

bool VisRenderLoopHelper_cl::IsOpen()
{
  return g_Mesh.isOpen;
}

void VisRenderLoopHelper_cl::BeginMeshRendering()
{
  OpenBracket();
  g_Mesh.transform = hkvMat4();
  VShaderGlobals::SetFadeAlpha(1.0f);
}

void VisRenderLoopHelper_cl::EndMeshRendering()
{
  V_ASSERT(g_Mesh.isOpen);
  ResetMeshStreams();
  g_Mesh.textures.clear();
  g_Mesh.isOpen = false;
}

void VisRenderLoopHelper_cl::ResetMeshStreams()
{
  g_Mesh.sources.clear();
}

void VisRenderLoopHelper_cl::AddMeshStreams(const VisMeshBuffer_cl* mesh, unsigned int streamMask)
{
  V_ASSERT(g_Mesh.isOpen);  // or the next user of the renderer would draw this mesh, too
  // Skips meshes without any of the streams, because a single source draws faster.
  if (g_Mesh.sources.empty() || mesh->GetStreamMask() & streamMask)
    g_Mesh.sources.push_back({mesh, streamMask});
}

void VisRenderLoopHelper_cl::SetMeshTransformation(const hkvMat4& objectToWorld)
{
  g_Mesh.transform = objectToWorld;
}

void VisRenderLoopHelper_cl::BindMeshTexture(int sampler, VTextureObject* texture)
{
  V_ASSERT(g_Mesh.isOpen);
  std::erase_if(g_Mesh.textures, [sampler](const BoundTexture& bound) { return bound.sampler == sampler; });
  g_Mesh.textures.push_back({sampler, texture});
}

void VisRenderLoopHelper_cl::RenderMesh(VCompiledShaderPass& pass, const VSurfaceState* surface)
{
  if (!g_Mesh.sources.empty())
    RenderMesh(pass, 0, g_Mesh.sources[0].mesh->GetPrimitiveCount(), surface);
}

void VisRenderLoopHelper_cl::RenderMesh(VCompiledShaderPass& pass, int firstPrimitive, int primitiveCount,
                                        const VSurfaceState* surface)
{
  if (g_Mesh.sources.empty() || pass.AskDrawCallback(VDrawnObject::Other, nullptr) == VDrawAnswer::Skip)
    return;
  VShaderGlobals::SetWorldMatrix(g_Mesh.transform);
  if (!pass.Apply(surface))
    return;
  VSurfaceTextures().Bind(pass);
  for (const BoundTexture& bound : g_Mesh.textures)
    pass.BindTexture(VShaderStage::Pixel, bound.sampler, bound.texture);
  VMeshDrawer::Draw(g_Mesh.sources, firstPrimitive, primitiveCount);
}

// Parts of the picture

void VisRenderLoopHelper_cl::RenderScreenMasks()
{
  VisScreenMask_cl::DrawMasks(0, kHook_BeforeScreenMasks - 1);
}

void VisRenderLoopHelper_cl::RenderScreenMasks(const VObjectList<VisScreenMask_cl>& masks)
{
  VisScreenMask_cl::DrawMasks(masks);
}

// Prints one line for each element of the selected profiling group.
void VisRenderLoopHelper_cl::RenderProfiling(int stage)
{
  if (stage != 1 || s_ProfilingGroup.IsEmpty())
    return;
  constexpr float kLeft = 10.0f;
  float y = kLeft;
  VDraw2D::Begin();
  for (const VisProfiling_cl::Element& element : VisProfiling_cl::GetGroup(s_ProfilingGroup.AsChar()))
  {
    const VisProfiling_cl::Reading reading = VisProfiling_cl::GetReading(element.id);
    VDraw2D::Text(kLeft, y,
                  FormatString("%7.2f ms %5.1f %% max %7.2f  %s", reading.milliseconds, reading.percent,
                               reading.maxMilliseconds, element.name));
    y += VDraw2D::GetLineHeight();
  }
  VDraw2D::End();
}

// Shadows

namespace
{
struct
{
  hkvVec3 position;
  std::vector<VisFrustum_cl::Plane> planes;  // planes of the frustum that have the light on their inner side
} g_LightFrustum;
}

// Keeps the planes of the frustum that have the light on their inner side. An object outside such a plane throws its
// shadow away from the frustum. With the light on the outer side, a shadow can still fall into the frustum.
void VisRenderLoopHelper_cl::ComputeLightFrustumDistances(const hkvVec3& lightPosition, const VisFrustum_cl& frustum)
{
  g_LightFrustum.position = lightPosition;
  g_LightFrustum.planes.clear();
  for (const VisFrustum_cl::Plane& plane : frustum.GetPlanes())
    if (plane.GetDistanceTo(lightPosition) <= 0.0f)
      g_LightFrustum.planes.push_back(plane);
}

bool VisRenderLoopHelper_cl::CompareLightFrustumDistances(const hkvAlignedBBox& box)
{
  VisFrustum_cl region;
  region.SetPlanes(g_LightFrustum.planes);
  return region.Overlaps(box);
}
