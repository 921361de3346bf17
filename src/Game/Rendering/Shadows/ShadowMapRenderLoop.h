#pragma once

#include "Engine/Render/RenderLoop.h"
#include "Game/Rendering/Shadows/ShadowFillSet.h"

class VShadowMapGeneratorBase;

// Draws the shadow casters of one shadow-map view into the current context.
class VShadowMapRenderLoop : public IVisRenderLoop_cl
{
  V_DECLARE_CLASS

public:
  explicit VShadowMapRenderLoop(VShadowMapGeneratorBase* generator = nullptr);
  void OnDoRenderLoop(void* userData) override;

private:
  int FindCurrentView() const;  // -1 if there is none
  void DrawView(int view);

  // Selecting the objects
  VisFrustum_cl GetReceiverFrustum(int view) const;
  bool IsShadowSeen(const hkvAlignedBBox& caster) const;
  bool IsCaster(const VisBaseEntity_cl& entity) const;
  bool IsCaster(const VisStaticSubmeshInstance_cl& submesh) const;
  void SortIntoBuckets(const VStaticGeometryList& geometry);

  // Drawing
  // Null if the surface has no shadow pass of its own.
  VCompiledShaderPass* PrepareOwnPass(const VisSurface_cl& surface, int view) const;
  void DrawEntities(const VEntityList& entities, int view);
  void DrawEntity(VisBaseEntity_cl& entity, int view);
  void DrawBuckets() const;
  void DrawSurfaceSpecific(int view) const;

  VShadowMapGeneratorBase* m_Generator;  // owner of the render loop

  // Temporary lists for one view, which are kept to avoid allocations
  std::array<VStaticGeometryList, VShadowFillSet::kFillCount> m_Buckets;
  VStaticGeometryList m_SurfaceSpecific;  // surfaces that have their own shadow pass
  std::vector<VShaderAssignment> m_Assignments;
};
