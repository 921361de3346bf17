#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/Visibility/Visibility.h"

class VisScreenMask_cl;
class VisSurface_cl;

// Marks what is drawn during a block for debuggers of graphics.
class VPerformanceMarker
{
public:
  explicit VPerformanceMarker(const char* name);
  ~VPerformanceMarker();
  VPerformanceMarker(const VPerformanceMarker&) = delete;
  VPerformanceMarker& operator=(const VPerformanceMarker&) = delete;
};

// Places in the drawing of a picture where others may draw too, in the order in which they are raised.
enum VRenderHook : unsigned int
{
  // Composition pass
  kHook_BeforeOpaque = 0x8,
  kHook_AfterOpaque = 0x4000,
  kHook_BeforeSky = 0x20,
  // Translucency pass, which goes on with the two lists below
  kHook_BeforeTranslucency = 0x80000000,
  // Final stage
  kHook_AfterGrading = 0x80004000,
  kHook_BeforeScreenMasks = 0x200000,
  kHook_Gui = 0x400000
};

// Particles, meshes and wall marks are drawn at the hook that is their render order.
inline constexpr unsigned int kHook_WallMarks = 0x2;
inline constexpr unsigned int kHook_ResolveColor = 0x100;
inline constexpr unsigned int kHooksBeforeTransparent[] = {kHook_WallMarks, 0x80, 0x20000000, kHook_ResolveColor};
inline constexpr unsigned int kHooksAfterTransparent[] = {0x200, 0x800, 0x8000, 0x10000, 0x20000, 0x40000000, 0x80000};

// What Vision::Callbacks.OnRenderHook carries.
class VRenderHookData : public IVisCallbackDataObject_cl
{
public:
  VRenderHookData(VisCallback_cl* sender, VisRenderContext_cl* context, unsigned int hook)
      : IVisCallbackDataObject_cl(sender),
        m_Context(context),
        m_EntryConst(hook)
  {}
  VisRenderContext_cl* m_Context;  // the current one
  unsigned int m_EntryConst;       // VRenderHook
};

// Draws what a render context shows.
class IVisRenderLoop_cl : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  virtual void OnDoRenderLoop(void* userData) = 0;  // with the context current; gets its user data
  virtual void OnSkipRenderLoop() {}  // called instead while drawing is off: do only what game logic depends on
};

struct VShaderAssignment  // a part of an entity and what it is drawn with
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
  void OnDoRenderLoop(void* userData) override;  // clears the targets and draws all that is visible
  virtual void DrawDynamicLight() {}
  virtual void OnFieldOfViewChanged(float /*fovX*/, float /*fovY*/) {}
  virtual void OnClipPlanesChanged(float /*nearPlane*/, float /*farPlane*/) {}
  virtual void OnProjectionChanged(const hkvMat4&) {}

  // Surfaces of static geometry switch to their technique of a slot, where they have one.
  static void SetCustomTechniqueActive(const VStaticGeometryList& geometry, int techniqueSlot);
  static void DrawStaticGeometryShaders(const VStaticGeometryList& geometry, int passType);        // only of this type
  static void DrawStaticGeometry(const VStaticGeometryList& geometry, VCompiledShaderPass& pass);  // all with one pass

  static void DrawEntitiesShaders(const VEntityList& entities, int techniqueSlot, int passType);
  static void DrawForegroundEntities(int /*passType*/) {}  // there are none

  static void TriggerRenderHook(unsigned int hook);
};

// Draws one entity. Both stand between BeginEntityRendering and EndEntityRendering.
void DrawEntityShaderPass(VisBaseEntity_cl& entity, VCompiledShaderPass& pass);
void RenderEntityWithShaders(VisBaseEntity_cl& entity, std::span<const VShaderAssignment> assignments);

// Single steps of drawing, for loops and effects of the game.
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
                    int stencil = 0);  // a bit for each colour target

  static void BeginEntityRendering();
  static void EndEntityRendering();

  // Any mesh: between the brackets set what is needed, then draw. Brackets don't nest.
  static void BeginMeshRendering();  // with the identity as transformation, without streams and textures
  static void ResetMeshStreams();
  static void AddMeshStreams(const VisMeshBuffer_cl* mesh, unsigned int streamMask);  // the first one has the indices
  static void SetMeshTransformation(const hkvMat4& objectToWorld);
  static void BindMeshTexture(int sampler, VTextureObject* texture);  // in place of the pass's own, until EndMesh...
  static void BindMeshTexture(int sampler, VTextureObject* texture, const VSamplerState& state);
  static void RenderMesh(VCompiledShaderPass& pass, const VSurfaceState* surface = nullptr);  // all triangles
  static void RenderMesh(VCompiledShaderPass& pass, int firstPrimitive, int primitiveCount,
                         const VSurfaceState* surface = nullptr);
  static void EndMeshRendering();

  // Parts of the picture
  static void RenderSky();
  static void RenderParticleGroups(const VParticleGroupList& groups, unsigned int renderOrder);
  static void RenderParticleGroups(const VParticleGroupList& groups, VCompiledShaderPass& pass);
  static void RenderWallMarks();
  static void RenderFogObjects();
  static void RenderScreenMasks();  // all of them below kHook_BeforeScreenMasks that nobody draws himself
  static void RenderScreenMasks(const VObjectList<VisScreenMask_cl>& masks);
  static void RenderProfiling(int stage);  // in stage 1, over everything
  static VString s_ProfilingGroup;         // which one it shows; "" for none

  // Groups of the visible effects that match the context's filter, farthest first.
  static void CollectParticleGroups(const VisionVisibilityCollector_cl& collector, VParticleGroupList& groups);

  // Can the shadow of a box fall into the frustum? The first call prepares many of the second.
  static void ComputeLightFrustumDistances(const hkvVec3& lightPosition, const VisFrustum_cl& frustum);
  static bool CompareLightFrustumDistances(const hkvAlignedBBox& box);
};

class DeferredShadingHelpers_cl
{
public:
  static void SetShaderPreference(int) {}  // there is only one kind of shaders
};
