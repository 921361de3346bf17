#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

// A pass that distorts a copy of the scene. ContortionEffects provides the copy.
class ContortionShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  // Sets "SceneTexture", "BlurredSceneTexture" and their size in pixels. The textures may be null. Passes for surfaces
  // use surfaceBlurred.
  virtual void SetSceneTextures(VTextureObject* scene, VTextureObject* blurred, VTextureObject* surfaceBlurred,
                                float width, float height);
};

// A distortion pass for surfaces in the scene.
class ContortionSurfaceShaderPass : public ContortionShaderPass
{
  V_DECLARE_CLASS

public:
  void SetSceneTextures(VTextureObject* scene, VTextureObject* blurred, VTextureObject* surfaceBlurred, float width,
                        float height) override;
};

// Draws a shell with ripples around objects in ultraviolet light.
class UvVolumeShaderPass : public ContortionSurfaceShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;
  void ApplyMaterial(const SurfaceMaterial& material) override;

  float ScaleSpeed = 0.0f;   // cycles per second
  float ScaleHeight = 0.0f;  // height of the ripples

protected:
  void OnSceneUpdated() override;

private:
  float m_Phase = 0.0f;
  VConstantBufferRegister m_TimeParameters;    // "TimeParameters": phase and three waves
  VConstantBufferRegister m_WorldToScreen;     // "WorldToScreen": three rows of the camera
  VConstantBufferRegister m_RippleParameters;  // "RippleParameters": speed, height
};
void LoadRippleTexture(UvVolumeShaderPass& pass);

// Water, and screen distortion that looks like water. It consists of the ripples of two drops and two moving wave
// layers.
class WaterSurfaceShaderPass : public ContortionSurfaceShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;
  void ApplyMaterial(const SurfaceMaterial& material) override;
  void AddMaterialTags(const SurfaceMaterial& material, VTechniqueConfig& config) override;

  bool WaveScaleBySpeed = true;  // faster waves are higher
  float WaveMaxSpeed = 2.0f;     // cycles per second
  float WaveScaleHeight = 0.75f;
  float m_InverseWaveScaleSize = 1.0f;
  hkvVec4 LineSpeed{1, 1, 1, 1};
  hkvVec4 LineScale{1, 1, 1, 1};
  void RandomizeWaves();  // call this after changing the wave layers

protected:
  void OnSceneUpdated() override;

private:
  void MoveDrops(float seconds);
  void MoveLines(float seconds);
  void SendWaves();

  static constexpr int kDropCount = 2;
  static constexpr int kRingCount = 3;
  struct Ring
  {
    float size = 0.0f;
    float scale = 4.0f;
  };
  struct Drop  // has the layout that the shader expects
  {
    hkvVec2 position;
    Ring rings[kRingCount];
  };
  struct Line  // has the layout that the shader expects
  {
    hkvVec2 offset;
    hkvVec2 scale;
  };
  float m_DropTimers[kDropCount][kRingCount] = {};  // decrease while the rings expand
  Drop m_Drops[kDropCount];
  hkvVec2 m_LineVelocities[2];
  Line m_Lines[2];
  float m_WavePhase = 0.0f;

  VConstantBufferRegister m_DropParameters;  // "DropParameters"
  VConstantBufferRegister m_LineParameters;  // "LineParameters"
  VConstantBufferRegister m_TimeParameters;  // "TimeParameters": phase and sine of the wave
  VConstantBufferRegister m_WorldToScreen;   // "WorldToScreen": three rows of the camera
  VConstantBufferRegister m_WaveParameters;  // "WaveParameters": speed, height, 1 / size
};
