#include "Game/GUI/Hud/AwarenessRadar.h"

#include "Game/GUI/Hud/ScreenMaskHandle.h"

// TODO(ai): replace these bodies.
AwarenessRadar::AwarenessRadar() = default;
AwarenessRadar::~AwarenessRadar() = default;
void AwarenessRadar::Reset() {}
void AwarenessRadar::OnHandleCallback(IVisCallbackDataObject_cl*) {}
void AwarenessRadar::ReportAwareness(float, VisObject3D_cl*) {}
void AwarenessRadar::SetAwarenessState(int state)
{
  m_State = state;
}
void AwarenessRadar::SetHostileTime(float, float) {}
void AwarenessRadar::Render() {}
void AwarenessRadar::SetCrosshairVisible(bool) {}
AwarenessRadar* GetAwarenessRadar()
{
  return nullptr;
}
void RegisterAwarenessRadarConsole() {}
