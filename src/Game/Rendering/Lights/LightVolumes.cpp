/*
 * Describes the space that a light reaches as a mesh with a transformation, tells whether the
 * camera is inside it, and marks its pixels in the stencil buffer. A clipping box takes precedence
 * over the shape of the light type throughout. PrepareLightClippingVolumes sets up the states and
 * the technique that MarkPixelsBehindLight uses. Each light gets a new stencil value, so the
 * buffer needn't be cleared between lights.
 */
#include "Game/Rendering/Lights/LightVolumes.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Scene/Light.h"

#include <algorithm>
#include <cmath>

bool IsEverywhere(const VisLightSource_cl& light)
{
  return light.GetType() == VisLightType::Directional && !light.HasClippingBox();
}

VisMeshBuffer_cl* GetLightVolumeMesh(const VisLightSource_cl& light)
{
  if (light.HasClippingBox())
    return VRendererNodeHelper::GetCubeMesh();
  switch (light.GetType())
  {
    case VisLightType::Directional:
      return VRendererNodeHelper::GetFullScreenQuad();
    case VisLightType::Point:
      return VRendererNodeHelper::GetSphereMesh();
    default:
      return VRendererNodeHelper::GetConeMesh();
  }
}

hkvMat4 ComputeLightVolumeTransform(const VisLightSource_cl& light)
{
  if (light.HasClippingBox())
  {
    const hkvVec3 size = light.GetClippingBox().GetExtent();
    // The cube is scaled by the size and moved to the minimum, so its mesh must span 0 to 1 on
    // each axis.
    return {hkvMat3({size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z}), light.GetClippingBox().m_vMin};
  }
  if (light.GetType() == VisLightType::Directional)
    return {};
  const float length = light.GetRadius();
  // The first column is the direction of the light. A spotlight with radius 10 and tangent 0.5
  // becomes 10 long and 5 wide to each side; a point light is scaled equally.
  const float width = light.GetType() == VisLightType::Spot ? length * light.GetTangentOfHalfCone() : length;
  const hkvMat3& rotation = light.GetRotationMatrix();
  return {{rotation.GetColumn(0) * length, rotation.GetColumn(1) * width, rotation.GetColumn(2) * width},
          light.GetPosition()};
}

float GetReachOfNearPlane(const VisRenderContext_cl& context)
{
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  float fovX = 0.0f;
  float fovY = 0.0f;
  context.GetClipPlanes(nearPlane, farPlane);
  context.GetFOV(fovX, fovY);
  // The division gives the distance to the middle of the near plane's farther edge, and the factor
  // extends it beyond the corners. A near plane at 4 with an angle of 120 degrees gives 1.5 * 4 /
  // 0.5 = 12.
  return 1.5f * nearPlane / std::cos(std::max(fovX, fovY) * 0.5f / kDegreesPerRadian);
}

bool IsCameraInsideLightVolume(const VisLightSource_cl& light, const hkvVec3& cameraPosition)
{
  // Without the margin, the near plane could cut into the volume's surface while the camera is
  // still just outside.
  const float margin = GetReachOfNearPlane(*VisRenderContext_cl::GetCurrentContext());
  if (light.HasClippingBox())
  {
    hkvAlignedBBox box = light.GetClippingBox();
    box.AddBoundary(margin);
    return box.Contains(cameraPosition);
  }
  switch (light.GetType())
  {
    case VisLightType::Point:
      return light.GetPosition().GetDistanceTo(cameraPosition) < light.GetRadius() + margin;
    case VisLightType::Spot:
    {
      // A pyramid with equal angles stands in for the cone, so the camera may count as inside near
      // its corners.
      VisFrustum_cl frustum;
      frustum.Set(light.GetPosition(), light.GetRotationMatrix(), light.GetProjectionAngle(),
                  light.GetProjectionAngle(), 0.0f, light.GetRadius());
      return IsSphereInFrustum({cameraPosition, margin}, frustum);
    }
    default:
      return false;
  }
}

// The planes face outwards. A sphere near a corner can pass every plane without touching the
// frustum, so true means only that it may be inside.
bool IsSphereInFrustum(const hkvBoundingSphere& sphere, const VisFrustum_cl& frustum)
{
  return std::ranges::none_of(frustum.GetPlanes(), [&](const VisFrustum_cl::Plane& plane) {
    return plane.GetDistanceTo(sphere.m_vCenter) > sphere.m_fRadius;
  });
}

void PrepareLightClippingVolumes(LightClippingVolumeResources& resources)
{
  resources.fillState = {.depthWrite = false, .depthComparison = VComparison::Less, .stencilTest = true};
  // The copy is made before the Replace operation is set, so that only the fill state writes
  // marks.
  resources.clearState = resources.fillState;
  resources.fillState.stencilPass = VStencilOperation::Replace;
  resources.clearState.stencilComparison = VComparison::NotEqual;
  resources.clearState.stencilWriteMask = 0;
  VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("/shaders/LightClippingVolumes.ShaderLib");
  if (!library)
  {
    VisError_cl::Warning("Shader lib file for light clipping volumes could not be loaded!");
    return;
  }
  if (const auto effect = VisShaders_cl::CreateEffect("LightClippingVolumesStencilFill", nullptr, 0, library))
  {
    resources.technique = effect->GetDefaultTechnique();
    // Marking needs only depth and stencil, so no colour is calculated.
    resources.technique->GetPass(0)->DisablePixelShader();
  }
}

constexpr uint8_t kUnmarked = 1;

void MarkPixelsBehindLight(LightClippingVolumeResources& resources, const VisLightSource_cl& light)
{
  using Helper = VisRenderLoopHelper_cl;
  // The reference has eight bits. When it reaches 255, the old marks are cleared and counting
  // restarts, because a reused value would match pixels of an earlier light.
  if (resources.fillState.stencilReference == UINT8_MAX)
  {
    Helper::Clear(Helper::kClear_Stencil, 0, {}, 1.0f, kUnmarked);
    ForgetLightMarks(resources);
  }
  // The value advances even if nothing is drawn below. Then no pixel holds it, and the NotEqual
  // test of the clear state passes everywhere.
  resources.clearState.stencilReference = ++resources.fillState.stencilReference;
  if (!resources.technique || IsEverywhere(light))
    return;
  VisRenderStates_cl::SetDepthStencilState(&resources.fillState);
  Helper::SetMeshTransformation(ComputeLightVolumeTransform(light));
  Helper::AddMeshStreams(GetLightVolumeMesh(light), kStream_Position);
  Helper::RenderMesh(*resources.technique->GetPass(0));
  Helper::ResetMeshStreams();
}

// Resets only the counter, so the stencil buffer must be free of old marks when this is called.
// The next light gets the value 2.
void ForgetLightMarks(LightClippingVolumeResources& resources)
{
  resources.fillState.stencilReference = kUnmarked;
}
