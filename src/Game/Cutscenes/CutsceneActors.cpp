/*
 * Sorts the enemies that a cutscene needs into sets and tells them when they are taken and let go.
 * CaptureActors puts them in the awaited set and asks them; AttachEnemy moves an enemy to the
 * captured set, DetachEnemy to the unavailable one. The cutscene asks again before its first step
 * until nobody is awaited. ReleaseActors lets go of them at the end of the run.
 */
#include "Game/Cutscenes/CutsceneActors.h"

#include "Game/AI/Enemy/Enemy.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

#include <utility>

template <typename Function>
static void ForEachEnemy(const EntitySet& set, Function function)
{
  for (VisBaseEntity_cl* entity : set.GetEntities())
  {
    if (Enemy* enemy = VCast<Enemy>(entity))
      function(*enemy);
  }
}

Enemy* CutsceneActors::GetActingEnemy() const
{
  return VCast<Enemy>(m_ActingEnemy.Get());
}

void CutsceneActors::SetActingEnemy(Enemy* enemy)
{
  m_ActingEnemy = enemy;
}

void CutsceneActors::CaptureActors()
{
  for (EntitySet* set : {&m_Awaited, &m_Captured, &m_Unavailable, &m_Released})
    set->Clear();
  m_Cutscene.CollectNodeReferences(m_Awaited, {});
  m_Awaited.Add(m_ActingEnemy.Get());
  for (Node* node : m_Cutscene.GetGraph().GetNodes())
  {
    if (std::string_view(node->GetTypeId()->GetClassName()) == "CaptureBrainNode")
      m_Awaited.Add(VaelReference<Enemy>::Get(*node, false));
  }
  AskActors();
}

void CutsceneActors::AskActors()
{
  ForEachEnemy(m_Awaited, [this](Enemy& enemy) { enemy.AttachCutscene(&m_Cutscene); });
}

// Enemies whose zone was still loading have not received the first request.
bool CutsceneActors::AskAgain()
{
  // The answer is true even if the last enemy agrees during this call, so the nodes then start in
  // the next frame.
  if (m_Awaited.IsEmpty())
    return false;
  AskActors();
  return true;
}

void CutsceneActors::CaptureAwaited()
{
  const EntitySet awaited = m_Awaited;  // copied, because AttachEnemy changes it
  ForEachEnemy(awaited, [this](Enemy& enemy) { AttachEnemy(&enemy); });
}

void CutsceneActors::ReattachActors()
{
  for (const EntitySet* set : {&m_Captured, &m_Unavailable, &m_Awaited})
    ForEachEnemy(*set, [this](Enemy& enemy) { enemy.AttachCutscene(&m_Cutscene); });
  // Repeats what AttachEnemy told the captured enemies. The unavailable ones get this call in
  // ReleaseActors.
  ForEachEnemy(m_Captured, [this](Enemy& enemy) { enemy.SetCutsceneFinished(&m_Cutscene); });
}

void CutsceneActors::ReleaseActors()
{
  // The lists are emptied first, because an enemy may call ReleaseEntity in response.
  const EntitySet captured = std::exchange(m_Captured, {});
  const EntitySet unavailable = std::exchange(m_Unavailable, {});
  const EntitySet awaited = std::exchange(m_Awaited, {});
  const EntitySet released = std::exchange(m_Released, {});
  ForEachEnemy(captured, [this](Enemy& enemy) { enemy.DetachCutscene(&m_Cutscene); });
  ForEachEnemy(unavailable, [this](Enemy& enemy) {
    enemy.SetCutsceneFinished(&m_Cutscene);
    enemy.DetachCutscene(&m_Cutscene);
  });
  ForEachEnemy(awaited, [this](Enemy& enemy) { enemy.DetachCutscene(&m_Cutscene); });
  // Enemies from ReleaseEntity have been updated once already; those added by UpdateGuardPostAtEnd
  // have waited for this.
  ForEachEnemy(released, [](Enemy& enemy) { enemy.UpdateBrainGuardPoints(); });
}

void CutsceneActors::CaptureEnemy(Enemy& enemy)
{
  if (m_Captured.Add(&enemy))
    enemy.AttachCutscene(&m_Cutscene);
}

void CutsceneActors::AttachEnemy(VisBaseEntity_cl* entity)
{
  Enemy* enemy = VCast<Enemy>(entity);
  if (!enemy)
    return;
  m_Awaited.Remove(enemy);
  m_Unavailable.Remove(enemy);
  m_Captured.Add(enemy);
  enemy->SetCutsceneFinished(&m_Cutscene);
}

void CutsceneActors::DetachEnemy(VisBaseEntity_cl* entity)
{
  // A captured enemy stays captured. An awaited one changes sets, so it no longer holds up the
  // first step.
  if (m_Awaited.Remove(entity))
    m_Unavailable.Add(entity);
}

bool CutsceneActors::ReleaseEntity(VisBaseEntity_cl* entity)
{
  bool wasHeld = false;
  // The operator |= doesn't stop at the first hit, so the entity leaves all three sets.
  for (EntitySet* set : {&m_Captured, &m_Awaited, &m_Unavailable})
    wasHeld |= set->Remove(entity);
  Enemy* enemy = VCast<Enemy>(entity);
  if (!wasHeld || !enemy)
    return false;
  enemy->DetachCutscene(&m_Cutscene);
  if (m_Released.Add(enemy))
    enemy->UpdateBrainGuardPoints();
  return true;
}

void CutsceneActors::UpdateGuardPostAtEnd(Enemy& enemy)
{
  m_Released.Add(&enemy);
}

// Saved games

static void ExchangeEntities(EntitySet& set)
{
  std::vector<VisBaseEntity_cl*> entities = set.GetEntities();
  // When reading, the vector takes the saved count and its old contents don't matter. If the set
  // holds 1 entity and 3 were saved, the vector grows to 3, and each pass replaces the formatted
  // reference with a saved one before resolving it.
  entities.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(entities.size(), 1)));
  if (!GetSaveStream()->IsWriting())
    set.Clear();
  for (VisBaseEntity_cl* entity : entities)
  {
    VString reference = FormatObjectReference(entity);
    SaveGameExchangeString(reference);
    if (!GetSaveStream()->IsWriting())
      set.Add(VCast<VisBaseEntity_cl>(ResolveQualifiedObjectReference(reference.AsChar())));
  }
}

void CutsceneActors::ExchangeState()
{
  // The order of the sets is part of the saved format. Reading restores the sets without telling
  // the enemies, which is what ReattachActors does.
  for (EntitySet* set : {&m_Captured, &m_Released, &m_Unavailable, &m_Awaited})
    ExchangeEntities(*set);
  VString actingEnemy = FormatObjectReference(m_ActingEnemy.Get());
  SaveGameExchangeString(actingEnemy);
  if (!GetSaveStream()->IsWriting())
    m_ActingEnemy = VCast<VisBaseEntity_cl>(ResolveQualifiedObjectReference(actingEnemy.AsChar()));
}
