#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Rendering/Shadows/ShadowShaderPasses.h"

#include <array>

class IVRendererNode;
class SurfaceMaterial;
class VTechniqueConfig;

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
  virtual void AddMaterialTags(const SurfaceMaterial& /*material*/, VTechniqueConfig& /*config*/) {}

  bool NoOutline = false;  // from the material

  void SetCubeMap(VTextureObject* texture);  // the scene's; a material that names one of its own keeps that
  // A material may name a cube map that the level captures ("CapturedCubeMap"). It replaces the material's other one
  // once it is complete, whichever of the two is loaded first.
  void BindCapturedCubeMap();
  // Both do nothing without such a sampler. A file comes in its best detail; null and a missing one are black.
  void BindPixelTexture(std::string_view sampler, VTextureObject* texture) { SetTexture(sampler, texture); }
  void LoadPixelTexture(std::string_view sampler, const char* fileName);
  void BindRendererNode(const IVRendererNode& node);  // its buffers and sizes

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void SetPixelConstant(std::string_view name, const hkvVec4& value);

  // Passes are called after each update of the scene, before it is drawn; those that override neither of the first two
  // steps only once.
  void SetUpdated(bool isUpdated);
  virtual void OnNewFrame() { m_WantsNewFrames = false; }  // once a frame, however often the scene is updated in it
  virtual void OnSceneUpdated();                           // then this
  virtual void OnFirstUpdate() {}                          // then this, the first time

private:
  void SetUpBoneSampler();
  void LoadOwnCubeMap(const char* fileName);
  static VDrawAnswer SetPerObjectData(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object);

  VConstantBufferRegister m_PerObjectData;  // "PerObjectData"
  std::array<int, 4> m_Indices{};           // "i0" to "i3": definitions of the material
  hkvVec4 m_ObjectData;                     // of the last object drawn
  int m_BoneSampler = -1;                   // "BoneMatrices"
  bool m_HasOwnCubeMap = false;
  VString m_CapturedCubeMapName;
  bool m_WantsNewFrames = true;
  bool m_IsFirstUpdatePending = true;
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
  static void SetGammaOfAll(float gamma);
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

public:
  void PostCompileFunction() override;

  // What the shaders have been given, as of the first update
  hkvVec4 m_Wind;   // "VegetationParams"
  hkvVec4 m_BaseZ;  // "fBaseZ"

protected:
  void OnNewFrame() override {}
  void OnFirstUpdate() override;

private:
  hkvVec4 GetVertexConstant(const VConstantBufferRegister& constant) const;  // 0 for one that it lacks

  VConstantBufferRegister m_WindRegister;
  VConstantBufferRegister m_BaseZRegister;
};
