#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Dialog.h"
#include "Engine/Scene/Object3D.h"

#include <set>
#include <vector>

class ScreenMaskHandle;
class VGUIMainContext;
class VTextureObject;

// Returns the colour of all signs of an observer's awareness: from white for 0 to red for 1.
VColorRef GetAwarenessColor(float awareness);

// Calculates the direction on the screen in which the HUD shows a point of the scene: up if it is ahead of the camera,
// down if it is behind; y points down. Returns false if there is none.
bool GetRadarDirection(const hkvVec3& point, hkvVec2& direction);

// Shows who notices the avatar: an arrow towards each guard and camera, and a ring in the colour of the one with the
// highest awareness. It also stores how alarmed the guards of the level are, and draws the crosshair. VaelGame owns it.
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
  void Reset();          // called when a scene is loaded or unloaded
  void ExchangeState();  // reads or writes the current save stream, so that the player isn't told again after loading
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Reports, which must be repeated in every frame
  void ReportAwareness(float awareness, VisObject3D_cl* observer);  // 0 to 1
  void PointAt(VisObject3D_cl& enemy);  // shows an arrow to somebody who hasn't noticed the avatar
  void SetAwarenessState(int state);
  // Called for zones with hostile guards, also for those that the player has left, with the seconds until they calm
  // down.
  void ReportHostility(float remainingTime, float fullTime);
  // True while a guard in the room of the player fights or hunts him. AIZoneMgr::IsAvatarNoticed also tells of guards
  // who begin to see him.
  bool AreGuardsHostile() const { return m_State == Hostile; }
  float GetLastMaximum() const { return m_LastMaximum; }    // highest awareness in the previous frame
  bool WasRingVisible() const { return m_WasRingVisible; }  // in the previous frame
  std::vector<VRectanglef> GetArrowBoxes() const;           // pixels
  // Observer with the highest awareness in this frame.
  VisObject3D_cl* GetTopObserver() const { return m_TopObserver.Get(); }

  void Render();  // called once a frame
  void SetCrosshairVisible(bool visible);

  bool m_IsEnabled = true;  // false while the HUD is hidden

private:
  struct Arrow
  {
    VWeakPtr<VisObject3D_cl> observer;  // null if the arrow is not used in this frame
    VSmartPtr<ScreenMaskHandle> mask;
    bool isOfBoss = false;  // has a shape of its own
  };

  void BeginFrame();
  void EndFrame();
  void PunishChallenger(const VisObject3D_cl& observer);
  void ShowArrow(float awareness, VisObject3D_cl& observer);
  void ShowRing(const VisObject3D_cl* observer);
  void FadeRingBehindPeople();
  void TellState();
  void TellThatAllIsWell();
  void UpdateZoneState();
  void ShowCrosshairObject(bool visible);

  int m_State = Normal;
  int m_ToldState = Normal;          // last state that the player was told
  bool m_HasNewState = false;        // the state was reported in this frame
  bool m_IsSomebodyHostile = false;  // a hostile guard was reported in this frame
  bool m_IsHuntOn = false;           // the same for the last frame in which the guards thought
  float m_SecondsOfSafety = 0.0f;
  VWeakPtr<VisObject3D_cl> m_TopObserver;
  float m_FrameMaximum = 0.0f;
  float m_LastMaximum = 0.0f;
  std::vector<Arrow> m_Arrows;
  VSmartPtr<VTextureObject> m_RingTexture;  // stays loaded: in a new room, a texture may come seconds after its request
  VSmartPtr<ScreenMaskHandle> m_Ring;
  bool m_IsRingWanted = false;  // the ring is shown in this frame; bosses don't cause one
  bool m_WasRingVisible = false;
  float m_RingAlpha = 1.0f;
  float m_SecondsWithoutRing = 0.0f;
  VSmartPtr<ScreenMaskHandle> m_Crosshair;
  VSmartPtr<VGUIMainContext> m_CrosshairObject;  // shown at a point in the scene; only in stereo modes
  float m_FrameHostileTimeShare = 0.0f;
  float m_HostileTimeShare = 0.0f;  // remaining time of the alarm, from 1 to 0
  VWindowWeakPtr<VDialog> m_ZoneStateDialog;
  std::set<int64_t> m_PenalisedObservers;  // unique IDs of guards and cameras that cause no penalty any more
};

AwarenessRadar* GetAwarenessRadar();  // returns VaelGame's radar; null if there is no game

void RegisterAwarenessRadarConsole();
