#pragma once

#include "Engine/Render/PostProcess.h"

class InferredRenderingSystem;
class VCompiledTechnique;

// Applies distance fog to the opaque scene. The sky is not affected.
class InferredDepthFog : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  explicit InferredDepthFog(InferredRenderingSystem* node = nullptr);
  ~InferredDepthFog() override;
  static void InferredDepthFog_BuildVarList(VARIABLE_LIST& list);
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  void SetActive(bool active) override;  // also switches the scene's fog
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void SetFOV(float fovX, float fovY) override;
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;
  void Execute() override;

  VString GetShaderParameters() const;  // valid while it is initialised

  int32_t RadialFog = 1;  // non-zero measures the distance from the eye, 0 the distance along the view direction

private:
  void CreateTechnique();

  VSmartPtr<VCompiledTechnique> m_Technique;
};

// The multisample resolve step. The game's node is not multisampled, so it draws nothing.
class InferredFinalResolve : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  using VPostProcessingBaseComponent::VPostProcessingBaseComponent;  // only the node itself creates one
  ~InferredFinalResolve() override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;  // always refuses
  void DeInitializePostProcessor() override;
  void Execute() override;
};

const char* GetMultisampleTag(int multisampleType);  // tag for techniques; "" without multisampling
