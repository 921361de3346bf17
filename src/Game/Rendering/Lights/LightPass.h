#pragma once

#include "Engine/Render/PostProcess.h"
#include "Game/Rendering/Lights/LightVolumes.h"
#include "Game/Rendering/Lights/LitRegion.h"

class InferredRenderingSystem;
class VaelLightData;
struct LightViewConstants;

// Base of the tiled and non-tiled light passes. They add light to the node's lighting buffer.
class LightPass : public VPostProcessingBaseComponent
{
public:
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;  // initialises the pass again

protected:
  LightPass(float priority, int requiredBuffers);
  void JoinNode(InferredRenderingSystem* node);  // ignores null

  InferredRenderingSystem* GetSystem() const;  // node of the pass; null if there is none
  bool CanInitialize() const;

  // Serialises the common header. Returns the node that a loaded pass must join after reading its own data.
  InferredRenderingSystem* ExchangeNode(VArchive& archive);

  void CreateLightContext(const char* name);  // the context draws into the lighting buffer with the node's view
  void ReleaseLightContext();
  void BindGBuffer(VCompiledShaderPass& pass, const LightViewConstants& view) const;
  hkvVec2 GetTexelSize() const;  // 1 / size of the view
  LitView GetView() const;       // the view of the initial pass

  // Does nothing unless this is the last light pass; otherPass may be null.
  void FinishLightingBuffer(const LightPass* otherPass);

  LightClippingVolumeResources m_ClippingVolumes;
};

inline constexpr int kLightShaderPreference = 112;

// True if the light must be drawn by the non-tiled pass. The tiled pass doesn't support shadows and clipping boxes.
bool NeedsOwnVolume(VaelLightData& data);
