#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/VaelGame.h"

ShadowPathSkill::ShadowPathSkill(SkillManager& manager)
    : Skill(manager, "shadow_path", &Avatar::SkillShadowPath),
      m_EffectFile(LoadEffectFile("particles/part_traceline.xml"))
{
  m_bCancelable = true;
}

ShadowPathSkill::~ShadowPathSkill()
{
  CancelSearches();
}

void ShadowPathSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  m_fTimeLeft = kUntilStopped;
  m_bActive = true;
  StartSearches();
  m_Trace = nullptr;
  m_iTracePoint = -1;
}

void ShadowPathSkill::StartSearches()
{
  constexpr float kSearchRadius = 500.0f;
  CancelSearches();
  if (!GetGUIIngame())
    return;
  for (const auto& [name, marker] : GetGUIIngame()->GetMissionMarkers())
  {
    auto* search = new SearchXaitPathJob(m_Avatar.GetPosition(), marker.position, kSearchRadius);
    VaelGame::Get()->GetAsyncManager().Enqueue(search);
    m_PathJobs.emplace_back(name, search);
  }
}

void ShadowPathSkill::CancelSearches()
{
  for (const auto& [name, search] : std::exchange(m_PathJobs, {}))
    VaelGame::Get()->GetAsyncManager().Cancel(search);
}

void ShadowPathSkill::End()
{
  CancelSearches();
  for (Enemy& enemy : EnemyRange())
    enemy.SetFootprintsVisible(false);
  FinishEffect(m_Trace);
}

// TODO(avatar): run the trace along the paths, and show the footprints of guards nearby.
void ShadowPathSkill::Update(float seconds)
{
  Skill::Update(seconds);
}
