/*
 * Follows the streaming of zones through engine callbacks and keeps the AI side of each zone in
 * step with it. An entry is created as loading, becomes active once its objects are there,
 * switches to unloading and is finally erased; it passes through all these states only if the
 * events arrive in that order. The per-frame update and the lookups of active zones use this
 * status to leave out zones that are only partly there. The update also sums up the alarm of the
 * zones for the player's radar.
 */
#include "Game/AI/World/AIZoneMgr.h"

#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Queries/AIJobRequests.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/App/DebugOutput.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>

static AIZoneMgr* g_ZoneMgr = nullptr;

AIZoneMgr::AIZoneMgr()
{
  g_ZoneMgr = this;
  g_Callbacks.OnBeforeZoneLoaded.RegisterCallback(this);
  g_Callbacks.OnAfterZoneLoaded.RegisterCallback(this);
  g_Callbacks.OnBeforeZoneUnloaded.RegisterCallback(this);
  g_Callbacks.OnAfterZoneUnloaded.RegisterCallback(this);
  VXaitCallbacks::OnAfterNavMeshLoaded.RegisterCallback(this);
  g_Callbacks.OnAvatarTeleportStarted.RegisterCallback(this);
}

AIZoneMgr::~AIZoneMgr()
{
  g_ZoneMgr = nullptr;
}

AIZoneMgr* AIZoneMgr::Get()
{
  return g_ZoneMgr;
}

// Returns "" for the main layer, which has no zone.
static VString GetNameOfZone(const ZoneResource* zone)
{
  return zone ? zone->GetZoneName() : VString();
}

static void PrintEvent(const char* event, const VString& zoneName)
{
  if (g_AIDebug.ai_debugAIZoneMgr)
    DebugPrintFrame("AIZoneMgr::OnHandleCallback: received %s event for zone '%s'\n", event, zoneName.AsChar());
}

void AIZoneMgr::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The address of the sender tells which event arrived, and thus to which type the data may be
  // cast. A callback registered in addition needs its own branch here, or it ends up in
  // FollowZone, whose last branch erases a zone.
  if (data->m_pSender == &VXaitCallbacks::OnAfterNavMeshLoaded)
  {
    for (const auto& [name, zone] : m_Zones)
      zone->OnNavMeshLoaded();
  }
  else if (data->m_pSender == &g_Callbacks.OnAvatarTeleportStarted)
  {
    if (AIZone* zone = GetCurrentActiveZone())
      zone->MarkAIsNearTeleport(static_cast<PositionEventData*>(data)->m_Position);
  }
  else
    FollowZone(*data->m_pSender, static_cast<ZoneResource*>(static_cast<ObjectCallbackData*>(data)->m_Object));
}

// Updates the status of an AI zone. A cancelled load is reported as a loaded zone without objects, so every load ends.
void AIZoneMgr::FollowZone(const VisCallback_cl& event, ZoneResource* resource)
{
  const VString name = GetNameOfZone(resource);
  if (&event == &g_Callbacks.OnBeforeZoneLoaded)
  {
    PrintEvent("OnBeforeZoneLoaded", name);
    // Assigning replaces an entry that still exists under this name, so loading starts with a
    // fresh AIZone.
    m_Zones[name] = std::make_unique<AIZone>(resource);
    m_Zones[name]->m_Status = kZoneStatus_Loading;
    return;
  }
  AIZone* zone = FindZone(name.AsChar());
  if (&event == &g_Callbacks.OnAfterZoneLoaded)
  {
    PrintEvent("OnAfterZoneLoaded", name);
    if (!zone)
      return;
    // The status changes first, so that FindActiveZone already returns this zone while
    // OnZoneLoaded runs.
    zone->m_Status = kZoneStatus_Active;
    zone->OnZoneLoaded();
  }
  else if (&event == &g_Callbacks.OnBeforeZoneUnloaded)
  {
    PrintEvent("OnBeforeZoneUnloaded", name);
    if (!zone)
      return;
    // The jobs end while the zone still counts as active. Afterwards Update skips it, but FindZone
    // returns it until the entry is erased.
    zone->EndJobs();
    zone->m_Status = kZoneStatus_Unloading;
  }
  else
  {
    PrintEvent("OnAfterZoneUnloaded", name);
    m_Zones.erase(name);
  }
}

void AIZoneMgr::Update()
{
  for (const auto& [name, zone] : m_Zones)
  {
    if (zone->m_Status == kZoneStatus_Active)
      zone->Update();
  }
  if (AwarenessRadar* radar = GetAwarenessRadar())
    ReportAlarm(*radar);
}

// Guards also shoot and hunt through doorways, so the player is told of the most alarmed room, not only of his own.
void AIZoneMgr::ReportAlarm(AwarenessRadar& radar) const
{
  // The two maxima are taken separately, so they may come from different zones: hostile timers of
  // 4 and 9 give 9, whichever zone has the higher alarm. Without a shown active zone, the radar
  // goes back to Normal and 0.
  int alarm = AwarenessRadar::Normal;
  float hostileTime = 0.0f;
  for (const auto& [name, zone] : m_Zones)
  {
    if (zone->m_Status != kZoneStatus_Active || !zone->IsShown())
      continue;
    alarm = std::max(alarm, zone->GetAlarmOfGuards());
    hostileTime = std::max(hostileTime, zone->GetHostileTimer());
  }
  radar.SetAwarenessState(alarm);
  radar.SetHostileTime(hostileTime, ai_zoneHostileTimerDuration);
}

void AIZoneMgr::ResumeRequests()
{
  for (const auto& [name, zone] : m_Zones)
    zone->GetContext().requests->Resume();
}

AIZone* AIZoneMgr::FindZone(const char* name) const
{
  const auto zone = m_Zones.find(name);
  return zone == m_Zones.end() ? nullptr : zone->second.get();
}

AIZone* AIZoneMgr::FindActiveZone(const char* name) const
{
  AIZone* zone = FindZone(name);
  return zone && zone->m_Status == kZoneStatus_Active ? zone : nullptr;
}

AIZone* AIZoneMgr::FindZoneOfResource(const ZoneResource* resource) const
{
  return FindZone(GetNameOfZone(resource).AsChar());
}

AIZone* AIZoneMgr::GetCurrentActiveZone() const
{
  for (const auto& [name, zone] : m_Zones)
  {
    if (zone->m_Status == kZoneStatus_Active && zone->IsCurrentZone())
      return zone.get();
  }
  return nullptr;
}
