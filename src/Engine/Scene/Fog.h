#pragma once

#include "Engine/Scene/Object3D.h"

#include <vector>

// A cloud of fog in the level. Its shape, by the shader, reaches as far from the position as the scaling says.
class VFogObject : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VFogObject();
  ~VFogObject() override;
  static void VFogObject_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void SetPlacement(const VPlacement& placement) override;
  static const std::vector<VFogObject*>& GetFogObjects();  // all in the scene

  bool IsActive() const { return m_IsActive; }  // seen, and felt by its components
  void SetActive(bool active) { m_IsActive = active; }

  VString m_ShaderLibrary = "shaders/ShapedFog.Shaderlib";
  VString m_Effect = "Fog";
  VString m_Parameters;  // of the effect: "BaseColor=1,0,0.5,1"
  float m_Density = 0.005f;
  hkvVec3 m_Scaling{1, 1, 1};  // along its own axes

  VSmartPtr<VRefTarget> m_DeviceData;  // the renderer's

protected:
  void LeaveScene() override;

private:
  bool m_IsActive = true;
};
