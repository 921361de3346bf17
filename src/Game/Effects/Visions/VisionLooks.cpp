/*
 * Fills in the bloom, focus and screen mask settings that visions have in common, so that a vision
 * passes only the numbers in which it differs. The bloom and focus functions overwrite fields of
 * the caller's settings, while WavingMask builds a new handle and returns it.
 */
#include "Game/Effects/Visions/VisionLooks.h"

#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"
#include "Game/Rendering/Materials/ContortionShaderPasses.h"

void VisionBloom::Apply(BloomSettings& settings) const
{
  settings.EmissiveOnly = 0;
  settings.BloomThresholdMin = 0.0f;
  settings.BloomThresholdMax = thresholdMax;
  settings.BloomOutputMin = outputMin;
  settings.BloomOutputMax = outputMax;
  settings.BloomApplyScale = applyScale;
  settings.BloomApplyExponent = 0.7f;
  settings.spare = spare;
}

void SetVisionFocus(CameraViewParameters& parameters, float secondFocusDepth)
{
  parameters.nearFocus = 300.0f;
  parameters.focusPoint = 0.0f;
  parameters.focusDepth = 200.0f;
  parameters.focusDepthSecond = secondFocusDepth;
  parameters.blurScale = 4.0f;
}

VSmartPtr<ScreenMaskHandle> WavingMask::Create() const
{
  VSmartPtr<ScreenMaskHandle> handle = new ScreenMaskHandle("Textures/playerdamage_screenmask.tga");
  VisScreenMask_cl& mask = handle->GetMask();
  int pictureWidth = 0, pictureHeight = 0;
  VisRenderContext_cl::GetMainContext()->GetSize(pictureWidth, pictureHeight);
  mask.SetTargetSize(static_cast<float>(pictureWidth), static_cast<float>(pictureHeight));

  const VSmartPtr<VCompiledTechnique> shader = VisShaders_cl::LoadTechnique("ShaderLibs/Effects2.ShaderLib", technique);
  mask.SetTechnique(shader);
  // Without the technique, or if its first pass is of another class, the mask is still returned,
  // but none of the wave values are set.
  if (auto* waves = shader ? VCast<WaterSurfaceShaderPass>(shader->GetPass(0)) : nullptr)
  {
    waves->WaveScaleBySpeed = true;
    waves->WaveMaxSpeed = maxSpeed;
    waves->WaveScaleHeight = height;
    // The shader pass takes the inverse: a size of 0.5 becomes 2, and 1 stays 1. The size must not
    // be 0.
    waves->m_InverseWaveScaleSize = 1.0f / size;
  }
  return handle;
}
