#pragma once

#include "Game/Avatar/Camera/CameraMode.h"

#include <limits>

// Circles its target at a distance, as the mouse and the right stick ask, and stays out of walls.
class OrbitCameraMode : public CameraMode
{
public:
  using CameraMode::CameraMode;

  void Load(CameraFileElement& element, bool reload) override;
  CameraModeType GetType() const override { return CameraModeType::Orbit; }

  void OnActivate(const hkvVec3& point, bool snap) override;
  void ResetBehindTarget(float toleranceDegrees, bool snap) override;
  void LookAt(const hkvVec3& point) override;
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
  Angles m_Wanted;  // what the player asks for
  float m_PitchLowerLimit = -181.0f;
  float m_PitchUpperLimit = 181.0f;

private:
  // Where the camera stands, seen from its target
  struct Offset
  {
    float distance = 200.0f;
    float height = 100.0f;  // of the orbit's centre above the target
    float side = -100.0f;   // to the left
  };

  // A view from beside the target
  struct Shoulder
  {
    Offset offset{.side = 0.0f};       // no side stands for the usual view from behind
    float turn = 0.0f;                 // degrees that are left of the way there
    float restSeconds = 0.0f;          // since the player has turned the camera
    hkvVec3 place = hkvVec3::Unset();  // of the target, when the camera turned to it; until it leaves
    float leftYaw = 0.0f;              // of the view that the camera has turned away from then
    struct Search                      // the last one in vain; only another view is worth another one
    {
      hkvVec3 place = hkvVec3::Unset();
      float yaw = 0.0f;
      bool mayTurn = false;
    } vainSearch;
  };

  void TurnToPoint(float seconds);
  void LookAtTakedown(float seconds);
  void TurnWithTarget();
  void TurnByMouse(float factorX, float factorY);
  void TurnByStick(float factorX, float factorY, float seconds);
  void CircleSlowly(float seconds);
  void ClampPitch();
  float GetLedgeLift() const;
  void UpdateWantedPosition(const CameraBlend& blend, float seconds);
  hkvVec3 GetOrbitCenter(const Offset& offset) const;
  static hkvVec3 GetMotion(const Offset& offset, const Angles& angles, float lift);  // from there to the camera
  void SmoothAndCollide(float seconds, bool collides);
  void SmoothAngles(float share);
  void WrapYaw();
  void SnapView();

  // OrbitCameraWalls.cpp
  void StayOutOfWalls(bool isSmoothed);  // the position glides already
  float FindRise(const hkvVec3& center, float radius) const;
  float MeasureRoom(const Offset& offset, const Angles& angles) const;
  void TurnToShoulder(bool isTurnedByPlayer, float seconds);
  void ChooseShoulder();
  void FindShoulder(bool mayTurn);
  struct ShoulderPlace
  {
    float distance;
    float side;
    float leastRoom;  // on the way there
  };
  static constexpr float kLittleRoom = 75.0f;  // less hides the target
  // He stands at the edge of the picture. Nearer to him, the camera has room in more directions.
  static constexpr ShoulderPlace kWhollySeen{110.0f, 77.0f, 100.0f};
  static constexpr ShoulderPlace kHalfSeen{66.0f, 66.0f, 85.0f};
  bool TakeShoulder(const ShoulderPlace& place, float side, float turn);

  Offset m_WantedOffset;
  Offset m_Offset;
  Shoulder m_Shoulder;
  Angles m_Current;      // follows the wanted ones
  Angles m_Base;         // the target's, when it was last followed
  hkvVec3 m_PointToSee;  // while the time runs
  float m_SecondsToTurn = 0.0f;
  hkvVec3 m_WantedPosition;
  float m_Rise = 0.0f;                               // above the orbit's centre, to look over low obstacles
  float m_FreeShare = 1.0f;                          // of the way to the wanted position that walls leave
  float m_Room = std::numeric_limits<float>::max();  // between the orbit's centre and the camera
  bool m_IgnoresTargetOrientation = true;
};

// The orbit for a head-mounted display: the player's head looks up and down, so the stick only chooses among heights.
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
