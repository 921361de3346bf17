#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <memory>

class AIZone;
class AwarenessRadar;
class ZoneResource;

// Keeps one AIZone for each streamed zone, from before it is loaded until after it is unloaded. The AI module owns it.
class AIZoneMgr : public IVisCallbackHandler_cl
{
public:
  AIZoneMgr();
  ~AIZoneMgr() override;
  static AIZoneMgr* Get();  // null before the AI has started and after it has shut down
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  void Update();
  void ResumeRequests();  // call this after loading a game

  // These functions return null when there is no such zone.
  AIZone* FindZone(const char* name) const;                    // finds a zone in any state
  AIZone* FindActiveZone(const char* name) const;              // finds a zone only when it is loaded
  AIZone* FindZoneOfResource(const ZoneResource* zone) const;  // null stands for the main layer
  AIZone* GetCurrentActiveZone() const;                        // the zone in which the player is

private:
  void FollowZone(const VisCallback_cl& event, ZoneResource* zone);
  void ReportAlarm(AwarenessRadar& radar) const;

  AIMap<VString, std::unique_ptr<AIZone>> m_Zones;  // "" is the main layer
};
