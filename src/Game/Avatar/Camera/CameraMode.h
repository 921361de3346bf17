#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/Object3D.h"

class CameraManager;
class TiXmlElement;
class VaelSaveGame;
struct CameraBlend;

// The numbers are those of the "type" names in "CameraModes.xml".
enum class CameraModeType : int32_t
{
  Fixed = 1,  // known to the file only: it makes no mode
  Orbit = 2,
  HeadMounted = 3
};

// An element of "CameraModes.xml" with one child for each value. Faults are noted with their lines.
class CameraFileElement
{
public:
  CameraFileElement(const TiXmlElement& element, std::vector<VString>& faults) : m_Element(element), m_Faults(faults) {}
  void Read(const char* child, float& value, const char* attribute = "value");  // a faulty text leaves the value

private:
  const TiXmlElement& m_Element;
  std::vector<VString>& m_Faults;
};

// A way of looking at a target. The camera manager owns the modes and advances the current one once a frame. Distances
// are centimetres, angles degrees; a positive pitch looks down.
class CameraMode
{
public:
  explicit CameraMode(const CameraManager& manager);
  virtual ~CameraMode() = default;
  CameraMode(const CameraMode&) = delete;
  CameraMode& operator=(const CameraMode&) = delete;

  virtual void Load(CameraFileElement& element, bool reload);  // a reload leaves the view where it is
  virtual CameraModeType GetType() const = 0;

  // Choosing the view. With snap the main camera takes it at once.
  virtual void OnActivate(const hkvVec3& point, bool snap) = 0;           // looks at the target from the point's side
  virtual void ResetBehindTarget(float toleranceDegrees, bool snap) = 0;  // unless it is that near already
  virtual void LookAt(const hkvVec3& /*point*/) {}       // turns until the point is in the middle of the picture
  virtual void TakeOverFromCamera() { SnapToTarget(); }  // keeps the direction of the main camera
  virtual void CopyFrom(const CameraMode& previous);
  virtual void ExchangeView(VaelSaveGame& /*stream*/) {}  // after OnActivate, when a game is loaded

  // Moves the view by a frame, in steps of a millisecond, so that it moves alike at every frame rate.
  void Advance(const CameraBlend& blend, float seconds);
  void ApplyToMainCamera() const;
  virtual float GetDistanceError() const = 0;  // how far distance, height and side are from what the mode wants
  float GetFieldOfView() const;                // horizontal, from the player's settings

  VisObject3D_cl* GetTarget() const { return m_Target.Get(); }  // null without one, or when it has gone
  void SetTarget(VisObject3D_cl* target) { m_Target = target; }
  const hkvVec3& GetCameraPosition() const { return m_CameraPosition; }
  const hkvQuat& GetCameraRotation() const { return m_CameraRotation; }

  float Smoothness = 0.5f;  // rate per second at which the view approaches what is wanted
  float FOVMod = 1.0f;      // factor on the player's field of view

protected:
  virtual void Step(const CameraBlend& blend, float seconds, bool isLast) = 0;
  void SnapToTarget();

  const CameraManager& m_Manager;
  hkvVec3 m_TargetPosition;  // reaches the target's position with the last step of a frame
  hkvMat3 m_TargetRotation;
  hkvVec3 m_CameraPosition;
  hkvQuat m_CameraRotation;
  float m_MouseSmoothingFactor;  // 0 to 1: the share of a mouse movement that is smoothed
  float m_MouseSmoothingTime;    // seconds
  bool m_IsStepping = false;
  float m_FrameSeconds = 0.0f;

private:
  VWeakPtr<VisObject3D_cl> m_Target;
};
