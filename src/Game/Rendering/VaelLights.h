#pragma once

#include "Game/Rendering/LightPass.h"
#include "Game/Rendering/LightShaders.h"
#include "Game/Rendering/LightTiles.h"

// Adds the lights without shadows to the lighting buffer, up to eight at once: the screen is divided into tiles, and
// each is drawn with the lights that reach it.
class VaelLights : public LightPass, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  explicit VaelLights(InferredRenderingSystem* node = nullptr);
  ~VaelLights() override;
  static void VaelLights_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void Execute() override;
  void SetFOV(float fovX, float fovY) override;
  void OnComponentsChanged() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  int32_t DebugTiles = 0;                 // is only kept
  int32_t LightDistanceOptimization = 1;  // 0: lights forget their render distances
  int32_t TileWidth = 128;                // pixels
  int32_t TileHeight = 128;

private:
  using Techniques = std::array<VSmartPtr<VCompiledTechnique>, VaelTiledLightShader::kMaxLights>;  // for 1 to 8 lights

  Techniques CompileTechniques(const char* name, VShaderEffectLib* library) const;
  void UpdateGrid();
  void BuildTileMesh();

  void GatherVisibleLights(const VisLightSrcCollection_cl& lights);
  void GatherLight(VisLightSource_cl& light);
  void RenderTiles();
  void DrawLights(const Techniques& techniques, LightBatch LightTile::*lights) const;
  static void DrawBatches(const Techniques& techniques, LightBatch lights, size_t batchSize, int firstPrimitive);

  TileLightCullingTask m_Culling;
  Techniques m_DirectionalTechniques;
  Techniques m_PointTechniques;
  Techniques m_SpotTechniques;
  VSmartPtr<VisMeshBuffer_cl> m_TileMesh;  // two triangles a tile, then two for the whole screen
  bool m_IsOnlyLightPass = true;           // lights with shadows are drawn here, too
};
