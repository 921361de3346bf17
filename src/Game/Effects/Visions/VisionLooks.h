#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

class ScreenMaskHandle;
struct BloomSettings;
struct CameraViewParameters;

// What the visions have in common, with the values in which they differ.

// Lets everything glow, not only lamps.
struct VisionBloom
{
  float thresholdMax;
  float outputMin;
  float outputMax;
  float applyScale;
  hkvVec2 spare;

  void Apply(BloomSettings& settings) const;
};

// A short-sighted camera that smears the picture as it turns.
void SetVisionFocus(CameraViewParameters& parameters, float secondFocusDepth);

// A picture-filling mask that distorts the scene behind it with one of the "Contortion_" techniques.
struct WavingMask
{
  const char* technique;
  float maxSpeed;  // cycles per second
  float height;
  float size;  // of the waves

  VSmartPtr<ScreenMaskHandle> Create() const;
};
