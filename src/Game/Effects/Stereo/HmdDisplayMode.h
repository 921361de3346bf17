#pragma once

#include "Engine/Media/Headset/HmdKit.h"
#include "Game/Effects/Stereo/StereoDisplayMode.h"

// A head-mounted display: two eyes side by side, warped for the lenses, with the field of view and the resolution of
// the headset, and a camera that follows the player's head.
class HmdDisplayMode : public StereoDisplayMode
{
public:
  HmdDisplayMode() : StereoDisplayMode(StereoMode::HeadMounted) {}

  // Life
  bool Initialize() override;  // false without a headset, or without its sensor
  bool DeInitialize() override;
  void Update() override;  // calibrates, and recentres when the player asks for it

  // Eyes
  void GetEyeResolution(int& width, int& height) const override;
  hkvVec3 GetEyeOffset(int eye) const override;
  bool UsesHeadCamera() const override;
  hkvVec3 GetHeadOrientation() const override;
  EffectPass CreateEyeTechnique(int eye) const override;
  void SetFieldOfView(float /*horizontal*/, float /*vertical*/) override {}  // the lenses decide it

  bool AllowsDepthOfField() const override { return false; }
  bool ForbidsFXAA() const override { return true; }

  // Interface
  hkvVec2 GetGuiResolution(int layout) const override;
  GuiViewport GetGuiViewport(int layout) const override;
  bool RendersGuiToTexture() const override { return true; }

private:
  void FitToHeadset(const HmdKit::HMDInfo& info);

  HmdKit::MagnetometerCalibration m_Calibration;
  HmdKit::SensorFusion m_Fusion;
  hkvVec4 m_EyeUvCorrections[2];  // shift of the lens, scale
  hkvVec4 m_WarpParameters;
  int m_EyeWidth = 0;  // pixels
  int m_EyeHeight = 0;
  float m_YawReference = 0.0f;  // degrees: the tracked yaw that counts as straight ahead
};
