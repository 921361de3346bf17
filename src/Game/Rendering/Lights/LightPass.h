#pragma once

#include "Engine/Render/PostProcess.h"
#include "Game/Rendering/Lights/LightVolumes.h"
#include "Game/Rendering/Lights/LitRegion.h"

class InferredRenderingSystem;
class VaelLightData;
struct LightViewConstants;

// Base of the tiled and non-tiled light passes, which accumulate into the node's lighting buffer.
class LightPass : public VPostProcessingBaseComponent
{
public:
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;  // re-initialises the pass

protected:
  LightPass(float priority, int requiredBuffers);
  void JoinNode(InferredRenderingSystem* node);  // may be null

  InferredRenderingSystem* GetSystem() const;  // its node, or null
  bool CanInitialize() const;

  // Serialises the common header. Returns the node that a loaded pass must join after reading its own data.
  InferredRenderingSystem* ExchangeNode(VArchive& archive);

  void CreateLightContext(const char* name);  // draws into the lighting buffer, with the node's view
  void ReleaseLightContext();
  void BindGBuffer(VCompiledShaderPass& pass, const LightViewConstants& view) const;
  hkvVec2 GetTexelSize() const;  // 1 / size of the view
  LitView GetView() const;       // the view of the initial pass

  void FinishLightingBuffer(const LightPass* otherPass);  // only if this is the last light pass; otherPass may be null

  LightClippingVolumeResources m_ClippingVolumes;
};

inline constexpr int kLightShaderPreference = 112;

// True if the light needs the non-tiled pass: tiles support neither shadows nor clipping boxes.
bool NeedsOwnVolume(VaelLightData& data);
