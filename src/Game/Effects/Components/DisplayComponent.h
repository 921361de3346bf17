#pragma once

#include "Game/Effects/Components/VaelRenderComponent.h"

class VTextureObject;
class VisBaseEntity_cl;

// Shows a chosen texture on its entity's screen: the first surface whose material name ends in "display". With a
// LightGeometry on the same entity the screen is grey while that is off.
class DisplayComponent : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  DisplayComponent();
  ~DisplayComponent() override;
  static void DisplayComponent_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void GetDependencies(VResourceSnapshot& snapshot) override;

  void SetTexture(const char* fileName);  // null or "": the model's own texture again
  const char* GetDisplayTexture() const;  // file of the model's own texture on that surface; null without one

protected:
  void OnAttach() override;
  void OnDetach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  friend class LightGeometry;
  VisBaseEntity_cl* GetEntity() const;
  bool IsPowered() const;
  void Refresh() { Refresh(IsPowered()); }
  void Refresh(bool isPowered);
  void Restore();
  void Show(VTextureObject* texture);
  void ExchangeState();

  VString m_TextureName;    // "" for none; the entity's surface set holds the texture
  int m_SurfaceIndex = -1;  // -1 without a display surface
  bool glowLinked = false;  // the owner's LightGeometry owns the surface set, and the display writes into it
};
