#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/RenderState.h"
#include "Engine/Render/Shaders/Shader.h"

class VisFrustum_cl;
class VisLightSource_cl;
class VisMeshBuffer_cl;
class VisRenderContext_cl;

// The volume of a light is a sphere or a cone. Directional lights cover the whole screen.
bool IsEverywhere(const VisLightSource_cl& light);  // true if the light has no volume
VisMeshBuffer_cl* GetLightVolumeMesh(const VisLightSource_cl& light);
hkvMat4 ComputeLightVolumeTransform(const VisLightSource_cl& light);  // the mesh's world transform
// Returns the distance from the eye within which the near plane can clip objects. It is slightly larger than the
// distance of the plane's corners.
float GetReachOfNearPlane(const VisRenderContext_cl& context);
// True if the camera is so close that the near plane could clip the mesh.
bool IsCameraInsideLightVolume(const VisLightSource_cl& light, const hkvVec3& cameraPosition);

bool IsSphereInFrustum(const hkvBoundingSphere& sphere, const VisFrustum_cl& frustum);  // also true if they only touch

// The depth test only removes pixels in front of a light's volume. Pixels behind the light are masked in the stencil
// buffer.
struct LightClippingVolumeResources
{
  VSmartPtr<VCompiledTechnique> technique;  // null if the shader library is missing; no pixels are masked then
  VDepthStencilState fillState;             // writes the stencil mask
  VDepthStencilState clearState;            // passes only unmasked pixels
};
void PrepareLightClippingVolumes(LightClippingVolumeResources& resources);

// Masks the pixels behind the light. The stencil value is one that was not used since ForgetLightMarks. After that,
// draw the light with clearState. Call this function between BeginMeshRendering and EndMeshRendering; it changes the
// mesh streams.
void MarkPixelsBehindLight(LightClippingVolumeResources& resources, const VisLightSource_cl& light);
// Call it after the initial pass has cleared the stencil buffer.
void ForgetLightMarks(LightClippingVolumeResources& resources);
