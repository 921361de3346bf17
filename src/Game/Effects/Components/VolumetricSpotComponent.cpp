/*
 * Gives a spotlight a visibility box around its cone for as long as the component is attached, so
 * that the renderer finds the component when the cone may be in view. The density settings are
 * only stored here.
 */
#include "Game/Effects/Components/VolumetricSpotComponent.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VisibilityBoxes.h"

V_DEFINE_CLASS(VolumetricSpotComponent, VaelComponent, GameModule);
V_REGISTER_VARIABLES(VolumetricSpotComponent, VolumetricSpotComponent_BuildVarList,
                     "Volume visualization for cone lights.");

VolumetricSpotComponent::VolumetricSpotComponent() = default;
VolumetricSpotComponent::~VolumetricSpotComponent() = default;

void VolumetricSpotComponent::VolumetricSpotComponent_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&VolumetricSpotComponent::m_MaxDensity>("m_MaxDensity", "2.0", "Maximum density");
  list.Add<&VolumetricSpotComponent::m_IntensityDensityFactor>("m_IntensityDensityFactor", "1.25",
                                                               "Density multiplier");
}

void VolumetricSpotComponent::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  // The version stands before the fields, and the fields are exchanged by position, so their order
  // must stay the same.
  archive.ExchangeVersion(0);
  archive.Exchange(m_MaxDensity, m_IntensityDensityFactor, m_StoredFloats[0], m_StoredFloats[1], m_StoredInt);
}

bool VolumetricSpotComponent::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  // If the base class refuses, its own error text is kept.
  if (!VaelComponent::CanAttachToObject(object, errorText))
    return false;
  const auto* light = VCast<VisLightSource_cl>(object);
  if (light && light->GetType() == VisLightType::Spot)
    return true;
  errorText = "Component can only be attached to spotlight sources";
  return false;
}

void VolumetricSpotComponent::OnAttach()
{
  // The cast needs no check because CanAttachToObject accepts nothing but spotlights.
  auto* light = static_cast<VisLightSource_cl*>(GetOwner());
  const float length = light->GetRadius();
  // This is half the width of the cone at its far end. A radius of 400 and a half cone of 45
  // degrees, whose tangent is 1, give a box from 0 to 400 along the light and from -400 to 400
  // across it.
  const float width = length * light->GetTangentOfHalfCone();
  // The box is tested in all zones that it touches, like the light.
  m_Box = CreateVisibilityBox(*this, *light, {{0, -width, -width}, {length, width, width}}, kVisibilityTypeBits,
                              VisVisibilityObjectAABox_cl::kTest_All);
}

void VolumetricSpotComponent::OnDetach()
{
  DisposeVisibilityBox(m_Box);
}
