#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/RenderState.h"
#include "Engine/Render/Shaders/Shader.h"

class VisFrustum_cl;
class VisLightSource_cl;
class VisMeshBuffer_cl;

// What a light reaches, as a mesh: a sphere, a cone, or the whole screen for directional lights.
bool IsEverywhere(const VisLightSource_cl& light);  // it has no volume
VisMeshBuffer_cl* GetLightVolumeMesh(const VisLightSource_cl& light);
hkvMat4 ComputeLightVolumeTransform(const VisLightSource_cl& light);  // places the mesh in the world
// Whether the current view stands so close that its near plane could cut the mesh open.
bool IsCameraInsideLightVolume(const VisLightSource_cl& light, const hkvVec3& cameraPosition);

bool IsSphereInFrustum(const hkvBoundingSphere& sphere, const VisFrustum_cl& frustum);  // touching counts

// The depth test can only spare a light what stands before its volume. What lies behind it is marked in the stencil.
struct LightClippingVolumeResources
{
  VSmartPtr<VCompiledTechnique> technique;  // null when its library is missing: nothing is marked then
  VDepthStencilState fillState;             // marks
  VDepthStencilState clearState;            // draws where the pixels are clear of the mark
};
void PrepareLightClippingVolumes(LightClippingVolumeResources& resources);

// Marks the current context's stencil with a number that no other light has had since ForgetLightMarks; the light is
// then drawn with the clear state. Stands between BeginMeshRendering and EndMeshRendering, and takes their streams.
void MarkPixelsBehindLight(LightClippingVolumeResources& resources, const VisLightSource_cl& light);
void ForgetLightMarks(LightClippingVolumeResources& resources);  // the stencil is as the first pass leaves it
