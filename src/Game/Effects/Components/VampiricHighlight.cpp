/*
 * Draws an entity as a glowing silhouette by giving it a technique of its own and feeding that
 * technique's pixel shader three colours. Configure must come first: it chooses the technique,
 * binds the constant registers and sends the colours. A steady highlight then sends them again
 * only when its intensity changes, while a pulsing one recalculates them at each Render. The
 * angelic variant reuses this path and replaces only the technique, the shimmer speed and the
 * options passed to Configure.
 */
#include "Game/Effects/Components/VampiricHighlight.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RendererNode.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/Rendering/Materials/ShaderProvider.h"

#include <cmath>
#include <utility>

V_DEFINE_CLASS(VampiricHighlight, AlternativeRendering, GameModule);
V_REGISTER_VARIABLES(VampiricHighlight, VampiricHighlight_BuildVarList, "");
V_DEFINE_CLASS(AngelicHighlight, VampiricHighlight, GameModule);
V_REGISTER_VARIABLES(AngelicHighlight, VampiricHighlight_BuildVarList, "");

VampiricHighlight::VampiricHighlight()
{
  SetMadeByCode(false);
}

void VampiricHighlight::VampiricHighlight_BuildVarList(VARIABLE_LIST& list)
{
  AlternativeRendering_BuildVarList(list);
  // The names follow the order of the enumerators of HighlightType; keep the two in step.
  list.Add<&VampiricHighlight::m_EditorHighlightType>("m_EditorHighlightType", "RADIO", "Highlight type",
                                                      "RADIO,PDA,UVGENERATOR,SOUNDTRAP");
}

void VampiricHighlight::Serialize(VArchive& archive)
{
  AlternativeRendering::Serialize(archive);
  archive.Exchange(m_EditorHighlightType);
  // Saving leaves the flag as it is, so a highlight that was loaded once stays marked as placed in
  // the editor.
  placedInEditor |= archive.IsLoading();
}

void VampiricHighlight::OnDeserializationCallback()
{
  if (GetOwner())
    OnAttach();
}

// Switching it on

void VampiricHighlight::Configure(const Colors& colors, bool renderOriginal, bool manualDepthCheck, bool pulsing,
                                  float intensity)
{
  if (!GetEntity())
    return;
  m_IsActive = true;
  m_DepthPrePass = true;
  m_RenderOriginal = renderOriginal;
  m_PreDepthClear = false;
  m_TypeId = RenderingType::VampireSight;
  m_Colors = colors;
  m_Intensity = intensity;
  // The registers must be bound before SendColors writes to them, and the technique depends on the
  // entity, which is why nothing happens without one.
  SetupTechnique(manualDepthCheck);
  if (pulsing)
    StartPulse();
  else
    m_PulseCurve = nullptr;
  ApplyState();
  SendColors();
}

void VampiricHighlight::SetIntensity(float intensity)
{
  // The new intensity is stored in any case. A pulsing highlight needs no update here, since its
  // next Render uses the value.
  if (std::exchange(m_Intensity, intensity) != intensity && !m_PulseCurve)
    SendColors();
}

VSmartPtr<VCompiledTechnique> VampiricHighlight::CreateTechnique(const VTechniqueConfig& config) const
{
  return LoadTechnique("VampiricHighlight", config);
}

void VampiricHighlight::SetupTechnique(bool manualDepthCheck)
{
  VTechniqueConfig config = GetSkinnedTechniqueConfig(GetEntity());
  if (manualDepthCheck)
    config.AddInclusionTag("MANUAL_DEPTH_CHECK");
  // The registers are cleared first, so that they don't keep pointing into the previous technique
  // if the new one has no pass.
  m_RimColor = m_InvRimColor = m_InnerColor = {};
  m_Technique = CreateTechnique(config);
  VCompiledShaderPass* pass = GetPass();
  if (!pass)
    return;
  m_RimColor.Init(*pass, VShaderStage::Pixel, "RimColor");
  m_InvRimColor.Init(*pass, VShaderStage::Pixel, "InvRimColor");
  m_InnerColor.Init(*pass, VShaderStage::Pixel, "InnerColor");
  VConstantBufferRegister timeMultiplier;
  timeMultiplier.Init(*pass, VShaderStage::Pixel, "TimeMultiplier");
  // The shimmer speed is sent only here, so a change of m_TimeMultiplier takes effect at the next
  // Configure. AngelicHighlight therefore sets it in its constructor.
  timeMultiplier.Set(m_TimeMultiplier);
}

// Starts at a random phase, so that different hearts don't beat at the same time.
void VampiricHighlight::StartPulse()
{
  constexpr const char* kHeartbeat =
      "0,0.3472669,0,0,0,0#0.09324758,0.4983923,0,0,0,0#0.1350482,0.3504823,0,0,0,0#0.2122186,0.1961415,0,0,0,0#"
      "0.3762058,0.9678457,-0.1061093,0.01929259,0.03215432,0.009646297#0.4565916,0.09646302,0,0,0,0#"
      "0.607717,0.4855306,0,0,0,0#0.7009646,0.3376206,0,0,0,0#1,0.3376206,0,0,0,0";
  constexpr int kSamples = 30;
  m_PulsePhase = static_cast<float>(EngineRand()) / static_cast<float>(kEngineRandMax);
  m_PulseCurve = ParseCurve(kHeartbeat);
  // The lookup table spares evaluating the curve itself at each draw.
  m_PulseCurve->CreateLookup(kSamples, 1.0f);
}

// Drawing

void VampiricHighlight::Render()
{
  if (m_PulseCurve)
    SendColors();
  const IVRendererNode* node = VisRenderer_cl::GetCurrentNode();
  // The texture belongs to the node that is being rendered, so it is set at each draw and not once
  // in SetupTechnique.
  if (VCompiledShaderPass* pass = node ? GetPass() : nullptr)
    pass->SetTexture("DepthAndObject", node->GetGBuffer(IVRendererNode::kGBuffer_DepthAndObject));
  AlternativeRendering::Render();
}

void VampiricHighlight::SendColors()
{
  const Colors colors = m_PulseCurve ? AdvancePulse()
                                     : Colors{m_Colors.rim * m_Intensity, m_Colors.inverseRim * m_Intensity,
                                              m_Colors.inner * m_Intensity};
  m_RimColor.Set(colors.rim);
  m_InvRimColor.Set(colors.inverseRim);
  m_InnerColor.Set(colors.inner);
}

// Between two beats, the rims don't glow but still cover the scene. At the peak of a beat, they cover three times as
// much.
VampiricHighlight::Colors VampiricHighlight::AdvancePulse()
{
  constexpr float kBeatsPerSecond = 1.0f;
  // The remainder keeps the phase below 1 and carries the excess into the next beat: 0.95 plus 0.1
  // becomes 0.05.
  m_PulsePhase = std::fmod(m_PulsePhase + Vision::GetTimer()->GetTimeDifference() * kBeatsPerSecond, 1.0f);
  const float strength = m_Intensity * m_PulseCurve->GetLookupValue(m_PulsePhase);
  // A strength of 0.5 gives a cover of 2, so a rim with an alpha of 0.2 gets 0.4 while its RGB is
  // halved. The strength includes the intensity and isn't clamped: at 1.5, the cover is 4.
  const float cover = std::lerp(1.0f, 3.0f, strength);
  const auto pulseRim = [&](const hkvVec4& rim) {
    return hkvVec4(rim.x * strength, rim.y * strength, rim.z * strength, rim.w * cover);
  };
  return {pulseRim(m_Colors.rim), pulseRim(m_Colors.inverseRim), m_Colors.inner * strength};
}

// Angels

void AngelicHighlight::Configure(const Colors& colors, float intensity)
{
  // Angels get a steady highlight that replaces the original rendering and can be hidden by the
  // scene. The base function reaches the angelic technique through the virtual CreateTechnique.
  VampiricHighlight::Configure(colors, false, true, false, intensity);
}

VSmartPtr<VCompiledTechnique> AngelicHighlight::CreateTechnique(const VTechniqueConfig& config) const
{
  return LoadTechnique("AngelicHighlight", config);
}
