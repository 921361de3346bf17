#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

// World-space debug shapes for the current frame. Shapes without the depth test are drawn over everything.
class VDebugDraw
{
public:
  static void Line(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest, float width = 1.0f);
  static void Triangle(const hkvVec3& a, const hkvVec3& b, const hkvVec3& c, VColorRef color, bool depthTest);
  // Draws text of a fixed size that faces the camera, with its first line centred on the position.
  static void Text(const hkvVec3& position, std::string_view text, VColorRef color, bool depthTest = false);

  // These functions draw the queued shapes into the current target. DrawInScene draws the depth-tested shapes, with the
  // depth of the current renderer node if there is one. DrawOverScene draws the others, together with those of
  // DebugDraw2D. A renderer node keeps the shapes for the other eye.
  static void DrawInScene();
  static void DrawOverScene();
  // Ends the frame: draws the shapes that no node has drawn, and clears all.
  static void Draw();
};

// Screen-space debug shapes for the current frame, in pixels from the top left. May be called at any time.
class DebugDraw2D
{
public:
  static constexpr float kTextSize = 14.0f;  // pixels

  static void Line(float x1, float y1, float x2, float y2, VColorRef color, float width = 1.0f);
  static void Rectangle(float x, float y, float width, float height, VColorRef color);
  static void Text(float x, float y, std::string_view text, VColorRef color, float size = kTextSize);
};
