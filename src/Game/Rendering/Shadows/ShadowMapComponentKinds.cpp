/*
 * Fits the common shadow component to the type of its light: one class for point lights, one for
 * spotlights, directional lights and point lights whose shadow is a cone. GetVariableAttributes
 * hides the variables that don't suit the light, and OnVariableValueChanged passes edited cascade
 * values on to the maps. The light's real type and the type used for its shadow can differ, so
 * each method has to ask for the right one. Cascade spheres are written into the views of the
 * current map, which must exist by then.
 */
#include "Game/Rendering/Shadows/ShadowMapComponentKinds.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"
#include "Game/Rendering/Shadows/ShadowVariables.h"

V_DEFINE_CLASS(VShadowMapComponentPoint, IVShadowMapComponent, GameModule);
V_REGISTER_VARIABLES(VShadowMapComponentPoint, IVShadowMapComponent_BuildVarList,
                     "ShadowMap Component for Point Lights", 3, "Shadow Map Component Point");

V_DEFINE_CLASS(VShadowMapComponentSpotDir, IVShadowMapComponent, GameModule);
V_REGISTER_VARIABLES(VShadowMapComponentSpotDir, VShadowMapComponentSpotDir_BuildVarList,
                     "ShadowMap Component for Spotlights or directional lights", 3,
                     "Shadow Map Component Spot/Directional");

// Goes by the text of the name alone: "Bias[0]" gives false, "Bias[2]" gives true. Both classes
// hide these variables where one bias value is enough.
static bool IsBiasOfFurtherView(std::string_view name)
{
  return (name.starts_with("Bias") || name.starts_with("SlopeScaled")) && !name.ends_with("[0]");
}

// Point lights

bool VShadowMapComponentPoint::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!IVShadowMapComponent::CanAttachToObject(object, errorText))
    return false;
  if (static_cast<const VisLightSource_cl*>(object)->GetType() == VisLightType::Point)
    return true;
  errorText = "VShadowMapComponentPoint can only be attached to Point Lights!";
  return false;
}

void VShadowMapComponentPoint::GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes)
{
  IVShadowMapComponent::GetVariableAttributes(variable, attributes);
  attributes.isHidden |= IsBiasOfFurtherView(variable.GetName());
}

// Only the first value counts: {0.5, 0.7} gives every view 0.5. An empty span leaves the bias as
// it is.
void VShadowMapComponentPoint::SetBiasArray(std::span<const float> values)
{
  if (!values.empty())
    SetBias(0, values[0]);
}

void VShadowMapComponentPoint::SetBias(int /*view*/, float value)
{
  m_Bias.fill(value);
}

// Spot and directional lights

void VShadowMapComponentSpotDir::VShadowMapComponentSpotDir_BuildVarList(VARIABLE_LIST& list)
{
  using Component = VShadowMapComponentSpotDir;
  IVShadowMapComponent_BuildVarList(list);
  const VariableCategory basic("Basic");
  list.Add<&Component::m_SpotAngle>("SpotAngle", "45", "Spotlight angle when used for point lights");

  const VariableCategory directional("Directional");
  list.Add<&Component::m_CascadeCount>("CascadeCount", "1", "Number of Cascades (1..4)");
  list.Add<&Component::m_CascadeSelection>("CascadeSelection", "By Interval", "Cascade Selection Method",
                                           "By Interval,By Bounding Box");
  AddElement<&Component::m_CascadeRange, 0>(list, "CascadeRange[0]", "1000", "Cascade 0 range");
  AddElement<&Component::m_CascadeRange, 1>(list, "CascadeRange[1]", "3000", "Cascade 1 range");
  AddElement<&Component::m_CascadeRange, 2>(list, "CascadeRange[2]", "9000", "Cascade 2 range");
  AddElement<&Component::m_CascadeRange, 3>(list, "CascadeRange[3]", "27000", "Cascade 3 range");
  list.Add<&Component::m_OverestimateCascades>("OverestimateCascades", "TRUE",
                                               "Uses more shadow map space but provides a more stable result");
  list.Add<&Component::m_CameraUpdateInterval>(
      "CameraUpdateInterval", "200.0",
      "Minimum distance the camera needs to travel before the shadow map camera is updated");
  list.Add<&Component::m_CameraUpdateAngle>(
      "CameraUpdateAngle", "5.0", "Minimum angle the camera needs to turn before the shadow map camera is updated");
}

void VShadowMapComponentSpotDir::Serialize(VArchive& archive)
{
  IVShadowMapComponent::Serialize(archive);
  archive.Exchange(m_CascadeCount, m_CascadeSelection);
  // The array is stored as one raw block, so its element type and count belong to the data format,
  // as does the order of these calls.
  archive.ExchangeRaw(m_CascadeRange.data(), sizeof m_CascadeRange);
  archive.ExchangeBoolAsInt(m_OverestimateCascades);
  archive.Exchange(m_CameraUpdateInterval, m_CameraUpdateAngle, m_FadeOutStart, m_FadeOutEnd);
}

// The base class creates new shadow maps for a changed variable. After that, the cascades must be applied to them.
void VShadowMapComponentSpotDir::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  IVShadowMapComponent::OnVariableValueChanged(variable, text);
  if (!IsInitialized())
    return;
  const std::string_view name = variable->GetName();
  // The edited number goes through SetCascadeCount, which limits it and builds the maps again. A
  // changed range leaves the number of views alone, so new spheres are enough.
  if (name == "CascadeCount")
    SetCascadeCount(static_cast<unsigned int>(m_CascadeCount));
  else if (name.starts_with("CascadeRange"))
    ComputeCascadeSpheres();
}

void VShadowMapComponentSpotDir::GetVariableAttributes(const VisVariable_cl& variable, VVariableAttributes& attributes)
{
  IVShadowMapComponent::GetVariableAttributes(variable, attributes);
  if (!GetLight())
    return;
  const std::string_view name = variable.GetName();
  const VisLightType type = GetLight()->GetType();
  // A spot shadow has a single view, so the values for cascades and further views mean nothing to
  // it.
  const bool isForCascades = name.starts_with("Cascade") || name.starts_with("CameraUpdate") ||
                             name == "OverestimateCascades" || IsBiasOfFurtherView(name);
  attributes.isHidden |= name == "SpotAngle" && type != VisLightType::Point;
  attributes.isHidden |= type == VisLightType::Directional ? name == "NearClip" : isForCascades;
}

// Needs a light, as does GetShadowProjectionAngle. SetCascadeCount therefore checks for one before
// the call.
VisLightType VShadowMapComponentSpotDir::GetShadowLightType() const
{
  return GetLight()->GetType() == VisLightType::Point ? VisLightType::Spot : GetLight()->GetType();
}

float VShadowMapComponentSpotDir::GetShadowProjectionAngle() const
{
  return GetLight()->GetType() == VisLightType::Point ? m_SpotAngle : GetLight()->GetProjectionAngle();
}

VisMeshBuffer_cl* VShadowMapComponentSpotDir::ChooseVolumeMesh() const
{
  // The mesh follows the light's real type, not GetShadowLightType: a point light with a
  // cone-shaped shadow still shines in all directions and needs the sphere. A directional light
  // has no bounds, so it covers the screen.
  if (GetLight()->GetType() == VisLightType::Directional)
    return VRendererNodeHelper::GetFullScreenQuad();
  return GetLight()->GetType() == VisLightType::Spot ? VRendererNodeHelper::GetConeMesh()
                                                     : VRendererNodeHelper::GetSphereMesh();
}

void VShadowMapComponentSpotDir::GetSpotVolumePrimitiveRange(int& first, int& count) const
{
  GetVolumePrimitiveRange(first, count);
  if (!GetLight() || GetLight()->GetType() != VisLightType::Spot)
    count = 2;
}

void VShadowMapComponentSpotDir::SetCascadeCount(unsigned int count)
{
  // Without a light the type is unknown and only the general limits apply: 0 becomes 1, and a
  // count that is too high becomes kMaxViews.
  const bool isSpot = GetLight() && GetShadowLightType() == VisLightType::Spot;
  m_CascadeCount = isSpot ? 1 : static_cast<int32_t>(std::clamp<unsigned int>(count, 1, kMaxViews));
  ReinitializeShadows();
}

void VShadowMapComponentSpotDir::ComputeCascadeSpheres()
{
  // CreateContext in the generator empties m_Cascade of each new view, so this has to run again
  // after the maps were replaced.
  const VisRenderContext_cl* camera = GetRendererNode() ? GetRendererNode()->GetViewContext() : nullptr;
  if (!camera || !GetLevelSet())
    return;
  float nearPlane = 0.0f, farPlane = 0.0f, fovX = 0.0f, fovY = 0.0f;
  camera->GetClipPlanes(nearPlane, farPlane);
  camera->GetFOV(fovX, fovY);
  // Distance between a corner of the view and its axis, at a distance of 1
  const float spread = std::hypot(std::tan(fovX * 0.5f / kDegreesPerRadian), std::tan(fovY * 0.5f / kDegreesPerRadian));

  float start = nearPlane;
  for (int i = 0; i < std::min(m_CascadeCount, kMaxViews); ++i)
  {
    const float wantedEnd = nearPlane + m_CascadeRange[static_cast<size_t>(i)];
    // If the range doesn't lie beyond the start, the slice is made one unit deep, which keeps the
    // divisor below from being zero.
    const float end = start < wantedEnd ? wantedEnd : start + 1.0f;
    const float nearCorner = std::hypot(start, spread * start);
    const float farCorner = std::hypot(end, spread * end);
    // This point on the view axis is equally far from the near and far corners of the slice, so a
    // sphere around it encloses both. With a spread of 0.5 and a slice from 1000 to 3000 it is
    // (11250000 - 1250000) / 4000 = 2500, and the radius is hypot(500, 1500), about 1581. With a
    // spread of 1 the formula gives 4000, so the centre is held at 3000, where a radius of 3000 is
    // enough.
    const float center = std::min((farCorner * farCorner - nearCorner * nearCorner) / (2.0f * (end - start)), end);
    GetLevelSet()->GetView(i).m_Cascade = {center, std::hypot(end - center, spread * end), farCorner};
    start = wantedEnd;
  }
}
