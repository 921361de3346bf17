#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Rendering/Shadows/ShadowShaderPasses.h"

#include <array>

class IVRendererNode;
class SurfaceMaterial;
class VTechniqueConfig;

// Base of the game's shader passes. It sets the constants and samplers that the pass declares, with values of the
// material, the renderer node and each drawn object. See docs/shaders.md.
class VaelCompiledShaderPass : public VShadowMapFillShaderPass, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  VaelCompiledShaderPass() = default;
  ~VaelCompiledShaderPass() override;

  void PostCompileFunction() override;
  bool UpdateShaderParam(const char* name, const char* value) override;
  bool IsEqual(const VCompiledShaderPass& other) const override;

  // Applies the surface's material. Overrides must call the base class first, and then read their own parameters.
  virtual void ApplyMaterial(const SurfaceMaterial& material);
  virtual void AddMaterialTags(const SurfaceMaterial& /*material*/, VTechniqueConfig& /*config*/) {}

  bool NoOutline = false;  // set by the material

  void SetCubeMap(VTextureObject* texture);  // sets the scene's cube map, unless the material defines its own one
  // Binds the cube map that the level captures, if the material names one ("CapturedCubeMap"). Once it is complete, it
  // replaces the material's other cube map, whichever of them is loaded first.
  void BindCapturedCubeMap();
  // These functions do nothing if there is no such sampler. Files are loaded at full resolution. A null texture or a
  // missing file binds black.
  void BindPixelTexture(std::string_view sampler, VTextureObject* texture) { SetTexture(sampler, texture); }
  void LoadPixelTexture(std::string_view sampler, const char* fileName);
  void BindRendererNode(const IVRendererNode& node);  // uses the buffers and sizes of the node

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void SetPixelConstant(std::string_view name, const hkvVec4& value);

  // If set, the functions below are called after each scene update, before rendering. A pass that overrides neither
  // OnNewFrame nor OnSceneUpdated is called only once.
  void SetUpdated(bool isUpdated);
  // Called once a frame, even if the scene is updated several times.
  virtual void OnNewFrame() { m_WantsNewFrames = false; }
  virtual void OnSceneUpdated();   // called after OnNewFrame
  virtual void OnFirstUpdate() {}  // called after the first call of OnSceneUpdated

private:
  void SetUpBoneSampler();
  void LoadOwnCubeMap(const char* fileName);
  static VDrawAnswer SetPerObjectData(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object);

  VConstantBufferRegister m_PerObjectData;  // "PerObjectData"
  std::array<int, 4> m_Indices{};           // "i0" to "i3": indices of the material's definitions
  hkvVec4 m_ObjectData;                     // values of the last object that was drawn
  int m_BoneSampler = -1;                   // "BoneMatrices"
  bool m_HasOwnCubeMap = false;
  VString m_CapturedCubeMapName;
  bool m_WantsNewFrames = true;
  bool m_IsFirstUpdatePending = true;
  int64_t m_LastFrame = -1;  // frame number of the application
};

// Surfaces that are lit by the lighting buffer. They need no functions in addition to the base class.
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

// Counts the pixels in a range of luminance, for the exposure histogram.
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

// Sets "Timer" to the time and time step of the engine's timer, followed by those of the game timer.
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

// Plants. Their vertex shaders bend them in the wind.
class VegetationShaderPass : public VaelCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  void PostCompileFunction() override;

  // Values of the shader constants at the first update
  hkvVec4 m_Wind;   // "VegetationParams"
  hkvVec4 m_BaseZ;  // "fBaseZ"

protected:
  void OnNewFrame() override {}
  void OnFirstUpdate() override;

private:
  // Returns 0 if the pass has no such constant.
  hkvVec4 GetVertexConstant(const VConstantBufferRegister& constant) const;

  VConstantBufferRegister m_WindRegister;
  VConstantBufferRegister m_BaseZRegister;
};
