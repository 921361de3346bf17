#pragma once

#include "Engine/Render/RenderState.h"
#include "Game/Rendering/Shadows/LightShadowMap.h"

class VCompiledTechnique;
class VShadowMapRenderLoop;

// Draws a shadow map: gives each of its views a render context, which frames draw before the renderer nodes.
class VShadowMapGeneratorBase : public VRefTarget, public IVisCallbackHandler_cl
{
public:
  // Life
  ~VShadowMapGeneratorBase() override;
  virtual void Initialize();
  void DeInitialize();  // before its map goes
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Drawing
  void SetEnabled(bool enabled);
  void Update();     // takes the player's view as it is now
  void RenderNow();  // unless it is rendered; the current context stays
  bool IsRendered() const { return m_IsRendered; }
  void ForgetPicture();  // it is to be drawn again

  // For its render loop. A round draws every view once.
  void BeginView();  // clears the texture before the first one
  void AddCaster(VisBaseEntity_cl* entity) { m_Casters.push_back(entity); }
  void EndView(int view);  // finishes the picture after the last one

  VLightShadowMap& GetShadowMap() const { return m_ShadowMap; }
  const VisFrustum_cl& GetMainFrustum() const { return m_MainFrustum; }
  const std::vector<VisBaseEntity_cl*>& GetCasters() const { return m_Casters; }  // of the last round; they may be gone

protected:
  explicit VShadowMapGeneratorBase(VLightShadowMap& shadowMap);
  virtual void Clear();  // the current context's viewport is the whole texture

  VSmartPtr<VCompiledTechnique> m_ClearTechnique;  // null when the shaders are missing

private:
  void CreateContext(int index);
  int GetRenderFlags() const;
  void EnableContexts();

  VLightShadowMap& m_ShadowMap;  // owns it
  VWeakPtr<IVRendererNode> m_RendererNode;
  VSmartPtr<VShadowMapRenderLoop> m_RenderLoop;  // of all views; null unless it is initialised
  VisFrustum_cl m_MainFrustum;
  std::vector<VisBaseEntity_cl*> m_Casters;
  unsigned int m_RenderedViews = 0;  // of this round, a bit each
  bool m_IsEnabled = false;
  bool m_IsRendered = false;
};

// The rectangles of its views overlap; the stencil keeps each inside its triangle.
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
