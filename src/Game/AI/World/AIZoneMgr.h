#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <memory>

class AIZone;
class ZoneResource;

// Keeps one AIZone for each streamed zone, from before it is loaded until after it is unloaded. The AI module owns it.
class AIZoneMgr : public IVisCallbackHandler_cl
{
public:
  AIZoneMgr();
  ~AIZoneMgr() override;
  static AIZoneMgr* Get();  // null before the AI has started and after it has ended
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  void Update();
  void ResumeRequests();  // after loading a game
  void ForgetAvatar();    // he is dead: the guards of all zones calm down

  // Null when there is none
  AIZone* FindZone(const char* name) const;                    // in any state
  AIZone* FindActiveZone(const char* name) const;              // only when it is loaded
  AIZone* FindZoneOfResource(const ZoneResource* zone) const;  // the zone of the main layer for null
  AIZone* GetCurrentActiveZone() const;                        // the one that the player is in

private:
  void FollowZone(const VisCallback_cl& event, ZoneResource* zone);

  AIMap<VString, std::unique_ptr<AIZone>> m_Zones;  // "" is the main layer
};
