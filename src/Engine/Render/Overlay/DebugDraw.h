#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

// Shapes of this frame in the world, seen by the main camera. Those with the depth test are hidden by what stands in
// front of them, the others lie over everything.
class VDebugDraw
{
public:
  static void Line(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest, float width = 1.0f);
  static void Triangle(const hkvVec3& a, const hkvVec3& b, const hkvVec3& c, VColorRef color, bool depthTest);
  // Faces the camera at a fixed size, its first line in the middle of the position.
  static void Text(const hkvVec3& position, std::string_view text, VColorRef color, bool depthTest = false);

  // Draw these shapes over the current target's picture, then forget them: first those with the depth test, which go by
  // the depth of the scene's renderer node where one is being drawn, then the others with those of DebugDraw2D.
  static void DrawInScene();
  static void DrawOverScene();
  // A node that draws them leaves them for the other eye. Draw ends the frame: it draws what no node has drawn.
  static void Draw();
};

// Flat shapes of this frame in pixels, origin top left, over those of the world. May be called at any time.
class DebugDraw2D
{
public:
  static constexpr float kTextSize = 14.0f;  // pixels

  static void Line(float x1, float y1, float x2, float y2, VColorRef color, float width = 1.0f);
  static void Rectangle(float x, float y, float width, float height, VColorRef color);
  static void Text(float x, float y, std::string_view text, VColorRef color, float size = kTextSize);
};
