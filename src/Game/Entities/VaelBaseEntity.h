#pragma once

#include "Engine/Scene/Entity.h"

// Base of the game's placeable entities. A per-frame pass that a subclass doesn't override disables itself after its
// first call.
class VaelBaseEntity : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  static void VaelBaseEntity_BuildVarList(VARIABLE_LIST& list);

  // Life
  void InitFunction() override;
  bool PrepareSome() final;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { InitFunction(); }
  // Incremental set-up and tear-down, each run once in the entity's life. Return true while work remains.
  virtual bool PrepareResources() { return false; }
  virtual bool ReleaseResources() { return false; }

  // Per-frame passes
  void PreThinkFunction() override { SetPreThinkFunctionStatus(false); }
  void ThinkFunction() override { SetThinkFunctionStatus(false); }
  virtual void ParallelRenderThink() { m_WantsRenderThink = false; }
  static void RunParallelRenderThink();  // of all entities whose zone is loaded

  // Appearance
  void SetVisible(bool visible);
  bool IsVisible() const { return m_IsVisible; }
  bool m_IsAlwaysVisible = false;  // always counts as seen by the camera

protected:
  virtual void OnVisibilityChanged(bool /*visible*/) {}

private:
  void ApplyVisibility();

  bool m_IsVisible = true;
  bool m_WantsRenderThink = true;
  bool m_IsPrepared = false;
  bool m_IsReleased = false;
};
