/*
 * Gives a light its shadow maps and keeps them in step with the settings and the renderer.
 * OnAttach finds the light and Initialize registers the component with the manager. If shadows are
 * enabled, InitializeShadows then builds the level set, which light passes read through GetShadow.
 * Changed settings and renderer callbacks drop the level set and build it again. LeaveManager
 * undoes everything when the component is detached or destroyed.
 */
#include "Game/Rendering/Shadows/ShadowMapComponent.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"
#include "Game/Rendering/Shadows/ShadowVariables.h"

#include <algorithm>

V_DEFINE_ABSTRACT_CLASS(IVShadowMapComponent, VaelComponent, GameModule);
V_REGISTER_VARIABLES(IVShadowMapComponent, IVShadowMapComponent_BuildVarList, "Abstract ShadowMap Component", 1,
                     "Shadow Map Component");

namespace
{
using Component = IVShadowMapComponent;

// A positive minimum keeps the divisor in GetEsmParameters above zero, even for a light with
// radius 0.
constexpr float kSmallestNearClip = 0.001f;
// GetVariableAttributes compares these names with a variable's category to hide the settings of
// the unused mode.
constexpr const char* kCategory_Esm = "ESM";
constexpr const char* kCategory_NonEsm = "Non-ESM";

// The default texts here and in the next functions are the real initial values: the constructor
// parses them into the fields and overwrites the initialisers in the header.
// OnVariableValueChanged recognises variables by these names, so rename them in both places.
void AddBasicVariables(VARIABLE_LIST& list)
{
  const VariableCategory category("Basic");
  list.Add<&Component::m_Enabled>("Enabled", "TRUE", "Enable or disable component/shadows");
  list.Add<&Component::m_ShadowMapSize>("ShadowMapSize", "32", "Shadow Map Resolution", "Clamp(1,1024)");
  list.Add<&Component::m_NearClip>("NearClip", "3.0", "Near Clipping Distance", "Clamp(0.01, 1000)");
  list.Add<&Component::m_FadeOutStart>("FadeOutStart", "500.0", "Shadow fadeout distance start");
  list.Add<&Component::m_FadeOutEnd>("FadeOutEnd", "750.0", "Shadow fadeout distance end");
}

void AddNonEsmVariables(VARIABLE_LIST& list)
{
  const VariableCategory category(kCategory_NonEsm);
  list.Add<&Component::m_UseQuarterSizeShadowTexture>(
      "UseQuarterSizeShadowTexture", "FALSE",
      "Use quarter screen resolution for shadow calculation to increase performance");
  list.Add<&Component::m_SampleRadius>(
      "SampleRadius", "2", "A higher Sample Radius results in softer shadows but can introduce more artefacts");
  list.Add<&Component::m_SampleRadiusScaleWithDistance>(
      "SampleRadiusScaleWithDistance", "0",
      "Scale factor to increase the sample radius with the distance to the camera");
  // Each default bias is three times that of the cascade before: 2, 6, 18, 54.
  // OnVariableValueChanged matches the beginning of these names, so the index may follow but the
  // prefix must stay.
  AddElement<&Component::m_Bias, 0>(list, "Bias[0]", "2.0", "Depth Bias for Cascade 0");
  AddElement<&Component::m_SlopeScaled, 0>(list, "SlopeScaled[0]", "0.0", "Slope-scale Depth Bias for Cascade 0");
  AddElement<&Component::m_Bias, 1>(list, "Bias[1]", "6.0", "Depth Bias for Cascade 1");
  AddElement<&Component::m_SlopeScaled, 1>(list, "SlopeScaled[1]", "0.0", "Slope-scale Depth Bias for Cascade 1");
  AddElement<&Component::m_Bias, 2>(list, "Bias[2]", "18.0", "Depth Bias for Cascade 2");
  AddElement<&Component::m_SlopeScaled, 2>(list, "SlopeScaled[2]", "0.0", "Slope-scale Depth Bias for Cascade 2");
  AddElement<&Component::m_Bias, 3>(list, "Bias[3]", "54.0", "Depth Bias for Cascade 3");
  AddElement<&Component::m_SlopeScaled, 3>(list, "SlopeScaled[3]", "0.0", "Slope-scale Depth Bias for Cascade 3");
  list.Add<&Component::m_FrontFacingShadows>(
      "FrontFacingShadows", "FALSE", "Triangles facing the light source (instead of away from it) cast shadows");
  list.Add<&Component::m_AmbientColor>("AmbientColor", "128,128,128,255",
                                       "Ambient Color for combining static and dynamic Shadows");
  list.Add<&Component::m_ShadowBoxExtrudeMultiplier>(
      "ShadowBoxExtrudeMultiplier", "1.5",
      "This factor multiplied by the height of a shadow caster defines how far the bounding box is extruded to "
      "determine shadow receiver");
}

void AddEsmVariables(VARIABLE_LIST& list)
{
  const VariableCategory category(kCategory_Esm);
  list.Add<&Component::m_EsmBlurCount>("EsmBlurCount", "1", "BlurCount for ems texture");
  list.Add<&Component::m_EsmStrength>("EsmStrength", "2.5", "Darkens the soft border of the shadow");
  list.Add<&Component::m_EsmDepthScale>("EsmDepthScale", "30.0", "ESM depth scale");
  list.Add<&Component::m_EsmDepthBias>("EsmDepthBias", "3", "ESM depth bias in world space");
  list.Add<&Component::m_EsmBlurDirection>("EsmBlurDirection", "0/1/0", "Blur up direction");
  list.Add<&Component::m_EsmBlurAmount>("EsmBlurAmount", "1/1/0", "Blur amount");
}

void AddMiscVariables(VARIABLE_LIST& list)
{
  const VariableCategory category("Misc");
  list.Add<&Component::m_ShadowMappingMode, VULPTYPE_ENUM>(
      "ShadowMappingMode", "ESM", "Shadow-Mapping Mode",
      "PCF4,PCF8,PCF8 randomized,PCF16,PCF16 randomized,PCSS16,PCSS16 randomized,CHS,ESM,DEBUG");
  // The default 14 contains the bits for static meshes (2) and entities (4), but not the one for
  // terrain (1).
  list.Add<&Component::m_GeometryTypes>("GeometryTypes", "14", "Flags that determine which geometry may cast shadow",
                                        "CSharpType(ShadowCasterGeometryTypes_e)");
  list.Add<&Component::m_UseSurfaceSpecificShadowShaders>("UseSurfaceSpecificShadowShaders", "FALSE",
                                                          "Use surface specific shadowmap shader");
  list.Add<&Component::m_FilterBitmask>("FilterBitmask", "65535", "Context filter bitmask", "Bitmask");
  list.Add<&Component::m_IsStatic>(
      "IsStatic", "TRUE", "Specifies if shadow map is static. A static shadow map is only re-rendered when moved.");
}
}

// Life

IVShadowMapComponent::IVShadowMapComponent()
{
  // Runs through the variable list instead of naming fields, so a variable added to the list gets
  // its default without a change here.
  const VARIABLE_LIST& variables = *s_Type.GetVariables();
  for (int i = 0; i < variables.GetCount(); ++i)
    variables.Get(i)->SetFromText(*this, variables.Get(i)->GetDefaultText());
  VisionCallbacks& callbacks = Vision::Callbacks;
  for (VisCallback_cl* callback :
       {&callbacks.OnRendererNodeChanged, &callbacks.OnVideoChanged, &callbacks.OnAfterDeviceReset,
        &callbacks.OnReInitializeRenderer, &callbacks.OnEditorModeChanged})
    callback->RegisterCallback(this);
}

IVShadowMapComponent::~IVShadowMapComponent()
{
  // The manager must not keep a reference to a destroyed component. This does nothing if OnDetach
  // has already run.
  LeaveManager();
}

void IVShadowMapComponent::IVShadowMapComponent_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  AddBasicVariables(list);
  AddNonEsmVariables(list);
  AddEsmVariables(list);
  AddMiscVariables(list);
}

// The same calls load and save, so their order is the file format. Moving, adding or removing one
// makes existing data unreadable. Note that the end of the fade-out comes before its start.
void IVShadowMapComponent::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  uint8_t version = 0;  // only the lower four bits are used; the fields are the same in all versions
  archive.Exchange(version);
  archive.ExchangeBoolAsInt(m_Enabled);
  archive.Exchange(m_GeometryTypes);
  archive.ExchangeBoolAsInt(m_UseQuarterSizeShadowTexture);
  archive.Exchange(m_ShadowMappingMode, m_ShadowMapSize, m_SampleRadius, m_SampleRadiusScaleWithDistance);
  archive.ExchangeBoolAsInt(m_UseSurfaceSpecificShadowShaders);
  // The arrays are stored as raw bytes, 4 floats or 16 bytes each, so kMaxViews is part of the
  // format too.
  archive.ExchangeRaw(m_Bias.data(), sizeof m_Bias);
  archive.ExchangeRaw(m_SlopeScaled.data(), sizeof m_SlopeScaled);
  archive.Exchange(m_FilterBitmask, m_NearClip, m_AmbientColor, m_ShadowBoxExtrudeMultiplier);
  archive.ExchangeBoolAsInt(m_FrontFacingShadows);
  archive.Exchange(m_FadeOutEnd, m_FadeOutStart);
  archive.ExchangeBoolAsInt(m_IsStatic);
  archive.Exchange(m_EsmStrength, m_EsmDepthScale, m_EsmDepthBias, m_EsmBlurDirection, m_EsmBlurAmount);
  // Applies the same replacement as SetShadowMappingMode, but without a warning or a rebuild.
  if (archive.IsLoading() && m_ShadowMappingMode == kMode_Chs)
    m_ShadowMappingMode = kMode_Pcss16;
}

bool IVShadowMapComponent::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!VaelComponent::CanAttachToObject(object, errorText))
    return false;
  if (VCast<VisLightSource_cl>(object))
    return true;
  errorText = "VShadowMapComponent can only be attached to objects of type VisLightSource_cl!";
  return false;
}

void IVShadowMapComponent::OnAttach()
{
  // If the owner is not a light, this is null. Initialize then returns without registering, and
  // callbacks are ignored.
  m_Light = VCast<VisLightSource_cl>(GetOwner());
  Initialize();
}

void IVShadowMapComponent::OnDetach()
{
  // Must run while the light is still set, so that a registered component has a light.
  // ShadowLevelChoice uses the light without a check.
  LeaveManager();
  m_Light = nullptr;
}

void IVShadowMapComponent::Initialize()
{
  // A second call does nothing, so the component can't be registered twice.
  if (!m_Light || m_IsRegistered)
    return;
  ShadowMapManager::Get().AddComponent(*this);
  // Registration does not depend on this. A component whose shadows are disabled or could not be
  // created is still known to the manager, which can enable them later.
  if (m_Enabled)
    InitializeShadows();
  m_IsRegistered = true;
}

void IVShadowMapComponent::LeaveManager()
{
  if (!m_IsRegistered)
    return;
  // The qualified call bypasses overrides. The destructor comes through here as well, and by then
  // the derived part of the object is gone.
  IVShadowMapComponent::DeInitializeShadows();
  ShadowMapManager::Get().RemoveComponent(*this);
  m_IsRegistered = false;
}

void IVShadowMapComponent::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (!m_Light)
    return;
  if (data->m_pSender == &Vision::Callbacks.OnRendererNodeChanged)
  {
    // This cast is valid only for this sender, because other callbacks may pass a different data
    // type.
    const auto* change = static_cast<const VRendererNodeData*>(data);
    return OnRendererNodeChanged(change->m_OldNode, change->m_Node);
  }
  // Unlike ReinitializeShadows, this also tries to build shadows that do not exist yet.
  // InitializeShadows still refuses if the component is disabled.
  DeInitializeShadows();
  InitializeShadows();
}

void IVShadowMapComponent::OnRendererNodeChanged(const IVRendererNode* oldNode, IVRendererNode* newNode)
{
  // The change concerns a different node. A component without a node goes on and takes the new
  // one.
  if (m_RendererNode && m_RendererNode.Get() != oldNode)
    return;
  DeInitializeShadows();
  // Has to follow DeInitializeShadows, which clears the node. Otherwise InitializeShadows would
  // fall back to the main node.
  m_RendererNode = newNode;
  // Without a new node the shadow stays off. The call would otherwise pick the application's main
  // node.
  if (newNode)
    InitializeShadows();
}

// Variables

void IVShadowMapComponent::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelComponent::OnVariableValueChanged(variable, text);
  const std::string_view name = variable->GetName();
  // These changes need no new maps. PreparePass, for instance, reads the slope for each view it
  // prepares. Other variables, such as EsmStrength, reach the last branch below and cause a
  // rebuild.
  const bool needsNothing =
      name.starts_with("SlopeScaled") || IsOneOf(name, {"Enabled", "FilterBitmask", "GeometryTypes", "SampleRadius",
                                                        "UseSurfaceSpecificShadowShaders", "IsStatic"});
  if (!m_IsInitialized || needsNothing)
    return;
  // Copies the array onto itself. That changes nothing in this class, but it informs a derived
  // class that overrides the method.
  if (name.starts_with("Bias"))
    SetBiasArray(m_Bias);
  else if (name == "ShadowMappingMode")
    SetShadowMappingMode(m_ShadowMappingMode);
  else if (name == "NearClip")
    m_NearClip = std::max(kSmallestNearClip, m_NearClip);
  else
    ReinitializeShadows();
}

void IVShadowMapComponent::GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes)
{
  const std::string_view name = variable.GetName();
  if (VString reason; name == "Enabled" && !CanAttachToObject(GetOwner(), reason))
    attributes.isReadOnly = true;
  // This is the flag of the light, not the component's own m_IsStatic. Both settings are hidden
  // for lights that can move.
  if (m_Light && !m_Light->m_IsStatic && IsOneOf(name, {"AmbientColor", "ShadowBoxExtrudeMultiplier"}))
    attributes.isHidden = true;
  const std::string_view unusedCategory = m_ShadowMappingMode == kMode_Esm ? kCategory_NonEsm : kCategory_Esm;
  // The null test must come first, because a null pointer can't be compared as a string view.
  if (variable.GetCategory() && variable.GetCategory() == unusedCategory)
    attributes.isHidden = true;
}

void IVShadowMapComponent::SetShadowMappingMode(int mode)
{
  if (mode == kMode_Chs)
  {
    VisError_cl::Warning("Contact hardening shadows (CHS) are DX11 only.");
    mode = kMode_Pcss16;
  }
  // Values above 10 become 10. The setter works before the initialisation too: the rebuild then
  // does nothing, and the mode takes effect when the shadows are created.
  m_ShadowMappingMode = std::min<int>(mode, kMode_Debug);
  ReinitializeShadows();
}

// Surplus values are ignored and missing ones leave their entries alone: a span of two changes
// only the bias of views 0 and 1.
void IVShadowMapComponent::SetBiasArray(std::span<const float> values)
{
  for (size_t i = 0; i < std::min(values.size(), m_Bias.size()); ++i)
    m_Bias[i] = values[i];
}

// The index is not checked, so the view must be from 0 to 3.
void IVShadowMapComponent::SetBias(int view, float value)
{
  m_Bias[static_cast<size_t>(view)] = value;
}

// Shadow maps

bool IVShadowMapComponent::InitializeShadows()
{
  if (m_IsInitialized)
    return true;
  if (!m_Enabled || !m_Light)
    return false;
  m_IsActive = false;
  // Overwrites the stored setting, so PreparePass culls the back faces. Switching to another mode
  // later does not bring the old value back.
  if (m_ShadowMappingMode == kMode_Esm)
    m_FrontFacingShadows = true;
  // A node given by OnRendererNodeChanged has priority. The main node is the fallback, also after
  // DeInitializeShadows has cleared the node.
  if (!m_RendererNode && GetVaelApp())
    m_RendererNode = GetVaelApp()->GetRenderSetup().GetMainRendererNode();
  if (!m_RendererNode)
  {
    VisError_cl::Warning("No RenderNode set. Shadows will not work.");
    return false;
  }
  // Needs the light and the node, and must come before the level set is created, because it can
  // change the mode.
  CheckDebugMode();
  m_NearClip = std::max(kSmallestNearClip, m_NearClip);
  // The value stays the same in this class. The virtual call lets a derived class react to the
  // initial bias.
  SetBias(0, m_Bias[0]);
  if (m_Light->GetType() == VisLightType::Directional)
  {
    // Shadows of directional lights are not supported, because the cameras of their cascades are never placed. Such a
    // map would darken random areas.
    VisError_cl::Warning("IVShadowMapComponent::InitializeShadows: '%s' is a directional light, which casts no shadows",
                         m_Light->GetObjectKey().AsChar());
    return false;
  }

  // Held in a local pointer until Init succeeds, so after a failure GetLevelSet still returns null
  // and m_IsInitialized stays false.
  const VSmartPtr<VShadowMapLevelSet> levelSet = new VShadowMapLevelSet(*this);
  if (!levelSet->Init(m_ShadowMapSize))
    return false;
  m_LevelSet = levelSet;
  m_VolumeMesh = ChooseVolumeMesh();
  m_IsInitialized = true;
  // The new maps have no content yet. While this is set, GetShadow supplies a black texture in
  // their place.
  m_IsWaiting = true;
  return true;
}

void IVShadowMapComponent::CheckDebugMode()
{
  if (m_ShadowMappingMode < kMode_Debug)
    return;
  // Starts with the fallback and restores the debug mode only if neither check objects. The
  // multisampling check applies to nodes of type DeferrishlyRendererNode.
  m_ShadowMappingMode = kMode_Pcf4;
  if (m_Light->GetType() != VisLightType::Directional)
    VisError_cl::Warning("Debug mode only works with directional lights, reverting to 'SHADOW_MAPPING_MODE_PCF4'.");
  else if (VCast<DeferrishlyRendererNode>(GetRendererNode()) && GetRendererNode()->GetMultisampleType() != 0)
    VisError_cl::Warning("Debug mode can only be used without MSAA, reverting to 'SHADOW_MAPPING_MODE_PCF4'.");
  else
    m_ShadowMappingMode = kMode_Debug;
}

// Releases the maps but leaves the component registered and its settings untouched. The node is
// cleared as well, so a caller that wants a particular one must set it again before the next
// initialisation.
void IVShadowMapComponent::DeInitializeShadows()
{
  if (!m_IsInitialized)
    return;
  m_LevelSet = nullptr;
  m_VolumeMesh = nullptr;
  m_RendererNode = nullptr;
  m_IsActive = false;
  m_IsInitialized = false;
}

bool IVShadowMapComponent::ReinitializeShadows()
{
  // Settings can thus change while shadows are off without switching them on. If the rebuild below
  // fails, later calls end here too, until InitializeShadows succeeds by another route.
  if (!m_IsInitialized)
    return false;
  DeInitializeShadows();
  return InitializeShadows();
}

// For the lights

// Renders maps that are not up to date. The regular pass comes before the visible lights of the frame are known, so the
// map of a light that has just come into view, or has just moved, is one frame late.
void IVShadowMapComponent::RenderShadowMapNow()
{
  // While the component is waiting, the light uses the black texture, so nothing is rendered here.
  if (m_LevelSet && !m_IsWaiting)
    m_LevelSet->RenderNow();
}

VLightShadow IVShadowMapComponent::GetShadow() const
{
  VLightShadow shadow;
  // Without a level set the texture is null, which differs from the black texture of a waiting
  // shadow.
  if (!m_LevelSet)
    return shadow;
  // The result holds plain pointers and spans and owns nothing. Use it at once, and don't keep it
  // across a rebuild of the level set.
  shadow.current = {m_LevelSet->GetShadowMapTexture(), m_LevelSet->GetTextureMatrices()};
  // Black means distance 0, so every point lies behind an occluder and the light stays dark. The
  // cleared map would do the opposite, because its value 1 is the maximum distance. A fade is not
  // reported during this time.
  if (m_IsWaiting)
    shadow.current.texture = Vision::GetTextureManager().GetPlainBlackTexture();
  else if (m_LevelSet->IsSwitching())
  {
    shadow.target = {m_LevelSet->GetTargetMap().GetShadowMapTexture(), m_LevelSet->GetTargetTextureMatrices()};
    // At 0.25, for example, a quarter of the shadow comes from the target map and the rest from
    // the current one.
    shadow.blend = m_LevelSet->GetBlend();
  }
  return shadow;
}

VisMeshBuffer_cl* IVShadowMapComponent::ChooseVolumeMesh() const
{
  // The base class uses a sphere for all light types. Derived classes can override this, and
  // InitializeShadows stores the result.
  return VRendererNodeHelper::GetSphereMesh();
}

void IVShadowMapComponent::GetVolumePrimitiveRange(int& first, int& count) const
{
  first = 0;
  // Before the initialisation there is no mesh, and the empty range makes a caller draw nothing.
  count = m_VolumeMesh ? m_VolumeMesh->GetPrimitiveCount() : 0;
}

VisLightType IVShadowMapComponent::GetShadowLightType() const
{
  return m_Light->GetType();
}

float IVShadowMapComponent::GetShadowProjectionAngle() const
{
  return m_Light->GetProjectionAngle();
}

IVRendererNode* IVShadowMapComponent::GetRendererNode() const
{
  // The component holds only a weak pointer, so it does not keep the node alive, and callers must
  // expect null.
  return m_RendererNode.Get();
}

float GetShadowDistanceFadeFactor()
{
  return ShadowMapManager::Get().GetSettings().distanceFadeFactor;
}
