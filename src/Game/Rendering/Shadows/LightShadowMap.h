#pragma once

#include "Engine/Render/RenderContext.h"
#include "Game/Rendering/Shadows/ShadowMapComponent.h"

class VShadowFillSet;
class VShadowMapGeneratorBase;
struct VDepthStencilState;

// One camera of a shadow map, and its rectangle of the texture.
class VShadowMapView
{
public:
  void PlaceInTexture(hkvVec2 middle, hkvVec2 size);  // in texture coordinates
  hkvMat4 GetTextureMatrix() const;
  void SetFOV(float horizontal, float vertical);  // this and the next two: of both contexts
  void SetClipPlanes(float nearPlane, float farPlane);
  void SetViewport(int textureWidth, int textureHeight);
  void CopyTemplate();  // camera and projection into a new render context
  VisContextCamera_cl& GetCamera() const { return *m_TemplateContext->GetCamera(); }

  float m_OrthographicSize = 0.0f;                          // 0 for perspective
  VSmartPtr<VisRenderContext_cl> m_TemplateContext;         // keeps camera and projection for the map's whole life
  VSmartPtr<VisRenderContext_cl> m_RenderContext;           // draws it; null without a generator
  const VDepthStencilState* m_DepthStencilState = nullptr;  // in place of that of the fill passes

  struct Cascade  // the sphere around a slice of the player's view
  {
    float centerDistance = 0.0f;
    float radius = 0.0f;
    float farCornerDistance = 1.0f;
  };
  Cascade m_Cascade;

private:
  hkvMat4 m_AtlasMatrix;  // from clip coordinates into the rectangle
  hkvVec2 m_TopLeft;
  hkvVec2 m_Size;
};

// A shadow map as those see it who use it.
class IVShadowMapProvider : public VRefTarget
{
public:
  virtual VTextureObject* GetShadowMapTexture() const = 0;
  virtual int GetViewCount() const = 0;
  virtual VShadowMapView& GetView(int index) = 0;
  virtual std::span<const hkvMat4> GetTextureMatrices() const = 0;  // from the world into the texture, one a view
  virtual void Update() = 0;                                        // once a frame while its light is seen
  virtual void SetEnabled(bool enabled) = 0;                        // whether frames draw it
  virtual void RenderNow() = 0;                                     // unless it has been drawn
};

// The shadow map of a light at one resolution. A static one is drawn once and keeps the texture alone, until its light
// moves; any other is drawn in every frame.
class VLightShadowMap : public IVShadowMapProvider
{
public:
  // Ready to be drawn, of the class for the component's light; null when there can be none. Size: texels of one view.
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
  void Redraw();  // once more, even when it is static

  IVShadowMapComponent& GetComponent() const { return m_Component; }
  bool IsStatic() const { return m_IsStatic; }
  VShadowFillSet& GetFillSet() const { return *m_FillSet; }
  VShadowMapGeneratorBase* GetGenerator() const { return m_Generator; }           // null when there is nothing to draw
  VTextureObject* GetDepthStencilTarget() const { return m_DepthStencilTarget; }  // the same

protected:
  VLightShadowMap(IVShadowMapComponent& component, int viewCount);
  virtual bool Init(int size, bool isStatic);
  virtual void UpdateCameras();
  virtual VSmartPtr<VShadowMapGeneratorBase> MakeGenerator() = 0;
  VisLightSource_cl& GetLight() const { return *m_Component.GetLight(); }

  int m_Size = 0;  // of the square texture, which holds all views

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
  bool CreateGenerator();  // with its targets
  void RemoveGenerator();

  IVShadowMapComponent& m_Component;  // owns it
  const int m_ViewCount;
  bool m_IsStatic = true;
  std::array<VShadowMapView, IVShadowMapComponent::kMaxViews> m_Views;
  std::array<hkvMat4, IVShadowMapComponent::kMaxViews> m_TextureMatrices;
  LightState m_LightState;  // that the cameras were placed for
  VSmartPtr<VShadowFillSet> m_FillSet;
  VSmartPtr<VShadowMapGeneratorBase> m_Generator;
  VSmartPtr<VTextureObject> m_Texture;
  VSmartPtr<VTextureObject> m_DepthStencilTarget;
};

// Looks through the four faces of a tetrahedron. The diagonals cut the texture into a triangle for each.
class VLightShadowMapPoint : public VLightShadowMap
{
public:
  explicit VLightShadowMapPoint(IVShadowMapComponent& component) : VLightShadowMap(component, 4) {}

protected:
  bool Init(int size, bool isStatic) override;
  void UpdateCameras() override;
  VSmartPtr<VShadowMapGeneratorBase> MakeGenerator() override;
};

// Looks along its light.
class VLightShadowMapSpotDir : public VLightShadowMap
{
public:
  explicit VLightShadowMapSpotDir(IVShadowMapComponent& component) : VLightShadowMap(component, 1) {}

protected:
  bool Init(int size, bool isStatic) override;
  void UpdateCameras() override;
  VSmartPtr<VShadowMapGeneratorBase> MakeGenerator() override;
};
