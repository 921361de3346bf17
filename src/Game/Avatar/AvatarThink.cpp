/*
 * Advances the avatar by one frame. After the base class has had its turn, the skills, moves,
 * health, voice and timers follow in a fixed order and share one time step. Members such as
 * m_bInUvLight, m_bTeleporting and m_bDragging link the steps: when one of them ends a move, the
 * later steps of the same frame already see that. Until IsReady returns true, nothing but the base
 * class and the screen effect is updated.
 */
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Trigger.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

void Avatar::PreThinkFunction()
{
  GrannyEntity::PreThinkFunction();
  // Counts frames, not seconds, and rests at 0.
  if (m_iPlacedCountdown > 0)
    --m_iPlacedCountdown;
}

void Avatar::ThinkFunction()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "Avatar think");
  GrannyEntity::ThinkFunction();
  const VProfilingScope profiling(element);
  // Stands before the test of IsReady, so the screen effect follows the flags in any case. Flags
  // that change further down show in the next frame.
  UpdateSkillVision();
  if (!IsReady())
    return;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  ReleaseLoadingScreen();
  // The exchange clears the flag while reading it, so this happens once each time the flag is set.
  if (std::exchange(m_bFirstThinkSnap, false))
    StandUpAtStart();
  for (const std::unique_ptr<Skill>& skill : GetSkillManager().GetSkills())
    skill->Update(seconds);
  UpdateMoves();
  GetInstantKillManager().Abort();  // cleans up after a takedown that has ended; a running one goes on
  if (m_bAlive)
    UpdateLife(seconds);
  UpdateStimuli();
  UpdateTimers(seconds);
  UpdateVampiricRegeneration(seconds);
  DrawDebugInfo();
}

// Lets the loading screen disappear. If the level begins with a cutscene that fades the picture in, the screen stays
// until the cutscene does that.
void Avatar::ReleaseLoadingScreen()
{
  // The reference writes through to the app. Once the value is false, it stays false here, because
  // it is its own first operand, and the cutscenes are no longer searched.
  bool& isHeld = GetVaelApp()->m_HoldsLoadingScreen;
  isHeld = isHeld && !GetGameGlobals()->IsFlagSet("_StartLoadingScreenFade") &&
           std::ranges::any_of(GetAllCutscenes(), &Cutscene::HasStartLoadingScreenFadeNode);
}

void Avatar::StandUpAtStart()
{
  TeleportTo(GetPosition(), true, true);
  RestoreControllerGravity();
}

void Avatar::UpdateMoves()
{
  // A velocity of zero is skipped, so the member keeps the last real one after the controller's
  // own has gone back to zero.
  if (GetController() && !GetController()->GetGravityVelocity().IsZero())
    m_vLastGravityVelocity = GetController()->GetGravityVelocity();
  UpdateCoverAndLedge();
  if (m_bDashing)
    UpdateDash();
  if (m_bTeleporting)
    UpdateTeleport();
  m_pTeleportEffect->Update();
  const TeleportPhase phase = m_pTeleportEffect->GetPhase();  // the flight of a takedown counts, too
  // The operator || binds more tightly than ?:, so the argument is 1 if any of the three
  // conditions holds.
  TriggerBoxEntity_cl::SetSpecialEntityTeleporting(
      m_bTeleporting || phase == TeleportPhase::Vanishing || phase == TeleportPhase::Gone ? 1 : 0);
  if (m_bDragging)
    UpdateDragging();
}

void Avatar::UpdateLife(float seconds)
{
  UpdateCameraRay();
  if (m_Health.UpdateDamageOverTime(seconds))
    ApplyDamage(hkvVec3::Unset(), m_Health.m_fDotDamage, false, true);
  UpdateRegeneration(seconds);
  LeaveLoadedCover();
  UpdateUvLight();
}

// m_bInUvLight holds for a single update: it has to be set again before the next one, or the
// burning stops. Its value moves on to m_bWasInUvLight.
void Avatar::UpdateUvLight()
{
  if (m_bInUvLight && !GetInstantKillManager().IsRunning())
    Burn();
  else
    StopBurning();
  m_bWasInUvLight = std::exchange(m_bInUvLight, false);
}

// Runs in each frame of burning, so its steps have to bear repetition: moves are ended only if
// they are running, and the sound follows the avatar while it plays and is started again once it
// has ended.
void Avatar::Burn()
{
  if (m_bTeleporting)
    FinishTeleport(false);
  if (m_bDragging)
    StopDragging();
  GetSkillManager().StopSkill("shadow");
  if (VSoundInstance* sound = GetSoundInstance(m_pUvBurnSound))
    sound->Set3D(GetPosition(), {});
  else
    m_pUvBurnSound = PlaySoundEvent(GetPosition(), "vael/sfx/uvtrap_burn");
  RequestUpperBodyState("AvatarUv", false);
}

void Avatar::StopBurning()
{
  if (VSoundInstance* sound = GetSoundInstance(std::exchange(m_pUvBurnSound, nullptr)))
    sound->Stop();
  // The name can be null, from which no string_view may be made. A move that has already replaced
  // the burning goes on.
  const char* state = GetActiveMoveStateName();
  if (state && std::string_view(state) == "AvatarUv")
    ReturnToPrevious();
}

void Avatar::UpdateTimers(float seconds)
{
  m_Voice.Update(seconds, GetPosition());
  if (!m_bControlEnabled)
    EndZoom();
  if (m_bZoomed)
    UpdateZoomFocus();
  if (m_fSpeedMultiplierTime > 0.0f)
    m_fSpeedMultiplierTime -= seconds;
  // Tested apart from the countdown, so the multiplier ends in the same frame as its time: 0.02
  // seconds left and a frame of 0.03 give -0.01, and thus 0.
  if (m_fSpeedMultiplierTime <= 0.0f)
    m_fSpeedMultiplier = 0.0f;
  m_fTimeSinceSneaking = m_bSneaking ? 0.0f : m_fTimeSinceSneaking + seconds;
}

void Avatar::UpdateVampiricRegeneration(float seconds)
{
  const bool hasEnded = m_Health.UpdateVampiricRegeneration(seconds);
  if (Skill* skill = hasEnded ? GetSkillManager().GetSkill("vampiric_regeneration") : nullptr)
    skill->End();
}

void Avatar::DrawDebugInfo() const
{
  if (g_AvatarSwitches.showAxes)
    GetDebugPrimitives().AddAxes(GetRotationMatrix(), GetPosition());
  if (g_AvatarSwitches.showBoneNames)
    DrawBoneNames();
}
