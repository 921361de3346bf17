#pragma once

#include "Engine/Base/Color.h"
#include "Engine/Base/VString.h"
#include "Engine/Base/Vector.h"

// Shapes of this frame in the world, seen by the main camera. Those with the depth test are hidden by what stands in
// front of them, the others lie over everything.
class VDebugDraw
{
public:
  static void Line(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest, float width = 1.0f);
  static void Triangle(const hkvVec3& a, const hkvVec3& b, const hkvVec3& c, VColorRef color, bool depthTest);
  static void Text(const hkvVec3& position, std::string_view text, VColorRef color);  // faces the camera, fixed size
  static void Draw();                                                                 // draws and forgets them
};
