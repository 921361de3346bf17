#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Rendering/Shadows/ShadowShaderPasses.h"

#include <array>

class IVRendererNode;
class SurfaceMaterial;
class VTechniqueConfig;

// Base of the game's shader passes. It fills the constants and samplers that the pass declares from the material, the
// renderer node and each drawn object. See docs/shaders.md.
class VaelCompiledShaderPass : public VShadowMapFillShaderPass, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  VaelCompiledShaderPass() = default;
  ~VaelCompiledShaderPass() override;

  void PostCompileFunction() override;
  bool UpdateShaderParam(const char* name, const char* value) override;
  bool IsEqual(const VCompiledShaderPass& other) const override;

  // Applies the surface's material. Overrides call the base class first, then read their own parameters.
  virtual void ApplyMaterial(const SurfaceMaterial& material);
  virtual void AddMaterialTags(const SurfaceMaterial& /*material*/, VTechniqueConfig& /*config*/) {}

  bool NoOutline = false;  // from the material

  void SetCubeMap(VTextureObject* texture);  // sets the scene's cube map, unless the material names its own
  // A material may name a cube map that the level captures ("CapturedCubeMap"). It replaces the material's other one
  // once it is complete, whichever of the two is loaded first.
  void BindCapturedCubeMap();
  // Both do nothing if there is no such sampler. A file is loaded at full detail; null or a missing file binds black.
  void BindPixelTexture(std::string_view sampler, VTextureObject* texture) { SetTexture(sampler, texture); }
  void LoadPixelTexture(std::string_view sampler, const char* fileName);
  void BindRendererNode(const IVRendererNode& node);  // takes its buffers and sizes

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void SetPixelConstant(std::string_view name, const hkvVec4& value);

  // Updated passes are called after each scene update, before rendering. A pass that overrides neither OnNewFrame nor
  // OnSceneUpdated is called only once.
  void SetUpdated(bool isUpdated);
  virtual void OnNewFrame() { m_WantsNewFrames = false; }  // once a frame, even if the scene is updated several times
  virtual void OnSceneUpdated();                           // after OnNewFrame
  virtual void OnFirstUpdate() {}                          // after the first OnSceneUpdated

private:
  void SetUpBoneSampler();
  void LoadOwnCubeMap(const char* fileName);
  static VDrawAnswer SetPerObjectData(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object);

  VConstantBufferRegister m_PerObjectData;  // "PerObjectData"
  std::array<int, 4> m_Indices{};           // "i0" to "i3": indices of the material's definitions
  hkvVec4 m_ObjectData;                     // of the last object drawn
  int m_BoneSampler = -1;                   // "BoneMatrices"
  bool m_HasOwnCubeMap = false;
  VString m_CapturedCubeMapName;
  bool m_WantsNewFrames = true;
  bool m_IsFirstUpdatePending = true;
  int64_t m_LastFrame = -1;  // application frame number
};

// Surfaces lit from the lighting buffer. The base class does all the work.
class InferredLitShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS
};

// Draws the GUI with the player's gamma setting.
class GuiShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void ApplyMaterial(const SurfaceMaterial& material) override;
  void SetGamma(float gamma);  // 1 is neutral
  static void SetGammaOfAll(float gamma);
};

// Counts the pixels within a luminance range, for the exposure histogram.
class HistogramOcclusionCheckShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  VConstantBufferRegister m_BrightnessRange;  // "BrightnessRange"
  VConstantBufferRegister m_InvTexSizeMask;   // "InvTexSizeMask"
};
// Sets the luminance range.
void SetPassParameter2F(const HistogramOcclusionCheckShaderPass& pass, float from, float to);

// Sets "Timer" to the time and time step of the engine's timer, then of the game timer.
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

// Plants, which their vertex shaders bend in the wind.
class VegetationShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  // The shader constants as of the first update
  hkvVec4 m_Wind;   // "VegetationParams"
  hkvVec4 m_BaseZ;  // "fBaseZ"

protected:
  void OnNewFrame() override {}
  void OnFirstUpdate() override;

private:
  hkvVec4 GetVertexConstant(const VConstantBufferRegister& constant) const;  // 0 if the pass has no such constant

  VConstantBufferRegister m_WindRegister;
  VConstantBufferRegister m_BaseZRegister;
};
