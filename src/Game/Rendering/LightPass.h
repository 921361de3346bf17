#pragma once

#include "Engine/Render/PostProcess.h"
#include "Game/Rendering/LightVolumes.h"

class InferredRenderingSystem;

// What the two effects share that add light to the lighting buffer of the game's renderer node.
class LightPass : public VPostProcessingBaseComponent
{
public:
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;

protected:
  LightPass(InferredRenderingSystem* node, float priority, int requiredBuffers);

  InferredRenderingSystem* GetSystem() const;  // its node, or null
  void ExchangeNode(VArchive& archive);        // a loaded pass joins the node

  void CreateLightContext(const char* name);  // draws into the lighting buffer, with the node's view
  void ReleaseLightContext();
  void BindGBuffer(VCompiledShaderPass& pass) const;
  hkvVec2 GetTexelSize() const;                           // 1 / size of the view
  void FinishLightingBuffer(const LightPass* otherPass);  // when the other one, which may be null, is drawn earlier

  LightClippingVolumeResources m_ClippingVolumes;
};

hkvVec3 GetLinearColor(const VisLightSource_cl& light);  // with its brightness
