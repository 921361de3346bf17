#pragma once

#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"

#include <array>
#include <map>
#include <memory>

class IVRendererNode;
class VPostProcessingBaseComponent;

// Meshes and directions that effects of a node draw with.
class VRendererNodeHelper
{
public:
  explicit VRendererNodeHelper(IVRendererNode& node) : m_Node(node) {}

  static VisMeshBuffer_cl* GetFullScreenQuad();  // clip coordinates at depth 0, two triangles
  static VisMeshBuffer_cl* GetSphereMesh();      // radius 1
  static VisMeshBuffer_cl* GetConeMesh();        // from the origin along x to 1, where its radius is 1
  static VisMeshBuffer_cl* GetCubeMesh();        // from the origin to (1, 1, 1)

  // From the eye to the corners of the far plane: upper left, lower left, lower right, upper right. In the node's view:
  // x right, y up, z forward.
  const std::array<hkvVec3, 4>& GetFarCorners();
  void InvalidateFrustum() { m_IsStale = true; }  // after a change of the view

private:
  IVRendererNode& m_Node;
  bool m_IsStale = true;
  std::array<hkvVec3, 4> m_FarCorners;
};

// Draws one picture of the world with the contexts of its container. Effects are its components.
class IVRendererNode : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  // Without a context the node draws on the main one.
  explicit IVRendererNode(VisRenderContext_cl* referenceContext = nullptr);
  ~IVRendererNode() override;

  // Life
  virtual void InitializeRenderer() { m_IsInitialized = true; }  // the same as long as it is initialised
  virtual void DeInitializeRenderer() { m_IsInitialized = false; }
  void ReInitializeRenderer();  // both, only when it is initialised
  bool IsInitialized() const { return m_IsInitialized; }

  // Contexts. The reference context is the one that the node was built on: its targets take the finished picture. The
  // view context has the node's camera, projection and collector; in simple nodes both are one.
  VisRenderContext_cl* GetReferenceContext() const;  // null without a window
  virtual void SetReferenceContext(VisRenderContext_cl* context) { m_ReferenceContext = context; }
  virtual VisRenderContext_cl* GetViewContext() const { return GetReferenceContext(); }
  IVRenderContextContainer& GetContextContainer() { return m_ContextContainer; }
  VRendererNodeHelper& GetRendererNodeHelper() { return m_Helper; }

  // View. Angles in degrees.
  virtual void SetFieldOfView(float fovX, float fovY);
  virtual void GetFinalFieldOfView(float& fovX, float& fovY) const;  // as it is drawn
  virtual void SetClipPlanes(float nearPlane, float farPlane);
  virtual void GetClipPlanes(float& nearPlane, float& farPlane) const;
  virtual void SetCustomProjection(const hkvMat4& projection);

  // Textures that effects read; null for what the node doesn't have
  enum GBuffer
  {
    kGBuffer_SceneColor = 0,
    kGBuffer_Normals = 2,
    kGBuffer_LinearDepth = 3,
    kGBuffer_DepthStencil = 4,
    kGBuffer_DepthAndObject = 5,
    kGBuffer_Lighting = 7
  };
  virtual VTextureObject* GetGBuffer(int /*index*/) const { return nullptr; }
  virtual VTextureObject* GetLinearDepth() const { return nullptr; }
  virtual VTextureObject* GetSceneColorTarget() const;
  virtual VTextureObject* GetDepthStencilTarget() const;
  virtual void SetRequiresResolvedColorBuffer(const void* /*key*/, bool /*isRequired*/) {}
  virtual bool IsResolvedColorBufferRequired(const void* /*key*/) const { return false; }
  virtual VTextureObject* GetResolvedColorBuffer() const { return nullptr; }
  virtual void SetResolveRenderHook(unsigned int /*hook*/) {}
  virtual int GetMultisampleType() const { return 0; }  // none

  // Effects
  virtual void RemovePostprocessors();
  virtual bool IsInternalComponent(const IVObjectComponent*) const { return false; }  // stays when effects are removed
  virtual void InitializePostProcessors();                               // the active ones, by ascending priority
  std::vector<VPostProcessingBaseComponent*> GetPostProcessors() const;  // in the order in which they were added

protected:
  void OnDispose() override;
  void DeleteThis() const override;
  bool m_IsInitialized = false;

private:
  VSmartPtr<VisRenderContext_cl> m_ReferenceContext;
  IVRenderContextContainer m_ContextContainer;
  VRendererNodeHelper m_Helper;
};

// The targets of a node that draws in several steps, by number.
class RenderTargetPool
{
public:
  static constexpr int kTargetCount = 11;

  void CreateRenderTargets(int width, int height);
  VTextureObject* GetRenderTarget(int id);  // made at its first use, then the same one until the next Create...

private:
  int m_Width = 0;
  int m_Height = 0;
  std::array<VSmartPtr<VTextureObject>, kTargetCount> m_Targets;
};

// A node that keeps what it knows of the scene's surfaces in textures and lights them later.
class DeferrishlyRendererNode : public IVRendererNode
{
  V_DECLARE_CLASS

public:
  explicit DeferrishlyRendererNode(VisRenderContext_cl* referenceContext = nullptr, bool constructionFlag = false);
  ~DeferrishlyRendererNode() override;

  bool GetConstructionFlag() const { return m_ConstructionFlag; }
  RenderTargetPool& GetRenderTargetPool() { return *m_Pool; }

  // Quads in clip coordinates that fill the target, whatever its size; or a part of it, by fractions of the screen.
  static VisMeshBuffer_cl* GetOverlayBuffer(int width, int height);
  static VSmartPtr<VisMeshBuffer_cl> GetOverlayBuffer(int width, int height, hkvVec2 upperLeft, hkvVec2 lowerRight);
  static VisMeshBuffer_cl* GetOverlayBufferFinal();
  static VisMeshBuffer_cl* GetOverlayBufferGBuffer();
  static VisMeshBuffer_cl* GetHalfOverlayBuffer();

  // Draws into the current context's targets. A texture goes to sampler 0; the others are the pass's own.
  static void RenderVertices(const VisMeshBuffer_cl* mesh, VCompiledShaderPass& pass,
                             VTextureObject* texture = nullptr);
  // Two or more triangles in pixels of the target.
  static void RenderVertices(std::span<const VSimpleVertex> vertices, VCompiledShaderPass& pass,
                             VTextureObject* texture = nullptr);
  // Visible static geometry whose surfaces have one of the flags, with their techniques of the moment.
  void RenderStaticGeometryUserFlags(unsigned int surfaceFlags, bool unused = false);

protected:
  std::unique_ptr<RenderTargetPool> m_Pool;

private:
  bool m_ConstructionFlag;
};
