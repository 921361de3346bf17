#pragma once

#include "Engine/Base/Bounds.h"
#include "Engine/Base/Color.h"
#include "Engine/Scene/Object3D.h"

#include <vector>

enum class VisLightType : int32_t
{
  Point = 1,
  Directional = 3,
  Spot = 5
};  // a spot shines along its x axis

class VisLightSource_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisLightSource_cl();
  ~VisLightSource_cl() override;
  static void VisLightSource_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  // All lights in the order of their creation.
  static const std::vector<VisLightSource_cl*>& GetLights();

  VisLightType GetType() const { return m_Type; }
  void SetType(VisLightType type) { m_Type = type; }
  float GetRadius() const { return m_Radius; }
  float GetIntensity() const { return m_Radius; }  // the same, under the name that older code knows
  void SetRadius(float radius);
  float GetMultiplier() const { return m_Multiplier; }  // brightness; colour = channel / 255 * multiplier
  void SetMultiplier(float multiplier) { m_Multiplier = multiplier; }
  VColorRef GetColor() const { return m_Color; }
  void SetColor(VColorRef color) { m_Color = color; }
  float GetProjectionAngle() const { return m_ProjectionAngle; }  // the whole cone, degrees
  void SetProjectionAngle(float degrees) { m_ProjectionAngle = degrees; }

  bool IsOn() const { return m_Status != 0; }
  void SetStatus(int status) { m_Status = status; }
  int GetStatus() const { return m_Status; }
  void Trigger() { m_Status = m_Status ? 0 : 1; }

  hkvAlignedBBox GetBoundingBox() const;
  int GetSortValue() const { return m_SortValue; }  // a number of its own for the light's whole life

  VString m_AttenuationTexture;
  VString m_ProjectionTexture;
  float m_FadeOutStart = 0.0f;
  float m_FadeOutEnd = 0.0f;  // 0 and below: never fades
  bool m_IsStatic = false;
  bool m_IsMovable = false;
  bool m_NoSpecular = false;
  unsigned int m_VisibleBitmask = 0xffffffffu;
  void* m_UserData = nullptr;

private:
  VisLightType m_Type = VisLightType::Point;
  float m_Radius = 500.0f;
  float m_Multiplier = 1.0f;
  VColorRef m_Color{255, 255, 255};
  float m_ProjectionAngle = 90.0f;
  int m_Status = 1;
  int m_SortValue;
};
