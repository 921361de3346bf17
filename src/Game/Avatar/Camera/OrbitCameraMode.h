#pragma once

#include "Game/Avatar/Camera/CameraMode.h"

#include <limits>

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
  float GetGlance() const override { return m_Glance; }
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

  // A view over the target's shoulder, used where walls prevent the usual view from behind
  struct Shoulder
  {
    Offset offset{.side = 0.0f};  // a side of 0 stands for the usual view
    float restSeconds = 0.0f;     // seconds since the player has turned the camera
    float freeSeconds = 0.0f;     // seconds for which the usual view has been free of walls
    struct Search                 // the last search without a result; it isn't repeated for the same view
    {
      hkvVec3 place = hkvVec3::Unset();
      float yaw = 0.0f;
    } vainSearch;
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
  void UpdateWantedPosition(const CameraBlend& blend, float seconds);
  void CatchUp(float seconds);
  hkvVec3 GetOrbitCenter(const Offset& offset) const;
  // Returns the vector from the orbit's centre to the camera.
  static hkvVec3 GetMotion(const Offset& offset, const Angles& angles, float lift);
  void SmoothAndCollide(float seconds, bool collides);
  void SmoothAngles(float share);
  void WrapYaw();
  void SnapView();

  // OrbitCameraWalls.cpp
  void StayOutOfWalls(bool isSmoothed);  // isSmoothed: the position is smoothed already
  void ForgetWalls();
  void MoveBeforeWalls(bool isSmoothed);
  void CalmDown();
  bool IsInCover() const;  // then the camera looks round a corner
  Offset GetUsualOffset() const;
  bool HasViewBeside(float side, float space, float ahead = 0.0f) const;
  void ChooseSide();
  float FindClearDistance() const;
  float GetDistanceBehind() const;
  void ChooseDistance();
  float GetFreeShare(const hkvVec3& start, const hkvVec3& way, float radius) const;
  void SlideAside(float radius);
  float FindHop() const;
  void RiseOverHead(float radius);
  float GetLargestNod() const;
  float FindNod() const;
  hkvVec2 GetWayToTarget() const;
  hkvVec3 GetShoulders() const;
  float FindHeightOverHead(float fall, float highestBeside) const;
  float FindHeightOverObstacle(float highest) const;
  bool MustHoldView();
  void KeepGlance();
  void GlanceAtTarget();
  void ChooseSlide(float behind, float aside, float side);
  void CutToShoulder();
  float FindRise(const hkvVec3& center, float radius) const;
  float FindLift() const;
  bool HasLittleRoom() const;
  float MeasureRoom(const Offset& offset, const Angles& angles) const;
  void ChooseShoulder();
  void FindShoulder();
  struct ShoulderPlace
  {
    float distance;
    float side;
    float leastRoom;  // smallest distance between the orbit's centre and the camera
  };
  static constexpr float kAnyDistance = std::numeric_limits<float>::max();
  static constexpr float kFullGlance = 40.0f;    // degrees
  static constexpr float kFullNod = 20.0f;       // degrees
  static constexpr float kHalfPicture = 25.0f;   // degrees below the middle that show him
  static constexpr float kHighestHop = 55.0f;    // height above the orbit's centre, which is at the target's eyes
  static constexpr float kNear = 95.0f;          // distance behind the target from which on he hides too much
  static constexpr float kClose = 55.0f;         // distance behind the target at which his back is near a wall
  static constexpr float kCloseSide = 40.0f;     // distance aside that shows a part of him
  static constexpr float kTouchingSide = 70.0f;  // distance aside that shows a target whose back touches a wall
  static constexpr float kLittleRoom = 75.0f;    // if the camera is closer, it can't show the target well
  // All places show the target at the edge of the picture. A shorter distance leaves room in more directions.
  static constexpr ShoulderPlace kWhollySeen{110.0f, 77.0f, 100.0f};
  static constexpr ShoulderPlace kHalfSeen{66.0f, 66.0f, 85.0f};
  static constexpr ShoulderPlace kHardlySeen{50.0f, 55.0f, 45.0f};
  bool TakeShoulder(const ShoulderPlace& place, float side);

  Offset m_WantedOffset;
  Offset m_Offset;
  bool m_IsMirrored = false;             // a wall has moved the camera over his other shoulder
  float m_SecondsOnWrongSide = 0.0f;     // time for which the other side has been better
  float m_SecondsStanding = 0.0f;        // time since the target has moved
  float m_ClearDistance = kAnyDistance;  // from farther away, walls would hide what is beside the target
  bool m_HoldsView = false;              // result of MustHoldView
  Shoulder m_Shoulder;
  Angles m_Current;               // approaches m_Wanted
  Angles m_Base;                  // angles of the target when the camera last turned with it
  hkvVec2 m_Stick;                // position of the stick that turns the camera, in the last step
  Angles m_Pushed;                // turn that the stick has asked for since it was pushed
  float m_TurnInFrame = 0.0f;     // degrees by which the player has turned the view
  float m_TurnInTakedown = 0.0f;  // degrees by which the player has turned the view since the takedown began
  hkvVec3 m_PointToSee;           // the camera turns to this point while m_SecondsToTurn is positive
  float m_SecondsToTurn = 0.0f;
  hkvVec3 m_WantedPosition;
  hkvVec3 m_Lag;                                     // from the wanted position to the camera, after a flight has begun
  float m_Rise = 0.0f;                               // height above the orbit's centre, for looking over low obstacles
  float m_Lift = 0.0f;                               // height above the usual position, away from the floor
  float m_Slide = 0.0f;                              // distance to the left of the usual position, beside the target
  float m_Hop = 0.0f;                                // height above the orbit's centre, close to the target
  float m_Glance = 0.0f;                             // degrees by which the camera turns to the target beside it
  float m_Calm = 1.0f;                               // 0 while somebody near has noticed the target
  float m_FreeShare = 1.0f;                          // fraction of the way to the wanted position that is free of walls
  float m_SeenShare = 1.0f;                          // fraction of the way to that position, but aside, that is free
  float m_Room = std::numeric_limits<float>::max();  // distance between the orbit's centre and the camera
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
