#pragma once

#include "Engine/Base/Math/Vector.h"

// Controls the avatar like a player. Directions and positions are in world space, although the controls work relative
// to the camera.
namespace PlayerHands
{
enum class Device
{
  Pad,
  KeysAndMouse
};

// Commands of the game, each with a control on both devices.
enum class Command
{
  Use,  // also takes a guard down, and drains him if held
  Leap,
  Cover,
  Drag,
  Sneak,  // switches between sneaking and walking
  Skill   // uses the selected skill
};

void Take(Device device);  // selects the device and releases all controls; at first the pad is selected
Device GetDevice();

void Push(const hkvVec3& direction, float strength);  // walks below 0.8, runs above; 0 releases the controls
bool LookAt(const hkvVec3& point);   // turns the camera for one frame; true once the point is in the centre
void Turn(float right, float down);  // the camera, for one frame; 1 is the fastest
void StopLooking();
void Press(Command command);
void Release(Command command);
}
