#pragma once

#include "Engine/Render/Shaders/Shader.h"

class ConsoleArgs;
class SurfaceMaterial;
class VTextureObject;
class VisBaseEntity_cl;

// Base of the game's shader providers. It contains the environment cube map for reflections.
class BaseShaderProvider : public IVisShaderProvider_cl
{
  V_DECLARE_CLASS

public:
  explicit BaseShaderProvider(bool usesBakedLight);
  ~BaseShaderProvider() override;
  static BaseShaderProvider* GetCurrent();  // null if the current provider is not derived from this class

  // Recreates all techniques of the surface from the material.
  virtual void CreateSurfaceEffects(VisSurface_cl& surface, const SurfaceMaterial& material, int flags) = 0;
  // Determines the material from the surface.
  virtual void CreateMaterialEffects(VisSurface_cl& surface, int flags) = 0;

  // The strength is a factor on all reflections. Surfaces that already have shaders are not changed.
  void SetCubeMap(const char* path, float strength);
  void TakeCubeMapOfScene();                                // no effect if the scene defines no cube map
  VTextureObject* GetCubeMap() const { return m_CubeMap; }  // null if there is none

protected:
  bool UsesBakedLight() const { return m_UsesBakedLight; }
  float GetCubeMapStrength() const { return m_CubeMapStrength; }

private:
  bool m_UsesBakedLight;
  VSmartPtr<VTextureObject> m_CubeMap;
  float m_CubeMapStrength = 1.0f;
};

// Creates the techniques of surfaces. Opaque surfaces get one for the initial pass and one for the composition pass;
// translucent surfaces get a single one. Surfaces with missing or invalid shaders get a chequered pattern.
class InferredShaderProvider : public BaseShaderProvider
{
  V_DECLARE_CLASS

public:
  explicit InferredShaderProvider(bool usesBakedLight = false) : BaseShaderProvider(usesBakedLight) {}

  // Uses faster shaders: solid objects have no relief, and reflect the light that they receive instead of the room.
  bool m_HasLowDetail = false;

  void SetEffect(VisSurface_cl& surface, VCompiledEffect* effect, const VTechniqueConfig* config) override;
  void ResetAllModels(int flags) override;
  void ResetModel(VDynamicMesh& mesh) override;
  void ResetStaticMeshes(int flags) override;
  VString GetDefaultParamStringForSurface(const VisSurface_cl& /*surface*/) override { return {}; }

  void CreateSurfaceEffects(VisSurface_cl& surface, const SurfaceMaterial& material, int flags) override;
  void CreateMaterialEffects(VisSurface_cl& surface, int flags) override;

private:
  // These functions print a warning and return null on failure. They also return the parameters that the composition
  // pass shares.
  VSmartPtr<VCompiledEffect> CreateInitialEffect(VisSurface_cl& surface, const SurfaceMaterial& material, int flags,
                                                 VString& parameters);
  VSmartPtr<VCompiledEffect> CreateUnlitEffect(VisSurface_cl& surface, const SurfaceMaterial& material, int flags,
                                               VString& parameters) const;
  VSmartPtr<VCompiledEffect> CreateStandardEffect(VisSurface_cl& surface, const SurfaceMaterial& material, int flags,
                                                  VString& parameters) const;
  VString BuildParamString(const VisSurface_cl& surface, const SurfaceMaterial& material) const;

  // These return false if the effect is null or none of its techniques compiles.
  bool AssignInitialTechnique(VisSurface_cl& surface, const SurfaceMaterial& material, VCompiledEffect* effect);
  bool AssignCompositionTechnique(VisSurface_cl& surface, const SurfaceMaterial& material, VCompiledEffect* effect);
  void BindTechnique(VCompiledTechnique& technique, const SurfaceMaterial& material, VisSurface_cl& surface);
};

// Only exists so that files which contain this class name can be loaded.
class VaelDeferredShaderProvider : public BaseShaderProvider
{
  V_DECLARE_CLASS
};

// Selects the environment cube map for a scene. Unknown scenes get the one of the museum.
void SelectSceneCubeMap(std::string_view sceneName, BaseShaderProvider& provider);
void SetCubemapCommand(const ConsoleArgs& args);

// Returns the technique tags needed to draw this entity, such as skinning.
VTechniqueConfig GetSkinnedTechniqueConfig(const VisBaseEntity_cl* entity);
