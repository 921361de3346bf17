#pragma once

#include "Engine/Base/Math/Matrix.h"

class VisLightSource_cl;

// A light's shader constants.
struct LightValues
{
  hkvVec4 color;           // multiplied by brightness and fade; w is 1
  hkvVec4 position;        // w is 1
  hkvVec4 radiusAndAngle;  // radius, 1 / radius, k = cosine of half the cone, 1 / (1 - k)
  hkvVec4 direction;       // w is 0
};
LightValues GetLightValues(const VisLightSource_cl& light, float fade);

// The pixels that a light can affect: a screen rectangle and a depth range.
struct LitRegion
{
  int left = 0;
  int top = 0;
  int right = 0;  // exclusive
  int bottom = 0;
  float nearest = 0.0f;
  float farthest = 0.0f;

  bool IsEmpty() const { return left >= right || top >= bottom || nearest >= farthest; }
  void Include(const LitRegion& other);  // neither region may be empty
  LitRegion GetIntersection(const LitRegion& other) const;
};

// The view for which lit regions are computed.
struct LitView
{
  hkvMat4 worldToCamera;  // x right, y down, z forward
  hkvVec2 upperLeft;      // corners of the image plane at distance 1
  hkvVec2 lowerRight;
  int width = 0;  // pixels
  int height = 0;

  LitRegion GetWholeRegion() const;
  LitRegion FindPointRegion(const LightValues& light) const;
  LitRegion FindSpotRegion(const LightValues& light) const;
};
