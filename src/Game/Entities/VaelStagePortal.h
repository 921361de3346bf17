#pragma once

#include "Engine/Scene/Trigger.h"

// An invisible box between two stages. When the streaming reference passes through it, the stage on that side becomes
// the current one.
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

  // Returns the first portal between two stages, in either direction, that is not excluded, or null. Intended for
  // scripts that guide the player to another stage; no level has one yet.
  static VaelStagePortal* FindBetween(std::string_view stage, std::string_view otherStage);
  static void OnReferenceTeleported();  // prevents a teleport from being treated as a crossing

  VString m_FirstStage;    // stage on the positive x side
  VString m_SecondStage;   // stage on the other side
  int32_t m_Excluded = 0;  // if not 0, FindBetween ignores this portal

private:
  bool HasPassedThrough(const hkvVec3& sample, const hkvAlignedBBox& box) const;
  void ReportCrossing(const hkvVec3& point) const;
  void DrawDebugShapes(const hkvVec3& sample, const hkvAlignedBBox& box) const;

  hkvVec3 m_PreviousSample = hkvVec3::Unset();
};

void RegisterStagePortalConsole();
