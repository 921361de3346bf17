#pragma once

#include <cstdint>
#include <optional>

// Pipeline states as plain values. Changes are sent to the GPU with the next draw call.

enum class VBlendFactor : uint8_t
{
  Zero = 1,
  One = 2,
  SourceColor = 3,
  InverseSourceColor = 4,
  SourceAlpha = 5,
  InverseSourceAlpha = 6,
  TargetAlpha = 7,
  InverseTargetAlpha = 8,
  TargetColor = 9,
  InverseTargetColor = 10,
  SecondSourceColor = 16,  // dual-source blending, which allows only one target
  InverseSecondSourceColor = 17
};

enum class VComparison : uint8_t
{
  Never = 1,
  Less = 2,
  Equal = 3,
  LessEqual = 4,
  Greater = 5,
  NotEqual = 6,
  GreaterEqual = 7,
  Always = 8
};

enum class VStencilOperation : uint8_t
{
  Keep = 1,
  Zero = 2,
  Replace = 3,
  Increment = 4,
  Decrement = 5
};

enum class VCulling : uint8_t
{
  None = 1,
  Clockwise = 2,        // winding in screen space; culls front faces
  CounterClockwise = 3  // culls back faces
};

struct VBlendState
{
  bool isEnabled = false;  // if false, the output replaces the target
  VBlendFactor source = VBlendFactor::One;
  VBlendFactor target = VBlendFactor::Zero;
  VBlendFactor sourceAlpha = VBlendFactor::One;
  VBlendFactor targetAlpha = VBlendFactor::Zero;
  uint8_t writtenTargets = 0x0f;  // a bit for each colour target
  bool operator==(const VBlendState&) const = default;
};

struct VRasterizerState
{
  VCulling culling = VCulling::CounterClockwise;
  float depthBias = 0.0f;  // fraction of the depth range
  float slopeScaledDepthBias = 0.0f;
  bool operator==(const VRasterizerState&) const = default;
};

struct VDepthStencilState
{
  bool depthTest = true;
  bool depthWrite = true;
  VComparison depthComparison = VComparison::LessEqual;
  bool stencilTest = false;
  uint8_t stencilReference = 0;
  uint8_t stencilReadMask = 0xff;
  uint8_t stencilWriteMask = 0xff;
  VComparison stencilComparison = VComparison::Always;  // applies to both faces
  VStencilOperation stencilPass = VStencilOperation::Keep;
  VStencilOperation stencilDepthFail = VStencilOperation::Keep;
  VStencilOperation stencilFail = VStencilOperation::Keep;
  bool operator==(const VDepthStencilState&) const = default;
};

enum class VTextureFilter : uint8_t
{
  Nearest = 0,
  Bilinear = 1,   // uses the nearest mip level
  Trilinear = 2,  // also blends between mip levels
  Anisotropic = 3,
  Default = 4  // the filter from the graphics settings
};

enum class VTextureAddress : uint8_t
{
  Repeat = 1,
  Mirror = 2,
  Clamp = 3
};

struct VSamplerState
{
  VTextureFilter filter = VTextureFilter::Default;
  VTextureAddress address = VTextureAddress::Repeat;
  bool readsSrgb = false;  // decodes sRGB to linear
  uint8_t anisotropy = 0;  // 0 uses the graphics settings
  bool operator==(const VSamplerState&) const = default;
};
inline constexpr VSamplerState kNearestClamped{VTextureFilter::Nearest, VTextureAddress::Clamp};    // group 2
inline constexpr VSamplerState kNearestRepeated{VTextureFilter::Nearest, VTextureAddress::Repeat};  // group 3
inline constexpr VSamplerState kLinearClamped{VTextureFilter::Bilinear, VTextureAddress::Clamp};

// Render state that a surface supplies to passes which ask for it.
struct VSurfaceState
{
  int transparency = 0;  // see GetDefaultBlendState
  bool isDoubleSided = false;
  bool writesDepth = true;
};

struct VPixelRectangle  // origin top left
{
  int x = 0;
  int y = 0;
  int width = 0;
  int height = 0;
  bool operator==(const VPixelRectangle&) const = default;
};

// Global overrides that apply to all draw calls until they are changed.
class VisRenderStates_cl
{
public:
  // Overrides the passes' own state; null ends the override.
  static void SetDepthStencilState(const VDepthStencilState* state);
  static void SetDepthBias(float bias);    // added to each pass's own bias
  static void SetSrgbWrite(bool enabled);  // converts to sRGB when writing to Color32 targets
  static void SetScissor(const std::optional<VPixelRectangle>& area);  // nullopt disables the scissor test

  // The texture filter from the graphics settings, used by samplers set to Default.
  static void SetDefaultFilter(VTextureFilter filter, int anisotropy);
  static VTextureFilter GetDefaultFilter();
  static int GetMaximumAnisotropy();
};

// The blend states of the transparency types of surfaces: 0 none, 1 multiplicative, 2 alpha, 3 additive, 4 alpha test,
// 5 add_modulate, 6 additive_noalpha, 7 nocolorwrite, 8 modulate2x, 9 subtractive, 10 premultipliedalpha, 11 and 12
// alpha of particles, 15 alpha without test. Passes that use the surface's blend state take it from the active set.
class QxRenderLoopHelper
{
public:
  static constexpr int kTransparencyTypes = 16;
  // The target's alpha accumulates the share of the scene that stays visible.
  static void SetDefaultBlendStateOffscreen();
  static void SetDefaultBlendStateOriginal();
  static const VBlendState& GetDefaultBlendState(int transparency);  // state from the active set
  static const VBlendState& GetOriginalBlendState(int transparency);
  static void BuildDefaultBlendStates() {}  // does nothing, because the states are constants
};
