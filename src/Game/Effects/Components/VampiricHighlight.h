#pragma once

#include "Engine/Base/Math/Curve.h"
#include "Game/Effects/Components/AlternativeRendering.h"

// The highlight of vampiric vision: a silhouette with a glowing rim that is visible through walls. It may pulse like a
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

  struct Colors  // RGB is added to the scene; alpha determines how much the scene is covered
  {
    hkvVec4 rim;         // colour at grazing angles
    hkvVec4 inverseRim;  // colour where the surface faces the camera
    hkvVec4 inner;       // colour of the whole silhouette
  };
  // Activates the highlight. If manualDepthCheck is set, objects in the scene can hide it.
  void Configure(const Colors& colors, bool renderOriginal, bool manualDepthCheck, bool pulsing, float intensity);

  void SetIntensity(float intensity);  // factor for all colours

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
  VSmartPtr<Curve2D> m_PulseCurve;  // null if the highlight doesn't pulse
  float m_PulsePhase = 0.0f;        // 0 to 1
  bool placedInEditor = false;      // the highlight is a part of the level; it was not created by code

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
