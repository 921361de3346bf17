/*
 * Draws the cones of visible spot lights as volumes of lit air over the scene colour. Execute
 * collects the volumes, sorts them from far to near and, for each one, sends its constants and
 * draws it. A cone is drawn first into a one-channel depth target and then into the scene colour,
 * where the shader reads that target. All volumes share the target and the constants, so one
 * volume must be finished before the next begins.
 */
#include "Game/Effects/PostProcess/VolumeEffects.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VolumetricSpotComponent.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/LightVolumes.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>
#include <cmath>

V_DEFINE_CLASS(VolumeEffects, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(VolumeEffects, VolumeEffects_BuildVarList, "Volumetric effects eg volume lights");

// Life

VolumeEffects::VolumeEffects(InferredRenderingSystem* node) : VPostProcessingBaseComponent(node)
{
  m_Priority = RenderOrder::kVolumeLights;
  m_RequiredBuffers = node ? kBuffer_SceneColor : kBuffer_SceneColor | kBuffer_Depth;
}

void VolumeEffects::VolumeEffects_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  // The factor is read only during initialisation, so a new value has no effect before the next
  // one.
  list.Add<&VolumeEffects::m_ResolutionFactor>(
      "m_ResolutionFactor", "1.0",
      "Resolution factor used depth buffer. Still needs some smoothing for geometry edges.");
}

void VolumeEffects::InitializePostProcessor()
{
  constexpr const char* kLibrary = "ShaderLibs/VolumeRendering.ShaderLib";
  InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
  if (!node)
    return;
  // A factor of 0.5 turns a linear depth buffer of 1920 x 1080 into a target of 960 x 540.
  // Fractions are cut off below.
  const hkvVec2 fillSize = GetTextureSize(*node->GetLinearDepth()) * m_ResolutionFactor;
  ScheduleEffect(*this, CreateScratchContext(*node, "VolumeEffects", static_cast<int>(fillSize.x),
                                             static_cast<int>(fillSize.y), VTextureFormat::Float1, -1));
  m_VolumeContext =
      CreateEffectContext(*node, "VolumeEffects : Volume", node->GetSceneColorTarget(), node->GetDepthStencilTarget());
  // The target context must have been scheduled above, because its first render target is bound to
  // the volume passes here.
  VTextureObject* fill = m_TargetContext->GetRenderTarget(0);

  m_DepthFill = EffectPass(kLibrary, "DepthFillMin");
  m_DepthFill.Set("InverseTargetSize", GetInverseAndSize(*fill));
  m_DepthFill.SetTexture(0, node->GetLinearDepth());
  m_Volume = EffectPass(kLibrary, "RenderVolume");
  // The near cap uses the same shader, but its corners are already relative to the camera, so the
  // view transformation is left out.
  m_NearCap = EffectPass(kLibrary, "RenderVolume", VTechniqueConfig("NO_VIEW_TRANSFORM"));
  for (const EffectPass* pass : {&m_Volume, &m_NearCap})
  {
    // Both passes draw into the scene colour, so its size counts here and not that of the depth
    // target, which may be smaller.
    pass->Set("InverseTargetSize", GetInverseAndSize(*node->GetSceneColorTarget()));
    pass->SetTexture(0, fill);
  }
  Vision::Callbacks.OnBeforeWorldDeInit.RegisterCallback(this);
  m_IsInitialized = true;
}

void VolumeEffects::DeInitializePostProcessor()
{
  Vision::Callbacks.OnBeforeWorldDeInit.DeregisterCallback(this);
  UnscheduleEffect(*this);
  m_VolumeContext = nullptr;
  // Execute tests these passes, so emptying them also prevents drawing until the next
  // initialisation.
  m_DepthFill = m_Volume = m_NearCap = {};
  m_IsInitialized = false;
}

// The only callback registered here announces the end of the world, so the data needn't be
// examined.
void VolumeEffects::OnHandleCallback(IVisCallbackDataObject_cl* /*data*/)
{
  SetActive(false);
}

// Drawing

static const VisLightSource_cl& GetLightOfVolume(const VolumetricSpotComponent& volume)
{
  return *static_cast<const VisLightSource_cl*>(volume.GetOwner());
}

void VolumeEffects::Execute()
{
  const std::vector<const VolumetricSpotComponent*> volumes = CollectVolumes();
  if (volumes.empty() || !m_DepthFill || !m_Volume || !m_NearCap)
    return;
  const VPerformanceMarker marker("VolumeEffects::Execute");
  // The views must be brought up to date before drawing. IsCameraInside also reads the camera of
  // the volume context.
  for (VisRenderContext_cl* context : {m_TargetContext.Get(), m_VolumeContext.Get()})
    SyncContextView(*static_cast<InferredRenderingSystem*>(GetNode()), *context);
  for (const VolumetricSpotComponent* volume : volumes)
  {
    SendVolume(GetLightOfVolume(*volume), *volume);
    DrawVolume(GetLightOfVolume(*volume));
  }
}

std::vector<const VolumetricSpotComponent*> VolumeEffects::CollectVolumes() const
{
  const VisRenderContext_cl& view = *GetNode()->GetViewContext();
  std::vector<const VolumetricSpotComponent*> volumes;
  // The type bits are tested first, so that user data of other objects is never cast. Lights that
  // are switched off are left out here, which spares them both drawing steps.
  for (const VisVisibilityObjectAABox_cl* box : view.GetVisibilityCollector()->GetVisibleObjects())
    if (box->m_TypeBits & VolumetricSpotComponent::kVisibilityTypeBits)
      if (const auto* volume = VCast<VolumetricSpotComponent>(box->m_UserData);
          volume && GetLightOfVolume(*volume).IsOn())
        volumes.push_back(volume);
  // The distance along the view direction is the key. The camera's own position would shift all
  // keys equally, so it is omitted. Looking along x, a light at 800 is drawn before one at 300,
  // and the nearer volume lies over the farther. The apex counts, not the centre of the cone.
  const hkvVec3& forward = view.GetCamera()->GetRotationMatrix().GetColumn(0);
  std::ranges::stable_sort(volumes, std::greater<>(), [&](const VolumetricSpotComponent* volume) {
    return forward.Dot(GetLightOfVolume(*volume).GetPosition());
  });
  return volumes;
}

void VolumeEffects::SendVolume(const VisLightSource_cl& light, const VolumetricSpotComponent& volume) const
{
  constexpr float kDensityLength = 1500.0f;  // length of the air in cm that the density refers to
  float nearPlane = 0.0f, farPlane = 0.0f;
  GetNode()->GetClipPlanes(nearPlane, farPlane);
  const VColorRef bytes = light.GetColor();
  // Scales bytes to 0 to 1 and then applies the multiplier, so a full channel with a multiplier of
  // 2 gives 2.
  const hkvVec3 color = hkvVec3(bytes.r, bytes.g, bytes.b) * (light.GetMultiplier() / 255.0f);
  // The weights add up to 1 and give the perceived brightness, so a white light of strength 1 with
  // a factor of 0.5 has the density 0.5.
  const float density = volume.m_HasDensityFromIntensity
                            ? color.Dot({0.299f, 0.587f, 0.114f}) * volume.m_IntensityDensityFactor
                            : volume.m_MaxDensity;
  // Converts the tangent of the half angle to its cosine: 1 means 45 degrees and gives about
  // 0.707.
  const float cosineOfRim = std::cos(std::atan(light.GetTangentOfHalfCone()));
  for (const EffectPass* pass : {&m_Volume, &m_NearCap})
  {
    // The density is converted from the reference length to the far plane's distance. With a far
    // plane at 15000 and a density of 0.2, the shader gets 10 * 0.2 = 2.
    pass->Set("VolumeColor", hkvVec4(color, farPlane / kDensityLength * density));
    pass->Set("ConeApex", hkvVec4(light.GetPosition(), 1.0f / light.GetRadius()));
    pass->Set("ConeAxis", hkvVec4(light.GetRotationMatrix().GetColumn(0), cosineOfRim));
  }
}

static void DrawLightCone(const VisLightSource_cl& light, VCompiledShaderPass& pass)
{
  const hkvMat3& axes = light.GetRotationMatrix();
  const float length = light.GetRadius(), width = length * light.GetTangentOfHalfCone();
  const VisMeshBuffer_cl* cone = VRendererNodeHelper::GetConeMesh();
  VisRenderLoopHelper_cl::BeginMeshRendering();
  VisRenderLoopHelper_cl::AddMeshStreams(cone, cone->GetStreamMask());
  VisRenderLoopHelper_cl::SetMeshTransformation(hkvMat4(
      hkvMat3(axes.GetColumn(0) * length, axes.GetColumn(1) * width, axes.GetColumn(2) * width), light.GetPosition()));
  VisRenderLoopHelper_cl::RenderMesh(pass);
  VisRenderLoopHelper_cl::EndMeshRendering();
}

// Draws the light cone. The back faces cover every pixel that the front faces read, so the depth target needn't be
// cleared.
void VolumeEffects::DrawVolume(const VisLightSource_cl& light) const
{
  // The depth has to be written first, because the next pass reads it. Execute has already checked
  // that the passes exist.
  if (m_TargetContext->Activate())
    DrawLightCone(light, *m_DepthFill.Get());
  if (!m_VolumeContext->Activate())
    return;
  DrawLightCone(light, *m_Volume.Get());
  if (IsCameraInside(light))
    DrawNearCap();
}

// Tests the frustum around the cone against a sphere that encloses the near plane, not just the
// camera's position, because the near plane can cut the cone while the camera is still outside.
// The frustum is square and so slightly larger than the round cone; the test errs towards drawing
// the cap.
bool VolumeEffects::IsCameraInside(const VisLightSource_cl& light) const
{
  const float cone = 2.0f * std::atan(light.GetTangentOfHalfCone()) * kDegreesPerRadian;
  VisFrustum_cl frustum;
  frustum.Set(light.GetPosition(), light.GetRotationMatrix(), cone, cone, 1.0f, light.GetRadius());
  return IsSphereInFrustum({m_VolumeContext->GetCamera()->GetPosition(), GetReachOfNearPlane(*m_VolumeContext)},
                           frustum);
}

// Closes the cone where the near plane cuts off its front faces.
void VolumeEffects::DrawNearCap() const
{
  float nearPlane = 0.0f, farPlane = 0.0f;
  GetNode()->GetClipPlanes(nearPlane, farPlane);
  // The far corners are scaled back to one unit behind the near plane, so that the cap isn't
  // clipped. With planes at 10 and 5000 the factor is 11 / 5000 = 0.0022.
  const std::array<hkvVec3, 4>& corners = GetNode()->GetRendererNodeHelper().GetFarCorners();
  std::vector<VSimpleVertex> triangles;
  // Two triangles that share the diagonal from corner 0 to corner 2 cover the whole view.
  for (const size_t corner : {0, 2, 1, 0, 3, 2})
    triangles.push_back({corners[corner] * ((nearPlane + 1.0f) / farPlane), {}});
  DeferrishlyRendererNode::RenderVertices(triangles, *m_NearCap.Get());
}
