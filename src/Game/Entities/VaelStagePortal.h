#pragma once

#include "Engine/Scene/Trigger.h"

// An invisible box between two stages. Who carries the scene's streaming through it enters the stage on that side.
class VaelStagePortal : public TriggerBoxEntity_cl
{
  V_DECLARE_CLASS

public:
  static void VaelStagePortal_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { InitFunction(); }
  void ThinkFunction() override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // The first that isn't excluded, whichever way it faces; or null.
  static VaelStagePortal* FindBetween(std::string_view stage, std::string_view otherStage);
  static void OnReferenceTeleported();  // its jump crosses no portal

  VString m_FirstStage;    // on the side of its x axis
  VString m_SecondStage;   // on the other side
  int32_t m_Excluded = 0;  // non-zero: left out of the search for a portal between two stages

private:
  bool HasPassedThrough(const hkvVec3& sample, const hkvAlignedBBox& box) const;
  void ReportCrossing(const hkvVec3& point) const;
  void DrawDebugShapes(const hkvVec3& sample, const hkvAlignedBBox& box) const;

  hkvVec3 m_PreviousSample = hkvVec3::Unset();
};

void RegisterStagePortalConsole();
