#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Scene/Object3D.h"

#include <array>
#include <vector>

enum class VisLightType : int32_t
{
  Point = 1,
  Directional = 3,
  Spot = 5
};  // spot and directional lights shine along their x axis

class VisLightSource_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisLightSource_cl();
  // The light is disposed once only the scene references it.
  VisLightSource_cl(VisLightType type, const hkvVec3& position, float radius);
  ~VisLightSource_cl() override;
  static void VisLightSource_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  // All lights in the order of their creation.
  static const std::vector<VisLightSource_cl*>& GetLights();

  VisLightType GetType() const { return m_Type; }
  void SetType(VisLightType type) { m_Type = type; }
  float GetRadius() const { return m_Radius; }          // distance that the light reaches
  void SetRadius(float radius);                         // negative and non-finite values are ignored
  float GetIntensity() const { return m_Radius; }       // another name for GetRadius
  float GetMultiplier() const { return m_Multiplier; }  // brightness; colour = channel / 255 * multiplier
  void SetMultiplier(float multiplier) { m_Multiplier = multiplier; }
  VColorRef GetColor() const { return m_Color; }
  void SetColor(VColorRef color) { m_Color = color; }
  float GetProjectionAngle() const { return m_ProjectionAngle; }  // full cone angle in degrees
  void SetProjectionAngle(float degrees) { m_ProjectionAngle = degrees; }
  float GetTangentOfHalfCone() const;  // clamps the angle to what a projection can show

  bool IsOn() const { return m_Status != 0; }
  void SetStatus(int status) { m_Status = status; }
  void Trigger() { m_Status = m_Status ? 0 : 1; }

  // A clipping box confines a light, such as the moon over one yard, and saves the cost of the pixels outside. Its edge
  // is imprecise by some centimetres at a distance, so put it inside walls.
  bool HasClippingBox() const
  {
    return m_ClipMin.x < m_ClipMax.x && m_ClipMin.y < m_ClipMax.y && m_ClipMin.z < m_ClipMax.z;
  }
  hkvAlignedBBox GetClippingBox() const { return {m_ClipMin, m_ClipMax}; }  // world space

  hkvAlignedBBox GetBoundingBox() const;            // encloses everything that the light can reach
  int GetSortValue() const { return m_SortValue; }  // a unique, stable sort key
  // Returns planes that map a world point (w = 1) to the projection texture: u = dot(planes[0], point) / dot(planes[2],
  // point), v = dot(planes[1], point) / dot(planes[2], point). Row 0 is the top.
  std::array<hkvVec4, 3> GetProjectionPlanes() const;

  VString m_AttenuationTexture;  // file names; "" selects the default attenuation
  VString m_ProjectionTexture;
  float m_FadeOutStart = 0.0f;
  float m_FadeOutEnd = 0.0f;  // if not above 0, the light never fades
  bool m_IsStatic = false;    // baked into the lightmaps
  bool m_IsMovable = false;   // the light's shadow maps are redrawn when it moves
  bool m_NoSpecular = false;
  unsigned int m_VisibleBitmask = 0xffffffffu;
  void* m_UserData = nullptr;  // not owned by the light

protected:
  void LeaveScene() override;

private:
  VisLightType m_Type = VisLightType::Point;
  float m_Radius = 500.0f;
  float m_Multiplier = 1.0f;
  VColorRef m_Color{255, 255, 255};
  float m_ProjectionAngle = 90.0f;
  hkvVec3 m_ClipMin;
  hkvVec3 m_ClipMax;
  int m_Status = 1;
  int m_SortValue;
};
