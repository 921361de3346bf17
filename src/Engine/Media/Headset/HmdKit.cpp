/*
 * Simulates a headset whose sensor computes the head's orientation from the engine timer, or from
 * the angles last set for tests. A caller goes from the device manager to the device to its sensor
 * and attaches that to the fusion, whose orientation ToEulerAngles splits into angles. The
 * calibration only counts updates with an attached sensor.
 */
#include "Engine/Media/Headset/HmdKit.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"

#include <cmath>
#include <cstdlib>
#include <optional>

namespace HmdKit
{
static std::optional<EulerAngles> g_TestOrientation;

void SetTestOrientation(const EulerAngles& angles)
{
  g_TestOrientation = angles;
}

EulerAngles ToEulerAngles(const hkvQuat& orientation)
{
  EulerAngles angles;
  hkvEulerUtil::ConvertMat3ToEuler_Rad(hkvMat3(orientation), angles.roll, angles.pitch, angles.yaw);
  // The signs mirror those in ReadOrientation, so that a test orientation comes back with the
  // angles it was set with. Change both together.
  return {angles.yaw, -angles.pitch, -angles.roll};
}

// Devices

VSmartPtr<HMDDevice> DeviceManager::CreateFirstDevice() const
{
  return std::getenv("VAEL_TEST_HEADSET") ? new HMDDevice : nullptr;
}

HMDInfo HMDDevice::GetDeviceInfo() const
{
  return {.horizontalResolution = 1280,
          .verticalResolution = 800,
          .horizontalScreenSize = 0.15f,
          .verticalScreenSize = 0.094f,
          .verticalScreenCenter = 0.047f,
          .eyeToScreenDistance = 0.04f,
          .interpupillaryDistance = 0.064f,
          .distortion = {1.0f, 0.2f, 0.3f, 0.0f}};
}

VSmartPtr<SensorDevice> HMDDevice::GetSensor() const
{
  return new SensorDevice;
}

hkvQuat SensorDevice::ReadOrientation() const
{
  const float time = Vision::GetTimer()->GetTime();
  const EulerAngles sway{0.15f * std::sin(time * 0.5f), 0.05f * std::sin(time * 0.7f), 0.02f * std::sin(time * 0.3f)};
  const EulerAngles angles = g_TestOrientation.value_or(sway);
  return hkvEulerUtil::ConvertEulerToMat3_Rad(-angles.roll, -angles.pitch, angles.yaw).GetQuat();
}

// Tracking

void SensorFusion::AttachToSensor(SensorDevice* sensor)
{
  const VLock lock(m_Lock);
  m_Sensor = sensor;
}

bool SensorFusion::IsAttached() const
{
  const VLock lock(m_Lock);
  return m_Sensor;
}

hkvQuat SensorFusion::GetOrientation() const
{
  // Held during the reading too, so that another thread can't detach the sensor in the middle of
  // it.
  const VLock lock(m_Lock);
  return m_Sensor ? m_Sensor->ReadOrientation() : hkvQuat();
}

void MagnetometerCalibration::BeginAutoCalibration()
{
  m_State = State::AutoCalibrating;
  m_Steps = 0;
}

void MagnetometerCalibration::UpdateAutoCalibration(const SensorFusion& fusion)
{
  constexpr int kStepsNeeded = 60;
  // The order of the conditions matters: a call without a sensor adds no step, so the count pauses
  // until one is attached.
  if (m_State == State::AutoCalibrating && fusion.IsAttached() && ++m_Steps == kStepsNeeded)
    m_State = State::Calibrated;
}
}
