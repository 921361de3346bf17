#pragma once

#include "Game/Rendering/Lights/LightPass.h"
#include "Game/Rendering/Lights/LightShaders.h"
#include "Game/Rendering/Lights/LightTiles.h"

// The tiled light pass, for lights without shadows. The screen is divided into tiles. Each tile is drawn with up to
// eight of its lights at once.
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
  void SetCustomProjectionMatrix(const hkvMat4& projection) override;
  void OnComponentsChanged() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  int32_t DebugTiles = 0;                 // stored, but not used
  int32_t LightDistanceOptimization = 1;  // 0 ignores the lights' render distances
  int32_t TileWidth = 128;                // pixels
  int32_t TileHeight = 128;

private:
  using Shaders = std::array<VSmartPtr<VaelTiledLightShader>, VaelTiledLightShader::kMaxLights>;  // for 1 to 8 lights
  enum Kind
  {
    kKind_Directional,
    kKind_Point,
    kKind_Spot,
    kKindCount
  };

  // Set-up
  void CompileTechniques();
  void SetupTiledPass(VaelTiledLightShader& shader, int lightsPerInstance, int instanceCount) const;
  void UpdateGrid();
  void BuildTileMeshes();

  // Called before the initial pass
  void GatherVisibleLights(const VisLightSrcCollection_cl& lights);
  void GatherLight(VisLightSource_cl& light);
  void WaitForCulling();

  // Drawing
  void ExecuteTiled();
  void UpdateViewConstants() const;
  void WarmUpShaders() const;
  void RenderTiles();
  void DrawTileBatches(Kind kind, size_t batchSize, LightBatch lights, const LitRegion& tile, int firstPrimitive) const;

  TileLightCullingTask m_Culling;
  Shaders m_Shaders[kKindCount];                   // null if the shader could not be compiled
  VSmartPtr<VisMeshBuffer_cl> m_TileMesh;          // two triangles for each tile, then two for the whole screen
  VSmartPtr<VisMeshBuffer_cl> m_LightIndexStream;  // instance indices
  bool m_AreShadersWarm = false;
  bool m_IsOnlyLightPass = true;  // if set, this pass also draws lights with shadows
};
