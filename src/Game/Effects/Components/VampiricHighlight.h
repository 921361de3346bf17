#pragma once

#include "Engine/Base/Math/Curve.h"
#include "Game/Effects/Components/AlternativeRendering.h"

// The vampire sees living and dead through walls: a figure whose rim shines, and may beat like a heart.
class VampiricHighlight : public AlternativeRendering
{
  V_DECLARE_CLASS

public:
  VampiricHighlight();
  static void VampiricHighlight_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override;

  struct Colors  // light that is added to the picture; alpha: how much of the picture it covers
  {
    hkvVec4 rim;         // where the figure turns away from the eye
    hkvVec4 inverseRim;  // where it faces the eye
    hkvVec4 inner;       // everywhere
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
  bool IsPlacedInEditor() const { return placedInEditor; }

protected:
  float m_TimeMultiplier = 1.0f;  // how fast the shimmer rises

private:
  void SetupTechnique(bool manualDepthCheck);
  void StartPulse();
  Colors AdvancePulse();
  void SendColors();

  Colors m_Colors;
  float m_Intensity = 1.0f;
  VSmartPtr<Curve2D> m_PulseCurve;  // null when it doesn't pulse
  float m_PulsePhase = 0.0f;        // 0 to 1
  bool placedInEditor = false;      // a level has it, not code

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
