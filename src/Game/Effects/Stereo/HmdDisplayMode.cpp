/*
 * Drives a head-mounted display as a stereo mode: it opens headset and sensor, derives picture
 * size, view angles and lens data from the headset's measures, and turns the sensor's rotation
 * into camera angles. Initialize runs the base class first, because FitToHeadset then replaces
 * values that it has set. Update has to run regularly, as it advances the calibration and handles
 * the request for a new forward direction. The opened devices outlive the display mode, which only
 * attaches its own sensor fusion to them.
 */
#include "Game/Effects/Stereo/HmdDisplayMode.h"

#include "Engine/Base/Error.h"
#include "Engine/Media/Input/Input.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"

#include <cmath>

namespace
{
// The devices are searched only once, and stay open when the display mode is replaced.
struct HeadsetDevices
{
  VSmartPtr<HmdKit::DeviceManager> manager;
  VSmartPtr<HmdKit::HMDDevice> headset;
  VSmartPtr<HmdKit::SensorDevice> sensor;
};

HeadsetDevices& GetHeadsetDevices()
{
  // Nothing deletes this object, so the devices aren't released while static objects are destroyed
  // at exit.
  static auto& devices = *new HeadsetDevices;
  return devices;
}
}

// Life

bool HmdDisplayMode::Initialize()
{
  if (!StereoDisplayMode::Initialize())
    return false;
  HeadsetDevices& devices = GetHeadsetDevices();
  // A set manager marks the search as done, even if it found no headset.
  if (!devices.manager)
  {
    devices.manager = new HmdKit::DeviceManager;
    devices.headset = devices.manager->CreateFirstDevice();
  }
  if (devices.headset && !devices.sensor)
    devices.sensor = devices.headset->GetSensor();
  if (!devices.sensor)
  {
    // The base class is already initialised here and has to be undone.
    DeInitialize();
    return false;
  }
  FitToHeadset(devices.headset->GetDeviceInfo());
  m_YawReference = 0.0f;
  m_Fusion.AttachToSensor(devices.sensor);
  m_Calibration.BeginAutoCalibration();
  return true;
}

// Adapts the eyes' size and field of view to the headset. The lens distortion shrinks the border of the picture, so the
// eyes are drawn larger and with a wider view.
void HmdDisplayMode::FitToHeadset(const HmdKit::HMDInfo& info)
{
  constexpr float kCentimetresPerMetre = 100.0f;
  const hkvVec4& warp = info.distortion;
  // Coefficients with a sum of 1.5 turn an eye of 640 x 800 pixels into a picture of 960 x 1200.
  const float scale = warp.x + warp.y + warp.z + warp.w;
  const float tangent = info.verticalScreenSize * 0.5f / info.eyeToScreenDistance;
  const hkvVec2 pixels(static_cast<float>(info.horizontalResolution) * 0.5f,
                       static_cast<float>(info.verticalResolution));
  m_AspectRatio = pixels.x / pixels.y;
  m_VerticalFov = 2.0f * std::atan(tangent) * kDegreesPerRadian;
  m_HorizontalFov = 2.0f * std::atan(scale * tangent) * kDegreesPerRadian * m_AspectRatio;
  m_EyeWidth = static_cast<int>(scale * pixels.x);
  m_EyeHeight = static_cast<int>(scale * pixels.y);
  m_WarpParameters = warp;

  const float halfSeparation = ReadHalfEyeSeparation(info.interpupillaryDistance * 0.5f * kCentimetresPerMetre);
  // Distance of the lens from the middle of its half of the screen, as a share of that half's
  // width. With 3.2 cm and a screen 0.16 m wide it is 0.5 - 0.064 / 0.16 = 0.1.
  const float shiftX = 0.5f - 2.0f * halfSeparation / kCentimetresPerMetre / info.horizontalScreenSize;
  const float shiftY = info.verticalScreenCenter / info.verticalScreenSize - 0.5f;
  m_EyeUvCorrections[0] = {-shiftX, shiftY, 1.0f / scale, 1.0f / scale};
  m_EyeUvCorrections[1] = {shiftX, shiftY, 1.0f / scale, 1.0f / scale};
  // The strength changes only the distance of the cameras; the lens shift above needs the unscaled
  // one.
  m_HalfEyeSeparation = halfSeparation * GetGameGlobals()->GetSettings().GetFloat("Screen.Stereo3D.Strength");
}

bool HmdDisplayMode::DeInitialize()
{
  m_Fusion.AttachToSensor(nullptr);
  return StereoDisplayMode::DeInitialize();
}

void HmdDisplayMode::Update()
{
  using enum HmdKit::MagnetometerCalibration::State;
  if (m_Calibration.GetState() == AutoCalibrating)
  {
    m_Calibration.UpdateAutoCalibration(m_Fusion);
    if (m_Calibration.GetState() == Calibrated)
      VisError_cl::SystemMessage("Rift: auto calibration finished");
  }
  const auto isDown = [](const char* key) { return VInput::GetControlValue(GetControlCode(key)) > 0.0f; };
  // The orientation already has the old reference subtracted, so adding the rest makes the current
  // yaw zero: measured 50 with reference 20 gives 30, and the reference becomes 50.
  if (GetInputMap()->GetTriggerState(kTrigger_RightThumbHeld) > 0.0f || (isDown("CT_KB_K") && isDown("CT_KB_LALT")))
    m_YawReference += GetHeadOrientation().x;
}

// Eyes

void HmdDisplayMode::GetEyeResolution(int& width, int& height) const
{
  width = m_EyeWidth;
  height = m_EyeHeight;
}

// The head turns around the neck, which is behind and below the eyes.
hkvVec3 HmdDisplayMode::GetEyeOffset(int eye) const
{
  return StereoDisplayMode::GetEyeOffset(eye) + hkvVec3(4.0f, 0.0f, 25.0f);
}

bool HmdDisplayMode::UsesHeadCamera() const
{
  return GetHeadsetDevices().sensor;
}

hkvVec3 HmdDisplayMode::GetHeadOrientation() const
{
  const HmdKit::EulerAngles angles = HmdKit::ToEulerAngles(m_Fusion.GetOrientation());
  return hkvVec3(angles.yaw, -angles.pitch, -angles.roll) * kDegreesPerRadian - hkvVec3(m_YawReference, 0, 0);
}

EffectPass HmdDisplayMode::CreateEyeTechnique(int eye) const
{
  const EffectPass pass(kLibrary, "Rift");
  pass.Set("EyeUvCorrection", m_EyeUvCorrections[eye == 0 ? 0 : 1]);
  pass.Set("HmdWarpParam", m_WarpParameters);
  return pass;
}

// Interface

hkvVec2 HmdDisplayMode::GetGuiResolution(int layout) const
{
  if (layout == 0)
    return {1920.0f, 1080.0f};
  return layout == 1 ? hkvVec2(1300.0f, 1000.0f) : StereoDisplayMode::GetGuiResolution(layout);
}

DisplayMode::GuiViewport HmdDisplayMode::GetGuiViewport(int layout) const
{
  constexpr float kHeight = 720.0f;
  const hkvVec2 canvas = GetGuiResolution(layout);
  // The height is fixed and the width follows the canvas: 1920 x 1080 becomes 1280 x 720, and 1300
  // x 1000 becomes 936 x 720.
  return {kHeight * canvas.x / canvas.y, kHeight};
}
