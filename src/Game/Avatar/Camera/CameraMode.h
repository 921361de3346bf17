#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/Object3D.h"

class CameraManager;
class TiXmlElement;
class VaelSaveGame;
struct CameraBlend;

// Types of camera modes. "CameraModes.xml" refers to them by these numbers.
enum class CameraModeType : int32_t
{
  Fixed = 1,  // allowed in the file, but creates no mode
  Orbit = 2,
  HeadMounted = 3
};

// An element of "CameraModes.xml" with one child for each value. Collects faults with their line numbers.
class CameraFileElement
{
public:
  CameraFileElement(const TiXmlElement& element, std::vector<VString>& faults) : m_Element(element), m_Faults(faults) {}
  // Leaves the value unchanged if the text is invalid.
  void Read(const char* child, float& value, const char* attribute = "value");

private:
  const TiXmlElement& m_Element;
  std::vector<VString>& m_Faults;
};

// A way in which the camera looks at its target. CameraManager owns the modes and advances the current one once a
// frame. Distances are in centimetres and angles in degrees; a positive pitch looks down.
class CameraMode
{
public:
  explicit CameraMode(const CameraManager& manager);
  virtual ~CameraMode() = default;
  CameraMode(const CameraMode&) = delete;
  CameraMode& operator=(const CameraMode&) = delete;

  virtual void Load(CameraFileElement& element, bool reload);  // reloading keeps the current view
  virtual CameraModeType GetType() const = 0;

  // Choosing the view. If snap is set, the main camera moves there at once.
  virtual void OnActivate(const hkvVec3& point, bool snap) = 0;
  // No effect if the view is within the tolerance already.
  virtual void ResetBehindTarget(float toleranceDegrees, bool snap) = 0;
  virtual void TakeOverFromCamera() { SnapToTarget(); }  // keeps the direction of the main camera
  virtual void CopyFrom(const CameraMode& previous);
  virtual void ExchangeView(VaelSaveGame& /*stream*/) {}  // called after OnActivate when a game is loaded

  // Advances the view by a frame, in steps of a millisecond, so that the result doesn't depend on the frame rate.
  void Advance(const CameraBlend& blend, float seconds);
  void ApplyToMainCamera() const;
  virtual float GetDistanceError() const = 0;  // sum of the differences to the wanted distance, height and side
  float GetFieldOfView() const;                // horizontal, calculated from the player's settings

  VisObject3D_cl* GetTarget() const { return m_Target.Get(); }  // null if there is none or it no longer exists
  void SetTarget(VisObject3D_cl* target) { m_Target = target; }
  const hkvVec3& GetCameraPosition() const { return m_CameraPosition; }
  const hkvQuat& GetCameraRotation() const { return m_CameraRotation; }

  float Smoothness = 0.5f;  // rate per second at which the view approaches the wanted one
  float FOVMod = 1.0f;      // factor on the player's field of view

protected:
  virtual void Step(const CameraBlend& blend, float seconds, bool isLast) = 0;
  void SnapToTarget();

  const CameraManager& m_Manager;
  hkvVec3 m_TargetPosition;  // reaches the target's position in the last step of a frame
  hkvMat3 m_TargetRotation;
  hkvVec3 m_CameraPosition;
  hkvQuat m_CameraRotation;
  float m_MouseSmoothingFactor;  // fraction of a mouse movement that is smoothed
  float m_MouseSmoothingTime;    // seconds
  bool m_IsStepping = false;

private:
  VWeakPtr<VisObject3D_cl> m_Target;
};
