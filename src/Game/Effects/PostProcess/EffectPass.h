#pragma once

#include "Engine/Render/PostProcess.h"
#include "Engine/Render/Shaders/Shader.h"

class InferredRenderingSystem;
enum class VTextureFormat;

// The first pass of a technique, for screen effects. If the technique is missing, all functions do nothing, so the
// effect is simply not drawn.
class EffectPass
{
public:
  EffectPass() = default;
  EffectPass(const char* library, const char* technique, const VTechniqueConfig& config = {},
             const char* parameters = nullptr);
  explicit EffectPass(VCompiledTechnique* technique) : m_Technique(technique) {}

  VCompiledShaderPass* Get() const { return m_Technique ? m_Technique->GetPass(0) : nullptr; }
  explicit operator bool() const { return m_Technique; }

  // Sets a constant in both shader stages. Names and samplers that the pass doesn't have are ignored.
  void Set(std::string_view name, const hkvVec4& value) const { Set(name, &value.x, 1); }
  void Set(std::string_view name, const float* values, int registerCount) const;
  void SetTexture(int sampler, VTextureObject* texture) const;

  // Draws over the whole target of the current context. The texture is bound to sampler 0.
  void Draw(VTextureObject* texture = nullptr) const;
  // Also makes the context the current one.
  void DrawInto(VisRenderContext_cl& context, VTextureObject* texture = nullptr) const;

private:
  VSmartPtr<VCompiledTechnique> m_Technique;
};

inline constexpr const char* kEffectsLibrary = "ShaderLibs/Effects.ShaderLib";

hkvVec2 GetTextureSize(const VTextureObject& texture);     // in pixels
hkvVec4 GetSizeAndInverse(const VTextureObject& texture);  // returns width, height, 1 / width, 1 / height
hkvVec4 GetInverseAndSize(const VTextureObject& texture);  // returns 1 / width, 1 / height, width, height

// Creates a context with the node's camera and view. It isn't added to a container; the effect activates it.
VSmartPtr<VisRenderContext_cl> CreateEffectContext(const InferredRenderingSystem& node, const char* name,
                                                   VTextureObject* color, VTextureObject* depthStencil = nullptr);
// Creates the same with a texture from the scratch pool. Width and height are at least one pixel.
VSmartPtr<VisRenderContext_cl> CreateScratchContext(const InferredRenderingSystem& node, const char* name, int width,
                                                    int height, VTextureFormat format, int index);

// Sets or removes the target context of an effect. The node calls the effect's Execute function in that context's
// priority.
void ScheduleEffect(VPostProcessingBaseComponent& effect, VisRenderContext_cl* context);
void UnscheduleEffect(VPostProcessingBaseComponent& effect);

// Returns the node on which the effect must be initialised. Returns null if it is initialised already, not active, or
// has no suitable node.
InferredRenderingSystem* GetNodeToInitializeOn(const VPostProcessingBaseComponent& effect);
