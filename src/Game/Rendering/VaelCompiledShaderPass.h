#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Rendering/ShadowShaderPasses.h"

#include <array>

class IVRendererNode;
class SurfaceMaterial;

// Base of the game's shader passes: it gets what the material, the renderer node and each drawn object have for the
// constants and samplers that it declares. See docs/shaders.md.
class VaelCompiledShaderPass : public VShadowMapFillShaderPass, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  VaelCompiledShaderPass() = default;
  ~VaelCompiledShaderPass() override;

  void PostCompileFunction() override;
  bool UpdateShaderParam(const char* name, const char* value) override;
  bool IsEqual(const VCompiledShaderPass& other) const override;

  // The material of the surface that it draws. Derived classes call their base's, then read settings of their own.
  virtual void ApplyMaterial(const SurfaceMaterial& material);
  virtual void AddMaterialTags(const SurfaceMaterial& /*material*/, VTechniqueConfig& /*config*/) const {}

  void SetCubeMap(VTextureObject* texture) { SetTexture("CubeMap", texture); }
  void BindRendererNode(const IVRendererNode& node);  // its buffers and sizes

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  // Classes whose constants change by themselves are called after each update of the scene, before it is drawn.
  void SetUpdated(bool isUpdated);
  virtual void OnNewFrame() {}      // once a frame, also when the scene is updated several times in it
  virtual void OnSceneUpdated() {}  // then this

private:
  static VDrawAnswer SetPerObjectData(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object);

  VConstantBufferRegister m_PerObjectData;  // "PerObjectData"
  std::array<int, 4> m_Indices{};           // "i0" to "i3": definitions of the material
  bool m_HasNoOutline = false;
  int64_t m_LastFrame = -1;  // of the application
};

// Surfaces that the collected light falls on; the base does all that they need.
class InferredLitShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS
};

// The interface, in the player's gamma.
class GuiShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void ApplyMaterial(const SurfaceMaterial& material) override;
  void SetGamma(float gamma);  // 1 is neutral
};

// Counts the pixels of some brightness.
class HistogramOcclusionCheckShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_BrightnessRange;  // "BrightnessRange"
  VConstantBufferRegister m_InvTexSizeMask;   // "InvTexSizeMask"
};
void SetPassParameter2F(const HistogramOcclusionCheckShaderPass& pass, float from, float to);  // the brightness

// "Timer": time and step of the engine's clock, then of the game's.
class FilmGrainShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

protected:
  void OnSceneUpdated() override;

private:
  VConstantBufferRegister m_Timer;
};

// Plants: their shaders bend them by themselves.
class VegetationShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS
};
