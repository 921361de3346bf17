#pragma once

#include "Engine/Render/RenderState.h"
#include "Game/Effects/PostProcess/EffectPass.h"

#include <optional>

// Draws thin lines along silhouettes and edges, which fade with the distance, and a coloured line around the selected
// entity.
class VaelOutline : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  // Life
  explicit VaelOutline(InferredRenderingSystem* node = nullptr);
  static void VaelOutline_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;
  void Execute() override;

  // The view
  void SetFOV(float /*fovX*/, float /*fovY*/) override { UpdateParameters(); }
  void SetClipPlanes(float /*nearPlane*/, float /*farPlane*/) override { UpdateParameters(); }
  void SetCustomProjectionMatrix(const hkvMat4& /*projection*/) override { UpdateParameters(); }

  void SetSelectionColor(const hkvVec3& color);
  void UpdateParameters();  // call this after changing one of the values below

  // If set before the effect is initialised, only silhouettes get lines, not the creases of surfaces.
  bool m_HasLowDetail = false;
  float FadeOutDistance = 1000.0f;  // cm, for a picture with 1280 x 720 pixels and a field of view of 90 degrees
  float FadeOutRange = 500.0f;
  float DepthBarrier = 12.0f;  // smallest depth difference of an edge in cm, for each metre of distance
  float DepthOffset = 0.99f;   // distance in pixels to the neighbours that are compared
  float NormOffset = 0.99f;
  hkvVec3 m_OutlineColor;
  int32_t Selection_ApplyToneMapping = 0;
  int32_t Selection_Emissive = 1;

private:
  hkvVec4 GetSelectionConstant() const;
  std::optional<VPixelRectangle> GetSelectedArea() const;

  hkvVec3 m_Selection_Color{0, 1, 0};
  EffectPass m_Outline;
  EffectPass m_Selection;
};
