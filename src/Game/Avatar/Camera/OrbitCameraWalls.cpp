#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>
#include <cmath>

// Queries

static const NxScene* GetPhysicsScene()
{
  return vPhysXModule::Get() ? vPhysXModule::Get()->GetNxScene() : nullptr;
}

static constexpr NxQueryFilter kCameraFilter{.mask = kCollisionMask_Camera};

// Returns the fraction of the motion that a sphere can move before it hits something.
static float CameraSweepFraction(const hkvVec3& start, const hkvVec3& motion, float radius)
{
  return GetPhysicsScene()->linearSphereSweep({start, radius}, motion, kCameraFilter);
}

static bool IsSphereFree(const hkvVec3& center, float radius)
{
  return GetPhysicsScene()->overlapSphereShapes({center, radius}, kCameraFilter) == 0;
}

// Returns the distance from the camera to the corners of the near planes of all views, plus a margin.
static float ComputeNearPlaneRadius()
{
  constexpr float kSpace = 5.0f;
  float radius = 0.0f;
  const VisContextCamera_cl* camera = GetMainCamera();
  if (!camera || !GetVaelApp())
    return kSpace;
  for (const InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
  {
    float nearPlane = 0.0f, farPlane = 0.0f, fovX = 0.0f, fovY = 0.0f;
    node->GetClipPlanes(nearPlane, farPlane);
    node->GetFinalFieldOfView(fovX, fovY);
    const float x = std::tan(fovX / 2.0f / kDegreesPerRadian);
    const float y = std::tan(fovY / 2.0f / kDegreesPerRadian);
    const float eyeOffset = node->GetViewContext()->GetCamera()->GetPosition().GetDistanceTo(camera->GetPosition());
    radius = std::max(radius, eyeOffset + nearPlane * std::sqrt(x * x + 1.0f + y * y));
  }
  return std::clamp(radius + kSpace, 1.0f, 100.0f);
}

// Probes three directions around that of the motion. Returns the vector away from the nearest wall that gives a sphere
// of the radius the missing space, or zero if nothing is in the way.
static hkvVec3 FindWayFromWalls(const hkvVec3& start, const hkvVec3& motion, float radius, float missingSpace)
{
  constexpr float kForward = 0.8164966f;  // makes the probes unit vectors
  constexpr float kSideways = 0.8660254f;
  const float length = missingSpace * 2.0f;
  const hkvVec3 forward = motion.GetNormalized() * kForward;
  const hkvVec3 side = forward.Cross({1, 0, 0}).IsZero(1e-5f) ? hkvVec3(0, 1, 0) : hkvVec3(1, 0, 0);
  const hkvVec3 across = forward.Cross(side).GetNormalized();
  const hkvVec3 third = across.Cross(forward) * (kSideways / 3.0f);
  float nearest = 1.0f;
  hkvVec3 way;
  for (const hkvVec3& probe :
       {forward + across * 0.5f + third, forward - across * 0.5f + third, forward - third * 2.0f})
  {
    const float fraction = CameraSweepFraction(start, probe * length, radius);
    if (fraction >= nearest)
      continue;
    nearest = fraction;
    way = probe * -std::max(missingSpace - length * fraction, 0.0f);
  }
  return way;
}

// Makes room for a sphere around the start of the motion. Pushes the start away from the walls ahead, or makes the
// sphere smaller if there is no room.
static void AvoidCollision(hkvVec3& start, const hkvVec3& motion, float& radius, int depth)
{
  constexpr float kLeastRadius = 25.0f;
  if (radius < kLeastRadius || IsSphereFree(start, radius))
    return;
  float freeRadius = kLeastRadius, blockedRadius = radius;
  for (int i = 0; i < 5; ++i)
  {
    const float middle = (freeRadius + blockedRadius) / 2.0f;
    (IsSphereFree(start, middle) ? freeRadius : blockedRadius) = middle;
  }
  const hkvVec3 push = depth > 0 ? FindWayFromWalls(start, motion, freeRadius, radius - freeRadius) : hkvVec3();
  if (push.IsZero())
  {
    radius = freeRadius;
    return;
  }
  start += push;
  AvoidCollision(start, motion, radius, depth - 1);
}

// The camera stands in front of the first wall on the straight way from the point that it circles.
void OrbitCameraMode::StayOutOfWalls()
{
  if (!GetPhysicsScene())
    return;
  SnapToTarget();
  float radius = ComputeNearPlaneRadius();
  hkvVec3 start = GetOrbitCenter(m_Offset);
  const hkvVec3 motion = m_CameraPosition - start;
  AvoidCollision(start, motion, radius, 3);
  m_CameraPosition = start + motion * CameraSweepFraction(start, motion, radius);
}
