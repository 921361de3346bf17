#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Effects/PostProcess/VaelFinalPostProcessor.h"

#include <array>

// Depth of field, the last member of the final stage: it blurs a half-size copy of the picture and blends that over the
// picture by each pixel's distance from the focus.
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

  // Its place in the chain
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

  float FullSharpArea = 0.0f;        // cm to either side of the focus without any blur
  float FocusPoint = 0.0f;           // cm from the camera
  float FocusDepth = 1000.0f;        // cm beyond the sharp area over which the blur is blended in
  float FocusDepthSecond = 6000.0f;  // cm beyond the sharp area at which it has its full radius
  float BlurRadius = 8.0f;           // pixels of a 1280 x 720 picture
  hkvVec3 BlurScale{1, 1, 0};
  hkvVec3 BlurOffset;

  // Quality: each pass adds ten taps
  using Taps = std::array<hkvVec2, 10>;
  int32_t PassCount = 3;
  void BuildSampleKernel();  // after a change of PassCount
  const std::vector<Taps>& GetSampleKernel() const { return m_Kernel; }

private:
  void CreatePasses();
  void UpdateViewInfo();
  void SendFocus();
  void BlurPicture();
  void DrawBlurredParts();

  EffectPass m_CopyDownsample;
  EffectPass m_BlurAlpha;
  EffectPass m_Overlay;      // on everything that lies behind the sharp area
  EffectPass m_NearOverlay;  // on everything before it
  // The picture at half size, with the share of the blur radius in alpha. It is copied to the target of
  // m_BlurredContext, and their common depth buffer marks what gets blurred.
  VSmartPtr<VisRenderContext_cl> m_AuxContext;
  VSmartPtr<VisRenderContext_cl> m_BlurredContext;
  VSmartPtr<VisRenderContext_cl> m_OverlayContext;  // the output's picture with the scene's depth
  std::vector<Taps> m_Kernel;
};
