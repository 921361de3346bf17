#pragma once

#include "Game/Avatar/Camera/CameraMode.h"

#include <limits>
#include <optional>

// Circles its target at a distance, controlled by mouse and right stick, and avoids walls.
class OrbitCameraMode : public CameraMode
{
public:
  using CameraMode::CameraMode;

  void Load(CameraFileElement& element, bool reload) override;
  CameraModeType GetType() const override { return CameraModeType::Orbit; }

  void OnActivate(const hkvVec3& point, bool snap) override;
  void ResetBehindTarget(float toleranceDegrees, bool snap) override;
  void LookAt(const hkvVec3& point, float seconds) override;
  void FollowFlight(const hkvVec3& end) override;
  void TakeOverFromCamera() override;
  void CopyFrom(const CameraMode& previous) override;
  void ExchangeView(VaelSaveGame& stream) override;
  float GetDistanceError() const override;
  float GetCloseness() const override;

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

  // A vertical plane between the target and a camera behind a wall
  struct Wall
  {
    hkvVec3 point;
    hkvVec3 normal;  // towards the target
  };

  // The straight way to the camera, as far as walls leave room for it
  struct Boom
  {
    float sideShare = 1.0f;    // fraction of the camera's distance to the side that is free
    float share = 1.0f;        // fraction of the boom at whose end the camera stands
    float clearShare = 1.0f;   // result of ChooseClearShare
    float length = 0.0f;       // of the share
    float freeSeconds = 0.0f;  // time since a wall has shortened the boom
    float restSeconds = 0.0f;  // time since the target has moved, or the player has turned the view
    hkvVec3 retreat;           // from the usual place to the camera
  };

  void TurnToPoint(float seconds);
  float GetLargestAngleTo(float distance) const;
  void LookAtTakedown(float seconds);
  void TurnWithTarget();
  void TurnByMouse(float factorX, float factorY);
  void TurnByStick(float factorX, float factorY, float seconds);
  void CircleSlowly(float seconds);
  void ClampPitch();
  float GetLedgeLift() const;
  float GetWantedSide() const;
  void UpdateWantedPosition(const CameraBlend& blend, float seconds);
  void CatchUp(float seconds);
  hkvVec3 GetOrbitCenter(const Offset& offset) const;
  hkvVec3 GetLeft() const;  // horizontal direction in the present view
  // Returns the vector from the orbit's centre to the camera.
  static hkvVec3 GetMotion(const Offset& offset, const Angles& angles, float lift);
  void SmoothAndCollide(float seconds, bool collides);
  void SmoothAngles(float seconds);
  void WrapYaw();
  void SnapView();
  void SnapPosition();  // keeps the distance, which may just be changing

  // OrbitCameraWalls.cpp
  std::optional<Wall> FindWall(const hkvVec3& start, const hkvVec3& boom, float free, float radius) const;
  void StayOutOfWalls();
  hkvVec3 FindBoomStart(const hkvVec3& center, float radius);
  hkvVec3 GetWayFromSideWall() const;
  float FindClearShare(const hkvVec3& start, const hkvVec3& boom, float free) const;
  void ChooseClearShare(float clear);
  float FindShareBehindWall(const Wall& wall, const hkvVec3& start, const hkvVec3& boom, float free,
                            float radius) const;

  Offset m_WantedOffset;
  Offset m_Offset;
  bool m_StandsAside = false;     // see GetWantedSide
  Angles m_Current;               // approaches m_Wanted
  Angles m_Base;                  // angles of the target when the camera last turned with it
  hkvVec2 m_Stick;                // position of the stick that turns the camera, in the last step
  Angles m_Pushed;                // turn that the stick has asked for since it was pushed
  float m_TurnInTakedown = 0.0f;  // degrees by which the player has turned the view since the takedown began
  hkvVec3 m_PointToSee;           // the camera turns to this point while m_SecondsToTurn is positive
  float m_SecondsToTurn = 0.0f;
  hkvVec3 m_WantedPosition;
  hkvVec3 m_Lag;  // from the wanted position to the camera, after a flight has begun
  Boom m_Boom;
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
