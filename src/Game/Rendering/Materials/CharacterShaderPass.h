#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/TypedEngineObject.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

class VisBaseEntity_cl;

// The shader pass of characters, with three-point lighting. The colours of the lights come from the ambient light at
// the character's position. The lights are placed relative to the camera, so that the character is always clearly
// visible.
class CharacterShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;
  void AddMaterialTags(const SurfaceMaterial& material, VTechniqueConfig& config) override;

  // Sets the entity to which the lights are adapted, or null. The mode is only stored for the caller.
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

// The constants of character shaders: direction and colour of the key light, direction and colour of the fill light,
// and the colour of the back light.
using ThreeDirLights = std::array<hkvVec4, 5>;

// The ambient colours are those of the light grid in the directions +x, -x, +y, -y, +z and -z. The factors are minimum
// brightness, key, back and fill.
ThreeDirLights ComputeThreeDirLights(const hkvVec3& fromCamera, const hkvMat3& cameraRotation,
                                     const std::array<hkvVec3, 6>& placeColors, const std::array<float, 4>& factors);
