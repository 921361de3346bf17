/*
 * Draws particles, marks on walls, clouds of fog and the sky. Particles take two steps:
 * CollectParticleGroups gathers and sorts the groups of visible effects, then RenderParticleGroups
 * turns each group into quads for the current camera and draws them. The functions for wall marks,
 * fog and sky find their objects themselves and draw them in one call. All of them read the
 * current render context, so one must be set before they are called.
 */
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/SurfaceTextures.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Engine/Scene/SceneManager.h"

#include <algorithm>
#include <array>

namespace
{
// Returns the first pass of one of the engine's own shaders, or null if the library is missing.
VCompiledShaderPass* GetPass(VSmartPtr<VCompiledTechnique>& technique, const char* name)
{
  // The caller keeps the technique, so a successful load happens once. After a failure it is still
  // null, and the next call tries again.
  if (!technique)
    technique = VisShaders_cl::LoadTechnique("shaders/Particles.ShaderLib", name);
  return technique ? technique->GetPass(0) : nullptr;
}

// Makes a quad. The texture's columns from left to right, as shares of its width, lie between the first and the second
// corner.
std::array<VSimpleVertex, 4> MakeQuad(const std::array<hkvVec3, 4>& corners, VColorRef color, float left = 0.0f,
                                      float right = 1.0f)
{
  // The corners must go around the quad from the texture's top left over its top right and bottom
  // right to its bottom left.
  const hkvVec2 texCoords[] = {{left, 0}, {right, 0}, {right, 1}, {left, 1}};
  std::array<VSimpleVertex, 4> quad;
  for (size_t i = 0; i < corners.size(); ++i)
    quad[i] = {corners[i], texCoords[i], color};
  return quad;
}

// Collects squares that face the eye, and beams that turn their broad side towards it.
class ParticleShapes
{
public:
  // The camera's second axis points to the left, so its negative gives the direction to the right.
  explicit ParticleShapes(const VisRenderContext_cl& context)
      : m_Eye(context.GetCamera()->GetPosition()),
        m_Right(-context.GetCamera()->GetRotationMatrix().GetColumn(1)),
        m_Up(context.GetCamera()->GetRotationMatrix().GetColumn(2))
  {
    constexpr float kThinnestRay = 1.0f / 300.0f;  // share of the picture's height
    float horizontal = 0.0f, vertical = 0.0f;
    context.GetFOV(horizontal, vertical);
    // Twice the tangent of half the angle is the picture's height at distance 1. For 90 degrees
    // that is 2, so the minimum width is 2 / 300 there, and a ray 300 away is at least 2 wide.
    m_ThinnestRay = std::tan(vertical * 0.5f / kDegreesPerRadian) * 2.0f * kThinnestRay;
  }

  void Add(const VisParticleGroup_cl& group)
  {
    // The group's arrays are indexed without a check, so they need an entry for each particle.
    // Rays differ in their starting points but share the group's one end point.
    for (int i = 0; i < group.GetParticleCount(); ++i)
      if (group.GetType() == VParticleGroupType::Ray)
        AddRay(group, static_cast<size_t>(i));
      else
        AddSquare(group, static_cast<size_t>(i));
  }

  std::vector<VSimpleVertex> m_Vertices;

private:
  void AddSquare(const VisParticleGroup_cl& group, size_t i)
  {
    const float angle = group.GetAngles()[i] / kDegreesPerRadian;
    const float half = group.GetSizes()[i] * 0.5f;
    // Both axes turn together and stay perpendicular: at 90 degrees, right becomes the camera's up
    // and up becomes its left. Half the size goes to each side of the centre, so an edge is as
    // long as the particle's size.
    const hkvVec3 right = (m_Right * std::cos(angle) + m_Up * std::sin(angle)) * half;
    const hkvVec3 up = (m_Up * std::cos(angle) - m_Right * std::sin(angle)) * half;
    const hkvVec3& center = group.GetPositions()[i];
    AddQuad({center - right + up, center + right + up, center + right - up, center - right - up}, group.GetColors()[i]);
  }

  // Adds a beam in two pieces. They meet at the point nearest to the eye, because the beam's minimum width grows from
  // there in both directions.
  void AddRay(const VisParticleGroup_cl& group, size_t i)
  {
    const hkvVec3& start = group.GetPositions()[i];
    const hkvVec3 end = group.GetRayEnd();
    const hkvVec3 way = end - start;
    // Projects the eye onto the beam as a share of its length. For a beam from (0, 0, 0) to (10,
    // 0, 0) and an eye at (4, 3, 0) this is 40 / 100 = 0.4. The lower limit of 1 prevents a
    // division by zero if start and end coincide, and the clamp keeps the point on the beam.
    const float middle = std::clamp(way.Dot(m_Eye - start) / std::max(way.GetLengthSquared(), 1.0f), 0.0f, 1.0f);
    // The cross product is perpendicular to both the beam and the line of sight, which turns the
    // broad side to the eye. It is half a unit long because the width is added on both sides.
    const hkvVec3 side = way.Cross(m_Eye - start).GetNormalized() * 0.5f;
    // The shares also serve as texture columns, so the texture runs on across the joint. If the
    // nearest point is an end of the beam, one piece has no length and covers nothing.
    for (const auto& [from, to] : {std::pair(0.0f, middle), std::pair(middle, 1.0f)})
    {
      const hkvVec3 near = start + way * from;
      const hkvVec3 far = start + way * to;
      const hkvVec3 nearSide = side * GetRayWidth(group.GetSizes()[i], near);
      const hkvVec3 farSide = side * GetRayWidth(group.GetSizes()[i], far);
      AddQuad({near + nearSide, far + farSide, far - farSide, near - nearSide}, group.GetColors()[i], from, to);
    }
  }

  // Returns the width at the point. It has a minimum, because a thinner ray would break up into dots.
  float GetRayWidth(float width, const hkvVec3& point) const
  {
    return std::max(width, m_Eye.GetDistanceTo(point) * m_ThinnestRay);
  }

  void AddQuad(const std::array<hkvVec3, 4>& corners, VColorRef color, float left = 0.0f, float right = 1.0f)
  {
    const std::array<VSimpleVertex, 4> quad = MakeQuad(corners, color, left, right);
    m_Vertices.insert(m_Vertices.end(), quad.begin(), quad.end());
  }

  const hkvVec3 m_Eye;
  const hkvVec3 m_Right;
  const hkvVec3 m_Up;
  float m_ThinnestRay;  // minimum width at a distance of 1
};

// Draws the group. Its texture replaces the surface's diffuse texture.
void DrawGroup(const VisParticleGroup_cl& group, VCompiledShaderPass& pass)
{
  // The quads of a group overlap, so they must not write depth, or the first ones drawn would cut
  // holes into those behind them.
  const VSurfaceState state{.transparency = group.GetTransparency(), .isDoubleSided = true, .writesDepth = false};
  if (pass.AskDrawCallback(VDrawnObject::Other, nullptr) == VDrawAnswer::Skip || !pass.Apply(&state))
    return;
  VTextureObject* texture = group.GetTexture();
  VSurfaceTextures().Bind(pass);
  const std::vector<VShaderSampler>& samplers = pass.GetSamplers(VShaderStage::Pixel);
  // This has to follow Bind, so that the group's texture takes the place of the one bound there. A
  // group without a texture gets plain white.
  for (size_t i = 0; i < samplers.size(); ++i)
    if (samplers[i].kind == VSamplerTextureKind::Diffuse)
      pass.BindTexture(VShaderStage::Pixel, static_cast<int>(i),
                       texture ? texture : Vision::GetTextureManager().GetPlainWhiteTexture());
  // The quads depend on the eye's position and direction, so they are built anew for each draw.
  ParticleShapes shapes(*VisRenderContext_cl::GetCurrentContext());
  shapes.Add(group);
  VMeshDrawer::DrawQuads(shapes.m_Vertices);
}
}

// Particles

void VisRenderLoopHelper_cl::CollectParticleGroups(const VisionVisibilityCollector_cl& collector,
                                                   VParticleGroupList& groups)
{
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  groups.Clear();
  for (const VisParticleEffect_cl* effect : collector.GetVisibleParticleEffects())
    for (int i = 0; i < effect->GetGroupCount(); ++i)
    {
      VisParticleGroup_cl* group = effect->GetGroup(i);
      if (group && group->GetParticleCount() > 0 && group->m_VisibleBitmask & context->GetRenderFilterMask())
        groups.Append(group);
    }
  // Groups of one effect overlap, so they keep the order of their file. Sorted one by one, they would change places
  // from frame to frame, and the effect would flicker.
  const hkvVec3& eye = context->GetCamera()->GetPosition();
  // The farthest effects come first, so that nearer ones blend over them: an effect 30 away has
  // the key 900 and precedes one 20 away with 400. All groups of an effect share the key of its
  // box, which lets the stable sort keep them in order.
  std::ranges::stable_sort(groups, std::greater<>(), [&](const VisParticleGroup_cl* group) {
    return (group->GetEffect()->GetVisibilityBoundingBox().GetCenter() - eye).GetLengthSquared();
  });
}

void VisRenderLoopHelper_cl::RenderParticleGroups(const VParticleGroupList& groups, unsigned int renderOrder)
{
  // The pointers are allocated once and never destroyed, so no technique is released while the
  // program exits.
  static auto& technique = *new VSmartPtr<VCompiledTechnique>;
  static auto& piercingTechnique = *new VSmartPtr<VCompiledTechnique>;
  VCompiledShaderPass* pass = groups.GetCount() > 0 ? GetPass(technique, "Particles") : nullptr;
  // Both passes are needed before anything is drawn; if one is missing, even groups that would use
  // the other are left out.
  VCompiledShaderPass* piercingPass = pass ? GetPass(piercingTechnique, "PiercingParticles") : nullptr;
  if (!piercingPass)
    return;
  VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
  // One call draws a single render order, so the caller repeats it for each order it uses. Within
  // an order the groups keep their place in the list, which should already be sorted from far to
  // near.
  for (const VisParticleGroup_cl* group : groups)
    if (static_cast<unsigned int>(group->m_RenderOrder) == renderOrder)
      DrawGroup(*group, group->IsPiercing() ? *piercingPass : *pass);
}

void VisRenderLoopHelper_cl::RenderParticleGroups(const VParticleGroupList& groups, VCompiledShaderPass& pass)
{
  VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
  // This version draws the whole list with the caller's pass and looks at neither render order nor
  // piercing.
  for (const VisParticleGroup_cl* group : groups)
    DrawGroup(*group, pass);
}

// Wall marks

void VisRenderLoopHelper_cl::RenderWallMarks()
{
  static auto& technique = *new VSmartPtr<VCompiledTechnique>;
  const std::vector<VSmartPtr<VParticleWallmark>>& marks = VWallmarkManager::GlobalManager().GetWallmarks();
  // Without any marks, the shader is not even loaded.
  VCompiledShaderPass* pass = marks.empty() ? nullptr : GetPass(technique, "WallMarks");
  if (!pass)
    return;
  const VPerformanceMarker marker("Wall marks");
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  const VisionVisibilityCollector_cl* collector = context->GetVisibilityCollector();
  const IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
  VShaderGlobals::SetView(*context);
  VConstantBufferRegister normal;
  normal.Init(*pass, "MarkNormal");
  pass->SetTexture("LightingBuffer", node ? node->GetGBuffer(IVRendererNode::kGBuffer_Lighting) : nullptr);
  for (const VSmartPtr<VParticleWallmark>& mark : marks)
  {
    hkvAlignedBBox box;
    for (const hkvVec3& corner : mark->GetCorners())
      box.ExpandToInclude(corner);
    // Without a collector there is nothing to cull with, and all marks are drawn.
    if (collector && !collector->CanSee(box))
      continue;
    // The fourth component tells the shader whether the mark has light grid colours. If it has
    // none, the globals may still hold those of an earlier mark, and only this 0 marks them as not
    // meant for it.
    normal.Set(hkvVec4(mark->GetNormal(), mark->m_LightGridColors ? 1.0f : 0.0f));
    if (mark->m_LightGridColors)
      VShaderGlobals::SetLightGridColors(*mark->m_LightGridColors);
    const VSurfaceState state{.transparency = mark->GetTransparency(), .isDoubleSided = true, .writesDepth = false};
    // All marks share this pass, so a failure ends the whole loop and not just this mark.
    if (!pass->Apply(&state))
      return;
    pass->BindTexture(VShaderStage::Pixel, pass->GetSamplerIndexByName(VShaderStage::Pixel, "BaseTexture"),
                      mark->GetTexture());
    VMeshDrawer::DrawQuads(MakeQuad(mark->GetCorners(), mark->GetColor()));
  }
}

// Clouds of fog

namespace
{
// Cached shader of one fog object, kept in the object's device data and reloaded only when its
// source changes.
struct FogShader : VRefTarget
{
  VString source;  // library, effect and parameters of the technique
  VSmartPtr<VCompiledTechnique> technique;
};

// Returns null if the effect is missing.
VCompiledShaderPass* GetFogPass(VFogObject& fog)
{
  const VString source = fog.m_ShaderLibrary + "|" + fog.m_Effect + "|" + fog.m_Parameters;
  if (!fog.m_DeviceData)
    fog.m_DeviceData = new FogShader;
  // The cast is unchecked, so nothing but a FogShader may be stored in a fog object's device data.
  auto& shader = static_cast<FogShader&>(*fog.m_DeviceData);
  if (shader.source != source)
  {
    // The source is stored before loading, so a missing effect is not looked up again in each
    // frame but only after one of the three strings has changed.
    shader.source = source;
    shader.technique = VisShaders_cl::LoadTechnique(fog.m_ShaderLibrary.AsChar(), fog.m_Effect.AsChar(), nullptr,
                                                    fog.m_Parameters.AsChar());
  }
  return shader.technique ? shader.technique->GetPass(0) : nullptr;
}

hkvMat4 GetFogTransform(const VFogObject& fog)
{
  const hkvMat3& axes = fog.GetRotationMatrix();
  const hkvVec3& size = fog.m_Scaling;
  // Scaling the columns stretches the shape along its own axes before it is turned. With a scaling
  // of (2, 1, 1), the point (1, 0, 0) lands 2 units from the fog's position along its x axis.
  return hkvMat4(hkvMat3(axes.GetColumn(0) * size.x, axes.GetColumn(1) * size.y, axes.GetColumn(2) * size.z),
                 fog.GetPosition());
}
}

void VisRenderLoopHelper_cl::RenderFogObjects()
{
  constexpr VSurfaceState kAlphaBlended{.transparency = 2, .writesDepth = false};
  const VisionVisibilityCollector_cl* collector = VisRenderContext_cl::GetCurrentContext()->GetVisibilityCollector();
  for (VFogObject* fog : VFogObject::GetFogObjects())
  {
    const hkvMat4 transform = GetFogTransform(*fog);
    // The culling box encloses the cube from -1 to 1 after the same transformation that the sphere
    // is drawn with, so a turned or stretched cloud is culled by its real extent.
    const hkvAlignedBBox box = hkvAlignedBBox({-1, -1, -1}, {1, 1, 1}).GetTransformed(transform);
    const bool isSeen = fog->IsActive() && fog->IsInLoadedZone() && (!collector || collector->CanSee(box));
    // Clouds that are not seen skip this call, so their shaders are not loaded before they first
    // come into view.
    VCompiledShaderPass* pass = isSeen ? GetFogPass(*fog) : nullptr;
    if (!pass)
      continue;
    const hkvVec4 density(fog->m_Density, 0, 0, 0);
    // A density given in the effect's parameters takes precedence over the object's own value.
    if (!fog->m_Parameters.Contains("Density="))
      pass->GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF("Density", &density.x);
    const VisMeshBuffer_cl* sphere = VRendererNodeHelper::GetSphereMesh();
    BeginMeshRendering();
    AddMeshStreams(sphere, sphere->GetStreamMask());
    SetMeshTransformation(transform);
    RenderMesh(*pass, &kAlphaBlended);
    EndMeshRendering();
  }
}

// Sky

// Loads the sky's mesh once for each scene.
static VDynamicMesh* GetSkyMesh()
{
  struct Sky
  {
    VString model;
    VSmartPtr<VDynamicMesh> mesh;
  };
  static auto& sky = *new Sky;
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  const VString model = scene ? scene->m_SkyModel : VString();
  // The model's name decides, not the scene, so consecutive scenes with the same sky share the
  // mesh. The name is stored even if loading yields nothing, which prevents another attempt in
  // each frame. The returned mesh belongs to this cache and may go away when the model changes.
  if (model != sky.model)
    sky = {model, model.IsEmpty() ? nullptr : VDynamicMesh::LoadFromFile(model.AsChar())};
  return sky.mesh;
}

// Draws the sky around the eye, behind everything else.
void VisRenderLoopHelper_cl::RenderSky()
{
  VDynamicMesh* mesh = GetSkyMesh();
  if (!mesh)
    return;
  const VPerformanceMarker marker("Sky");
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  const VisMeshBuffer_cl* buffer = VisMeshBuffer_cl::GetFromMesh(*mesh);
  VShaderGlobals::SetView(*context);
  VShaderGlobals::SetFadeAlpha(1.0f);
  // The sky moves along with the eye, so the camera can never get closer to any part of it.
  VShaderGlobals::SetWorldMatrix(hkvMat4(hkvMat3(), context->GetCamera()->GetPosition()));
  // Gives each pixel of the sky the farthest depth, however near its mesh is. This and the depth
  // clamp are global OpenGL state that would spoil later drawing, so the loop below skips surfaces
  // with continue and never returns before both are reset.
  glDepthRange(1.0, 1.0);
  glEnable(GL_DEPTH_CLAMP);  // draws the sky's corners at any distance
  VMeshDrawer::Ranges pieces;
  for (size_t i = 0; i < mesh->GetSurfaces().size(); ++i)
  {
    const VisSurface_cl* surface = mesh->GetSurfaces()[i];
    const VCompiledTechnique* own = surface->GetTechnique(VisSurface_cl::kTechnique_Composition);
    // A surface's composition technique takes precedence over its ordinary one.
    const VCompiledTechnique* technique = own ? own : surface->GetTechnique();
    if (!technique || !technique->GetPass(0)->Apply(&surface->m_State))
      continue;
    VSurfaceTextures{.surface = surface}.Bind(*technique->GetPass(0));
    pieces.Clear();
    // Chunks are looked up by the surface's index, so i must match the mesh's own order of
    // surfaces.
    for (const VisMeshBuffer_cl::Chunk& chunk : buffer->GetChunks(static_cast<int>(i)))
      pieces.Add(chunk);
    VMeshDrawer::Draw(*buffer, pieces);
  }
  glDisable(GL_DEPTH_CLAMP);
  glDepthRange(0.0, 1.0);
}
