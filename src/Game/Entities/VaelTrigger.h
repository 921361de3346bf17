#pragma once

#include "Game/Entities/VaelBaseEntity.h"

class VisTriggerSourceComponent_cl;

// Fires all targets of the source in the order of their links. The source may be null.
void FireTriggerTargets(VisTriggerSourceComponent_cl* source);

inline constexpr size_t kTextureNameSize = 4096;
// Copies a texture name and exchanges "_on_diff." and "_off_diff.". Returns false if the name contains neither, or if
// it already has the right ending.
bool SwitchOnOffTextureName(char (&buffer)[kTextureNameSize], const char* textureName, bool on);

// If the object has a display, switches its texture to the "_on_diff" or "_off_diff" variant.
void SwitchDisplay(VisTypedEngineObject_cl& object, bool on);

// A switch that the player can use. It passes incoming triggers on to its targets, even while it is disabled.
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
  // Switches the displays of the trigger and its children; call it after changing VaelTriggerEnabled.
  void SetDisplayState(bool on);
  VisTriggerSourceComponent_cl* GetTriggerSource() const { return m_Source; }

  bool VaelTriggerEnabled = true;  // if false, the player can't use it

private:
  void CreateBodyAndDisplay();

  VSmartPtr<VisTriggerSourceComponent_cl> m_Source;
};
