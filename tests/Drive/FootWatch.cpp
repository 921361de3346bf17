/*
 * Counts the frames in which a figure's feet float, sink or slide. The single instance registers
 * for the callback at the end of the scene update when Get() first creates it. Each callback then
 * compares both toe bones with the static geometry and with their places one frame before. Start
 * chooses the figure and clears the counts; Report prints them and lets the count go on. Without a
 * figure, the callback returns at once.
 */
#include "tests/Drive/FootWatch.h"

#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Console/ConsoleRecord.h"

// Returns the distance of the sole from the ground. It is negative when the ball of the foot is in the ground.
static float MeasureSoleGap(const hkvVec3& ball)
{
  constexpr float kBallHeight = 2.0f;
  constexpr hkvVec3 kReach(0.0f, 0.0f, 50.0f);
  // The ray begins 50 above the ball, so it also finds ground into which the foot has sunk. With
  // the ball at z 11 and the ground at 10, the gap is 11 - 2 - 10 = -1.
  const auto hit =
      vPhysXModule::Get()->GetNxScene()->raycastClosestShape(ball + kReach, ball - kReach, {.staticOnly = true});
  return hit ? ball.z - kBallHeight - hit->point.z : kReach.z;
}

FootWatch& FootWatch::Get()
{
  static FootWatch watch;
  return watch;
}

FootWatch::FootWatch()
{
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
}

void FootWatch::Start(GrannyEntity& figure)
{
  figure.m_IsAlwaysVisible = true;  // an invisible figure has no pose
  m_Figure = &figure;
  m_LastBalls = {figure.GetBonePosition(BONE_LEFT_TOE), figure.GetBonePosition(BONE_RIGHT_TOE)};
  m_WereOnGround = {};
  m_Frames = m_UnsupportedFrames = m_SunkenFrames = m_DraggedFrames = 0;
}

void FootWatch::Report() const
{
  ConsolePrint("feet in %d frames: %d unsupported, %d sunken, %d dragged", m_Frames, m_UnsupportedFrames,
               m_SunkenFrames, m_DraggedFrames);
}

void FootWatch::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  constexpr float kLargestGap = 3.0f;   // cm
  constexpr float kLargestSlip = 1.0f;  // cm in a frame
  constexpr float kShortestDrag = 12.0f;
  if (!m_Figure)
    return;
  bool isSupported = false;
  bool isSunken = false;
  bool isDragged = false;
  for (size_t side = 0; side < m_LastBalls.size(); ++side)
  {
    const hkvVec3 ball = m_Figure->GetBonePosition(side == 0 ? BONE_LEFT_TOE : BONE_RIGHT_TOE);
    const float gap = MeasureSoleGap(ball);
    const float slip = ball.GetDistanceTo(std::exchange(m_LastBalls[side], ball));
    const bool isOnGround = gap < kLargestGap;
    const bool wasOnGround = std::exchange(m_WereOnGround[side], isOnGround);
    // A slip of 5 on the ground is neither support nor a drag.
    isSupported |= isOnGround && slip < kLargestSlip;
    isDragged |= isOnGround && wasOnGround && slip > kShortestDrag;
    isSunken |= gap < -kLargestGap;
  }
  ++m_Frames;
  m_UnsupportedFrames += !isSupported;
  m_SunkenFrames += isSunken;
  m_DraggedFrames += isDragged;
}
