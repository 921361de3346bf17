#pragma once

#include "Engine/Scene/Trigger.h"

// An invisible box between two stages. When the streaming reference passes through it, the stage on that side is
// entered.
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

  // Returns the first portal between the two stages that is not excluded, in either direction, or null.
  static VaelStagePortal* FindBetween(std::string_view stage, std::string_view otherStage);
  static void OnReferenceTeleported();  // keeps a teleport from counting as a crossing

  VString m_FirstStage;    // on the positive x side
  VString m_SecondStage;   // on the other side
  int32_t m_Excluded = 0;  // non-zero: left out of the search for a portal between two stages

private:
  bool HasPassedThrough(const hkvVec3& sample, const hkvAlignedBBox& box) const;
  void ReportCrossing(const hkvVec3& point) const;
  void DrawDebugShapes(const hkvVec3& sample, const hkvAlignedBBox& box) const;

  hkvVec3 m_PreviousSample = hkvVec3::Unset();
};

void RegisterStagePortalConsole();
