/*
 * Runs the special visions as effects of the renderer nodes. While initialised, a vision lays its
 * changes over the grading, the bloom, the camera and the screen mask, and goes through the
 * entities after each scene update. When it ends, it first puts back the ordinary state and then
 * initialises the node's other visions again, so that their changes return in the order of the
 * component list. The functions at the end add or remove visions on the app's renderer nodes,
 * which starts or ends them.
 */
#include "Game/Effects/Visions/BaseVision.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/Effects/PostProcess/ContortionEffects.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

V_DEFINE_ABSTRACT_CLASS(BaseVision, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(BaseVision, BaseVision_BuildVarList, "base class for vision effect");

static constexpr float kGradingSeconds = 0.25f;

// Life

BaseVision::BaseVision() : m_Radius(std::sqrt(std::numeric_limits<float>::max()) * 0.5f)
{
  SetMadeByCode(true);
  m_Priority = RenderOrder::kVisions;
}

BaseVision::~BaseVision() = default;

void BaseVision::BaseVision_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
}

void BaseVision::InitializePostProcessor()
{
  if (m_IsInitialized || !m_IsActive)
    return;
  if (!GetNode())
    return VisError_cl::Warning("BaseVision postprocessor requires an active renderer node");
  m_IsInitialized = true;
  TakeOverSettings();
  ShowScreenMask();
  // Entities get their look at once. From then on the callback repeats this, so ApplyToObject must
  // cope with an entity that it has already changed.
  UpdateObjects(true);
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
}

void BaseVision::DeInitializePostProcessor()
{
  if (!std::exchange(m_IsInitialized, false))
    return;
  Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  // This has to come before the other visions start again, because returning the settings also
  // discards theirs.
  ReturnSettings();
  HideScreenMask();
  UpdateObjects(false);
  if (!m_IsReInitializing)
    ReInitializeOthers();
}

void BaseVision::ReInitializeOthers()
{
  for (VPostProcessingBaseComponent* effect : GetNode()->GetPostProcessors())
  {
    auto* vision = VCast<BaseVision>(effect);
    if (!vision || vision == this)
      continue;
    // Without the flag, the end of the other vision would in turn initialise its neighbours again,
    // including the one that is just ending.
    vision->m_IsReInitializing = true;
    vision->ReInitializePostProcessor();
    vision->m_IsReInitializing = false;
  }
}

void BaseVision::OnHandleCallback(IVisCallbackDataObject_cl* /*data*/)
{
  UpdateObjects(true);
}

// Settings

void BaseVision::TakeOverSettings()
{
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetGradingTexture(GetGradingTexture(), kGradingSeconds);
  if (auto* bloom = GetNode()->FindComponent<Bloom>())
  {
    BloomSettings settings = bloom->GetSettings();
    ModifyBloomParameters(settings);
    bloom->ApplySettings(settings);
  }
  if (const VaelGame* game = VaelGame::Get())
  {
    CameraViewParameters parameters = game->GetCameraManager().GetViewParameters();
    ModifyViewParameters(parameters);
    game->GetCameraManager().CopyViewParameters(parameters);
  }
}

void BaseVision::ReturnSettings()
{
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetGradingTexture(nullptr, kGradingSeconds);
  if (auto* bloom = GetNode()->FindComponent<Bloom>())
    bloom->ApplySettings(bloom->GetSnapshot());
  if (const VaelGame* game = VaelGame::Get())
    game->GetCameraManager().SyncRenderContext();
}

// Screen mask

VSmartPtr<ScreenMaskHandle> BaseVision::CreateScreenMask() const
{
  return nullptr;
}

void BaseVision::ShowScreenMask()
{
  m_ScreenMask = CreateScreenMask();
  auto* contortion = GetNode()->FindComponent<ContortionEffects>();
  if (!m_ScreenMask || !contortion)
    return;
  VisScreenMask_cl& mask = m_ScreenMask->GetMask();
  mask.SetZVal(0.0f);
  mask.SetSources(GetNode()->GetSceneColorTarget(), GetNode()->GetDepthStencilTarget());
  contortion->AddScreenMask(mask);
}

void BaseVision::HideScreenMask()
{
  auto* contortion = GetNode()->FindComponent<ContortionEffects>();
  // The mask belongs to the handle, so it leaves the contortion effect before the handle is
  // released.
  if (m_ScreenMask && contortion)
    contortion->RemoveScreenMask(m_ScreenMask->GetMask());
  m_ScreenMask = nullptr;
}

// Objects

void BaseVision::UpdateObjects(bool isActive)
{
  constexpr float kFadeShare = 0.1f;  // fraction of the radius
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    VisBaseEntity_cl* entity = VisElementManager_cl::GetElement(i);
    if (!entity)
      continue;
    const float distance = entity->GetPosition().GetLength();
    // The outer tenth of the radius is the fade: with a radius of 1000, a distance of 950 gives
    // (1000 - 950) / 100 = 0.5, and up to 900 the factor is 1. At exactly 1000 the entity is
    // reset.
    if (isActive && distance < m_Radius)
      ApplyToObject(*entity, std::min((m_Radius - distance) / (m_Radius * kFadeShare), 1.0f));
    else
      ResetObject(*entity);
  }
}

// Switching visions

void AddVision(const VType& type)
{
  for (InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
  {
    // Only the exact type counts, so a vision of a derived class doesn't prevent this one.
    if (node->FindExactComponent(type))
      continue;
    const VSmartPtr<BaseVision> vision = VCast<BaseVision>(type.CreateInstance());
    node->AddComponent(vision);
  }
}

void RemoveVision(const VType& type)
{
  for (InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
    if (IVObjectComponent* vision = node->FindExactComponent(type))
      node->RemoveComponent(vision);
}

void RemoveAllVisions()
{
  // Each removal changes the list and starts the remaining visions again, so the search begins
  // anew each time.
  for (InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
    while (auto* vision = node->FindComponent<BaseVision>())
      node->RemoveComponent(vision);
}

const char* GetGradingTextureOfVisions()
{
  // Later visions overwrite earlier ones, even with null, because the newest one also decides in
  // TakeOverSettings. Visions that aren't initialised have no say.
  const char* texture = nullptr;
  if (const VaelApp* app = GetVaelApp())
    for (const InferredRenderingSystem* node : app->GetRendererNodes())
      for (const VPostProcessingBaseComponent* effect : node->GetPostProcessors())
        if (const auto* vision = VCast<BaseVision>(effect); vision && vision->IsInitialized())
          texture = vision->GetGradingTexture();
  return texture;
}
