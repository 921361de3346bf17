#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Math/Vector.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

// Distorts a copy of the scene. The effect that makes the copy hands it over.
class ContortionShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  // "SceneTexture", "BlurredSceneTexture" and their size in pixels; null without a copy. Surfaces take the second blur.
  virtual void SetSceneTextures(VTextureObject* scene, VTextureObject* blurred, VTextureObject* surfaceBlurred,
                                float width, float height);
};

// The same on surfaces of the scene.
class ContortionSurfaceShaderPass : public ContortionShaderPass
{
  V_DECLARE_CLASS

public:
  void SetSceneTextures(VTextureObject* scene, VTextureObject* blurred, VTextureObject* surfaceBlurred, float width,
                        float height) override;
};

// The shell around what is in ultraviolet light: it ripples.
class UvVolumeShaderPass : public ContortionSurfaceShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;
  void ApplyMaterial(const SurfaceMaterial& material) override;

  float ScaleSpeed = 0.0f;   // phases a second
  float ScaleHeight = 0.0f;  // of the ripples

protected:
  void OnSceneUpdated() override;

private:
  float m_Phase = 0.0f;
  VConstantBufferRegister m_TimeParameters;    // "TimeParameters": phase and three waves
  VConstantBufferRegister m_WorldToScreen;     // "WorldToScreen": three rows of the camera
  VConstantBufferRegister m_RippleParameters;  // "RippleParameters": speed, height
};
void LoadRippleTexture(UvVolumeShaderPass& pass);

// Water, and what makes the sight swim: rings of two drops and two drifting lines.
class WaterSurfaceShaderPass : public ContortionSurfaceShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;
  void ApplyMaterial(const SurfaceMaterial& material) override;
  void AddMaterialTags(const SurfaceMaterial& material, VTechniqueConfig& config) override;

  bool WaveScaleBySpeed = true;  // faster waves are higher
  float WaveMaxSpeed = 2.0f;     // phases a second
  float WaveScaleHeight = 0.75f;
  float m_InverseWaveScaleSize = 1.0f;
  hkvVec4 LineSpeed{1, 1, 1, 1};
  hkvVec4 LineScale{1, 1, 1, 1};
  void RandomizeWaves();  // after a change of the lines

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
  struct Drop  // as the shader reads it
  {
    hkvVec2 position;
    Ring rings[kRingCount];
  };
  struct Line  // as the shader reads it
  {
    hkvVec2 offset;
    hkvVec2 scale;
  };
  float m_DropTimers[kDropCount][kRingCount] = {};  // run down while the rings grow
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
