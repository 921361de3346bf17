#pragma once

#include "Engine/Base/Curve.h"
#include "Game/Effects/AlternativeRendering.h"

#include <array>

// The vampire sees living and dead through walls: a figure whose rim shines, and may beat like a heart.
class VampiricHighlight : public AlternativeRendering
{
  V_DECLARE_CLASS

public:
  static void VampiricHighlight_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { OnAttach(); }

  struct Colors
  {
    hkvVec4 rim;  // alpha: how thin it is
    hkvVec4 inverseRim;
    hkvVec4 inner;
  };
  // Switches it on. With manual depth check it is seen only in front of the scene.
  void Configure(const Colors& colors, bool renderOriginal, bool manualDepthCheck, bool pulsing, float intensity);

  void Render() override;
  virtual VSmartPtr<VCompiledTechnique> CreateTechnique(const VTechniqueConfig& config) const;

  enum class HighlightType : int32_t
  {
    Radio,
    Pda,
    UvGenerator,
    SoundTrap
  };
  HighlightType m_EditorHighlightType = HighlightType::Radio;
  bool IsPlacedInEditor() const { return m_IsPlacedInEditor; }

protected:
  void Activate(const Colors& colors, const VTechniqueConfig& config);
  void SendColors();

  float m_TimeMultiplier = 1.0f;
  float m_Intensity = 1.0f;

private:
  Colors GetPulsedColors() const;

  Colors m_Colors;
  VSmartPtr<Curve2D> m_PulseCurve;  // null when it doesn't pulse
  float m_PulseSpeed = 1.0f;        // beats a second
  float m_PulsePhase = 0.0f;        // 0 to 1
  bool m_IsPlacedInEditor = false;  // a level has it, not code

  VConstantBufferRegister m_RimColor;     // "RimColor"
  VConstantBufferRegister m_InvRimColor;  // "InvRimColor"
  VConstantBufferRegister m_InnerColor;   // "InnerColor"
};

// The sight of angels, who are known by another glow.
class AngelicHighlight : public VampiricHighlight
{
  V_DECLARE_CLASS

public:
  AngelicHighlight() { m_TimeMultiplier = -4.5f; }
  void Configure(const Colors& colors, float intensity);
  VSmartPtr<VCompiledTechnique> CreateTechnique(const VTechniqueConfig& config) const override;
};
