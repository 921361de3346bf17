/*
 * Turns wishes in world space, such as a way to walk or a point to look at, into control values
 * injected for the pad or for keys and mouse. The selected device is shared by all these functions
 * and looked up at each call, so a control pressed on one device has to be released before the
 * other is selected, which is why Take releases first. Directions are projected onto the camera's
 * axes, so Push has to be called again when the camera turns.
 */
#include "tests/Drive/PlayerHands.h"

#include "Engine/Media/Input/Input.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>

namespace PlayerHands
{
static Device s_Device = Device::Pad;

struct CommandControls
{
  const char* pad;
  const char* keysAndMouse;
};

// The value of a Command is its index here, so the rows must stay in the order of the enumerators.
static constexpr CommandControls kControls[] = {
    {"CT_PAD_A", "CT_MOUSE_LEFT_BUTTON"},                // Use
    {"CT_PAD_RIGHT_SHOULDER", "CT_MOUSE_RIGHT_BUTTON"},  // Leap
    {"CT_PAD_LEFT_TRIGGER", "CT_KB_SPACE"},              // Cover
    {"CT_PAD_LEFT_SHOULDER", "CT_KB_E"},                 // Drag
    {"CT_PAD_LEFT_THUMB", "CT_KB_LCTRL"},                // Sneak
    {"CT_PAD_X", "CT_KB_Q"},                             // Skill
};

static void SetControl(const char* name, float value)
{
  VInput::InjectControl(GetControlCode(name), value);
}

static void SetControl(Command command, float value)
{
  const CommandControls& controls = kControls[static_cast<int>(command)];
  SetControl(s_Device == Device::Pad ? controls.pad : controls.keysAndMouse, value);
}

void Take(Device device)
{
  // Push and Release write to the selected device, so they must run before s_Device changes. With
  // a strength of 0, Push doesn't read the empty direction.
  Push({}, 0.0f);
  for (int command = 0; command < static_cast<int>(std::size(kControls)); ++command)
    Release(static_cast<Command>(command));
  s_Device = device;
}

Device GetDevice()
{
  return s_Device;
}

void Press(Command command)
{
  SetControl(command, 1.0f);
}

void Release(Command command)
{
  SetControl(command, 0.0f);
}

// Walking

static void PushKeys(float right, float ahead, float strength)
{
  // A unit direction 30 degrees to the right gives right 0.5 and ahead 0.87, which holds W and D.
  // At 20 degrees right is 0.34, and W is held alone.
  constexpr float kHalfStep = 0.38f;  // sine of 22.5 degrees, because four keys make eight directions
  constexpr float kRunning = 0.8f;
  SetControl("CT_KB_W", ahead > kHalfStep);
  SetControl("CT_KB_S", ahead < -kHalfStep);
  SetControl("CT_KB_D", right > kHalfStep);
  SetControl("CT_KB_A", right < -kHalfStep);
  SetControl("CT_KB_LSHIFT", strength >= kRunning);
}

void Push(const hkvVec3& direction, float strength)
{
  // The dot products are the shares along the camera's right and ahead, provided that the
  // direction has length 1.
  const float right = strength > 0.0f ? direction.Dot(Avatar::GetCameraRelativeMove(1.0f, 0.0f)) : 0.0f;
  const float ahead = strength > 0.0f ? direction.Dot(Avatar::GetCameraRelativeMove(0.0f, 1.0f)) : 0.0f;
  if (s_Device == Device::KeysAndMouse)
    return PushKeys(right, ahead, strength);
  SetControl("CT_PAD_LEFT_STICK_X", right * strength);
  SetControl("CT_PAD_LEFT_STICK_Y", ahead * strength);
}

// Looking

static constexpr float kTolerance = 1.0f;

static void TurnStick(const char* axis, float angle)
{
  constexpr float kFullPushAngle = 40.0f;
  const float deadZone = GetControlDeadZone(GetControlCode(axis));
  const float share = std::min(std::abs(angle) / kFullPushAngle, 1.0f);
  // The push starts just beyond the dead zone, so that small angles still move the camera. With a
  // dead zone of 0.2, 20 degrees give 0.25 + 0.75 * 0.5 = 0.625, and 40 degrees or more give 1.
  const float push = deadZone + 0.05f + (0.95f - deadZone) * share;
  SetControl(axis, std::abs(angle) < kTolerance ? 0.0f : std::copysign(push, angle));
}

bool LookAt(const hkvVec3& point)
{
  constexpr float kCountsPerDegree = 3.0f;  // fewer than necessary, because the camera follows the mouse with a delay
  const VisObject3D_cl* camera = GetMainCamera();
  const hkvVec3 wanted = point - camera->GetPosition();
  const float right = GetYawBetween(wanted, camera->GetDirection());
  const float down = GetPitch(wanted) - GetPitch(camera->GetDirection());
  const bool isThere = std::abs(right) < kTolerance && std::abs(down) < kTolerance;
  // The pad is written even when the point is reached, because the stick has to go back to 0. The
  // mouse gets single movements and simply stops.
  if (s_Device == Device::Pad)
  {
    TurnStick("CT_PAD_RIGHT_STICK_X", right);
    TurnStick("CT_PAD_RIGHT_STICK_Y", -down);
  }
  else if (!isThere)
    VInput::InjectMouseMove(right * kCountsPerDegree, down * kCountsPerDegree);
  return isThere;
}

void Turn(float right, float down)
{
  constexpr float kFastest = 90.0f;  // pixels
  if (s_Device == Device::KeysAndMouse)
    return VInput::InjectMouseMove(right * kFastest, down * kFastest);
  SetControl("CT_PAD_RIGHT_STICK_X", right);
  SetControl("CT_PAD_RIGHT_STICK_Y", -down);
}

void StopLooking()
{
  if (s_Device != Device::Pad)
    return;
  SetControl("CT_PAD_RIGHT_STICK_X", 0.0f);
  SetControl("CT_PAD_RIGHT_STICK_Y", 0.0f);
}
}
