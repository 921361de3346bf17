#pragma once

#include "Game/Entities/VaelBaseEntity.h"

class VisTriggerSourceComponent_cl;

// Every target of the source, in the order in which they were linked; null is fine.
void FireTriggerTargets(VisTriggerSourceComponent_cl* source);

inline constexpr size_t kTextureNameSize = 4096;
// Copies a texture's name with its ending switched between "_on_diff." and "_off_diff.". False when it has neither, or
// is in that state already.
bool SwitchOnOffTextureName(char (&buffer)[kTextureNameSize], const char* textureName, bool on);

// A switch. The player uses it; triggers that reach it go on to its own targets, whether it may be used or not.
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
  VisTriggerSourceComponent_cl* GetTriggerSource() const { return m_Source; }

  bool VaelTriggerEnabled = true;  // the player may use it

private:
  VSmartPtr<VisTriggerSourceComponent_cl> m_Source;
};
