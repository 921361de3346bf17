#pragma once

#include "Tools/Motion/Baking.h"

namespace Motion
{
// The worst value of something over a clip.
struct Peak
{
  float value = 0.0f;
  float seconds = 0.0f;
  int bone = 0;
};

// Measured on the baked frames, interpolated as the engine does it.
struct Measurements
{
  Peak slip;     // cm between a standing sole and its place
  Peak knee;     // degrees of bend
  Peak elbow;    // degrees of bend
  Peak jerk;     // change of a bone's speed from one frame to the next, in degrees a frame
  Peak loopGap;  // degrees between the first and the last frame of a loop
  Peak grip;     // cm between a palm and its place on the partner
  Peak clash;    // cm that the partners' bodies are in each other
  GrannyRootMotion rootMotion;
};

Measurements Measure(const BakedClip& baked);
std::string FormatMeasurements(const Clip& clip, const Measurements& measurements);  // one line
bool CheckMeasurements(const Clip& clip, const Measurements& measurements);  // warns of each limit that is passed
}
