/*
 * Shows lens flares whose brightness follows distance, angle and the visible share of the light.
 * While the lighting is prepared, Update collects the lights, aims their flares, starts occlusion
 * queries and fades the intensities. The visibility callback reads finished queries, and the hook
 * after grading draws the flares as textured quads. Query results arrive with a delay, so each
 * flare keeps its last ten. A flare stays in m_Flares until it has faded out, even if its light
 * has left the view.
 */
#include "Game/Effects/PostProcess/LensFlareEffects.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Light.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Effects/Components/VaelerLensFlare.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

V_DEFINE_CLASS(LensFlareEffects, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(LensFlareEffects, IVObjectComponent_BuildVarList,
                     "Anamorphic lens flares for lights which have them enabled (deferred only)");

static constexpr float kFlareProbeSize = 15.0f;  // side length in cm of the square that the occlusion query draws

// The state of one light's flare across frames. Aim copies position, colour and component into it,
// so Draw doesn't need the light, and a flare can fade out without it.
struct LensFlareEffects::Flare
{
  VWeakPtr<VisLightSource_cl> light;
  VSmartPtr<VaelerLensFlare> component;
  bool isSeen = false;  // the light may be visible in this frame

  hkvVec3 position;
  VColorRef color;
  float rotation = 0.0f;         // radians
  float targetIntensity = 0.0f;  // depends on distance and angle
  float intensity = 0.0f;        // current intensity

  VOcclusionQuery query;
  float expectedPixels = 0.0f;
  // Starts with zeros, so a new flare stays hidden until ten results have arrived.
  std::array<float, 10> visibleShares{};  // results of the last queries, in a ring buffer
  size_t nextShare = 0;

  // A single hidden result among the last ten is sufficient to hide the flare.
  float GetVisibility() const
  {
    const float product = std::accumulate(visibleShares.begin(), visibleShares.end(), 1.0f, std::multiplies());
    // Maps a product of 0.2 to 0 and 0.4 to 1. Ten shares of 0.9 give about 0.35 and a visibility
    // of 0.74; ten shares of 0.85 give just under 0.2 and hide the flare.
    return std::clamp((product - 0.2f) * 5.0f, 0.0f, 1.0f);
  }

  void ReadQuery()
  {
    int pixels = 0;
    if (!query.TakeResult(pixels))
      return;
    // With 20736 expected pixels, 10368 drawn ones are a share of 0.5. The lower limit of 1 avoids
    // a division by zero for a tiny square, and the upper one keeps surplus pixels from counting
    // as more than fully visible.
    visibleShares[nextShare] = std::min(static_cast<float>(pixels) / std::max(expectedPixels, 1.0f), 1.0f);
    nextShare = (nextShare + 1) % visibleShares.size();
  }

  // Fades towards the wanted intensity. A flare that fades out ends at kFaintest; one that fades in may be fainter in
  // its first frames.
  void Fade(float seconds)
  {
    constexpr float kFadesPerSecond = 10.0f, kFaintest = 0.1f;
    const float wanted = isSeen ? GetVisibility() * targetIntensity * component->ScaleFactor : 0.0f;
    // At 60 frames per second, each frame covers a sixth of the remaining difference. From 0.1
    // seconds on, the factor is limited to 1, so a slow frame can't overshoot.
    intensity = std::lerp(intensity, wanted, std::min(kFadesPerSecond * seconds, 1.0f));
    // The interpolation alone would only approach zero, and Update removes a flare only at zero.
    // Testing the wanted value too lets a flare start below the limit.
    if (intensity < kFaintest && wanted < kFaintest)
      intensity = 0.0f;
  }
};

// Life

LensFlareEffects::LensFlareEffects(InferredRenderingSystem* node) : VPostProcessingBaseComponent(node)
{
  m_Priority = RenderOrder::kLensFlares;
  m_RequiredBuffers = node ? kBuffer_SceneColor : kBuffer_SceneColor | kBuffer_Depth;
}

// Defined here because Flare is a complete type only in this file.
LensFlareEffects::~LensFlareEffects() = default;

// One list for registering and deregistering, so that the two can't differ.
static std::array<VisCallback_cl*, 4> GetFlareCallbacks()
{
  return {&PrepareForLightingCallback, &Vision::Callbacks.OnVisibilityPerformed, &Vision::Callbacks.OnRenderHook,
          &Vision::Callbacks.OnBeforeWorldDeInit};
}

void LensFlareEffects::InitializePostProcessor()
{
  if (!GetNodeToInitializeOn(*this))
    return;
  m_OcclusionPass = EffectPass(kEffectsLibrary, "LensFlareOcclusion");
  m_FlarePass = EffectPass(kEffectsLibrary, "LensFlare");
  for (VisCallback_cl* callback : GetFlareCallbacks())
    callback->RegisterCallback(this);
  m_IsInitialized = true;
}

void LensFlareEffects::DeInitializePostProcessor()
{
  m_Flares.clear();
  for (VisCallback_cl* callback : GetFlareCallbacks())
    callback->DeregisterCallback(this);
  m_OcclusionPass = m_FlarePass = {};
  m_IsInitialized = false;
}

void LensFlareEffects::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Handled before the node test, since the end of the world concerns the effect whichever node is
  // current.
  if (data->m_pSender == &Vision::Callbacks.OnBeforeWorldDeInit)
    return SetActive(false);
  if (VisRenderer_cl::GetCurrentNode() != GetNode())
    return;
  if (data->m_pSender == &PrepareForLightingCallback)
    return Update();
  const bool isHook = data->m_pSender == &Vision::Callbacks.OnRenderHook;
  for (const std::unique_ptr<Flare>& flare : m_Flares)
    if (isHook && static_cast<VRenderHookData*>(data)->m_EntryConst == kHook_AfterGrading)
      Draw(*flare);
    else if (!isHook && VisRenderContext_cl::GetCurrentContext() == GetNode()->GetViewContext())
      flare->ReadQuery();
}

// Returns the faded intensity of the last update, or 0 for a light without a flare.
float LensFlareEffects::GetIntensity(const VisLightSource_cl& light) const
{
  const auto flare = std::ranges::find(m_Flares, &light, [](const auto& each) { return each->light.Get(); });
  return flare == m_Flares.end() ? 0.0f : (*flare)->intensity;
}

// These functions are called in each frame, while the scene's depth buffer is bound.

void LensFlareEffects::Update()
{
  const VPerformanceMarker marker("LensFlareEffects");
  // Aim sets the flag again for each light found in this frame. The others keep a wanted intensity
  // of 0 and fade out.
  for (const std::unique_ptr<Flare>& flare : m_Flares)
    flare->isSeen = false;
  for (VisLightSource_cl* light : CollectCandidates())
    Aim(FindOrAddFlare(*light), *light);
  for (const std::unique_ptr<Flare>& flare : m_Flares)
  {
    // A flare has one query, so a new one has to wait until the last is finished. Until then, the
    // old results remain in use.
    if (flare->isSeen && flare->targetIntensity > 0.0f && !flare->query.IsInProgress())
      IssueQuery(*flare);
    flare->Fade(Vision::GetTimer()->GetTimeDifference());
  }
  // Erased after fading, so a flare goes in the same frame in which it reaches zero.
  std::erase_if(m_Flares,
                [](const std::unique_ptr<Flare>& flare) { return !flare->isSeen && flare->intensity <= 0.0f; });
}

std::vector<VisLightSource_cl*> LensFlareEffects::CollectCandidates() const
{
  constexpr float kRadius = 15.0f;
  const VisRenderContext_cl& view = *GetNode()->GetViewContext();
  std::vector<VisLightSource_cl*> candidates;
  for (VisLightSource_cl* light : view.GetVisibilityCollector()->GetVisibleLights())
  {
    const VaelerLensFlare* flare = light ? VaelLightData::GetOrCreate(*light).GetLensFlare() : nullptr;
    const auto isOutside = [&](const VisFrustum_cl::Plane& plane) {
      // The distance is positive outside the frustum. A light up to 15 cm beyond a plane still
      // counts, so a flare doesn't vanish as soon as its centre crosses the edge.
      return plane.GetDistanceTo(light->GetPosition()) > kRadius;
    };
    // The flare is null for a null light, so this test also protects the accesses to the light
    // after it.
    if (flare && flare->Status && light->m_VisibleBitmask & view.GetRenderFilterMask() &&
        std::ranges::none_of(view.GetViewFrustum().GetPlanes(), isOutside))
      candidates.push_back(light);
  }
  return candidates;
}

// If the table is full, replaces its last flare.
LensFlareEffects::Flare& LensFlareEffects::FindOrAddFlare(VisLightSource_cl& light)
{
  const auto known = std::ranges::find(m_Flares, &light, [](const auto& each) { return each->light.Get(); });
  if (known != m_Flares.end())
    return **known;
  if (m_Flares.size() == kMaxFlares)
    m_Flares.pop_back();
  // The table holds pointers, so a flare and its running query keep their address when the table
  // grows or others are erased.
  Flare& flare = *m_Flares.emplace_back(std::make_unique<Flare>());
  flare.light = &light;
  return flare;
}

// A flare is invisible in the first tenth of its range, and fades out towards the end.
static float GetFlareDistanceFactor(float distance, float range)
{
  const float share = range > 0.0f ? std::min(distance / range, 1.0f) : 1.0f;
  const float rise = std::min(share * 10.0f, 1.0f);
  // With a range of 1000, a distance of 50 gives 0.5 * 0.5 * 0.95 = 0.24, and 500 gives 0.5. A
  // range of zero counts as its far end and gives 0.
  return rise * rise * (1.0f - share);
}

// The factor falls linearly from 1 on the light's axis to 0 at half the cone. In a cone of 90
// degrees, an eye 30 degrees off the axis gets 1 - 60 / 90 = 0.33. Lights other than spots use 360
// degrees, so they fade to 0 only directly behind.
static float GetFlareAngleFactor(const VisLightSource_cl& light, const VaelerLensFlare& component, const hkvVec3& toEye)
{
  const float ownCone = light.GetType() == VisLightType::Spot ? light.GetProjectionAngle() : 360.0f;
  const float cone = component.AngleOverwrite > 0.0f ? component.AngleOverwrite : ownCone;
  const float cosine = light.GetRotationMatrix().GetColumn(0).Dot(toEye.GetNormalized());
  // Rounding can push the cosine slightly beyond 1, for which acos returns NaN.
  const float angle = std::acos(std::clamp(cosine, -1.0f, 1.0f)) * kDegreesPerRadian;
  return 2.0f * angle < cone ? 1.0f - 2.0f * angle / cone : 0.0f;
}

void LensFlareEffects::Aim(Flare& flare, const VisLightSource_cl& light) const
{
  flare.isSeen = true;
  flare.component = VaelLightData::GetOrCreate(*flare.light.Get()).GetLensFlare();
  const VaelerLensFlare& component = *flare.component;
  flare.position = light.GetPosition() + light.GetRotationMatrix() * component.PositionOffset;
  const VColorRef color = light.GetColor();
  const int brightest = std::max<int>({color.r, color.g, color.b, 1});
  // Scales the colour to full brightness, since the intensity is applied separately: 128, 64, 0
  // becomes 255, 127, 0. The 1 in the list above prevents a division by zero for black.
  flare.color = {color.r * 255 / brightest, color.g * 255 / brightest, color.b * 255 / brightest};

  hkvVec2 angles;
  GetNode()->GetFinalFieldOfView(angles.x, angles.y);
  const hkvVec3 toEye = GetNode()->GetViewContext()->GetCamera()->GetPosition() - light.GetPosition();
  const float distance = toEye.GetLength();
  const float radius = component.RadiusOverwrite > 0.0f ? component.RadiusOverwrite : light.GetRadius();
  // A narrower view extends the range, as distant lights look larger in it: with a vertical angle
  // of 45 degrees, a radius of 500 becomes 1000.
  flare.targetIntensity = GetFlareDistanceFactor(distance, radius * 90.0f / angles.y) *
                          GetFlareAngleFactor(light, component, toEye) * light.GetMultiplier();
  const bool turnsWithDistance = component.m_RotationMode == VaelerLensFlare::RotationMode::Distance;
  flare.rotation = component.GetRotation() * (turnsWithDistance ? distance : 1.0f);
}

static std::array<VSimpleVertex, 6> MakeFlareQuad(const hkvVec3& center, const hkvVec3& halfWidth,
                                                  const hkvVec3& halfHeight, VColorRef color = {})
{
  const auto corner = [&](float u, float v) {
    return VSimpleVertex{center + halfWidth * (2.0f * u - 1.0f) + halfHeight * (2.0f * v - 1.0f), {u, v}, color};
  };
  // Two triangles that share the diagonal from (0, 1) to (1, 0).
  return {corner(0, 0), corner(0, 1), corner(1, 0), corner(1, 0), corner(0, 1), corner(1, 1)};
}

// Starts an occlusion query with a small square. It is slightly in front of the flare, so that the lamp itself doesn't
// hide it.
void LensFlareEffects::IssueQuery(Flare& flare) const
{
  constexpr float kClearance = 20.0f;
  const VisRenderContext_cl& view = *GetNode()->GetViewContext();
  const hkvVec3& eye = view.GetCamera()->GetPosition();
  const hkvMat3& axes = view.GetCamera()->GetRotationMatrix();
  // The lower limit keeps the square away from the eye and the divisor in getPixels above zero.
  const float distance = std::max(eye.GetDistanceTo(flare.position) - kClearance, kClearance);

  // Round the area down to whole pixels. Otherwise, a small square would count as partly hidden because it covers fewer
  // pixels.
  const hkvMat4 projection = view.GetProjectionMatrix();
  const hkvVec2 screen = GetTextureSize(*view.GetRenderTarget(0));
  const auto getPixels = [&](float scale, float size) {
    // Half the square's size in clip space equals its share of the screen, as the screen is two
    // units wide. At a distance of 100 with a scale of 1 and 1920 pixels, this is 0.075 * 1920 =
    // 144 pixels. The share is limited to the whole screen.
    return std::floor(std::min(kFlareProbeSize * 0.5f * scale / distance, 1.0f) * size);
  };
  flare.expectedPixels = getPixels(projection.At(0, 0), screen.x) * getPixels(projection.At(1, 1), screen.y);

  // Without a query there are no new results, and a flare that never had any stays hidden.
  if (!m_OcclusionPass || !flare.query.Begin())
    return;
  DeferrishlyRendererNode::RenderVertices(
      MakeFlareQuad(eye + (flare.position - eye).GetNormalized() * distance,
                    axes.GetColumn(1) * (kFlareProbeSize * 0.5f), axes.GetColumn(2) * (kFlareProbeSize * 0.5f)),
      *m_OcclusionPass.Get());
  flare.query.End();
}

// Drawing over the tone-mapped picture

void LensFlareEffects::Draw(const Flare& flare) const
{
  const VisRenderContext_cl& view = *GetNode()->GetViewContext();
  const VaelerLensFlare& component = *flare.component;
  VTextureObject* texture = component.GetTexture();
  hkvVec3 center;
  // A failed projection gives no usable screen position, so the flare is skipped.
  if (flare.intensity <= 0.0f || !texture || !m_FlarePass || !view.Project(flare.position, center.x, center.y))
    return;
  const float screenHeight = GetTextureSize(*view.GetRenderTarget(0)).y;
  // An intensity of 1 gives a half height of 100 pixels on a screen of 720, and 150 on one of
  // 1080. The limit of 0.75 is reached at an intensity of 5.4.
  const float halfHeight = screenHeight * std::min(flare.intensity * (100.0f / 720.0f), 0.75f);
  const hkvVec2 textureSize = GetTextureSize(*texture);
  const float cosine = std::cos(flare.rotation), sine = std::sin(flare.rotation);
  const VColorRef own = component.ColorOverwrite;

  m_FlarePass.Set("LensFlareParams", {component.BloomFactor, flare.targetIntensity, 0, 0});
  DeferrishlyRendererNode::RenderVertices(
      MakeFlareQuad(center, hkvVec3(cosine, sine, 0) * (halfHeight * textureSize.x / textureSize.y),
                    hkvVec3(-sine, cosine, 0) * halfHeight, own.r || own.g || own.b ? own : flare.color),
      *m_FlarePass.Get(), texture);
}
