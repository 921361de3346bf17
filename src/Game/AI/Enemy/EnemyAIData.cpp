/*
 * Keeps two lists of weak pointers for one enemy: cutscenes that wait for its AI and cutscenes
 * that control it. A cutscene enters through AddPending, and MoveToAccepted shifts it to the
 * second list. Accepting, capturing, cancelling and releasing work by calling the cutscenes, while
 * the list functions at the end only do the bookkeeping.
 */
#include "Game/AI/Enemy/EnemyAIData.h"

#include "Game/AI/Enemy/Enemy.h"
#include "Game/Cutscenes/Cutscene.h"

#include <algorithm>

// The lists may contain weak pointers to deleted cutscenes. These are ignored.

static bool HoldsAny(const std::vector<VWeakPtr<Cutscene>>& cutscenes)
{
  return std::ranges::any_of(cutscenes, [](const VWeakPtr<Cutscene>& cutscene) { return bool(cutscene); });
}

static bool HoldsAnyOfType(const std::vector<VWeakPtr<Cutscene>>& cutscenes, int hookType)
{
  return std::ranges::any_of(cutscenes, [hookType](const VWeakPtr<Cutscene>& cutscene) {
    return cutscene && static_cast<int>(cutscene->m_BrainHookType) == hookType;
  });
}

static void Erase(std::vector<VWeakPtr<Cutscene>>& cutscenes, const Cutscene* cutscene)
{
  // Expired entries go as well, so each removal also tidies the list.
  std::erase_if(cutscenes, [cutscene](const VWeakPtr<Cutscene>& entry) { return !entry || entry.Get() == cutscene; });
}

bool EnemyCutsceneLinks::IsPendingEmpty() const
{
  return !HoldsAny(m_Pending);
}

bool EnemyCutsceneLinks::IsAcceptedEmpty() const
{
  return !HoldsAny(m_Accepted);
}

bool EnemyCutsceneLinks::HasPendingCutscene(int hookType) const
{
  return HoldsAnyOfType(m_Pending, hookType);
}

bool EnemyCutsceneLinks::HasAcceptedCutscene(int hookType) const
{
  return HoldsAnyOfType(m_Accepted, hookType);
}

// The functions below call cutscenes, whose callbacks may change the lists. They therefore iterate over copies.

bool EnemyCutsceneLinks::AcceptCutscene(int hookType)
{
  // With waiting types 2, 3 and 2, a hookType of 2 attaches the first and third and returns true.
  // The entries are not moved here; that is left to MoveToAccepted.
  bool hasAccepted = false;
  for (const VWeakPtr<Cutscene>& cutscene : List(m_Pending))
  {
    if (!cutscene || static_cast<int>(cutscene->m_BrainHookType) != hookType)
      continue;
    cutscene->GetActors().AttachEnemy(&m_Enemy);
    hasAccepted = true;
  }
  return hasAccepted;
}

static void CancelAll(std::vector<VWeakPtr<Cutscene>> cutscenes)
{
  for (; !cutscenes.empty(); cutscenes.pop_back())
  {
    // The strong reference keeps the cutscene alive until Cancel has returned.
    const VSmartPtr<Cutscene> cutscene = cutscenes.back().Get();
    if (cutscene)
      cutscene->Cancel();
  }
}

void EnemyCutsceneLinks::CancelAcceptedCutscenes()
{
  // The member is emptied first, so callbacks find no old entries in it.
  CancelAll(std::exchange(m_Accepted, {}));
}

void EnemyCutsceneLinks::AskAgain()
{
  for (const VWeakPtr<Cutscene>& cutscene : std::exchange(m_Accepted, {}))
    AddPending(cutscene.Get());
}

void EnemyCutsceneLinks::CancelPending()
{
  CancelAll(std::exchange(m_Pending, {}));
}

void EnemyCutsceneLinks::CapturePending()
{
  for (const VWeakPtr<Cutscene>& cutscene : List(m_Pending))
  {
    if (cutscene)
      cutscene->GetActors().DetachEnemy(&m_Enemy);
  }
}

void EnemyCutsceneLinks::ReleaseEnemy()
{
  // The accepted list is taken only after the pending pass, so a cutscene that a callback moves
  // there meanwhile is still released.
  for (List* list : {&m_Pending, &m_Accepted})
  {
    for (List cutscenes = std::exchange(*list, {}); !cutscenes.empty(); cutscenes.pop_back())
    {
      const VSmartPtr<Cutscene> cutscene = cutscenes.back().Get();
      if (cutscene)
        cutscene->GetActors().ReleaseEntity(&m_Enemy);
    }
  }
}

void EnemyCutsceneLinks::AddPending(Cutscene* cutscene)
{
  // A cutscene that asks twice waits only once.
  if (std::ranges::find(m_Pending, cutscene, &VWeakPtr<Cutscene>::Get) == m_Pending.end())
    m_Pending.push_back(cutscene);
}

void EnemyCutsceneLinks::MoveToAccepted(Cutscene* cutscene)
{
  // Erasing first keeps the cutscene from being in both lists.
  Erase(m_Pending, cutscene);
  m_Accepted.push_back(cutscene);
}

void EnemyCutsceneLinks::Remove(Cutscene* cutscene)
{
  Erase(m_Pending, cutscene);
  Erase(m_Accepted, cutscene);
}
