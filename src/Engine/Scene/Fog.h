#pragma once

#include "Engine/Scene/Object3D.h"

#include <vector>

// A local fog volume. The shader defines its shape, and the scaling its extent around the position.
class VFogObject : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VFogObject();
  ~VFogObject() override;
  static void VFogObject_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void SetPlacement(const VPlacement& placement) override;
  static const std::vector<VFogObject*>& GetFogObjects();  // all fog objects in the scene

  bool IsActive() const { return m_IsActive; }  // an inactive object is not drawn, and its components have no effect
  void SetActive(bool active) { m_IsActive = active; }

  VString m_ShaderLibrary = "shaders/ShapedFog.Shaderlib";
  VString m_Effect = "Fog";
  VString m_Parameters;  // shader parameters, such as "BaseColor=1,0,0.5,1"
  float m_Density = 0.005f;
  hkvVec3 m_Scaling{1, 1, 1};  // along the object's own axes

  VSmartPtr<VRefTarget> m_DeviceData;  // owned by the renderer

protected:
  void LeaveScene() override;

private:
  bool m_IsActive = true;
};
