#pragma once

// OpenGL state and helpers. Only the .cpp files of Engine/Render may include this header.
#include "Engine/Render/RenderState.h"

#include <cstdint>
#include <optional>

#include <epoxy/gl.h>

class VTextureObject;

// The pipeline state of a draw call. The default has no blending, no culling and no depth test.
struct VGraphicsState
{
  using Rectangle = VPixelRectangle;

  VBlendState blend;
  VRasterizerState rasterizer{.culling = VCulling::None};
  VDepthStencilState depthStencil{.depthTest = false, .depthWrite = false};
  bool writesSrgb = false;  // converts linear output to sRGB on write
  std::optional<Rectangle> clip;
  bool operator==(const VGraphicsState&) const = default;
};

// The window's OpenGL context. In every render target, row 0 is the top and depth runs from 0 (near) to 1 (far).
class VGraphics
{
public:
  static bool Initialize();  // the new context must be current
  static void DeInitialize();
  static bool IsReady();       // false once the context and all its objects are gone
  static int GetGeneration();  // increases with each new context; objects of earlier ones are invalid

  static void SetState(const VGraphicsState& state);     // sends only the changes to the driver
  static void ApplyGlobalStates(VGraphicsState& state);  // applies the overrides of VisRenderStates_cl
  static void UseProgram(GLuint program);
  static bool HasClipControl();  // without it, vertex shaders flip the image themselves
  static bool IsSoftware();      // the driver renders on the CPU
  static bool HasCopyImage();    // copies between textures without drawing
  static bool HasDebugGroups();  // can label draw calls for GPU debuggers
  static int GetMaxTextureSize();

  // Texture and sampler bindings. Redundant bindings are filtered out.
  static constexpr int kTextureUnits = 32;
  static constexpr int kChangingUnit = kTextureUnits;  // the unit used for uploads
  static void BindTexture(int unit, GLenum target, GLuint texture);
  static void BindSampler(int unit, GLuint sampler);
  static GLuint GetSampler(const VSamplerState& state);
  static void ForgetTexture(GLuint texture);  // call it when a texture is deleted

  static void BindForReading(const VTextureObject& texture);  // makes the texture the source of blits and read-backs
  static int GetMessageCount();                               // number of errors and warnings from the driver
};
