#pragma once

#include "Game/Entities/VaelBaseEntity.h"

class VisTriggerSourceComponent_cl;

// Fires all targets of the source in link order. The source may be null.
void FireTriggerTargets(VisTriggerSourceComponent_cl* source);

inline constexpr size_t kTextureNameSize = 4096;
// Copies a texture name, swapping "_on_diff." and "_off_diff.". Returns false if it has neither or is already in that
// state.
bool SwitchOnOffTextureName(char (&buffer)[kTextureNameSize], const char* textureName, bool on);

// Switches the texture of the object's display, if it has one, to its "_on_diff" or "_off_diff" form.
void SwitchDisplay(VisTypedEngineObject_cl& object, bool on);

// A switch that the player can use. Incoming triggers are passed on to its targets even while it is disabled.
class VaelTrigger : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  VaelTrigger();
  static void VaelTrigger_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  bool IsEnabled() const { return VaelTriggerEnabled; }
  void SetDisplayState(bool on);  // of its display and those of its children; call it after changing the flag
  VisTriggerSourceComponent_cl* GetTriggerSource() const { return m_Source; }

  bool VaelTriggerEnabled = true;  // the player may use it

private:
  void CreateBodyAndDisplay();

  VSmartPtr<VisTriggerSourceComponent_cl> m_Source;
};
