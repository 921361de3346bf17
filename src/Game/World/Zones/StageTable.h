#pragma once

#include "Engine/Base/VString.h"

#include <memory>
#include <vector>

class VisTypedEngineObject_cl;
class ZoneResource;

// A named area of the scene. It consists of a zone, a selected child layer and a zone set.
class VaelStageState
{
public:
  explicit VaelStageState(const VString& name) : m_Name(name), m_ZoneName(name) {}

  const VString& GetName() const { return m_Name; }
  ZoneResource* GetZone();  // null if the scene has no zone of this name
  void SetChildLayer(const VString& layer);
  void ApplyLayer();         // applies the layer immediately, or when the zone has been loaded
  void ApplyPendingLayer();  // applies the layer if it is pending and the zone is loaded

  VString m_Name;
  VString m_ZoneName;
  VString m_ChildLayer;
  VString m_ZoneSet;
  VString m_TextId;               // text ID that is shown in the list of saved games
  bool m_IsApplyPending = false;  // the layer must be applied when the zone has been loaded

private:
  ZoneResource* m_Zone = nullptr;
};

// The stages of the running scene in the order of their creation.
class StageTable
{
public:
  VaelStageState* GetStage(const VString& name);         // creates the stage if necessary; null for an empty name
  VaelStageState* FindStage(const VString& name) const;  // null if it doesn't exist
  const std::vector<std::unique_ptr<VaelStageState>>& GetStages() const { return m_Stages; }
  void Clear() { m_Stages.clear(); }

private:
  VaelStageState* AddStage(const VString& name);

  std::vector<std::unique_ptr<VaelStageState>> m_Stages;
};

StageTable& GetStageTable();
// Returns the stage with the zone's name; null for a null zone.
VaelStageState* GetStageOfZone(const ZoneResource* zone);
void SetStageChildLayer(const VString& stageName, const VString& layer);  // also keeps the stage's zone active
