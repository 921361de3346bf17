/*
 * Draws many lights at once, tile by tile, into the lighting buffer. When visibility for the
 * initial pass is known, a callback hands the constants of the visible lights to m_Culling and
 * schedules it as a task. Execute later waits for that task and draws each tile's lights in
 * batches, and the directional lights over the whole screen. The task and the methods here share
 * m_Culling, so WaitForCulling has to come before the grid, the light lists or the results are
 * touched.
 */
#include "Game/Rendering/Lights/VaelLights.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/VaelLightsNonTiled.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>

V_DEFINE_CLASS(VaelLights, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(VaelLights, VaelLights_BuildVarList, "Vael Lights");

constexpr int kTrianglesPerTile = 2;

VaelLights::VaelLights(InferredRenderingSystem* node)
    : LightPass(RenderOrder::kTiledLights, kBuffer_Depth | kBuffer_Normals)
{
  SetMadeByCode(node != nullptr);
  JoinNode(node);
}

VaelLights::~VaelLights()
{
  // Does nothing if the pass was never initialized or is already shut down, because
  // m_IsInitialized is checked first.
  VaelLights::DeInitializePostProcessor();
}

void VaelLights::VaelLights_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VaelLights::DebugTiles, VULPTYPE_BOOL>("DebugTiles", "FALSE", "Tiling debug view");
  list.Add<&VaelLights::LightDistanceOptimization, VULPTYPE_BOOL>("LightDistanceOptimization", "TRUE");
  list.Add<&VaelLights::TileWidth>("TileWidth", "128", "Tile width in pixels");
  list.Add<&VaelLights::TileHeight>("TileHeight", "128", "Tile height in pixels");
}

void VaelLights::Serialize(VArchive& archive)
{
  InferredRenderingSystem* node = ExchangeNode(archive);
  // Holds the place of an integer in the archive whose value is ignored. The order of the
  // arguments below is the storage format, so changing it would break stored data.
  int32_t reserved = 0;
  archive.Exchange(reserved, LightDistanceOptimization, TileWidth, TileHeight);
  JoinNode(node);
}

// Set-up

void VaelLights::InitializePostProcessor()
{
  if (!CanInitialize())
    return;
  CreateLightContext("VaelLights");
  CompileTechniques();
  PrepareLightClippingVolumes(m_ClippingVolumes);
  // The grid has to exist before BuildTileMeshes, which reads the view and the tiles from
  // m_Culling.
  UpdateGrid();
  BuildTileMeshes();
  OnComponentsChanged();
  // Registered after the grid is set up, because the callback fills m_Culling and starts the task.
  Vision::Callbacks.OnVisibilityPerformed.RegisterCallback(this);
  m_IsInitialized = true;
}

void VaelLights::DeInitializePostProcessor()
{
  if (!m_IsInitialized)
    return;
  // The order matters: without the callback no new task can start, and after the wait no running
  // task uses m_Culling any more.
  Vision::Callbacks.OnVisibilityPerformed.DeregisterCallback(this);
  WaitForCulling();
  // Otherwise, results from before the shutdown could be drawn after the next initialization.
  m_Culling.m_AreResultsReady = false;
  std::ranges::fill(m_Shaders, Shaders());
  m_AreShadersWarm = false;
  m_TileMesh = m_LightIndexStream = nullptr;
  m_ClippingVolumes = {};
  ReleaseLightContext();
  m_IsInitialized = false;
}

void VaelLights::CompileTechniques()
{
  constexpr const char* kNames[kKindCount] = {"Tiled_DirLight", "Tiled_PointLight", "Tiled_SpotLight"};
  constexpr int kInstanceCount = 1;  // one instance draws all lights of a batch
  VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("ShaderLibs/VaelLights.ShaderLib");
  // The shader for n lights is stored at index n - 1, which DrawTileBatches relies on. Without the
  // library all entries stay null, and their batches are skipped.
  for (int kind = 0; library && kind < kKindCount; ++kind)
    for (int lightCount = 1; VSmartPtr<VaelTiledLightShader> & shader : m_Shaders[kind])
    {
      VTechniqueConfig config;
      config.AddInclusionTag("NUM_INSTANCES", kInstanceCount);
      config.AddInclusionTag("NUM_LIGHTS", lightCount);
      const auto technique = VisShaders_cl::CreateTechnique(kNames[kind], nullptr, &config, 0, library);
      shader = technique ? VCast<VaelTiledLightShader>(technique->GetPass(0)) : nullptr;
      if (shader)
        SetupTiledPass(*shader, lightCount, kInstanceCount);
      ++lightCount;
    }
}

void VaelLights::SetupTiledPass(VaelTiledLightShader& shader, int lightsPerInstance, int instanceCount) const
{
  // Sets only what stays the same from frame to frame. The corner constants follow in
  // UpdateViewConstants, the lights in DrawTileBatches.
  BindGBuffer(shader, shader.m_View);
  shader.m_LightsPerInstance = lightsPerInstance;
  shader.m_InstanceCount = instanceCount;
  const hkvVec2 texel = GetTexelSize();
  shader.m_View.inverseTextureSize.Set(texel.x, texel.y);
}

void VaelLights::UpdateGrid()
{
  const LitView view = GetView();
  // Turns half the picture's size at distance 1 into a full angle: a slope of 1 gives 2 * 45 = 90
  // degrees. This assumes that the view is symmetrical about its axis.
  const auto getAngle = [](float slope) { return 2.0f * std::atan(slope) * kDegreesPerRadian; };
  // A task that is still running may be reading the grid that is about to change.
  WaitForCulling();
  m_Culling.SetGridParameters(view.width, view.height, TileWidth, TileHeight, getAngle(view.lowerRight.x),
                              getAngle(view.lowerRight.y));
}

void VaelLights::BuildTileMeshes()
{
  constexpr float kDepth = 0.5f;
  constexpr int kLightIndexCount = 32;
  const LitView& view = m_Culling.GetView();
  std::vector<VSimpleVertex> vertices;
  const auto addCorner = [&](int x, int y) {
    // Converts pixels to clip space, where y points up. In a picture of 1280 x 720, the pixel
    // corner (128, 180) has the shares 0.1 and 0.25 and becomes (-0.8, 0.5).
    const hkvVec2 share(static_cast<float>(x) / static_cast<float>(view.width),
                        static_cast<float>(y) / static_cast<float>(view.height));
    vertices.push_back({{2.0f * share.x - 1.0f, 1.0f - 2.0f * share.y, kDepth}, {}});
  };
  const auto addQuad = [&](const LitRegion& area) {
    addCorner(area.left, area.bottom);
    addCorner(area.right, area.bottom);
    addCorner(area.left, area.top);
    addCorner(area.right, area.bottom);
    addCorner(area.right, area.top);
    addCorner(area.left, area.top);
  };
  for (const LightTile& tile : m_Culling.GetTiles())
    addQuad(tile.region);
  // Has to stay the last quad, since RenderTiles finds it by counting back from the end of the
  // mesh.
  addQuad(view.GetWholeRegion());
  m_TileMesh = VisMeshBuffer_cl::Create(vertices);
  m_LightIndexStream = VisMeshBuffer_cl::CreateNumbers(kLightIndexCount);
}

void VaelLights::SetFOV(float fovX, float fovY)
{
  LightPass::SetFOV(fovX, fovY);
  // Before initialization there is nothing to update; InitializePostProcessor builds the grid
  // itself. The tile mesh is kept, because its vertices depend on pixel positions and not on
  // angles.
  if (m_IsInitialized)
    UpdateGrid();
}

// The angles of SetFOV reach the projection, and therefore the picture, only in the next frame.
void VaelLights::SetCustomProjectionMatrix(const hkvMat4&)
{
  if (m_IsInitialized)
    UpdateGrid();
}

void VaelLights::OnComponentsChanged()
{
  // Without a VaelLightsNonTiled component next to it, this pass has to take the lights that need
  // their own volume too, or they would be missing from the picture.
  m_IsOnlyLightPass = !GetOwner() || !GetOwner()->FindExactComponent<VaelLightsNonTiled>();
}

// The lights of a frame

void VaelLights::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  // Visibility is also determined for other contexts, whose lights must not replace those of the
  // main view.
  if (context == GetSystem()->GetInitialPassContext())
    GatherVisibleLights(context->GetVisibilityCollector()->GetVisibleLights());
}

void VaelLights::GatherVisibleLights(const VisLightSrcCollection_cl& lights)
{
  constexpr int kMaxVisibleLights = 1024;
  constexpr int kTaskPriority = 1;
  WaitForCulling();  // the results of a frame that was not drawn may still be missing
  m_Culling.BeginFrame(GetSystem()->GetViewContext()->GetCamera()->GetWorldToCameraTransformation());
  int count = 0;
  // Null entries count towards the limit as well; entries after the first 1024 are ignored.
  for (VisLightSource_cl* light : lights)
    if (count++ < kMaxVisibleLights && light)
      GatherLight(*light);
  // Scheduled only after the last light was added, since the lists belong to the task from here
  // until WaitForCulling.
  Vision::GetThreadManager()->ScheduleTask(&m_Culling, kTaskPriority);
}

void VaelLights::GatherLight(VisLightSource_cl& light)
{
  VaelLightData& data = VaelLightData::GetOrCreate(light);
  // VaelLightsNonTiled uses the same NeedsOwnVolume test to pick its lights, so both places have
  // to change together.
  if (data.GetLightFade() <= 0.0f || (!m_IsOnlyLightPass && NeedsOwnVolume(data)))
    return;
  // A negative distance means that there is no limit.
  if (!LightDistanceOptimization)
    data.m_RenderDistance = -1.0f;
  const LightValues values = GetLightValues(light, data.GetLightFade());
  // With a radius of 500, a render distance of 300 gives a range of 300, and -1 gives 500. The
  // constants in values keep the full radius either way.
  const float range =
      data.m_RenderDistance < 0.0f ? light.GetRadius() : std::min(data.m_RenderDistance, light.GetRadius());
  switch (light.GetType())
  {
    case VisLightType::Point:
      return m_Culling.AddPoint(values, range);
    case VisLightType::Directional:
      return m_Culling.AddDirectional(values);
    case VisLightType::Spot:
      return m_Culling.AddSpot(values, range);
  }
}

void VaelLights::WaitForCulling()
{
  Vision::GetThreadManager()->WaitForTask(&m_Culling);
}

// Drawing

void VaelLights::Execute()
{
  constexpr unsigned int kCustomLightGeometry = 0x80000;  // flag of surfaces
  const VPerformanceMarker marker("VaelLights");
  InferredRenderingSystem& node = *GetSystem();
  node.ClearLightingBufferOnce();
  ExecuteTiled();
  {
    const VPerformanceMarker geometryMarker("RenderCustomLightGeometry");
    node.RenderStaticGeometryUserFlags(kCustomLightGeometry, false);
  }
  FinishLightingBuffer(node.FindExactComponent<VaelLightsNonTiled>());
}

void VaelLights::ExecuteTiled()
{
  const VPerformanceMarker marker("ExecuteTiled");
  DeferredShadingHelpers_cl::SetShaderPreference(kLightShaderPreference);
  // Has to come before the flag is read, because the results are complete only when the task has
  // ended.
  WaitForCulling();
  // Resets the flag so that each result is drawn once. If no lights were gathered since, the next
  // call draws no tiles.
  if (std::exchange(m_Culling.m_AreResultsReady, false))
    RenderTiles();
}

void VaelLights::UpdateViewConstants() const
{
  const ScreenVectors screen = ComputeFrustumCorners(*GetSystem());
  // Each shader has its own copy of the view constants, so all of them need the current corners.
  for (const Shaders& shaders : m_Shaders)
    for (const VSmartPtr<VaelTiledLightShader>& shader : shaders)
      if (shader)
        shader->m_View.SetCornerConstants(screen, LightViewConstants::Geometry::Screen);
}

// Draws an empty area with each shader. Drivers complete a shader when it is first used, which would cause a delay when
// a tile first gets a batch of a new size.
void VaelLights::WarmUpShaders() const
{
  VisRenderStates_cl::SetScissor(VPixelRectangle());
  // Directional shaders are left out and are first used when a batch needs them.
  for (const Kind kind : {kKind_Point, kKind_Spot})
    for (VaelTiledLightShader* shader : m_Shaders[kind])
      if (shader)
        VisRenderLoopHelper_cl::RenderMesh(*shader, 0, kTrianglesPerTile);
}

// Draws all tiles, sorted by the size of their batches, so that each shader is set only once.
void VaelLights::RenderTiles()
{
  UpdateViewConstants();
  VisRenderLoopHelper_cl::BeginMeshRendering();
  VisRenderLoopHelper_cl::AddMeshStreams(m_TileMesh, kStream_Position);
  // The streams are chosen once for all shaders, using the mask of the point shader for one light.
  if (const VaelTiledLightShader* shader = m_Shaders[kKind_Point][0])
    VisRenderLoopHelper_cl::AddMeshStreams(m_LightIndexStream, shader->GetStreamMask());
  if (!std::exchange(m_AreShadersWarm, true))
    WarmUpShaders();

  // The index of the first of the last two triangles: 60 tiles make 122 triangles, so the quad for
  // the whole screen starts at 120.
  const int wholeScreen = m_TileMesh->GetPrimitiveCount() - kTrianglesPerTile;
  for (size_t size = VaelTiledLightShader::kMaxLights; size > 0; --size)
    DrawTileBatches(kKind_Directional, size, m_Culling.GetDirectionals(), m_Culling.GetView().GetWholeRegion(),
                    wholeScreen);
  for (const Kind kind : {kKind_Point, kKind_Spot})
    for (size_t size = VaelTiledLightShader::kMaxLights; size > 0; --size)
      for (int primitive = 0; const LightTile& tile : m_Culling.GetTiles())
      {
        DrawTileBatches(kind, size, kind == kKind_Point ? tile.points : tile.spots, tile.region, primitive);
        primitive += kTrianglesPerTile;
      }

  VisRenderStates_cl::SetScissor({});
  VisRenderLoopHelper_cl::EndMeshRendering();
}

// Draws the batches of this size in a tile. The lights of a tile are divided into full batches and one with the
// remaining lights.
void VaelLights::DrawTileBatches(Kind kind, size_t batchSize, LightBatch lights, const LitRegion& tile,
                                 int firstPrimitive) const
{
  constexpr size_t kFullSize = VaelTiledLightShader::kMaxLights;
  VaelTiledLightShader* shader = m_Shaders[kind][batchSize - 1];
  // With 19 lights the batches have 8, 8 and 3 lights. The call for size 8 draws the first two,
  // the call for size 3 draws the last one, and the calls for other sizes draw nothing.
  for (size_t first = 0; shader && first < lights.size(); first += kFullSize)
  {
    const LightBatch batch = lights.subspan(first, std::min(kFullSize, lights.size() - first));
    if (batch.size() != batchSize)
      continue;
    // Starts with a real light's region. An empty LitRegion would pull the left and top edges to
    // 0.
    LitRegion region = batch[0]->region;
    for (const TiledLightRecord* light : batch)
      region.Include(light->region);
    // The lights can reach far beyond the tile, so their common region is cut down to it.
    shader->m_View.LimitTo(region.GetIntersection(tile));
    shader->SetLightConstants(batch);
    VisRenderLoopHelper_cl::RenderMesh(*shader, firstPrimitive, kTrianglesPerTile);
  }
}
