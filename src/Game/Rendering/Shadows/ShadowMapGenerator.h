#pragma once

#include "Engine/Render/RenderState.h"
#include "Game/Rendering/Shadows/LightShadowMap.h"

class VCompiledTechnique;
class VShadowMapRenderLoop;

// Renders a shadow map. Each view gets a render context, which is drawn before the renderer nodes.
class VShadowMapGeneratorBase : public VRefTarget, public IVisCallbackHandler_cl
{
public:
  // Life
  ~VShadowMapGeneratorBase() override;
  virtual void Initialize();
  void DeInitialize();  // call it before the map is destroyed
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Drawing
  void SetEnabled(bool enabled);
  void Update();     // follows the player's current view
  void RenderNow();  // renders it unless that is done; keeps the current context
  bool IsRendered() const { return m_IsRendered; }
  void ForgetPicture();  // marks it for rendering again

  // Called by its render loop. One round draws every view once.
  void BeginView();  // clears the texture before the first view
  void AddCaster(VisBaseEntity_cl* entity) { m_Casters.push_back(entity); }
  void EndView(int view);  // post-processes the map after the last view

  VLightShadowMap& GetShadowMap() const { return m_ShadowMap; }
  const VisFrustum_cl& GetMainFrustum() const { return m_MainFrustum; }
  // Of the last round; the pointers may be dangling.
  const std::vector<VisBaseEntity_cl*>& GetCasters() const { return m_Casters; }

protected:
  explicit VShadowMapGeneratorBase(VLightShadowMap& shadowMap);
  virtual void Clear();  // called with a viewport that covers the whole texture

  VSmartPtr<VCompiledTechnique> m_ClearTechnique;  // null when the shaders are missing

private:
  void CreateContext(int index);
  int GetRenderFlags() const;
  void EnableContexts();

  VLightShadowMap& m_ShadowMap;  // the owner
  VWeakPtr<IVRendererNode> m_RendererNode;
  VSmartPtr<VShadowMapRenderLoop> m_RenderLoop;  // shared by all views; null until initialised
  VisFrustum_cl m_MainFrustum;
  std::vector<VisBaseEntity_cl*> m_Casters;
  unsigned int m_RenderedViews = 0;  // a bit for each view drawn in this round
  bool m_IsEnabled = false;
  bool m_IsRendered = false;
};

// The views' rectangles overlap, so the stencil buffer confines each to its triangle.
class VShadowMapGeneratorPoint : public VShadowMapGeneratorBase
{
public:
  explicit VShadowMapGeneratorPoint(VLightShadowMap& shadowMap) : VShadowMapGeneratorBase(shadowMap) {}
  void Initialize() override;

protected:
  void Clear() override;

private:
  VDepthStencilState m_DepthStencilStates[2];  // top and bottom; left and right
};

class VShadowMapGeneratorSpotDir : public VShadowMapGeneratorBase
{
public:
  explicit VShadowMapGeneratorSpotDir(VLightShadowMap& shadowMap) : VShadowMapGeneratorBase(shadowMap) {}
};
