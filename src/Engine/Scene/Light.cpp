/*
 * Implements light sources: their registration in a creation-ordered list, their variables and
 * archive format, and the geometry derived from their settings. A light joins the list in its
 * constructor and is taken out when it leaves the scene or is destroyed. The bounding box and the
 * projection planes are computed on each call from the current position, rotation, radius and
 * angle, so nothing has to be refreshed after a change.
 */
#include "Engine/Scene/Light.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/CreationOrder.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(VisLightSource_cl, VisObject3D_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VisLightSource_cl, VisLightSource_BuildVarList, "Light source");

constexpr float kEverywhere = 1e9f;    // half the size of a directional light's box
constexpr float kWidestCone = 179.0f;  // degrees; wider cones can't be projected

using LightList = VCreationOrder<VisLightSource_cl>;

const std::vector<VisLightSource_cl*>& VisLightSource_cl::GetLights()
{
  return LightList::Get().GetObjects();
}

VisLightSource_cl::VisLightSource_cl()
{
  // The counter only grows, so a number is not reused after its light is gone. Serialize leaves it
  // out, so it is no lasting identity.
  static int lightCount = 0;
  m_SortValue = ++lightCount;
  LightList::Get().Add(this);
}

// Delegates to the default constructor, which registers the light. A radius that SetRadius rejects
// leaves the default of 500.
VisLightSource_cl::VisLightSource_cl(VisLightType type, const hkvVec3& position, float radius) : VisLightSource_cl()
{
  SetDisposable(true);
  SetType(type);
  SetPosition(position);
  SetRadius(radius);
}

VisLightSource_cl::~VisLightSource_cl()
{
  LightList::Get().Remove(this);
}

void VisLightSource_cl::LeaveScene()
{
  VisObject3D_cl::LeaveScene();
  LightList::Get().Remove(this);
}

void VisLightSource_cl::VisLightSource_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VisLightSource_cl::m_Type>("Type", "Point", "What it lights", "/Point//Directional//Spot");
  list.Add<&VisLightSource_cl::m_Radius>("Radius", "500", "How far it reaches");
  list.Add<&VisLightSource_cl::m_Multiplier>("Multiplier", "1", "Brightness");
  list.Add<&VisLightSource_cl::m_Color>("Color", "255/255/255", "Color");
  list.Add<&VisLightSource_cl::m_ProjectionAngle>("Angle", "90", "Whole cone of a spot in degrees");
  // The status is an int, so the type is given explicitly to present it as a boolean.
  list.Add<&VisLightSource_cl::m_Status, VULPTYPE_BOOL>("On", "TRUE", "Lit from the start");
  list.Add<&VisLightSource_cl::m_FadeOutStart>("FadeStart", "0", "Distance from which it fades");
  list.Add<&VisLightSource_cl::m_FadeOutEnd>("FadeEnd", "0", "Distance at which it is gone; 0 for never");
  list.Add<&VisLightSource_cl::m_AttenuationTexture, VULPTYPE_TEXTURE_FILE>("AttenuationTexture", "", "Fall-off");
  list.Add<&VisLightSource_cl::m_ProjectionTexture, VULPTYPE_TEXTURE_FILE>("ProjectionTexture", "", "Cast picture");
  list.Add<&VisLightSource_cl::m_IsStatic>("Static", "FALSE", "Is part of the lightmaps");
  list.Add<&VisLightSource_cl::m_IsMovable>("Movable", "FALSE", "Its shadows follow when it moves");
  list.Add<&VisLightSource_cl::m_NoSpecular>("NoSpecular", "FALSE", "Leave out highlights");
  list.Add<&VisLightSource_cl::m_ClipMin>("ClipMin", "0/0/0", "Lowest corner of the box that it is kept in");
  list.Add<&VisLightSource_cl::m_ClipMax>("ClipMax", "0/0/0", "Highest corner; a box without volume keeps nothing in");
}

void VisLightSource_cl::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  archive.Exchange(m_Type, m_Radius, m_Multiplier, m_Color, m_ProjectionAngle, m_Status, m_FadeOutStart, m_FadeOutEnd);
  archive.Exchange(m_AttenuationTexture, m_ProjectionTexture, m_IsStatic, m_IsMovable, m_NoSpecular, m_VisibleBitmask);
  archive.Exchange(m_ClipMin, m_ClipMax);
}

void VisLightSource_cl::SetRadius(float radius)
{
  // NaN fails the comparison, and isfinite rejects infinity. The old radius stays in both cases.
  if (radius >= 0.0f && std::isfinite(radius))
    m_Radius = radius;
}

// A clipping box takes precedence for every light type. Otherwise the result starts as a cube
// around the position, which is narrowed for spots; a spot of 179 degrees or more keeps the whole
// cube.
hkvAlignedBBox VisLightSource_cl::GetBoundingBox() const
{
  if (HasClippingBox())
    return GetClippingBox();
  const float reach = m_Type == VisLightType::Directional ? kEverywhere : m_Radius;
  hkvVec3 low(-reach, -reach, -reach);
  hkvVec3 high(reach, reach, reach);
  if (m_Type == VisLightType::Spot && m_ProjectionAngle < kWidestCone)
  {
    // The box encloses the tip of the cone and the disc at its end.
    const float discRadius = reach * GetTangentOfHalfCone();
    // A disc of radius r facing along the direction extends r * sqrt(1 - along²) on each axis.
    // With radius 500, 90 degrees and direction +x, the disc radius is 500: x runs from 0 to 500,
    // y and z from -500 to 500. At 120 degrees the disc radius is about 866, but the outer max and
    // min keep the box within the cube.
    for (int axis = 0; axis < 3; ++axis)
    {
      const float along = GetDirection()[axis];
      // Rounding can make a component slightly larger than 1; the max keeps the root from becoming
      // NaN.
      const float disc = discRadius * std::sqrt(std::max(0.0f, 1.0f - along * along));
      low[axis] = std::max(low[axis], std::min(0.0f, along * reach - disc));
      high[axis] = std::min(high[axis], std::max(0.0f, along * reach + disc));
    }
  }
  return {GetPosition() + low, GetPosition() + high};
}

// The clamp keeps the tangent finite near 180 degrees and above zero, because GetProjectionPlanes
// divides by it. An angle of 90 gives 1.
float VisLightSource_cl::GetTangentOfHalfCone() const
{
  return std::tan(std::clamp(m_ProjectionAngle, 1.0f, kWidestCone) * 0.5f / kDegreesPerRadian);
}

// The third plane measures the distance along the light's x axis, which is the divisor: zero at
// the light and negative behind it. The first two add half of that distance, so a point on the
// axis lands at 0.5. At 90 degrees the scale is 0.5, and a point as far along column 1 as along
// the axis gets u = 0.5 - 0.5 = 0; the opposite edge gets 1.
std::array<hkvVec4, 3> VisLightSource_cl::GetProjectionPlanes() const
{
  const hkvMat3& rotation = GetRotationMatrix();
  const float scale = 0.5f / GetTangentOfHalfCone();
  const hkvVec3 middle = rotation.GetColumn(0) * 0.5f;
  const hkvVec3 normals[3] = {middle - rotation.GetColumn(1) * scale, middle - rotation.GetColumn(2) * scale,
                              rotation.GetColumn(0)};
  std::array<hkvVec4, 3> planes;
  // The fourth component moves the plane's origin to the light's position.
  for (size_t i = 0; i < planes.size(); ++i)
    planes[i] = hkvVec4(normals[i], -normals[i].Dot(GetPosition()));
  return planes;
}
