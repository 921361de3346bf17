#pragma once

#include "Engine/Render/PostProcess.h"
#include "Game/Rendering/Lights/LightVolumes.h"
#include "Game/Rendering/Lights/LitRegion.h"

class InferredRenderingSystem;
class VaelLightData;
struct LightViewConstants;

// What the two effects share that add light to the lighting buffer of the game's renderer node.
class LightPass : public VPostProcessingBaseComponent
{
public:
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;  // initialises it anew

protected:
  LightPass(float priority, int requiredBuffers);
  void JoinNode(InferredRenderingSystem* node);  // may be null

  InferredRenderingSystem* GetSystem() const;  // its node, or null
  bool CanInitialize() const;

  // The head of its record; gives the node that a loaded pass joins when it has read the rest.
  InferredRenderingSystem* ExchangeNode(VArchive& archive);

  void CreateLightContext(const char* name);  // draws into the lighting buffer, with the node's view
  void ReleaseLightContext();
  void BindGBuffer(VCompiledShaderPass& pass, const LightViewConstants& view) const;
  hkvVec2 GetTexelSize() const;  // 1 / size of the view
  LitView GetView() const;       // as the first pass was drawn

  void FinishLightingBuffer(const LightPass* otherPass);  // when the other one, which may be null, is drawn earlier

  LightClippingVolumeResources m_ClippingVolumes;
};

inline constexpr int kLightShaderPreference = 112;

// Tiles know neither shadows nor clipping boxes.
bool NeedsOwnVolume(VaelLightData& data);
