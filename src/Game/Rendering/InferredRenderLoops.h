#pragma once

#include "Engine/Render/RenderLoop.h"

class InferredRenderingSystem;
class VCompiledTechnique;

// A pass of the game's renderer node.
class InferredBaseRenderLoop : public VisionRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  explicit InferredBaseRenderLoop(InferredRenderingSystem* node = nullptr) : m_Node(node) {}

protected:
  InferredRenderingSystem* m_Node;  // owns the loop
};

// Writes normals, gloss and depth of the opaque surfaces, then the linear depth that the lights read.
class InferredInitialRenderLoop : public InferredBaseRenderLoop
{
  V_DECLARE_CLASS

public:
  explicit InferredInitialRenderLoop(InferredRenderingSystem* node = nullptr);
  ~InferredInitialRenderLoop() override;
  void OnDoRenderLoop(void* userData) override;

private:
  void PrepareForLighting();
  VSmartPtr<VCompiledTechnique> m_LinearDepth;
};

// Draws the opaque surfaces in the light that has been gathered, then the sky.
class InferredCompositionRenderLoop : public InferredBaseRenderLoop
{
  V_DECLARE_CLASS

public:
  using InferredBaseRenderLoop::InferredBaseRenderLoop;
  void OnDoRenderLoop(void* userData) override;
};

// Draws everything that lets light through into targets of its own, then lays those over the scene.
class InferredTranslucenciesRenderLoop : public InferredBaseRenderLoop
{
  V_DECLARE_CLASS

public:
  explicit InferredTranslucenciesRenderLoop(InferredRenderingSystem* node = nullptr);
  ~InferredTranslucenciesRenderLoop() override;
  void OnDoRenderLoop(void* userData) override;
  void OnFieldOfViewChanged(float fovX, float fovY) override;
  void OnClipPlanesChanged(float nearPlane, float farPlane) override;
  void OnProjectionChanged(const hkvMat4& projection) override;

private:
  VSmartPtr<VisRenderContext_cl> m_AddedLightContext;     // added light alone
  VSmartPtr<VisRenderContext_cl> m_TransmittanceContext;  // and what the surfaces leave of the light behind them
  VSmartPtr<VCompiledTechnique> m_CopyTranslucencies;
};

// Textures that shaders fall back on, once at the start.
void LoadDefaultRenderTextures();
