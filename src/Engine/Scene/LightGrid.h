#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"

// Ambient light for moving objects in a zone or scene: one RGB colour, from 0 to 1, for all positions and directions.
class VLightGrid_cl
{
public:
  explicit VLightGrid_cl(VColorRef ambient) : m_Color(hkvVec3(ambient.r, ambient.g, ambient.b) / 255.0f) {}

  // Returns the ambient light on a surface at a position.
  hkvVec3 EvaluateColorAtPosition(const hkvVec3& /*position*/, const hkvVec3& /*normal*/, int /*flags*/ = 1) const
  {
    return m_Color;
  }

private:
  hkvVec3 m_Color;
};
