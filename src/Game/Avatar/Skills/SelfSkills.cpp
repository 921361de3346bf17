/*
 * Implements the skills that need no target object: each one starts its effects and sounds in
 * Activate and gives them up in End or, for the lure, in RemoveLure. The methods build on the base
 * class Skill, whose Update runs first in each override, so the code after it sees the state that
 * the base has left. Skills also act on each other through SkillManager: a leap stops the shadow,
 * and the vision starts and stops the shadow path. The lure outlives its own End, because End is
 * what places it, and it then runs on a timer of its own.
 */
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Render/RenderContext.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Effects/Visions/VampireVision.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// Cuts the sound off at once. The pointer is cleared in any case, so a second call finds nothing
// to stop.
static void StopSkillSound(VSoundObjectPtr& sound)
{
  if (VSoundInstance* instance = GetSoundInstance(sound))
    instance->Stop();
  sound = nullptr;
}

// Ends the sound's loop, so that the sound finishes with its normal ending.
static void KeyOffSkillSound(VSoundObjectPtr& sound)
{
  if (VSoundInstance* instance = GetSoundInstance(sound))
    instance->KeyOff();
  sound = nullptr;
}

static void ShowTimeLeft(const Skill& skill)
{
  int width = 0;
  int height = 0;
  if (const VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext())
    context->GetSize(width, height);
  GetDebugPrimitives().AddText2D(FormatString("Duration: %f", skill.m_fTimeLeft), width / 2 - 100, height - 60);
}

// Shadow

ShadowSkill::ShadowSkill(SkillManager& manager) : Skill(manager, "shadow", &SkillPermissions::SkillShadow) {}

void ShadowSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  // Half the height of the bounding box, so that the effect starts at the middle of the body: 90
  // above the avatar's position for a box 180 high.
  const hkvVec3 raised(0.0f, 0.0f, m_Avatar.GetBoundingBox().GetExtent().z * 0.5f);
  m_fTimeLeft = m_fDuration;
  m_bActive = true;
  m_Effect = StartEffectOnAvatar(LoadEffectFile("particles/part_skillshadow.xml"), m_Avatar,
                                 m_Avatar.GetPosition() + raised, m_Avatar.GetOrientation());
  m_Avatar.StopMoving();
  m_Sound = PlaySoundEvent("vael/sfx/character/shadow_keyoff");
}

void ShadowSkill::Update(float seconds)
{
  Skill::Update(seconds);
  if (m_bActive)
    ShowTimeLeft(*this);
}

void ShadowSkill::End()
{
  FinishEffect(m_Effect);
  KeyOffSkillSound(m_Sound);
}

// Speed

SpeedBuffSkill::SpeedBuffSkill(SkillManager& manager)
    : Skill(manager, "speedbuff", &SkillPermissions::SkillSpeedBuff),
      m_EffectFile(LoadEffectFile("particles/part_skillspeed.xml"))
{}

void SpeedBuffSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  // The flag changes before the two speed updates, here and in End. They get no arguments, so the
  // state they can read must already be the new one.
  m_bActive = true;
  m_fTimeLeft = m_fDuration;
  m_Avatar.UpdateSneakSpeeds();
  m_Avatar.ApplyWorldSpeedup();
  m_Sound = PlaySoundEvent("vael/sfx/character/speed");
  m_Effect = StartEffectOnAvatar(m_EffectFile, m_Avatar, m_Avatar.GetPosition(), {});
}

void SpeedBuffSkill::Update(float seconds)
{
  Skill::Update(seconds);
  // Burning light ends the skill before its time is up. The flag is read after the base update, so
  // a skill that is no longer active is not ended here again.
  if (m_bActive && m_Avatar.IsBurningInUvLight())
    End();
  else if (m_bActive)
    ShowTimeLeft(*this);
}

void SpeedBuffSkill::End()
{
  m_bActive = false;
  m_Avatar.UpdateSneakSpeeds();
  m_Avatar.ApplyWorldSpeedup();
  // Detached before it is finished, so that the effect no longer moves with the avatar.
  if (m_Effect)
    m_Effect->DetachFromParent();
  FinishEffect(m_Effect);
  StopSkillSound(m_Sound);
}

// Regeneration

VampiricRegenerationSkill::VampiricRegenerationSkill(SkillManager& manager)
    : Skill(manager, "vampiric_regeneration", &SkillPermissions::SkillVampiricRegeneration),
      m_EffectFile(LoadEffectFile("particles/part_charhealeffect.xml"))
{}

// Doesn't check for burning light, so that the skill stays on the skill ring then. IsUsableNow checks it.
bool VampiricRegenerationSkill::IsAvailable() const
{
  return m_bLearned && m_Avatar.m_Permissions.SkillVampiricRegeneration != 0;
}

// Healing needs some damage to heal and no burning light, on top of the conditions of the base
// class.
bool VampiricRegenerationSkill::IsUsableNow() const
{
  return m_Avatar.m_Health.m_fDamageTaken > 0.0f && !m_Avatar.IsBurningInUvLight() && Skill::IsUsableNow();
}

void VampiricRegenerationSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  constexpr float kAtOnce = 0.1f;  // seconds; gives the particles time to appear when the effect is instant
  // A duration of 0 becomes 0.1 s and gets the sound for instant healing. A duration of 5 stays 5
  // and gets the longer sound.
  const float seconds = std::max(GetValue("duration"), kAtOnce);
  m_Avatar.m_Health.StartVampiricRegeneration(seconds);
  PlaySoundEvent(seconds < 1.0f ? "vael/sfx/character/heal_instant" : "vael/sfx/character/heal_5sec");
  ShowHealing();
}

void VampiricRegenerationSkill::ShowHealing()
{
  m_Effect = StartEffectOnAvatar(m_EffectFile, m_Avatar, m_Avatar.GetPosition(), m_Avatar.GetOrientation());
}

void VampiricRegenerationSkill::Update(float seconds)
{
  Skill::Update(seconds);
  // The effect isn't saved, so it starts again after a load.
  if (!m_Effect && m_Avatar.IsAlive() && m_Avatar.m_Health.m_fRegenerationTimeLeft > 0.0f)
    ShowHealing();
}

void VampiricRegenerationSkill::End()
{
  FinishEffect(m_Effect);
}

// Shadow leap

ShadowLeapSkill::ShadowLeapSkill(SkillManager& manager)
    : Skill(manager, "shadow_leap", &SkillPermissions::SkillTeleportCover)
{}

float ShadowLeapSkill::GetMaxDistance() const
{
  return m_Manager.m_ShadowLeapDistance;
}

// Only counts the leap and ends the shadow skill; the movement itself is not done here.
void ShadowLeapSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  constexpr int kStatistic_ShadowLeap = 12;
  GetAchievementTracker().IncrementStat(kStatistic_ShadowLeap);
  m_Manager.StopSkill("shadow");
}

void ShadowLeapSkill::EmitLandingNoise() const
{
  const hkvVec3 centre = m_Avatar.GetBoundingBox().GetCenter();
  EmitAIStimulusWithRadius(kAIStimulus_SuspiciousNoise, &m_Avatar, centre, GetValue("noise"));
  ConfuseEnemiesAround(centre, nullptr);
}

// Shadow lure

ShadowLureSkill::ShadowLureSkill(SkillManager& manager)
    : Skill(manager, "shadow_lure", &SkillPermissions::SkillShadowLure),
      m_EffectFile(LoadEffectFile("particles/part_skilldistract.xml"))
{}

// Refuses the lure when no enemy would react: the marker blinks, the deny feedback plays, and the
// base class isn't asked, so its TryActivate has no effect on a refused lure. Without a
// SelectionManager there is no such check.
bool ShadowLureSkill::TryActivate(VisBaseEntity_cl* target)
{
  SelectionManager* selection = GetSelectionManager();
  if (!selection || selection->WouldEnemyReactToLure())
    return Skill::TryActivate(target);
  selection->BlinkLureMarker();
  PlayCooldownDenyFeedback();
  return false;
}

// The lure lands at the mark, where the player was shown who would hear it.
void ShadowLureSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  const SelectionManager* selection = GetSelectionManager();
  const CoverCandidate* marked = selection ? selection->GetTeleportTarget() : nullptr;
  // Without a marked target, the lure goes to the point that the avatar looks at. The point is
  // stored now because PlaceLure runs only later, from End, when the player may be looking
  // elsewhere.
  m_LurePoint = marked ? marked->target : m_Avatar.GetLookAtPoint();
  m_Gesture.Start("pla_rangecombat", m_LurePoint);
}

void ShadowLureSkill::End()
{
  // The lure is placed only if the gesture reports that it finished.
  if (m_Gesture.Finish())
    PlaceLure();
}

void ShadowLureSkill::PlaceLure()
{
  constexpr float kSearchRadius = 5000.0f;
  constexpr hkvVec3 kEarHeight(0.0f, 0.0f, 90.0f);
  // Moves the lure to the nearest point of the navigation mesh, where guards can walk. If there is
  // no mesh or no point within the radius, the chosen point stays as it is.
  if (const NavMeshContainer* mesh = GetSceneNavMesh())
    if (const NavMeshPoint nearest = mesh->searchNearestPoint(m_LurePoint, kSearchRadius); nearest.node.IsValid())
      m_LurePoint = nearest.position;
  EmitAIStimulusWithRadius(kAIStimulus_Lure, &m_Avatar, m_LurePoint + kEarHeight, GetValue("noise"));
  m_fLureTimeLeft = GetValue("duration");
  ShowLure();
}

void ShadowLureSkill::ShowLure()
{
  StopSkillSound(m_Sound);
  m_Sound = PlaySoundEvent(m_LurePoint, "vael/sfx/character/shadowplay");
  m_Effect = StartEffectAt(m_EffectFile, m_LurePoint);  // an earlier effect is not stopped
}

void ShadowLureSkill::Update(float seconds)
{
  constexpr VColorRef kBlue(0, 0, 255);
  Skill::Update(seconds);
  // -1 means that no lure is out. The exact comparison works because RemoveLure assigns this very
  // value: a lure with 0.01 s left drops to -0.02 in a frame of 0.03 s, and RemoveLure then sets
  // -1.
  if (m_fLureTimeLeft == -1.0f)
    return;
  GetDebugPrimitives().AddTextEx(FormatString("Time: %f", m_fLureTimeLeft), m_LurePoint, kBlue);
  m_fLureTimeLeft -= seconds;
  if (m_fLureTimeLeft <= 0.0f)
    RemoveLure();
}

// Saving and loading share this code, so the order of the calls is the layout of the save. Only
// the point and the time are stored; after loading, a lure with time left gets its sound and
// effect anew, but no new stimulus is emitted.
void ShadowLureSkill::ExchangeState()
{
  Skill::ExchangeState();
  SaveGameExchangeVec3(m_LurePoint);
  SaveGameExchangeFloat(m_fLureTimeLeft);
  if (!GetSaveStream()->IsWriting() && m_fLureTimeLeft > 0.0f)
    ShowLure();
}

void ShadowLureSkill::RemoveLure()
{
  m_fLureTimeLeft = -1.0f;
  StopSkillSound(m_Sound);
  FinishEffect(m_Effect);
}

// Vampiric vision

VampiricVisionSkill::VampiricVisionSkill(SkillManager& manager)
    : Skill(manager, "vampiric_vision", &SkillPermissions::SkillVampireVision)
{
  m_bCancelable = true;
}

void VampiricVisionSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  m_bActive = true;
  m_fTimeLeft = kUntilStopped;
  m_Avatar.ApplyWorldSpeedup();
  m_fSpeedupFactor = m_Manager.GetValue("vampiric_vision_speedup_factor", 0.5f);
  AddVision<VampireVision>();
  // The path is an extra of this skill, switched on by a value above 0. End stops it together with
  // the vision.
  if (Skill* path = m_Manager.GetSkill("shadow_path"); path && GetValue("show_path") > 0.0f)
    path->TryActivate(nullptr);
  if (SelectionManager* selection = GetSelectionManager())
    selection->Reset();
}

void VampiricVisionSkill::Update(float seconds)
{
  Skill::Update(seconds);
  if (!m_bActive)
    return;
  if (m_Avatar.IsBurningInUvLight())
    return End();
  // The sound is started here rather than in Activate, so it also starts again whenever its
  // instance is gone while the skill is active.
  if (!GetSoundInstance(m_Sound))
    m_Sound = PlaySoundEvent("vael/sfx/character/shadowvision_keyoff");
  if (VSoundInstance* sound = GetSoundInstance(m_Sound))
    sound->SetParameter("intensity", m_fSpeedupFactor);
}

void VampiricVisionSkill::End()
{
  m_bActive = false;
  KeyOffSkillSound(m_Sound);
  m_Avatar.ApplyWorldSpeedup();
  RemoveVision<VampireVision>();
  m_Manager.StopSkill("shadow_path");
}
