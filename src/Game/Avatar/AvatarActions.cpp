/*
 * Turns the player's controls into the avatar's actions. HandleControls runs through a table of
 * triggers and handlers in a fixed order; kills, skills and drags go on to the selection manager,
 * cover moves to StartCoverMove. m_bShadowLeapPressed and m_fKillHoldTime carry a press from one
 * frame to the next, so that a later hold, release or click can decide what becomes of it. A
 * release may go by while the avatar isn't free, so HandleControls also watches for the moment
 * when it is free again and catches up.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Entity.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Rendering/DisplayMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
constexpr const char* kOpenDoorClip = "pla_open_door_01";
constexpr float kDrainHoldTime = 0.5f;  // seconds
// Marks a press that has had an effect, so that holding or releasing the control has none.
constexpr float kPressIsConsumed = -FLT_MAX;

bool IsPadInUse()
{
  return GetInputMap()->m_ActiveDevice == 1;
}

bool IsDown(InputTrigger held)
{
  return GetInputMap()->GetTriggerState(held) != 0.0f;
}
}

// Conditions for acting

bool Avatar::IsCastingRangedSkill() const
{
  constexpr const char* kClips[] = {"pla_rangecombat",
                                    "pla_rangecombat_sneak",
                                    "pla_rangecombat_confuse",
                                    "pla_rangecombat_massconfuse",
                                    "pla_rangecombat_confuse_sneak",
                                    "pla_rangecombat_massconfuse_sneak"};
  return std::ranges::any_of(kClips, [this](const char* clip) { return IsPlayingOneShotNamed(clip); });
}

bool Avatar::IsOpeningDoor() const
{
  return IsPlayingOneShotNamed(kOpenDoorClip);
}

// Says nothing about m_bControlEnabled or dragging: an avatar that drags a body is still free,
// which OnDragReleased needs in order to let go of it. CanAct is the stricter test for starting
// something new.
bool Avatar::IsFree() const
{
  return m_bAlive && !VaelGame::Get()->IsBlocked(BlockKind::Input) && !IsCastingRangedSkill() && !IsOpeningDoor();
}

bool Avatar::CanAct() const
{
  return m_bControlEnabled && IsFree() && !m_bDragging;
}

// A consumed press has a negative hold time, so this holds only between a press and the moment it
// takes effect; the 0.0 of a fresh press already counts.
bool Avatar::IsDrainingTarget(const VisTypedEngineObject_cl* target) const
{
  return GetSelectionManager()->CanDrain(target) && m_fKillHoldTime >= 0.0f && IsDown(kTrigger_KillHeld) && CanAct();
}

bool Avatar::IsAimingLeap() const
{
  return m_bShadowLeapPressed && GetInputMap() && IsDown(kTrigger_ShadowLeapHeld);
}

void Avatar::SetControlEnabled(bool isEnabled)
{
  m_bMovementEnabled = m_bControlEnabled = isEnabled;
}

// Calls of the handlers

// In a long frame, a control may be pressed and released at once. The handler of the release comes after those of the
// clicks that it must not hide, and ignores a control that is down again.
void Avatar::HandleControls()
{
  // OnShadowLeapCancelled runs before OnShadowLeapPressed, so that a new press in the same frame
  // survives the cancel. OnCoverPressed runs before OnCoverHeld, so that the dash is requested
  // before its target is read.
  static constexpr std::pair<InputTrigger, void (Avatar::*)()> kHandlers[] = {
      {kTrigger_VampireVision, &Avatar::OnVampiricVision},
      {kTrigger_VampireVisionHeld, &Avatar::OnVampiricVisionHeld},
      {kTrigger_VampireVisionReleased, &Avatar::OnVampiricVisionReleased},
      {kTrigger_ActivateSkill, &Avatar::OnActivateSkillPressed},
      {kTrigger_CancelLeap, &Avatar::OnShadowLeapCancelled},
      {kTrigger_ShadowLeap, &Avatar::OnShadowLeapPressed},
      {kTrigger_KillHeld, &Avatar::OnKillHeld},  // the time before a press doesn't count
      {kTrigger_Kill, &Avatar::OnKillPressed},
      {kTrigger_KillReleased, &Avatar::OnKillReleased},
      {kTrigger_ShadowLeapReleased, &Avatar::OnShadowLeapReleased},
      {kTrigger_DragCorpse, &Avatar::OnDragPressed},
      {kTrigger_DragCorpseReleased, &Avatar::OnDragReleased},
      {kTrigger_Cover, &Avatar::OnCoverPressed},
      {kTrigger_CoverHeld, &Avatar::OnCoverHeld},
      {kTrigger_CoverReleased, &Avatar::OnCoverReleased},
      {kTrigger_SneakToggle, &Avatar::OnSneakTogglePressed},
      {kTrigger_ZoomToggle, &Avatar::OnZoomTogglePressed},
  };
  for (const auto& [trigger, handler] : kHandlers)
    if (IsDown(trigger))
      (this->*handler)();
  // The handlers run first, as they may start a clip that ends the freedom. exchange yields the
  // old value and stores the new one, so the call is made only on the change from not free to
  // free: false then true makes it, true then true doesn't.
  if (!std::exchange(m_WasFree, IsFree()) && m_WasFree)
    LetGoOfReleasedControls();
  if (IsFree() && !GetInstantKillManager().IsRunning())
    CrouchAgain();
}

// Handles controls that were released while a menu was open or the avatar couldn't act. Their handlers have not been
// called, or had no effect.
void Avatar::LetGoOfReleasedControls()
{
  if (!IsDown(kTrigger_DragCorpseHeld))
    OnDragReleased();
  if (!IsDown(kTrigger_CoverHeld))
    OnCoverReleased();
  if (!IsDown(kTrigger_VampireVisionHeld))
    OnVampiricVisionReleased();
  if (!IsDown(kTrigger_ShadowLeapHeld))
    m_bShadowLeapPressed = false;
  if (!IsDown(kTrigger_KillHeld))
    m_fKillHoldTime = kPressIsConsumed;
}

// Goes further than LetGoOfReleasedControls: a leap or kill press is dropped even if its control
// is still down, so that the player has to press again. A held drag, cover or vision control keeps
// its effect.
void Avatar::ReleaseControls()
{
  LetGoOfReleasedControls();
  m_bShadowLeapPressed = false;
  m_fKillHoldTime = kPressIsConsumed;
}

// Vampiric vision

void Avatar::OnVampiricVision()
{
  Skill* vision = GetSkillManager().GetSkill("vampiric_vision");
  // An input block forbids vision, except while an instant kill runs.
  if (m_bControlEnabled && !IsShadowKillSelected() && vision && vision->IsUsableNow() && !vision->m_bActive &&
      (!VaelGame::Get()->IsBlocked(BlockKind::Input) || GetInstantKillManager().IsRunning()))
    vision->TryActivate(nullptr);
}

void Avatar::OnVampiricVisionHeld()
{
  auto* vision = static_cast<VampiricVisionSkill*>(GetSkillManager().GetSkill("vampiric_vision"));
  if (m_bControlEnabled && !m_bTeleporting && vision)
    vision->m_fSpeedupFactor = GetSkillManager().GetValue("vampiric_vision_speedup_factor", 0.5f);
}

void Avatar::OnVampiricVisionReleased()
{
  GetSkillManager().StopSkill("vampiric_vision");
}

// Skills and kills. The same control opens doors, drains and kills.

void Avatar::OnActivateSkillPressed()
{
  const Skill* selected = GetSkillManager().GetSelectedSkill();
  if (!m_bControlEnabled)
    return;
  if (selected && selected->m_bActive)
    PlayCooldownDenyFeedback();
  else if (CanAct())
    GetSelectionManager()->PerformAction(kSkillActions);
}

// With mouse and keyboard, a press that leads a leap somewhere does nothing else.
void Avatar::OnKillPressed()
{
  if (!m_bControlEnabled)
    return;
  // Tested before IsFree, so that the press can end a drain whatever else holds the avatar up.
  if (GetInstantKillManager().IsDraining())
  {
    // If the player has let go of this victim before, he holds the control for the next drink.
    m_fKillHoldTime = GetInstantKillManager().AbortDrain() ? kPressIsConsumed : 0.0f;
    return;
  }
  if (!IsFree())
    return;
  if (m_bDragging)
    return StopDragging();
  if (m_eMoveState == AvatarMoveState::OnLedge)
    return TryClimbOverRailing();
  SelectionManager& selection = *GetSelectionManager();
  const bool isForLeap = m_bShadowLeapPressed && !IsPadInUse() && selection.IsOffered(kTeleportActions);
  const bool hasStarted = selection.PerformAction(isForLeap ? kTeleportActions : kKillPressActions);
  // A press that started nothing begins at 0.0 and stays open: it becomes a drain if held or a
  // kill if released. A leap press is consumed even if the leap failed, so that its release
  // doesn't kill.
  m_fKillHoldTime = hasStarted || isForLeap ? kPressIsConsumed : 0.0f;
}

void Avatar::OnKillHeld()
{
  if (!CanAct())
    return;
  // With frames of 0.125 s, the fourth one after the press reaches 0.5 and tries to drain. If no
  // drain starts, the time keeps growing and each further frame tries again. Adding a frame's time
  // to -FLT_MAX leaves it unchanged, as the step is far below the precision of so large a float,
  // so a consumed press can't reach the limit.
  m_fKillHoldTime += Vision::GetTimer()->GetTimeDifference();
  if (m_fKillHoldTime >= kDrainHoldTime && GetSelectionManager()->PerformAction(UsableActionType::Drain))
    m_fKillHoldTime = kPressIsConsumed;
}

void Avatar::OnKillReleased()
{
  if (IsDown(kTrigger_KillHeld))
    return;
  // Reads the old time and resets it in one go. A press held for 0.2 s gives a kill, and so does
  // one held for 0.7 s if no drain could start. A consumed one gives nothing.
  const bool isConsumed = std::exchange(m_fKillHoldTime, kPressIsConsumed) < 0.0f;
  if (!isConsumed && IsFree() && !m_bDragging)
    GetSelectionManager()->PerformAction(UsableActionType::Kill);
}

// Dragging

void Avatar::OnDragPressed()
{
  if (m_bControlEnabled && IsFree())
    GetSelectionManager()->PerformAction(UsableActionType::Drag);
}

void Avatar::OnDragReleased()
{
  if (IsFree() && m_bDragging && !IsDown(kTrigger_DragCorpseHeld))
    StopDragging();
}

// Cover

void Avatar::OnCoverPressed()
{
  if (m_bControlEnabled)
    VaelGame::Get()->GetCoverFinder().RequestCoverDash();
}

void Avatar::OnCoverHeld()
{
  const Skill* vision = GetSkillManager().GetSkill("vampiric_vision");
  // Runs again in each frame of the hold until a valid target turns up. StartCoverMove then
  // changes m_eMoveState, so the test for Normal keeps later frames from starting the move anew.
  if (!m_bControlEnabled || m_Permissions.SkillCover == 0 || (vision && vision->m_bActive) || !IsFree() ||
      m_eMoveState != AvatarMoveState::Normal)
    return;
  const CoverCandidate& cover = VaelGame::Get()->GetCoverFinder().GetCoverDashTarget();
  TutorialActionFilter* tutorial = VaelGame::Get()->m_TutorialFilter;
  if (cover.isValid && (!tutorial || tutorial->AllowTeleport(TutorialActionFilter::Teleport::Cover, cover)))
    StartCoverMove(cover, true);
}

void Avatar::OnCoverReleased()
{
  // Unlike IsFree, this lets the avatar leave cover during a ranged cast.
  if (m_Permissions.SkillCover != 0 && IsInCover() && m_bAlive && !VaelGame::Get()->IsBlocked(BlockKind::Input))
    LeaveCover(true);
}

// Shadow leap. With a gamepad, the avatar leaps when the control is released; with mouse and keyboard, when the player
// presses the kill control.

void Avatar::OnShadowLeapPressed()
{
  m_bShadowLeapPressed |= m_bControlEnabled;
}

void Avatar::OnShadowLeapCancelled()
{
  if (IsPadInUse())
    m_bShadowLeapPressed = false;
}

void Avatar::OnShadowLeapReleased()
{
  // The order of the operands matters. A control that is down again keeps the flag; otherwise the
  // flag is cleared even if the avatar isn't free or no gamepad is in use, and just the leap is
  // left out.
  if (!IsDown(kTrigger_ShadowLeapHeld) && std::exchange(m_bShadowLeapPressed, false) && IsFree() && IsPadInUse())
    GetSelectionManager()->PerformAction(kTeleportActions);
}

// Stance and view

void Avatar::OnSneakTogglePressed()
{
  if (m_Permissions.SkillSneak == 0 || !IsFree() || m_eMoveState != AvatarMoveState::Normal)
    return;
  if (m_bSneaking && CheckCapsuleOverlap() > 0)  // the ceiling is too low
    return;
  m_bSneaking = !m_bSneaking;
  SetMoveType(m_bSneaking ? MOVE_SNEAK : MOVE_NORMAL);
}

void Avatar::OnZoomTogglePressed()
{
  if (CanAct() && GetGameGlobals()->GetSettings().GetString("Screen.Stereo3D.Mode") != "rift")
    SetZoom(GetCamera().m_ZoomFieldOfView == 0.0f);
}

// Called by other classes

void Avatar::PlayOpenDoor(VaelDoor& door)
{
  AnimPlayRequest request(kOpenDoorClip);
  request.m_vTargetPosition = GetPosition();
  request.m_vTargetDirection = Flatten(door.GetBoundingBox().GetCenter() - GetPosition());
  PlayAnimation(request);
  // The door is toggled as the clip starts, not at its end; meanwhile IsOpeningDoor keeps the
  // avatar from being free.
  door.Toggle(&GetPosition());
}

void Avatar::EnterCutsceneMode(bool full)
{
  m_bShadowLeapPressed = false;
  m_fKillHoldTime = kPressIsConsumed;
  if (Skill* selected = GetSkillManager().GetSelectedSkill())
    selected->Stop();
  GetSkillManager().StopSkill("vampiric_vision");
  if (full)
    EndMoves();
  GetCamera().ResetParameters();
  VaelBaseEntity::SetVisible(true);
}

// LeaveCover sets the state to Normal, so the ledge test after it then fails. States in between,
// such as EnteringCover or ClimbingRailing, are left alone.
void Avatar::EndMoves()
{
  if (m_bDragging)
    StopDragging();
  if (m_eMoveState == AvatarMoveState::InCover)
    LeaveCover(true);
  if (m_eMoveState == AvatarMoveState::OnLedge)
    LeaveLedge();
}
