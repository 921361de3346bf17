#pragma once

#include "Engine/Base/Bounds.h"
#include "Engine/Base/Matrix.h"
#include "Engine/Render/RenderState.h"
#include "Engine/Render/Shader.h"

class VisFrustum_cl;
class VisLightSource_cl;
class VisMeshBuffer_cl;

// What a light reaches, as a mesh: a sphere, a cone, or the whole screen for directional lights.
VisMeshBuffer_cl* GetLightVolumeMesh(const VisLightSource_cl& light);
hkvMat4 ComputeLightVolumeTransform(const VisLightSource_cl& light);  // places the mesh in the world
// Whether the current view stands so close that its near plane could cut the mesh open.
bool IsCameraInsideLightVolume(const VisLightSource_cl& light, const hkvVec3& cameraPosition);

bool IsSphereInFrustum(const hkvBoundingSphere& sphere, const VisFrustum_cl& frustum);  // touching counts

// For light passes that mark the pixels inside a volume before they draw.
struct LightClippingVolumeResources
{
  VSmartPtr<VCompiledTechnique> technique;  // null when its library is missing
  VDepthStencilState fillState;
  VDepthStencilState clearState;
};
void PrepareLightClippingVolumes(LightClippingVolumeResources& resources);
