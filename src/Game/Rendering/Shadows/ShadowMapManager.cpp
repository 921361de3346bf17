#include "Game/Rendering/Shadows/ShadowMapManager.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Shadows/ShadowLevelChoice.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <optional>

// Life

ShadowMapManager& ShadowMapManager::Get()
{
  // Never destroyed, because components may exist longer than global objects.
  static auto& manager = *new ShadowMapManager;
  return manager;
}

static std::array<VisCallback_cl*, 3> GetFrameCallbacks()
{
  return {&Vision::Callbacks.OnPerFrameUpdate, &Vision::Callbacks.OnNewFrame, &Vision::Callbacks.OnVisibilityPerformed};
}

void ShadowMapManager::Initialize()
{
  for (VisCallback_cl* callback : GetFrameCallbacks())
    callback->RegisterCallback(this);
  m_LastFrameNumber = 0;
  m_SeenNodeCount = 0;
  ReadSettings();
}

void ShadowMapManager::DeInitialize()
{
  for (VisCallback_cl* callback : GetFrameCallbacks())
    callback->DeregisterCallback(this);
}

void ShadowMapManager::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnNewFrame)
    return BeginFrame();
  if (!m_Settings.isEnabled)
    return;
  if (data->m_pSender == &Vision::Callbacks.OnPerFrameUpdate)
    AssignLevels();
  else
    NoteVisibleLights(*static_cast<const VRenderContextData*>(data)->m_Context);
}

// Settings

void ShadowMapManager::ReadSettings()
{
  const Settings& settings = GetGameGlobals()->GetSettings();
  m_Settings = {.isEnabled = settings.GetBool("Graphics.Shadow.Enabled"),
                .dynamicMax = settings.GetInt("Graphics.Shadow.DynamicMax"),
                .resolutionFactor = settings.GetFloat("Graphics.Shadow.DynamicResolutionFactor"),
                .fadeInMargin = settings.GetFloat("Graphics.Shadow.DynamicResolutionFadeIn"),
                .upperSizeLimit = settings.GetInt("Graphics.Shadow.ShadowUpperLimit"),
                .distanceFadeFactor = settings.GetFloat("Graphics.Shadow.DistanceFadeFactor")};
}

void ShadowMapManager::ApplySettings()
{
  ReadSettings();
  for (IVShadowMapComponent* component : m_Components)
    if (component)
      ApplyEnabled(*component);
}

void ShadowMapManager::ApplyEnabled(IVShadowMapComponent& component) const
{
  if (component.m_Enabled == m_Settings.isEnabled && (m_Settings.isEnabled || !component.m_IsInitialized))
    return;
  component.m_Enabled = m_Settings.isEnabled;
  if (!component.m_IsRegistered)
    return;
  if (!m_Settings.isEnabled)
    component.DeInitializeShadows();
  else if (VString reason; component.CanAttachToObject(component.GetOwner(), reason))
    component.m_Enabled = component.InitializeShadows();
}

// Components

void ShadowMapManager::AddComponent(IVShadowMapComponent& component)
{
  const auto freePlace = std::ranges::find(m_Components, nullptr);
  (freePlace != m_Components.end() ? *freePlace : m_Components.emplace_back()) = &component;
  ApplyEnabled(component);
}

void ShadowMapManager::RemoveComponent(IVShadowMapComponent& component)
{
  std::ranges::replace(m_Components, &component, nullptr);
}

// Visible lights

void ShadowMapManager::BeginFrame()
{
  const uint32_t frame = GetVaelApp()->GetFrameNumber();
  if (std::exchange(m_LastFrameNumber, frame) == frame)
    return;
  m_SeenNodeCount = 0;
  for (IVShadowMapComponent* component : m_Components)
    if (component)
      component->m_IsVisibleThisFrame = false;
}

// Collects the visible lights of a node. A light is active if any eye sees it, so this is only decided after the last
// node was culled.
void ShadowMapManager::NoteVisibleLights(const VisRenderContext_cl& context)
{
  const std::vector<InferredRenderingSystem*> nodes = GetVaelApp()->GetRendererNodes();
  if (std::ranges::find(nodes, &context, &IVRendererNode::GetViewContext) == nodes.end())
    return;
  const VisionVisibilityCollector_cl* collector = context.GetVisibilityCollector();
  for (IVShadowMapComponent* component : m_Components)
    if (component && collector && collector->WasVisible(component->GetLight()))
      component->m_IsVisibleThisFrame |= component->GetLight()->GetMultiplier() > 0.0f;

  if (++m_SeenNodeCount == nodes.size())
    ActivateVisibleLights();
}

void ShadowMapManager::ActivateVisibleLights()
{
  m_SeenNodeCount = 0;
  NoteNewZones();
  RationDrawing();
  for (IVShadowMapComponent* component : m_Components)
    if (component)
      Activate(*component);
}

// Activates the component's maps. If a light leaves the view while its shadow fades to another level, it stays active
// until the fade has ended.
void ShadowMapManager::Activate(IVShadowMapComponent& component)
{
  VShadowMapLevelSet* levels = component.GetLevelSet();
  const bool isVisible = std::exchange(component.m_IsVisibleThisFrame, false) && !component.m_IsWaiting;
  const bool isActive = isVisible || (component.m_IsActive && levels && levels->IsSwitching());
  const bool hasChanged = std::exchange(component.m_IsActive, isActive) != isActive;
  if (!levels)
    return;
  if (hasChanged)
    levels->SetEnabled(isActive);
  if (isActive)
    levels->Update();
}

// Scheduling of static maps

// Marks the maps near new zones, because they were drawn without the walls of these zones, so that light would shine
// through.
void ShadowMapManager::NoteNewZones()
{
  const std::vector<const ZoneResource*> known = std::exchange(m_LoadedZones, {});
  const ZoneSceneManager* scene = ZoneSceneManager::Get();
  for (int i = 0; scene && i < scene->GetZoneCount(); ++i)
  {
    const ZoneResource* zone = scene->GetZoneAt(i);
    if (!zone->IsFullyLoaded())
      continue;
    m_LoadedZones.push_back(zone);
    if (std::ranges::find(known, zone) != known.end())
      continue;
    for (IVShadowMapComponent* component : m_Components)
      if (component && component->GetLight()->GetBoundingBox().Overlaps(zone->m_BoundingBox))
        component->m_IsStale = true;
  }
}

static bool HasCameraJumped()
{
  const int jump = VisRenderContext_cl::GetMainContext()->GetCamera()->GetLastTeleportedFrame();
  return GetVaelApp()->m_IsCameraCut || (jump >= 0 && VisRenderContext_cl::GetGlobalTickCount() - jump <= 1);
}

// Limits the number of static maps that are drawn in a frame. When a room comes into view, all its lights need their
// maps at once. They are drawn one after the other while the lights are still at the edge of the view. After a camera
// cut, all maps are drawn immediately, because a single slow frame is less noticeable than lights that appear one by
// one.
void ShadowMapManager::RationDrawing() const
{
  constexpr int kTexelsOfFrame = 512 * 512;
  int texels = 0;
  for (IVShadowMapComponent* component : m_Components)
  {
    VShadowMapLevelSet* levels = component && component->m_IsVisibleThisFrame ? component->GetLevelSet() : nullptr;
    if (!levels || !(component->m_IsWaiting || component->m_IsStale))
      continue;
    const VTextureObject& texture = *levels->GetShadowMapTexture();
    const int size = HasCameraJumped() ? 0 : texture.GetWidth() * texture.GetHeight();
    if (texels > 0 && texels + size > kTexelsOfFrame)
      return;
    texels += size;
    levels->Redraw();
    component->m_IsWaiting = component->m_IsStale = false;
  }
}

// Levels

// Returns the bounding box of the avatar or, in a level without avatar, a box of the same size at the streaming
// reference.
static std::optional<hkvAlignedBBox> GetAvatarBox()
{
  const VaelGame* game = VaelGame::Get();
  if (game && game->m_Avatar)
    return game->m_Avatar->GetBoundingBox();
  if (!game || !ZoneSceneManager::Get())
    return std::nullopt;
  constexpr hkvVec3 kHalfBody(30, 30, 90);
  const hkvVec3& place = ZoneSceneManager::Get()->GetStreamingReferenceSafe()->GetPosition();
  return hkvAlignedBBox(place - kHalfBody, place + kHalfBody);
}

void ShadowMapManager::AssignLevels()
{
  ShadowLevelChoice choice(m_Settings, GetAvatarBox());
  for (IVShadowMapComponent* component : m_Components)
    if (component && component->GetLevelSet())
      choice.Consider(*component);
  choice.GrantDynamicLevels();
  choice.GrantOneNearLevel();
}
