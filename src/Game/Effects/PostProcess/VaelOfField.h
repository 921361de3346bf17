#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

#include <array>

// Depth of field, the last effect of the final stage. It blurs a copy of the picture at half size, and blends it over
// the picture according to each pixel's distance from the focus.
class VaelOfField : public VaelFinalPostProcessor
{
  V_DECLARE_CLASS

public:
  // Life
  explicit VaelOfField(InferredRenderingSystem* node = nullptr);
  static void VaelOfField_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool SetVariable(const char* name, const char* text) override;
  void InitializePostProcessor() override;
  void DeInitializePostProcessor() override;

  // Position in the chain of final effects
  int GetRequiredInputs() const override { return ColorImage; }
  int GetProvidedOutputs() const override { return FullImage; }
  VTextureObject* GetOutputTexture(int /*bits*/) const override { return IsLast() ? nullptr : m_RenderTarget.Get(); }
  void Execute() override;

  // The view
  void SetFOV(float fovX, float fovY) override;
  void SetClipPlanes(float nearPlane, float farPlane) override;
  void SetCustomProjectionMatrix(const hkvMat4& projection) override;

  // Focus. Cameras set it in every frame.
  struct BlurParams
  {
    float fullSharpArea = 0.0f;
    float focusPoint = 0.0f;
    float focusDepth = 1000.0f;
    float focusDepthSecond = 6000.0f;
    float blurRadius = 8.0f;
    hkvVec2 blurScale{1, 1};
    hkvVec2 blurOffset{0, 0};
  };
  void SetBlurParams(const BlurParams& params);

  float FullSharpArea = 0.0f;        // distance in cm to both sides of the focus that is completely sharp
  float FocusPoint = 0.0f;           // distance from the camera in cm
  float FocusDepth = 1000.0f;        // distance in cm beyond the sharp area over which the blur is blended in
  float FocusDepthSecond = 6000.0f;  // distance in cm beyond the sharp area at which the blur has its full radius
  float BlurRadius = 8.0f;           // in pixels of a picture with 1280 x 720
  hkvVec3 BlurScale{1, 1, 0};
  hkvVec3 BlurOffset;

  // Quality: each pass adds ten samples
  using Taps = std::array<hkvVec2, 10>;
  int32_t PassCount = 3;
  void BuildSampleKernel();  // call this after changing PassCount
  const std::vector<Taps>& GetSampleKernel() const { return m_Kernel; }

private:
  void CreatePasses();
  void UpdateViewInfo();
  void SendFocus();
  void BlurPicture();
  void DrawBlurredParts();

  EffectPass m_CopyDownsample;
  EffectPass m_BlurAlpha;
  EffectPass m_Overlay;      // covers everything behind the sharp area
  EffectPass m_NearOverlay;  // covers everything in front of the sharp area
  // The picture at half size, with the fraction of the blur radius in its alpha channel. It is copied to the target of
  // m_BlurredContext. Both have the same depth buffer, which marks the pixels to blur.
  VSmartPtr<VisRenderContext_cl> m_AuxContext;
  VSmartPtr<VisRenderContext_cl> m_BlurredContext;
  VSmartPtr<VisRenderContext_cl> m_OverlayContext;  // the output's picture with the scene's depth buffer
  std::vector<Taps> m_Kernel;
};
