/*
 * Feeds shaders that distort a copy of the scene, for a rippling shell and for water. After
 * compilation a pass looks up its constants and, if the main renderer node has ContortionEffects,
 * lets it bind the scene copy. ApplyMaterial only stores parameters; OnSceneUpdated advances the
 * animation by the frame time and sends the constants, so changes show at the next update. The
 * water starts from random values drawn by RandomizeWaves, which the Move methods then carry on.
 */
#include "Game/Rendering/Materials/ContortionShaderPasses.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/PostProcess/ContortionEffects.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Materials/SurfaceMaterial.h"
#include "Game/Rendering/RenderSetup.h"

#include <numbers>

V_DEFINE_CLASS(ContortionShaderPass, VaelCompiledShaderPass, GameModule);
V_DEFINE_CLASS(ContortionSurfaceShaderPass, ContortionShaderPass, GameModule);
V_DEFINE_CLASS(UvVolumeShaderPass, ContortionSurfaceShaderPass, GameModule);
V_DEFINE_CLASS(WaterSurfaceShaderPass, ContortionSurfaceShaderPass, GameModule);

namespace
{
constexpr float kHalfTurn = std::numbers::pi_v<float>;

constexpr float kWaveLength = 1.25f;  // in units of the drops' timers
// A drop timer falls by 1.875 per second. The spread adds up to 0.9375 to the range in which it
// restarts.
constexpr float kDropSpeed = kWaveLength * 1.5f;
constexpr float kDropDelaySpread = kDropSpeed * 0.5f;
constexpr float kRingEnd = -0.25f;

float DrawShare()  // returns a random number from 0 to 1
{
  return static_cast<float>(EngineRand()) / kEngineRandMax;
}

float Wrap(float value, float period = 1.0f)  // returns a value in [0, period)
{
  // Because of floor, negative values wrap too: -0.25 becomes 0.75. A tiny negative value can be
  // rounded up to the period itself, which the next line turns into 0.
  const float wrapped = value - std::floor(value / period) * period;
  return wrapped < period ? wrapped : 0.0f;
}

void SendCameraRows(const VConstantBufferRegister& rows)
{
  if (const VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext())
    rows.Set(context->GetCamera()->GetWorldToCameraTransformation().m, 3);
}
}

// Copies of the scene

void ContortionShaderPass::PostCompileFunction()
{
  VaelCompiledShaderPass::PostCompileFunction();
  const InferredRenderingSystem* node = GetVaelApp() ? GetVaelApp()->GetRenderSetup().GetMainRendererNode() : nullptr;
  if (auto* effects = node ? node->FindComponent<ContortionEffects>() : nullptr)
    effects->BindSceneCopy(*this);
}

void ContortionShaderPass::SetSceneTextures(VTextureObject* scene, VTextureObject* blurred,
                                            VTextureObject* /*surfaceBlurred*/, float width, float height)
{
  BindPixelTexture("BlurredSceneTexture", blurred);
  BindPixelTexture("SceneTexture", scene);
  SetPixelConstant("InvTexSizeMask", {1.0f / width, 1.0f / height, 1.0f, width / height});
}

void ContortionSurfaceShaderPass::SetSceneTextures(VTextureObject* scene, VTextureObject* /*blurred*/,
                                                   VTextureObject* surfaceBlurred, float width, float height)
{
  // Puts surfaceBlurred in the place of blurred, so that the base class binds it as
  // "BlurredSceneTexture".
  ContortionShaderPass::SetSceneTextures(scene, surfaceBlurred, surfaceBlurred, width, height);
}

// Ultraviolet shell

void UvVolumeShaderPass::PostCompileFunction()
{
  ContortionSurfaceShaderPass::PostCompileFunction();
  m_TimeParameters.Init(*this, VShaderStage::Pixel, "TimeParameters");
  m_WorldToScreen.Init(*this, VShaderStage::Pixel, "WorldToScreen");
  m_RippleParameters.Init(*this, VShaderStage::Pixel, "RippleParameters");
  // Gives the constants values right after compilation, before the first regular update. This also
  // advances the phase by one frame.
  OnSceneUpdated();
}

void UvVolumeShaderPass::ApplyMaterial(const SurfaceMaterial& material)
{
  ContortionSurfaceShaderPass::ApplyMaterial(material);
  ScaleSpeed = material.GetFloatParam("ScaleSpeed", 0.005f);
  ScaleHeight = material.GetFloatParam("ScaleHeight", 0.5f);
}

void UvVolumeShaderPass::OnSceneUpdated()
{
  // The phase grows without being wrapped at 1, since the waves with frequencies 1.37 and 1.88
  // would jump there. At a phase of 0.25 the first wave is at its peak of 1.
  m_Phase += ScaleSpeed * Vision::GetTimer()->GetTimeDifference();
  const auto getWave = [this](float frequency) { return std::sin(m_Phase * frequency * kHalfTurn * 2.0f); };
  m_TimeParameters.Set(m_Phase, getWave(1.0f), getWave(1.37f), getWave(1.88f));
  SendCameraRows(m_WorldToScreen);
  m_RippleParameters.Set(ScaleSpeed, ScaleHeight);
}

void LoadRippleTexture(UvVolumeShaderPass& pass)
{
  pass.LoadPixelTexture("RippleTexture", "Textures/effe/effe_watersurface_norm.zct");
}

// Water

void WaterSurfaceShaderPass::PostCompileFunction()
{
  ContortionSurfaceShaderPass::PostCompileFunction();
  m_DropParameters.Init(*this, VShaderStage::Pixel, "DropParameters");
  m_LineParameters.Init(*this, VShaderStage::Pixel, "LineParameters");
  m_TimeParameters.Init(*this, VShaderStage::Pixel, "TimeParameters");
  m_WorldToScreen.Init(*this, VShaderStage::Pixel, "WorldToScreen");
  m_WaveParameters.Init(*this, VShaderStage::Pixel, "WaveParameters");
  RandomizeWaves();
}

void WaterSurfaceShaderPass::ApplyMaterial(const SurfaceMaterial& material)
{
  ContortionSurfaceShaderPass::ApplyMaterial(material);
  WaveScaleBySpeed = material.GetBoolParam("WaveScaleBySpeed", true);
  WaveMaxSpeed = material.GetFloatParam("WaveMaxSpeed", 0.25f);
  WaveScaleHeight = material.GetFloatParam("WaveScaleHeight", 1.0f);
  const float size = material.GetFloatParam("WaveScaleSize", 1.0f);
  // A size of 4 gives 0.25. Zero, infinite and NaN sizes count as 1, so the shader never gets an
  // infinite or undefined factor from them.
  m_InverseWaveScaleSize = std::isnormal(size) ? 1.0f / size : 1.0f;
  LineSpeed = material.GetColorParam("LineSpeed", {1, 1, 1, 1});
  LineScale = material.GetColorParam("LineScale", {1, 1, 1, 1});
  // Must come after LineSpeed and LineScale are read, because the velocities and scales of the
  // layers are computed from them here.
  RandomizeWaves();
}

void WaterSurfaceShaderPass::AddMaterialTags(const SurfaceMaterial& material, VTechniqueConfig& config)
{
  WaveScaleBySpeed = material.GetBoolParam("ScaleWaveBySpeed", true);
  if (WaveScaleBySpeed)
    config.AddInclusionTag("WATER_SCALE_WAVE_BY_SPEED");
}

// Sets random values for the waves. Braces are used because they guarantee the order of the random numbers.
void WaterSurfaceShaderPass::RandomizeWaves()
{
  for (int drop = 0; drop < kDropCount; ++drop)
  {
    m_Drops[drop].position = {DrawShare(), DrawShare()};
    for (float& timer : m_DropTimers[drop])
      timer = kWaveLength * DrawShare();
  }
  // Returns a random offset and a scale of 0.7 to 1.3 times LineScale.x and 0.5 to 1.5 times
  // LineScale.y.
  const auto drawLine = [this]() -> Line {
    return {{DrawShare(), DrawShare()},
            {(DrawShare() * 0.6f + 0.7f) * LineScale.x, (DrawShare() + 0.5f) * LineScale.y}};
  };
  const hkvVec2 first{DrawShare() * 0.14f + 0.0425f, DrawShare() * 0.25f + 0.4f};
  m_Lines[0] = drawLine();
  // The second layer moves across the first one, and slightly faster.
  const hkvVec2 second{-first.x - (DrawShare() + 1.0f) * 0.0125f, first.y + DrawShare() * 0.1f + 0.05f};
  m_Lines[1] = drawLine();
  // LineSpeed is applied last, so the second velocity is derived from the unscaled first one. A
  // negative component reverses both layers on that axis.
  m_LineVelocities[0] = {first.x * LineSpeed.x, first.y * LineSpeed.y};
  m_LineVelocities[1] = {second.x * LineSpeed.x, second.y * LineSpeed.y};
}

void WaterSurfaceShaderPass::OnSceneUpdated()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  MoveDrops(seconds);
  MoveLines(seconds);
  // The shader gets the sine of half a turn times this phase. It is 0 at both ends of the range,
  // so the wave doesn't jump when the phase wraps.
  m_WavePhase = Wrap(m_WavePhase + WaveMaxSpeed * seconds);
  SendWaves();
}

void WaterSurfaceShaderPass::MoveDrops(float seconds)
{
  // Drops drift at half the speed of the layers, with x taken from the first layer and y from the
  // second.
  const hkvVec2 drift = hkvVec2(m_LineVelocities[0].x, m_LineVelocities[1].y) * (0.5f * seconds);
  for (int i = 0; i < kDropCount; ++i)
  {
    Drop& drop = m_Drops[i];
    for (int ring = 0; ring < kRingCount; ++ring)
    {
      float& timer = m_DropTimers[i][ring];
      timer -= seconds * kDropSpeed;
      // The random period makes a ring wait for a varying time before it returns. A timer at -0.3
      // is 0.05 past the end; with a random number of 0.5 the period is 1.46875, and the timer
      // restarts at about 1.42.
      if (timer < kRingEnd)
        timer = Wrap(timer - kRingEnd, 1.0f + kDropDelaySpread * DrawShare());
      drop.rings[ring].size = drop.rings[ring].scale * timer;
    }
    drop.position = {Wrap(drop.position.x - drift.x), Wrap(drop.position.y - drift.y)};
  }
}

void WaterSurfaceShaderPass::MoveLines(float seconds)
{
  for (size_t i = 0; i < std::size(m_Lines); ++i)
  {
    // Wrapping keeps the offsets small; ever larger values would lose precision and make the
    // movement jerky.
    const hkvVec2 offset = m_Lines[i].offset - m_LineVelocities[i] * seconds;
    m_Lines[i].offset = {Wrap(offset.x), Wrap(offset.y)};
  }
}

void WaterSurfaceShaderPass::SendWaves()
{
  // The counts are in four-float vectors: two for each drop and one for each line. Both structs
  // must stay multiples of that size, or the end of the array would not be sent.
  m_DropParameters.Set(&m_Drops[0].position.x, sizeof m_Drops / (sizeof(hkvVec4)));
  m_LineParameters.Set(&m_Lines[0].offset.x, sizeof m_Lines / (sizeof(hkvVec4)));
  m_TimeParameters.Set(m_WavePhase, std::sin(m_WavePhase * kHalfTurn));
  SendCameraRows(m_WorldToScreen);
  m_WaveParameters.Set(WaveMaxSpeed, WaveScaleHeight, m_InverseWaveScaleSize);
}
