#pragma once

#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/ShaderConstants.h"
#include "Game/Rendering/DoorwayVeils.h"
#include "Game/Rendering/GroundShadows.h"

class InferredRenderingSystem;
class VCompiledTechnique;

// Base of the render passes of InferredRenderingSystem.
class InferredBaseRenderLoop : public VisionRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  explicit InferredBaseRenderLoop(InferredRenderingSystem* node) : m_Node(node) {}

protected:
  const VaelVisibilityCollector& GetCollector() const;
  void DrawHook(unsigned int hook) const;  // draws the particles with this render order, then triggers the hook

  InferredRenderingSystem* m_Node;  // owns the loop
  VParticleGroupList m_Particles{512};
};

// Base of the two opaque passes. Their shaders are assigned to the surfaces as long as a world exists.
class InferredOpaqueRenderLoop : public InferredBaseRenderLoop, public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  InferredOpaqueRenderLoop(InferredRenderingSystem* node, int techniqueSlot);
  ~InferredOpaqueRenderLoop() override;

  virtual void OnWorldBegins();
  virtual void OnWorldEnds();
  void DrawOpaqueGeometry(const VStaticGeometryList& geometry) const;

  const int m_TechniqueSlot;  // selects one of the techniques of each surface

private:
  bool m_IsWorldGone = false;
  VSmartPtr<VCompiledTechnique> m_ClearScreen;
};

// The G-buffer pass. Writes normals, gloss and depth of the opaque surfaces, and then the linear depth for the lights.
class InferredInitialRenderLoop : public InferredOpaqueRenderLoop
{
  V_DECLARE_CLASS

public:
  explicit InferredInitialRenderLoop(InferredRenderingSystem* node);
  ~InferredInitialRenderLoop() override;
  void OnDoRenderLoop(void* userData) override;
  void OnSkipRenderLoop() override;

private:
  void PrepareForLighting();

  VSmartPtr<VCompiledTechnique> m_LinearDepth;
  VConstantBufferRegister m_DepthLinearization;
};

// The composition pass. Draws the opaque surfaces with the light in the lighting buffer, and then the sky.
class InferredCompositionRenderLoop : public InferredOpaqueRenderLoop
{
  V_DECLARE_CLASS

public:
  explicit InferredCompositionRenderLoop(InferredRenderingSystem* node);
  ~InferredCompositionRenderLoop() override;
  void OnDoRenderLoop(void* userData) override;

private:
  void OnWorldBegins() override;
  void OnWorldEnds() override;
  void SplitVisibleGeometry();

  VSmartPtr<VCompiledTechnique> m_ForegroundFill;
  VStaticGeometryList m_Geometry;
  VStaticGeometryList m_GeometryAfterEntities;
};

// The translucency pass. If a surface needs to read the opaque scene, the pass draws into off-screen targets and
// combines the result with the scene. Otherwise, it blends directly onto the scene, which is faster.
class InferredTranslucenciesRenderLoop : public InferredBaseRenderLoop
{
  V_DECLARE_CLASS

public:
  explicit InferredTranslucenciesRenderLoop(InferredRenderingSystem* node);
  ~InferredTranslucenciesRenderLoop() override;
  void OnDoRenderLoop(void* userData) override;
  void OnFieldOfViewChanged(float fovX, float fovY) override;
  void OnClipPlanesChanged(float nearPlane, float farPlane) override;
  void OnProjectionChanged(const hkvMat4& projection) override;

private:
  bool IsSceneSeenThroughSurfaces() const;
  void DrawTranslucencies();
  void DrawTranslucentSurfaces() const;
  void DrawOffscreen();
  void CreateOffscreenContext();
  void SyncOffscreenContext();

  // Contains the added light and the transmittance; created when it is needed.
  VSmartPtr<VisRenderContext_cl> m_OffscreenContext;
  VSmartPtr<VCompiledTechnique> m_CopyTranslucencies;
  DoorwayVeils m_DoorwayVeils;
  GroundShadows m_GroundShadows;
};

// True if the entity is drawn by the distortion effect instead of the translucency pass.
bool IsDistortionEntity(const VisBaseEntity_cl& entity);

// Loads the shaders' fallback textures. Call it once at start-up.
void LoadDefaultRenderTextures();
