#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/Effects/Components/VaelRenderComponent.h"

class DisplayComponent;
class VisBaseEntity_cl;

// Lets the emissive surfaces of a lamp ("illu...", "emis...") glow in a colour, and switches between its "_on_diff" and
// "_off_diff" textures.
class LightGeometry : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  static void LightGeometry_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void SetStatus(bool isOn);     // changes Status and applies the glow
  void SetGlow(bool isOn);       // applies the glow without changing Status
  hkvVec4 GetGlowColor() const;  // colour while the lamp is on; its luminance is at most 4

  int32_t Status = 1;
  hkvVec4 BaseColor{0.4f, 0.4f, 0.4f, 0.0f};
  float ColorMultiplierNew = 0.85f;

protected:
  void OnAttach() override;
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  VisBaseEntity_cl* GetEntity() const;
  DisplayComponent* GetDisplay() const;  // component of the same entity; null if there is none
  void LinkDisplay(bool isLinked);
  float GetEffectiveMultiplier() const;
  void ExchangeState();
};
