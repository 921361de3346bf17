#pragma once

#include "Engine/Media/Headset/HmdKit.h"
#include "Game/Effects/Stereo/StereoDisplayMode.h"

// A head-mounted display. The pictures of both eyes are side by side and distorted for the lenses. The headset
// determines resolution and field of view, and the camera follows the player's head.
class HmdDisplayMode : public StereoDisplayMode
{
public:
  HmdDisplayMode() : StereoDisplayMode(StereoMode::HeadMounted) {}

  // Life
  bool Initialize() override;  // false if there is no headset, or if it has no sensor
  bool DeInitialize() override;
  void Update() override;  // calibrates the sensor, and resets the forward direction on request

  // Eyes
  void GetEyeResolution(int& width, int& height) const override;
  hkvVec3 GetEyeOffset(int eye) const override;
  bool UsesHeadCamera() const override;
  hkvVec3 GetHeadOrientation() const override;
  EffectPass CreateEyeTechnique(int eye) const override;
  void SetFieldOfView(float /*horizontal*/, float /*vertical*/) override {}  // determined by the lenses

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
  hkvVec4 m_EyeUvCorrections[2];  // offset of the lens, scale
  hkvVec4 m_WarpParameters;
  int m_EyeWidth = 0;  // pixels
  int m_EyeHeight = 0;
  float m_YawReference = 0.0f;  // measured yaw in degrees that counts as straight ahead
};
