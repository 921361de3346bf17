#pragma once

#include "Engine/Render/RenderState.h"
#include "Game/Rendering/Shadows/LightShadowMap.h"

class VCompiledTechnique;
class VShadowMapRenderLoop;

// Renders a shadow map. Each view has a render context, which is drawn before the renderer nodes.
class VShadowMapGeneratorBase : public VRefTarget, public IVisCallbackHandler_cl
{
public:
  // Life
  ~VShadowMapGeneratorBase() override;
  virtual void Initialize();
  void DeInitialize();  // call this before the map is destroyed
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Drawing
  void SetEnabled(bool enabled);
  void Update();     // adapts the map to the player's current view
  void RenderNow();  // renders the map unless that is done already; keeps the current context
  bool IsRendered() const { return m_IsRendered; }
  void ForgetPicture();  // the map must be rendered again

  // Called by the render loop. In one round, every view is drawn once.
  void BeginView();  // clears the texture before the first view
  void AddCaster(VisBaseEntity_cl* entity) { m_Casters.push_back(entity); }
  void EndView(int view);  // post-processes the map after the last view

  VLightShadowMap& GetShadowMap() const { return m_ShadowMap; }
  const VisFrustum_cl& GetMainFrustum() const { return m_MainFrustum; }
  // Objects drawn in the last round. Don't dereference the pointers, because the objects may no longer exist.
  const std::vector<VisBaseEntity_cl*>& GetCasters() const { return m_Casters; }

protected:
  explicit VShadowMapGeneratorBase(VLightShadowMap& shadowMap);
  virtual void Clear();  // called with a viewport that covers the whole texture

  VSmartPtr<VCompiledTechnique> m_ClearTechnique;  // null if the shaders are missing

private:
  void CreateContext(int index);
  int GetRenderFlags() const;
  void EnableContexts();

  VLightShadowMap& m_ShadowMap;  // owner of the generator
  VWeakPtr<IVRendererNode> m_RendererNode;
  VSmartPtr<VShadowMapRenderLoop> m_RenderLoop;  // shared by all views; null before the initialisation
  VisFrustum_cl m_MainFrustum;
  std::vector<VisBaseEntity_cl*> m_Casters;
  unsigned int m_RenderedViews = 0;  // one bit for each view that was drawn in this round
  bool m_IsEnabled = false;
  bool m_IsRendered = false;
};

// Renders the shadow map of a point light. The rectangles of its views overlap, so the stencil buffer limits each view
// to its triangle.
class VShadowMapGeneratorPoint : public VShadowMapGeneratorBase
{
public:
  explicit VShadowMapGeneratorPoint(VLightShadowMap& shadowMap) : VShadowMapGeneratorBase(shadowMap) {}
  void Initialize() override;

protected:
  void Clear() override;

private:
  VDepthStencilState m_DepthStencilStates[2];  // for top and bottom; for left and right
};

class VShadowMapGeneratorSpotDir : public VShadowMapGeneratorBase
{
public:
  explicit VShadowMapGeneratorSpotDir(VLightShadowMap& shadowMap) : VShadowMapGeneratorBase(shadowMap) {}
};
