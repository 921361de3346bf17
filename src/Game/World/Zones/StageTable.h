#pragma once

#include "Engine/Base/VString.h"

#include <memory>
#include <vector>

class VisTypedEngineObject_cl;
class ZoneResource;

// A named area of the scene: a zone with a choice of child layer and zone set.
class VaelStageState
{
public:
  explicit VaelStageState(const VString& name) : m_Name(name), m_ZoneName(name) {}

  const VString& GetName() const { return m_Name; }
  ZoneResource* GetZone();  // null when the scene has none of that name
  void SetChildLayer(const VString& layer);
  void ApplyLayer();         // now, or when its zone has been loaded
  void ApplyPendingLayer();  // once its zone is loaded

  VString m_Name;
  VString m_ZoneName;
  VString m_ChildLayer;
  VString m_ZoneSet;
  VString m_TextId;               // text id shown in the list of saved games
  bool m_IsApplyPending = false;  // the layer is switched when the zone has been loaded

private:
  ZoneResource* m_Zone = nullptr;
};

// The stages of the running scene, in the order of their creation.
class StageTable
{
public:
  VaelStageState* GetStage(const VString& name);         // created on first request; null for an empty name
  VaelStageState* FindStage(const VString& name) const;  // null if it does not exist yet
  const std::vector<std::unique_ptr<VaelStageState>>& GetStages() const { return m_Stages; }
  void Clear() { m_Stages.clear(); }

private:
  VaelStageState* AddStage(const VString& name);

  std::vector<std::unique_ptr<VaelStageState>> m_Stages;
};

StageTable& GetStageTable();
VaelStageState* GetStageOfZone(const ZoneResource* zone);  // the stage with the zone's name; null for a null zone
void SetStageChildLayer(const VString& stageName, const VString& layer);  // also keeps its zone active
