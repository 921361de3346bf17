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
constexpr const char* kOpenDoorSneakClip = "pla_open_door_01_sneak";
constexpr float kDrainHoldTime = 0.5f;  // seconds
constexpr float kPatience = 0.5f;       // seconds for which a request waits until the avatar is free
// When the avatar can act again, or aims a leap, the selection needs a moment, and some frames, to find what is there.
constexpr float kTimeToLookRound = 0.15f;  // seconds
constexpr float kFramesToLookRound = 6.0f;
// Marks a press that has had an effect, so that holding or releasing the control has none.
constexpr float kPressIsConsumed = -FLT_MAX;
// Marks a press that has begun a leap. Releasing it doesn't strike the guard at the landing place, but holding it
// drinks from him.
constexpr float kPressHasLeapt = -0.15f;  // seconds

bool IsPadInUse()
{
  return GetInputMap()->m_ActiveDevice == 1;
}

// False if the player has chosen that one press begins a drink and another one ends it.
bool HoldsForDrain()
{
  return GetGameGlobals()->GetSettings().GetBool("Gameplay.HoldKeyForDrain");
}

// True after a parry, and while the avatar lets go of somebody from whom he has not drunk enough.
bool WillVictimStand()
{
  const InstantKillManager& kills = GetInstantKillManager();
  const Enemy* victim = kills.m_pVictim.Get();
  return kills.IsRunning() && victim && victim->IsActive() && !kills.IsSureToFell(*victim);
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
  return IsPlayingOneShotNamed(kOpenDoorClip) || IsPlayingOneShotNamed(kOpenDoorSneakClip);
}

bool Avatar::IsFree() const
{
  return m_bAlive && !VaelGame::Get()->IsBlocked(BlockKind::Input) && !IsCastingRangedSkill() && !IsOpeningDoor();
}

bool Avatar::CanAct() const
{
  return m_bControlEnabled && IsFree() && !m_bDragging;
}

bool Avatar::IsHoldingForDrain() const
{
  return m_fKillHoldTime >= 0.0f && GetInputMap()->GetTriggerState(kTrigger_KillHeld) != 0.0f && CanAct();
}

bool Avatar::IsDrainingTarget(const VisTypedEngineObject_cl* target) const
{
  const bool isChosen = GetSelectionManager()->CanDrain(target) || (target && target == m_KillTarget.Get());
  return isChosen && IsHoldingForDrain();
}

// While the player keeps the control held after a leap, he still aims, but a press strikes first if the avatar has
// arrived beside somebody.
bool Avatar::IsLeapPrepared() const
{
  return m_bShadowLeapPressed && !(m_HasLeapt && GetSelectionManager()->IsOffered(UsableActionType::Kill));
}

bool Avatar::IsClickForLeap() const
{
  return IsLeapPrepared() && !IsPadInUse();
}

bool Avatar::IsAimingLeap() const
{
  const bool isHeld = GetInputMap() && GetInputMap()->GetTriggerState(kTrigger_ShadowLeapHeld) != 0.0f;
  return m_bShadowLeapPressed && (isHeld || IsLeapDue());
}

// Actions that the player requests while the avatar is busy

bool Avatar::IsBusy() const
{
  return !IsFree() || GetInstantKillManager().NeedsAvatar() || (m_HasLeapt && !HasLookedRound());
}

bool Avatar::HasLookedRound() const
{
  return m_TimeToLookRound <= 0.0f;
}

// Returns true if the press has had its effect. Otherwise, releasing the control strikes.
bool Avatar::PerformAction(uint32_t actions)
{
  SelectionManager& selection = *GetSelectionManager();
  const bool hasStarted = selection.PerformAction(actions) || selection.HasStartedScene();
  m_HasLeapt |= hasStarted && (actions & kTeleportActions) != 0;
  return hasStarted;
}

// Performs an action on what the player has selected. If the avatar still leaps, opens a door or strikes, the action
// follows when he has finished, unless that takes too long. Scenes don't count, because their presses are answers. The
// action also waits for the selection, which finds nothing during night sight, and a place to leap to only in the frame
// after the press of the leap's control. A press shortly before the avatar reaches somebody or something also counts,
// and a prompt that is still visible answers. A blow waits until the avatar has run up to the victim.
bool Avatar::RequestAction(uint32_t actions)
{
  constexpr float kShortPatience = 0.25f;  // seconds
  const SelectionManager& selection = *GetSelectionManager();
  const bool isOffered = selection.IsOffered(actions);
  const bool isBlow = (actions & UsableActionType::Kill) != 0;
  const bool isDue = !IsBusy() && (HasLookedRound() || isOffered) && !(isBlow && MustApproachVictim());
  const bool isEarly = !isOffered && (actions & kInteractionActions || selection.IsPromptVisible(actions));
  m_IsLateInNightSight = GetSkillManager().IsSkillActive("vampiric_vision");
  m_LateActions = !VaelGame::Get()->IsBlocked(BlockKind::Borders) && (!isDue || isEarly) ? actions : 0;
  m_fLateRequestTime = isDue ? kShortPatience : kPatience;
  m_LateRequestAge = 0.0f;
  return isDue && PerformAction(actions);
}

// Returns true if the player has clicked during a leap, or right after it, with the leap's control held.
bool Avatar::IsBlowOrLeapDue() const
{
  return IsLeapDue() && m_LateActions & kInteractionActions;
}

// Such a click strikes, or leaps on if there is nobody to strike. Whoever he has leapt to may come into the picture a
// moment after him. A door or another thing beside him isn't meant.
void Avatar::ChooseBlowOrLeap()
{
  constexpr float kTimeToLeapOn = 0.15f;  // seconds
  if (!IsBlowOrLeapDue() || !CanAct())
    return;
  if (GetSelectionManager()->IsOffered(UsableActionType::Kill))
    m_LateActions &= ~kTeleportActions;
  else if (!IsBusy() && !(m_fLateRequestTime > kTimeToLeapOn && GetSelectionManager()->IsBesideLeapVictim()))
    m_LateActions = kTeleportActions;
}

void Avatar::CarryOutLateRequest()
{
  constexpr float kLongestFrame = 0.1f;   // longer frames count less, because the selection needs some of them
  constexpr float kTimeToExplain = 1.0f;  // seconds; after that, the player wouldn't know which press is meant
  if (m_LateActions == 0)
    return;
  m_LateRequestAge += Vision::GetTimer()->GetUnslowedTimeDifference();
  // A click during a leap counts when the avatar arrives, however early it comes. It also waits for the selection,
  // which needs some frames to look round.
  const bool isInLeap = m_bTeleporting && m_LateActions & ~kTeleportActions;
  const bool isLookingRound = !HasLookedRound() && m_TimeToLookRound < kTimeToLookRound;
  if (!isInLeap && !isLookingRound)
    m_fLateRequestTime -= std::min(Vision::GetTimer()->GetUnslowedTimeDifference(), kLongestFrame);
  ChooseBlowOrLeap();
  // A click while a victim breaks free strikes as soon as that is possible, however long it takes, and uses no thing. A
  // leap waits, too: the notice about a parry asks for one at once. ChooseBlowOrLeap still needs to know of the click.
  if (m_LateActions & (UsableActionType::Kill | kTeleportActions) && WillVictimStand())
  {
    if (!IsBlowOrLeapDue())
      m_LateActions &= ~kKillPressActions;
    m_fLateRequestTime = kPatience;
  }
  const bool canStart = CanAct() && !GetInstantKillManager().NeedsAvatar() && !IsBlowOrLeapDue();
  // Skills and leaps start without a target, too: they tell the player what is missing.
  const bool needsTarget = !(m_LateActions & (kSkillActions | kTeleportActions));
  const bool isReady =
      canStart && (GetSelectionManager()->IsOffered(m_LateActions) || (!needsTarget && HasLookedRound()));
  const bool isNear = !IsBlowDue() || !MustApproachVictim();
  if (!(isReady && isNear) && (m_fLateRequestTime > 0.0f || (!isReady && IsLungingAtVictim())))
    return;
  const uint32_t actions = std::exchange(m_LateActions, 0);
  if (GetSkillManager().IsSkillActive("vampiric_vision"))
  {
    if (m_IsLateInNightSight)
      RefuseWithNotice("ui_notice_in_night_sight");
  }
  else if (isReady || (canStart && !needsTarget))
  {
    m_fKillHoldTime = kPressIsConsumed;
    PerformAction(actions);
  }
  else if (actions & (kTeleportActions | kSkillActions))
    RefuseWithNotice("ui_notice_too_early");
  else if (canStart && actions & UsableActionType::Kill && !m_HasPressActed && m_LateRequestAge < kTimeToExplain)
    ExplainMissedBlow(actions);
  if (GetInputMap()->GetTriggerState(kTrigger_ShadowLeapHeld) == 0.0f)
    m_bShadowLeapPressed = false;
}

// True while the avatar runs to somebody whom he can't strike yet, or who has walked away since the press.
bool Avatar::IsLungingAtVictim() const
{
  constexpr float kTimeToLunge = 2.0f;  // seconds
  return IsBlowDue() && CanAct() && m_LateRequestAge < kTimeToLunge &&
         GetSelectionManager()->FindLungeTarget(m_KillTarget.Get());
}

// A click right after letting go of the leap's control was meant as a leap.
void Avatar::ExplainMissedBlow(uint32_t actions) const
{
  constexpr float kOneGesture = 1.0f;  // seconds
  if (!IsPadInUse() && m_TimeSinceLeapAim - m_LateRequestAge < kOneGesture)
    RefuseWithNotice("ui_notice_leap_hold");
  else
    GetSelectionManager()->ExplainMiss(actions);
}

bool Avatar::IsLeapDue() const
{
  return (m_LateActions & kTeleportActions) != 0;
}

bool Avatar::IsBlowDue() const
{
  return (m_LateActions & UsableActionType::Kill) != 0;
}

void Avatar::SetControlEnabled(bool isEnabled)
{
  m_bMovementEnabled = m_bControlEnabled = isEnabled;
}

// Calls of the handlers

// Returns true if the player has let go of the control and pressed it again in the same long frame. He holds it now, so
// the release has no effect. A leap is different: it follows each release.
static bool IsHeldAgain(InputTrigger release)
{
  static constexpr std::pair<InputTrigger, InputTrigger> kHeldTriggers[] = {
      {kTrigger_KillReleased, kTrigger_KillHeld},
      {kTrigger_DragCorpseReleased, kTrigger_DragCorpseHeld},
      {kTrigger_CoverReleased, kTrigger_CoverHeld},
      {kTrigger_VampireVisionReleased, kTrigger_VampireVisionHeld},
  };
  const auto* row = std::ranges::find(kHeldTriggers, release, &std::pair<InputTrigger, InputTrigger>::first);
  return row != std::end(kHeldTriggers) && GetInputMap()->GetTriggerState(row->second) != 0.0f;
}

// In a long frame, a control may be pressed and released at once. The handler of the release comes after those of the
// clicks that it must not hide.
void Avatar::HandleControls()
{
  static constexpr std::pair<InputTrigger, void (Avatar::*)()> kHandlers[] = {
      {kTrigger_VampireVision, &Avatar::OnVampiricVision},
      {kTrigger_VampireVisionHeld, &Avatar::OnVampiricVisionHeld},
      {kTrigger_VampireVisionReleased, &Avatar::OnVampiricVisionReleased},
      {kTrigger_ActivateSkill, &Avatar::OnActivateSkillPressed},
      {kTrigger_CancelLeap, &Avatar::OnShadowLeapCancelled},
      {kTrigger_ShadowLeap, &Avatar::OnShadowLeapPressed},
      {kTrigger_Kill, &Avatar::OnKillPressed},
      {kTrigger_KillHeld, &Avatar::OnKillHeld},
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
  StandUpToRun();
  for (const auto& [trigger, handler] : kHandlers)
    if (GetInputMap()->GetTriggerState(trigger) != 0.0f && !IsHeldAgain(trigger))
      (this->*handler)();
  if (!std::exchange(m_WasFree, IsFree()) && m_WasFree)
    LetGoOfReleasedControls();
  const float longestFrame = kTimeToLookRound / kFramesToLookRound;
  m_TimeToLookRound -= std::min(Vision::GetTimer()->GetUnslowedTimeDifference(), longestFrame);
  m_TimeSinceLeapAim += Vision::GetTimer()->GetUnslowedTimeDifference();
  if (!IsFree() || GetInstantKillManager().IsRunning() || GetSkillManager().IsSkillActive("vampiric_vision"))
    m_TimeToLookRound = kTimeToLookRound;
  CarryOutLateRequest();
  if (m_IsSneakToggleDue && IsFree() && !GetInstantKillManager().NeedsAvatar() &&
      (!WantsToSneak() || FindRoomToStand()))
    OnSneakTogglePressed();
  if (m_IsGiftDue && !IsBusy())
    OnActivateSkillPressed();
  if (IsFree() && !GetInstantKillManager().NeedsAvatar())
    CrouchAgain();
}

// Handles controls that were released while a menu was open or the avatar couldn't act. Their handlers have not been
// called, or had no effect.
void Avatar::LetGoOfReleasedControls()
{
  const auto isReleased = [](InputTrigger held) { return GetInputMap()->GetTriggerState(held) == 0.0f; };
  if (isReleased(kTrigger_DragCorpseHeld))
    OnDragReleased();
  if (isReleased(kTrigger_CoverHeld))
    LetGoOfCover();
  if (isReleased(kTrigger_VampireVisionHeld))
    EndVampiricVision();
  if (isReleased(kTrigger_ShadowLeapHeld) && !IsLeapDue())
    m_bShadowLeapPressed = false;
  if (isReleased(kTrigger_KillHeld))
    m_fKillHoldTime = kPressIsConsumed;
}

void Avatar::ReleaseControls()
{
  m_LateActions = 0;
  m_IsSneakToggleDue = m_IsGiftDue = false;
  LetGoOfReleasedControls();
  m_bShadowLeapPressed = false;
  m_fKillHoldTime = kPressIsConsumed;
  m_TimeToLookRound = kTimeToLookRound;
}

// Vampiric vision

void Avatar::OnVampiricVision()
{
  Skill* vision = GetSkillManager().GetSkill("vampiric_vision");
  if (m_bControlEnabled && !IsShadowKillSelected() && vision && !vision->m_bActive && !m_IsVisionRefused &&
      (!VaelGame::Get()->IsBlocked(BlockKind::Input) || GetInstantKillManager().IsRunning()))
    m_IsVisionRefused = !vision->TryActivate(nullptr);
}

void Avatar::OnVampiricVisionHeld()
{
  auto* vision = static_cast<VampiricVisionSkill*>(GetSkillManager().GetSkill("vampiric_vision"));
  if (m_bControlEnabled && !m_bTeleporting && vision)
    vision->m_fSpeedupFactor = GetSkillManager().GetValue("vampiric_vision_speedup_factor", 0.5f);
}

void Avatar::OnVampiricVisionReleased()
{
  const Skill* vision = GetSkillManager().GetSkill("vampiric_vision");
  if (m_bControlEnabled && IsShadowKillSelected() && vision && vision->IsUsableNow())
    RefuseWithNotice("ui_notice_vision_in_leap");
  EndVampiricVision();
}

void Avatar::EndVampiricVision()
{
  m_IsVisionRefused = false;
  GetSkillManager().StopSkill("vampiric_vision");
}

// Skills and kills. The same control opens doors, drains and kills.

// Healing and other skills without a target count as soon as the avatar is free, however early the press is: a player
// whose avatar lies on the ground presses at once. Scenes don't count.
void Avatar::OnActivateSkillPressed()
{
  const SkillManager& skills = GetSkillManager();
  const Skill* selected = skills.GetSelectedSkill();
  const bool needsNobody = selected && !selected->NeedsTarget();
  m_IsGiftDue = m_bAlive && IsBusy() && needsNobody && !VaelGame::Get()->IsBlocked(BlockKind::Borders);
  if (m_IsGiftDue || !m_bControlEnabled)
    return;
  if (skills.IsSkillActive("vampiric_vision"))
    RefuseWithNotice("ui_notice_in_night_sight");
  else if (skills.IsSkillActive(nullptr))
    RefuseWithNotice("ui_notice_skill_active");
  else if (m_bDragging && IsFree())
    RefuseWithNotice("ui_notice_drags_body");
  else if (!m_bDragging && needsNobody)
    PerformAction(kSkillActions);  // at once, because the next request, such as a leap, would replace this one
  else if (!m_bDragging)
    RequestAction(kSkillActions);
}

void Avatar::OnKillPressed()
{
  m_fKillHoldTime = kPressIsConsumed;
  if (!m_bControlEnabled)
    return;
  GetSelectionManager()->BeginPress();
  m_HasTriedToDrain = m_HasPressActed = false;
  if (VisTypedEngineObject_cl* offered = GetSelectionManager()->GetOfferedObject(); offered || !IsBlowDue())
    m_KillTarget = offered;  // otherwise, he clicks again while he runs after somebody who walks away
  GetInstantKillManager().BeginPress(VCast<Enemy>(m_KillTarget.Get()));
  const bool isDraining = GetInstantKillManager().IsDraining();
  // A press that comes too early counts as soon as the avatar is free, if the player still holds the control. During a
  // drain, this is one that follows the release, while the avatar lets go of the victim. Scenes don't count.
  if (isDraining ? HoldsForDrain() : IsBusy() && !VaelGame::Get()->IsBlocked(BlockKind::Borders))
    m_fKillHoldTime = 0.0f;
  if (isDraining)
    return GetInstantKillManager().AbortDrain();
  if (IsBusy())
  {
    const uint32_t leap = IsClickForLeap() ? kTeleportActions : 0;
    RequestAction(leap != 0 && !m_HasLeapt ? leap : kKillPressActions | leap);
    return;
  }
  if (m_bDragging)
    return StopDragging();
  if (m_eMoveState == AvatarMoveState::OnLedge)
    return TryClimbOverRailing();
  const bool isForLeap = IsClickForLeap();
  const bool hasStarted = RequestAction(isForLeap ? kTeleportActions : kKillPressActions);
  m_HasPressActed = hasStarted;
  if (isForLeap)  // a refused leap has no other effect
    m_fKillHoldTime = hasStarted ? kPressHasLeapt : kPressIsConsumed;
  else
    m_fKillHoldTime = hasStarted ? kPressIsConsumed : 0.0f;
}

void Avatar::OnKillHeld()
{
  // The time also counts while the avatar lets go of a victim, so that a new press lets him drink on without delay.
  if (!CanAct() && !GetInstantKillManager().IsDraining())
    return;
  const bool wasPressedNow = GetInputMap()->GetTriggerState(kTrigger_Kill) != 0.0f;
  if (wasPressedNow)  // a click that lasts for two long frames must not look like the beginning of a drink
    return;
  const bool wasShort = m_fKillHoldTime < kDrainHoldTime;
  m_fKillHoldTime += Vision::GetTimer()->GetTimeDifference();
  if (!CanAct() || GetInstantKillManager().IsRunning())  // a kill may release the avatar before it ends
    return;
  if (m_fKillHoldTime < kDrainHoldTime || (m_fKillHoldTime < kDrainHoldTime + kPatience && MustApproachVictim()))
    return;
  // A victim without blood is struck.
  SelectionManager& selection = *GetSelectionManager();
  const bool canDrain = selection.IsOffered(UsableActionType::Drain);
  const bool canStrike = selection.IsOffered(UsableActionType::Kill);
  if (canDrain || canStrike)
  {
    if (selection.PerformAction(canDrain ? UsableActionType::Drain : UsableActionType::Kill))
      m_fKillHoldTime = kPressIsConsumed;
  }
  else if (wasShort && !m_HasPressActed && !selection.FindLungeTarget(m_KillTarget.Get()) &&
           !GetSkillManager().IsSkillActive("vampiric_vision"))
    ExplainMissedBlow(UsableActionType::Drain);
}

// A long press was meant to drink, not to strike.
void Avatar::OnKillReleased()
{
  const bool isShort = m_fKillHoldTime >= 0.0f && m_fKillHoldTime < kDrainHoldTime;
  if (m_bDragging || !isShort || m_HasTriedToDrain)
    return;
  if (!IsLeapDue())
    RequestAction(m_LateActions | UsableActionType::Kill);
  else if (IsBlowOrLeapDue())
    m_LateActions |= UsableActionType::Kill;
}

// Dragging

void Avatar::OnDragPressed()
{
  if (m_bControlEnabled && !RequestAction(UsableActionType::Drag) && m_LateActions == 0 && CanAct())
    GetSelectionManager()->ExplainMiss(UsableActionType::Drag);
}

void Avatar::OnDragReleased()
{
  m_LateActions &= ~UsableActionType::Drag;
  if (IsFree() && m_bDragging)
    StopDragging();
}

// Cover

void Avatar::OnCoverPressed()
{
  m_bCoverMoveStarted = false;
  m_CoverHoldTime = 0.0f;
  m_IsCoverWanted = CanAct();
  if (m_bControlEnabled)
    VaelGame::Get()->GetCoverFinder().RequestCoverDash();
}

// While the control is held, the avatar takes the first cover that he reaches.
void Avatar::OnCoverHeld()
{
  constexpr float kSearchInterval = 0.1f;  // seconds; he runs half a metre in this time
  m_CoverHoldTime += Vision::GetTimer()->GetTimeDifference();
  const Skill* vision = GetSkillManager().GetSkill("vampiric_vision");
  if (!m_bControlEnabled || m_Permissions.SkillCover == 0 || (vision && vision->m_bActive) || !IsFree())
    return;
  if (m_eMoveState == AvatarMoveState::Normal)
  {
    const CoverCandidate& cover = VaelGame::Get()->GetCoverFinder().GetCoverDashTarget();
    TutorialActionFilter* tutorial = VaelGame::Get()->m_TutorialFilter;
    if (cover.isValid && (!tutorial || tutorial->AllowTeleport(TutorialActionFilter::Teleport::Cover, cover)))
      StartCoverMove(cover, true);
    else if (!m_bCoverMoveStarted && (m_fTimeToCoverSearch -= Vision::GetTimer()->GetTimeDifference()) <= 0.0f)
    {
      m_fTimeToCoverSearch = kSearchInterval;
      VaelGame::Get()->GetCoverFinder().RequestCoverDash();
    }
  }
  else if (m_eMoveState == AvatarMoveState::HoldingCoverAgain)
    m_eMoveState = AvatarMoveState::InCover;
}

// After a tap, he leaves the cover before he has reached it. That looks as if the control had no effect.
void Avatar::OnCoverReleased()
{
  constexpr float kTap = 0.3f;  // seconds
  const bool hasFoundNone = !m_bCoverMoveStarted && m_eMoveState == AvatarMoveState::Normal && CanAct();
  const bool isTap = m_bCoverMoveStarted && m_CoverHoldTime < kTap;
  if (m_IsCoverWanted && (hasFoundNone || isTap) && m_Permissions.SkillCover != 0)
    RefuseWithNotice(GetSkillManager().IsSkillActive("vampiric_vision") ? "ui_notice_in_night_sight"
                                                                        : "infotext_cover");
  LetGoOfCover();
}

void Avatar::LetGoOfCover()
{
  const bool isInCover = m_eMoveState == AvatarMoveState::InCover || m_eMoveState == AvatarMoveState::WalkingToCover ||
                         m_eMoveState == AvatarMoveState::WalkingBetweenCovers;
  if (m_Permissions.SkillCover != 0 && isInCover && m_bAlive && !VaelGame::Get()->IsBlocked(BlockKind::Input))
    LeaveCover(true);
}

// Shadow leap. With a gamepad, the avatar leaps when the control is released; with mouse and keyboard, when the player
// presses the kill control.

void Avatar::OnShadowLeapPressed()
{
  m_bShadowLeapPressed |= m_bControlEnabled;
  m_HasLeapt = false;
  m_TimeToLookRound = kTimeToLookRound;
}

void Avatar::OnShadowLeapCancelled()
{
  if (IsPadInUse())
    m_bShadowLeapPressed = false;
}

void Avatar::OnShadowLeapReleased()
{
  m_TimeSinceLeapAim = 0.0f;
  if (m_bShadowLeapPressed && IsPadInUse())
    RequestAction(kTeleportActions);
  else if (m_bTeleporting && IsBlowOrLeapDue())  // he wants to stay where he lands
    m_LateActions &= ~kTeleportActions;
  m_bShadowLeapPressed = IsLeapDue();
}

// Stance and view

// A press during a takedown or a leap counts when the avatar is free, and where he can't stand up, as soon as there is
// room. Scenes don't count.
void Avatar::OnSneakTogglePressed()
{
  if (!IsFree() || GetInstantKillManager().NeedsAvatar())
  {
    m_IsSneakToggleDue = m_bAlive && !m_IsSneakToggleDue && !VaelGame::Get()->IsBlocked(BlockKind::Borders);
    return;
  }
  const bool wasDue = std::exchange(m_IsSneakToggleDue, false);
  m_SneaksWithNextStep = false;
  if (m_Permissions.SkillSneak == 0 || m_eMoveState != AvatarMoveState::Normal)
    return;
  if (WantsToSneak())
  {
    const std::optional<hkvVec3> place = FindRoomToStand();
    m_IsSneakToggleDue = !place && !wasDue;
    if (m_IsSneakToggleDue)
      RefuseWithNotice("ui_notice_no_room_to_stand");
    if (!place)
      return;
    if (*place != GetPosition())
      PlaceBody(*place);
  }
  m_bSneaking = !WantsToSneak();
  SetMoveType(m_bSneaking ? MOVE_SNEAK : MOVE_NORMAL);
}

// Sneaking has one pace only, so a press of the running control while he moves makes the avatar get up and run. If he
// has held it since before he chose to sneak, he must press it again. After a cover, the avatar only crouches by
// himself. There, a stick that is pushed fully is enough, unless the player lets go of it soon after a leap.
void Avatar::StandUpToRun()
{
  constexpr float kTimeToLetGo = 0.25f;  // seconds
  const bool isHeld = GetInputMap()->GetTriggerState(kTrigger_Run) != 0.0f;
  if (!isHeld || !WantsToSneak())
    m_IsRunReleased = !isHeld;
  const bool isRunning = GetInputMap()->GetMovementAxes(true).GetLength() >= kFullPush;
  const bool couldRun = isRunning && WantsToSneak() && m_eMoveState == AvatarMoveState::Normal && IsFree();
  m_FullPushTime = couldRun ? m_FullPushTime + Vision::GetTimer()->GetTimeDifference() : 0.0f;
  const bool isMeant = m_bSneaking ? isHeld && m_IsRunReleased : isHeld || m_FullPushTime > kTimeToLetGo;
  if (couldRun && isMeant && FindRoomToStand())
    OnSneakTogglePressed();
}

void Avatar::OnZoomTogglePressed()
{
  if (CanAct() && GetGameGlobals()->GetSettings().GetString("Screen.Stereo3D.Mode") != "rift")
    SetZoom(GetCamera().m_ZoomFieldOfView == 0.0f);
}

// Called by other classes

void Avatar::PlayOpenDoor(VaelDoor& door)
{
  AnimPlayRequest request(IsSneaking() ? kOpenDoorSneakClip : kOpenDoorClip);
  request.m_vTargetPosition = GetPosition();
  request.m_vTargetDirection = Flatten(door.GetBoundingBox().GetCenter() - GetPosition());
  PlayAnimation(request);
  door.Toggle(&GetPosition());
}

void Avatar::EnterCutsceneMode(bool full)
{
  m_bShadowLeapPressed = m_IsSneakToggleDue = m_IsGiftDue = false;
  m_LateActions = 0;
  m_fKillHoldTime = kPressIsConsumed;
  if (Skill* selected = GetSkillManager().GetSelectedSkill())
    selected->Stop();
  GetSkillManager().StopSkill("vampiric_vision");
  if (full)
    EndMoves();
  GetCamera().ResetParameters();
  VaelBaseEntity::SetVisible(true);
}

void Avatar::EndMoves()
{
  if (m_bDragging)
    StopDragging();
  if (m_eMoveState == AvatarMoveState::InCover)
    LeaveCover(true);
  if (m_eMoveState == AvatarMoveState::OnLedge)
    LeaveLedge();
}
