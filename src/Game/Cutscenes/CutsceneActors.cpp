#include "Game/AI/Enemy/Enemy.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"

#include <utility>

// The brains of enemies. A cutscene asks for those that its nodes name, and its graph waits until each has accepted or
// has turned out to be dead or deactivated.

template <typename Function>
static void ForEachEnemy(const EntitySet& set, Function function)
{
  for (VisBaseEntity_cl* entity : set.GetEntities())
  {
    if (Enemy* enemy = VCast<Enemy>(entity))
      function(*enemy);
  }
}

Enemy* Cutscene::GetActingEnemy() const
{
  return VCast<Enemy>(m_ActingEnemy.Get());
}

void Cutscene::CaptureActors()
{
  for (EntitySet* set : {&m_Awaited, &m_Captured, &m_Unavailable, &m_Released})
    set->Clear();
  CollectNodeReferences(m_Awaited, {});
  m_Awaited.Add(m_ActingEnemy.Get());
  for (Node* node : GetNodes())
  {
    if (std::string_view(node->GetTypeId()->GetClassName()) == "CaptureBrainNode")
      m_Awaited.Add(VaelReference<Enemy>::Get(*node, false));
  }
  AskActors();
}

void Cutscene::AskActors()
{
  ForEachEnemy(m_Awaited, [this](Enemy& enemy) { enemy.AttachCutscene(this); });
}

void Cutscene::ReattachActors()
{
  for (const EntitySet* set : {&m_Captured, &m_Unavailable, &m_Awaited})
    ForEachEnemy(*set, [this](Enemy& enemy) { enemy.AttachCutscene(this); });
  ForEachEnemy(m_Captured, [this](Enemy& enemy) { enemy.SetCutsceneFinished(this); });
}

void Cutscene::ReleaseActors()
{
  // An enemy may answer by releasing itself from the cutscene, which then no longer holds it.
  const EntitySet captured = std::exchange(m_Captured, {});
  const EntitySet unavailable = std::exchange(m_Unavailable, {});
  const EntitySet awaited = std::exchange(m_Awaited, {});
  const EntitySet released = std::exchange(m_Released, {});
  ForEachEnemy(captured, [this](Enemy& enemy) { enemy.DetachCutscene(this); });
  ForEachEnemy(unavailable, [this](Enemy& enemy) {
    enemy.SetCutsceneFinished(this);
    enemy.DetachCutscene(this);
  });
  ForEachEnemy(awaited, [this](Enemy& enemy) { enemy.DetachCutscene(this); });
  ForEachEnemy(released, [](Enemy& enemy) { enemy.UpdateBrainGuardPoints(); });
}

void Cutscene::CaptureEnemy(Enemy& enemy)
{
  if (m_Captured.Add(&enemy))
    enemy.AttachCutscene(this);
}

void Cutscene::AttachEnemy(VisBaseEntity_cl* entity)
{
  Enemy* enemy = VCast<Enemy>(entity);
  if (!enemy)
    return;
  m_Awaited.Remove(enemy);
  m_Unavailable.Remove(enemy);
  m_Captured.Add(enemy);
  enemy->SetCutsceneFinished(this);
}

void Cutscene::DetachEnemy(VisBaseEntity_cl* entity)
{
  if (m_Awaited.Remove(entity))
    m_Unavailable.Add(entity);
}

bool Cutscene::ReleaseEntity(VisBaseEntity_cl* entity)
{
  bool wasHeld = false;
  for (EntitySet* set : {&m_Captured, &m_Awaited, &m_Unavailable})
    wasHeld |= set->Remove(entity);
  Enemy* enemy = VCast<Enemy>(entity);
  if (!wasHeld || !enemy)
    return false;
  enemy->DetachCutscene(this);
  if (m_Released.Add(enemy))
    enemy->UpdateBrainGuardPoints();
  return true;
}

void Cutscene::UpdateGuardPostAtEnd(Enemy& enemy)
{
  m_Released.Add(&enemy);
}
