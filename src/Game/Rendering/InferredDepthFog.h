#pragma once

#include "Engine/Render/PostProcess.h"

class InferredRenderingSystem;
class VCompiledTechnique;

// Lays the scene's fog over everything opaque, by its distance. The sky stays as it is.
class InferredDepthFog : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  explicit InferredDepthFog(InferredRenderingSystem* node = nullptr);
  ~InferredDepthFog() override;
  static void InferredDepthFog_BuildVarList(VARIABLE_LIST& list);
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  void SetActive(bool active) override;  // switches the scene's fog, too
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void SetFOV(float fovX, float fovY) override;
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;
  void Execute() override;

  VString GetShaderParameters() const;  // while it is initialised

  int32_t RadialFog = 1;  // the distance is that from the eye; 0: along the view

private:
  void CreateTargetContext(InferredRenderingSystem& node);
  void CreateTechnique();

  VSmartPtr<VCompiledTechnique> m_Technique;
};

// The place where a node with several samples a pixel would join them. The game's node has one, so nothing is drawn.
class InferredFinalResolve : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  using VPostProcessingBaseComponent::VPostProcessingBaseComponent;  // a node's own way to get one
  ~InferredFinalResolve() override;
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;  // never
  void DeInitializePostProcessor() override;
  void Execute() override;
};

const char* GetMultisampleTag(int multisampleType);  // for techniques; "" without multisampling
