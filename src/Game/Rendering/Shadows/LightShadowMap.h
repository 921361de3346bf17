#pragma once

#include "Engine/Render/RenderContext.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"

class VShadowFillSet;
class VShadowMapGeneratorBase;
struct VDepthStencilState;

// One camera of a shadow map and its rectangle in the texture.
class VShadowMapView
{
public:
  void PlaceInTexture(hkvVec2 middle, hkvVec2 size);  // in texture coordinates
  hkvMat4 GetTextureMatrix() const;
  void SetFOV(float horizontal, float vertical);  // this function and the next two change both contexts
  void SetClipPlanes(float nearPlane, float farPlane);
  void SetViewport(int textureWidth, int textureHeight);
  void CopyTemplate();  // copies the camera and projection from the template to the render context
  VisContextCamera_cl& GetCamera() const { return *m_TemplateContext->GetCamera(); }

  float m_OrthographicSize = 0.0f;                          // 0 for a perspective projection
  VSmartPtr<VisRenderContext_cl> m_TemplateContext;         // contains camera and projection as long as the map exists
  VSmartPtr<VisRenderContext_cl> m_RenderContext;           // null while there is no generator
  const VDepthStencilState* m_DepthStencilState = nullptr;  // replaces the depth state of the fill passes

  struct Cascade  // bounding sphere of a part of the camera's frustum
  {
    float centerDistance = 0.0f;
    float radius = 0.0f;
    float farCornerDistance = 1.0f;
  };
  Cascade m_Cascade;

private:
  hkvMat4 m_AtlasMatrix;  // from clip space to the view's rectangle in the texture
  hkvVec2 m_TopLeft;
  hkvVec2 m_Size;
};

// Read-only view of a shadow map, for the light passes.
class IVShadowMapProvider : public VRefTarget
{
public:
  virtual VTextureObject* GetShadowMapTexture() const = 0;
  virtual int GetViewCount() const = 0;
  virtual VShadowMapView& GetView(int index) = 0;
  // From world to texture space, one matrix for each view.
  virtual std::span<const hkvMat4> GetTextureMatrices() const = 0;
  virtual void Update() = 0;                  // called once a frame while the light is visible
  virtual void SetEnabled(bool enabled) = 0;  // determines whether the map is rendered as a part of the frame
  virtual void RenderNow() = 0;               // does nothing if the map is already rendered
};

// A light's shadow map at one resolution. A static map is rendered once, and again when its light moves. A dynamic map
// is rendered in every frame.
class VLightShadowMap : public IVShadowMapProvider
{
public:
  // Creates the right kind of map for the component's light, or returns null if that is impossible. The size is that of
  // one view in texels.
  static VSmartPtr<VLightShadowMap> Create(IVShadowMapComponent& component, int size, bool isStatic);
  ~VLightShadowMap() override;

  VTextureObject* GetShadowMapTexture() const override { return m_Texture; }
  int GetViewCount() const override { return m_ViewCount; }
  VShadowMapView& GetView(int index) override { return m_Views[static_cast<size_t>(index)]; }
  std::span<VShadowMapView> GetViews() { return std::span(m_Views).first(static_cast<size_t>(m_ViewCount)); }
  std::span<const hkvMat4> GetTextureMatrices() const override;
  void Update() override;
  void SetEnabled(bool enabled) override;
  void RenderNow() override;
  void Redraw();  // renders the map again, even if it is static

  IVShadowMapComponent& GetComponent() const { return m_Component; }
  bool IsStatic() const { return m_IsStatic; }
  VShadowFillSet& GetFillSet() const { return *m_FillSet; }
  VShadowMapGeneratorBase* GetGenerator() const { return m_Generator; }           // null once a static map is complete
  VTextureObject* GetDepthStencilTarget() const { return m_DepthStencilTarget; }  // null once a static map is complete

protected:
  VLightShadowMap(IVShadowMapComponent& component, int viewCount);
  virtual bool Init(int size, bool isStatic);
  virtual void UpdateCameras();
  virtual VSmartPtr<VShadowMapGeneratorBase> MakeGenerator() = 0;
  VisLightSource_cl& GetLight() const { return *m_Component.GetLight(); }

  int m_Size = 0;  // size of the square texture, which contains all views

private:
  struct LightState
  {
    hkvVec3 position;
    hkvVec3 direction;
    float radius = 0.0f;
    float angle = 0.0f;
    bool operator==(const LightState&) const = default;
  };
  LightState GetLightState() const;
  void FollowLight();
  bool CreateRenderTargets();
  bool CreateGenerator();  // also creates the render targets
  void RemoveGenerator();

  IVShadowMapComponent& m_Component;  // owner of the map
  const int m_ViewCount;
  bool m_IsStatic = true;
  std::array<VShadowMapView, IVShadowMapComponent::kMaxViews> m_Views;
  std::array<hkvMat4, IVShadowMapComponent::kMaxViews> m_TextureMatrices;
  LightState m_LightState;  // the light's state when the cameras were placed
  VSmartPtr<VShadowFillSet> m_FillSet;
  VSmartPtr<VShadowMapGeneratorBase> m_Generator;
  VSmartPtr<VTextureObject> m_Texture;
  VSmartPtr<VTextureObject> m_DepthStencilTarget;
};

// A point light's shadow map: four views through the faces of a tetrahedron, each in one triangle of the texture.
class VLightShadowMapPoint : public VLightShadowMap
{
public:
  explicit VLightShadowMapPoint(IVShadowMapComponent& component) : VLightShadowMap(component, 4) {}

protected:
  bool Init(int size, bool isStatic) override;
  void UpdateCameras() override;
  VSmartPtr<VShadowMapGeneratorBase> MakeGenerator() override;
};

// The shadow map of a spot or directional light.
class VLightShadowMapSpotDir : public VLightShadowMap
{
public:
  explicit VLightShadowMapSpotDir(IVShadowMapComponent& component) : VLightShadowMap(component, 1) {}

protected:
  bool Init(int size, bool isStatic) override;
  void UpdateCameras() override;
  VSmartPtr<VShadowMapGeneratorBase> MakeGenerator() override;
};
