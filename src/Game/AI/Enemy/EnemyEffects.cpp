/*
 * Shows an enemy's AI state as a particle mark above the head and draws debug information about
 * him. ShowAIStateEffect chooses the mark and creates it if needed; UpdateAIStateEffects then
 * grows the current mark, shrinks the other and keeps both above the head. FinishAIStateEffects
 * disposes of both, so that the next ShowAIStateEffect starts afresh. The debug display depends on
 * two console variables that all enemies share.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyViewCone.h"
#include "Game/AI/IAIInstance.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static bool g_ShowEnemyNames = false;
static bool g_ShowEnemyViewCones = false;

void RegisterEnemyDisplays()
{
  new ConsoleBoolVariable(g_ShowEnemyNames, "showEnemyNames", "Show shape names and vael ID of all enemies");
  new ConsoleBoolVariable(g_ShowEnemyViewCones, "showEnemyViewCones", "Shows the View Cones of all Enemies");
}

// Marks above the head

static float GetParticleEffectLifetimeRatio(const VisParticleEffect_cl& effect)
{
  // The group that is furthest through its lifetime decides: ages of 1 and 3 with a lifetime of 4
  // give 0.75. One endless group makes the result -1, and an effect without groups gives 0.
  float largest = 0.0f;
  for (int i = 0; i < effect.GetGroupCount(); ++i)
  {
    const VisParticleGroup_cl* group = effect.GetGroup(i);
    if (!group)
      continue;
    if (group->IsEndless())
      return -1.0f;
    largest = std::max(largest, group->GetAge() / group->GetLifeTime());
  }
  return largest;
}

// Returns the orientation that turns a mark towards the camera.
static hkvVec3 GetMarkOrientation(const hkvVec3& position)
{
  const VisRenderContext_cl* view = VisRenderContext_cl::GetMainContext();
  // The yaw is that of the line from the camera to the mark; without a main context it counts as
  // 0.
  const float yaw = view ? GetYaw(position - view->GetCamera()->GetPosition()) : 0.0f;
  return {yaw - 90.0f, -90.0f, 0.0f};
}

hkvVec3 Enemy::GetMarkPosition() const
{
  constexpr hkvVec3 kHeightAboveHead(0.0f, 0.0f, 30.0f);
  return GetBonePosition(BONE_HEAD) + kHeightAboveHead;
}

void Enemy::ShowAIStateEffect(AIStateEffect effect)
{
  constexpr float kDuration = 0.5f;  // in seconds
  if (IsUntouchable())
    return;
  m_AIStateEffect = effect;
  m_AIStateEffectTimer = kDuration;

  const bool isAware = effect == AIStateEffect::Aware;
  AIStateMark& mark = isAware ? m_AwareMark : m_SuspiciousMark;
  if (!mark.effect)
  {
    const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(
        isAware ? "particles/part_aistate_aware.xml" : "particles/part_aistate_suspicious.xml");
    mark.effect = file ? file->CreateParticleEffectInstance(GetMarkPosition()) : nullptr;
    // A new mark starts at scale 0 and is grown by UpdateAIStateEffects.
    mark.scale = 0.0f;
  }
  else if (GetParticleEffectLifetimeRatio(*mark.effect) == 0.0f)
  {
    mark.effect->Restart();
    if (!isAware)
      mark.scale = 0.0f;
  }
  if (mark.effect)
    mark.effect->SetPosition(GetMarkPosition());
  if (isAware && m_SuspiciousMark.effect)
    m_SuspiciousMark.effect->SetFinished();
}

// A mark would stay in the air after an enemy who falls or vanishes.
void Enemy::UpdateAIStateEffects()
{
  if (!IsActive() || IsUntouchable())
    return FinishAIStateEffects();
  constexpr float kGrowthRate = 1.0f;  // change of scale per second
  const float change = kGrowthRate * Vision::GetTimer()->GetTimeDifference();
  for (const AIStateEffect kind : {AIStateEffect::Suspicious, AIStateEffect::Aware})
  {
    AIStateMark& mark = kind == AIStateEffect::Aware ? m_AwareMark : m_SuspiciousMark;
    if (!mark.effect)
      continue;
    const bool isActive = kind == m_AIStateEffect;
    // At a frame time of 0.02 seconds the scale changes by 0.02, so a mark needs a second to grow
    // from 0 to 1. The clamp makes the scale stand still at both ends, which the comparison below
    // relies on to detect a mark that has shrunk away.
    const float scale = std::clamp(mark.scale + (isActive ? change : -change), 0.0f, 1.0f);
    if (scale != mark.scale)
    {
      mark.scale = scale;
      mark.effect->SetScaling(scale);
      mark.effect->Restart();
    }
    else if (!isActive)
      mark.effect->SetFinished();
    // The orientation is derived from the mark's position, so the position must be set first.
    mark.effect->SetPosition(GetMarkPosition());
    mark.effect->SetOrientation(GetMarkOrientation(mark.effect->GetPosition()));
  }
}

void Enemy::FinishAIStateEffects()
{
  for (AIStateMark* mark : {&m_SuspiciousMark, &m_AwareMark})
  {
    if (mark->effect)
      mark->effect->DisposeObject();
    *mark = {};
  }
}

// Debug display

void Enemy::DrawDebug()
{
  // The view cone exists only while its variable is on, so switching it off also discards the ray
  // lengths measured so far.
  if (!g_ShowEnemyViewCones)
    m_ViewCone.reset();
  else if (!m_ViewCone)
    m_ViewCone = std::make_unique<EnemyViewCone>();
  if (m_ViewCone)
    m_ViewCone->Update(*this);
  if (!g_ShowEnemyNames || IsDeactivatedAndHidden())
    return;
  VString text = GetShapeInfo().GetObjectName(GetUniqueID());
  if (const VString vaelID = GetShapeInfo().GetObjectVaelID(GetUniqueID()); !vaelID.IsEmpty())
    text += " (" + vaelID + ")";
  GetDebugPrimitives().AddTextEx(text, GetPosition() + hkvVec3(0.0f, 0.0f, 200.0f), {255, 0, 255});
}
