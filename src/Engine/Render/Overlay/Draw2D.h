#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <span>

class VCompiledShaderPass;
class VTextureObject;
struct VSimpleVertex;

// 2D drawing into the current target, in pixels from the top left, alpha-blended in call order. All calls must be
// between Begin and End.
class VDraw2D
{
public:
  static void Begin();
  static void End();

  static void Rectangle(float x, float y, float width, float height, VColorRef color);
  static void Line(float x1, float y1, float x2, float y2, VColorRef color, float width = 1.0f);
  static void Picture(const VTextureObject* texture, float x, float y, float width, float height,
                      hkvVec2 uvMin = {0, 0}, hkvVec2 uvMax = {1, 1}, VColorRef color = {255, 255, 255});

  // Draws triangles given in pixels. The pass must convert pixels to clip coordinates.
  static void Triangles(std::span<const VSimpleVertex> corners, VTextureObject* texture, VCompiledShaderPass& pass);

  // Draws UTF-8 text, which may contain line breaks, in the engine's monospaced font. Returns the x after the last
  // glyph.
  static float Text(float x, float y, std::string_view text, VColorRef color = {255, 255, 255}, float size = 14.0f);
  static float GetTextWidth(std::string_view text, float size = 14.0f);  // of its widest line
  static float GetLineHeight(float size = 14.0f);

  static void SetClipRectangle(float x, float y, float width, float height);
  static void ResetClipRectangle();
};

// Lines of debug text shown over the current frame.
class VisMessage_cl
{
public:
  static void Print(int fontIndex, int x, int y, const char* format, ...) V_PRINTF(4, 5);
  static void Print(int fontIndex, int x, int y, VColorRef color, const char* format, ...) V_PRINTF(5, 6);
  static int GetMaxLines();
  static void SetMaxLines(int count);  // further lines of a frame are dropped
  static void Draw();                  // draws the lines and clears them
};
