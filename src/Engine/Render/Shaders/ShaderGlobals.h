#pragma once

#include "Engine/Base/Math/Matrix.h"

#include <array>

class VisRenderContext_cl;

// Values that every shader can read without declaring them. Their GLSL names are given in quotes.
class VShaderGlobals
{
public:
  // The view, set before its first draw: "View", "ViewProjection", "EyePosition", "ContextSize" (w, h, 1/w, 1/h) and
  // "ContextClipPlanes" (near, far, 1/(far - near), 0)
  static void SetView(const VisRenderContext_cl& context);
  // Replaces the matrices, but keeps the size of the target.
  static void SetView(const hkvMat4& worldToView, const hkvMat4& projection);

  // The scene
  static void SetTime(float seconds);                                               // "GlobalTime".x
  static void SetAmbientColor(const hkvVec3& color);                                // "GlobalAmbient"
  static void SetFog(const hkvVec3& color, float start, float end, float density);  // "FogColor"; "FogRange" (start,
                                                                                    // end, 1/(end - start), density)
  static void SetLightingBufferSize(int width, int height);                         // "LightingBufferSize", as above
  // "SeenPoint" is the end of the line of sight that "GivesWay" surfaces leave free; its w is 0 without one.
  static void SetSeenPoint(const hkvVec3* point);

  // Per-object values, kept until they are set again
  static void SetWorldMatrix(const hkvMat4& matrix);                     // "World"
  static void SetFadeAlpha(float opacity);                               // "FadeAlpha".x, initially 1
  static void SetLightGridColors(const std::array<hkvVec3, 6>& colors);  // "LightGridColors"[6]
};
