#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/Visibility/Visibility.h"

class VisScreenMask_cl;
class VisSurface_cl;

// Labels the draw calls of a scope for GPU debuggers.
class VPerformanceMarker
{
public:
  explicit VPerformanceMarker(const char* name);
  ~VPerformanceMarker();
  VPerformanceMarker(const VPerformanceMarker&) = delete;
  VPerformanceMarker& operator=(const VPerformanceMarker&) = delete;
};

// Points in the frame at which other code may draw, in the order in which they are raised.
enum VRenderHook : unsigned int
{
  // Composition pass
  kHook_BeforeOpaque = 0x8,
  kHook_AfterOpaque = 0x4000,
  kHook_BeforeSky = 0x20,
  // Translucency pass, followed by the particle and wall-mark hooks below
  kHook_BeforeTranslucency = 0x80000000,
  // Final stage
  kHook_AfterGrading = 0x80004000,
  kHook_BeforeScreenMasks = 0x200000,
  kHook_Gui = 0x400000
};

// Particles, meshes and wall marks are drawn at the hook that is equal to their render order.
inline constexpr unsigned int kHook_WallMarks = 0x2;
inline constexpr unsigned int kHook_ResolveColor = 0x100;
inline constexpr unsigned int kHooksBeforeTransparent[] = {kHook_WallMarks, 0x80, 0x20000000, kHook_ResolveColor};
inline constexpr unsigned int kHooksAfterTransparent[] = {0x200, 0x800, 0x8000, 0x10000, 0x20000, 0x40000000, 0x80000};

// The data of Vision::Callbacks.OnRenderHook.
class VRenderHookData : public IVisCallbackDataObject_cl
{
public:
  VRenderHookData(VisCallback_cl* sender, VisRenderContext_cl* context, unsigned int hook)
      : IVisCallbackDataObject_cl(sender),
        m_Context(context),
        m_EntryConst(hook)
  {}
  VisRenderContext_cl* m_Context;  // the current context
  unsigned int m_EntryConst;       // VRenderHook
};

// Draws the content of a render context.
class IVisRenderLoop_cl : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  virtual void OnDoRenderLoop(void* userData) = 0;  // called while the context is current, with its user data
  virtual void OnSkipRenderLoop() {}  // called instead while drawing is off; does only what game logic depends on
};

struct VShaderAssignment  // a submesh of an entity with its surface and shader pass
{
  int submesh;
  VisSurface_cl* surface;
  VCompiledShaderPass* pass;
};

// Draws objects with the techniques of their surfaces.
class VisionRenderLoop_cl : public IVisRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  void OnDoRenderLoop(void* userData) override;  // clears the targets and draws everything visible
  virtual void DrawDynamicLight() {}
  virtual void OnFieldOfViewChanged(float /*fovX*/, float /*fovY*/) {}
  virtual void OnClipPlanesChanged(float /*nearPlane*/, float /*farPlane*/) {}
  virtual void OnProjectionChanged(const hkvMat4&) {}

  // Switches static geometry to the technique in the given slot, for surfaces that have one.
  static void SetCustomTechniqueActive(const VStaticGeometryList& geometry, int techniqueSlot);
  // Draws only passes of this type.
  static void DrawStaticGeometryShaders(const VStaticGeometryList& geometry, int passType);
  // Draws everything with one pass.
  static void DrawStaticGeometry(const VStaticGeometryList& geometry, VCompiledShaderPass& pass);

  static void DrawEntitiesShaders(const VEntityList& entities, int techniqueSlot, int passType);
  static void DrawForegroundEntities(int /*passType*/) {}  // the engine has no foreground entities

  static void TriggerRenderHook(unsigned int hook);
};

// Draw one entity. Both must be called between BeginEntityRendering and EndEntityRendering.
void DrawEntityShaderPass(VisBaseEntity_cl& entity, VCompiledShaderPass& pass);
void RenderEntityWithShaders(VisBaseEntity_cl& entity, std::span<const VShaderAssignment> assignments);

// Low-level drawing operations for the game's render loops and effects.
class VisRenderLoopHelper_cl
{
public:
  // Clears targets of the current context, inside its viewport.
  enum ClearFlags
  {
    kClear_Color = 1,
    kClear_Depth = 2,
    kClear_Stencil = 4,
    kClear_All = 7
  };
  static void Clear(int flags, int targetMask = 1, const hkvVec4& color = {0, 0, 0, 1}, float depth = 1.0f,
                    int stencil = 0);  // targetMask has a bit for each colour target

  static void BeginEntityRendering();
  static void EndEntityRendering();
  static bool IsOpen();  // true between Begin and End, of entities as well as of meshes

  // Drawing arbitrary meshes: set streams and textures between Begin and End, then render. The pairs must not be
  // nested.
  static void BeginMeshRendering();  // starts with the identity transform and no streams or textures
  static void ResetMeshStreams();
  // Adds vertex streams of a mesh. The first mesh also supplies the indices.
  static void AddMeshStreams(const VisMeshBuffer_cl* mesh, unsigned int streamMask);
  static void SetMeshTransformation(const hkvMat4& objectToWorld);
  // Overrides the pass's texture until EndMeshRendering.
  static void BindMeshTexture(int sampler, VTextureObject* texture);
  static void RenderMesh(VCompiledShaderPass& pass, const VSurfaceState* surface = nullptr);  // draws all triangles
  static void RenderMesh(VCompiledShaderPass& pass, int firstPrimitive, int primitiveCount,
                         const VSurfaceState* surface = nullptr);
  static void EndMeshRendering();

  // Parts of the scene
  static void RenderSky();
  static void RenderParticleGroups(const VParticleGroupList& groups, unsigned int renderOrder);
  static void RenderParticleGroups(const VParticleGroupList& groups, VCompiledShaderPass& pass);
  static void RenderWallMarks();
  static void RenderFogObjects();
  // Draws the masks below kHook_BeforeScreenMasks, except for those that effects draw themselves.
  static void RenderScreenMasks();
  static void RenderScreenMasks(const VObjectList<VisScreenMask_cl>& masks);
  static void RenderProfiling(int stage);  // draws the profiling overlay in stage 1
  static VString s_ProfilingGroup;         // the group that the overlay shows; "" for none

  // Collects the groups of the visible effects that match the context's filter, farthest first.
  static void CollectParticleGroups(const VisionVisibilityCollector_cl& collector, VParticleGroupList& groups);

  // Shadow caster culling: call the first function once for a light, then the second to test whether a box's shadow can
  // reach the frustum.
  static void ComputeLightFrustumDistances(const hkvVec3& lightPosition, const VisFrustum_cl& frustum);
  static bool CompareLightFrustumDistances(const hkvAlignedBBox& box);
};

class DeferredShadingHelpers_cl
{
public:
  static void SetShaderPreference(int) {}  // ignored: there is only one shader model
};
