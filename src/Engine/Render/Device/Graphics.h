#pragma once

// OpenGL for the .cpp files of this folder only.
#include "Engine/Render/RenderState.h"

#include <cstdint>
#include <optional>

#include <epoxy/gl.h>

class VTextureObject;

// How the next triangles meet the target. By default they replace what is there, in any depth.
struct VGraphicsState
{
  using Rectangle = VPixelRectangle;

  VBlendState blend;
  VRasterizerState rasterizer{.culling = VCulling::None};
  VDepthStencilState depthStencil{.depthTest = false, .depthWrite = false};
  bool writesSrgb = false;  // encodes colours for sRGB targets; else they are stored as they are
  std::optional<Rectangle> clip;
  bool operator==(const VGraphicsState&) const = default;
};

// The OpenGL context of the window. The rules that hold for everything drawn: row 0 of a picture is its top, depth
// runs from 0 near to 1 far.
class VGraphics
{
public:
  static bool Initialize();  // with the new context current
  static void DeInitialize();
  static bool IsReady();       // false once the context is gone, and with it every OpenGL object
  static int GetGeneration();  // counts contexts: objects of an earlier one are gone

  static void SetState(const VGraphicsState& state);     // sends what differs from the last one
  static void ApplyGlobalStates(VGraphicsState& state);  // those of VisRenderStates_cl
  static void UseProgram(GLuint program);
  static bool HasClipControl();  // without it vertex shaders turn the picture themselves
  static bool IsSoftware();      // the processor does all the work
  static bool HasCopyImage();    // copies between textures without drawing
  static bool HasDebugGroups();  // names for what is drawn
  static int GetMaxTextureSize();

  // What shaders read. Only differences to the last bindings are sent.
  static constexpr int kTextureUnits = 32;
  static constexpr int kChangingUnit = kTextureUnits;  // where textures are bound to be written
  static void BindTexture(int unit, GLenum target, GLuint texture);
  static void BindSampler(int unit, GLuint sampler);
  static GLuint GetSampler(const VSamplerState& state);
  static void ForgetTexture(GLuint texture);  // when it is deleted

  static void BindForReading(const VTextureObject& texture);  // source of the next copies and reads of pixels
  static int GetMessageCount();                               // errors and warnings of the driver
};
