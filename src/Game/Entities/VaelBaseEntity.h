#pragma once

#include "Engine/Scene/Entity.h"

// Base of the game's entities. If a subclass doesn't override a per-frame pass, that pass is disabled after its first
// call.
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
  // Incremental initialisation and shutdown. Each is done once in the entity's life. These functions return true while
  // there is more to do.
  virtual bool PrepareResources() { return false; }
  virtual bool ReleaseResources() { return false; }

  // Per-frame passes
  void PreThinkFunction() override { SetPreThinkFunctionStatus(false); }
  void ThinkFunction() override { SetThinkFunctionStatus(false); }
  virtual void ParallelRenderThink() { m_WantsRenderThink = false; }
  static void RunParallelRenderThink();  // updates all entities whose zone is loaded

  // Appearance
  // Characters override this function, because they also lose their collision. Call VaelBaseEntity::SetVisible to hide
  // a character's picture only.
  virtual void SetVisible(bool visible);
  bool IsVisible() const { return m_IsVisible; }
  bool m_IsAlwaysVisible = false;  // always counts as visible to the camera

protected:
  virtual void OnVisibilityChanged(bool /*visible*/) {}

private:
  void ApplyVisibility();

  bool m_IsVisible = true;
  bool m_WantsRenderThink = true;
  bool m_IsPrepared = false;
  bool m_IsReleased = false;
};
