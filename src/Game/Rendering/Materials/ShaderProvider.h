#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/Shaders/Shader.h"

class ConsoleArgs;
class SurfaceMaterial;
class VTextureObject;
class VisBaseEntity_cl;

// What the game's shader providers share: the picture of the surroundings that surfaces mirror.
class BaseShaderProvider : public IVisShaderProvider_cl, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  explicit BaseShaderProvider(bool usesBakedLight);
  ~BaseShaderProvider() override;
  static BaseShaderProvider* GetCurrent();  // null when there is none, or one of another kind

  // From its material; all techniques of the surface are new.
  virtual void CreateSurfaceEffects(VisSurface_cl& surface, const SurfaceMaterial& material, int flags) = 0;
  virtual void CreateMaterialEffects(VisSurface_cl& surface, int flags) = 0;  // finds its material itself
  bool HasEffects() const { return m_HasEffects; }                            // for the present world

  // The strength scales how much all surfaces mirror; those that have their shaders keep theirs.
  void SetCubeMap(const char* path, float strength);
  void TakeCubeMapOfScene();                                // no effect when the scene names none
  VTextureObject* GetCubeMap() const { return m_CubeMap; }  // or null

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  bool UsesBakedLight() const { return m_UsesBakedLight; }
  float GetCubeMapStrength() const { return m_CubeMapStrength; }
  bool m_HasEffects = false;

private:
  bool m_UsesBakedLight;
  VSmartPtr<VTextureObject> m_CubeMap;
  float m_CubeMapStrength = 1.0f;
};

// Gives each surface one technique for the pass that prepares the lights and one for the pass that uses them, or a
// single one when it is drawn after the opaque surfaces. A surface whose shaders are missing or damaged is chequered.
class InferredShaderProvider : public BaseShaderProvider
{
  V_DECLARE_CLASS

public:
  explicit InferredShaderProvider(bool usesBakedLight = false) : BaseShaderProvider(usesBakedLight) {}

  void SetEffect(VisSurface_cl& surface, VCompiledEffect* effect, const VTechniqueConfig* config) override;
  VCompiledTechnique* GetDynamicLightShader(VisLightSource_cl& /*light*/) override { return nullptr; }
  void ResetAllModels(int flags) override;
  void ResetModel(VDynamicMesh& mesh) override;
  void ResetStaticMeshes(int flags) override;
  VString GetDefaultParamStringForSurface(const VisSurface_cl& /*surface*/) override { return {}; }
  const char* GetShaderLibraryFolder() const override { return "ShaderLibsInferred"; }

  void CreateSurfaceEffects(VisSurface_cl& surface, const SurfaceMaterial& material, int flags) override;
  void CreateMaterialEffects(VisSurface_cl& surface, int flags) override;

private:
  // Null after a warning. They leave the parameters that the composition gets, too.
  VSmartPtr<VCompiledEffect> CreateInitialEffect(VisSurface_cl& surface, const SurfaceMaterial& material, int flags,
                                                 VString& parameters);
  VSmartPtr<VCompiledEffect> CreateUnlitEffect(VisSurface_cl& surface, const SurfaceMaterial& material, int flags,
                                               VString& parameters) const;
  VSmartPtr<VCompiledEffect> CreateStandardEffect(VisSurface_cl& surface, const SurfaceMaterial& material, int flags,
                                                  VString& parameters) const;
  VString BuildParamString(const VisSurface_cl& surface, const SurfaceMaterial& material) const;

  // False without effect, or when nothing of it compiles.
  bool AssignInitialTechnique(VisSurface_cl& surface, const SurfaceMaterial& material, VCompiledEffect* effect);
  bool AssignCompositionTechnique(VisSurface_cl& surface, const SurfaceMaterial& material, VCompiledEffect* effect);
  void BindTechnique(VCompiledTechnique& technique, const SurfaceMaterial& material, VisSurface_cl& surface);
};

// Only its name is known, to files that speak of it.
class VaelDeferredShaderProvider : public BaseShaderProvider
{
  V_DECLARE_CLASS
};

// The surroundings of a scene of the game; those of the museum for other names.
void SelectSceneCubeMap(std::string_view sceneName, BaseShaderProvider& provider);
void SetCubemapCommand(const ConsoleArgs& args);

// What techniques that draw whole entities must know of this one.
VTechniqueConfig GetSkinnedTechniqueConfig(const VisBaseEntity_cl* entity);
