#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/TypedEngineObject.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

class VisBaseEntity_cl;

// Characters, which three lamps follow: they take their colours from the light of the place, and stand so that the
// figure shows well from where the camera is.
class CharacterShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;
  void AddMaterialTags(const SurfaceMaterial& material, VTechniqueConfig& config) override;

  // The lamps follow this entity until it is null again. The mode belongs to whoever sets it.
  void SetEntity(VisBaseEntity_cl* entity, int lightingMode = 0);

protected:
  void OnNewFrame() override;
  void OnSceneUpdated() override;

private:
  VWeakPtr<VisBaseEntity_cl> m_Entity;
  int m_LightingMode = 0;
  VConstantBufferRegister m_FarClip;           // "FarClip"
  VConstantBufferRegister m_ThreeDirLighting;  // "ThreeDirLighting"
};

// What the shaders of characters read: direction and colour of the key light, direction and colour of the fill light,
// then the colour of what comes from behind.
using ThreeDirLights = std::array<hkvVec4, 5>;

// The colours of the place are those of light grids, towards +x, -x, +y, -y, +z and -z. The
// factors: least brightness, key, behind, fill.
ThreeDirLights ComputeThreeDirLights(const hkvVec3& fromCamera, const hkvMat3& cameraRotation,
                                     const std::array<hkvVec3, 6>& placeColors, const std::array<float, 4>& factors);
