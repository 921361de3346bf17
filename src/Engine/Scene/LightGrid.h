#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"

// The light that comes from everywhere, for what moves through a zone or a scene: one colour for all places and
// directions. Colours are red, green and blue, 0 to 1.
class VLightGrid_cl
{
public:
  explicit VLightGrid_cl(VColorRef ambient) : m_Color(hkvVec3(ambient.r, ambient.g, ambient.b) / 255.0f) {}

  // The light that falls on a surface at a place.
  hkvVec3 EvaluateColorAtPosition(const hkvVec3& /*position*/, const hkvVec3& /*normal*/, int /*flags*/ = 1) const
  {
    return m_Color;
  }

private:
  hkvVec3 m_Color;
};
