#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Dialog.h"
#include "Engine/Scene/Object3D.h"

#include <set>
#include <vector>

class ScreenMaskHandle;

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
  void Reset();  // when a scene is loaded or unloaded
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Reports, in every frame. The awareness is 0 to 1.
  void ReportAwareness(float awareness, VisObject3D_cl* observer);
  void SetAwarenessState(int state);
  int GetAwarenessState() const { return m_State; }
  void SetHostileTime(float remaining, float full);  // seconds until the guards calm down, for the bar

  void Render();  // once a frame
  void SetCrosshairVisible(bool visible);

  // What the last frame has reported
  float GetMaxAwareness() const { return m_LastMaximum; }
  VisObject3D_cl* GetTopObserver() const { return m_TopObserver.Get(); }

  bool m_IsEnabled = true;  // false while the interface is blocked

private:
  struct Arrow
  {
    VWeakPtr<VisObject3D_cl> observer;
    VSmartPtr<ScreenMaskHandle> mask;
  };

  int m_State = Normal;
  VWeakPtr<VisObject3D_cl> m_TopObserver;
  float m_FrameMaximum = 0.0f;
  float m_LastMaximum = 0.0f;
  std::vector<Arrow> m_Arrows;
  VSmartPtr<ScreenMaskHandle> m_Ring;
  VSmartPtr<ScreenMaskHandle> m_Crosshair;
  float m_HostileTime = 0.0f;
  float m_FullHostileTime = 0.0f;
  VWindowWeakPtr<VDialog> m_ZoneStateDialog;
  std::set<int64_t> m_PenalisedObservers;  // unique IDs
};

AwarenessRadar* GetAwarenessRadar();  // the game object's; null without one

void RegisterAwarenessRadarConsole();
