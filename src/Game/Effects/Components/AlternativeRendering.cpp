/*
 * Draws an entity with a different shader technique, in place of its normal picture or in addition
 * to it. ApplyState decides whether this is shown; Start then hides the owner and creates a
 * visibility box that stands in for it, and Stop reverses both. After each scene update the box is
 * moved into the zones of the cameras, and Render draws the owner with the first pass of
 * m_Technique. The visibility collectors of the renderer nodes supply the cameras and are gathered
 * again when the renderer is torn down.
 */
#include "Game/Effects/Components/AlternativeRendering.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/Components/VisibilityBoxes.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Materials/ShaderProvider.h"
#include "Game/Rendering/RenderCallbacks.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(AlternativeRendering, VaelRenderComponent, GameModule);
V_REGISTER_VARIABLES(AlternativeRendering, AlternativeRendering_BuildVarList, "");

AlternativeRendering::AlternativeRendering()
{
  SetMadeByCode(true);
}

AlternativeRendering::~AlternativeRendering() = default;

void AlternativeRendering::AlternativeRendering_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&AlternativeRendering::m_IsActive>("m_IsActive", "TRUE", "Is currently active");
  list.Add<&AlternativeRendering::m_RenderOriginal>("m_RenderOriginal", "FALSE",
                                                    "Render parent object while this one is active");
  list.Add<&AlternativeRendering::m_DepthPrePass>("m_DepthPrePass", "FALSE", "Do a depth pre pass");
  list.Add<&AlternativeRendering::m_PreDepthClear>("m_PreDepthClear", "TRUE", "Render using the original depth buffer");
  list.Add<&AlternativeRendering::m_TypeId>(
      "m_TypeId", "ART_VAMPIRESIGHT", "Type id to be used by the rendering system to determine when to render this",
      "ART_VAMPIRESIGHT, ART_SELECTION");
  list.Add<&AlternativeRendering::m_FarClip>("m_FarClip", "0.0",
                                             "Additional far clip value for fadein/fadeout effects.");
}

void AlternativeRendering::Serialize(VArchive& archive)
{
  VaelRenderComponent::Serialize(archive);
  // The order of these exchanges is the layout of the archive. m_FarClip, m_DepthPrePass and
  // m_PreDepthClear are not part of it.
  int32_t version = 0;
  archive.Exchange(version);
  archive.ExchangeBoolAsInt(m_IsActive);
  archive.ExchangeBoolAsInt(m_RenderOriginal);
  archive.Exchange(m_TypeId);
}

void AlternativeRendering::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelRenderComponent::OnVariableValueChanged(variable, text);
  // Restarts everything, because values such as m_RenderOriginal and m_FarClip are read only when
  // showing starts.
  ApplyState();
}

// Owner

bool AlternativeRendering::IsValidOwner(VisTypedEngineObject_cl* object)
{
  // GetEntity casts the owner without a check and relies on this test.
  return VCast<VaelBaseEntity>(object);
}

VaelBaseEntity* AlternativeRendering::GetEntity() const
{
  return static_cast<VaelBaseEntity*>(GetOwner());
}

void AlternativeRendering::OnAttach()
{
  VaelRenderComponent::OnAttach();
  // Without a shader provider the component is attached but stays idle: it gathers no collectors
  // and shows nothing.
  if (!BaseShaderProvider::GetCurrent())
    return;
  CollectCollectors();
  RendererDeInitializedCallback.RegisterCallback(this);
  ApplyState();
}

void AlternativeRendering::OnDetach()
{
  // Stop needs the owner to give it back its visibility, so it runs before the base class
  // detaches. Clearing m_IsActive keeps a later attachment from showing the effect again by
  // itself.
  if (GetEntity())
  {
    Stop();
    m_IsActive = false;
  }
  m_Collectors.clear();
  RendererDeInitializedCallback.DeregisterCallback(this);
  VaelRenderComponent::OnDetach();
}

void AlternativeRendering::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnUpdateSceneFinished)
    UpdateZonesOfBox();
  else if (data->m_pSender == &RendererDeInitializedCallback)
    CollectCollectors();
  else
    VaelRenderComponent::OnHandleCallback(data);
}

// Showing and hiding

void AlternativeRendering::ApplyState()
{
  if (!GetEntity())
    return;
  Stop();
  if (m_IsActive && m_Technique && GetEntity()->IsVisible())
    Start();
}

void AlternativeRendering::Start()
{
  // Set even if m_RenderOriginal leaves the owner in view. It tells Stop that a Start came before
  // and the bitmask has to be restored.
  ownerHidden = true;
  if (!m_RenderOriginal)
    GetEntity()->SetVisibleBitmask(0);
  CreateBox();
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
}

// Also works without a preceding Start and then leaves the bitmask alone. The bitmask is not put
// back to its former value but derived from IsVisible: all bits for a visible owner, none for a
// hidden one.
void AlternativeRendering::Stop()
{
  Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  DisposeVisibilityBox(m_Box);
  if (std::exchange(ownerHidden, false))
    GetEntity()->SetVisibleBitmask(GetEntity()->IsVisible() ? ~0u : 0u);
}

unsigned int AlternativeRendering::GetVisibilityTypeBits() const
{
  return m_PreDepthClear ? kBits_OriginalDepth : kBits_NoDepth;
}

// Returns the scaled bounds of the model. A visibility box follows its parent's position and rotation, but not its
// scaling.
static hkvAlignedBBox GetScaledBounds(const VisBaseEntity_cl& entity)
{
  const hkvVec3& scaling = entity.GetScaling();
  const hkvAlignedBBox& bounds = entity.GetMesh()->GetBoundingBox();
  hkvAlignedBBox scaled;
  // Expanding by both corners keeps minimum and maximum in order even with negative scaling: x
  // from -1 to 2, scaled by -2, gives 2 and -4 and thus a range from -4 to 2.
  for (const hkvVec3& corner : {bounds.m_vMin, bounds.m_vMax})
    scaled.ExpandToInclude(hkvVec3(corner.x * scaling.x, corner.y * scaling.y, corner.z * scaling.z));
  return scaled;
}

void AlternativeRendering::CreateBox()
{
  VaelBaseEntity& entity = *GetEntity();
  // Without a mesh there are no bounds to take; m_Box then stays empty and UpdateZonesOfBox does
  // nothing.
  if (!entity.GetMesh())
    return;
  using Box = VisVisibilityObjectAABox_cl;
  const bool hasOwnFarClip = m_FarClip > 0.0f;
  m_Box = CreateVisibilityBox(*this, entity, GetScaledBounds(entity), GetVisibilityTypeBits(),
                              hasOwnFarClip ? Box::kTest_Frustum | Box::kTest_FarClip : Box::kTest_Frustum);
  // The far clip is tested only if m_FarClip is above 0. Otherwise the box takes over the owner's
  // distance, but only the frustum can exclude it.
  m_Box->m_FarClipDistance = hasOwnFarClip ? m_FarClip : entity.GetFarClipDistance();
}

// Adapts the box to the pose, because a character who lies down is far outside of the bounds of the upright model.
static void FitBoxToPose(VisVisibilityObjectAABox_cl& box, const VaelBaseEntity& entity)
{
  // Undoes the owner's position and rotation, as the box is set in local space. The transpose of a
  // rotation is its inverse. For an unturned owner at x = 10, bounds from 9 to 11 become -1 to 1.
  const hkvMat3 turnedBack = entity.GetRotationMatrix().GetTransposed();
  box.SetLocalBoundingBox(entity.GetVisibilityBoundingBox().GetTransformed(
      hkvMat4(turnedBack, turnedBack * (entity.GetPosition() * -1.0f))));
}

// Assigns the box to the visibility zones of all cameras, so that walls never hide it.
void AlternativeRendering::UpdateZonesOfBox()
{
  constexpr size_t kMostZones = 3;
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  if (!m_Box || !scene)
    return;
  if (VCast<GrannyEntity>(GetEntity()))
    FitBoxToPose(*m_Box, *GetEntity());
  std::vector<VisVisibilityZone_cl*> zones;
  for (const VaelVisibilityCollector* collector : m_Collectors)
  {
    std::vector<VisVisibilityZone_cl*> zonesOfCamera;
    if (const VisContextCamera_cl* camera = collector->GetCamera())
      scene->FindVisibilityZones(camera->GetPosition(), zonesOfCamera);
    if (zonesOfCamera.empty() || std::ranges::count(zones, zonesOfCamera.front()) > 0)
      continue;
    // When the list is full, the newest zone replaces the last one: cameras in zones 1, 2, 3 and 4
    // leave 1, 2 and 4. The first two cameras thus keep their zones.
    if (zones.size() == kMostZones)
      zones.pop_back();
    zones.push_back(zonesOfCamera.front());
  }
  m_Box->GetObjectVisibilityData().UpdateNodeList(zones);
}

void AlternativeRendering::CollectCollectors()
{
  // Emptied before the check for the app, so no old collectors remain if there is none.
  m_Collectors.clear();
  VaelApp* app = GetVaelApp();
  if (!app)
    return;
  for (const InferredRenderingSystem* node : app->GetRendererNodes())
    if (const VisRenderContext_cl* view = node->GetViewContext())
      if (auto* collector = VCast<VaelVisibilityCollector>(view->GetVisibilityCollector()))
        m_Collectors.emplace_back(collector);
}

// Drawing

VSmartPtr<VCompiledTechnique> AlternativeRendering::LoadTechnique(const char* name, const VTechniqueConfig& config)
{
  return VisShaders_cl::LoadTechnique("ShaderLibsInferred/Materials.ShaderLib", name, &config);
}

// Only the first pass of a technique is used. Null without a technique, in which case Render draws
// nothing.
VCompiledShaderPass* AlternativeRendering::GetPass() const
{
  return m_Technique ? m_Technique->GetPass(0) : nullptr;
}

// Marks the owner as visible, because unseen characters are not animated.
void AlternativeRendering::Render()
{
  // Done even if there is no pass to draw, so that the animation keeps running.
  for (VaelVisibilityCollector* collector : m_Collectors)
    collector->SetEntityWasVisible(GetEntity());
  if (VCompiledShaderPass* pass = GetPass())
    DrawOwnerWithPass(*pass);
}

void AlternativeRendering::DrawOwnerWithPass(VCompiledShaderPass& pass)
{
  if (VaelBaseEntity* entity = GetEntity())
    DrawEntityShaderPass(*entity, pass);
}
