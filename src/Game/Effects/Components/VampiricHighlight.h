#pragma once

#include "Engine/Base/Math/Curve.h"
#include "Game/Effects/Components/AlternativeRendering.h"

// The highlight of vampiric vision: a silhouette with a glowing rim, visible through walls, that may pulse like a
// heartbeat.
class VampiricHighlight : public AlternativeRendering
{
  V_DECLARE_CLASS

public:
  VampiricHighlight();
  static void VampiricHighlight_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override;

  struct Colors  // RGB is added to the scene; alpha is how much it covers the scene
  {
    hkvVec4 rim;         // at grazing angles
    hkvVec4 inverseRim;  // where the surface faces the camera
    hkvVec4 inner;       // over the whole silhouette
  };
  // Activates the highlight. With manualDepthCheck it is hidden where the scene is in front of it.
  void Configure(const Colors& colors, bool renderOriginal, bool manualDepthCheck, bool pulsing, float intensity);

  void SetIntensity(float intensity);  // a factor on all colours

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
  float m_TimeMultiplier = 1.0f;  // speed of the shimmer

private:
  void SetupTechnique(bool manualDepthCheck);
  void StartPulse();
  Colors AdvancePulse();
  void SendColors();

  Colors m_Colors;
  float m_Intensity = 1.0f;
  VSmartPtr<Curve2D> m_PulseCurve;  // null when it doesn't pulse
  float m_PulsePhase = 0.0f;        // 0 to 1
  bool placedInEditor = false;      // loaded from a level rather than created by code

  VConstantBufferRegister m_RimColor;     // "RimColor"
  VConstantBufferRegister m_InvRimColor;  // "InvRimColor"
  VConstantBufferRegister m_InnerColor;   // "InnerColor"
};

// The variant of the highlight that is used for angels.
class AngelicHighlight : public VampiricHighlight
{
  V_DECLARE_CLASS

public:
  AngelicHighlight() { m_TimeMultiplier = -4.5f; }
  void Configure(const Colors& colors, float intensity);
  VSmartPtr<VCompiledTechnique> CreateTechnique(const VTechniqueConfig& config) const override;
};
