#pragma once

#include "Engine/Gui/Dialog.h"
#include "Engine/Scene/Object3D.h"

#include <set>
#include <vector>

class ScreenMaskHandle;
class VGUIMainContext;

// Shows who notices the avatar: an arrow towards each guard and camera, and a ring in the colour of the one that is
// most aware. Also holds how alarmed the guards of the level are, and draws the crosshair. The game object owns it.
class AwarenessRadar : public IVisCallbackHandler_cl
{
public:
  enum State : int
  {
    Normal = 1,
    Suspicious = 2,
    Hostile = 3
  };

  // Life
  AwarenessRadar();
  ~AwarenessRadar() override;
  void Reset();          // when a scene is loaded or unloaded
  void ExchangeState();  // with the current save stream: what the player knows already is no news after a load
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Reports, in every frame
  void ReportAwareness(float awareness, VisObject3D_cl* observer);  // 0 to 1
  void SetAwarenessState(int state);
  void ReportHostility() { m_IsSomebodyHostile = true; }  // of a guard in any zone
  void SetHostileTime(float remaining, float full);       // seconds until the guards calm down
  int GetAwarenessState() const { return m_State; }
  float GetLastMaximum() const { return m_LastMaximum; }                  // the highest awareness of the previous frame
  VisObject3D_cl* GetTopObserver() const { return m_TopObserver.Get(); }  // of this frame, so far

  void Render();  // once a frame
  void SetCrosshairVisible(bool visible);

  bool m_IsEnabled = true;  // false while the interface is blocked

private:
  struct Arrow
  {
    VWeakPtr<VisObject3D_cl> observer;  // null until a report of this frame claims it
    VSmartPtr<ScreenMaskHandle> mask;
  };

  void BeginFrame();
  void EndFrame();
  void PunishChallenger(const VisObject3D_cl& observer);
  void ShowArrow(float awareness, VisObject3D_cl& observer);
  void ShowRing(float awareness);
  void TellState();
  void TellThatAllIsWell();
  void UpdateZoneState();
  void ShowCrosshairObject(bool visible);

  int m_State = Normal;
  int m_ToldState = Normal;          // what the player has heard last
  bool m_HasNewState = false;        // a report of this frame
  bool m_IsSomebodyHostile = false;  // the same
  float m_SecondsOfSafety = 0.0f;
  VWeakPtr<VisObject3D_cl> m_TopObserver;
  float m_FrameMaximum = 0.0f;
  float m_LastMaximum = 0.0f;
  std::vector<Arrow> m_Arrows;
  VSmartPtr<ScreenMaskHandle> m_Ring;
  bool m_IsRingWanted = false;  // in this frame; a boss does not want it
  float m_SecondsWithoutRing = 0.0f;
  VSmartPtr<ScreenMaskHandle> m_Crosshair;
  VSmartPtr<VGUIMainContext> m_CrosshairObject;  // stands in the world, in stereo modes
  float m_HostileTime = 0.0f;
  float m_FullHostileTime = 0.0f;
  VWindowWeakPtr<VDialog> m_ZoneStateDialog;
  std::set<int64_t> m_PenalisedObservers;  // unique IDs
};

AwarenessRadar* GetAwarenessRadar();  // the game object's; null without one

void RegisterAwarenessRadarConsole();
