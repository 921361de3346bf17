#pragma once

#include "Game/Effects/Components/VaelRenderComponent.h"

// Sets the same material user data on every surface of its entity, such as "base=gold". The surfaces keep it when the
// component is removed.
class MaterialOverride : public VaelRenderComponent
{
  V_DECLARE_CLASS

public:
  static void MaterialOverride_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;

protected:
  void OnAttach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  void Apply();

  VString MaterialString;
};
