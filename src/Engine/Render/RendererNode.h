#pragma once

#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"

#include <array>
#include <map>
#include <memory>

class IVRendererNode;
class VPostProcessingBaseComponent;

// Shared meshes and frustum data for a node's effects.
class VRendererNodeHelper
{
public:
  explicit VRendererNodeHelper(IVRendererNode& node) : m_Node(node) {}

  static VisMeshBuffer_cl* GetFullScreenQuad();  // two triangles in clip space at depth 0
  static VisMeshBuffer_cl* GetSphereMesh();      // a sphere of radius 1
  static VisMeshBuffer_cl* GetConeMesh();        // apex at the origin, base of radius 1 at x = 1
  static VisMeshBuffer_cl* GetCubeMesh();        // a cube from the origin to (1, 1, 1)

  // Vectors from the eye to the far plane's corners (upper left, lower left, lower right, upper right), in a view space
  // with x right, y up and z forward.
  const std::array<hkvVec3, 4>& GetFarCorners();
  void InvalidateFrustum() { m_IsStale = true; }  // call this after the view has changed

private:
  IVRendererNode& m_Node;
  bool m_IsStale = true;
  std::array<hkvVec3, 4> m_FarCorners;
};

// Renders one image of the world through a set of render contexts. Post-processing effects are its components.
class IVRendererNode : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  // Without a context the node draws on the main one.
  explicit IVRendererNode(VisRenderContext_cl* referenceContext = nullptr);
  ~IVRendererNode() override;

  // Life
  virtual void InitializeRenderer() { m_IsInitialized = true; }  // does nothing if already initialised
  virtual void DeInitializeRenderer() { m_IsInitialized = false; }
  void ReInitializeRenderer();  // de-initialises and initialises the node; ignored unless it is initialised
  bool IsInitialized() const { return m_IsInitialized; }

  // Contexts. The node is built on the reference context, which receives the final image. The view context holds the
  // node's camera, projection and visibility collector. In simple nodes both are the same.
  VisRenderContext_cl* GetReferenceContext() const;  // null without a window
  virtual void SetReferenceContext(VisRenderContext_cl* context) { m_ReferenceContext = context; }
  virtual VisRenderContext_cl* GetViewContext() const { return GetReferenceContext(); }
  IVRenderContextContainer& GetContextContainer() { return m_ContextContainer; }
  VRendererNodeHelper& GetRendererNodeHelper() { return m_Helper; }

  // View. All angles are in degrees.
  virtual void SetFieldOfView(float fovX, float fovY);
  virtual void GetFinalFieldOfView(float& fovX, float& fovY) const;  // the effective angles
  virtual void SetClipPlanes(float nearPlane, float farPlane);
  virtual void GetClipPlanes(float& nearPlane, float& farPlane) const;
  virtual void SetCustomProjection(const hkvMat4& projection);

  // Textures that effects may read. They are null if the node has no such buffer.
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
  virtual int GetMultisampleType() const { return 0; }  // 0: no multisampling

  // Effects
  virtual void RemovePostprocessors();
  // Internal components stay when the effects are removed.
  virtual bool IsInternalComponent(const IVObjectComponent*) const { return false; }
  virtual void InitializePostProcessors();  // initialises the active effects, in the order of their priority
  // Effects in the order in which they were added.
  std::vector<VPostProcessingBaseComponent*> GetPostProcessors() const;

protected:
  void OnDispose() override;
  void DeleteThis() const override;
  bool m_IsInitialized = false;

private:
  VSmartPtr<VisRenderContext_cl> m_ReferenceContext;
  IVRenderContextContainer m_ContextContainer;
  VRendererNodeHelper m_Helper;
};

// The render targets of a multi-pass node, by id.
class RenderTargetPool
{
public:
  enum Target
  {
    kTarget_DepthStencil,
    kTarget_DepthAndObject,
    kTarget_Normals,
    kTarget_LinearDepth,
    kTarget_Lighting,
    kTarget_SceneColor,
    kTarget_DistortionMask,
    kTarget_AddedLight,     // of translucent surfaces
    kTarget_Transmittance,  // share of the scene's light that they let through
    kTarget_BloomSource,
    kTarget_ToneMappedPicture,
    kTargetCount
  };

  void CreateRenderTargets(int width, int height);
  VTextureObject* GetRenderTarget(Target target);  // created on first use, kept until the targets are created again

private:
  int m_Width = 0;
  int m_Height = 0;
  std::array<VSmartPtr<VTextureObject>, kTargetCount> m_Targets;
};

// A node that renders surface attributes into a G-buffer and lights them in a later pass.
class DeferrishlyRendererNode : public IVRendererNode
{
  V_DECLARE_CLASS

public:
  explicit DeferrishlyRendererNode(VisRenderContext_cl* referenceContext = nullptr, bool constructionFlag = false);
  ~DeferrishlyRendererNode() override;

  bool GetConstructionFlag() const { return m_ConstructionFlag; }
  RenderTargetPool& GetRenderTargetPool() { return *m_Pool; }

  // Returns clip-space quads that cover the whole target, or a part given in fractions of the screen.
  static VisMeshBuffer_cl* GetOverlayBuffer(int width, int height);
  static VSmartPtr<VisMeshBuffer_cl> GetOverlayBuffer(int width, int height, hkvVec2 upperLeft, hkvVec2 lowerRight);
  static VisMeshBuffer_cl* GetOverlayBufferFinal();
  static VisMeshBuffer_cl* GetOverlayBufferGBuffer();
  static VisMeshBuffer_cl* GetHalfOverlayBuffer();

  // Draws into the current context. The texture, if given, is bound to sampler 0.
  static void RenderVertices(const VisMeshBuffer_cl* mesh, VCompiledShaderPass& pass,
                             VTextureObject* texture = nullptr);
  // Draws triangles given in target pixels.
  static void RenderVertices(std::span<const VSimpleVertex> vertices, VCompiledShaderPass& pass,
                             VTextureObject* texture = nullptr);
  // Draws the visible static geometry whose surfaces have any of the flags, with their current techniques.
  void RenderStaticGeometryUserFlags(unsigned int surfaceFlags, bool unused = false);

protected:
  std::unique_ptr<RenderTargetPool> m_Pool;

private:
  bool m_ConstructionFlag;
};
