#pragma once

#include "Game/Effects/Components/VaelRenderComponent.h"

class VTextureObject;
class VisBaseEntity_cl;

// Shows a texture on its entity's screen, which is the first surface whose material name ends with "display". If the
// entity also has a LightGeometry, the screen is grey while that is off.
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

  void SetTexture(const char* fileName);  // null or "" restores the model's own texture
  const char* GetDisplayTexture() const;  // file name of the model's own texture on the screen; null if there is none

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

  VString m_TextureName;    // "" for none; the texture itself is held by the entity's surface set
  int m_SurfaceIndex = -1;  // -1 if there is no such surface
  bool glowLinked = false;  // the entity's LightGeometry owns the surface set; this component only changes its texture
};
