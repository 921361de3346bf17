#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

class ScreenMaskHandle;
struct BloomSettings;
struct CameraViewParameters;

// Effects that several visions share, and the values in which they differ.

// Makes everything glow, not only lamps.
struct VisionBloom
{
  float thresholdMax;
  float outputMin;
  float outputMax;
  float applyScale;
  hkvVec2 spare;

  void Apply(BloomSettings& settings) const;
};

// Sets a short focus distance, and a strong blur while the camera turns.
void SetVisionFocus(CameraViewParameters& parameters, float secondFocusDepth);

// A mask over the whole picture that distorts the scene with one of the "Contortion_" techniques.
struct WavingMask
{
  const char* technique;
  float maxSpeed;  // cycles per second
  float height;
  float size;  // size of the waves

  VSmartPtr<ScreenMaskHandle> Create() const;
};
