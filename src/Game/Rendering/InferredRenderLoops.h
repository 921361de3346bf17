#pragma once

#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/ShaderConstants.h"
#include "Game/Rendering/DoorwayVeils.h"

class InferredRenderingSystem;
class VCompiledTechnique;

// A pass of the game's renderer node.
class InferredBaseRenderLoop : public VisionRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  explicit InferredBaseRenderLoop(InferredRenderingSystem* node) : m_Node(node) {}

protected:
  const VaelVisibilityCollector& GetCollector() const;
  void DrawHook(unsigned int hook) const;  // the particles whose place it is, then its listeners

  InferredRenderingSystem* m_Node;  // owns the loop
  VParticleGroupList m_Particles{512};
};

// What the two passes over the opaque surfaces share: those surfaces need their shaders, for as long as there is a
// world.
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

  const int m_TechniqueSlot;  // of the surfaces

private:
  bool m_IsWorldGone = false;
  VSmartPtr<VCompiledTechnique> m_ClearScreen;
};

// Writes normals, gloss and depth of the opaque surfaces, then the linear depth that the lights read.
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

// Draws the opaque surfaces in the light that has been gathered, then the sky.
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

// Draws everything that lets light through. When some of it must see the opaque scene, all goes into targets of its
// own, which are then laid over the scene; else straight onto the scene, which gives the same picture for less.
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

  VSmartPtr<VisRenderContext_cl> m_OffscreenContext;  // added light, and what is left of the scene; made when needed
  VSmartPtr<VCompiledTechnique> m_CopyTranslucencies;
  DoorwayVeils m_DoorwayVeils;
};

// Whether the distortion effect draws the entity in place of the translucency pass.
bool IsDistortionEntity(const VisBaseEntity_cl& entity);

// Textures that shaders fall back on, once at the start.
void LoadDefaultRenderTextures();
