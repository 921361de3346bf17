#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"

// The brains of enemies. A cutscene asks for those that its nodes name, and its graph waits until each has come or has
// turned out to be dead or deactivated.

// TODO(ai): tell the enemies with AttachCutscene, SetCutsceneFinished and DetachCutscene, ignore other entities, and
// reset guard positions with UpdateBrainGuardPoints.

void Cutscene::CaptureActors()
{
  for (EntitySet* set : {&m_Awaited, &m_Captured, &m_Unavailable, &m_Released})
    set->Clear();
  CollectNodeReferences(m_Awaited, {});
  m_Awaited.Add(m_ActingEnemy.Get());
}

void Cutscene::ReattachActors() {}

void Cutscene::ReleaseActors()
{
  for (EntitySet* set : {&m_Awaited, &m_Captured, &m_Unavailable, &m_Released})
    set->Clear();
}

void Cutscene::AttachEnemy(VisBaseEntity_cl* enemy)
{
  m_Awaited.Remove(enemy);
  m_Unavailable.Remove(enemy);
  m_Captured.Add(enemy);
}

void Cutscene::DetachEnemy(VisBaseEntity_cl* enemy)
{
  if (m_Awaited.Remove(enemy))
    m_Unavailable.Add(enemy);
}

bool Cutscene::ReleaseEntity(VisBaseEntity_cl* enemy)
{
  const bool wasCaptured = m_Captured.Remove(enemy);
  const bool wasAwaited = m_Awaited.Remove(enemy);
  if (!m_Unavailable.Remove(enemy) && !wasCaptured && !wasAwaited)
    return false;
  m_Released.Add(enemy);
  return true;
}
