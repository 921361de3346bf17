#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/Sync.h"

// Access to a head-mounted display. There is no driver for real hardware: the only headset it can find is a simulated
// one, which is connected while the environment variable VAEL_TEST_HEADSET is set.
namespace HmdKit
{
// The headset's screen and lenses. All lengths are in metres.
struct HMDInfo
{
  unsigned int horizontalResolution = 0;  // pixels of both eyes together
  unsigned int verticalResolution = 0;
  float horizontalScreenSize = 0.0f;
  float verticalScreenSize = 0.0f;
  float verticalScreenCenter = 0.0f;  // distance of the lenses from the screen's top
  float eyeToScreenDistance = 0.0f;
  float interpupillaryDistance = 0.0f;
  hkvVec4 distortion;  // factors of r^0, r^2, r^4 and r^6
};

// Radians, applied in this order: about the vertical axis, the sideways axis, the viewing axis.
struct EulerAngles
{
  float yaw = 0.0f;    // positive turns left
  float pitch = 0.0f;  // positive looks up
  float roll = 0.0f;
};

class SensorDevice : public VRefTarget
{
public:
  hkvQuat ReadOrientation() const;
};

class HMDDevice : public VRefTarget
{
public:
  HMDInfo GetDeviceInfo() const;
  VSmartPtr<SensorDevice> GetSensor() const;  // null if there is none
};

class DeviceManager : public VRefTarget
{
public:
  VSmartPtr<HMDDevice> CreateFirstDevice() const;  // null when no headset is connected
};

// Turns the readings of a sensor into the orientation of the head.
class SensorFusion
{
public:
  void AttachToSensor(SensorDevice* sensor);  // null detaches it
  bool IsAttached() const;
  hkvQuat GetOrientation() const;  // the identity without a sensor

private:
  mutable VCriticalSection m_Lock;
  VSmartPtr<SensorDevice> m_Sensor;
};

class MagnetometerCalibration
{
public:
  enum class State
  {
    Uninitialized = 0,
    AutoCalibrating = 1,
    Calibrated = 3
  };
  void BeginAutoCalibration();
  void UpdateAutoCalibration(const SensorFusion& fusion);  // call this once a frame while it is calibrating
  State GetState() const { return m_State; }

private:
  State m_State = State::Uninitialized;
  int m_Steps = 0;
};

EulerAngles ToEulerAngles(const hkvQuat& orientation);
// Sets the head of the simulated headset, which sways slowly until the first call.
void SetTestOrientation(const EulerAngles& angles);
}
