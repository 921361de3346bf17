#pragma once

#include "Tools/Motion/Baking.h"

namespace Motion
{
// The worst value of a measurement in a clip.
struct Peak
{
  float value = 0.0f;
  float seconds = 0.0f;
  int bone = 0;
};

// Measurements of the baked frames, interpolated like in the engine.
struct Measurements
{
  Peak slip;     // cm between a standing sole and its place
  Peak knee;     // degrees of bend
  Peak elbow;    // degrees of bend
  Peak jerk;     // change of a bone's speed from one frame to the next, in degrees a frame
  Peak loopGap;  // degrees between the first and the last frame of a loop
  Peak grip;     // cm between a palm and its place on the partner
  Peak clash;    // cm by which the partners' bodies overlap
  Peak sunk;     // cm by which the feet of the victim's ragdoll begin in the floor
  GrannyRootMotion rootMotion;
};

Measurements Measure(const BakedClip& baked);
std::string FormatMeasurements(const Clip& clip, const Measurements& measurements);  // returns one line of text
bool CheckMeasurements(const Clip& clip, const Measurements& measurements);  // warns about each limit that is exceeded
}
