#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/RenderState.h"
#include "Engine/Render/Shaders/Shader.h"

class VisFrustum_cl;
class VisLightSource_cl;
class VisMeshBuffer_cl;
class VisRenderContext_cl;

// A light's volume is a sphere or a cone mesh. Directional lights cover the whole screen.
bool IsEverywhere(const VisLightSource_cl& light);  // true if it has no volume
VisMeshBuffer_cl* GetLightVolumeMesh(const VisLightSource_cl& light);
hkvMat4 ComputeLightVolumeTransform(const VisLightSource_cl& light);  // the mesh's world transform
// How near the eye something must be for the near plane to clip it: a little more than the distance of its corners.
float GetReachOfNearPlane(const VisRenderContext_cl& context);
// True if the camera is so close that the near plane could clip the mesh.
bool IsCameraInsideLightVolume(const VisLightSource_cl& light, const hkvVec3& cameraPosition);

bool IsSphereInFrustum(const hkvBoundingSphere& sphere, const VisFrustum_cl& frustum);  // touching counts

// The depth test rejects only pixels in front of a light's volume; pixels behind it are masked in the stencil buffer.
struct LightClippingVolumeResources
{
  VSmartPtr<VCompiledTechnique> technique;  // null if its library is missing; nothing is masked then
  VDepthStencilState fillState;             // writes the stencil mask
  VDepthStencilState clearState;            // passes only unmasked pixels
};
void PrepareLightClippingVolumes(LightClippingVolumeResources& resources);

// Masks the pixels behind the light with a stencil value not used since ForgetLightMarks; draw the light with
// clearState afterwards. Call it between BeginMeshRendering and EndMeshRendering; it replaces the mesh streams.
void MarkPixelsBehindLight(LightClippingVolumeResources& resources, const VisLightSource_cl& light);
void ForgetLightMarks(LightClippingVolumeResources& resources);  // call it when the initial pass has reset the stencil
