/*
 * Feeds values into compiled shader passes at several moments. Compiling looks up registers and
 * samplers, adds the pass to the material manager and registers it for scene updates. Applying a
 * material loads textures for the parameters whose names match pixel samplers, and binding a
 * renderer node connects that node's buffers. While drawing, a static callback writes a number for
 * each object, and after scene updates one callback leads to virtual functions that derived passes
 * override. The cube map has several sources, and m_HasOwnCubeMap decides whether the scene's one
 * may still replace what is bound.
 */
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Effects/CubeMapHandle.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/Materials/SurfaceMaterial.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/World/VaelGame.h"

#include <cstdlib>

V_DEFINE_CLASS(VaelCompiledShaderPass, VShadowMapFillShaderPass, GameModule);
V_DEFINE_CLASS(InferredLitShaderPass, VaelCompiledShaderPass, GameModule);
V_DEFINE_CLASS(GuiShaderPass, VaelCompiledShaderPass, GameModule);
V_DEFINE_CLASS(HistogramOcclusionCheckShaderPass, VaelCompiledShaderPass, GameModule);
V_DEFINE_CLASS(FilmGrainShaderPass, VaelCompiledShaderPass, GameModule);
V_DEFINE_CLASS(VegetationShaderPass, VaelCompiledShaderPass, GameModule);

// Life

VaelCompiledShaderPass::~VaelCompiledShaderPass()
{
  // Takes the pass out of the manager's list, so that SetGammaOfAll does not meet a destroyed pass
  // there.
  if (MaterialManager* materials = MaterialManager::Get())
    materials->UnregisterShaderPass(*this);
}

// Derived passes call this first and then initialise their own registers. The base class's version
// runs only for passes whose name begins with "Shadow". Registering for scene updates here is what
// later leads to OnFirstUpdate, even for a pass that needs no further updates.
void VaelCompiledShaderPass::PostCompileFunction()
{
  if (GetName().BeginsWith("Shadow"))
    VShadowMapFillShaderPass::PostCompileFunction();
  m_PerObjectData.Init(*this, VShaderStage::Pixel, "PerObjectData");
  SetUpBoneSampler();
  SetDrawCallback(SetPerObjectData);
  SetUpdated(true);
  if (MaterialManager* materials = MaterialManager::Get())
    materials->RegisterShaderPass(*this);
}

// The engine binds the bones of each entity when it draws that entity.
void VaelCompiledShaderPass::SetUpBoneSampler()
{
  // A negative index means that the vertex shader has no bones. The pass then stays out of the
  // device reset callback, so OnHandleCallback can use the index there without a check.
  m_BoneSampler = GetSamplerIndexByName(VShaderStage::Vertex, "BoneMatrices");
  if (m_BoneSampler < 0)
    return;
  VShaderSampler& bones = GetSamplers(VShaderStage::Vertex)[static_cast<size_t>(m_BoneSampler)];
  bones.kind = VSamplerTextureKind::Bound;
  bones.state = kNearestClamped;
  Vision::Callbacks.OnBeforeDeviceReset.RegisterCallback(this);
}

// Handles "i0" to "i3" itself and leaves other names to the base class. For example, "i2" with the
// value "17" sets m_Indices[2] to 17. Text that does not begin with a number gives 0.
bool VaelCompiledShaderPass::UpdateShaderParam(const char* name, const char* value)
{
  constexpr std::string_view kNames[] = {"i0", "i1", "i2", "i3"};
  const auto* index = std::ranges::find(kNames, name);
  if (index == std::end(kNames))
    return VShadowMapFillShaderPass::UpdateShaderParam(name, value);
  m_Indices[static_cast<size_t>(index - kNames)] = static_cast<int>(std::strtol(value, nullptr, 10));
  return true;
}

// Comparing the indices keeps passes apart that agree in everything else but were made for
// different material definitions.
bool VaelCompiledShaderPass::IsEqual(const VCompiledShaderPass& other) const
{
  return VShadowMapFillShaderPass::IsEqual(other) &&  // if this is true, other is also a VaelCompiledShaderPass
         m_Indices == static_cast<const VaelCompiledShaderPass&>(other).m_Indices;
}

// Material and node

void VaelCompiledShaderPass::ApplyMaterial(const SurfaceMaterial& material)
{
  NoOutline = material.GetBoolParam("NoOutline", false);
  for (const MaterialParam& param : material.m_Params)
  {
    // A parameter's name doubles as the name of a sampler, so parameters that mean something else,
    // such as "NoOutline", are skipped here unless the shader has a sampler of that name.
    if (GetSamplerIndexByName(VShaderStage::Pixel, param.name) < 0)
      continue;
    if (param.name == "CubeMap")
      LoadOwnCubeMap(param.value.AsChar());
    else
      LoadPixelTexture(param.name, param.value.AsChar());
  }
  // Comes after the loop, so that a captured cube map replaces one that the loop has loaded. The
  // name is also overwritten when the parameter is missing, which forgets the name from a material
  // applied earlier.
  const MaterialParam* captured = material.FindParam("CapturedCubeMap");
  m_CapturedCubeMapName = captured ? captured->value : VString();
  BindCapturedCubeMap();
}

void VaelCompiledShaderPass::BindCapturedCubeMap()
{
  VTextureObject* texture =
      m_CapturedCubeMapName.IsEmpty() ? nullptr : CubeMapHandle_cl::FindCapturedCubeMap(m_CapturedCubeMapName);
  // The level may not have captured the cube map yet. The present binding then stays, and the
  // stored name lets a later call try again.
  if (!texture)
    return;
  m_HasOwnCubeMap = true;
  BindPixelTexture("CubeMap", texture);
}

void VaelCompiledShaderPass::LoadPixelTexture(std::string_view sampler, const char* fileName)
{
  const VSmartPtr<VTextureObject> texture = Vision::GetTextureManager().Load2DTexture(fileName);
  KeepTextureAtFullSize(texture);
  BindPixelTexture(sampler, texture);
}

void VaelCompiledShaderPass::LoadOwnCubeMap(const char* fileName)
{
  const VSmartPtr<VTextureObject> texture = Vision::GetTextureManager().LoadCubemapTexture(fileName);
  // If loading fails, the flag is false and SetCubeMap may still bind the scene's cube map.
  m_HasOwnCubeMap = texture != nullptr;
  BindPixelTexture("CubeMap", texture);
}

void VaelCompiledShaderPass::SetCubeMap(VTextureObject* texture)
{
  if (!m_HasOwnCubeMap)
    BindPixelTexture("CubeMap", texture);
}

void VaelCompiledShaderPass::SetPixelConstant(std::string_view name, const hkvVec4& value)
{
  GetConstantBuffer(VShaderStage::Pixel).SetSingleParameterF(name, &value.x);
}

void VaelCompiledShaderPass::BindRendererNode(const IVRendererNode& node)
{
  constexpr float kSameSurfaceDistance = 25.0f;  // cm
  float nearPlane = 0.0f;
  float farPlane = 0.0f;
  node.GetClipPlanes(nearPlane, farPlane);
  // Expresses the distance as a fraction of the far plane's distance. With a far plane at 32000,
  // 25 becomes about 0.00078.
  SetPixelConstant("DepthThreshold", {kSameSurfaceDistance / farPlane, 0, 0, 0});
  // Has the same size as the view.
  if (const VTextureObject* buffer = node.GetGBuffer(IVRendererNode::kGBuffer_Normals))
  {
    const auto width = static_cast<float>(buffer->GetWidth()), height = static_cast<float>(buffer->GetHeight());
    // For a buffer of 1920 by 1080, both constants become about (0.00052, 0.00093, 1920, 1080).
    for (const char* name : {"InvTexSize_Output", "InvTexSize_GBuffer"})
      SetPixelConstant(name, {1.0f / width, 1.0f / height, width, height});
  }
  const auto bind = [&](const char* name, IVRendererNode::GBuffer buffer) {
    if (const int sampler = GetSamplerIndexByName(VShaderStage::Pixel, name); sampler >= 0)
      GetSamplers(VShaderStage::Pixel)[static_cast<size_t>(sampler)].texture = node.GetGBuffer(buffer);
  };
  bind("LightingBuffer", IVRendererNode::kGBuffer_Lighting);
  bind("DiscontinuityBuffer", IVRendererNode::kGBuffer_LinearDepth);
  bind("NormalBuffer", IVRendererNode::kGBuffer_Normals);
}

// Each object

// Outlines are drawn where this number changes. 0 is the selected entity, 1 stands for static objects, 254 for the
// avatar, and 255 for objects without an outline.
VDrawAnswer VaelCompiledShaderPass::SetPerObjectData(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object)
{
  constexpr float kStep = 1.0f / 255.0f;
  constexpr int kLastNumber = 253, kFirstNumberAgain = 2, kAvatar = 254;
  // Shared by all passes, so the count goes on when the next object is drawn with another pass. It
  // runs up to 253 and then continues with 2, which leaves out the reserved numbers 0, 1, 254 and
  // 255.
  static int number = 0;
  auto& self = static_cast<VaelCompiledShaderPass&>(pass);
  if (!self.m_PerObjectData.IsPresent())
    return VDrawAnswer::Draw;
  const auto* entity = kind == VDrawnObject::Entity ? static_cast<const VisBaseEntity_cl*>(object) : nullptr;
  // A fading entity would get an outline around every pixel.
  const bool isFading = entity && entity->GetOpacity() < 1.0f;
  // The order of the tests matters. The selected entity gets 0 even if its material sets
  // NoOutline, but a fading one gets 255 even if it is selected.
  if (object && object == SelectionComponent::SelectedEntity && !isFading)
    self.m_ObjectData = {0, 0, 0, 0};
  else if (self.NoOutline || isFading)
    self.m_ObjectData = {1, 1, 1, 1};
  else if (kind == VDrawnObject::Other)
    self.m_ObjectData = {kStep, kStep, kStep, kStep};
  else if (entity && VaelGame::Get() && entity == VaelGame::Get()->m_Avatar)
    self.m_ObjectData.x = static_cast<float>(kAvatar) * kStep;
  else
  {
    number = number == kLastNumber ? kFirstNumberAgain : number + 1;
    self.m_ObjectData.x = static_cast<float>(number) * kStep;
  }
  self.m_PerObjectData.Set(self.m_ObjectData);
  return VDrawAnswer::Draw;
}

// Each frame

void VaelCompiledShaderPass::SetUpdated(bool isUpdated)
{
  if (isUpdated)
    Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  else
    Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
}

// Serves two callbacks, told apart by their sender. Before a device reset it only releases the
// bone texture. After a scene update it calls OnNewFrame, OnSceneUpdated and, once in the life of
// the pass, OnFirstUpdate.
void VaelCompiledShaderPass::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnBeforeDeviceReset)
    return SetTexture(VShaderStage::Vertex, m_BoneSampler, nullptr);
  const int64_t frame = GetVaelApp() ? GetVaelApp()->GetFrameNumber() : 0;
  // Several scene updates within a frame give the same number, so only the first of them gets
  // through. The initial value of -1 differs from any frame number counted from 0, so the first
  // update always counts as new.
  if (m_WantsNewFrames && std::exchange(m_LastFrame, frame) != frame)
    OnNewFrame();
  OnSceneUpdated();
  if (std::exchange(m_IsFirstUpdatePending, false))
    OnFirstUpdate();
}

void VaelCompiledShaderPass::OnSceneUpdated()
{
  // The base version of OnNewFrame has cleared the flag by now, so a pass without overrides leaves
  // the callback after one update. An override of OnNewFrame that does not clear it keeps the pass
  // registered.
  if (!m_WantsNewFrames)
    SetUpdated(false);
}

// Interface

void GuiShaderPass::ApplyMaterial(const SurfaceMaterial& material)
{
  constexpr float kNeutralGamma = 2.2f;
  VaelCompiledShaderPass::ApplyMaterial(material);
  if (const VaelApp* application = GetVaelApp())
    SetGamma(application->GetGamma() / kNeutralGamma);
}

void GuiShaderPass::SetGamma(float gamma)
{
  // The shader gets the reciprocal, so gamma must not be 0.
  SetPixelConstant("GammaModRcp", {1.0f / gamma, 0, 0, 0});
}

void GuiShaderPass::SetGammaOfAll(float gamma)
{
  // Reaches the passes that exist now. Passes created later take the application's gamma in
  // ApplyMaterial.
  if (const MaterialManager* materials = MaterialManager::Get())
    for (VaelCompiledShaderPass* pass : materials->GetShaderPasses())
      if (auto* guiPass = VCast<GuiShaderPass>(pass))
        guiPass->SetGamma(gamma);
}

// Histogram

void HistogramOcclusionCheckShaderPass::PostCompileFunction()
{
  VaelCompiledShaderPass::PostCompileFunction();
  m_BrightnessRange.Init(*this, VShaderStage::Pixel, "BrightnessRange");
  m_InvTexSizeMask.Init(*this, VShaderStage::Pixel, "InvTexSizeMask");
}

void SetPassParameter2F(const HistogramOcclusionCheckShaderPass& pass, float from, float to)
{
  // PostCompileFunction must have run before, because it connects the register to the shader.
  pass.m_BrightnessRange.Set(from, to);
}

// Film grain

void FilmGrainShaderPass::PostCompileFunction()
{
  VaelCompiledShaderPass::PostCompileFunction();
  // Sets the times at once, so that the constant does not stay unset until the first scene update.
  if (m_Timer.Init(*this, VShaderStage::Pixel, "Timer"))
    OnSceneUpdated();
}

// Does not call the base version, which could end the updates. The pass therefore stays registered
// and gets new times after each scene update.
void FilmGrainShaderPass::OnSceneUpdated()
{
  const IVTimer& engine = *Vision::GetTimer();
  const IVTimer& game = GetGameGlobals()->GetGameTimer();
  m_Timer.Set(engine.GetTime(), engine.GetTimeDifference(), game.GetTime(), game.GetTimeDifference());
}

// Plants

void VegetationShaderPass::PostCompileFunction()
{
  VaelCompiledShaderPass::PostCompileFunction();
  m_WindRegister.Init(*this, VShaderStage::Vertex, "VegetationParams");
  m_BaseZRegister.Init(*this, VShaderStage::Vertex, "fBaseZ");
}

void VegetationShaderPass::OnFirstUpdate()
{
  // Reading at the first update instead of after compiling picks up values that were written to
  // the constants in between.
  m_Wind = GetVertexConstant(m_WindRegister);
  m_BaseZ = GetVertexConstant(m_BaseZRegister);
}

hkvVec4 VegetationShaderPass::GetVertexConstant(const VConstantBufferRegister& constant) const
{
  if (!constant.IsPresent())
    return {};
  const float* values = GetConstantBuffer(VShaderStage::Vertex).GetRegister(constant.GetRegister());
  return {values[0], values[1], values[2], values[3]};
}
