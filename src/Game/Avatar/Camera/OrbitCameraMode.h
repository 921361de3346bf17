#pragma once

#include "Game/Avatar/Camera/CameraMode.h"

// Circles its target at a distance, controlled by mouse and right stick, and avoids walls.
class OrbitCameraMode : public CameraMode
{
public:
  using CameraMode::CameraMode;

  void Load(CameraFileElement& element, bool reload) override;
  CameraModeType GetType() const override { return CameraModeType::Orbit; }

  void OnActivate(const hkvVec3& point, bool snap) override;
  void ResetBehindTarget(float toleranceDegrees, bool snap) override;
  void TakeOverFromCamera() override;
  void CopyFrom(const CameraMode& previous) override;
  void ExchangeView(VaelSaveGame& stream) override;
  float GetDistanceError() const override;

protected:
  void Step(const CameraBlend& blend, float seconds, bool isLast) override;
  virtual void HandleInput(float seconds, bool isLast);
  virtual bool IsPitchInverted() const;

  struct Angles
  {
    float yaw = 0.0f;
    float pitch = 0.0f;
    bool operator==(const Angles&) const = default;
  };
  Angles m_Wanted;  // angles that the player has chosen
  float m_PitchLowerLimit = -181.0f;
  float m_PitchUpperLimit = 181.0f;

private:
  // The camera's position relative to its target
  struct Offset
  {
    float distance = 200.0f;
    float height = 100.0f;  // height of the orbit's centre above the target
    float side = -100.0f;   // distance to the left
  };

  void TurnWithTarget();
  void TurnByMouse(float factorX, float factorY);
  void TurnByStick(float factorX, float factorY, float seconds);
  void CircleSlowly(float seconds);
  void ClampPitch();
  float GetLedgeLift() const;
  float GetPitchToTakedown() const;
  void FollowTakedown(float seconds);
  void UpdateWantedPosition(const CameraBlend& blend, float seconds);
  hkvVec3 GetOrbitCenter(const Offset& offset) const;
  // Returns the vector from the orbit's centre to the camera.
  static hkvVec3 GetMotion(const Offset& offset, const Angles& angles, float lift);
  void SmoothAndCollide(float seconds, bool collides);
  void SmoothAngles(float share);
  void WrapYaw();
  void SnapView();

  void StayOutOfWalls();  // OrbitCameraWalls.cpp

  Offset m_WantedOffset;
  Offset m_Offset;
  Angles m_Current;  // approaches m_Wanted
  Angles m_Base;     // angles of the target when the camera last turned with it
  hkvVec3 m_WantedPosition;
  float m_TakedownPitch = 0.0f;  // degrees by which the camera looks down from m_Current, to show a takedown
  bool m_IgnoresTargetOrientation = true;
};

// The orbit for a head-mounted display. The player looks up and down with the head, so the stick only selects one of
// several heights.
class HeadMountedCameraMode : public OrbitCameraMode
{
public:
  using OrbitCameraMode::OrbitCameraMode;

  void Load(CameraFileElement& element, bool reload) override;
  CameraModeType GetType() const override { return CameraModeType::HeadMounted; }

protected:
  void Step(const CameraBlend& blend, float seconds, bool isLast) override;
  void HandleInput(float seconds, bool isLast) override;
  bool IsPitchInverted() const override;
};
