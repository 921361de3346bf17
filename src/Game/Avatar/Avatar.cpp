#include "Game/Avatar/Avatar.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Entities/Cover/VaelDockingObject.h"

V_DEFINE_CLASS(Avatar, GrannyEntity, GameModule);
V_REGISTER_VARIABLES(Avatar, BuildVariableList, "The player's character");

Avatar::Avatar() = default;
Avatar::~Avatar() = default;

void Avatar::BuildVariableList(VARIABLE_LIST& list)
{
  GrannyEntity::BuildVariableList(list);  // TODO(avatar): its own properties.
}

// TODO(avatar): everything below.
void Avatar::GetVariableAttributes(const VisVariable_cl&, VVariableAttributes&) const {}
void Avatar::InitFunction()
{
  GrannyEntity::InitFunction();
}
void Avatar::DeInitFunction()
{
  GrannyEntity::DeInitFunction();
}
void Avatar::Serialize(VArchive& archive)
{
  GrannyEntity::Serialize(archive);
}
void Avatar::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  GrannyEntity::MessageFunction(id, paramA, paramB);
}
SkillManager& Avatar::GetSkillManager()
{
  if (!m_pSkillManager)
    m_pSkillManager = std::make_unique<SkillManager>();
  return *m_pSkillManager;
}
void Avatar::OnDispose()
{
  GrannyEntity::OnDispose();
}
void Avatar::PreThinkFunction()
{
  GrannyEntity::PreThinkFunction();
}
void Avatar::ThinkFunction()
{
  GrannyEntity::ThinkFunction();
}
void Avatar::OnVampiricVision() {}
void Avatar::OnVampiricVisionHeld() {}
void Avatar::OnVampiricVisionReleased() {}
void Avatar::OnActivateSkillPressed() {}
void Avatar::OnKillPressed() {}
void Avatar::OnKillHeld() {}
void Avatar::OnKillReleased() {}
void Avatar::OnDragPressed() {}
void Avatar::OnDragReleased() {}
void Avatar::OnCoverPressed() {}
void Avatar::OnCoverHeld() {}
void Avatar::OnCoverReleased() {}
void Avatar::OnShadowLeapPressed() {}
void Avatar::OnShadowLeapCancelled() {}
void Avatar::OnShadowLeapReleased() {}
void Avatar::OnSneakTogglePressed() {}
void Avatar::OnZoomTogglePressed() {}
bool Avatar::CanAct() const
{
  return false;
}
bool Avatar::IsCastingRangedSkill() const
{
  return false;
}
bool Avatar::IsOpeningDoor() const
{
  return false;
}
bool Avatar::IsDrainingTarget(const VisTypedEngineObject_cl*) const
{
  return false;
}
void Avatar::PlayOpenDoor(VaelDoor*, Avatar*) {}
void Avatar::ConfuseEnemiesInRadius(float, const hkvVec3&, float, const Enemy*) {}
void Avatar::EnterCutsceneMode(bool) {}
void Avatar::HandleMoveInput(float, float) {}
hkvVec3 Avatar::GetCameraRelativeMove(float, float)
{
  return {};
}
void Avatar::UpdateCameraModeForSpeed(float) {}
void Avatar::AttachCamera(Avatar*) {}
void Avatar::UpdateSneakSpeeds() {}
void Avatar::StartDragging(GrannyEntity*) {}
void Avatar::StopDragging() {}
void Avatar::StartDash(const hkvVec3&) {}
void Avatar::FinishDash(bool) {}
void Avatar::StartTeleport(const hkvVec3&) {}
void Avatar::FinishTeleport(bool) {}
void Avatar::ApplyDamage(const hkvVec3&, float, bool, bool) {}
void Avatar::ApplyUvLightDamage(const hkvVec3&, const UvLight*) {}
void Avatar::Stun(float, float) {}
void Avatar::Die(const hkvVec3&) {}
float Avatar::GetMaxHitPoints() const
{
  return HitPointsMaxBase;
}
void Avatar::AddBloodPoints(int, bool) {}
void Avatar::RemoveBloodPoints(int) {}
void Avatar::ApplyWorldSpeedup() {}
bool Avatar::IsShadowKillSelected() const
{
  return false;
}
bool Avatar::GetStimulusRadius(AIStimulusType, float&) const
{
  return false;
}
void Avatar::AddExperience(const char*, int, int, bool) {}
void Avatar::RegisterConsoleCommands() {}
