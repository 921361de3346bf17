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
};  // a spot and a directional light shine along their x axis

class VisLightSource_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisLightSource_cl();
  VisLightSource_cl(VisLightType type, const hkvVec3& position, float radius);  // goes when nobody but the scene has it
  ~VisLightSource_cl() override;
  static void VisLightSource_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  // All lights in the order of their creation.
  static const std::vector<VisLightSource_cl*>& GetLights();

  VisLightType GetType() const { return m_Type; }
  void SetType(VisLightType type) { m_Type = type; }
  float GetRadius() const { return m_Radius; }          // how far it reaches
  void SetRadius(float radius);                         // ignores what is negative or not finite
  float GetIntensity() const { return m_Radius; }       // the same, under the name that older code knows
  float GetMultiplier() const { return m_Multiplier; }  // brightness; colour = channel / 255 * multiplier
  void SetMultiplier(float multiplier) { m_Multiplier = multiplier; }
  VColorRef GetColor() const { return m_Color; }
  void SetColor(VColorRef color) { m_Color = color; }
  float GetProjectionAngle() const { return m_ProjectionAngle; }  // the whole cone, degrees
  void SetProjectionAngle(float degrees) { m_ProjectionAngle = degrees; }
  float GetTangentOfHalfCone() const;  // of an angle that can be projected, even when the light's is wider

  bool IsOn() const { return m_Status != 0; }
  int GetStatus() const { return m_Status; }
  void SetStatus(int status) { m_Status = status; }
  void Trigger() { m_Status = m_Status ? 0 : 1; }

  // A light with a clipping box lights nothing outside it, and costs nothing there: the moon of one yard. From
  // afar the border lies some centimetres farther out, so it belongs inside walls.
  bool HasClippingBox() const
  {
    return m_ClipMin.x < m_ClipMax.x && m_ClipMin.y < m_ClipMax.y && m_ClipMin.z < m_ClipMax.z;
  }
  hkvAlignedBBox GetClippingBox() const { return {m_ClipMin, m_ClipMax}; }  // in the world

  hkvAlignedBBox GetBoundingBox() const;            // what it can reach
  int GetSortValue() const { return m_SortValue; }  // a number of its own for the light's whole life
  // Where a point falls on the projection texture: u = planes[0] * point / planes[2] * point, v with planes[1]; points
  // have w = 1, and row 0 is the top.
  std::array<hkvVec4, 3> GetProjectionPlanes() const;

  VString m_AttenuationTexture;  // file names; "" for the renderer's own attenuation
  VString m_ProjectionTexture;
  float m_FadeOutStart = 0.0f;
  float m_FadeOutEnd = 0.0f;  // 0 and below: never fades
  bool m_IsStatic = false;    // is part of the lightmaps
  bool m_IsMovable = false;   // its shadows are drawn again after it has moved
  bool m_NoSpecular = false;
  unsigned int m_VisibleBitmask = 0xffffffffu;
  void* m_UserData = nullptr;  // belongs to whoever sets it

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
