/*
 * Stands between the renderer and OpenGL, remembers what was last sent and skips calls that would
 * change nothing. Initialize needs a current context; it asks for the driver's features, sends a
 * complete default state and clears the records, so that both sides agree. From then on states,
 * programs, textures and samplers are compared with g_Graphics before they are sent. Code that
 * changes them by calling OpenGL directly makes the record wrong, and a later call may then be
 * skipped by mistake. Samplers are made on first use and kept in a table indexed by their packed
 * settings.
 */
#include "Engine/Render/Device/Graphics.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>
#include <atomic>
#include <string_view>

namespace
{
constexpr int kMaxLoggedMessages = 50;

struct TextureUnit
{
  // GL_NONE matches no real target, so the first bind of a unit is always sent, even for texture
  // 0.
  GLenum target = GL_NONE;
  GLuint texture = 0;
  GLuint sampler = 0;
};

constexpr size_t kSamplerCount = 1024;  // one for each value of GetSamplerIndex

struct
{
  bool isReady = false;
  // Rises with each successful Initialize and is never reset, so a number kept from earlier shows
  // that a new setup has happened since.
  int generation = 0;
  bool hasClipControl = false;
  bool hasCopyImage = false;
  bool isSoftware = false;
  bool hasDebugGroups = false;
  GLint maxTextureSize = 0;
  GLuint readFrameBuffer = 0;
  VGraphicsState state;
  GLuint program = 0;
  TextureUnit units[VGraphics::kTextureUnits];
  GLuint samplers[kSamplerCount] = {};
} g_Graphics;

std::atomic<int> g_MessageCount{0};  // atomic, because drivers may report from other threads

void APIENTRY OnDriverMessage(GLenum source, GLenum, GLuint id, GLenum severity, GLsizei, const GLchar* text,
                              const void*)
{
  // Compile errors are reported by the code that compiles the shader, with file and line.
  if (severity == GL_DEBUG_SEVERITY_NOTIFICATION || source == GL_DEBUG_SOURCE_SHADER_COMPILER)
    return;
  // Each call works with its own result of the increment, so exactly one of them sees 50 and
  // writes the closing note, even if several threads report at once.
  const int count = ++g_MessageCount;
  if (count <= kMaxLoggedMessages)
    VisError_cl::Warning("OpenGL message %u: %s", id, text);
  if (count == kMaxLoggedMessages)
    VisError_cl::Warning("OpenGL: further messages are only counted");
}

void ListenToDriver()
{
  if (!epoxy_has_gl_extension("GL_KHR_debug"))
    return;
  GLint flags = 0;
  glGetIntegerv(GL_CONTEXT_FLAGS, &flags);
  glEnable(GL_DEBUG_OUTPUT);
  // In a debug context, messages arrive inside the call that caused them, so a breakpoint in
  // OnDriverMessage shows the culprit on the stack. Those of low severity are off by default and
  // must be switched on.
  if (flags & GL_CONTEXT_FLAG_DEBUG_BIT)
  {
    glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
    glDebugMessageControl(GL_DONT_CARE, GL_DONT_CARE, GL_DEBUG_SEVERITY_LOW, 0, nullptr, GL_TRUE);
  }
  glDebugMessageCallback(OnDriverMessage, nullptr);
}

bool IsSoftwareDriver()
{
  const std::string_view name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  constexpr std::string_view kSoftware[] = {"llvmpipe", "softpipe"};
  // Searches for a part of the name, because the driver adds details such as its LLVM version.
  return std::ranges::any_of(kSoftware, [name](std::string_view each) { return name.find(each) != name.npos; });
}

// Only warns; Initialize goes on without these extensions.
void ReportMissingExtensions()
{
  constexpr std::pair<const char*, const char*> kExtensions[] = {
      {"GL_EXT_texture_sRGB_decode", "the picture will be far too dark"},
      {"GL_EXT_texture_compression_s3tc", "most textures will be missing"}};
  for (const auto& [name, consequence] : kExtensions)
    if (!epoxy_has_gl_extension(name))
      VisError_cl::Warning("The graphics driver lacks %s, so %s. Please update it.", name, consequence);
}

void SetEnabled(GLenum capability, bool enabled)
{
  if (enabled)
    glEnable(capability);
  else
    glDisable(capability);
}

GLenum GetFactor(VBlendFactor factor)
{
  switch (factor)
  {
    case VBlendFactor::Zero:
      return GL_ZERO;
    case VBlendFactor::One:
      return GL_ONE;
    case VBlendFactor::SourceColor:
      return GL_SRC_COLOR;
    case VBlendFactor::InverseSourceColor:
      return GL_ONE_MINUS_SRC_COLOR;
    case VBlendFactor::SourceAlpha:
      return GL_SRC_ALPHA;
    case VBlendFactor::InverseSourceAlpha:
      return GL_ONE_MINUS_SRC_ALPHA;
    case VBlendFactor::TargetAlpha:
      return GL_DST_ALPHA;
    case VBlendFactor::InverseTargetAlpha:
      return GL_ONE_MINUS_DST_ALPHA;
    case VBlendFactor::TargetColor:
      return GL_DST_COLOR;
    case VBlendFactor::InverseTargetColor:
      return GL_ONE_MINUS_DST_COLOR;
    case VBlendFactor::SecondSourceColor:
      return GL_SRC1_COLOR;
    case VBlendFactor::InverseSecondSourceColor:
      return GL_ONE_MINUS_SRC1_COLOR;
  }
  // Reached only by a number outside the enumeration.
  return GL_ONE;
}

// OpenGL's values are consecutive and in the same order as ours.
GLenum GetComparison(VComparison comparison)
{
  // Never gives GL_NEVER and the value after it GL_LESS, whatever number our enumeration starts
  // with.
  return GL_NEVER + static_cast<GLenum>(comparison) - static_cast<GLenum>(VComparison::Never);
}

GLenum GetOperation(VStencilOperation operation)
{
  // Must follow the order of VStencilOperation from Keep on. GL_INCR and GL_DECR stop at the ends
  // of the range instead of wrapping around.
  constexpr GLenum kOperations[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR};
  return kOperations[static_cast<int>(operation) - static_cast<int>(VStencilOperation::Keep)];
}

void SendBlend(const VBlendState& blend)
{
  SetEnabled(GL_BLEND, blend.isEnabled);
  // The driver must not keep dual-source factors: they forbid a second render target even while blending is off.
  const VBlendState& factors = blend.isEnabled ? blend : VBlendState();
  glBlendFuncSeparate(GetFactor(factors.source), GetFactor(factors.target), GetFactor(factors.sourceAlpha),
                      GetFactor(factors.targetAlpha));
}

void SendWrittenTargets(uint8_t targets)
{
  for (GLuint i = 0; i < 4; ++i)
  {
    // One bit for each target, with all four channels together: 5 (binary 0101) writes to targets
    // 0 and 2.
    const GLboolean isWritten = targets >> i & 1;
    glColorMaski(i, isWritten, isWritten, isWritten, isWritten);
  }
}

void SendRasterizer(const VRasterizerState& rasterizer)
{
  // The bias is a fraction of the depth range, but OpenGL counts in smallest depth steps. A bias
  // of 0.0001 becomes about 1678 steps.
  constexpr float kDepthSteps = 16777216.0f;  // 24 bits
  const bool hasBias = rasterizer.depthBias != 0.0f || rasterizer.slopeScaledDepthBias != 0.0f;
  SetEnabled(GL_POLYGON_OFFSET_FILL, hasBias);
  if (hasBias)
    glPolygonOffset(rasterizer.slopeScaledDepthBias, rasterizer.depthBias * kDepthSteps);
  // Initialize chooses the front winding to suit clip control, so the mapping here is the same
  // with and without it.
  SetEnabled(GL_CULL_FACE, rasterizer.culling != VCulling::None);
  if (rasterizer.culling != VCulling::None)
    glCullFace(rasterizer.culling == VCulling::Clockwise ? GL_FRONT : GL_BACK);
}

void SendDepthStencil(const VDepthStencilState& state)
{
  // OpenGL writes no depth while the depth test is disabled.
  SetEnabled(GL_DEPTH_TEST, state.depthTest || state.depthWrite);
  // With writing but no test, every pixel must pass, hence GL_ALWAYS.
  glDepthFunc(state.depthTest ? GetComparison(state.depthComparison) : GL_ALWAYS);
  glDepthMask(state.depthWrite);
  SetEnabled(GL_STENCIL_TEST, state.stencilTest);
  // Sent even without the stencil test, because the mask also limits what glClear does to the
  // stencil buffer.
  glStencilMask(state.stencilWriteMask);
  // The remaining values have no effect now. Switching the test on changes the state, so they are
  // sent then.
  if (!state.stencilTest)
    return;
  glStencilFunc(GetComparison(state.stencilComparison), state.stencilReference, state.stencilReadMask);
  glStencilOp(GetOperation(state.stencilFail), GetOperation(state.stencilDepthFail), GetOperation(state.stencilPass));
}

void SendClip(const std::optional<VGraphicsState::Rectangle>& clip)
{
  SetEnabled(GL_SCISSOR_TEST, clip.has_value());
  if (clip)
    glScissor(clip->x, clip->y, clip->width, clip->height);
}

// Packs filter, address, decoding and anisotropy into 10 bits.
size_t GetSamplerIndex(const VSamplerState& state)
{
  // Five bits hold at most 31; a larger number would lead past the end of the table. Filter 2,
  // address 1, decoding on and anisotropy 16 give 2 + 4 + 16 + 512 = 534.
  const size_t anisotropy = std::min<size_t>(state.anisotropy, 31);
  return static_cast<size_t>(state.filter) | static_cast<size_t>(state.address) << 2 | size_t(state.readsSrgb) << 4 |
         anisotropy << 5;
}

GLuint MakeSampler(const VSamplerState& state)
{
  // Indexed by the filter's value. The last two entries are equal, as anisotropic filtering is
  // trilinear filtering plus the anisotropy set below.
  constexpr GLint kMinFilters[] = {GL_NEAREST, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR,
                                   GL_LINEAR_MIPMAP_LINEAR};
  constexpr GLint kAddresses[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE};
  GLuint sampler = 0;
  glGenSamplers(1, &sampler);
  glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, kMinFilters[static_cast<int>(state.filter)]);
  glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, state.filter == VTextureFilter::Nearest ? GL_NEAREST : GL_LINEAR);
  for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
    glSamplerParameteri(sampler, axis, kAddresses[static_cast<int>(state.address)]);
  // Without the extension the sampler can't choose, and readsSrgb has no effect.
  if (epoxy_has_gl_extension("GL_EXT_texture_sRGB_decode"))
    glSamplerParameteri(sampler, GL_TEXTURE_SRGB_DECODE_EXT, state.readsSrgb ? GL_DECODE_EXT : GL_SKIP_DECODE_EXT);
  if (state.anisotropy > 1 && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
    glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT, state.anisotropy);
  return sampler;
}

// Compares nothing, because the recorded state may stem from an earlier context.
void SendAll(const VGraphicsState& state)
{
  SendBlend(state.blend);
  SendWrittenTargets(state.blend.writtenTargets);
  SendRasterizer(state.rasterizer);
  SendDepthStencil(state.depthStencil);
  SetEnabled(GL_FRAMEBUFFER_SRGB, state.writesSrgb);
  SendClip(state.clip);
  g_Graphics.state = state;
}
}

bool VGraphics::Initialize()
{
  // Sampler objects belong to the core since 3.3. A failure here leaves everything as it was.
  if (epoxy_gl_version() < 33)
    return false;
  // Comes before ListenToDriver, so that messages from the setup itself are counted.
  g_MessageCount = 0;
  ListenToDriver();
  ReportMissingExtensions();
  g_Graphics.hasClipControl = epoxy_gl_version() >= 45 || epoxy_has_gl_extension("GL_ARB_clip_control");
  g_Graphics.hasDebugGroups = epoxy_has_gl_extension("GL_KHR_debug");
  g_Graphics.isSoftware = IsSoftwareDriver();
  g_Graphics.hasCopyImage = epoxy_gl_version() >= 43 || epoxy_has_gl_extension("GL_ARB_copy_image");
  // Puts the origin at the top and lets depth in clip space run from 0 to w instead of from -w to
  // w. Projections must match, which is what HasClipControl is for.
  if (g_Graphics.hasClipControl)
    glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
  // Clip control turns the image upside down, which reverses the winding of the faces.
  glFrontFace(g_Graphics.hasClipControl ? GL_CW : GL_CCW);
  // Rows of pixels follow each other without padding. With OpenGL's default of 4, a row of three
  // RGB pixels would take 12 bytes instead of 9.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &g_Graphics.maxTextureSize);
  glGenFramebuffers(1, &g_Graphics.readFrameBuffer);
  SendAll(VGraphicsState{});
  // Numbers from an earlier context mean nothing in this one; a kept sampler would be bound
  // without having been made.
  std::ranges::fill(g_Graphics.units, TextureUnit{});
  std::ranges::fill(g_Graphics.samplers, 0u);
  g_Graphics.program = 0;
  ++g_Graphics.generation;
  g_Graphics.isReady = true;
  return true;
}

// Makes no OpenGL calls. The records stay until the next Initialize clears them.
void VGraphics::DeInitialize()
{
  g_Graphics.isReady = false;
}

bool VGraphics::IsReady()
{
  return g_Graphics.isReady;
}

int VGraphics::GetGeneration()
{
  return g_Graphics.generation;
}

void VGraphics::UseProgram(GLuint program)
{
  if (program != g_Graphics.program)
    glUseProgram(program);
  g_Graphics.program = program;
}

void VGraphics::SetState(const VGraphicsState& state)
{
  // A reference to the record itself, so the record may only be overwritten after the last
  // comparison.
  const VGraphicsState& last = g_Graphics.state;
  if (state == last)
    return;
  if (state.blend != last.blend)
    SendBlend(state.blend);
  // SendBlend doesn't touch the colour masks, so they are compared and sent separately.
  if (state.blend.writtenTargets != last.blend.writtenTargets)
    SendWrittenTargets(state.blend.writtenTargets);
  if (state.rasterizer != last.rasterizer)
    SendRasterizer(state.rasterizer);
  if (state.depthStencil != last.depthStencil)
    SendDepthStencil(state.depthStencil);
  if (state.writesSrgb != last.writesSrgb)
    SetEnabled(GL_FRAMEBUFFER_SRGB, state.writesSrgb);
  if (state.clip != last.clip)
    SendClip(state.clip);
  g_Graphics.state = state;
}

bool VGraphics::HasClipControl()
{
  return g_Graphics.hasClipControl;
}

bool VGraphics::HasDebugGroups()
{
  return g_Graphics.hasDebugGroups;
}

bool VGraphics::IsSoftware()
{
  return g_Graphics.isSoftware;
}

bool VGraphics::HasCopyImage()
{
  return g_Graphics.hasCopyImage;
}

int VGraphics::GetMaxTextureSize()
{
  return g_Graphics.maxTextureSize;
}

// The unit must be below kTextureUnits, as it indexes the records directly.
void VGraphics::BindTexture(int unit, GLenum target, GLuint texture)
{
  TextureUnit& last = g_Graphics.units[unit];
  // A skipped bind doesn't select the unit either. Callers therefore can't rely on this unit being
  // the active one afterwards.
  if (last.texture == texture && last.target == target)
    return;
  glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
  glBindTexture(target, texture);
  last.target = target;
  last.texture = texture;
}

// A bound sampler overrides the texture's own filter and address settings; 0 gives them back their
// effect. Unlike textures, samplers are bound by plain unit number, without glActiveTexture.
void VGraphics::BindSampler(int unit, GLuint sampler)
{
  GLuint& last = g_Graphics.units[unit].sampler;
  if (last != sampler)
    glBindSampler(static_cast<GLuint>(unit), sampler);
  last = sampler;
}

GLuint VGraphics::GetSampler(const VSamplerState& state)
{
  VSamplerState resolved = state;
  // Defaults are looked up in each call and before the index is built, so a changed setting leads
  // to another sampler rather than to the old one.
  if (resolved.filter == VTextureFilter::Default)
    resolved.filter = VisRenderStates_cl::GetDefaultFilter();
  // Other filters ignore the anisotropy. Setting it to 1 lets them share one sampler instead of
  // making one for each number.
  if (resolved.filter != VTextureFilter::Anisotropic)
    resolved.anisotropy = 1;
  else if (resolved.anisotropy == 0)
    resolved.anisotropy = static_cast<uint8_t>(VisRenderStates_cl::GetMaximumAnisotropy());
  GLuint& sampler = g_Graphics.samplers[GetSamplerIndex(resolved)];
  if (!sampler)
    sampler = MakeSampler(resolved);
  return sampler;
}

// Call it when a texture is deleted. Otherwise a new texture with the same number and target would
// seem to be bound already, and its bind would be skipped.
void VGraphics::ForgetTexture(GLuint texture)
{
  for (TextureUnit& unit : g_Graphics.units)
    if (unit.texture == texture)
      unit.texture = 0;  // the driver has unbound the texture, and may give its number to the next one
}

// Attaches level 0 of a 2D texture to the one shared frame buffer, replacing the texture of the
// previous call. It stays bound for reading; the frame buffer for drawing isn't changed.
void VGraphics::BindForReading(const VTextureObject& texture)
{
  glBindFramebuffer(GL_READ_FRAMEBUFFER, g_Graphics.readFrameBuffer);
  glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture.GetHandle(), 0);
}

// Includes the messages beyond the logged ones, but not those that OnDriverMessage ignores.
int VGraphics::GetMessageCount()
{
  return g_MessageCount;
}
