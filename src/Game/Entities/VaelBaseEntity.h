#pragma once

#include "Engine/Scene/Entity.h"

// Base of what designers place in a level. One that doesn't override a pass of the frame drops out of it after its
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
  // Work that takes many steps, once in its life each; true while more of it remains.
  virtual bool PrepareResources() { return false; }
  virtual bool ReleaseResources() { return false; }

  // Passes of a frame
  void PreThinkFunction() override { SetPreThinkFunctionStatus(false); }
  void ThinkFunction() override { SetThinkFunctionStatus(false); }
  virtual void ParallelRenderThink() { m_WantsRenderThink = false; }
  static void RunParallelRenderThink();  // of all entities whose zone is loaded

  // Looks
  void SetVisible(bool visible);
  bool IsVisible() const { return m_IsVisible; }
  bool m_IsAlwaysVisible = false;  // counts as seen by the camera, wherever it is

protected:
  virtual void OnVisibilityChanged(bool /*visible*/) {}
  void SetRenderThinkStatus(bool enabled) { m_WantsRenderThink = enabled; }

private:
  void ApplyVisibility();

  bool m_IsVisible = true;
  bool m_WantsRenderThink = true;
  bool m_IsPrepared = false;
  bool m_IsReleased = false;
};
