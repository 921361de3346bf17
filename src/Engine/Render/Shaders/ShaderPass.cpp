/*
 * Holds the state of one shader pass and sends it to OpenGL. Passes can share a variant, with its
 * declaration and programs, but each has its own render states, constant buffers and texture
 * slots, which Init fills from the variant and callers may then change. Apply selects the program,
 * sets the states, and sends view values, object values, constants and textures. As OpenGL keeps
 * uniforms in the program, the program also records what it was sent last, so that unchanged
 * values are skipped, even when several passes take turns with it.
 */
#include "Engine/Render/Shaders/ShaderPass.h"

#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/ShaderVariant.h"
#include "Engine/Render/Textures/TextureManager.h"

#include <algorithm>
#include <charconv>
#include <cstring>

V_DEFINE_CLASS(VCompiledShaderPass, VTypedObject, Vision::EngineModule);
V_DEFINE_CLASS(VDynamicLightShader, VCompiledShaderPass, Vision::EngineModule);

namespace
{
constexpr VShaderStage kStages[] = {VShaderStage::Vertex, VShaderStage::Pixel};
constexpr int kFirstUnitOfStage[] = {16, 0};  // the first texture unit of each stage

// Apply binds only the textures of these kinds from the slots of the pass. It leaves samplers of
// other kinds alone.
bool IsOwnTexture(VSamplerTextureKind kind)
{
  switch (kind)
  {
    case VSamplerTextureKind::Bound:
    case VSamplerTextureKind::Fixed6:
    case VSamplerTextureKind::Fixed7:
    case VSamplerTextureKind::Fixed14:
      return true;
    default:
      return false;
  }
}

// Items that aren't numbers count as 0, so that later ones keep their places: "1,,3" gives 1, 0,
// 3.
std::vector<float> ReadFloats(const char* text)
{
  std::vector<float> values;
  const char* end = text + std::strlen(text);
  while (text < end)
  {
    float value = 0.0f;
    const auto [next, error] = std::from_chars(text, end, value);
    values.push_back(value);
    // Without another comma, this goes past the end, which stops the loop.
    text = std::find(next, end, ',') + 1;
  }
  return values;
}

void SendConstants(VPassProgram& program, VShaderStage stage, const IVConstantBuffer& buffer)
{
  const auto index = static_cast<size_t>(stage);
  // Versions are compared between the buffers of all passes that share the program, so equal
  // versions must mean equal values.
  if (program.sentVersions[index] == buffer.GetVersion())
    return;
  program.sentVersions[index] = buffer.GetVersion();
  for (const VPassProgram::Uniform& uniform : program.constants[index])
  {
    const float* values = buffer.GetRegister(uniform.firstRegister);
    // A register is four floats, so register 3 starts at float 12.
    float* sent = &program.sentValues[index][static_cast<size_t>(uniform.firstRegister) * 4];
    const size_t size = static_cast<size_t>(uniform.count) * 4 * sizeof(float);
    // A new version says only that something in the buffer changed, or that another pass used the
    // program. This comparison finds the uniforms that really differ.
    if (std::memcmp(sent, values, size) == 0)
      continue;
    std::memcpy(sent, values, size);
    glUniform4fv(uniform.location, uniform.count, values);
  }
}

// Records the version at once, so the caller must send the value if this returns true. A negative
// location means that the linked program doesn't use the uniform.
bool NeedsValue(VPassProgram::ObjectValue& value, unsigned int version)
{
  if (value.location < 0 || value.sentVersion == version)
    return false;
  value.sentVersion = version;
  return true;
}

void SendObjectValues(VPassProgram& program)
{
  const VObjectValues& values = VGetObjectValues();
  if (NeedsValue(program.world, values.worldVersion))
    glUniformMatrix4fv(program.world.location, 1, GL_FALSE, values.world.m);
  if (NeedsValue(program.fadeAlpha, values.fadeAlphaVersion))
    glUniform4fv(program.fadeAlpha.location, 1, &values.fadeAlpha.x);
  if (NeedsValue(program.lightGrid, values.lightGridVersion))
    glUniform4fv(program.lightGrid.location, 6, &values.lightGrid[0].x);
}

VCulling Mirror(VCulling culling)
{
  if (culling == VCulling::None)
    return culling;
  return culling == VCulling::Clockwise ? VCulling::CounterClockwise : VCulling::Clockwise;
}

// Returns the index of the current context's render target that uses the texture, or -1.
int FindTarget(const VTextureObject& texture)
{
  const VisRenderContext_cl* context = VisRenderContext_cl::GetCurrentContext();
  const auto isTexture = [&](const VTextureObject* target) {
    // Compares the device textures, since different texture objects can share one.
    return target && target->GetDeviceTexture() == texture.GetDeviceTexture();
  };
  for (int i = 0; context && i < VisRenderContext_cl::kMaxColorTargets; ++i)
    if (isTexture(context->GetRenderTarget(i)))
      return i;
  // The depth target gets the index after the last color target, so each target has a number of
  // its own.
  return context && isTexture(context->GetDepthStencilTarget()) ? VisRenderContext_cl::kMaxColorTargets : -1;
}

// Copies a render target, because a shader can't read the texture that it draws into.
VTextureObject* CopyTarget(const VTextureObject& texture, int target)
{
  constexpr int kFirstCopyIndex = 1000;  // index in the pool; the game uses lower ones
  // The target's number is part of the index, so two targets of the same size and format that are
  // read in one draw get separate copies.
  VTextureObject* copy = ScratchTexturePool_cl::GetScratchTexture(texture.GetWidth(), texture.GetHeight(),
                                                                  texture.GetFormat(), kFirstCopyIndex + target);
  if (copy)
    copy->GetDeviceTexture()->CopyLevel(*texture.GetDeviceTexture(), 0, 0);
  return copy;
}
}

VCompiledShaderPass::VCompiledShaderPass() = default;
VCompiledShaderPass::~VCompiledShaderPass() = default;

void VCompiledShaderPass::Init(std::shared_ptr<const VShaderVariant> variant)
{
  m_Variant = std::move(variant);
  const VPassDeclaration& declaration = m_Variant->GetDeclaration();
  m_Blend = declaration.blend;
  m_Rasterizer = declaration.rasterizer;
  m_DepthStencil = declaration.depthStencil;
  m_HasPixelShader = !declaration.pixelCode.IsEmpty();
  for (const VShaderStage stage : kStages)
  {
    // Each pass gets its own buffers, laid out by the shared table. Setting a constant here thus
    // doesn't affect other passes of the variant.
    m_Constants[static_cast<int>(stage)] = std::make_unique<IVConstantBuffer>(m_Variant->GetTable(stage));
    m_Samplers[static_cast<int>(stage)] = m_Variant->GetSamplers(stage);
  }
}

const VString& VCompiledShaderPass::GetName() const
{
  return m_Variant->GetDeclaration().name;
}

bool VCompiledShaderPass::UpdateShaderParam(const char* name, const char* value)
{
  std::vector<float> values = ReadFloats(value);
  // Rounds up to whole registers, and the resize fills the rest with 0. Five values take (5 + 3) /
  // 4 = 2 registers, or eight floats.
  const size_t registerCount = (values.size() + 3) / 4;
  values.resize(registerCount * 4);
  bool isKnown = false;
  for (const auto& buffer : m_Constants)
    isKnown |= buffer->SetSingleParameterF(name, values.data(), static_cast<int>(registerCount));
  return isKnown;
}

bool VCompiledShaderPass::IsEqual(const VCompiledShaderPass& other) const
{
  const auto hasSameConstants = [&](VShaderStage stage) {
    const IVConstantBuffer& left = GetConstantBuffer(stage);
    const IVConstantBuffer& right = other.GetConstantBuffer(stage);
    // Equal versions spare the comparison of the values.
    return left.GetVersion() == right.GetVersion() || left.HasSameValues(right);
  };
  return GetTypeId() == other.GetTypeId() && m_Variant == other.m_Variant && m_Blend == other.m_Blend &&
         m_Rasterizer == other.m_Rasterizer && m_DepthStencil == other.m_DepthStencil &&
         m_HasPixelShader == other.m_HasPixelShader && std::ranges::equal(m_Samplers, other.m_Samplers) &&
         std::ranges::all_of(kStages, hasSameConstants);
}

VSmartPtr<VCompiledShaderPass> VCompiledShaderPass::Clone() const
{
  // Creates an object of the same class as this one, so that a subclass keeps its behavior.
  const VSmartPtr<VCompiledShaderPass> copy = VCast<VCompiledShaderPass>(GetTypeId()->CreateInstance());
  copy->Init(m_Variant);
  // Lets a subclass look up its constants in the copy's own buffers. The values and states follow
  // afterwards, so they replace whatever the set-up left there.
  copy->PostCompileFunction();
  for (const VShaderStage stage : kStages)
    copy->GetConstantBuffer(stage).CopyValues(GetConstantBuffer(stage));
  std::ranges::copy(m_Samplers, copy->m_Samplers);
  copy->m_Blend = m_Blend;
  copy->m_Rasterizer = m_Rasterizer;
  copy->m_DepthStencil = m_DepthStencil;
  copy->m_HasPixelShader = m_HasPixelShader;
  return copy;
}

int VCompiledShaderPass::GetSamplerIndexByName(VShaderStage stage, std::string_view name) const
{
  return m_Variant->GetTable(stage)->GetSamplerIndexByName(name);
}

void VCompiledShaderPass::SetTexture(VShaderStage stage, int sampler, VTextureObject* texture)
{
  if (sampler < 0 || sampler >= GetSamplerCount(stage))
    return;
  VShaderSampler& slot = GetSamplers(stage)[static_cast<size_t>(sampler)];
  // From now on Apply binds this texture, even if the slot was declared with a kind that it leaves
  // alone.
  slot.kind = VSamplerTextureKind::Bound;
  slot.texture = texture;
}

void VCompiledShaderPass::SetTexture(std::string_view pixelSampler, VTextureObject* texture)
{
  SetTexture(VShaderStage::Pixel, GetSamplerIndexByName(VShaderStage::Pixel, pixelSampler), texture);
}

void VCompiledShaderPass::DisablePixelShader()
{
  m_HasPixelShader = false;
}

VPassProgram* VCompiledShaderPass::GetProgram() const
{
  return m_Variant->GetProgram(m_HasPixelShader);
}

unsigned int VCompiledShaderPass::GetStreamMask() const
{
  const VPassProgram* program = GetProgram();
  return program ? program->streamMask : 0;
}

bool VCompiledShaderPass::UsesLightGrid() const
{
  // Asks for the program only if the pass declares a light grid. The linked program may still not
  // use it, which shows in the location.
  const VPassProgram* program = m_Variant->GetDeclaration().hasLightGrid ? GetProgram() : nullptr;
  return program && program->lightGrid.location >= 0;
}

bool VCompiledShaderPass::Apply(const VSurfaceState* surface)
{
  VPassProgram* program = GetProgram();
  if (!program)
    return false;
  // glUniform calls act on the program in use, so this must come before the values are sent.
  program->program->Use();
  SendStates(surface);
  VSendViewValues();
  SendObjectValues(*program);
  for (const VShaderStage stage : kStages)
  {
    SendConstants(*program, stage, GetConstantBuffer(stage));
    const std::vector<VShaderSampler>& samplers = GetSamplers(stage);
    for (size_t i = 0; i < samplers.size(); ++i)
      if (IsOwnTexture(samplers[i].kind))
        BindTexture(stage, static_cast<int>(i), samplers[i].texture);
  }
  return true;
}

void VCompiledShaderPass::SendStates(const VSurfaceState* surface) const
{
  const VPassDeclaration& declaration = m_Variant->GetDeclaration();
  VGraphicsState state;
  state.blend = m_Blend;
  state.rasterizer = m_Rasterizer;
  state.depthStencil = m_DepthStencil;
  // The surface decides only where the declaration says "surface". Without a surface, the states
  // of the pass itself apply.
  if (surface && declaration.takesBlendFromSurface)
    state.blend = QxRenderLoopHelper::GetDefaultBlendState(surface->transparency);
  if (surface && declaration.takesDepthWriteFromSurface)
    state.depthStencil.depthWrite = surface->writesDepth;
  // A surface can only switch culling off. For a single-sided one the culling of the pass remains.
  if (surface && declaration.takesCullingFromSurface && surface->isDoubleSided)
    state.rasterizer.culling = VCulling::None;
  // Follows the choice of the surface, so that the final culling is swapped. Without culling there
  // is nothing to swap.
  if (VIsViewMirrored())
    state.rasterizer.culling = Mirror(state.rasterizer.culling);
  // Comes after the blend state of the surface, which would otherwise bring its own written
  // targets back.
  if (!m_HasPixelShader)
    state.blend.writtenTargets = 0;
  VGraphics::ApplyGlobalStates(state);
  VGraphics::SetState(state);
}

// Turns anisotropic filtering off for a texture without mip levels, if the driver renders on the CPU. Such a driver
// visits every texel under the pixel. Where the coordinates jump, as they do in a shadow map at each silhouette, it
// would visit millions.
static VSamplerState LimitAnisotropy(VSamplerState state, const VTextureObject& texture)
{
  if (VGraphics::IsSoftware() && texture.GetDeviceTexture()->GetLayout().levels == 1)
    state.anisotropy = 1;
  return state;
}

void VCompiledShaderPass::BindTexture(VShaderStage stage, int sampler, VTextureObject* texture)
{
  if (sampler >= 0 && sampler < GetSamplerCount(stage))
    BindTexture(stage, sampler, texture, GetSamplers(stage)[static_cast<size_t>(sampler)].state);
}

void VCompiledShaderPass::BindTexture(VShaderStage stage, int sampler, VTextureObject* texture,
                                      const VSamplerState& state)
{
  const VPassProgram* program = GetProgram();
  const auto stageIndex = static_cast<size_t>(stage);
  if (sampler < 0 || sampler >= GetSamplerCount(stage) || !program ||
      !(program->usedSamplers[stageIndex] >> sampler & 1))
    return;
  const VTextureType type = m_Variant->GetSamplerType(stage, sampler);
  VTextureObject* source = texture;
  const bool isUsable = texture && texture->GetDeviceTexture() && texture->GetDeviceTexture()->GetLayout().type == type;
  // The texture must have the type that the GLSL sampler declares. A missing or unfit one is
  // replaced by plain black of the right type, so the unit doesn't keep a texture from an earlier
  // draw.
  if (!isUsable)
    source = Vision::GetTextureManager().GetPlainBlackTexture(type);
  else if (const int target = type == VTextureType::Flat ? FindTarget(*texture) : -1; target >= 0)
    source = CopyTarget(*texture, target);
  if (!source)
    return;
  // Texture units are shared by both stages, so each has its own range: sampler 3 gets unit 19 in
  // the stage that starts at 16 and unit 3 in the other.
  const int unit = kFirstUnitOfStage[stageIndex] + sampler;
  VGraphics::BindTexture(unit, source->GetDeviceTexture()->GetTarget(), source->GetHandle());
  // The filter limit depends on the texture that is really bound, which may be the copy or the
  // black one.
  VGraphics::BindSampler(unit, VGraphics::GetSampler(LimitAnisotropy(state, *source)));
}

// Looks up constants and samplers by name once, so that drawing needs no search. Clone calls this
// for each copy, because the handles belong to one pass object.
void VDynamicLightShader::PostCompileFunction()
{
  m_LightPosition.Init(*this, "LightPosition");
  m_LightRadius.Init(*this, "LightRadius");
  m_LightAngle.Init(*this, "LightAngle");
  m_LightColor.Init(*this, "LightColor");
  constexpr const char* kPlaneNames[] = {"ProjPlane0", "ProjPlane1", "ProjPlane2"};
  for (int i = 0; i < 3; ++i)
    m_ProjectionPlanes[i].Init(*this, kPlaneNames[i]);
  m_AttenuationTexture = GetSamplerIndexByName(VShaderStage::Pixel, "AttenuationTexture");
  m_ProjectionTexture = GetSamplerIndexByName(VShaderStage::Pixel, "ProjectionTexture");
}
