/*
 * Keeps the named stages and links each to a zone and a child layer. GetStage creates a stage on
 * first request, and a stage looks up its zone when it is first needed. A layer chosen while the
 * zone isn't loaded stays pending until ZoneContent::FinishLoading calls ApplyPendingLayer.
 */
#include "Game/World/Zones/StageTable.h"

#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

// One stage

ZoneResource* VaelStageState::GetZone()
{
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  // Only a hit is cached, so a miss is searched for again. After a hit, changing m_ZoneName has no
  // effect.
  if (!m_Zone && manager)
    m_Zone = manager->FindZoneByName(m_ZoneName.AsChar());
  return m_Zone;
}

void VaelStageState::SetChildLayer(const VString& layer)
{
  if (layer == m_ChildLayer)
    return;
  const ZoneResource* zone = GetZone();
  // With the zone loaded, this only records the choice; ApplyLayer has to show it.
  m_IsApplyPending = !layer.IsEmpty() && !(zone && zone->IsFullyLoaded());
  m_ChildLayer = layer;
}

void VaelStageState::ApplyLayer()
{
  m_IsApplyPending = true;
  ApplyPendingLayer();
}

void VaelStageState::ApplyPendingLayer()
{
  ZoneResource* zone = GetZone();
  if (!m_IsApplyPending || !zone || !zone->IsFullyLoaded())
    return;
  m_IsApplyPending = false;
  zone->GetContent().DeactivateOtherLayers(m_ChildLayer);
  zone->GetContent().ActivateLayer(m_ChildLayer);
}

// All stages

StageTable& GetStageTable()
{
  static StageTable table;
  return table;
}

VaelStageState* StageTable::GetStage(const VString& name)
{
  if (name.IsEmpty())
    return nullptr;
  VaelStageState* stage = FindStage(name);
  return stage ? stage : AddStage(name);
}

VaelStageState* StageTable::FindStage(const VString& name) const
{
  const auto found = std::ranges::find_if(m_Stages, [&](const auto& stage) { return stage->GetName().EqualsI(name); });
  return found != m_Stages.end() ? found->get() : nullptr;
}

VaelStageState* StageTable::AddStage(const VString& name)
{
  // Each stage has its own allocation, so this pointer stays valid while the vector grows, until
  // Clear.
  VaelStageState* stage = m_Stages.emplace_back(std::make_unique<VaelStageState>(name)).get();
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  if (manager && !manager->GetZoneSets().empty())
    stage->m_ZoneSet = manager->GetZoneSets().front().name;
  return stage;
}

VaelStageState* GetStageOfZone(const ZoneResource* zone)
{
  return zone ? GetStageTable().GetStage(zone->GetZoneName()) : nullptr;
}

void SetStageChildLayer(const VString& stageName, const VString& layer)
{
  VaelStageState* stage = GetStageTable().GetStage(stageName);
  if (!stage)
    return;
  // An empty layer leaves the earlier selection, but the zone is still made active.
  if (!layer.IsEmpty())
    stage->SetChildLayer(layer);
  if (ZoneResource* zone = stage->GetZone())
    zone->m_IsActive = true;
}
