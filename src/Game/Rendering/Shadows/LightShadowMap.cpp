/*
 * Keeps a light's shadow texture together with its cameras and texture matrices, and makes a
 * generator whenever the texture has to be drawn. Create works in a fixed order: Init sets up the
 * views, FollowLight places the cameras, and CreateGenerator adds the targets and the generator.
 * Afterwards Update drops the generator of a finished static map, and when a movable light has
 * changed, it places the cameras again and requests a new picture. The texture outlives the
 * generators, so a finished map stays readable.
 */
#include "Game/Rendering/Shadows/LightShadowMap.h"

#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Light.h"
#include "Game/Rendering/Shadows/ShadowFillSet.h"
#include "Game/Rendering/Shadows/ShadowMapGenerator.h"

#include <numbers>

// Views

void VShadowMapView::PlaceInTexture(hkvVec2 middle, hkvVec2 size)
{
  // Texture y points down, so the matrix below flips y. With middle (0.5, 0.5) and size (1, 1),
  // the clip space corner (-1, 1) lands at (0, 0).
  m_TopLeft = middle - size * 0.5f;
  m_Size = size;
  m_AtlasMatrix.At(0, 0) = size.x * 0.5f;
  // The offsets are in the last column and so get multiplied by w, which makes them correct after
  // the division by w.
  m_AtlasMatrix.At(0, 3) = middle.x;
  m_AtlasMatrix.At(1, 1) = size.y * -0.5f;
  m_AtlasMatrix.At(1, 3) = middle.y;
}

hkvMat4 VShadowMapView::GetTextureMatrix() const
{
  // Applied from right to left: camera, projection, rectangle. Only the template is read, so this
  // also works while there is no generator.
  return m_AtlasMatrix * m_TemplateContext->GetProjectionMatrix() * GetCamera().GetWorldMatrix();
}

void VShadowMapView::SetFOV(float horizontal, float vertical)
{
  m_TemplateContext->SetFOV(horizontal, vertical);
  if (m_RenderContext)
    m_RenderContext->SetFOV(horizontal, vertical);
}

void VShadowMapView::SetClipPlanes(float nearPlane, float farPlane)
{
  m_TemplateContext->SetClipPlanes(nearPlane, farPlane);
  if (m_RenderContext)
    m_RenderContext->SetClipPlanes(nearPlane, farPlane);
}

void VShadowMapView::SetViewport(int textureWidth, int textureHeight)
{
  const auto getTexels = [](float share, int whole) {
    return static_cast<int>(std::lround(share * static_cast<float>(whole)));
  };
  // Unlike SetFOV and SetClipPlanes, this requires the render context to exist.
  for (VisRenderContext_cl* context : {m_TemplateContext.Get(), m_RenderContext.Get()})
    context->SetViewport(getTexels(m_TopLeft.x, textureWidth), getTexels(m_TopLeft.y, textureHeight),
                         getTexels(m_Size.x, textureWidth), getTexels(m_Size.y, textureHeight));
}

void VShadowMapView::CopyTemplate()
{
  float fovX = 0.0f, fovY = 0.0f, nearPlane = 0.0f, farPlane = 0.0f;
  m_TemplateContext->GetFOV(fovX, fovY);
  m_TemplateContext->GetClipPlanes(nearPlane, farPlane);
  m_RenderContext->SetCamera(&GetCamera());
  m_RenderContext->SetFOV(fovX, fovY);
  m_RenderContext->SetClipPlanes(nearPlane, farPlane);
  m_RenderContext->SetOrthographicSize(m_OrthographicSize, m_OrthographicSize);
}

// Maps

VSmartPtr<VLightShadowMap> VLightShadowMap::Create(IVShadowMapComponent& component, int size, bool isStatic)
{
  VSmartPtr<VLightShadowMap> map;
  const VisLightType type = component.GetLight()->GetType();
  if (type == VisLightType::Point)
    map = new VLightShadowMapPoint(component);
  else if (type == VisLightType::Spot || type == VisLightType::Directional)
    map = new VLightShadowMapSpotDir(component);
  // Other light types leave the map null. Init calls virtual functions of the finished object, so
  // it can't be part of the constructor.
  if (!map || !map->Init(size, isStatic))
    return nullptr;
  // This also stores the light's state; otherwise the first Update could take an unmoved light for
  // a changed one.
  map->FollowLight();
  return map->CreateGenerator() ? map : nullptr;
}

VLightShadowMap::VLightShadowMap(IVShadowMapComponent& component, int viewCount)
    : m_Component(component),
      m_ViewCount(viewCount)
{}

VLightShadowMap::~VLightShadowMap()
{
  // The generator refers to this map, so it must be shut down while the map still exists.
  RemoveGenerator();
}

bool VLightShadowMap::Init(int size, bool isStatic)
{
  m_Size = size;
  m_IsStatic = isStatic;
  m_FillSet = VShadowFillSet::Create(m_Component.m_ShadowMappingMode);
  for (VShadowMapView& view : GetViews())
  {
    view.m_TemplateContext = new VisRenderContext_cl;
    view.PlaceInTexture({0.5f, 0.5f}, {1.0f, 1.0f});
  }
  return m_FillSet != nullptr;
}

std::span<const hkvMat4> VLightShadowMap::GetTextureMatrices() const
{
  return std::span(m_TextureMatrices).first(static_cast<size_t>(m_ViewCount));
}

void VLightShadowMap::Update()
{
  // This precedes the check for movement, so a static map whose light has moved gets a new
  // generator from Redraw below.
  if (m_IsStatic && m_Generator && m_Generator->IsRendered())
    RemoveGenerator();
  // The comparison is exact, so even the smallest change counts. Changes of a light that isn't
  // movable are ignored here.
  if (!GetLight().m_IsMovable || GetLightState() == m_LightState)
    return;
  FollowLight();
  Redraw();
}

void VLightShadowMap::Redraw()
{
  // Redraw alone keeps the cameras where they were last placed; only Update makes them follow the
  // light.
  if (m_Generator)
    m_Generator->ForgetPicture();
  else
    CreateGenerator();
}

void VLightShadowMap::SetEnabled(bool enabled)
{
  if (m_Generator)
    m_Generator->SetEnabled(enabled);
}

void VLightShadowMap::RenderNow()
{
  if (m_Generator)
    m_Generator->RenderNow();
}

VLightShadowMap::LightState VLightShadowMap::GetLightState() const
{
  const VisLightSource_cl& light = GetLight();
  return {light.GetPosition(), light.GetDirection(), light.GetRadius(), m_Component.GetShadowProjectionAngle()};
}

void VLightShadowMap::FollowLight()
{
  m_LightState = GetLightState();
  UpdateCameras();
  for (VShadowMapView& view : GetViews())
    view.GetCamera().ReComputeVisibility();
  // Must come last, because the matrices are calculated from the cameras and clip planes set
  // above.
  std::ranges::transform(GetViews(), m_TextureMatrices.begin(), &VShadowMapView::GetTextureMatrix);
}

void VLightShadowMap::UpdateCameras()
{
  const float nearPlane = m_Component.m_NearClip;
  for (VShadowMapView& view : GetViews())
  {
    // The position of a directional light's camera is left as it is.
    if (GetLight().GetType() != VisLightType::Directional)
      view.GetCamera().SetPosition(GetLight().GetPosition());
    // The far plane must stay beyond the near plane. With a near plane of 10 and a radius of 0, it
    // is at 10.1.
    view.SetClipPlanes(nearPlane, std::max(GetLight().GetRadius(), nearPlane * 1.01f));
  }
}

bool VLightShadowMap::CreateRenderTargets()
{
  // The texture is created once and reused by later generators, so its pointer doesn't change when
  // the map is redrawn.
  if (!m_Texture)
    m_Texture = VTextureObject::Create("<ShadowMap>", m_Size, m_Size, m_FillSet->GetColorFormat());
  if (!m_Texture)
    return false;
  // Within a frame, the views of the static and the dynamic map of a light are drawn alternately, so they need separate
  // scratch textures.
  const int scratchIndex = m_IsStatic ? 0 : 1;
  const VTextureFormat format = m_FillSet->GetDepthStencilFormat();
  m_DepthStencilTarget = ScratchTexturePool_cl::GetScratchTexture(m_Size, m_Size, format, scratchIndex);
  if (!m_DepthStencilTarget)
    m_DepthStencilTarget = VTextureObject::Create("<ShadowMapDepthStencil>", m_Size, m_Size, format);
  return m_DepthStencilTarget != nullptr;
}

bool VLightShadowMap::CreateGenerator()
{
  RemoveGenerator();
  if (!CreateRenderTargets())
    return false;
  m_Generator = MakeGenerator();
  m_Generator->Initialize();
  // SetEnabled has no effect while there is no generator, so a new one takes its state from the
  // component.
  m_Generator->SetEnabled(m_Component.IsActive() && m_Component.IsInitialized());
  return true;
}

void VLightShadowMap::RemoveGenerator()
{
  if (m_Generator)
    m_Generator->DeInitialize();
  m_Generator = nullptr;
  m_DepthStencilTarget = nullptr;
}

// Point lights

// The views have slightly wider angles than the faces of the tetrahedron, and there are gaps between their rectangles.
// So filters find correct depths around the border of each triangle.
bool VLightShadowMapPoint::Init(int size, bool isStatic)
{
  if (!VLightShadowMap::Init(2 * size, isStatic))
    return false;
  constexpr float kGapTexels = 8.0f, kLongAngle = 145.0f, kShortAngle = 127.0f;
  // For a view size of 512, the texture has 1024 texels and the gap is 8 of them. The lying views
  // then cover rows 516 to 1024 and 0 to 508, and columns 4 to 1020.
  const float gap = kGapTexels / static_cast<float>(m_Size);
  const float length = 1.0f - gap;
  const float middles[] = {0.75f + gap / 4, 0.25f - gap / 4};
  for (int i = 0; i < 2; ++i)
  {
    VShadowMapView& lying = GetView(i);  // bottom and top
    lying.PlaceInTexture({0.5f, middles[i]}, {length, length / 2});
    lying.SetFOV(kLongAngle, kShortAngle);
    VShadowMapView& standing = GetView(2 + i);  // right and left
    standing.PlaceInTexture({middles[i], 0.5f}, {length / 2, length});
    standing.SetFOV(kShortAngle, kLongAngle);
  }
  return true;
}

void VLightShadowMapPoint::UpdateCameras()
{
  VLightShadowMap::UpdateCameras();
  constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;
  constexpr struct
  {
    float pitch, yaw;  // radians
  } kFaces[] = {{-1.093138f, -kQuarterTurn}, {1.093138f, -kQuarterTurn}, {0.0f, 2.6639342f}, {0.0f, 0.4776583f}};
  // The order of kFaces must match Init, since each index has its own rectangle and angles: first
  // the two lying views, then the two standing ones.
  for (int i = 0; i < GetViewCount(); ++i)
    GetView(i).GetCamera().SetRotationMatrix(
        hkvEulerUtil::ConvertEulerToMat3_Rad(0.0f, kFaces[i].pitch, kFaces[i].yaw));
}

VSmartPtr<VShadowMapGeneratorBase> VLightShadowMapPoint::MakeGenerator()
{
  return new VShadowMapGeneratorPoint(*this);
}

// Spot and directional lights

bool VLightShadowMapSpotDir::Init(int size, bool isStatic)
{
  if (!VLightShadowMap::Init(size, isStatic))
    return false;
  VShadowMapView& view = GetView(0);
  // A directional light starts with one world unit per texel: a size of 1024 covers 1024 units.
  view.m_OrthographicSize = GetLight().GetType() == VisLightType::Directional ? static_cast<float>(size) : 0.0f;
  view.m_TemplateContext->SetOrthographicSize(view.m_OrthographicSize, view.m_OrthographicSize);
  return true;
}

void VLightShadowMapSpotDir::UpdateCameras()
{
  VLightShadowMap::UpdateCameras();
  const VisLightSource_cl& light = GetLight();
  // A light that reaches no farther than the near plane has nothing to draw, so its camera keeps
  // the previous rotation and angle.
  if (light.GetType() == VisLightType::Directional || light.GetRadius() <= GetComponent().m_NearClip)
    return;
  hkvMat3 rotation;
  rotation.setLookInDirectionMatrix(light.GetDirection());
  GetView(0).GetCamera().SetRotationMatrix(rotation);
  GetView(0).SetFOV(light.GetProjectionAngle(), light.GetProjectionAngle());
}

VSmartPtr<VShadowMapGeneratorBase> VLightShadowMapSpotDir::MakeGenerator()
{
  return new VShadowMapGeneratorSpotDir(*this);
}
