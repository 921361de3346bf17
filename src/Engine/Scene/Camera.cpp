/*
 * Lets an entity steer the main camera by mouse and keyboard, and describes camera positions with
 * their lens settings. The flying entity takes the main camera as its child in InitFunction, so
 * moving the entity in ThinkFunction moves the view along. Turn runs before Fly, so that Fly
 * follows the direction just set. DeInitFunction releases the camera. Camera positions switch off
 * their frame passes; their values come from variables or an archive.
 */
#include "Engine/Scene/Camera.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/RenderContext.h"

#include <algorithm>

V_DEFINE_CLASS(VisMouseCamera_cl, VisBaseEntity_cl, Vision::EngineModule);
V_DEFINE_CLASS(CameraPositionEntity, VisBaseEntity_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(CameraPositionEntity, CameraPositionEntity_BuildVarList, "Camera position");

constexpr float kFlySpeed = 400.0f;  // cm a second
constexpr float kFastFactor = 5.0f;
constexpr float kDegreesPerCount = 0.1f;  // degrees for each count of the mouse
constexpr float kSteepestPitch = 89.0f;

VisContextCamera_cl* GetMainCamera()
{
  const VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext();
  VisContextCamera_cl* camera = context ? context->GetCamera() : nullptr;
  auto* aboveHead = camera ? VCast<VisContextCamera_cl>(camera->GetParent()) : nullptr;
  return aboveHead ? aboveHead : camera;
}

// Free camera

void VisMouseCamera_cl::InitFunction()
{
  VisBaseEntity_cl::InitFunction();
  if (VisContextCamera_cl* camera = GetMainCamera())
  {
    camera->AttachToParent(this);
    // The local transformation is relative to the new parent, so resetting it after attaching puts
    // the camera exactly at this entity.
    camera->ResetLocalTransformation();
  }
}

void VisMouseCamera_cl::DeInitFunction()
{
  VisContextCamera_cl* camera = GetMainCamera();
  // Another object may have taken the camera since InitFunction, and then it must stay there.
  if (camera && camera->GetParent() == this)
    camera->DetachFromParent();
  VisBaseEntity_cl::DeInitFunction();
}

void VisMouseCamera_cl::ThinkFunction()
{
  Turn();
  Fly();
}

void VisMouseCamera_cl::Turn()
{
  float right = 0.0f;
  float down = 0.0f;
  VInput::GetMouseDelta(right, down);
  if (right == 0.0f && down == 0.0f)
    return;
  const hkvVec3 orientation = GetOrientation();
  // At a pitch of 85, a delta of 100 counts adds 10 degrees, and the sum of 95 is cut to 89.
  // Stopping short of 90 keeps the view from tipping over.
  const float pitch = std::clamp(orientation.y + down * kDegreesPerCount, -kSteepestPitch, kSteepestPitch);
  SetOrientation({orientation.x - right * kDegreesPerCount, pitch, 0.0f});
}

void VisMouseCamera_cl::Fly()
{
  const auto getAxis = [](int more, int less) {
    return static_cast<float>(VInput::IsKeyDown(more)) - static_cast<float>(VInput::IsKeyDown(less));
  };
  const hkvVec3 way = GetRotationMatrix() * hkvVec3(getAxis('W', 'S'), getAxis('A', 'D'), 0.0f);
  const float speed = kFlySpeed * (VInput::IsKeyDown(kKey_LShift) ? kFastFactor : 1.0f);
  const float distance = speed * Vision::GetTimer()->GetUnslowedTimeDifference();
  // E and Q are added after the rotation, so they act along the world's z axis at any pitch.
  // Normalizing makes W and A together, a vector of length 1.41, as fast as W alone.
  IncPosition((way + hkvVec3(0.0f, 0.0f, getAxis('E', 'Q'))).GetNormalized() * distance);
}

// Camera positions

CameraPositionEntity::CameraPositionEntity()
{
  SetPreThinkFunctionStatus(false);
  SetThinkFunctionStatus(false);
}

void CameraPositionEntity::CameraPositionEntity_BuildVarList(VARIABLE_LIST& list)
{
  VisBaseEntity_BuildVarList(list);
  list.Add<&CameraPositionEntity::m_FovX>("FovX", "0", "Horizontal field of view in degrees; 0 for 90");
  list.Add<&CameraPositionEntity::m_FocusPoint>("FocusPoint", "0", "Distance of what is sharp");
  list.Add<&CameraPositionEntity::m_FocusDepth>("FocusDepth", "0", "Depth of what is sharp");
}

void CameraPositionEntity::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  archive.Exchange(m_FovX, m_FocusPoint, m_FocusDepth);
}
