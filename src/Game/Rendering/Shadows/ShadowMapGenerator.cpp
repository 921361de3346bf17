/*
 * Draws the views of one shadow map into a shared texture, each through a render context of its
 * own. Initialize creates the contexts, and Update ties them to the player's view while the map is
 * enabled. The render loop calls BeginView and EndView for every view; the bits in m_RenderedViews
 * show where a round starts and ends, so that the texture is cleared once and post-processed once.
 * A static map then switches its contexts off until ForgetPicture asks for another round.
 */
#include "Game/Rendering/Shadows/ShadowMapGenerator.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Light.h"
#include "Game/Rendering/RenderOrder.h"
#include "Game/Rendering/Shadows/ShadowFillSet.h"
#include "Game/Rendering/Shadows/ShadowMapRenderLoop.h"

// Life

VShadowMapGeneratorBase::VShadowMapGeneratorBase(VLightShadowMap& shadowMap)
    : m_ShadowMap(shadowMap),
      m_RendererNode(shadowMap.GetComponent().GetRendererNode())
{
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  Vision::Callbacks.OnRendererNodeSwitching.RegisterCallback(this);
}

VShadowMapGeneratorBase::~VShadowMapGeneratorBase() = default;

void VShadowMapGeneratorBase::Initialize()
{
  // The order matters: CreateContext hands the render loop to each context, and Update
  // dereferences the contexts of all views.
  m_RenderLoop = new VShadowMapRenderLoop(this);
  for (int i = 0; i < m_ShadowMap.GetViewCount(); ++i)
    CreateContext(i);
  Update();
  m_ShadowMap.GetFillSet().Init(m_ShadowMap);
  m_ClearTechnique = VisShaders_cl::CreateTechnique("ClearShadowMap");
}

void VShadowMapGeneratorBase::CreateContext(int index)
{
  const IVShadowMapComponent& component = m_ShadowMap.GetComponent();
  VTextureObject* target = m_ShadowMap.GetShadowMapTexture();
  VShadowMapView& view = m_ShadowMap.GetView(index);
  view.m_Cascade = {};
  view.m_DepthStencilState = nullptr;
  view.m_RenderContext = new VisRenderContext_cl;

  VisRenderContext_cl& context = *view.m_RenderContext;
  context.SetName("ShadowmapGenerator");
  // Views 0 to 3 add 0, 0.17, 0.33 and 0.5. The views of a map thus have different priorities, but
  // stay below a light whose sort value is higher by 1.
  context.SetPriority(RenderOrder::kShadowMaps + static_cast<float>(component.GetLight()->GetSortValue()) +
                      static_cast<float>(index) / 6.0f);
  context.SetRenderTarget(0, target);
  context.SetDepthStencilTarget(m_ShadowMap.GetDepthStencilTarget());
  view.SetViewport(target->GetWidth(), target->GetHeight());
  view.CopyTemplate();

  auto* collector = new VaelVisibilityCollector;
  collector->m_DrawsFrontFaces = component.m_FrontFacingShadows;
  context.SetVisibilityCollector(collector);
  context.SetRenderFlags(GetRenderFlags());
  context.SetRenderFilterMask(static_cast<unsigned int>(component.m_FilterBitmask));
  context.SetRenderLoop(m_RenderLoop);
  context.SetUserData(this);
  context.SetRenderingEnabled(m_IsEnabled);
  VisRenderer_cl::GetContextContainer().AddContext(&context);
}

int VShadowMapGeneratorBase::GetRenderFlags() const
{
  using Component = IVShadowMapComponent;
  const int types = m_ShadowMap.GetComponent().m_GeometryTypes;
  int flags = 0;
  if (!(types & Component::kGeometry_Entities))
    flags |= VisRenderContext_cl::kRender_NoEntities;
  // One flag covers terrain and static meshes, so it is set only if neither is wanted.
  if (!(types & (Component::kGeometry_Terrain | Component::kGeometry_StaticMeshes)))
    flags |= VisRenderContext_cl::kRender_NoStaticGeometry;
  return flags;
}

void VShadowMapGeneratorBase::DeInitialize()
{
  for (VShadowMapView& view : m_ShadowMap.GetViews())
  {
    VisRenderer_cl::GetContextContainer().RemoveContext(view.m_RenderContext);
    view.m_RenderContext = nullptr;
    view.m_DepthStencilState = nullptr;
  }
  m_RenderLoop = nullptr;
  // While this is false, callbacks don't reach Update, which would dereference the contexts
  // released above.
  m_IsEnabled = false;
  m_IsRendered = false;
}

void VShadowMapGeneratorBase::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnRendererNodeSwitching)
  {
    IVRendererNode* node = static_cast<const VRendererNodeData*>(data)->m_Node;
    if (!node || node == m_RendererNode.Get())
      return;
    m_RendererNode = node;
  }
  if (m_IsEnabled)
    Update();
}

// Drawing

void VShadowMapGeneratorBase::SetEnabled(bool enabled)
{
  m_IsEnabled = enabled;
  EnableContexts();
}

void VShadowMapGeneratorBase::ForgetPicture()
{
  m_IsRendered = false;
  EnableContexts();
}

void VShadowMapGeneratorBase::EnableContexts()
{
  const bool isDone = m_IsRendered && m_ShadowMap.IsStatic();
  for (const VShadowMapView& view : m_ShadowMap.GetViews())
    if (view.m_RenderContext)
      view.m_RenderContext->SetRenderingEnabled(m_IsEnabled && !isDone);
}

void VShadowMapGeneratorBase::Update()
{
  VisRenderContext_cl* mainView = m_RendererNode ? m_RendererNode->GetViewContext() : nullptr;
  m_MainFrustum = mainView ? mainView->GetViewFrustum() : VisFrustum_cl();
  for (const VShadowMapView& view : m_ShadowMap.GetViews())
    view.m_RenderContext->SetReferenceContext(mainView);
}

// Draws a whole round outside the normal order of contexts, so the visibility has to be computed
// here before each view is drawn. After the last view EndView sets m_IsRendered, and a further
// call returns at once.
void VShadowMapGeneratorBase::RenderNow()
{
  if (m_IsRendered)
    return;
  const VSmartPtr<VisRenderContext_cl> current = VisRenderContext_cl::GetCurrentContext();
  Update();
  for (const VShadowMapView& view : m_ShadowMap.GetViews())
  {
    view.m_RenderContext->GetVisibilityCollector()->Update(*view.m_RenderContext);
    view.m_RenderContext->Render();
  }
  if (current)
    current->Activate();
}

void VShadowMapGeneratorBase::BeginView()
{
  if (m_RenderedViews != 0)
    return;
  m_Casters.clear();
  VisRenderContext_cl& context = *VisRenderContext_cl::GetCurrentContext();
  int x = 0, y = 0, width = 0, height = 0;
  context.GetViewport(x, y, width, height);
  const VTextureObject& target = *m_ShadowMap.GetShadowMapTexture();
  // The views share the texture, so the viewport is widened to all of it for the clearing and then
  // set back to the first view's part.
  context.SetViewport(0, 0, target.GetWidth(), target.GetHeight());
  context.Activate();
  Clear();
  context.SetViewport(x, y, width, height);
  context.Activate();
}

void VShadowMapGeneratorBase::Clear()
{
  VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_All, 1, m_ShadowMap.GetFillSet().GetClearColor());
}

void VShadowMapGeneratorBase::EndView(int view)
{
  m_RenderedViews |= 1u << view;
  // With four views the mask is (1 << 4) - 1 = 15, so the round ends once bits 0 to 3 are set, in
  // whatever order the views were drawn.
  if (m_RenderedViews != (1u << m_ShadowMap.GetViewCount()) - 1)
    return;
  // An object drawn in several views was added several times. std::unique only removes equal
  // neighbours, hence the sort, and std::less orders even pointers to unrelated objects reliably.
  std::ranges::sort(m_Casters, std::less<>());
  m_Casters.erase(std::unique(m_Casters.begin(), m_Casters.end()), m_Casters.end());
  m_ShadowMap.GetFillSet().PostProcess();
  m_RenderedViews = 0;
  m_IsRendered = true;
  EnableContexts();
}

// Point lights

void VShadowMapGeneratorPoint::Initialize()
{
  // The base class must run first, because CreateContext sets the state of each view to null.
  // Views 0 and 1 then get the state with mark 0, views 2 and 3 the one with mark 1. The views
  // point into this generator, so DeInitialize resets the pointers.
  VShadowMapGeneratorBase::Initialize();
  for (const uint8_t mark : {uint8_t{0}, uint8_t{1}})
    m_DepthStencilStates[mark] = {.stencilTest = true,
                                  .stencilReference = mark,
                                  .stencilReadMask = 1,
                                  .stencilWriteMask = 1,
                                  .stencilComparison = VComparison::Equal};
  for (int i = 0; i < GetShadowMap().GetViewCount(); ++i)
    GetShadowMap().GetView(i).m_DepthStencilState = &m_DepthStencilStates[i / 2];
}

void VShadowMapGeneratorPoint::Clear()
{
  VShadowMapGeneratorBase::Clear();
  if (!m_ClearTechnique)
    return;
  const auto size = static_cast<float>(GetShadowMap().GetShadowMapTexture()->GetWidth());
  // The texture is taken to be square. With 1024 texels the middle is (512, 512), and the right
  // triangle has the corners (1024, 0), (1024, 1024) and (512, 512); the left one mirrors it.
  const hkvVec3 middle(size / 2, size / 2, 0);
  const VSimpleVertex rightAndLeft[] = {{{size, 0, 0}, {1, 0}}, {{size, size, 0}, {1, 1}}, {middle, {0, 1}},
                                        {middle, {0, 1}},       {{0, size, 0}, {1, 0}},    {{0, 0, 0}, {0, 0}}};
  DeferrishlyRendererNode::RenderVertices(rightAndLeft, *m_ClearTechnique->GetPass(0),
                                          Vision::GetTextureManager().GetPlainWhiteTexture());
}
