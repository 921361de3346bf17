#pragma once

#include "Engine/Base/Math/Vector.h"

// How a scripted player holds the controls. Directions and places are those of the world, although the controls work
// relative to the camera.
namespace PlayerHands
{
enum class Device
{
  Pad,
  KeysAndMouse
};

// Some of the game's commands, with the control that each device has for it.
enum class Command
{
  Use,  // also takes down and, held behind somebody, drains
  Leap,
  Cover,
  Drag,
  Sneak,  // toggles
  Skill   // the one in hand
};

void Take(Device device);  // lets go of everything; a pad at first

void Push(const hkvVec3& direction, float strength);  // walks below 0.8, runs above; 0 lets go
bool LookAt(const hkvVec3& point);  // turns the camera for one frame; true once the point is in the middle
void StopLooking();
void Press(Command command);
void Release(Command command);
}
