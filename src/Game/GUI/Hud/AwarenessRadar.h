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
  void SetAwarenessState(int state);
  void SetHostileTime(float remaining, float full);  // seconds until the guards calm down
  // True while a guard in the room of the player or in one next to it fights or hunts him.
  bool AreGuardsHostile() const { return m_State == Hostile; }
  float GetLastMaximum() const { return m_LastMaximum; }  // highest awareness in the previous frame

  void Render();  // called once a frame
  void SetCrosshairVisible(bool visible);

  bool m_IsEnabled = true;  // false while the HUD is hidden

private:
  struct Arrow
  {
    VWeakPtr<VisObject3D_cl> observer;  // null if the arrow is not used in this frame
    VSmartPtr<ScreenMaskHandle> mask;
  };

  void BeginFrame();
  void EndFrame();
  void PunishChallenger(const VisObject3D_cl& observer);
  void ShowArrow(float awareness, VisObject3D_cl& observer);
  void ShowRing();
  void UpdateZoneState();
  void ShowCrosshairObject(bool visible);

  int m_State = Normal;
  float m_FrameMaximum = 0.0f;
  float m_LastMaximum = 0.0f;
  std::vector<Arrow> m_Arrows;
  VSmartPtr<VTextureObject> m_RingTexture;  // stays loaded: in a new room, a texture may come seconds after its request
  VSmartPtr<ScreenMaskHandle> m_Ring;
  bool m_IsRingWanted = false;  // the ring is shown in this frame; bosses don't cause one
  VSmartPtr<ScreenMaskHandle> m_Crosshair;
  VSmartPtr<VGUIMainContext> m_CrosshairObject;  // shown at a point in the scene; only in stereo modes
  float m_HostileTimeShare = 0.0f;               // remaining time of the alarm, from 1 to 0
  VWindowWeakPtr<VDialog> m_ZoneStateDialog;
  std::set<int64_t> m_PenalisedObservers;  // unique IDs of guards and cameras that cause no penalty any more
};

AwarenessRadar* GetAwarenessRadar();  // returns VaelGame's radar; null if there is no game

void RegisterAwarenessRadarConsole();
