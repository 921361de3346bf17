#include "Game/Avatar/Avatar.h"

// TODO(avatar): cover, ledges and zoom.
void Avatar::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  GrannyEntity::OnHandleCallback(data);
}
bool Avatar::StartCoverMove(const CoverCandidate&, bool)
{
  return false;
}
void Avatar::LeaveCover(bool) {}
bool Avatar::FindCoverSwitch(float)
{
  return false;
}
void Avatar::StartRailingJump(VaelLedge*, const hkvVec3&) {}
void Avatar::EnterLedge() {}
void Avatar::LeaveLedge() {}
void Avatar::TryClimbOverRailing() {}
void Avatar::FinishLedgeMove() {}
void Avatar::SetZoom(bool) {}
void Avatar::UpdateCoverAndLedge() {}
void Avatar::UpdateZoomFocus() {}
void Avatar::UpdateSkillVision() {}
void Avatar::ReleaseCoverHands() {}
