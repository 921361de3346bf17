#pragma once

#include "Engine/Render/PostProcess.h"
#include "Engine/Render/Shaders/Shader.h"

class InferredRenderingSystem;
enum class VTextureFormat;

// The first pass of a technique, as screen effects use it. Without a technique every operation does nothing, so an
// effect whose shader is missing draws nothing.
class EffectPass
{
public:
  EffectPass() = default;
  EffectPass(const char* library, const char* technique, const VTechniqueConfig& config = {},
             const char* parameters = nullptr);
  explicit EffectPass(VCompiledTechnique* technique) : m_Technique(technique) {}

  VCompiledShaderPass* Get() const { return m_Technique ? m_Technique->GetPass(0) : nullptr; }
  explicit operator bool() const { return m_Technique; }

  // A constant of either stage. Names and samplers that the pass lacks are skipped.
  void Set(std::string_view name, const hkvVec4& value) const { Set(name, &value.x, 1); }
  void Set(std::string_view name, const float* values, int registerCount) const;
  void SetTexture(int sampler, VTextureObject* texture) const;

  // Draws over the whole target of the current context. A texture goes to sampler 0.
  void Draw(VTextureObject* texture = nullptr) const;
  void DrawInto(VisRenderContext_cl& context, VTextureObject* texture = nullptr) const;  // leaves the context current

private:
  VSmartPtr<VCompiledTechnique> m_Technique;
};

inline constexpr const char* kEffectsLibrary = "ShaderLibs/Effects.ShaderLib";

hkvVec2 GetTextureSize(const VTextureObject& texture);     // pixels
hkvVec4 GetSizeAndInverse(const VTextureObject& texture);  // width, height, 1 / width, 1 / height
hkvVec4 GetInverseAndSize(const VTextureObject& texture);  // 1 / width, 1 / height, width, height

// A context with the camera and the view of the node. It is in no container: its effect activates it.
VSmartPtr<VisRenderContext_cl> CreateEffectContext(const InferredRenderingSystem& node, const char* name,
                                                   VTextureObject* color, VTextureObject* depthStencil = nullptr);
// The same on a texture of the scratch pool, of one pixel at least.
VSmartPtr<VisRenderContext_cl> CreateScratchContext(const InferredRenderingSystem& node, const char* name, int width,
                                                    int height, VTextureFormat format, int index);

// Makes the context the effect's target context, in which the node runs its Execute at its priority; and undoes that.
void ScheduleEffect(VPostProcessingBaseComponent& effect, VisRenderContext_cl* context);
void UnscheduleEffect(VPostProcessingBaseComponent& effect);

// The node on which the effect can be initialised now; null when it is initialised, inactive, or has no such node.
InferredRenderingSystem* GetNodeToInitializeOn(const VPostProcessingBaseComponent& effect);
